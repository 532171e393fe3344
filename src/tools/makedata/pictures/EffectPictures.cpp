/*
 * Paints the textures of the effects pixel by pixel and writes each to its own file under
 * Data:Art/FX. A table gives every picture its tile size, its number of tiles and a Draw function.
 * Save calls that function once for each tile, with another seed each time, gets an ink back and
 * asks it for the colour at every pixel centre. The inks shape noise, balls and distances with
 * Ramp and Bell, and hold what they need by value, so they outlive the Draw call. Seeds follow
 * from the tile number alone, which makes the pictures repeatable.
 */
#include <random>

#include "kits/calc/Vector.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/Paint.h"

// The textures of the effects. Most are nearly white, for the effects to tint. All are clear at their edges,
// and have a colour where they are clear, too: filtering mixes it in.
namespace
{
using MathPrim::Colour;
using Paint::Noise;

/// x and y run from -1 to 1 over a tile; along a ribbon x goes with u.
using TileInk = std::function<Colour(float x, float y)>;

// A smooth step from 0 at `from` to 1 at `to`, flat beyond both. `from` may be the larger one:
// Ramp(1, 0.65f, out) is 1 up to 0.65, 0.5 at 0.825 and 0 from 1 on, which is how the inks clear
// the rim of a tile. The two must differ, or it divides by zero.
float Ramp(float from, float to, float value)
{
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// 1 at zero and 0.37 at `width` on either side. It fades without a definite end, so the inks
// multiply it by a Ramp where a tile has to end clear.
float Bell(float value, float width)
{
    return std::exp(-value * value / (width * width));
}

Colour Grey(float shade, float alpha)
{
    return {shade, shade, shade, alpha};
}

/// Noise along a circle, with so many hills on it.
float NoiseAround(float x, float y, float hills, uint32_t seed, int octaves = 1)
{
    // Moves the point along its own direction onto a circle that is `hills` units of noise long,
    // so the result depends on the direction alone and closes without a seam. For 70 hills the
    // radius is 11.1, and the offset of 50 keeps the coordinates positive. The lower bound avoids
    // a division by zero in the middle.
    const float scale = hills / Math::TwoPi / std::max(std::hypot(x, y), 1e-4f);
    return Noise(50 + x * scale, 50 + y * scale, seed, octaves);
}

/// Balls that are scattered within a circle, the smaller the farther out.
class Lumps
{
public:
    // Each ball takes three numbers from the dice in a fixed order: distance, angle, size. Another
    // order or one more draw changes every picture that is built on Lumps.
    Lumps(uint32_t seed, int count, float reach, float largest, float smallest)
    {
        std::minstd_rand dice(seed * 7919 + 13);
        const auto unit = [&dice] { return float(dice() >> 8 & 0xFFFF) / 0xFFFF; };
        for (int i = 0; i < count; ++i)
        {
            // The root spreads the balls evenly over the area instead of crowding them in the
            // middle, and i gives each ball a ring of its own, so none stays empty by chance.
            const float out = std::sqrt((float(i) + unit()) / float(count)), angle = Math::TwoPi * unit();
            // z forms a dome, with the middle nearest to the viewer. The radius is 0.6 to 1.2
            // times the interpolated size: near the middle of a puff, where that is 0.46, it comes
            // to 0.28 to 0.55.
            mBalls.push_back({std::cos(angle) * out * reach, std::sin(angle) * out * reach,
                              (1 - out * out) * reach,
                              MathPrim::Lerpf(largest, smallest, out) * (0.6f + 0.6f * unit())});
        }
    }

    struct Sample
    {
        float depth = 0; // of all balls together along the line of sight
        float bulge = 0; // 1 in the middle of the nearest, 0 in the folds
    };

    Sample At(float x, float y) const
    {
        Sample sample;
        // Not zero, so that a point outside all balls gets a bulge of 0 instead of 0 / 0.
        float weights = 1e-6f;
        for (const Math::Vector4f& ball : mBalls)
        {
            // 1 in the centre of the ball and 0 at its rim. Points beyond the rim must be skipped,
            // as the root below would be of a negative number.
            const float inside =
                1 - (std::pow(x - ball.x, 2.0f) + std::pow(y - ball.y, 2.0f)) / (ball.w * ball.w);
            if (inside <= 0)
            {
                continue;
            }
            // The exponent holds the height of the ball's front surface, so the nearest ball
            // outweighs the rest without a hard switch: one that is 0.25 higher counts about 9.5
            // times as much. The factor `inside` lets the weight start from 0 at the rim, or edges
            // would show there.
            const float weight = std::exp((ball.z + std::sqrt(inside) * ball.w) * 9) * inside;
            sample.depth += inside * inside * ball.w;
            sample.bulge += weight * inside;
            weights += weight;
        }
        sample.bulge /= weights;
        return sample;
    }

private:
    std::vector<Math::Vector4f> mBalls; // w: the radius
};

/// Lumps as turbulent air has left them.
Lumps::Sample Stir(const Lumps& lumps, float x, float y, uint32_t seed, float strength)
{
    // Shifts the point that is looked up, not the balls. Two seeds keep the shifts in x and y
    // independent, and a noise of 0.5 shifts nothing.
    return lumps.At(x + (Noise(x * 4 + 9, y * 4 + 9, seed + 1, 4) - 0.5f) * strength,
                    y + (Noise(x * 4 + 9, y * 4 + 9, seed + 2, 4) - 0.5f) * strength);
}

TileInk DrawPuff(uint32_t seed)
{
    return [lumps = Lumps(seed, 46, 0.62f, 0.46f, 0.24f), seed](float x, float y) {
        const Lumps::Sample cloud = Stir(lumps, x, y, seed, 0.3f);
        const float grain = Noise(x * 6 + 9, y * 6 + 9, seed, 4);
        // The alpha nears 1 as depth grows, and the squared grain makes some places far denser
        // than others. The shade doesn't depend on the alpha, so clear pixels keep a grey.
        return Grey(0.22f + 0.55f * cloud.bulge + 0.45f * grain,
                    (1 - std::exp(-cloud.depth * (0.3f + 9 * grain * grain))) *
                        Ramp(1, 0.65f, std::hypot(x, y)));
    };
}

/// Thin and torn, for dust and mist.
TileInk DrawWisp(uint32_t seed)
{
    return [seed](float x, float y) {
        const float swirl = Noise(x * 1.5f + 9, y * 1.5f + 9, seed + 1, 2) * 1.6f;
        const float grain = Noise(x * 2.4f + 9 + swirl, y * 2.4f + 9 - swirl, seed, 5);
        const float body = Ramp(1, 0.05f, std::hypot(x, y));
        // The body also lifts the grain over the threshold: a grain of 0.5 enters the ramp as 0.77
        // in the middle but as 0.42 near the rim, so the wisp is torn more the farther out it
        // gets.
        return Grey(0.8f + 0.25f * grain, body * Ramp(0.1f, 0.95f, grain + 0.35f * body - 0.08f));
    };
}

TileInk DrawFire(uint32_t seed)
{
    return [lumps = Lumps(seed + 40, 40, 0.6f, 0.44f, 0.2f), seed](float x, float y) {
        const Lumps::Sample cloud = Stir(lumps, x, y, seed, 0.45f);
        const float grain = Noise(x * 5 + 9, y * 5 + 9, seed, 4);
        const float body = 1 - std::exp(-cloud.depth * 2.2f);
        const float heat = body * (0.2f + 0.45f * cloud.bulge + 0.6f * grain);
        // Red rises first, then green, then blue, so heat runs from dark red through orange to
        // pale yellow. A heat of 0.45 gives about (1, 0.46, 0.07).
        return Colour{0.25f + 0.75f * Ramp(0, 0.45f, heat), 0.13f + 0.8f * Ramp(0.08f, 0.92f, heat),
                      0.07f + 0.63f * Ramp(0.45f, 1.05f, heat),
                      Ramp(0.02f, 0.95f, body * (0.3f + 1.4f * grain)) * Ramp(1, 0.65f, std::hypot(x, y))};
    };
}

/// A burst of burning gas with tongues all around.
TileInk DrawFlash(uint32_t seed)
{
    return [seed](float x, float y) {
        // Squaring the noise keeps most directions short and lets a few tongues shoot far out. The
        // 0.3 keeps the reach above 0, which the ramp below needs.
        const float out = std::hypot(x, y),
                    reach = 0.3f + 0.85f * std::pow(NoiseAround(x, y, 13, seed, 2), 2.0f);
        const float heat =
            std::min(Ramp(reach, 0, out) + 0.35f * Bell(out, 0.45f), 1.0f) * Ramp(1, 0.75f, out);
        return Colour{1, 0.5f + 0.5f * heat, 0.15f + 0.75f * heat * heat, heat};
    };
}

/// Crumbs of earth, or drops, around a denser middle.
TileInk DrawGrains(uint32_t seed)
{
    return [coarse = Lumps(seed + 80, 36, 0.72f, 0.13f, 0.05f),
            fine = Lumps(seed + 90, 260, 0.9f, 0.05f, 0.022f), mist = DrawWisp(seed + 7),
            seed](float x, float y) {
        const Lumps::Sample big = Stir(coarse, x, y, seed, 0.25f), small = fine.At(x, y);
        // A steep ramp turns soft balls into crumbs: one with a radius of 0.1 is solid out to
        // about two thirds of it.
        const float solid = std::max(Ramp(0, 0.03f, big.depth), 0.85f * Ramp(0, 0.014f, small.depth));
        // Where nothing is solid the shade is 1, so only the crumbs get dark folds and the mist
        // between them stays bright.
        return Grey(0.55f + 0.45f * std::max(big.bulge, 1 - solid),
                    std::max(solid, mist(x, y).a * 0.45f) * Ramp(1, 0.85f, std::hypot(x, y)));
    };
}

TileInk DrawGlow(uint32_t)
{
    return [](float x, float y) {
        const float out = std::hypot(x, y);
        // The two bells add up to 1 in the middle. The wide one would still leave about 0.006 at
        // the rim, which the ramp removes.
        return Grey(1, (0.55f * Bell(out, 0.16f) + 0.45f * Bell(out, 0.48f)) * Ramp(1, 0.6f, out));
    };
}

/// Even in the middle: where hot air bends the frame.
TileInk DrawDisc(uint32_t)
{
    return [](float x, float y) { return Grey(1, Ramp(1, 0.3f, std::hypot(x, y))); };
}

TileInk DrawRays(uint32_t seed)
{
    return [seed](float x, float y) {
        const float out = std::hypot(x, y), ray = std::pow(NoiseAround(x, y, 70, seed, 2), 3.0f);
        const float cross = Bell(x, 0.018f) + Bell(y, 0.018f);
        // The ramp ends at -0.4, which no distance reaches, so the rays fade from the very middle
        // on without a flat part.
        return Grey(1, Bell(out, 0.1f) +
                           (1.3f * ray + 0.7f * cross + 0.1f) * std::pow(Ramp(1, -0.4f, out), 2.5f));
    };
}

/// The ghost of a lens.
TileInk DrawHalo(uint32_t)
{
    return [](float x, float y) {
        const float out = std::hypot(x, y);
        return Grey(1, (0.3f + 0.7f * Ramp(0.4f, 0.9f, out)) * Ramp(0.98f, 0.8f, out));
    };
}

/// Dust that a blast drives outwards.
TileInk DrawShock(uint32_t seed)
{
    return [seed](float x, float y) {
        const float streaks = NoiseAround(x, y, 46, seed, 3), grain = Noise(x * 7 + 9, y * 7 + 9, seed, 3);
        // Both ramps below use this uneven distance, so the whole front is dented together. The
        // streaks move only the start of the inner ramp, which draws the dust out towards the
        // middle.
        const float out = std::hypot(x, y) + 0.1f * NoiseAround(x, y, 11, seed + 1, 2);
        return Grey(1,
                    Ramp(0.25f + 0.4f * streaks, 0.86f, out) * Ramp(1, 0.84f, out) * (0.35f + 0.9f * grain));
    };
}

TileInk DrawRipple(uint32_t seed)
{
    return [seed](float x, float y) {
        const float out = std::hypot(x, y) + 0.05f * NoiseAround(x, y, 7, seed);
        const float rings =
            Bell(out - 0.88f, 0.055f) + 0.55f * Bell(out - 0.68f, 0.05f) + 0.25f * Bell(out - 0.48f, 0.05f);
        // The last ramp takes the plain distance, not the uneven one, so that the rim is clear all
        // around.
        return Grey(1, rings * (0.35f + Noise(x * 4 + 9, y * 4 + 9, seed, 2)) *
                           Ramp(1, 0.95f, std::hypot(x, y)));
    };
}

TileInk DrawFoam(uint32_t seed)
{
    return [seed](float x, float y) {
        // Highest where the noise crosses 0.5 and down to 0 at 0.3 and 0.7, which turns the
        // contour lines of the noise into veins.
        const float veins = 1 - std::abs(Noise(x * 3.5f + 9, y * 3.5f + 9, seed, 4) - 0.5f) * 5;
        const float body = Ramp(1, 0.2f, std::hypot(x, y));
        return Grey(1, body * Ramp(0.5f, 1.5f, veins + 0.6f * body));
    };
}

/// A bullet's light: its head near the end of u.
TileInk DrawStreak(uint32_t)
{
    return [](float x, float y) {
        // The tail climbs slowly up to x = 0.8 and the head drops off by 0.95. The core is
        // narrower than the bell of the alpha, so a pale line lies in an orange sheath.
        const float along = std::pow(Ramp(-0.95f, 0.8f, x), 1.5f) * Ramp(0.95f, 0.8f, x),
                    core = Bell(y, 0.3f);
        return Colour{1, 0.6f + 0.4f * core * along, 0.25f + 0.65f * core * along,
                      along * Bell(y, 0.5f) * Ramp(1, 0.7f, std::abs(y))};
    };
}

/// Burning gas that leaves a barrel at the start of u.
TileInk DrawJet(uint32_t seed)
{
    return [seed](float x, float y) {
        // Half the width of the flame: about 0.17 at the barrel, 0.91 at x = -0.2 and 0.03 at the
        // far end. The 0.01 keeps the division below away from zero.
        const float width = 0.9f * Ramp(-1.3f, -0.2f, x) * Ramp(1.1f, -0.2f, x) + 0.01f;
        const float grain = Noise(x * 2.5f + 9, y * 5 + 9, seed, 3);
        const float heat = Ramp(1, 0, std::abs(y) / width + 0.7f * (grain - 0.45f)) * Ramp(-1, -0.9f, x) *
                           Ramp(1, 0.2f, x) * Ramp(1, 0.8f, std::abs(y));
        return Colour{1, 0.45f + 0.55f * heat, 0.1f + 0.75f * heat * heat, heat};
    };
}

/// Smoke along a ribbon; its two ends fit together.
TileInk DrawPlume(uint32_t seed)
{
    return [seed](float x, float y) {
        const auto joined = [=](float along, float across, int octaves) {
            // 9 and 7 differ by 2, the length of a tile. At x = -1 only `here` counts and at x = 1
            // only `before`, and both then look up 8 * along, so the ends agree.
            const float here = Noise((x + 9) * along, (y + 9) * across, seed, octaves) - 0.5f;
            const float before = Noise((x + 7) * along, (y + 9) * across, seed, octaves) - 0.5f,
                        share = (x + 1) / 2;
            // Blending two unrelated noises flattens them, most of all halfway. There the divisor
            // is 0.71, which restores the contrast; at both ends it is 1.
            return 0.5f + MathPrim::Lerpf(here, before, share) / std::hypot(share, 1 - share);
        };
        const float grain = joined(4, 2.2f, 5),
                    body = Ramp(1, 0, std::abs(y + 0.5f * (joined(2, 0.3f, 2) - 0.5f)));
        return Grey(0.65f + 0.45f * grain,
                    Ramp(0.05f, 1.1f, body * (0.35f + 1.2f * grain)) * Ramp(1, 0.7f, std::abs(y)));
    };
}

/// A plain band, for thin trails.
TileInk DrawLine(uint32_t)
{
    return [](float, float y) { return Grey(1, Ramp(1, 0.1f, std::abs(y))); };
}

/// Red and green say which way the frame is bent. It repeats in both directions.
TileInk DrawHeatNoise(uint32_t seed)
{
    return [seed](float x, float y) {
        const auto waves = [=](uint32_t channel) {
            float sum = 0;
            for (int i = 0; i < 12; ++i)
            {
                // Both must be whole numbers, or a wave would not close over the tile and a seam
                // would show. For i = 5 they are 2 and 1. The integer division has to come before
                // the multiplication.
                const float across = float(i % 4 + 1), down = float(i / 4 * 3 - 3 + i % 2);
                // The noise takes no x or y: it only gives each wave a fixed phase, another one
                // for each channel.
                sum += std::sin(Math::Pi * (across * x + down * y) +
                                40 * Noise(float(i) * 3.7f, 1, seed + channel));
            }
            return 0.5f + sum / 12;
        };
        return Colour{waves(0), waves(1), 0.5f, 1};
    };
}

TileInk DrawMissing(uint32_t)
{
    return [](float x, float y) { return (x < 0) == (y < 0) ? Colour{1, 0, 1, 1} : Colour{0, 0, 0, 1}; };
}

TileInk DrawNothing(uint32_t)
{
    return [](float, float) { return Grey(0, 0); };
}

// One row of the table. A plain function pointer lets the table be constexpr, and is why inks
// without noise take a seed as well.
struct EffectPicture
{
    const char* name;
    uint32_t width, height; // of a tile
    uint32_t tiles;         // along each side, all different
    TileInk (*draw)(uint32_t seed);
};

// DXT5 packs blocks of 4 by 4 pixels. All sizes here are multiples of 4, so no block mixes two
// tiles; keep that for new rows.
constexpr EffectPicture EffectPictures[] = {
    {"puff", 192, 192, 2, DrawPuff},         {"wisp", 128, 128, 2, DrawWisp},
    {"fire", 192, 192, 2, DrawFire},         {"flash", 128, 128, 2, DrawFlash},
    {"grains", 192, 192, 2, DrawGrains},     {"foam", 128, 128, 2, DrawFoam},
    {"glow", 128, 128, 1, DrawGlow},         {"disc", 64, 64, 1, DrawDisc},
    {"rays", 256, 256, 1, DrawRays},         {"halo", 64, 64, 1, DrawHalo},
    {"shock", 256, 256, 1, DrawShock},       {"ripple", 128, 128, 1, DrawRipple},
    {"streak", 128, 32, 1, DrawStreak},      {"jet", 128, 64, 2, DrawJet},
    {"plume", 256, 128, 1, DrawPlume},       {"line", 16, 32, 1, DrawLine},
    {"heatnoise", 64, 64, 1, DrawHeatNoise}, {"BADFX", 16, 16, 1, DrawMissing},
    {"fx_invisible", 8, 8, 1, DrawNothing},
};

void Save(const EffectPicture& picture)
{
    ColourImage image(picture.width * picture.tiles, picture.height * picture.tiles);
    for (uint32_t tile = 0; tile < picture.tiles * picture.tiles; ++tile)
    {
        // Steps of 11 leave room for the small offsets that the inks add to the seed for their
        // noise, up to 8, so tiles don't share a noise.
        const TileInk ink = picture.draw(tile * 11 + 3);
        // For tile 3 of a puff this is 192 rows down and 192 pixels to the right. Rows are as long
        // as the whole image, not as a tile.
        uint32_t* corner = image.data + tile / picture.tiles * picture.height * image.width +
                           tile % picture.tiles * picture.width;
        for (uint32_t y = 0; y < picture.height; ++y)
        {
            for (uint32_t x = 0; x < picture.width; ++x)
            {
                // Samples pixel centres: 8 pixels run from -0.875 to 0.875, evenly about 0.
                corner[y * image.width + x] = ink(float(2 * x + 1) / float(picture.width) - 1,
                                                  float(2 * y + 1) / float(picture.height) - 1)
                                                  .ToPacked();
            }
        }
    }
    // Without smaller levels: the pack makes those that it needs.
    const std::string name = std::string("Data:Art/FX/") + picture.name;
    const std::unique_ptr<sp::Texture> texture(
        TextureBuilder::CreateFromImage(image, sp::Texture::FormatDxt5, false, false));
    ra::SaveTextureToFile(texture.get(), (name + ".txq").c_str());
    // Loads the file again only to see that it works. The temporary frees the texture at once, and
    // the exception ends the whole command, so later pictures are not made.
    if (!std::unique_ptr<sp::Texture>(ra::LoadTexture(name.c_str(), ra::LoadAsStored)))
    {
        throw std::runtime_error("can't read back " + name);
    }
}
}

void MakeEffectPictures(Arguments)
{
    std::ranges::for_each(EffectPictures, Save);
}
