#pragma once

#include "fx/render/FXRenderType.h"
#include "fx/types/FXShapes.h"

/// A ribbon along the effect's y axis, straight, bowed or jagged: a tracer, a jet of flame, lightning. Curves
/// run over its life.
class FXBeamType : public FXClass<FXBeamType, FXRenderType>
{
public:
    static constexpr const char* ClassName = "FXBeamType";
    static void Describe(Members& members);

    explicit FXBeamType(Dictionary::Key name = {}, FXBase* parent = nullptr);

    float GetLifetime() const override { return duration * (1 + durationEpsilon); }
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingColour colour;
    TimeVaryingFloat length;   // times the effect's
    TimeVaryingFloat width;    // times its scale
    TimeVaryingVector offset;  // of its start, in its own frame; times its scale
    TimeVaryingFloat segments; // 1 to 15
    TimeVaryingFloat noise;    // how far the middle strays, as a share of the length
    TimeVaryingVector arc;     // how far the middle is bowed, in the world
    float lengthEpsilon = 0, widthEpsilon = 0, durationEpsilon = 0;

    TimeVaryingFloat uOffset, uRepeat;
    float meterPerU = 0; // 0: uRepeat counts
    float uSpeed = 0;    // with meterPerU
    FXAddressMode addressMode = FXAddressMode::Clamp;
    TimeVaryingFloat animationRate;
    bool hasRandomTile = false;

    float lineDistance = -1; // from the eye, beyond which it is a line; negative: never
    FXLighting lighting = FXLighting::Default;
    fx::FollowTerrain followTerrain = fx::FollowTerrain::None;

protected:
    void ListProperties() override;
    uint32_t SetupTechniqueFlags() const override { return MakeTechniqueFlags(lighting, addressMode); }
};
