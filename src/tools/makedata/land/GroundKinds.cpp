#include "tools/makedata/land/GroundKinds.h"

#include <algorithm>
#include <cmath>

#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/pictures/Paint.h"

namespace GroundKinds
{
namespace
{
/// Ground that the text asks for lies over all that lay there. Gravel doesn't fade out, it ends in a ragged
/// rim.
void Paint(const MapRecipe& map, float x, float z, float rough, Shares& shares)
{
    for (const MapRecipe::Cover& cover : map.GetGrounds())
    {
        float share = map.GetShare(cover, x, z);
        if (cover.kind == "gravel" && cover.share > 0)
        {
            share = cover.share * Ease(0.4f, 0.6f, share / cover.share + rough * 0.8f);
        }
        if (share <= 0)
        {
            continue;
        }
        const size_t kind = size_t(std::ranges::find(All, cover.kind, &Kind::name) - All.begin());
        for (size_t above = 0; above < kind; ++above)
        {
            shares[above] *= 1 - share;
        }
        shares[kind] = std::max(shares[kind], share);
    }
}
}

Shares GetShares(const MapRecipe& map, float x, float z)
{
    const auto noise = [&](float frequency, uint32_t salt, int octaves) {
        // turned, so that the grid behind the noise doesn't show along the map's axes
        return Paint::Noise((x * 0.8f + z * 0.6f) * frequency, (z * 0.8f - x * 0.6f) * frequency,
                            map.GetSeed() + salt, octaves);
    };
    const float rough = noise(0.4f, 61, 3) - 0.5f;
    const float patches = noise(0.05f, 62, 5);
    const float aboveWater = map.GetHeight(x, z) - MapRecipe::WaterHeight;
    const float slope = map.GetSlope(x, z);
    const float wheels = std::abs(map.GetRoadDistance(x, z, false) + rough * 2);
    const float dirt = map.GetDirt(x, z);
    const float frayed = std::clamp(dirt + rough * 5 * dirt * (1 - dirt), 0.0f, 1.0f);
    Shares shares{
        Ease(3.4f, 1.6f, wheels) * Ease(-0.1f, 0.4f, aboveWater) * 0.95f,
        Ease(0.3f, -0.5f, aboveWater + rough * 1.2f) * Ease(0.38f, 0.55f, noise(0.09f, 63, 3)),
        Ease(1.5f, 0.6f, aboveWater + rough * 1.6f),
        Ease(0.8f, 1.0f, slope + rough * 0.2f) * 0.95f, // bare rock is what nobody climbs
        std::max(frayed * 0.95f, Ease(0.24f, 0.45f, slope + rough * 0.3f) * 0.85f),
        Ease(0.36f, 0.66f, patches + rough * 0.25f + std::clamp(aboveWater - 6, 0.0f, 4.0f) * 0.03f) * 0.9f,
        1,
    };
    Paint(map, x, z, rough, shares);
    return shares;
}

size_t GetMain(const Shares& shares)
{
    size_t main = shares.size() - 1;
    float left = 1, most = 0; // of the ground that nothing has covered yet
    for (size_t i = 0; i < shares.size(); ++i)
    {
        if (left * shares[i] > most)
        {
            most = left * shares[i];
            main = i;
        }
        left *= 1 - shares[i];
    }
    return main;
}
}
