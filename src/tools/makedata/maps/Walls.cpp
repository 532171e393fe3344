#include "tools/makedata/maps/Walls.h"

#include "kits/calc/Vector.h"
#include "kits/world/World.h"
#include "simvis/walls/WallSplineManager.h"
#include "tools/makedata/maps/MapRecipe.h"
#include "world/GEWorld.h"

namespace
{
constexpr float WallSectionLength = 2.4f; // of the model

// Behind the houses on either side of the road.
constexpr Math::Vector2f WestWall[] = {{21, 41}, {19.3f, 48}, {23, 55.5f}, {28.5f, 59}, {31, 64}};
constexpr Math::Vector2f EastWall[] = {{55, 15.7f},    {61.5f, 21}, {63.5f, 29},
                                       {66.5f, 36.5f}, {69.7f, 44}, {66.5f, 52}};

/// On a smooth curve through the points; t counts them.
Math::Vector2f FollowCurve(std::span<const Math::Vector2f> points, float t)
{
    const auto at = [&](int offset) {
        return points[size_t(std::clamp(int(t) + offset, 0, int(points.size()) - 1))];
    };
    const float s = t - std::floor(t);
    const Math::Vector2f leaving = (at(1) - at(-1)) / 2, arriving = (at(2) - at(0)) / 2, way = at(1) - at(0);
    return at(0) +
           (leaving + (way * 3 - leaving * 2 - arriving + (leaving + arriving - way * 2) * s) * s) * s;
}

void PlaceWall(World& world, std::span<const Math::Vector2f> points, WallSpline& spline)
{
    constexpr int stepsBetweenPoints = 500;
    PropertyBagGroup* blueprint = PropertyBagGroupManager::Instance()->GetGroup("ebps\\halvorn\\stone_wall");
    Math::Vector2f left = points.front();
    for (size_t step = 0; step < (points.size() - 1) * stepsBetweenPoints; ++step)
    {
        const Math::Vector2f right = FollowCurve(points, float(step) / stepsBetweenPoints);
        if (Math::Length(right - left) < WallSectionLength)
        {
            continue;
        }
        const Math::Vector2f middle = (left + right) / 2, along = Math::Normalize(right - left);
        Entity* section = world.SpawnEntity(blueprint, nullptr, middle);
        if (!section)
        {
            throw std::runtime_error("there is no stone wall");
        }
        section->SetTransform(world.MakeTransform(middle, {-along.y, along.x}, false), false,
                              1); // not beside others
        spline.sections.push_back({section});
        left = right;
    }
}
}

void PlaceWalls(const MapRecipe& map, GEWorld& scene)
{
    if (!map.village)
    {
        return;
    }
    auto walls = std::make_unique<WallSplineManager>();
    PlaceWall(*scene.GetWorld(), WestWall, walls->CreateSpline());
    PlaceWall(*scene.GetWorld(), EastWall, walls->CreateSpline());
    scene.SetWallSplines(std::move(walls));
}
