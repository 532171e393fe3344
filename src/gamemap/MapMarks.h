#pragma once

#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"

// What the HUD puts on a map. Places are map coordinates: fractions of the window from the map's middle.

struct MapPoint
{
    Math::Vector2f place;
    MathPrim::PackedColour colour;
    float size;
};
using MapIcon = MapPoint;

struct MapCircle
{
    Math::Vector2f place, radius;
    MathPrim::PackedColour colour;
    bool isOutlined, isFilled;
};

struct MapLine
{
    Math::Vector2f from, to;
    bool isOnMap; // false: places on the screen
    MathPrim::PackedColour colour;
};

struct MapSprite
{
    Math::Vector2f place, size; // the size on the screen
    float angle;                // radians, counter-clockwise
    Inv::ResourceRef texture;
    MathPrim::PackedColour colour;
};
using MapQuad = MapSprite; // never turned

struct MapText
{
    const char16_t* text; // belongs to the HUD
    Math::Vector2f place;
    MathPrim::PackedColour colour;
};

struct MapMarks
{
    std::vector<MapPoint> points;
    std::vector<MapIcon> icons;
    std::vector<MapCircle> circles;
    std::vector<MapLine> lines, underlayLines;
    std::vector<MapQuad> quads;
    std::vector<MapSprite> sprites;
    std::vector<MapText> texts;
};
