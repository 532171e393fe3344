#pragma once

#include "fx/data/FXType.h"
#include "fx/render/FXShader.h"

/// Hot air: a square that faces the viewer and bends what lies behind it, the more the higher its alpha.
/// It asks for no view by itself, so in a match it shows only as a part of an effect that does.
class FXDisplacementType : public FXClass<FXDisplacementType, FXType>
{
public:
    static constexpr const char* ClassName = "FXDisplacementType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override { return (durationEpsilon + 1) * duration; }
    bool IsLooping() const override { return loops; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    FXPtr<FXDisplacementShader> shader;
    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingColour colour;
    TimeVaryingFloat radius;  // half a side
    TimeVaryingVector offset; // in its own frame, times its length
    TimeVaryingFloat animationRate;
    float durationEpsilon = 0, radiusEpsilon = 0;
    float depthOffset = 0; // away from the eye; times its scale
    bool hasRandomTile = false;
    bool inheritsScale = true; // only stored

protected:
    void ListProperties() override;

private:
    class FXDisplacementObj;
};
