#include "tools/makedata/pictures/GroundSheet.h"

using Paint::Colour;
using Paint::Mix;
using Paint::Rgb;

namespace
{
uint32_t Scramble(uint32_t h)
{
    h = (h ^ h >> 16) * 0x7FEB352Du;
    h = (h ^ h >> 15) * 0x846CA68Bu;
    return h ^ h >> 16;
}

float Ease(float t)
{
    return t * t * t * (t * (t * 6 - 15) + 10);
}

uint32_t Pack(float r, float g, float b, float a)
{
    return Colour::FromFloats(std::clamp(r, 0.0f, 1.0f), std::clamp(g, 0.0f, 1.0f), std::clamp(b, 0.0f, 1.0f),
                              std::clamp(a, 0.0f, 1.0f));
}
}

float GroundSheet::Random(uint32_t a, uint32_t b) const
{
    return float(Scramble(Scramble(a * 0x9E3779B9u + mSeed) + b) >> 8) / float(1 << 24);
}

float GroundSheet::Noise(float x, float y, int hills, int octaves, uint32_t salt) const
{
    float sum = 0, weight = 0, share = 1;
    for (int i = 0; i < octaves; ++i, hills *= 2, share *= 0.5f)
    {
        const float u = x * float(hills) / Side, v = y * float(hills) / Side;
        const float left = std::floor(u), top = std::floor(v);
        const auto corner = [&](int dx, int dy) {
            const int column = ((int(left) + dx) % hills + hills) % hills;
            const int row = ((int(top) + dy) % hills + hills) % hills;
            return Random(uint32_t(column * 4096 + row), salt * 31 + uint32_t(i));
        };
        const float s = Ease(u - left), t = Ease(v - top);
        sum += share * ((corner(0, 0) * (1 - s) + corner(1, 0) * s) * (1 - t) +
                        (corner(0, 1) * (1 - s) + corner(1, 1) * s) * t);
        weight += share;
    }
    return sum / weight;
}

void GroundSheet::Fill(const std::function<Spot(float x, float y)>& soil)
{
    for (int y = 0; y < Side; ++y)
    {
        for (int x = 0; x < Side; ++x)
        {
            At(x, y) = soil(float(x), float(y));
        }
    }
}

void GroundSheet::Cover(Spot& spot, const Colour& colour, float height, float gloss, float share)
{
    spot.colour = Mix(spot.colour, colour, share);
    spot.height += (height - spot.height) * share;
    spot.gloss += (gloss - spot.gloss) * share;
}

void GroundSheet::AddBlades(const Blades& blades, uint32_t salt)
{
    for (int i = 0; i < blades.count; ++i)
    {
        const auto random = [&](uint32_t part) { return Random(uint32_t(i) * 8 + part, salt); };
        float x = random(0) * Side, y = random(1) * Side;
        if (Noise(x, y, 24, 2, salt) * 0.7f + random(2) * 0.3f > blades.cover)
        {
            continue;
        }
        const float level = float(i) / float(blades.count);
        const float length = blades.length * (0.6f + 0.8f * random(3));
        float angle = random(4) * 6.2832f;
        const float bend = (random(5) - 0.5f) * 1.6f / length;
        Colour colour = Mix(Rgb(blades.dark), Rgb(blades.light), level * 0.7f + random(6) * 0.3f);
        colour = random(7) < blades.dryShare ? Mix(colour, Rgb(blades.dry), 0.7f) : colour;
        for (float along = 0; along < length; along += 0.7f)
        {
            const float t = along / length, half = blades.width / 2 * (1 - t * t);
            const float height = blades.low + (blades.high - blades.low) * (level * 0.7f + t * 0.3f);
            const Colour shade = Paint::Lit(colour, t * 0.12f - 0.1f);
            for (int dy = -1; dy <= 1; ++dy)
            {
                for (int dx = -1; dx <= 1; ++dx)
                {
                    const float px = std::floor(x) + float(dx), py = std::floor(y) + float(dy);
                    const float distance = std::hypot(px + 0.5f - x, py + 0.5f - y);
                    const float share = std::clamp(half + 0.5f - distance, 0.0f, 1.0f);
                    Cover(At(int(px), int(py)), shade, height, 0.12f, share * 0.8f);
                }
            }
            angle += bend * 0.7f;
            x += std::cos(angle) * 0.7f;
            y += std::sin(angle) * 0.7f;
        }
    }
}

