#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "kits/calc/Types.h"
#include "terrain/ground/GroundGrid.h"

namespace Dirt
{
/// The measures of the ground: a grid of heights around the origin of the world, cut into square chunks.
///
/// Vertices and chunks are counted along the world's x and z, here called x and y. Neighbouring chunks share
/// the vertices of their border. Rectangles include both ends.
class TerrainLayout
{
public:
    static constexpr uint32_t MaxVerts = 4097; // on a side
    static constexpr uint32_t MaxChunks = 256;
    static constexpr MathPrim::Rect2i EmptyRect{INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};

    TerrainLayout() = default;

    /// A chunk count of 0: chunks of 32 units. False, and nothing changes, for measures that make no ground.
    bool Init(uint32_t vertexCountX, uint32_t vertexCountY, float vertexSpacing, uint32_t chunkCountX,
              uint32_t chunkCountY);

    int GetChunkCells() const { return chunkVerts - 1; }

    /// Whether chunks can be halved down to single cells. Others are drawn with all their vertices.
    bool CanSimplify() const;

    bool HasVertex(int x, int y) const
    {
        return uint32_t(x) < vertsX && uint32_t(y) < vertsY; // negative ones become large
    }
    bool HasChunk(int column, int row) const { return uint32_t(column) < chunksX && uint32_t(row) < chunksY; }

    /// The vertices of a chunk. EmptyRect outside the grid.
    MathPrim::Rect2i GetChunkRect(int column, int row) const;

    /// The vertices of a range of chunks, which may reach beyond the grid.
    MathPrim::Rect2i GetRangeRect(const MathPrim::Rect2i& chunks) const;

    /// The chunks that vertices belong to, inside the grid.
    MathPrim::Rect2i GetChunkRange(const MathPrim::Rect2i& vertices) const;

    /// One to four chunks that share a vertex; none outside.
    struct VertexChunks
    {
        std::array<std::array<int, 2>, 4> chunks; // column, row
        int count = 0;
    };
    VertexChunks GetChunksOfVertex(int x, int y) const;

    float GetWorldSizeX() const { return float(vertsX - 1) * spacing; }
    float GetWorldSizeZ() const { return float(vertsY - 1) * spacing; }
    MathPrim::Rect2f GetWorldRect() const;
    TT::GroundGrid GetGroundGrid() const; // all chunks, as those know them who paint the ground

    Math::Vector2f VertexToWorld(int x, int y) const;
    MathPrim::Rect2f RectToWorld(const MathPrim::Rect2i& vertices) const;

    /// The far border belongs to no cell.
    bool IsInside(float x, float z) const;

    /// The cell between four vertices. Also computed outside, where the answer is false.
    bool PointToCell(float x, float z, int& column, int& row) const;

    /// False outside the chunks.
    bool WorldToChunk(float x, float z, int& column, int& row) const;

    uint32_t vertsX = 0, vertsY = 0;
    float spacing = 1; // between vertices
    uint32_t chunksX = 0, chunksY = 0;
    int chunkVerts = 0; // on a side of a chunk
};
}
