#pragma once

#include "fx/render/FXShader.h"

/// One spot of a lens flare.
class FXLensFlareComponent : public FXClass<FXLensFlareComponent, FXComponent>
{
public:
    static constexpr const char* ClassName = "FXLensFlareComponent";
    static void Describe(Members& members);

    using FXClass::FXClass;

    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float offset = 1;   // 1 at the light, 0 in the middle of the screen, -1 opposite
    float scale = 0.1f; // half its diagonal, where the screen is 2 wide
    float rotation = 1; // turns for each round that the light makes about the middle
    float blendVarsX = 0, blendVarsY = 0;
    FXPtr<FXShader> shader;

protected:
    void ListProperties() override;
};
