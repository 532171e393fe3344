#pragma once

#include <string>
#include <vector>

#include "kits/world/PathMap.h"
#include "tools/makedata/land/MapRecipe.h"

namespace Dirt
{
class Terrain;
}

/// The ground with its water, without anything on it.
std::unique_ptr<Dirt::Terrain> ShapeTerrain(const MapRecipe& map);

/// Where troops can go on a map, as the game's own path search finds it.
class MapWays
{
public:
    explicit MapWays(const MapRecipe& map);

    bool IsOpen(const Math::Vector2f& place) const { return mPaths.IsOpen(place, false); }
    bool IsReached(const Math::Vector2f& from, const Math::Vector2f& to);

    /// The corners of the way, with both ends.
    std::vector<Math::Vector2f> GetWay(const Math::Vector2f& from, const Math::Vector2f& to);

    /// Metres on foot; the way must exist.
    float GetLength(const Math::Vector2f& from, const Math::Vector2f& to);

    /// Which places of the map can't be used, a sentence for each.
    std::vector<std::string> FindFaults();

private:
    void CheckPlaces(std::vector<std::string>& faults);
    void CheckWalls(std::vector<std::string>& faults) const;
    void CheckHouses(std::vector<std::string>& faults) const;

    const MapRecipe& mMap;
    PathMap mPaths;
};
