#include "fx/render/FXShader.h"

#include <cstring>

#include "fx/data/FXObjectManagerInterface.h"
#include "fx/data/FXProperty.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"

namespace
{
// Effect files hold places in this table.
constexpr FXShader::Blend Blends[] = {
    {"fxshader_none", 0, 0, {0, 0}, true},
    {"fxshader_additive", 2, 2, {0, 1}, true},
    {"fxshader_additive_nofilter", 2, 2, {0, 1}, false},
    {"fxshader_alpha", 1, 1, {1, -1}, true},
    {"fxshader_alpha_nofilter", 1, 1, {1, -1}, false},
    {"fxshader_alphaui", 0, 0, {0, 0}, true},
    {"fxshader_debug", 1, 1, {1, -1}, true},
    {"fxshader_multiply", 3, 3, {0, 0}, true},
    {"fxshader_depthadditive", 2, 2, {0, 1}, true},
    {"fxshader_displacement", 0, 0, {0, 0}, true},
    {"fxshader_batched", 0, 0, {0, 0}, true},
};
constexpr size_t ShareableBlends = 5; // the first ones

/// Past the end for an unknown name.
size_t FindBlend(std::string_view name)
{
    return size_t(std::ranges::find(Blends, name, &FXShader::Blend::name) - Blends);
}
}

void FXShader::Describe(Members& members)
{
    members.Add("TileX", &FXShader::tileX);
    members.Add("TileY", &FXShader::tileY);
    members.Add(
        "Blend",
        [](const FXShader& shader, fs::ByteStreamAdapterExt& stream) {
            fx::WriteNamedField8(stream, "Resource", true);
            fx::WriteNamedField8(stream, "BlendKeyIndex", uint8_t(&shader.GetBlend() - Blends));
        },
        [](FXShader& shader, fs::ByteStreamAdapterExt& stream) {
            const size_t index = fx::ReadResourceFlag(stream) ? fx::ReadNamedField8(stream) : 0;
            shader.SetName(KeyOf(Blends[index < std::size(Blends) ? index : 0].name));
        });
    members.Add(
        "TextureHandle",
        [](const FXShader& shader, fs::ByteStreamAdapterExt& stream) {
            std::string path = shader.mTexturePath;
            fs::Normalize(path);
            fs::MakeRelative(path, fx::RootFolder);
            fx::WritePathReference(stream, path);
        },
        [](FXShader& shader, fs::ByteStreamAdapterExt& stream) {
            if (std::string path; fx::ReadPathReference(stream, path))
            {
                shader.FetchTexture(path);
            }
        });
}

FXShader::FXShader(Dictionary::Key name, FXBase* parent) : FXClass(name, parent)
{
    if (name)
    {
        CreateDeviceShader();
    }
}

FXShader::~FXShader() = default;

FXShader* FXShader::CreateDefault(int blendMode, FXBase* parent)
{
    constexpr const char* names[] = {"fxshader_none",     "fxshader_alpha",   "fxshader_additive",
                                     "fxshader_multiply", "fxshader_batched", "fxshader_displacement",
                                     "fxshader_debug"};
    return new FXShader(KeyOf(names[size_t(blendMode) < std::size(names) ? blendMode : 0]), parent);
}

const FXShader::Blend& FXShader::GetBlend() const
{
    return Blends[FindBlend(GetName()) % std::size(Blends)];
}

bool FXShader::CreateDeviceShader()
{
    mIsShareable = FindBlend(GetName()) < ShareableBlends;
    mVersion = 0;
    sp::Device* device = sp::Device::Instance();
    mDeviceShader.reset(device ? device->CreateShader() : nullptr);
    return mDeviceShader && SetupLayout(mIsShareable ? "fxshader_batched" : GetName());
}

bool FXShader::SetupLayout(const char* technique)
{
    mVariables.Reset();
    mCopier.Clear();
    if (!mDeviceShader->SetShaderName(technique))
    {
        dbTimeStampedTracefAux("FXShader: Shader '%s' not found.", technique);
        mDeviceShader.reset();
        return false;
    }
    if (!mVariables.Setup(mDeviceShader->GetDefaultLayout()))
    {
        dbTimeStampedTracefAux("FXShader: Error setting layout in shader '%s'.", technique);
        return false;
    }
    mCopier.AddLayout(mDeviceShader->GetDefaultLayout());
    return true;
}

void FXShader::FetchTexture(const std::string& path)
{
    mTexturePath = path.empty() ? "BADFX" : path;
    FXTextures* textures = FXTextures::Instance();
    if (!textures)
    {
        return;
    }
    const std::string file = fx::MakePath(mTexturePath);
    mTexture = textures->AddTexture(file, GetBlend().packPriority);
    mGeneration = textures->GetGeneration();
    if (mTexture < 0)
    {
        dbWarningfAux(ArtChannel,
                      "FXShader [%s]: Unable to fetch texture resource [%s] -- texture will not be used. Is "
                      "texture file missing?",
                      GetName(), file);
    }
}

/// Again whenever the pack has changed: other textures may push this one aside, or open the second page,
/// which every shareable shader must know.
void FXShader::BindTextures()
{
    FXTextures* textures = FXTextures::Instance();
    if (!textures)
    {
        return;
    }
    if (mTexture >= 0 && mGeneration != textures->GetGeneration())
    {
        FetchTexture(mTexturePath);
    }
    mVersion = textures->GetVersion();
    mFragment = {};
    textures->GetTextureUV(mTexture, mFragment);
    if (HasTextureVariable(KeyOf("tex0")))
    {
        SetVariable(KeyOf("tex0"), mIsShareable ? textures->GetPage(0) : textures->GetPageOf(mTexture));
    }
    if (HasTextureVariable(KeyOf("tex1")))
    {
        SetVariable(KeyOf("tex1"), mIsShareable ? textures->GetPage(1) : textures->GetPageOf(mTexture));
    }
}

