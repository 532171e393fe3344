#include "renderanim/Material.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

#include "kits/calc/Text.h"
#include "kits/draw/Texture.h"
#include "kits/fault/Assert.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/texture/TextureSet.h"

namespace ra
{
namespace
{
/// Null for parameters that materials keep no value of: textures, bools and texts.
const RunTimeStruct::TypeInfo* GetTypeInfo(sp::ParamType type)
{
    using namespace RunTimeStruct;
    switch (type)
    {
    case sp::ParamInt:
        return GetTypeInfo_int();
    case sp::ParamFloat:
        return GetTypeInfo_float();
    case sp::ParamColour:
        return GetTypeInfo_MathPrim_Colour();
    case sp::ParamVector2f:
        return GetTypeInfo_Math_Vector2f();
    case sp::ParamVector3f:
        return GetTypeInfo_Math_Vector3f();
    case sp::ParamVector4f:
        return GetTypeInfo_Math_Vector4f();
    case sp::ParamMatrix3f:
        return GetTypeInfo_Math_Matrix3f();
    case sp::ParamMatrix43f:
        return GetTypeInfo_Math_Matrix43f();
    case sp::ParamMatrix4f:
        return GetTypeInfo_Math_Matrix4f();
    case sp::ParamDec3N:
        return GetTypeInfo_sp_Dec3N();
    case sp::ParamUByte4N:
        return GetTypeInfo_sp_UByte4N();
    case sp::ParamVector2h:
        return GetTypeInfo_sp_Vector2h();
    case sp::ParamVector4h:
        return GetTypeInfo_sp_Vector4h();
    default:
        return nullptr;
    }
}

/// What objects may vary.
bool IsPoseType(sp::ParamType type)
{
    return type == sp::ParamFloat || type == sp::ParamVector4f;
}

/// Packed values are never taken as equal.
bool AreEqual(sp::ParamType type, const void* a, const void* b, size_t bytes)
{
    switch (type)
    {
    case sp::ParamInt:
    case sp::ParamColour:
        return std::memcmp(a, b, bytes) == 0;
    case sp::ParamDec3N:
    case sp::ParamUByte4N:
    case sp::ParamVector2h:
    case sp::ParamVector4h:
        return false;
    default:
    {
        const float* first = static_cast<const float*>(a);
        return std::equal(first, first + bytes / sizeof(float), static_cast<const float*>(b));
    }
    }
}
}

Dictionary::Key Material::GetPoseKey(const sp::Shader::Param& parameter) const
{
    return MakeKeyf(MaterialChannelFormat, GetName() ? GetName() : "",
                    Dictionary::Instance().GetString(parameter.name));
}

bool Material::SetShader(const char* name)
{
    AssertMainThread();
    if (!mShader.SetShaderName(name))
    {
        return false;
    }
    mChannels.clear();
    mTextures.clear();
    mLayout.ClearAllMembers();
    mConstants.Clear();
    mInstances.Clear();
    mFillings.clear();
    for (int i = 0; i < mShader.GetParameterCount(); ++i)
    {
        const sp::Shader::Param& parameter = mShader.GetParameter(i);
        if (parameter.scope == sp::ScopeEngine)
        {
            continue;
        }
        mChannels.push_back({i, -1});
        if (parameter.type == sp::ParamTexture)
        {
            mTextures[uint32_t(mChannels.size() - 1)] = {
                {}, {parameter.name, 1, RunTimeStruct::GetTypeInfo_sp_Texture()}};
            continue;
        }
        const RunTimeStruct::TypeInfo* type = GetTypeInfo(parameter.type);
        if (!type)
        {
            continue;
        }
        mLayout.AddMember(parameter.name, type, parameter.length);
        const RunTimeStruct::Ref place(parameter.name, parameter.length, type);
        if (parameter.scope == sp::ScopeInstance)
        {
            mInstances.AddRef({GetPoseKey(parameter), 1, type}, place);
        }
        else
        {
            mConstants.AddRef(place, place);
        }
    }
    for (Channel& channel : mChannels)
    {
        channel.member = mLayout.GetMemberIndex(mShader.GetParameter(channel.parameter).name);
    }
    mBuffer.Reset();
    mBuffer.Setup(mLayout);
    RunTimeStruct::Copier defaults;
    defaults.AddLayout(mShader.GetDefaultLayout(), mLayout);
    defaults.Copy(mShader.GetDefaultBuffer(), mBuffer);
    return true;
}

const sp::Shader::Param& Material::GetChannelParameter(uint32_t channel) const
{
    return mShader.GetParameter(mChannels.at(channel).parameter);
}

bool Material::FindTextureChannel(Dictionary::Key name, uint32_t& channel) const
{
    for (uint32_t i = 0; i < mChannels.size(); ++i)
    {
        if (GetChannelParameter(i).name == name)
        {
            channel = i;
            return true;
        }
    }
    return false;
}

uint32_t Material::GetChannelSize(uint32_t channel) const
{
    if (channel >= mChannels.size() || mChannels[channel].member < 0)
    {
        return 0;
    }
    const RunTimeStruct::Layout::Member& member = mLayout.GetMember(mChannels[channel].member);
    return member.type->size * uint32_t(member.count);
}

void* Material::GetChannelValue(uint32_t channel)
{
    return channel < mChannels.size() ? mBuffer.GetMemberPtr(mChannels[channel].member) : nullptr;
}

const void* Material::GetChannelValue(uint32_t channel) const
{
    return channel < mChannels.size() ? mBuffer.GetMemberPtr(mChannels[channel].member) : nullptr;
}

bool Material::GetChannelTexture(uint32_t channel, Inv::ResourceRef& out) const
{
    const auto place = mTextures.find(channel);
    out = place != mTextures.end() ? place->second.texture : Inv::ResourceRef();
    return place != mTextures.end();
}

bool Material::SetChannelTexture(uint32_t channel, const Inv::ResourceRef& texture)
{
    const auto place = mTextures.find(channel);
    if (place == mTextures.end())
    {
        return false;
    }
    place->second.texture = texture;
    return true;
}

void Material::AddChannelMembers(RunTimeStruct::Layout& pose) const
{
    for (const Channel& channel : mChannels)
    {
        const sp::Shader::Param& parameter = mShader.GetParameter(channel.parameter);
        if (parameter.scope == sp::ScopeInstance && IsPoseType(parameter.type))
        {
            pose.AddMember(GetPoseKey(parameter), GetTypeInfo(parameter.type));
        }
    }
}

void Material::WriteChannelDefaults(RunTimeStruct::Buffer& pose) const
{
    RunTimeStruct::Copier copier;
    for (const Channel& channel : mChannels)
    {
        const sp::Shader::Param& parameter = mShader.GetParameter(channel.parameter);
        if (parameter.scope == sp::ScopeInstance && IsPoseType(parameter.type))
        {
            const RunTimeStruct::TypeInfo* type = GetTypeInfo(parameter.type);
            copier.AddRef({parameter.name, 1, type}, {GetPoseKey(parameter), 1, type});
        }
    }
    copier.Copy(mBuffer, pose);
}

void Material::FillParameterBuffer(const RunTimeStruct::Buffer& pose, RunTimeStruct::Buffer& draw,
                                   bool withConstants) const
{
    AssertMainThread();
    Fill(&pose, draw, withConstants);
}

void Material::FillConstantParameters(RunTimeStruct::Buffer& draw) const
{
    Fill(nullptr, draw, true);
}

const Material::Filling& Material::GetFilling(const RunTimeStruct::Buffer* pose,
                                              const RunTimeStruct::Buffer& draw) const
{
    static const RunTimeStruct::Layout none;
    const uint32_t poseId = pose ? pose->GetLayoutID() : 0, drawId = draw.GetLayoutID();
    for (const Filling& filling : mFillings)
    {
        if (filling.poseLayout == poseId && filling.drawLayout == drawId)
        {
            return filling;
        }
    }
    const RunTimeStruct::Layout& target = *draw.GetLayout();
    Filling filling{poseId,
                    drawId,
                    mConstants.Resolve(mLayout, target),
                    mInstances.Resolve(poseId != 0 ? *pose->GetLayout() : none, target),
                    {}};
    for (const auto& [channel, entry] : mTextures)
    {
        const RunTimeStruct::Layout::Member* member = target.FindMember(entry.place.key);
        filling.textures.push_back(member && member->type == entry.place.type ? int(member->offset) : -1);
    }
    return mFillings.emplace_back(std::move(filling));
}

void Material::Fill(const RunTimeStruct::Buffer* pose, RunTimeStruct::Buffer& draw, bool withConstants) const
{
    if (!draw.IsAllocated())
    {
        return;
    }
    // the first member lies at the start of a buffer
    const auto copy = [&](const std::vector<RunTimeStruct::Copier::Part>& parts,
                          const RunTimeStruct::Buffer& source) {
        const auto* from = static_cast<const unsigned char*>(source.GetMemberPtr(0));
        auto* to = static_cast<unsigned char*>(draw.GetMemberPtr(0));
        for (const RunTimeStruct::Copier::Part& part : parts)
        {
            std::memcpy(to + part.to, from + part.from, part.size);
        }
    };
    const Filling& filling = GetFilling(pose, draw);
    if (pose)
    {
        copy(filling.instances, *pose);
    }
    if (!withConstants)
    {
        return;
    }
    copy(filling.constants, mBuffer);
    auto* start = static_cast<unsigned char*>(draw.GetMemberPtr(0));
    auto place = filling.textures.begin();
    for (const auto& [channel, entry] : mTextures)
    {
        if (const int offset = *place++; offset >= 0)
        {
            const TextureSet* set = entry.texture.Data<TextureSet>();
            const uint64_t handle = set && set->GetTexture() ? set->GetTexture()->GetHandle() : 0;
            std::memcpy(start + offset, &handle, sizeof handle);
        }
    }
}

void Material::CollectTextures(std::set<Inv::Resource*>& shared, std::set<Inv::Resource*>& hidden) const
{
    for (const auto& [channel, entry] : mTextures)
    {
        if (Inv::Resource* resource = entry.texture.Get())
        {
            (resource->GetFlags() & Inv::Resource::Hidden ? hidden : shared).insert(resource);
        }
    }
}

void Material::PrepareShaderBuffer(int boneCount, RunTimeStruct::Buffer& buffer) const
{
    if (mShader.GetSource() && !buffer.IsAllocated())
    {
        mShader.SetupBuffer(boneCount, buffer);
    }
}

bool Material::IsSame(const Material* a, const Material* b)
{
    if (!a || !b || std::strcmp(a->mShader.GetName(), b->mShader.GetName()) != 0 ||
        a->mChannels.size() != b->mChannels.size())
    {
        return false;
    }
    // the same shader has the same channels
    for (uint32_t i = 0; i < a->mChannels.size(); ++i)
    {
        const auto texture = a->mTextures.find(i);
        if (texture != a->mTextures.end())
        {
            if (!texture->second.texture || texture->second.texture != b->mTextures.at(i).texture)
            {
                return false;
            }
            continue;
        }
        const uint32_t bytes = a->GetChannelSize(i);
        if (bytes > 0 &&
            !AreEqual(a->GetChannelParameter(i).type, a->mBuffer.GetMemberPtr(a->mChannels[i].member),
                      b->mBuffer.GetMemberPtr(b->mChannels[i].member), bytes))
        {
            return false;
        }
    }
    return true;
}

bool Material::IsBillboard() const
{
    return ToLowerAscii(mShader.GetName()).find("billboard") != std::string::npos;
}
}
