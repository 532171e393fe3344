#pragma once

#include <array>

#include "tools/makedata/MapRecipe.h"

/// The materials that the maps are painted with, and where each of them shows.
namespace GroundKinds
{
struct Kind
{
    const char* name; // of the texture and of the material that the game is told
    float scale;      // 2: repeats twice as often as its texels would ask for
    float angle;      // radians; no two lie alike, so that repetitions don't meet
};

/// What lies on top comes first; the last one is everywhere below.
inline constexpr std::array<Kind, 7> All{{
    {"road", 1.0f, 0.35f},
    {"gravel", 1.0f, 1.1f},
    {"sand", 0.8f, 0.6f},
    {"rock", 0.7f, 0.2f},
    {"dirt", 0.9f, 1.9f},
    {"drygrass", 1.1f, 2.6f},
    {"grass", 0.85f, 0.0f},
}};

/// How much of what lies below each kind covers, 0 to 1.
using Shares = std::array<float, All.size()>;
Shares GetShares(const MapRecipe& map, float x, float z);

/// The one that shows most.
size_t GetMain(const Shares& shares);
}
