#pragma once

#include "fx/data/FXType.h"
#include "fx/data/Reflection.h"

/// A point light that shines on ground and models for as long as the effect lives.
class FXLightType : public FXClass<FXLightType, FXType>
{
public:
    static constexpr const char* ClassName = "FXLightType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override { return duration; }
    bool IsLooping() const override { return loops; }
    uint32_t GetRenderPassMask() const override { return FXPassWorld | FXPassWater; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingColour colour;
    TimeVaryingFloat radius; // where nothing is left of it; times its scale
    TimeVaryingFloat intensity;
    TimeVaryingVector offset; // in its own frame

    // Only stored.
    TimeVaryingFloat attenuation;
    bool castsShadows = false;

protected:
    void ListProperties() override;
};
