#pragma once

#include "fx/render/FXRenderType.h"

/// A ribbon whose segments are blown out along the effect's y axis and then drift by themselves: smoke in the
/// wind.
class FXStreamerType : public FXClass<FXStreamerType, FXRenderType>
{
public:
    static constexpr const char* ClassName = "FXStreamerType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override { return duration; }
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float duration = 10; // seconds
    bool loops = false;
    float length = 1; // a segment lives as long as its first speed would take for this
    float lengthEpsilon = 0;
    float detail = 0.1f; // the square of the way between segments, as a share of the length

    float speed = 0;
    bool scalesSpeed = false; // by its scale
    float drag = 0;           // share of the speed that is lost in a tenth of a second
    float gravity = 0;        // times the earth's
    float wind = 0;           // share

    TimeVaryingColour colour;           // from head to tail
    TimeVaryingColour masterColour;     // over the duration
    TimeVaryingFloat frameWidth;        // by the age of a segment, over the duration
    TimeVaryingFloat frameWidthEpsilon; // a factor that a segment is born with, over the duration
    TimeVaryingFloat animationRate;
    float meterPerU = 0; // 0: the texture is stretched over all of it
    float uSpeed = 0;    // with meterPerU
    FXAddressMode addressMode = FXAddressMode::Clamp;
    bool hasRandomTile = false;
    FXLighting lighting = FXLighting::Default;
    int8_t billboard = 3; // only stored

protected:
    void ListProperties() override;
    uint32_t SetupTechniqueFlags() const override { return MakeTechniqueFlags(lighting, addressMode); }
};
