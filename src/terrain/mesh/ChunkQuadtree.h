#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/mesh/ChunkRenderRecord.h"

namespace sp
{
class Texture;
class VertexSet;
}

namespace Dirt
{
namespace TT
{
struct SplatRecord;
}

/// All that it takes to draw one splat. The splat compositor keeps them up to date.
struct SplatRenderRecord
{
    const TT::SplatRecord* splat;
    uint16_t firstVertex;
    sp::VertexSet* vertices;
    sp::Texture *diffuse, *specular, *bump; // pages; the first is also the mask of both passes
};

/// A square of chunks that can be drawn as one piece.
struct ChunkQuadtreeNode
{
    bool IsLeaf() const { return chunks.xmin == chunks.xmax; }

    ChunkQuadtreeNode* parent = nullptr;
    int depth = 0;                               // 0 at the root
    MathPrim::Rect2i chunks{};                   // columns and rows; may reach beyond the ground
    MathPrim::BoundingBox bounds{};              // in the world
    bool dirty = true;                           // the chunks have changed since the record was built
    bool forceFull = false;                      // never drawn as one piece
    std::unique_ptr<ChunkRenderRecord> record;   // null in leaves, which are drawn from their chunk's record
    std::vector<SplatRenderRecord> splatRecords; // lowest first; none in the root and from 8 chunks a side on
    std::unique_ptr<ChunkQuadtreeNode>
        children[4]; // (+x, -z), (+x, +z), (-x, +z), (-x, -z); null off the ground
};

/// A square of chunks in sight that is drawn as one piece.
struct VisibleArea
{
    ChunkQuadtreeNode* node;
    float distance; // from the camera to its box, 0 inside
    float weight;   // share of the screen, 0 to 1
};

/// Squares of chunks, each twice as wide as the ones in it, down to single chunks. The root is centred on the
/// ground and covers all of it.
class ChunkQuadtree
{
public:
    explicit ChunkQuadtree(const TerrainLayout& layout);

    ChunkQuadtreeNode& GetRoot() { return *mRoot; }
    const ChunkQuadtreeNode& GetRoot() const { return *mRoot; }

    /// Of single chunks.
    int GetLeafDepth() const { return mLeafDepth; }

    /// Null outside the grid.
    ChunkQuadtreeNode* FindLeaf(int column, int row);

    /// All nodes of a depth, or of all depths for -1, parents first.
    std::vector<ChunkQuadtreeNode*> GetNodes(int depth = -1);

    /// A chunk has another shape now: everything drawn with it in one piece is out of date.
    void MarkDirty(int column, int row);

    /// Gives all nodes above the leaves the heights of what is in them.
    void UpdateHeights();

private:
    std::unique_ptr<ChunkQuadtreeNode> MakeNode(const TerrainLayout& layout, ChunkQuadtreeNode* parent,
                                                const MathPrim::Rect2i& chunks);

    int mLeafDepth = 0;
    std::unique_ptr<ChunkQuadtreeNode> mRoot;
    uint32_t mColumns, mRows;
    std::vector<ChunkQuadtreeNode*> mLeaves;
};
}
