#include "tools/makedata/maps/MapMarks.h"

#include "kits/calc/Vector.h"
#include "terrain/paint/RenderCompositeSplats.h"
#include "terrain/paint/RenderCompositeStrips.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
constexpr float RoadWidth = 6.4f;
constexpr float RoadTiling = 32; // texels a unit, as across it

/// from, to: as for MapRecipe::GetRoadPoint.
void LayStretch(const MapRecipe& map, Dirt::TT::RenderCompositeStrips& strips, float from, float to)
{
    // The second point and the last but one lie a third of a span in: then the curve keeps an even pace,
    // and can be measured well.
    const int spans = int(std::abs(to - from) / 9) + 1;
    std::vector<Math::Vector2f> points;
    for (int i = -1; i <= spans + 1; ++i)
    {
        const float at = i == 0       ? 1 / 3.0f
                         : i == spans ? float(spans) - 1 / 3.0f
                                      : float(std::clamp(i, 0, spans));
        points.push_back(map.GetRoadPoint(from + (to - from) * at / float(spans)));
    }
    const Dirt::TT::StripHandle strip = strips.AddStrip(points, "road/ruts", RoadWidth);
    const float fade = 9 / std::abs(to - from);
    strips.SetTiling(strip, RoadTiling);
    strips.SetColours(strip, {{0, 0x00FFFFFF}, {fade, 0xFFFFFFFF}, {1 - fade, 0xFFFFFFFF}, {1, 0x00FFFFFF}});
}
}

void MapMarks::LayRoad(const MapRecipe& map, Dirt::TT::RenderCompositeStrips& strips)
{
    for (const float bank : {1.0f, -1.0f})
    {
        LayStretch(map, strips, 10 * bank, 120 * bank);
        LayStretch(map, strips, 129 * bank, 355 * bank);
    }
}

void MapMarks::ScatterSplats(const MapRecipe& map, Dirt::TT::RenderCompositeSplats& splats)
{
    uint32_t draws = 0;
    const auto random = [&] { return Paint::Noise(float(++draws), 0, map.seed + 307); };
    const auto addTurned = [&](const char* name, const Math::Vector2f& place, float smallest, float largest,
                               float angle) {
        const float size = smallest + (largest - smallest) * random();
        const bool flip = random() > 0.5f;
        if (map.GetHeight(place.x, place.y) > MapRecipe::WaterHeight + 1)
        {
            splats.AddFlags(
                splats.CreateSplatAt(name, place, {size, size}, angle, 0xFFFFFFFF, flip, false, true, true),
                Dirt::TT::MarkPersistent);
        }
    };
    const auto add = [&](const char* name, const Math::Vector2f& place, float smallest, float largest) {
        addTurned(name, place, smallest, largest, random() * Math::TwoPi);
    };
    for (int i = 0; i < 45; ++i)
    {
        const Math::Vector2f place{(random() - 0.5f) * MapRecipe::Size, (random() - 0.5f) * MapRecipe::Size};
        if (map.GetRoadDistance(place.x, place.y) > 9)
        {
            add(i % 3 ? "dirt/patch" : "gravel/scree", place, 5, 10);
            add(i % 3 ? "dirt/patch" : "gravel/scree", -place, 5, 10);
        }
    }
    for (const Math::Vector2f& rock : map.GetRocks())
    {
        add("gravel/scree", rock, 6.5f, 8.5f);
    }
    for (const Math::Vector2f& house : map.GetHouses())
    {
        add("dirt/patch", house, 15, 17);
    }
    for (int i = 0; i < 10; ++i) // along the ruts
    {
        const float along = (22 + 9 * (float(i) + random())) * (i % 2 ? 1.0f : -1.0f);
        const Math::Vector2f middle = map.GetRoadPoint(along);
        const Math::Vector2f way = Math::Normalize(map.GetRoadPoint(along + 1) - middle);
        const Math::Vector2f place =
            middle + Math::Vector2f{way.y, -way.x} * (random() > 0.5f ? 1.1f : -1.1f);
        addTurned("road/puddle", place, 3, 5, SignedAngle2D(way, {0, 1}));
    }
    splats.RenumberDrawOrder();
}