void GroundSheet::AddStone(float x, float y, float radius, const Colour& colour, float rise, float gloss,
                           uint32_t salt)
{
    const float base = At(int(x), int(y)).height;
    const float stretch = 0.75f + 0.5f * Random(salt, 1), turn = Random(salt, 2) * 3.1416f;
    const float c = std::cos(turn), s = std::sin(turn);
    const int reach = int(radius * 1.6f) + 2;
    for (int dy = -reach; dy <= reach; ++dy)
    {
        for (int dx = -reach; dx <= reach; ++dx)
        {
            const float u = (float(dx) * c + float(dy) * s) / stretch,
                        v = (float(dy) * c - float(dx) * s) * stretch;
            const float angle = std::atan2(v, u);
            const float rim = radius * (1 + 0.09f * std::sin(angle * 3 + turn * 5) +
                                        0.06f * std::sin(angle * 5 + turn * 9));
            const float distance = std::hypot(u, v) / rim;
            Spot& spot = At(int(x) + dx, int(y) + dy);
            if (distance > 1) // it presses into the ground
            {
                const float shadow =
                    std::clamp(1 - (distance - 1) * radius / (1 + radius * 0.3f), 0.0f, 1.0f);
                spot.colour = Paint::Lit(spot.colour, -0.35f * shadow);
                continue;
            }
            const float dome = std::sqrt(std::max(1 - distance * distance, 0.0f));
            const float grain = Noise(float(int(x) + dx), float(int(y) + dy), 256, 2, salt) - 0.5f;
            const float share = std::clamp((1 - distance) * radius + 0.3f, 0.0f, 1.0f);
            Cover(spot, Paint::Lit(colour, dome * 0.2f - 0.12f + grain * 0.25f),
                  base + rise * std::min(dome * 1.3f, 1.0f), gloss, share);
        }
    }
}

void GroundSheet::AddStones(const Stones& stones, uint32_t salt)
{
    for (int i = 0; i < stones.count; ++i)
    {
        const auto random = [&](uint32_t part) { return Random(uint32_t(i) * 8 + part, salt); };
        const float size = std::pow(random(2), 4.0f);
        const float radius = stones.smallest + (stones.largest - stones.smallest) * size;
        AddStone(random(0) * Side, random(1) * Side, radius,
                 Mix(Rgb(stones.dark), Rgb(stones.light), random(3)), stones.rise * radius / stones.largest,
                 stones.gloss, salt * 100000 + uint32_t(i));
    }
}

std::unique_ptr<ColourImage> GroundSheet::GetColours() const
{
    auto image = std::make_unique<ColourImage>(Side, Side);
    for (size_t i = 0; i < mSpots.size(); ++i)
    {
        // less light reaches what lies deep
        const Spot& spot = mSpots[i];
        const float light = 0.72f + 0.4f * std::clamp(spot.height, 0.0f, 1.0f);
        image->data[i] =
            Pack(spot.colour.r * light, spot.colour.g * light, spot.colour.b * light, spot.height);
    }
    return image;
}

std::unique_ptr<ColourImage> GroundSheet::GetBumps(float steepness) const
{
    auto image = std::make_unique<ColourImage>(Side, Side);
    for (int y = 0; y < Side; ++y)
    {
        for (int x = 0; x < Side; ++x)
        {
            const float dx = (At(x - 1, y).height - At(x + 1, y).height) * steepness;
            const float dy = (At(x, y - 1).height - At(x, y + 1).height) * steepness;
            const float length = std::sqrt(dx * dx + dy * dy + 1);
            image->data[size_t(y) * Side + size_t(x)] = Pack(
                dx / length * 0.5f + 0.5f, dy / length * 0.5f + 0.5f, 0.5f / length + 0.5f, At(x, y).height);
        }
    }
    return image;
}

std::unique_ptr<ColourImage> GroundSheet::GetGloss() const
{
    auto image = std::make_unique<ColourImage>(Side, Side);
    for (size_t i = 0; i < mSpots.size(); ++i)
    {
        image->data[i] = Pack(mSpots[i].gloss, mSpots[i].gloss, mSpots[i].gloss, 1);
    }
    image->CreateMipMap(); // changes slowly
    return image;
}
