#pragma once

#include <cstdint>

/// Choices about the picture that hold for the whole program.
class RenderConfig
{
public:
    static RenderConfig& Get();

    /// What shaders do about reflections on water: "cube" for level 2, "dual" for level 1, otherwise "off".
    static void ApplyWaterReflection(uint32_t level, bool isOn);

    /// 0: shrubs without relief, 1: with it. Anything else is ignored.
    void SetShrubsDetail(uint32_t level);
    uint32_t GetShrubsDetail() const { return mShrubsDetail; }

    bool waterReflection = false;
    uint32_t waterReflectionLevel = 1;

private:
    uint32_t mShrubsDetail = 1;
};
