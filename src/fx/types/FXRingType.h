#pragma once

#include "fx/render/FXRenderType.h"
#include "fx/types/FXShapes.h"

/// One textured square that grows, turns and fades: a puff of smoke, a flash, a ring on the water. The usual
/// particle of a spray. Curves run over its life.
class FXRingType : public FXClass<FXRingType, FXRenderType>
{
public:
    static constexpr const char* ClassName = "FXRingType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override;
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    int GetChildCount() const override { return 1; }
    FXType* GetChild(int) const override { return spawnFx.Get(); }
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingColour colour;
    TimeVaryingFloat radius;              // half a side
    TimeVaryingVector offset;             // in its own frame, times its length
    TimeVaryingFloat spinX, spinY, spinZ; // ten degrees a second; a billboard has only the last
    TimeVaryingFloat animationRate;
    float durationEpsilon = 0, radiusEpsilon = 0, spinEpsilonX = 0, spinEpsilonY = 0, spinEpsilonZ = 0;
    bool isSpinRandom = false; // either way round
    bool hasRandomTile = false;
    bool isBillboard = false; // else it lies across its y axis
    float depthOffset = 0;    // of a billboard, away from the eye; times its scale
    FXLighting lighting = FXLighting::Default;
    fx::FollowTerrain followTerrain = fx::FollowTerrain::None;
    FXPtr<FXType> spawnFx; // where it hits something
    bool inheritsScale = true;

protected:
    void ListProperties() override;
    uint32_t SetupTechniqueFlags() const override { return MakeTechniqueFlags(lighting); }
};
