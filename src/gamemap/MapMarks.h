#pragma once

#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"

/// What the HUD has put on a map. Places are map coordinates: fractions of the window from the map's middle.
struct MapMarks
{
    using Colour = MathPrim::PackedColour;

    struct Point
    {
        Math::Vector2f place;
        Colour colour;
        float size;
    };
    struct Circle
    {
        Math::Vector2f place, radius;
        Colour colour;
        bool isOutlined, isFilled;
    };
    struct Line
    {
        Math::Vector2f from, to;
        bool isOnMap; // false: places on the screen
        Colour colour;
    };
    struct Picture
    {
        Math::Vector2f place, size; // the size on the screen
        float angle;                // radians, counter-clockwise
        Inv::ResourceRef texture;
        Colour colour;
    };
    struct Text
    {
        const char16_t* text; // belongs to the HUD
        Math::Vector2f place;
        Colour colour;
    };

    std::vector<Point> points, icons;
    std::vector<Circle> circles;
    std::vector<Line> lines, underlayLines;
    std::vector<Picture> quads, sprites;
    std::vector<Text> texts;
};
