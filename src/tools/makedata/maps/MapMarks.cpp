#include "tools/makedata/maps/MapMarks.h"

#include "kits/calc/Vector.h"
#include "terrain/paint/RenderCompositeSplats.h"
#include "terrain/paint/RenderCompositeStrips.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
constexpr float RoadTiling = 32; // texels a unit, as across a road of the usual width

/// from, to: metres along the road's path.
void LayStretch(const MapRecipe::Road& road, Dirt::TT::RenderCompositeStrips& strips, float from, float to)
{
    // The second point and the last but one lie a third of a span in: then the curve keeps an even pace,
    // and can be measured well.
    const int spans = int((to - from) / 9) + 1;
    std::vector<Math::Vector2f> points;
    for (int i = -1; i <= spans + 1; ++i)
    {
        const float at = i == 0       ? 1 / 3.0f
                         : i == spans ? float(spans) - 1 / 3.0f
                                      : float(std::clamp(i, 0, spans));
        points.push_back(road.path.GetPoint(from + (to - from) * at / float(spans)));
    }
    const Dirt::TT::StripHandle strip = strips.AddStrip(points, "road/ruts", road.width);
    const float fade = std::min(9 / (to - from), 0.4f);
    strips.SetTiling(strip, RoadTiling * MapRecipe::RoadWidth / road.width);
    strips.SetColours(strip, {{0, 0x00FFFFFF}, {fade, 0xFFFFFFFF}, {1 - fade, 0xFFFFFFFF}, {1, 0x00FFFFFF}});
}

/// Wheels leave no ruts in the water, and none where a headquarters stands.
bool HasRuts(const MapRecipe& map, const Math::Vector2f& place)
{
    constexpr float dry = 0.4f, camp = 5;
    return map.GetHeight(place.x, place.y) > MapRecipe::WaterHeight + dry &&
           std::ranges::none_of(map.GetStarts(), [&](const Math::Vector2f& start) {
               return Math::Length(start - place) < camp;
           });
}
}

void MapMarks::LayRoads(const MapRecipe& map, Dirt::TT::RenderCompositeStrips& strips)
{
    constexpr float shortest = 8, step = 1;
    for (const MapRecipe::Road& road : map.GetRoads())
    {
        float from = 0;
        for (float along = 0; along <= road.path.GetLength() + step; along += step)
        {
            if (along > road.path.GetLength() || !HasRuts(map, road.path.GetPoint(along)))
            {
                if (along - from > shortest)
                {
                    LayStretch(road, strips, from, std::min(along, road.path.GetLength()));
                }
                from = along + step;
            }
        }
    }
}

void MapMarks::ScatterSplats(const MapRecipe& map, Dirt::TT::RenderCompositeSplats& splats)
{
    uint32_t draws = 0;
    const auto random = [&] { return Paint::Noise(float(++draws), 0, map.GetSeed() + 307); };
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
    const float size = map.GetSize();
    const int patches = int(45 * size * size / (256 * 256));
    for (int i = 0; i < patches; ++i)
    {
        const Math::Vector2f place{(random() - 0.5f) * size, (random() - 0.5f) * size};
        if (map.GetRoadDistance(place.x, place.y) > 9)
        {
            for (size_t way = 0; way < map.GetSymmetry().GetCount(); ++way)
            {
                add(i % 3 ? "dirt/patch" : "gravel/scree", map.GetSymmetry().Apply(way, place), 5, 10);
            }
        }
    }
    for (const Math::Vector2f& rock : map.GetPlaces(MapThing::Rock))
    {
        add("gravel/scree", rock, 6.5f, 8.5f);
    }
    for (const Math::Vector2f& house : map.GetPlaces(MapThing::House))
    {
        add("dirt/patch", house, 15, 17);
    }
    // Now close together, now far apart: at even distances they look like a pattern.
    constexpr float leastBetweenPuddles = 9, mostBetweenPuddles = 110;
    const auto getWayToPuddle = [&] {
        const float share = random();
        return leastBetweenPuddles + (mostBetweenPuddles - leastBetweenPuddles) * share * share;
    };
    for (const MapRecipe::Road& road : map.GetRoads())
    {
        for (float at = getWayToPuddle(); at < road.path.GetLength(); at += getWayToPuddle())
        {
            const Math::Vector2f middle = road.path.GetPoint(at);
            const Math::Vector2f way =
                Math::Normalize(road.path.GetPoint(at + 1) - road.path.GetPoint(at - 1));
            const Math::Vector2f place =
                middle + Math::Vector2f{way.y, -way.x} * (road.width * (random() > 0.5f ? 0.17f : -0.17f));
            addTurned("road/puddle", place, 1.8f, 5, SignedAngle2D(way, {0, 1}));
        }
    }
    splats.RenumberDrawOrder();
}