bool FXShader::HasTextureVariable(Dictionary::Key name) const
{
    return mVariables.GetVoidPtr({name, 1, RunTimeStruct::GetTypeInfo_sp_Texture()}) != nullptr;
}

void FXShader::WriteVariable(Dictionary::Key name, const RunTimeStruct::TypeInfo* type, const void* value)
{
    if (void* place = mVariables.GetVoidPtr({name, 1, type}))
    {
        std::memcpy(place, value, type->size);
        return;
    }
    dbTimeStampedTracefAux("FXShader::SetVariable( \"%s\", T ) uses unknown variable.",
                           Dictionary::Instance().GetString(name));
}

void FXShader::SetVariable(Dictionary::Key name, bool value)
{
    WriteVariable(name, RunTimeStruct::GetTypeInfo_bool(), &value);
}

void FXShader::SetVariable(Dictionary::Key name, int32_t value)
{
    WriteVariable(name, RunTimeStruct::GetTypeInfo_int(), &value);
}

void FXShader::SetVariable(Dictionary::Key name, float value)
{
    WriteVariable(name, RunTimeStruct::GetTypeInfo_float(), &value);
}

void FXShader::SetVariable(Dictionary::Key name, MathPrim::PackedColour value)
{
    WriteVariable(name, RunTimeStruct::GetTypeInfo_MathPrim_Colour(), &value);
}

void FXShader::SetVariable(Dictionary::Key name, const Math::Vector3f& value)
{
    WriteVariable(name, RunTimeStruct::GetTypeInfo_Math_Vector3f(), &value);
}

void FXShader::SetVariable(Dictionary::Key name, const sp::Texture* value)
{
    const uint64_t handle = value ? value->GetHandle() : 0;
    WriteVariable(name, RunTimeStruct::GetTypeInfo_sp_Texture(), &handle);
}

void FXShader::CopyVariablesTo(RunTimeStruct::Buffer& buffer)
{
    GetFragment();
    if (mDeviceShader && mDeviceShader->PrepareBuffer(buffer))
    {
        mCopier.Copy(mVariables, buffer);
    }
}

void FXShader::OnLoaded(FXObjectManagerInterface* manager)
{
    if (manager)
    {
        manager->OnTypeLoaded(*this);
    }
    if (!mDeviceShader)
    {
        CreateDeviceShader();
    }
}

void FXShader::Prepare()
{
    mNeedsPrepare = false;
    BindTextures();
}

void FXShader::Unprepare()
{
    if (!mDeviceShader)
    {
        return;
    }
    mDeviceShader.reset();
    mVariables.Reset();
    mCopier.Clear();
    mTexture = -1;
    mVersion = 0;
    mNeedsPrepare = true;
}

void FXShader::Read(fs::ByteStreamAdapterExt& stream, uint32_t version)
{
    FXClass::Read(stream, version);
    CreateDeviceShader();
}

template<class T> void FXShader::ListVariable(const RunTimeStruct::Layout::Member& member, const void* value)
{
    AddProperty(new FXVarProperty<T>(member.key, *static_cast<const T*>(value)));
}

void FXShader::ListProperties()
{
    Map(FXFloatMetaProperty("TileX", 1, 16), tileX);
    Map(FXFloatMetaProperty("TileY", 1, 16), tileY);
    AddProperty(new FXTextureVarProperty(KeyOf("tex0"), mTexturePath));

    using namespace RunTimeStruct;
    const Layout* layout = mVariables.GetLayout();
    for (int i = 0; layout && i < layout->GetMemberCount(); ++i)
    {
        const Layout::Member& member = layout->GetMember(i);
        const void* value = mVariables.GetMemberPtr(i);
        if (member.type == GetTypeInfo_bool())
        {
            ListVariable<bool>(member, value);
        }
        else if (member.type == GetTypeInfo_int())
        {
            ListVariable<int32_t>(member, value);
        }
        else if (member.type == GetTypeInfo_float())
        {
            ListVariable<float>(member, value);
        }
        else if (member.type == GetTypeInfo_MathPrim_Colour())
        {
            ListVariable<MathPrim::PackedColour>(member, value);
        }
        else if (member.type == GetTypeInfo_Math_Vector3f())
        {
            ListVariable<Math::Vector3f>(member, value);
        }
    }
}

template<class T> void FXShader::TakeVariable(const FXProperty& property)
{
    if (T value{}; property.GetValue().Get(value))
    {
        SetVariable(property.GetMetaProperty().key, value);
    }
}

void FXShader::ReadProperties(FXPropertyReader& reader)
{
    FXBase::ReadProperties(reader);
    for (const std::unique_ptr<FXProperty>& property : GetProperties())
    {
        if (std::string path; property->GetValue().Get(path))
        {
            FetchTexture(path);
        }
        else if (property->GetMetaProperty().GetKind() == FXMetaProperty::Variant)
        {
            TakeVariable<bool>(*property);
            TakeVariable<int32_t>(*property);
            TakeVariable<float>(*property);
            TakeVariable<MathPrim::PackedColour>(*property);
            TakeVariable<Math::Vector3f>(*property);
        }
    }
}

void FXShader::GetMemoryStats(FXMemoryStats& stats) const
{
    FXBase::GetMemoryStats(stats);
    stats.bytes += sizeof(FXShader) - sizeof(FXBase);
    FXTextures* textures = FXTextures::Instance();
    if (const sp::Texture* page = textures ? textures->GetPageOf(mTexture) : nullptr)
    {
        stats.shared.insert(page->GetName());
    }
}
