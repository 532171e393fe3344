#pragma once

#include "kits/calc/Types.h"

namespace Dirt::TT
{
/// The ground as a grid of square chunks, columns along the world's x, rows along its z.
struct GroundGrid
{
    bool Contains(int column, int row) const
    {
        return unsigned(column) < unsigned(columns) && unsigned(row) < unsigned(rows); // not below 0 either
    }

    Math::Vector2f origin{}; // the corner with the lowest x and z, in the world
    float chunkSize = 0;     // world units
    int columns = 0, rows = 0;
};

inline bool IsSame(const MathPrim::Rect2i& a, const MathPrim::Rect2i& b)
{
    return a.xmin == b.xmin && a.xmax == b.xmax && a.ymin == b.ymin && a.ymax == b.ymax;
}
}
