#include "tools/makedata/land/MapWays.h"

#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"
#include "terrain/Terrain.h"

using Math::Vector2f;

namespace
{
constexpr float WallRadius = 1.1f;

float GetRadius(MapThing::Kind kind)
{
    if (kind == MapThing::House)
    {
        return 4;
    }
    if (kind == MapThing::Rock)
    {
        return 2;
    }
    return 0.5f;
}
}

std::unique_ptr<Dirt::Terrain> ShapeTerrain(const MapRecipe& map)
{
    const uint32_t size = uint32_t(map.GetSize() + 2 * MapRecipe::Surroundings);
    const uint32_t verts = size + 1, chunks = size / 32;
    auto terrain = Dirt::Terrain::Create(verts, verts, 1, chunks, chunks);
    terrain->GetParts().mapSizeX = terrain->GetParts().mapSizeZ = map.GetSize();
    const Dirt::TerrainLayout& layout = terrain->GetParts().layout;
    Dirt::HeightManager& heights = *terrain->GetParts().heightManager;
    for (int y = 0; y < int(verts); ++y)
    {
        for (int x = 0; x < int(verts); ++x)
        {
            const Vector2f place = layout.VertexToWorld(x, y);
            heights.grid.SetHeightAt(x, y, map.GetHeight(place.x, place.y));
        }
    }
    for (int i = 0; i < int(chunks * chunks); ++i)
    {
        const int column = i % int(chunks), row = i / int(chunks);
        if (heights.grid.GetRange(layout.GetChunkRect(column, row)).min < MapRecipe::WaterHeight)
        {
            const uint32_t side = uint32_t(layout.chunkVerts);
            heights.water.Set(
                column, row,
                std::make_unique<Dirt::HeightGrid>(side, side, layout.spacing, MapRecipe::WaterHeight));
        }
    }
    terrain->Rebuild();
    return terrain;
}

MapWays::MapWays(const MapRecipe& map) : mMap(map)
{
    const std::unique_ptr<Dirt::Terrain> terrain = ShapeTerrain(map);
    mPaths.Build(terrain.get(), map.GetSize(), map.GetSize());
    for (const MapThing& thing : map.GetThings())
    {
        mPaths.Block(thing.at, GetRadius(thing.kind), 1);
    }
    for (const MapRecipe::Wall& wall : map.GetWalls())
    {
        for (float along = 0; along < wall.path.GetLength(); along += 2 * WallRadius)
        {
            mPaths.Block(wall.path.GetPoint(along), WallRadius, 1);
        }
    }
}

std::vector<Vector2f> MapWays::GetWay(const Vector2f& from, const Vector2f& to)
{
    std::vector<Vector2f> way, corners;
    mPaths.FindPath(from, to, false, corners);
    way.push_back(from);
    way.insert(way.end(), corners.begin(), corners.end());
    return way;
}

bool MapWays::IsReached(const Vector2f& from, const Vector2f& to)
{
    constexpr float near = 3;
    return Math::Length(GetWay(from, to).back() - to) < near;
}

float MapWays::GetLength(const Vector2f& from, const Vector2f& to)
{
    const std::vector<Vector2f> way = GetWay(from, to);
    float length = 0;
    for (size_t i = 1; i < way.size(); ++i)
    {
        length += Math::Length(way[i] - way[i - 1]);
    }
    return length;
}

void MapWays::CheckPlaces(std::vector<std::string>& faults)
{
    const std::vector<Vector2f>&starts = mMap.GetStarts(), &points = mMap.GetSupplyPoints();
    const auto check = [&](const std::string& name, const Vector2f& place) {
        if (!IsOpen(place))
        {
            faults.push_back(
                Fault::Format("nobody can stand on %s, at { %d, %d }: it lies in deep water, on a "
                              "steep slope or under something",
                              name, int(place.x), int(place.y)));
        }
        else if (!IsReached(starts.front(), place))
        {
            faults.push_back(Fault::Format("there is no way from start_1 to %s, at { %d, %d }", name,
                                           int(place.x), int(place.y)));
        }
    };
    for (size_t i = 0; i < starts.size(); ++i)
    {
        check(Fault::Format("start_%u", i + 1), starts[i]);
        if (!points.empty() &&
            std::ranges::none_of(points, [&](const Vector2f& point) { return IsReached(starts[i], point); }))
        {
            faults.push_back(Fault::Format("start_%u has no way to any supply point", i + 1));
        }
    }
    for (size_t i = 0; i < points.size(); ++i)
    {
        check(Fault::Format("point_%u", i + 1), points[i]);
    }
    for (const MapRecipe::Marker& marker : mMap.GetMarkers())
    {
        check("the marker " + marker.name, marker.at);
    }
}

void MapWays::CheckWalls(std::vector<std::string>& faults) const
{
    for (const MapRecipe::Wall& wall : mMap.GetWalls())
    {
        for (float along = 0; along < wall.path.GetLength() && !wall.mayCloseRoads; along += 1)
        {
            const Vector2f at = wall.path.GetPoint(along);
            if (mMap.GetRoadDistance(at.x, at.y) < MapRecipe::RoadWidth / 2)
            {
                faults.push_back(
                    Fault::Format("%s runs across a road at { %d, %d }; \"closed = true\" allows it",
                                  wall.source, int(at.x), int(at.y)));
                break;
            }
        }
    }
}

void MapWays::CheckHouses(std::vector<std::string>& faults) const
{
    constexpr float deep = 0.75f; // where troops can't wade
    const std::vector<Vector2f> houses = mMap.GetPlaces(MapThing::House);
    for (size_t i = 0; i < houses.size(); ++i)
    {
        const Vector2f& at = houses[i];
        if (mMap.GetHeight(at.x, at.y) < MapRecipe::WaterHeight - deep)
        {
            faults.push_back(
                Fault::Format("the house at { %d, %d } stands in deep water", int(at.x), int(at.y)));
        }
        const auto isInside = [&](const Vector2f& other) {
            return Math::Length(other - at) < GetRadius(MapThing::House);
        };
        if (std::any_of(houses.begin(), houses.begin() + ptrdiff_t(i), isInside))
        {
            faults.push_back(
                Fault::Format("two houses stand in one place, at { %d, %d }", int(at.x), int(at.y)));
        }
    }
}

std::vector<std::string> MapWays::FindFaults()
{
    std::vector<std::string> faults;
    CheckPlaces(faults);
    CheckWalls(faults);
    CheckHouses(faults);
    return faults;
}
