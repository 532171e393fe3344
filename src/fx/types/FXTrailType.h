#pragma once

#include "fx/render/FXRenderType.h"
#include "fx/types/FXShapes.h"

/// A ribbon along the way that the effect has come in the last moments.
class FXTrailType : public FXClass<FXTrailType, FXRenderType>
{
public:
    static constexpr const char* ClassName = "FXTrailType";
    static void Describe(Members& members);

    /// Which way the ribbon is wide.
    enum class Billboard : int8_t
    {
        Horizontal, // along the x axis that the effect had there
        Vertical,
        Steady, // towards the viewer, without flipping over
        Fake,   // all of it as its head faces the viewer
        Best    // towards the viewer
    };

    using FXClass::FXClass;

    float GetLifetime() const override { return duration + (spawnFx ? spawnFx->GetLifetime() : 0); }
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    int GetChildCount() const override { return 1; }
    FXType* GetChild(int) const override { return spawnFx.Get(); }
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 10; // seconds
    bool loops = false;
    float length = 1;         // seconds from head to tail
    float fadeOutTime = 0.8f; // share of the duration from which all of it fades
    float lengthEpsilon = 0, widthEpsilon = 0;
    TimeVaryingColour colour;       // from head to tail
    TimeVaryingColour masterColour; // over the duration
    TimeVaryingFloat frameWidth;    // by the age of a place, over the duration
    TimeVaryingFloat animationRate;
    Billboard billboard = Billboard::Fake;
    float detail = 0.1f;     // the square of the way from one segment to the next
    float meterPerU = 0;     // 0: the texture is stretched over all of it
    float lineDistance = -1; // from the eye, beyond which it is a line; negative: never
    FXAddressMode addressMode = FXAddressMode::Clamp;
    bool hasRandomTile = false;
    FXLighting lighting = FXLighting::Default;
    fx::FollowTerrain followTerrain = fx::FollowTerrain::None;
    FXPtr<FXType> spawnFx; // where it hits something
    bool inheritsScale = true;

protected:
    void ListProperties() override;
    uint32_t SetupTechniqueFlags() const override { return MakeTechniqueFlags(lighting, addressMode); }

private:
    float mWidth = 1; // of no effect
};
