#pragma once

namespace Dirt::TT
{
/// How finely the ground is painted, by the player's settings.
struct CompositeSettings
{
    /// As the settings and the device are now.
    void Init();

    static constexpr int PassCount = 2; // colours; gloss and bumps

    int detailShift = 0;                 // each step halves the number of texels a unit
    int quality = 0;                     // 0 is the best; the first target size that is tried
    float passScale[PassCount] = {1, 1}; // of the targets, by pass
    bool specular = true;                // without it there is no second pass
    bool hasMaskLevels = false;          // mip levels for the masks of tiles
};
}
