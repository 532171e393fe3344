#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/mesh/BuilderMesh.h"
#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/mesh/ChunkRenderRecord.h"

namespace Dirt
{
/// The chunks of the ground as they are drawn, and the squares that they form.
class TChunkManager
{
public:
    /// Without any chunk yet.
    explicit TChunkManager(const TerrainLayout& layout);

    uint32_t GetWidth() const { return mColumns; }
    uint32_t GetHeight() const { return mRows; }

    /// Null where the ground has a hole, and outside the grid.
    ChunkRenderRecord* Find(int column, int row) const;
    void Add(int column, int row);

    /// What a node is drawn from: a leaf's chunk, else its own record. May be null.
    ChunkRenderRecord* GetRecord(const ChunkQuadtreeNode& node) const;

    MathPrim::Rect2i GetGridRect() const { return {0, int(mColumns) - 1, 0, int(mRows) - 1}; }

    /// All chunks of a range, which may reach beyond the grid.
    template<class Work> void ForEachIn(const MathPrim::Rect2i& range, const Work& work) const;

    // About chunks that may be missing; the answer is false, 0 or null then.
    bool IsVisible(int column, int row, const MathPrim::Frustum& frustum) const;
    float GetWaterLevel(int column, int row) const;
    float GetVisibleWaterLevel(int column, int row, const MathPrim::Frustum& frustum) const; // 0 out of sight
    const MathPrim::BoundingBox* GetBox(int column, int row) const;
    const MathPrim::BoundingBox* GetWaterBox(int column, int row) const;

    /// The ground has changed there: TerrainMeshBuilder::UpdateChunks is to build the chunk's mesh anew.
    void MarkOutdated(int column, int row);
    bool HasOutdated() const { return !mOutdated.empty(); }
    std::vector<ChunkRenderRecord*> TakeOutdated() { return std::exchange(mOutdated, {}); }

    /// It has a new mesh: the squares that it lies in get their heights now, and their meshes when seen.
    void OnChunkChanged(const ChunkRenderRecord& chunk);

    /// Around all chunks, as of the last RefreshBounds.
    const MathPrim::BoundingBox& GetBounds() const { return mBounds; }
    void RefreshBounds();

    ChunkQuadtree quadtree;
    BuilderMesh builder; // for one mesh after the other

private:
    uint32_t mColumns, mRows;
    std::vector<std::unique_ptr<ChunkRenderRecord>> mRecords;
    std::vector<ChunkRenderRecord*> mOutdated; // each once
    MathPrim::BoundingBox mBounds = MathPrim::BoundingBox::Empty();
};

template<class Work> void TChunkManager::ForEachIn(const MathPrim::Rect2i& range, const Work& work) const
{
    for (int row = std::max(range.ymin, 0); row <= std::min(range.ymax, int(mRows) - 1); ++row)
    {
        for (int column = std::max(range.xmin, 0); column <= std::min(range.xmax, int(mColumns) - 1);
             ++column)
        {
            if (ChunkRenderRecord* chunk = Find(column, row))
            {
                work(*chunk);
            }
        }
    }
}
}
