/*
 * Draws a map from above, either as a staff map or as a plain minimap. Both turn a place in the
 * picture, 0 to 1 each way, into a place on the land, whose origin is the middle of the map, and
 * ask GetSurface for the colour there. The staff map then adds a paper tone, contours, grid and a
 * dark rim, and the markers last. Colours come from mPlanted, the heights of the contours from
 * mBare.
 */
#include "tools/makedata/pictures/Scenery.h"

#include "tools/makedata/maps/Land.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
using Paint::Colour;
using Paint::Mix;
using Paint::Path;
using Paint::Rgb;

/// Water is darker where it is deeper.
Colour GetSurface(const Land& land, float x, float z)
{
    const float depth = MapRecipe::WaterHeight - land.GetHeight(x, z);
    const Colour ground = land.GetColour(x, z);
    // The first tint is at full strength as soon as there is water, which makes the shore a clear
    // edge; only the second grows with depth, reaching half at 1.2.
    return depth <= 0 ? ground : Mix(Mix(ground, Rgb(0x54707A), 0.55f), Rgb(0x22404F), depth / 2.4f);
}

/// How much of a line (pixels wide) covers the place; lines run where the value is a multiple of the step.
/// Change: of the value from one pixel to the next.
float GetLine(float value, float step, float change, float width)
{
    // The distance to the nearest line, in units of the value. Divided by `change` it becomes
    // pixels: value 2.03, step 2 and change 0.05 give 0.6 pixels, and a width of 1.2 then covers
    // 0.6 + 0.5 - 0.6 = half. The lower limit on `change` is for level ground.
    const float away = std::abs(value / step - std::round(value / step)) * step;
    return std::clamp(width / 2 + 0.5f - away / std::max(change, 1e-5f), 0.0f, 1.0f);
}

void DrawMarkers(const MapRecipe& map, Paint::Picture& picture)
{
    const float size = map.GetSize();
    // The second coordinate is flipped to put north at the top: (size / 2, size / 2) becomes (1,
    // 0).
    const auto toPicture = [size](const Math::Vector2f& place) {
        return Paint::Point{place.x / size + 0.5f, 0.5f - place.y / size};
    };
    const Paint::Picture::Relief relief{0.01f, 0.006f, 0.02f, Rgb(0x12171C), 0.5f};
    for (const Math::Vector2f& place : map.GetSupplyPoints())
    {
        const Paint::Point at = toPicture(place);
        picture.Emboss(Path::Star(at.x, at.y, 0.026f, 0.026f, 2), Rgb(0xE9E3D2), relief);
        picture.Fill(Path::Star(at.x, at.y, 0.013f, 0.013f, 2), Rgb(0x3A4650));
    }
    const uint32_t colours[] = {0x3F6C97, 0xA8452F}; // of the two sides, which alternate
    for (size_t i = 0; i < map.GetStarts().size(); ++i)
    {
        const Paint::Point at = toPicture(map.GetStarts()[i]);
        picture.Emboss(Path::Disc(at.x, at.y, 0.055f), Rgb(0xE9E3D2), relief);
        picture.Emboss(Path::Disc(at.x, at.y, 0.044f), Rgb(colours[i % 2]),
                       {0.012f, 0.002f, 0, Rgb(0x12171C), 0.5f});
        // With four starts, i = 0, 1, 2, 3 gives the seats 0, 2, 1, 3, shown as 1, 3, 2, 4. This
        // counts on an even number of starts.
        const size_t seat = i % 2 * (map.GetStarts().size() / 2) + i / 2; // the lobby counts team by team
        picture.Fill(Path::Text(std::to_string(seat + 1).c_str(), at.x, at.y, 0.045f), Rgb(0xFFFFFF));
    }
}
}

// Keeps a reference to the recipe, which must outlive this object.
Scenery::Scenery(const MapRecipe& map) : mMap(map), mBare(map, false), mPlanted(map, true) {}

std::unique_ptr<ColourImage> Scenery::DrawMap(int size, bool slots) const
{
    Paint::Picture picture(size, size, 2);
    // The size of one fine pixel on the land. The 2 must match the fineness above, or lines get
    // the wrong width.
    const float units = mMap.GetSize(), pixel = units / float(size * 2);
    picture.Fill([&](float u, float v) {
        const float x = (u - 0.5f) * units, z = (0.5f - v) * units;
        Colour colour = GetSurface(mPlanted, x, z);
        // paper shines through
        const float grey = colour.r * 0.3f + colour.g * 0.6f + colour.b * 0.1f;
        colour = Mix(colour, Mix(Rgb(0x2B2A22), Rgb(0xD9CFB4), grey * 1.5f), 0.45f);

        const float height = mBare.GetHeight(x, z);
        // How much the height changes over one fine pixel, from a step east and a step north. It
        // keeps contours equally wide on steep and gentle slopes.
        const float change =
            std::hypot(mBare.GetHeight(x + pixel, z) - height, mBare.GetHeight(x, z + pixel) - height);
        // One contour every 2 units; the limit of 0.5 leaves out the one at height 0.
        const float contour = height > 0.5f ? GetLine(height, 2, change, 1.2f) : 0;
        colour = Mix(colour, Rgb(0x4A3623), contour * 0.45f);
        // Eight squares a side. The larger value is taken, not the sum, so crossings are no
        // darker.
        const float grid = std::max(GetLine(x, units / 8, pixel, 1.2f), GetLine(z, units / 8, pixel, 1.2f));
        colour = Mix(colour, Rgb(0x14181C), grid * 0.28f);
        // The distance to the nearest edge; the darkening fades out at 1/14 of the picture.
        const float rim = std::min(std::min(u, 1 - u), std::min(v, 1 - v));
        return Paint::Lit(colour, -0.45f * std::clamp(1 - rim * 14, 0.0f, 1.0f));
    });
    if (slots)
    {
        DrawMarkers(mMap, picture);
    }
    return picture.Finish();
}

std::unique_ptr<ColourImage> Scenery::DrawMinimap(int size) const
{
    Paint::Picture picture(size, size, 1);
    const float units = mMap.GetSize();
    // v is not flipped here, unlike in DrawMap: the first row has v near 0 and so the lowest z.
    picture.Fill(
        [&](float u, float v) { return GetSurface(mPlanted, (u - 0.5f) * units, (v - 0.5f) * units); });
    return picture.Finish();
}
