#pragma once

#include <span>
#include <vector>

#include "kits/calc/Types.h"

namespace Dirt
{
/// The cells of grass in sight, row by row.
struct GrassSpanList
{
    static constexpr size_t MaxSpans = 384;

    struct Span
    {
        int row, first, last; // both columns are included
        bool operator==(const Span&) const = default;
    };

    /// Replaces the spans by those of a convex outline, whose corners follow each other around it. They are
    /// whole cells, and may lie beyond the grid.
    void Cover(std::span<const Math::Vector2f> corners, int columns, int rows);

    bool operator==(const GrassSpanList&) const = default;

    std::vector<Span> spans; // rows ascending
    bool looksNorth = false, looksWest = false;
};
}
