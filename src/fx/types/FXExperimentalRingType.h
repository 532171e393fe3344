#pragma once

#include "fx/render/FXRenderType.h"

/// A plainer ring: its angles are given by a curve, and its tiles are shown once over its life.
class FXExperimentalRingType : public FXClass<FXExperimentalRingType, FXRenderType>
{
public:
    static constexpr const char* ClassName = "FXExperimentalRingType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override { return (1 + durationEpsilon) * duration; }
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingColour colour;
    TimeVaryingFloat radius;    // half a side
    TimeVaryingVector offset;   // in its own frame, times its length
    TimeVaryingVector rotation; // radians; a billboard has only z
    float durationEpsilon = 0, radiusEpsilon = 0;
    bool isBillboard = false;
    float depthOffset = 0; // of a billboard, away from the eye

protected:
    void ListProperties() override;
    uint32_t SetupTechniqueFlags() const override { return FXRender::NoDepth; }
};
