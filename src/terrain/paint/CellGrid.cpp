#include "terrain/paint/CellGrid.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Exact.h"

namespace Dirt::TT
{
MathPrim::Rect2f ComputeRotatedExtent(const Math::Vector2f& position, const Math::Vector2f& size, float angle)
{
    const float turn = std::abs(Calc::Sinf(2 * angle)), factor = (1 - turn + turn * 1.4142135f) / 2;
    const float x = std::abs(size.x) * factor, y = std::abs(size.y) * factor;
    MathPrim::Rect2f rect;
    rect.xmin = position.x - x;
    rect.xmax = position.x + x;
    rect.ymin = position.y - y;
    rect.ymax = position.y + y;
    return rect;
}

MathPrim::Rect2i WorldToCell(const MathPrim::Rect2f& rect, const MathPrim::Rect2f& bounds, int columns,
                             int rows)
{
    if (columns < 1 || rows < 1 || !(bounds.xmin < bounds.xmax && bounds.ymin < bounds.ymax))
    {
        return NoCells;
    }
    const auto find = [](float place, float from, float to, int count, float reach) {
        const float cell = std::floor((place - from) / ((to - from) / float(count)) + reach);
        return cell > 0 ? int(std::min(cell, float(count - 1))) : 0; // also for not-a-number
    };
    return {find(rect.xmin, bounds.xmin, bounds.xmax, columns, -0.5f),
            find(rect.xmax, bounds.xmin, bounds.xmax, columns, 0.5f),
            find(rect.ymin, bounds.ymin, bounds.ymax, rows, -0.5f),
            find(rect.ymax, bounds.ymin, bounds.ymax, rows, 0.5f)};
}
}
