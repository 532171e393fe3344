#pragma once

#include "fx/data/FXType.h"
#include "fx/render/FXLensFlareRenderer.h"

/// Spots on the screen along the line from a bright point through the middle, while nothing hides the point.
class FXLensFlareType : public FXClass<FXLensFlareType, FXType>
{
public:
    static constexpr const char* ClassName = "FXLensFlareType";
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override { return duration; }
    bool IsLooping() const override { return loops; }
    uint32_t GetRenderPassMask() const override { return FXPassWorld; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    void ApplyDefaults() override;
    void SetRootFlag(bool flag) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    FXLensFlareRenderer::Components components;
    float leastOffset = 0, mostOffset = 0; // of the components

    float duration = 5; // seconds; 0: no end
    bool loops = false;
    TimeVaryingColour colour;
    float fadeOutTime = 1, fadeInTime = 1;                 // seconds, at the least offset
    float fadeOutTimeOpposite = 1, fadeInTimeOpposite = 1; // at the most
    float distanceFadeStart = 0, distanceFadeRange = 0;    // a start of 0: it never fades
    float distanceScaleStart = 50, distanceScaleRange = 50;
    TimeVaryingFloat distanceScale; // over that range
    float occlusionRadius = 1;      // of the ball that must be seen; times its scale

protected:
    void ListProperties() override;

private:
    void FindOffsetRange();
    template<class Visit> void VisitComponents(const Visit& visit) const;
};
