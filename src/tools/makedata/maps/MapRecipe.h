#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kits/calc/Types.h"

/// The lie of the land of the demo's maps. The maps and all pictures of them are made from it, so that they
/// agree. Places are in world units: x to the right, z up on the map, the origin in the middle.
struct MapRecipe
{
    const char* path; // "Scenarios\MP\2p_demo": files are named by it
    const char* name;
    uint32_t seed;
    bool village; // missions have one, skirmish maps don't
    uint32_t players = 2;
    bool isNight = false; // in its pictures

    static constexpr float Size = 256;         // of a side
    static constexpr float Surroundings = 128; // ground beyond each border, for the eye alone
    static constexpr float WaterHeight = 6;    // ground is nowhere below 0: that would be water, too
    static constexpr float SafeMargin = 12;    // nothing is placed nearer to the border

    static std::span<const MapRecipe> GetAll();

    /// Both halves of a map are alike: what lies at (x, z) lies at (-x, -z), too.
    float GetHeight(float x, float z) const;

    float GetRiverDistance(float x, float z) const; // from the middle of the river
    float GetRoadDistance(float x, float z) const;  // from the middle of the road that joins the two starts

    /// On the middle of the road; along: how far from the ford, as the crow flies to the second start.
    Math::Vector2f GetRoadPoint(float along) const;

    /// Where people and vehicles have worn the grass away, 0 to 1.
    float GetDirt(float x, float z) const;

    std::span<const Math::Vector2f> GetStarts() const; // of player 1, 2, ...
    std::span<const Math::Vector2f> GetSupplyPoints() const;
    std::vector<Math::Vector2f> GetRocks() const;
    std::span<const Math::Vector2f> GetHouses() const;
    std::vector<Math::Vector2f> GetTrees() const;
};
