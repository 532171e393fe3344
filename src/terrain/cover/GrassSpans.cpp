#include "terrain/cover/GrassSpans.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace Dirt
{
void GrassSpanList::Cover(std::span<const Math::Vector2f> corners, int columns, int rows)
{
    spans.clear();
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Math::Vector2f::y);
    const float lastRow = std::min(bottom.y, float(rows));
    for (float row = std::max(top.y, 0.0f); row <= lastRow && spans.size() < MaxSpans; ++row)
    {
        float left = FLT_MAX, right = -FLT_MAX;
        for (size_t i = 0; i < corners.size(); ++i)
        {
            const Math::Vector2f &from = corners[i], &to = corners[(i + 1) % corners.size()];
            if (row >= std::min(from.y, to.y) && row <= std::max(from.y, to.y))
            {
                // the other end of a level edge is the start of the next one
                const float x =
                    from.y == to.y ? from.x : from.x + (to.x - from.x) * (row - from.y) / (to.y - from.y);
                left = std::min(left, x - 0.5f);
                right = std::max(right, x + 0.5f);
            }
        }
        if (right >= 0 && left <= float(columns))
        {
            spans.push_back(
                {int(row), int(std::max(left, 0.0f)), int(std::min(right + 0.5f, float(columns)))});
        }
    }
}
}
