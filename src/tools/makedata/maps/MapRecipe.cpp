#include "tools/makedata/maps/MapRecipe.h"

#include "kits/calc/Exact.h"
#include "kits/calc/Vector.h"
#include "tools/makedata/pictures/Paint.h"

// Every build makes the same maps: peers compare them.

namespace
{
constexpr float Diagonal = 0.70710678f;
constexpr float RiverHalfWidth = 9, FordLength = 22, IslandRadius = 6, CampRadius = 26;

float Distance(float x, float z)
{
    return Math::Length(Math::Vector2f{x, z});
}

float Ease(float from, float to, float value)
{
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

float GetRoadBend(float along)
{
    return 12 * Calc::Sinf(along * 0.05f);
}

/// Noise with the same value at both ends of a line through the middle.
float GetEvenNoise(float x, float z, uint32_t seed, int octaves)
{
    return (Paint::Noise(x, z, seed, octaves) + Paint::Noise(-x, -z, seed, octaves)) / 2;
}

bool IsNear(std::span<const Math::Vector2f> places, const Math::Vector2f& place, float distance)
{
    return std::any_of(places.begin(), places.end(), [&](const Math::Vector2f& other) {
        return Distance(other.x - place.x, other.y - place.y) < distance;
    });
}

/// Pairs of places on opposite sides, away from everything that needs its room.
std::vector<Math::Vector2f> Scatter(const MapRecipe& map, size_t count, uint32_t seed, float distance,
                                    float fromRiver, float fromRoad,
                                    const std::function<bool(const Math::Vector2f&)>& suits)
{
    std::vector<Math::Vector2f> places;
    constexpr float room = MapRecipe::Size - 2 * MapRecipe::SafeMargin;
    for (int attempt = 0; places.size() < count && attempt < 5000; ++attempt)
    {
        const auto random = [&](int part) {
            return Paint::Noise(float(attempt * 2 + part), 0, seed + map.seed) - 0.5f;
        };
        const Math::Vector2f place{random(0) * room, random(1) * room};
        if (!IsNear(places, place, distance) && !IsNear(map.GetSupplyPoints(), place, 14) &&
            !IsNear(map.GetHouses(), place, 12) && !IsNear(map.GetHouses(), -place, 12) &&
            !IsNear(map.GetStarts(), place, 34) && map.GetRiverDistance(place.x, place.y) > fromRiver &&
            map.GetRoadDistance(place.x, place.y) > fromRoad && suits(place))
        {
            places.push_back(place);
            places.push_back({-place.x, -place.y});
        }
    }
    return places;
}
}

std::span<const MapRecipe> MapRecipe::GetAll()
{
    static constexpr MapRecipe maps[] = {
        {"Scenarios\\MP\\2p_demo", "Two Banks", 11, false},
        {"Scenarios\\MP\\4p_demo", "Four Camps", 17, false, 4},
        {"Scenarios\\SP\\m1", "Village on the Ostra", 23, true},
        {"Scenarios\\SP\\m2", "Their Last Stores", 37, true},
        {"Scenarios\\SP\\m3", "What Is Left", 53, true},
        {"Scenarios\\SP\\k1", "Night Crossing", 71, true, 2, true},
        {"Scenarios\\MP\\8p_demo", "The Whole Valley", 29, false, 8},
        {"Scenarios\\MP\\Operations\\4p_wall", "The Last Bridgehead", 43, false, 4},
        {"Packs\\Uplands\\data\\scenarios\\mp\\2p_hamlet", "The Hamlet", 64, true},
        {"Scenarios\\MP\\8p_armour", "Iron Meadows", 83, false, 8},
        {"Scenarios\\MP\\Operations\\8p_road", "The Long Road", 97, false, 8},
    };
    return maps;
}

float MapRecipe::GetRiverDistance(float x, float z) const
{
    const float across = (x + z) * Diagonal, along = (x - z) * Diagonal;
    return std::abs(across - 13 * Calc::Sinf(along * 0.034f + 0.002f * float(seed % 7) * along));
}

float MapRecipe::GetRoadDistance(float x, float z) const
{
    const float across = (x - z) * Diagonal, along = (x + z) * Diagonal;
    return std::abs(across - GetRoadBend(along));
}

Math::Vector2f MapRecipe::GetRoadPoint(float along) const
{
    const float across = GetRoadBend(along);
    return {(along + across) * Diagonal, (along - across) * Diagonal};
}

float MapRecipe::GetHeight(float x, float z) const
{
    // two waves that cross, with a little roughness
    const float turn = float(seed % 10) * 0.002f;
    float height = 6.5f + 2.8f * Calc::Cosf(0.05f * x + (0.02f + turn) * z) +
                   2.2f * Calc::Cosf((0.03f + turn) * x - 0.055f * z) +
                   2 * GetEvenNoise(x * 0.05f, z * 0.05f, seed, 2);
    for (const Math::Vector2f& start : GetStarts())
    {
        height +=
            (5 - height) * Ease(CampRadius * 2.2f, CampRadius * 0.8f, Distance(x - start.x, z - start.y));
    }

    // hills around the map, behind which the ground may end
    const float beyond = std::max(std::abs(x), std::abs(z)) - Size / 2;
    height += 16 * Ease(10, Surroundings, beyond) * (0.6f + GetEvenNoise(x * 0.03f, z * 0.03f, seed + 3, 2));

    const float middle = Distance(x, z), river = GetRiverDistance(x, z);
    const float ford = Ease(FordLength * 1.5f, FordLength, middle);
    const float bed = -2.6f + 2.3f * ford;
    height = bed + (height - bed) * Ease(RiverHalfWidth * 0.5f, RiverHalfWidth * 3.2f, river);
    const float island = Ease(IslandRadius * 1.5f, IslandRadius * 0.7f, middle);
    height += (std::max(height, 0.7f) - height) * island;
    return WaterHeight + height;
}

float MapRecipe::GetDirt(float x, float z) const
{
    float dirt = Ease(0.56f, 0.7f, GetEvenNoise(x * 0.06f, z * 0.06f, seed + 5, 3));
    dirt = std::max(dirt, Ease(5, 2.5f, GetRoadDistance(x, z)));
    for (const auto& places : {GetStarts(), GetSupplyPoints()})
    {
        for (const Math::Vector2f& place : places)
        {
            dirt = std::max(dirt, Ease(16, 6, Distance(x - place.x, z - place.y)));
        }
    }
    return dirt;
}

std::span<const Math::Vector2f> MapRecipe::GetStarts() const
{
    static constexpr Math::Vector2f places[] = {{-88, -88},  {88, 88},  {-96, -20}, {96, 20},
                                                {-14, -106}, {14, 106}, {-110, 46}, {110, -46}};
    return std::span(places).first(players);
}

std::span<const Math::Vector2f> MapRecipe::GetSupplyPoints() const
{
    static constexpr Math::Vector2f places[] = {{0, 0}, {-78, 26}, {78, -26}, {-22, -72}, {22, 72}};
    return places;
}

std::vector<Math::Vector2f> MapRecipe::GetRocks() const
{
    return Scatter(*this, 30, 101, 9, RiverHalfWidth + 6, 7, [](const Math::Vector2f&) { return true; });
}

std::span<const Math::Vector2f> MapRecipe::GetHouses() const
{
    static constexpr Math::Vector2f places[] = {{32, 34}, {52, 26}, {30, 47}, {41, 60}, {59, 44}};
    return village ? std::span<const Math::Vector2f>(places) : std::span<const Math::Vector2f>();
}

std::vector<Math::Vector2f> MapRecipe::GetTrees() const
{
    // in groves, with open ground between them to fight on
    const std::vector<Math::Vector2f> rocks = GetRocks();
    return Scatter(*this, 140, 211, 4.5f, RiverHalfWidth + 8, 8, [&](const Math::Vector2f& place) {
        return GetEvenNoise(place.x * 0.045f, place.y * 0.045f, seed + 9, 1) > 0.56f &&
               !IsNear(rocks, place, 5);
    });
}
