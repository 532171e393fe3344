#pragma once

#include <algorithm>
#include <bit>
#include <cmath>

#include "terrain/ground/HeightGrid.h"
#include "terrain/ground/WaterMap.h"
#include "terrain/mesh/TerrainLod.h"

// How levels are found: a square is split into triangles again and again, and each new vertex is weighed by
// how far the surface would lie off without it. Then every vertex lifts those that its triangles need, too.

namespace Dirt
{
inline int GetLevelCount(const MathPrim::Rect2i& square)
{
    return std::bit_width(uint32_t(square.xmax - square.xmin)) - 1;
}

/// False for an error too small to see. Each doubling of the error is one level more.
inline bool LevelFromError(float error, int& level)
{
    constexpr float step = 0.01f, max = 0.025f; // in world units; what is worse belongs into every chunk
    if (!(error >= step))
    {
        return false;
    }
    level = std::ilogb(std::min(error, 1e6f) / step * 1.41421356f); // rounded
    if (error > max)
    {
        level = std::max(level, TerrainLod::BaseLevel);
    }
    return true;
}

/// The heights as they are.
struct PropagationTChunkManager
{
    int GetLevel(int x, int y) const { return grid.GetLevel(x, y); }
    bool Raise(int x, int y, int level) { return grid.RaiseLevel(x, y, level); }
    float GetHeight(int x, int y) const { return grid.GetHeightAt(x, y); }
    float GetError(int, int, int, int, int, int, float middle, float average) const
    {
        return std::abs(middle - average);
    }

    HeightGrid& grid;
};

/// Squares that may reach beyond the ground, and ground under water: shores count more, the deep not at all.
struct PropagationLod
{
    bool IsInside(int x, int y) const
    {
        return uint32_t(x) < grid.GetWidth() && uint32_t(y) < grid.GetHeight();
    }
    int GetLevel(int x, int y) const { return IsInside(x, y) ? grid.GetLevel(x, y) : outsideLevel; }
    bool Raise(int x, int y, int level)
    {
        return IsInside(x, y) ? grid.RaiseLevel(x, y, level) : level > outsideLevel;
    }
    float GetHeight(int x, int y) const { return grid.GetHeightAt(x, y); } // only asked inside
    float GetError(int x, int y, int x1, int y1, int x2, int y2, float middle, float average) const
    {
        constexpr float deep = 5;
        const float waterMiddle = water.GetHeightAt(x, y);
        if (waterMiddle - middle >= deep)
        {
            return 0;
        }
        const float waterAverage = (water.GetHeightAt(x1, y1) + water.GetHeightAt(x2, y2)) / 2;
        const bool isShore = middle < waterMiddle && waterAverage < average;
        return std::abs(middle - average) + (isShore ? std::abs(waterAverage - average) : 0);
    }

    HeightGrid& grid;
    const WaterMap& water;
    int outsideLevel = 0;
};

template<class Field> class LevelGenerator
{
public:
    LevelGenerator(Field& field, const MathPrim::Rect2i& square) : mField(field), mSquare(square) {}

    /// Weighs all vertices inside.
    void FindErrors()
    {
        const auto& [x0, x1, y0, y1] = mSquare;
        ActivateTriangle({x0, y0}, {x0, y1}, {x1, y0});
        ActivateTriangle({x1, y1}, {x0, y1}, {x1, y0});
    }

    void Propagate()
    {
        const int count = GetLevelCount(mSquare);
        const int x = (mSquare.xmin + mSquare.xmax) / 2, y = (mSquare.ymin + mSquare.ymax) / 2;
        for (int size = 0; size < count; ++size)
        {
            // the second time for what a square has lifted in the one before it
            PropagateSquare(x, y, count - 1, size);
            PropagateSquare(x, y, count - 1, size);
        }
    }

    void RaiseCorners(int level)
    {
        const auto& [x0, x1, y0, y1] = mSquare;
        Raise(x0, y0, level);
        Raise(x1, y0, level);
        Raise(x0, y1, level);
        Raise(x1, y1, level);
    }

    uint8_t GetBorders() const { return mBorders; }

private:
    struct Place
    {
        int x, y;
    };

    void Raise(int x, int y, int level)
    {
        if (mField.Raise(x, y, level))
        {
            mBorders |= uint8_t(
                (x == mSquare.xmin ? TerrainLod::Left : 0) | (x == mSquare.xmax ? TerrainLod::Right : 0) |
                (y == mSquare.ymin ? TerrainLod::Top : 0) | (y == mSquare.ymax ? TerrainLod::Bottom : 0));
        }
    }

    /// The long side lies opposite the tip.
    void ActivateTriangle(Place tip, Place first, Place second)
    {
        if (std::abs(second.x - first.x) <= 1 && std::abs(second.y - first.y) <= 1)
        {
            return;
        }
        const Place middle{(first.x + second.x) / 2, (first.y + second.y) / 2};
        const float height = mField.GetHeight(middle.x, middle.y);
        const float average = (mField.GetHeight(first.x, first.y) + mField.GetHeight(second.x, second.y)) / 2;
        int level;
        if (LevelFromError(
                mField.GetError(middle.x, middle.y, first.x, first.y, second.x, second.y, height, average),
                level))
        {
            Raise(middle.x, middle.y, level);
        }
        ActivateTriangle(middle, tip, first);
        ActivateTriangle(middle, second, tip);
    }

    /// Half the side of the square is 2 to the power of `size`; only squares of `wanted` size are worked on.
    void PropagateSquare(int x, int y, int size, int wanted)
    {
        const int reach = 1 << size, half = reach / 2;
        if (wanted < size)
        {
            for (const int dy : {-half, half})
            {
                PropagateSquare(x - half, y + dy, size - 1, wanted);
                PropagateSquare(x + half, y + dy, size - 1, wanted);
            }
            return;
        }
        for (int corner = 0; size > 0 && corner < 4; ++corner)
        {
            const int dx = corner & 1 ? 1 : -1, dy = corner & 2 ? 1 : -1;
            const int level = mField.GetLevel(x + dx * half, y + dy * half);
            Raise(x + dx * reach, y, level);
            Raise(x, y + dy * reach, level);
        }
        Raise(x, y, mField.GetLevel(x + reach, y));
        Raise(x, y, mField.GetLevel(x, y - reach));
        Raise(x, y, mField.GetLevel(x, y + reach));
        Raise(x, y, mField.GetLevel(x - reach, y));
    }

    Field& mField;
    const MathPrim::Rect2i mSquare;
    uint8_t mBorders = 0;
};
}
