#include "tools/makedata/maps/Land.h"

#include "tools/makedata/land/GroundKinds.h"

using Paint::Colour;
using Paint::Mix;
using Paint::Rgb;

namespace
{
float Blend(float a, float b, float share)
{
    return a + (b - a) * share;
}

Colour Blend(const Colour& a, const Colour& b, float share)
{
    return Colour::Lerp(a, b, share);
}
}

Land::Land(const MapRecipe& map, bool planted)
    : mSize(map.GetSize()), mHeights(Cells * Cells), mColours(Cells * Cells)
{
    for (int i = 0; i < Cells * Cells; ++i)
    {
        mHeights[size_t(i)] = map.GetHeight(ToWorld(i % Cells), ToWorld(i / Cells));
    }
    for (int i = 0; i < Cells * Cells; ++i)
    {
        mColours[size_t(i)] = GetGround(map, ToWorld(i % Cells), ToWorld(i / Cells));
    }
    if (planted)
    {
        Plant(map);
    }
    for (int i = 0; i < Cells * Cells; ++i)
    {
        mColours[size_t(i)] =
            Paint::Lit(mColours[size_t(i)], GetLight(ToWorld(i % Cells), ToWorld(i / Cells)));
    }
}

float Land::ToWorld(int cell) const
{
    return (float(cell) + 0.5f) * mSize / Cells - mSize / 2;
}

template<class T> T Land::Sample(const std::vector<T>& grid, float x, float z) const
{
    const float column = std::clamp((x / mSize + 0.5f) * Cells - 0.5f, 0.0f, Cells - 1.001f);
    const float row = std::clamp((z / mSize + 0.5f) * Cells - 0.5f, 0.0f, Cells - 1.001f);
    const float u = column - std::floor(column), v = row - std::floor(row);
    const T* at = grid.data() + size_t(row) * Cells + size_t(column);
    return Blend(Blend(at[0], at[1], u), Blend(at[Cells], at[Cells + 1], u), v);
}

template float Land::Sample(const std::vector<float>&, float, float) const;
template Colour Land::Sample(const std::vector<Colour>&, float, float) const;

Colour Land::GetGround(const MapRecipe& map, float x, float z) const
{
    const GroundKinds::Shares shares = GroundKinds::GetShares(map, x, z);
    Colour colour{};
    for (size_t i = shares.size(); i-- > 0;)
    {
        colour = Mix(colour, Rgb(GroundKinds::All[i].colour), shares[i]);
    }
    return Paint::Lit(colour, (Paint::Noise(x * 0.9f, z * 0.9f, 7, 3) - 0.5f) * 0.3f);
}

void Land::Plant(const MapRecipe& map)
{
    for (const MapThing& thing : map.GetThings())
    {
        switch (thing.kind)
        {
        case MapThing::Tree:
            Raise(map, thing.at, 2.6f, 5, 0x2E3B24);
            break;
        case MapThing::Rock:
            Raise(map, thing.at, 1.8f, 1.8f, 0x6F6C66);
            break;
        case MapThing::House:
            Raise(map, thing.at, 4.5f, 5, 0x7A4A38, true);
            break;
        }
    }
    constexpr float step = 1.2f;
    for (const MapRecipe::Wall& wall : map.GetWalls())
    {
        for (float along = 0; along < wall.path.GetLength(); along += step)
        {
            Raise(map, wall.path.GetPoint(along), 0.9f, 1.2f, 0x8A857A);
        }
    }
}

/// Round things rise to the middle, houses have a roof along x.
void Land::Raise(const MapRecipe& map, const Math::Vector2f& place, float radius, float height,
                 uint32_t colour, bool house)
{
    const float ground = map.GetHeight(place.x, place.y), perUnit = Cells / mSize;
    const int reach = int(radius * 1.3f * perUnit) + 1;
    const int column = int((place.x + mSize / 2) * perUnit), row = int((place.y + mSize / 2) * perUnit);
    for (int z = std::max(row - reach, 0); z < std::min(row + reach, Cells); ++z)
    {
        for (int x = std::max(column - reach, 0); x < std::min(column + reach, Cells); ++x)
        {
            const float dx = (ToWorld(x) - place.x) / radius, dz = (ToWorld(z) - place.y) / radius;
            const float rim = house ? std::max(std::abs(dx) * 0.8f, std::abs(dz) * 1.2f) : std::hypot(dx, dz);
            if (rim >= 1)
            {
                continue;
            }
            const size_t cell = size_t(z) * Cells + size_t(x);
            const float grain = Paint::Noise(dx * 4 + place.x, dz * 4 + place.y, 5, 2) - 0.5f;
            const float shape =
                house ? 1 - std::abs(dz) * 0.6f : std::sqrt(1 - rim * rim) * (1 + grain * 0.5f);
            mHeights[cell] = std::max(mHeights[cell], ground + height * shape);
            mColours[cell] = Paint::Lit(Rgb(colour), grain * 0.6f);
        }
    }
}

/// From the north-west, with the shadows that things cast.
float Land::GetLight(float x, float z) const
{
    const float step = mSize / Cells;
    const float dx = GetHeight(x + step, z) - GetHeight(x - step, z);
    const float dz = GetHeight(x, z + step) - GetHeight(x, z - step);
    const float light = (dx - dz) / std::sqrt(dx * dx + dz * dz + 4 * step * step) * 0.45f;
    const float height = GetHeight(x, z);
    for (int i = 1; i < 10; ++i)
    {
        const float distance = float(i) * 0.9f;
        if (GetHeight(x - distance * 0.7f, z + distance * 0.7f) > height + distance * 0.75f)
        {
            return std::min(light, 0.0f) - 0.3f;
        }
    }
    return light;
}
