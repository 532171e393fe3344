/*
 * Walks the path of each wall on the map and spawns an entity per section, noting it in that
 * wall's spline; the scene takes over the finished splines, and a map without walls leaves it
 * untouched.
 */
#include "tools/makedata/maps/Walls.h"

#include "kits/calc/Vector.h"
#include "kits/world/World.h"
#include "simvis/walls/WallSplineManager.h"
#include "tools/makedata/land/MapRecipe.h"
#include "world/GEWorld.h"

namespace
{
constexpr float WallSectionLength = 2.4f; // of the model

void PlaceWall(World& world, const MapRecipe::Wall& wall, WallSpline& spline)
{
    constexpr float step = 0.05f;
    const MapPath& path = wall.path;
    PropertyBagGroup* blueprint =
        PropertyBagGroupManager::Instance()->GetGroup(("ebps\\halvorn\\" + wall.blueprint).c_str());
    // The end of the last section, which moves on only when the next one is placed, so that
    // sections meet end to end. What counts is the straight distance between the ends, not the way
    // along the path: a bend opens no gaps, and a section spans 2.4 to about 2.45.
    Math::Vector2f left = path.GetPoint(0);
    for (float along = 0; along < path.GetLength(); along += step)
    {
        const Math::Vector2f right = path.GetPoint(along);
        if (Math::Length(right - left) < WallSectionLength)
        {
            continue;
        }
        const Math::Vector2f middle = (left + right) / 2, way = Math::Normalize(right - left);
        Entity* section = world.SpawnEntity(blueprint, nullptr, middle);
        if (!section)
        {
            throw std::runtime_error("there is no " + wall.blueprint);
        }
        // not beside others
        section->SetTransform(world.MakeTransform(middle, {-way.y, way.x}, false), false, 1);
        spline.sections.push_back({section});
        left = right;
    }
}
}

void PlaceWalls(const MapRecipe& map, GEWorld& scene)
{
    if (map.GetWalls().empty())
    {
        return;
    }
    auto walls = std::make_unique<WallSplineManager>();
    for (const MapRecipe::Wall& wall : map.GetWalls())
    {
        PlaceWall(*scene.GetWorld(), wall, walls->CreateSpline());
    }
    scene.SetWallSplines(std::move(walls));
}
