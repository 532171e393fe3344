#include "mods/halvorn/Territory.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Vector.h"
#include "kits/world/TerrainVis.h"

namespace Halvorn
{
namespace
{
constexpr float SectorReach = 26;                  // units from a point
constexpr float BorderRise = 1, BorderFade = 1.7f; // units: to the full colour, and from there to none
constexpr uint32_t Shades = 16, BorderOpacity = 120;

/// inside: units from the border.
uint32_t GetShade(float inside)
{
    const float fade = std::max(1 - (inside - BorderRise) / BorderFade, 0.0f);
    return uint32_t(std::clamp(std::min(inside / BorderRise, fade * fade), 0.0f, 1.0f) * (Shades - 1) + 0.5f);
}
}

void Territory::Show(TerrainOverlayInterface& overlay, const Math::Vector2f& mapSize,
                     std::vector<Sector> sectors)
{
    if (sectors == mPainted)
    {
        return;
    }
    mPainted = std::move(sectors);
    overlay.SetShown(!mPainted.empty());
    if (mPainted.empty())
    {
        return;
    }

    // For each colour a run of shades from clear to full. There are as few colours as sides.
    std::vector<MathPrim::PackedColour> palette;
    std::vector<uint8_t> firstShades;
    for (const Sector& sector : mPainted)
    {
        const MathPrim::PackedColour clear = sector.colour & 0xFFFFFF;
        firstShades.push_back(uint8_t(std::ranges::find(palette, clear) - palette.begin()));
        for (uint32_t shade = 0; palette.size() < firstShades.back() + Shades; ++shade)
        {
            palette.push_back(clear | shade * BorderOpacity / (Shades - 1) << 24);
        }
    }

    const Math::Vector2f perUnit{overlay.GetTexelsPerUnitX(), overlay.GetTexelsPerUnitZ()};
    const uint32_t width = uint32_t(mapSize.x * perUnit.x), height = uint32_t(mapSize.y * perUnit.y);
    std::vector<uint8_t> texels(size_t(width) * height);
    for (size_t i = 0; i < texels.size(); ++i)
    {
        const Math::Vector2f place =
            Math::Vector2f{(float(i % width) + 0.5f) / perUnit.x, (float(i / width) + 0.5f) / perUnit.y} -
            mapSize / 2;
        float nearest = FLT_MAX, second = FLT_MAX;
        for (size_t sector = 0; sector < mPainted.size(); ++sector)
        {
            const float distance = Math::Length(place - mPainted[sector].centre);
            second = std::min(second, std::max(distance, nearest));
            if (distance < nearest)
            {
                nearest = distance;
                texels[i] = firstShades[sector];
            }
        }
        texels[i] += uint8_t(GetShade(std::min(SectorReach - nearest, (second - nearest) / 2)));
    }
    overlay.Update(texels, width, height, palette);
}
}
