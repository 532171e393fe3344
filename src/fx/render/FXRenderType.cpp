#include "fx/render/FXRenderType.h"

#include "fx/data/FXProperty.h"

namespace
{
const fx::Reflection<FXRenderType>& GetRenderTypeReflection()
{
    static const fx::Reflection<FXRenderType> reflection(nullptr, [](auto& list) {
        list.Add("BlendVarsX", &FXRenderType::blendVarsX);
        list.Add("BlendVarsY", &FXRenderType::blendVarsY);
        list.Add("FXShader", &FXRenderType::shader);
    });
    return reflection;
}
}

void FXRenderType::OnLoaded(FXObjectManagerInterface* manager)
{
    FXType::OnLoaded(manager);
    if (shader)
    {
        shader->OnLoaded(manager);
    }
}

void FXRenderType::Prepare()
{
    mTechniqueFlags = SetupTechniqueFlags();
    if (shader)
    {
        shader->PrepareIfNeeded();
    }
    FXType::Prepare();
}

void FXRenderType::Unprepare()
{
    FXType::Unprepare();
    if (shader)
    {
        shader->Unprepare();
    }
}

void FXRenderType::Write(fs::ByteStreamAdapterExt& stream, bool) const
{
    GetRenderTypeReflection().Write(*this, stream, false);
    FXType::Write(stream, false);
}

void FXRenderType::Read(fs::ByteStreamAdapterExt& stream, uint32_t version)
{
    GetRenderTypeReflection().Read(*this, stream, version);
    FXType::Read(stream, version);
}

void FXRenderType::ApplyDefaults()
{
    if (!shader)
    {
        shader = FXShader::CreateDefault(blendMode, this);
    }
    const FXShader::Blend& blend = shader->GetBlend();
    blendMode = blend.mode;
    blendVarsX = blend.vars.x;
    blendVarsY = blend.vars.y;
    mIsFiltered = blend.isFiltered;
}

void FXRenderType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += sizeof(FXRenderType) - sizeof(FXType);
    AddMemoryStats(stats, shader.Get());
}

uint32_t FXRenderType::MakeTechniqueFlags(FXLighting lighting, FXAddressMode mode)
{
    return FXRender::NoDepth | (lighting != FXLighting::None ? FXRender::Lit : 0u) |
           (mode == FXAddressMode::Wrap ? FXRender::WrapU : 0u);
}

void FXRenderType::MapShader(const char* description)
{
    AddProperty(new FXShaderProperty<FXShader>(FXNodeMetaProperty("Shader", description), shader,
                                               FXShader::ClassName));
}

void FXRenderType::MapAddressMode(FXAddressMode& mode)
{
    Map(FXEnumMetaProperty("UAddressMode", {"Clamp", "Wrap"}), mode);
}

void FXRenderType::MapLighting(FXLighting& lighting)
{
    Map(FXEnumMetaProperty("Lighting", {"Default", "None"}, "Enables visual lighting of FX."), lighting);
}
