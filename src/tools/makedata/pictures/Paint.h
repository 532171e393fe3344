#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Types.h"
#include "renderanim/image/Image.h"

/// Small pictures from recipes. A picture is one unit high; x runs as far as it is wide, y points down.
namespace Paint
{
using MathPrim::Colour;
using Point = Math::Vector2f;

/// 0xRRGGBB.
Colour Rgb(uint32_t rgb, float alpha = 1);
Colour Mix(const Colour& from, const Colour& to, float share);
Colour Lit(const Colour& colour, float light); // 0 as it is, 1 white, -1 black

/// Value noise from 0 to 1, about one hill a unit; several octaves of it with `octaves`.
float Noise(float x, float y, uint32_t seed, int octaves = 1);

/// Outlines of an area, made of straight pieces.
class Path
{
public:
    static Path Polygon(std::vector<Point> points);
    static Path Box(float x, float y, float width, float height, float rounding = 0);
    static Path Disc(float x, float y, float radius);
    static Path Ring(float x, float y, float radius, float thickness);
    static Path Star(float x, float y, float radius, float innerRadius, int points);
    static Path Line(const std::vector<Point>& points, float thickness); // round ends

    enum Face
    {
        Wide,
        Narrow // of the menus' headings
    };

    /// Centred on the point; size is the height of a capital letter.
    static Path Text(const char* text, float x, float y, float size, Face face = Wide);

    Path& Add(const Path& other);
    Path Moved(float x, float y) const;
    Path Scaled(float x, float y) const;
    Path Turned(float degrees) const; // clockwise around the origin

    std::vector<std::vector<Point>> outlines;
};

/// A value for each pixel: how much of it is covered, how high it lies.
class Mask
{
public:
    Mask(int width, int height, float value = 0);
    float& At(int x, int y) { return values[size_t(y) * size_t(width) + size_t(x)]; }
    float At(int x, int y) const { return values[size_t(y) * size_t(width) + size_t(x)]; }

    int width, height;
    std::vector<float> values;
};

class Picture
{
public:
    /// Drawn finer than asked for and made smaller at the end.
    Picture(int width, int height, int fineness = 4);

    float GetAspect() const { return float(mWidth) / float(mHeight); }

    using Ink = std::function<Colour(float x, float y)>;
    void Fill(const Path& area, const Colour& colour);
    void Fill(const Path& area, const Ink& ink);
    void Fill(const Ink& ink); // all of it

    /// The area as a thing with rounded edges that casts a shadow, lit from the top left.
    struct Relief
    {
        float bevel = 0.03f, outline = 0.02f, shadow = 0.05f; // in units
        Colour edge = {0.04f, 0.05f, 0.06f, 1};
        float strength = 0.45f; // of the light on the edges
    };
    void Emboss(const Path& area, const Ink& ink, const Relief& relief);
    void Emboss(const Path& area, const Colour& colour, const Relief& relief);

    std::unique_ptr<ColourImage> Finish() const;

private:
    /// The part of the fine picture that an area needs.
    struct Part
    {
        int left, top;
        Mask mask;
    };

    Part Cover(const Path& area, float margin = 0) const;
    void Blend(int x, int y, const Colour& colour, float coverage);

    int mWidth, mHeight, mFineness; // of the finished picture
    int mFineWidth, mFineHeight;
    std::vector<Colour> mPixels; // colours multiplied by alpha
};
}
