#include "terrain/mesh/BuilderMesh.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "terrain/ground/HeightGrid.h"

namespace Dirt
{
namespace
{
bool IsInside(const HeightGrid& grid, int x, int y)
{
    return uint32_t(x) < grid.GetWidth() && uint32_t(y) < grid.GetHeight();
}
}

void BuilderMesh::Reset()
{
    mVertices.clear();
    mIndices.clear();
    mSurfaceIndexCount = 0;
}

/// From now on vertices are shared inside this rectangle alone.
void BuilderMesh::BeginSource(const MathPrim::Rect2i& rect)
{
    mRect = rect;
    mLookup.assign(size_t(rect.xmax - rect.xmin + 1) * size_t(rect.ymax - rect.ymin + 1), 0);
    mArea = 0;
}

uint32_t* BuilderMesh::FindSlot(int x, int y)
{
    return mRect.Contains(x, y) ? &mLookup[size_t(y - mRect.ymin) * size_t(mRect.xmax - mRect.xmin + 1) +
                                           size_t(x - mRect.xmin)]
                                : nullptr;
}

bool BuilderMesh::BuildFromLevels(const HeightGrid& grid, const MathPrim::Rect2i& square, int leastLevel)
{
    const int size = square.xmax - square.xmin;
    BeginSource(square);
    SplitSquare({grid, 0, 0, int(std::bit_width(uint32_t(size))) - 1}, square, leastLevel);
    mSurfaceIndexCount = mIndices.size();

    const auto overlap = [](int low, int high, uint32_t verts) {
        return int64_t(std::min(high, int(verts) - 1) - std::max(low, 0));
    };
    return mArea == 2 * overlap(square.xmin, square.xmax, grid.GetWidth()) *
                        overlap(square.ymin, square.ymax, grid.GetHeight());
}

void BuilderMesh::AddFullGround(const HeightGrid& grid, const MathPrim::Rect2i& rect)
{
    BeginSource(rect);
    AddAllCells({grid}, rect);
    mSurfaceIndexCount = mIndices.size();
}

void BuilderMesh::AddWater(const HeightGrid& surface, int x0, int y0)
{
    const int size = int(surface.GetWidth()) - 1;
    const MathPrim::Rect2i rect{0, size, 0, int(surface.GetHeight()) - 1};
    const Source source{surface, x0, y0, 0, true};
    BeginSource(rect);
    if (size > 1 && size == rect.ymax && std::has_single_bit(uint32_t(size)))
    {
        SplitSquare(source, rect, 5);
    }
    else
    {
        AddAllCells(source, rect);
    }
    mSurfaceIndexCount = mIndices.size();
}

void BuilderMesh::SplitSquare(const Source& source, const MathPrim::Rect2i& square, int leastLevel)
{
    const auto& [x0, x1, y0, y1] = square;
    SplitTriangle(source, leastLevel, {x1, y0}, {x0, y1}, {x0, y0});
    SplitTriangle(source, leastLevel, {x0, y1}, {x1, y0}, {x1, y1});
}

/// Halves the triangle at its long side, first to second, as long as the vertex there counts.
void BuilderMesh::SplitTriangle(const Source& source, int leastLevel, Place first, Place second, Place tip)
{
    const Place middle{(first.x + second.x) / 2, (first.y + second.y) / 2};
    const bool isSmallest = std::abs(first.x - second.x) <= 1 && std::abs(first.y - second.y) <= 1;
    const int level = isSmallest                                  ? -1
                      : IsInside(source.grid, middle.x, middle.y) ? source.grid.GetLevel(middle.x, middle.y)
                                                                  : source.outsideLevel;
    if (isSmallest || level < leastLevel)
    {
        AddTriangle(source, tip, second, first);
        return;
    }
    SplitTriangle(source, leastLevel, second, tip, middle);
    SplitTriangle(source, leastLevel, tip, first, middle);
}

void BuilderMesh::AddAllCells(const Source& source, const MathPrim::Rect2i& rect)
{
    for (int y = rect.ymin; y < rect.ymax; ++y)
    {
        for (int x = rect.xmin; x < rect.xmax; ++x)
        {
            AddTriangle(source, {x, y}, {x, y + 1}, {x + 1, y + 1});
            AddTriangle(source, {x, y}, {x + 1, y + 1}, {x + 1, y});
        }
    }
}

void BuilderMesh::AddTriangle(const Source& source, Place a, Place b, Place c)
{
    for (const Place& place : {a, b, c})
    {
        if (!IsInside(source.grid, place.x, place.y) ||
            (source.isWater && !(source.grid.GetHeightAt(place.x, place.y) > 0)))
        {
            return;
        }
    }
    mArea += std::abs((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x));
    for (const Place& place : {a, b, c})
    {
        mIndices.push_back(GetOrAddVertex(source, place));
    }
}

uint32_t BuilderMesh::GetOrAddVertex(const Source& source, const Place& place)
{
    uint32_t& slot = *FindSlot(place.x, place.y);
    if (slot == 0)
    {
        mVertices.push_back(
            {int16_t(place.x + source.offsetX), int16_t(place.y + source.offsetY),
             source.grid.GetHeightAt(place.x, place.y),
             source.isWater ? Math::Vector3f{0, 1, 0} : source.grid.GetNormalAt(place.x, place.y)});
        slot = uint32_t(mVertices.size());
    }
    return slot - 1;
}

void BuilderMesh::AddSkirts(const HeightGrid& grid, const MathPrim::Rect2i& rect, int longestSide)
{
    constexpr float leastDepth = 2;
    const auto addSide = [&](Place from, Place step, Place inwards, int count) {
        int previous = -1;
        for (int i = 0; i <= count; ++i)
        {
            const Place place{from.x + step.x * i, from.y + step.y * i};
            const uint32_t* slot = FindSlot(place.x, place.y);
            if (!slot || *slot == 0)
            {
                continue;
            }
            // as low as any neighbour's line can run from here to its next vertices
            Vertex low = mVertices[*slot - 1];
            low.height -= leastDepth;
            const MathPrim::Rect2i reach{std::max(place.x - step.x * longestSide, 0),
                                         std::min(place.x + step.x * longestSide, int(grid.GetWidth()) - 1),
                                         std::max(place.y - step.y * longestSide, 0),
                                         std::min(place.y + step.y * longestSide, int(grid.GetHeight()) - 1)};
            low.height = std::min(low.height, grid.GetRange(reach).min);
            // the ground goes on down there as if it were folded, not as stripes
            const float depth = std::min((mVertices[*slot - 1].height - low.height) / grid.GetSpacing(),
                                         float(rect.xmax - rect.xmin) / 2);
            low.paintOffset = {float(inwards.x) * depth, float(inwards.y) * depth};
            mVertices.push_back(low);

            const uint32_t top = *slot - 1, bottom = uint32_t(mVertices.size()) - 1;
            if (previous >= 0)
            {
                const uint32_t oldTop = uint32_t(previous), oldBottom = bottom - 1;
                mIndices.insert(mIndices.end(), {oldTop, oldBottom, top, oldBottom, bottom, top});
            }
            previous = int(top);
        }
    };
    const int width = rect.xmax - rect.xmin, height = rect.ymax - rect.ymin;
    if (rect.xmin > 0)
    {
        addSide({rect.xmin, rect.ymin}, {0, 1}, {1, 0}, height);
    }
    if (rect.ymin > 0)
    {
        addSide({rect.xmin, rect.ymin}, {1, 0}, {0, 1}, width);
    }
    if (rect.xmax + 1 < int(grid.GetWidth()))
    {
        addSide({rect.xmax, rect.ymin}, {0, 1}, {-1, 0}, height);
    }
    if (rect.ymax + 1 < int(grid.GetHeight()))
    {
        addSide({rect.xmin, rect.ymax}, {1, 0}, {0, -1}, width);
    }
}
}
