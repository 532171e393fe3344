// The images of scars, in the order that data/Art/ObjectScars/ObjectScars.lua counts on.

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
using Paint::Colour;

constexpr int ScarSide = 128; // pixels

/// 0 at `from`, 1 at `to`, in either order.
float Ramp(float from, float to, float value)
{
    // With from > to both differences change sign, so the share stays right: Ramp(0.25, 0.22,
    // 0.235) is -0.015 / -0.03 = 0.5. The two limits must differ, or this divides by zero.
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    // Flattens the curve at both ends, so that edges show no crease.
    return t * t * (3 - 2 * t);
}

/// A place of a round image. Nothing may reach the radius 1: only triangles within it carry the scar.
struct ScarPoint
{
    /// From 0 to 1, the same along each ray from the middle; `count` sets how many rays differ.
    float Rays(float count) const
    {
        // Dividing by the radius puts the place on a circle of radius `count` in the noise, so the
        // distance from the middle drops out. The lower limit keeps the middle from dividing by
        // zero.
        const float scale = count / std::max(radius, 0.001f);
        return Paint::Noise(40 + x * scale, 40 + y * scale, seed, 2);
    }
    float Grain(float fineness) const
    {
        // The offset of 50 keeps the grain apart from the rays, as the slices use only the seeds 1
        // to 8.
        return Paint::Noise(40 + x * fineness, 40 + y * fineness, seed + 50, 3);
    }

    /// The radius of a ragged outline.
    float Torn(float amount) const { return radius * (1 + amount * (Rays(2.5f) + Grain(9) - 1)); }

    float x, y, radius;
    uint32_t seed;
};

// Lays a colour over one that may be transparent itself. For 0.5 over 0.5, `both` is 0.75 and the
// new colour gets 0.5 / 0.75, two thirds. With nothing in either layer the share is 0 instead of 0
// / 0.
Colour Over(const Colour& below, uint32_t rgb, float alpha)
{
    const float both = alpha + below.a * (1 - alpha);
    Colour mixed = Paint::Mix(below, Paint::Rgb(rgb), both > 0 ? alpha / both : 0);
    mixed.a = both;
    return mixed;
}

Colour PaintSoot(const ScarPoint& at)
{
    // At most 0.55 + 0.25 + 0.18 = 0.98, so soot ends before the radius 1.
    const float reach = 0.55f + 0.25f * at.Rays(1.5f) + 0.18f * at.Rays(7);
    const float soot = Ramp(reach, 0.12f, at.radius) * (0.65f + 0.55f * at.Grain(4));
    const Colour burnt = Paint::Rgb(0x2A1C12, std::min(1.3f * soot, 0.8f));
    // The black begins only where soot exceeds 0.3, as 1.5 * 0.3 = 0.45; further out just the
    // brown remains.
    return Over(burnt, 0x0C0B0A, std::clamp(1.5f * soot - 0.45f, 0.0f, 0.9f));
}

// Painted from the bottom up: soot, splinters and gouges, primer, steel, hole. The limits shrink
// from 0.34 over 0.25 to 0.17, so each later layer leaves a rim of the one before.
Colour PaintShellHole(const ScarPoint& at)
{
    Colour colour = PaintSoot(at);
    const float splinters = Ramp(0.74f, 0.8f, at.Grain(16)) * Ramp(0.85f, 0.3f, at.radius);
    const float gouges = Ramp(0.66f, 0.78f, at.Rays(11)) * Ramp(0.55f, 0.25f, at.radius);
    colour = Over(colour, 0x8E8A82, 0.8f * std::max(splinters, gouges));
    colour = Over(colour, 0x5A3420, Ramp(0.34f, 0.27f, at.Torn(0.7f)) * 0.85f); // burnt primer
    // bare steel
    colour = Over(colour, 0xB4B0A8, Ramp(0.25f, 0.22f, at.Torn(0.5f)) * (0.6f + 0.4f * at.Rays(9)));
    return Over(colour, 0x050404, Ramp(0.17f, 0.13f, at.Torn(0.25f)));
}

Colour PaintChippedPaint(const ScarPoint& at)
{
    // The stain reaches 0.95 at most, again within the radius 1.
    Colour colour = Paint::Rgb(0x1E1A16, 0.55f * Ramp(0.6f + 0.35f * at.Rays(4), 0.25f, at.radius));
    colour = Over(colour, 0xA9A59C, Ramp(0.46f, 0.38f, at.Torn(0.9f)) * (0.7f + 0.3f * at.Grain(12)));
    return Over(colour, 0x1A1816, 0.9f * Ramp(0.22f, 0.12f, at.Torn(0.4f)));
}
}

void MakeScars(Arguments)
{
    // The index is the slice in the texture, so moving an entry changes which scar a number stands
    // for. Painters that repeat still give different scars, because the seed is slice + 1.
    constexpr Colour (*painters[])(const ScarPoint&) = {
        PaintSoot,      PaintSoot,         PaintShellHole,    PaintShellHole,
        PaintShellHole, PaintChippedPaint, PaintChippedPaint, PaintChippedPaint};
    constexpr int sliceCount = std::size(painters);
    sp::Texture volume;
    volume.Create({.width = ScarSide, .height = ScarSide, .levels = 0, .depth = sliceCount});
    volume.SetName("ObjectScars");
    std::vector<MathPrim::PackedColour> pixels(ScarSide * ScarSide);
    for (int slice = 0; slice < sliceCount; ++slice)
    {
        for (size_t i = 0; i < pixels.size(); ++i)
        {
            // Takes the centre of the pixel: column 0 gives -0.992 and column 127 gives 0.992.
            const float x = (float(i % ScarSide) + 0.5f) * 2 / ScarSide - 1;
            const float y = (float(i / ScarSide) + 0.5f) * 2 / ScarSide - 1;
            pixels[i] = painters[slice]({x, y, std::hypot(x, y), uint32_t(slice + 1)}).ToPacked();
        }
        volume.Upload({.slice = slice}, pixels.data(), ScarSide * sizeof(MathPrim::PackedColour));
    }
    // Has to follow the last upload, since the smaller levels are made from the slices.
    volume.GenerateMips();

    constexpr const char* path = "Data:Art/ObjectScars/ObjectScars.txq";
    ra::SaveTextureToFile(&volume, path);
    const std::unique_ptr<sp::Texture> read(ra::LoadTexture(path));
    // A file that loads but has lost slices counts as a failure too.
    if (!read || read->GetDescription().depth != sliceCount)
    {
        throw std::runtime_error(std::string("can't read back ") + path);
    }
}
