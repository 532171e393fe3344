#pragma once

#include <cstdint>

#include "renderanim/ViewSwitches.h"

/// What the settings and the switches of a match ask of the device.
class RenderConfig
{
public:
    static RenderConfig& Get();

    /// What shaders do about reflections on water: "cube" for level 2, "dual" for level 1, otherwise "off":
    /// then they mirror the sky alone.
    static void ApplyWaterReflection(uint32_t level, bool isOn);

    /// 0: models without relief, 1: with it. Anything else is ignored.
    void SetShrubsDetail(uint32_t level);
    uint32_t GetShrubsDetail() const { return ViewSwitches::Get().shrubsDetail; }

    /// How the edges of shadows are smoothed. 0: one sample, 1: four.
    void SetShadowFiltering(uint32_t mode);
    uint32_t GetShadowFiltering() const { return ViewSwitches::Get().shadowFiltering; }

    /// Takes over the player's choice; cinematics and developers may change it.
    void ReadSettings();

    /// As the player has chosen, and the switches stand.
    void Restore();

    /// "shrubsDetail"; "TreeDetail", by which leaves take finer or coarser shadows; and "ModelDetail", by
    /// which models grow simpler from half to twice the usual distance.
    void ReadDetailSettings();

    bool waterReflection = true;
};

/// From now on the render configuration follows the settings of detail. A second call changes nothing.
void CreateRenderConfigCallback();
void DestroyRenderConfigCallback();
