#pragma once

#include <array>

class MapRecipe;

/// The materials that the maps are painted with, and where each of them shows.
namespace GroundKinds
{
struct Kind
{
    const char* name; // of the texture and of the material that the game is told
    float scale;      // 2: repeats twice as often as its texels would ask for
    float angle;      // radians; no two lie alike, so that repetitions don't meet
    uint32_t colour;  // in the mean, for pictures of the map
};

/// What lies on top comes first; the last one is everywhere below.
inline constexpr std::array<Kind, 7> All{{
    {"road", 1.0f, 0.35f, 0x5E503E},
    {"gravel", 1.0f, 1.1f, 0x6A6355},
    {"sand", 0.8f, 0.6f, 0x9C8964},
    {"rock", 0.7f, 0.2f, 0x5F5A4C},
    {"dirt", 0.9f, 1.9f, 0x59493A},
    {"drygrass", 1.1f, 2.6f, 0x77713F},
    {"grass", 0.85f, 0.0f, 0x4B5A2B},
}};

/// How much of what lies below each kind covers, 0 to 1.
using Shares = std::array<float, All.size()>;
Shares GetShares(const MapRecipe& map, float x, float z);

/// The one that shows most.
size_t GetMain(const Shares& shares);
}
