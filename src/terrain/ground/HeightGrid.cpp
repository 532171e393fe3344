#include "terrain/ground/HeightGrid.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Vector.h"

namespace Dirt
{
HeightGrid::HeightGrid(uint32_t width, uint32_t height, float spacing, float level)
    : mWidth(width), mHeight(height), mSpacing(spacing), mHeights(size_t(width) * height, level),
      mLevels(size_t(width) * height, NoLevel)
{}

HeightGrid::Range HeightGrid::GetRange(const MathPrim::Rect2i& rect) const
{
    Range range{FLT_MAX, -FLT_MAX};
    for (int y = rect.ymin; y <= rect.ymax; ++y)
    {
        const auto row = mHeights.begin() + ptrdiff_t(GetIndex(0, y));
        const auto [low, high] = std::minmax_element(row + rect.xmin, row + rect.xmax + 1);
        range = {std::min(range.min, *low), std::max(range.max, *high)};
    }
    return range;
}

Math::Vector3f HeightGrid::GetNormalAt(int x, int y) const
{
    const int left = std::max(x - 1, 0), right = std::min(x + 1, int(mWidth) - 1);
    const int top = std::max(y - 1, 0), bottom = std::min(y + 1, int(mHeight) - 1);
    const float sizeX = float(right - left) * mSpacing, sizeZ = float(bottom - top) * mSpacing;
    const float riseX = GetHeightAt(right, y) - GetHeightAt(left, y);
    const float riseZ = GetHeightAt(x, bottom) - GetHeightAt(x, top);
    return Math::Normalize(Math::Vector3f{-riseX * sizeZ, sizeX * sizeZ, -riseZ * sizeX});
}

bool HeightGrid::RaiseLevel(int x, int y, int level)
{
    const bool isHigher = level > GetLevel(x, y);
    if (isHigher)
    {
        SetLevel(x, y, level);
    }
    return isHigher;
}

void HeightGrid::ClearLevels()
{
    std::fill(mLevels.begin(), mLevels.end(), NoLevel);
}
}
