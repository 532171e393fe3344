#include "terrain/ground/TerrainLayout.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace Dirt
{
bool TerrainLayout::Init(uint32_t vertexCountX, uint32_t vertexCountY, float vertexSpacing,
                         uint32_t chunkCountX, uint32_t chunkCountY)
{
    if (std::min(vertexCountX, vertexCountY) < 2 || std::max(vertexCountX, vertexCountY) > MaxVerts ||
        !(vertexSpacing >= 0.01f && vertexSpacing <= 1000))
    {
        return false;
    }
    const uint32_t cells = std::max(1u, uint32_t(32 / vertexSpacing));
    if (chunkCountX == 0 || chunkCountY == 0)
    {
        chunkCountX = std::max(1u, (vertexCountX - 1) / cells);
        chunkCountY = std::max(1u, (vertexCountY - 1) / cells);
    }
    const uint32_t chunkCells = (vertexCountX - 1) / chunkCountX;
    if (std::max(chunkCountX, chunkCountY) > MaxChunks || chunkCells == 0 ||
        chunkCells * chunkCountY > vertexCountY - 1)
    {
        return false;
    }
    vertsX = vertexCountX;
    vertsY = vertexCountY;
    spacing = vertexSpacing;
    chunksX = chunkCountX;
    chunksY = chunkCountY;
    chunkVerts = int(chunkCells) + 1;
    return true;
}

bool TerrainLayout::CanSimplify() const
{
    return GetChunkCells() > 1 && std::has_single_bit(uint32_t(GetChunkCells()));
}

MathPrim::Rect2i TerrainLayout::GetChunkRect(int column, int row) const
{
    return HasChunk(column, row) ? GetRangeRect({column, column, row, row}) : EmptyRect;
}

MathPrim::Rect2i TerrainLayout::GetRangeRect(const MathPrim::Rect2i& chunks) const
{
    const int cells = GetChunkCells();
    return {chunks.xmin * cells, (chunks.xmax + 1) * cells, chunks.ymin * cells, (chunks.ymax + 1) * cells};
}

MathPrim::Rect2i TerrainLayout::GetChunkRange(const MathPrim::Rect2i& vertices) const
{
    const int cells = GetChunkCells(), lastColumn = int(chunksX) - 1, lastRow = int(chunksY) - 1;
    return {std::clamp((vertices.xmin - 1) / cells, 0, lastColumn),
            std::clamp(vertices.xmax / cells, 0, lastColumn),
            std::clamp((vertices.ymin - 1) / cells, 0, lastRow),
            std::clamp(vertices.ymax / cells, 0, lastRow)};
}

TerrainLayout::VertexChunks TerrainLayout::GetChunksOfVertex(int x, int y) const
{
    const int cells = GetChunkCells();
    const int column = x == 0 ? 0 : (x - 1) / cells, row = y == 0 ? 0 : (y - 1) / cells;
    VertexChunks result;
    if (!HasVertex(x, y) || !HasChunk(column, row))
    {
        return result;
    }
    const bool isBorderX = x % cells == 0 && x != 0 && HasChunk(column + 1, row);
    const bool isBorderY = y % cells == 0 && y != 0 && HasChunk(column, row + 1);
    const auto add = [&](int c, int r) { result.chunks[size_t(result.count++)] = {c, r}; };
    add(column, row);
    if (isBorderX)
    {
        add(column + 1, row);
    }
    if (isBorderY)
    {
        add(column, row + 1);
    }
    if (isBorderX && isBorderY)
    {
        add(column + 1, row + 1);
    }
    return result;
}

MathPrim::Rect2f TerrainLayout::GetWorldRect() const
{
    return RectToWorld({0, int(vertsX) - 1, 0, int(vertsY) - 1});
}

TT::GroundGrid TerrainLayout::GetGroundGrid() const
{
    return {VertexToWorld(0, 0), float(GetChunkCells()) * spacing, int(chunksX), int(chunksY)};
}

Math::Vector2f TerrainLayout::VertexToWorld(int x, int y) const
{
    return {float(x) * spacing - GetWorldSizeX() / 2, float(y) * spacing - GetWorldSizeZ() / 2};
}

MathPrim::Rect2f TerrainLayout::RectToWorld(const MathPrim::Rect2i& vertices) const
{
    const Math::Vector2f low = VertexToWorld(vertices.xmin, vertices.ymin);
    const Math::Vector2f high = VertexToWorld(vertices.xmax, vertices.ymax);
    return {low.x, high.x, low.y, high.y};
}

bool TerrainLayout::IsInside(float x, float z) const
{
    const float fromLeft = x + GetWorldSizeX() * 0.5f, fromTop = z + GetWorldSizeZ() * 0.5f;
    return fromLeft >= 0 && fromLeft < GetWorldSizeX() && fromTop >= 0 && fromTop < GetWorldSizeZ();
}

bool TerrainLayout::PointToCell(float x, float z, int& column, int& row) const
{
    // Half the extent loses its fraction here, and places are scaled by a rounded factor: stored water
    // heights rely on falling into these very cells.
    const float perUnit = 1 / spacing;
    const auto find = [&](float place, uint32_t verts) {
        const float cell = (place + std::trunc(float((verts - 1) / 2) * spacing)) * perUnit;
        return cell > -1e6f && cell < 1e6f ? int(std::floor(cell)) : -1;
    };
    column = find(x, vertsX);
    row = find(z, vertsY);
    return column >= 0 && row >= 0 && column < int(vertsX) - 1 && row < int(vertsY) - 1;
}

bool TerrainLayout::WorldToChunk(float x, float z, int& column, int& row) const
{
    if (!IsInside(x, z))
    {
        return false;
    }
    const float size = float(GetChunkCells()) * spacing;
    column = int((x + GetWorldSizeX() / 2) / size);
    row = int((z + GetWorldSizeZ() / 2) / size);
    return HasChunk(column, row);
}
}
