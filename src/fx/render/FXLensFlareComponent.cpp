#include "fx/render/FXLensFlareComponent.h"

#include "fx/data/FXProperty.h"

void FXLensFlareComponent::Describe(Members& members)
{
    members.Add("Offset", &FXLensFlareComponent::offset);
    members.Add("Scale", &FXLensFlareComponent::scale);
    members.Add("Rotation", &FXLensFlareComponent::rotation);
    members.Add("BlendVarsX", &FXLensFlareComponent::blendVarsX);
    members.Add("BlendVarsY", &FXLensFlareComponent::blendVarsY);
    members.Add("Shader", &FXLensFlareComponent::shader);
}

void FXLensFlareComponent::ListProperties()
{
    Map(FXFloatMetaProperty(
            "Offset", -1, 1,
            "Offset, the position of the spot, 1.0 is where the light is, 0.0 is the center of "
            "the screen, -1.0 is opposite the light"),
        offset);
    Map(FXFloatMetaProperty("Scale", 0, 1, "Scale of the spot, in percentage of screen width"), scale);
    Map(FXFloatMetaProperty(
            "Rotation", 0, 16,
            "Rotation, the amount the spot rotates as it moves around, must be an integer number"),
        rotation);
    AddProperty(new FXShaderProperty<FXShader>(FXNodeMetaProperty("Shader", "Name of shader"), shader,
                                               FXShader::ClassName));
}

void FXLensFlareComponent::OnLoaded(FXObjectManagerInterface* manager)
{
    if (shader)
    {
        shader->OnLoaded(manager);
    }
}

void FXLensFlareComponent::Prepare()
{
    mNeedsPrepare = false;
    if (shader)
    {
        shader->PrepareIfNeeded();
    }
}

void FXLensFlareComponent::Unprepare()
{
    mNeedsPrepare = true;
    if (shader)
    {
        shader->Unprepare();
    }
}

void FXLensFlareComponent::ApplyDefaults()
{
    if (!shader)
    {
        shader = FXShader::CreateDefault(0, this);
        return;
    }
    blendVarsX = shader->GetBlend().vars.x;
    blendVarsY = shader->GetBlend().vars.y;
}

void FXLensFlareComponent::GetMemoryStats(FXMemoryStats& stats) const
{
    FXComponent::GetMemoryStats(stats);
    stats.bytes += 32;
    AddMemoryStats(stats, shader.Get());
}
