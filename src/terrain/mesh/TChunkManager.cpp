#include "terrain/mesh/TChunkManager.h"

#include "terrain/ground/TerrainLayout.h"

namespace Dirt
{
TChunkManager::TChunkManager(const TerrainLayout& layout)
    : quadtree(layout), mColumns(layout.chunksX), mRows(layout.chunksY), mRecords(size_t(mColumns) * mRows)
{}

ChunkRenderRecord* TChunkManager::Find(int column, int row) const
{
    const bool isThere = uint32_t(column) < mColumns && uint32_t(row) < mRows;
    return isThere ? mRecords[size_t(row) * mColumns + size_t(column)].get() : nullptr;
}

void TChunkManager::Add(int column, int row)
{
    auto record = std::make_unique<ChunkRenderRecord>();
    record->column = column;
    record->row = row;
    mRecords.at(size_t(row) * mColumns + size_t(column)) = std::move(record);
}

ChunkRenderRecord* TChunkManager::GetRecord(const ChunkQuadtreeNode& node) const
{
    return node.IsLeaf() ? Find(node.chunks.xmin, node.chunks.ymin) : node.record.get();
}

const MathPrim::BoundingBox* TChunkManager::GetBox(int column, int row) const
{
    const ChunkRenderRecord* record = Find(column, row);
    return record && record->mesh ? &record->mesh->GetBounds() : nullptr;
}

const MathPrim::BoundingBox* TChunkManager::GetWaterBox(int column, int row) const
{
    const ChunkRenderRecord* record = Find(column, row);
    return record && record->water ? &record->water->GetBounds() : nullptr;
}

bool TChunkManager::IsVisible(int column, int row, const MathPrim::Frustum& frustum) const
{
    const MathPrim::BoundingBox* box = GetBox(column, row);
    return box && frustum.IntersectsBox5(*box);
}

float TChunkManager::GetWaterLevel(int column, int row) const
{
    const ChunkRenderRecord* record = Find(column, row);
    return record ? record->waterLevel : 0;
}

float TChunkManager::GetVisibleWaterLevel(int column, int row, const MathPrim::Frustum& frustum) const
{
    const MathPrim::BoundingBox* box = GetWaterBox(column, row);
    return box && frustum.IntersectsBox5(*box) ? GetWaterLevel(column, row) : 0;
}

void TChunkManager::MarkOutdated(int column, int row)
{
    ChunkRenderRecord* chunk = Find(column, row);
    if (chunk && std::ranges::find(mOutdated, chunk) == mOutdated.end())
    {
        mOutdated.push_back(chunk);
    }
}

void TChunkManager::OnChunkChanged(const ChunkRenderRecord& chunk)
{
    quadtree.MarkDirty(chunk.column, chunk.row);
    for (auto* node = quadtree.FindLeaf(chunk.column, chunk.row); node && chunk.mesh; node = node->parent)
    {
        const MathPrim::BoundingBox& box = chunk.mesh->GetBounds();
        node->bounds.min.y = node->IsLeaf() ? box.min.y : std::min(node->bounds.min.y, box.min.y);
        node->bounds.max.y = node->IsLeaf() ? box.max.y : std::max(node->bounds.max.y, box.max.y);
    }
}

void TChunkManager::RefreshBounds()
{
    mBounds = MathPrim::BoundingBox::Empty();
    ForEachIn(GetGridRect(), [&](const ChunkRenderRecord& chunk) {
        if (chunk.mesh)
        {
            mBounds.Merge(chunk.mesh->GetBounds());
        }
    });
}
}
