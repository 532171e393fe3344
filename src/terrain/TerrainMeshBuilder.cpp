#include "terrain/TerrainMeshBuilder.h"

#include <algorithm>

#include "terrain/TerrainParts.h"
#include "terrain/mesh/TerrainLod.h"

namespace Dirt
{
namespace
{
/// The sides of triangles end at the corners of chunks, in large maps of small squares of them.
int GetLongestSide(const TerrainParts& parts)
{
    const int cells = parts.layout.GetChunkCells();
    const int doublings = std::bit_width(uint32_t(cells)) - 1;
    return cells << std::max(0, parts.chunkManager->quadtree.GetLeafDepth() - doublings);
}

void Build(std::unique_ptr<TerrainMesh>& mesh, const TerrainParts& parts, const MathPrim::Rect2i& rect)
{
    const BuilderMesh& builder = parts.chunkManager->builder;
    if (builder.GetIndices().empty() || builder.GetVertices().size() > BuilderMesh::MaxVertices)
    {
        mesh.reset();
        return;
    }
    if (!mesh)
    {
        mesh = std::make_unique<TerrainMesh>();
    }
    mesh->Build(builder, parts.layout, parts.layout.RectToWorld(rect));
}

/// The height that most of the water has; of several the lowest, 0 without water.
float FindWaterLevel(const HeightGrid& surface)
{
    std::vector<float> heights = surface.GetHeights();
    std::sort(heights.begin(), heights.end());
    float level = 0;
    ptrdiff_t most = 0;
    for (auto i = std::upper_bound(heights.begin(), heights.end(), 0.0f); i != heights.end();)
    {
        const auto end = std::upper_bound(i, heights.end(), *i);
        if (end - i > most)
        {
            most = end - i;
            level = *i;
        }
        i = end;
    }
    return level;
}
}

void TerrainMeshBuilder::BuildChunkMesh(TerrainParts& parts, ChunkRenderRecord& chunk)
{
    const HeightGrid& grid = parts.heightManager->grid;
    const MathPrim::Rect2i rect = parts.layout.GetChunkRect(chunk.column, chunk.row);
    BuilderMesh& builder = parts.chunkManager->builder;
    int leastLevel = TerrainLod::BaseLevel;
    do // very large and rough chunks lose their smallest bumps: otherwise there would be a hole
    {
        builder.Reset();
        if (!parts.layout.CanSimplify() || !builder.BuildFromLevels(grid, rect, leastLevel))
        {
            builder.Reset();
            builder.AddFullGround(grid, rect);
            leastLevel = HeightGrid::NoLevel;
        }
        builder.AddSkirts(grid, rect, GetLongestSide(parts));
    } while (builder.GetVertices().size() > BuilderMesh::MaxVertices && ++leastLevel < HeightGrid::NoLevel);
    Build(chunk.mesh, parts, rect);
    chunk.lightContext.Reset();
}

void TerrainMeshBuilder::BuildWaterMesh(TerrainParts& parts, ChunkRenderRecord& chunk)
{
    const HeightGrid* surface = parts.heightManager->water.Find(chunk.column, chunk.row);
    const MathPrim::Rect2i rect = parts.layout.GetChunkRect(chunk.column, chunk.row);
    BuilderMesh& builder = parts.chunkManager->builder;
    builder.Reset();
    if (surface)
    {
        builder.AddWater(*surface, rect.xmin, rect.ymin);
    }
    Build(chunk.water, parts, rect);
    chunk.waterLevel = chunk.water ? FindWaterLevel(*surface) : 0;
    chunk.waterLightContext.Reset();
}

void TerrainMeshBuilder::BuildNodeMesh(TerrainParts& parts, ChunkQuadtreeNode& node)
{
    node.dirty = false;
    if (node.IsLeaf())
    {
        return; // its chunk is up to date
    }
    if (!node.record)
    {
        node.record = std::make_unique<ChunkRenderRecord>();
    }
    const HeightGrid& grid = parts.heightManager->grid;
    const MathPrim::Rect2i rect = parts.layout.GetRangeRect(node.chunks);
    BuilderMesh& builder = parts.chunkManager->builder;
    const int coarseness = parts.chunkManager->quadtree.GetLeafDepth() - node.depth;
    builder.Reset();
    if (parts.layout.CanSimplify() && builder.BuildFromLevels(grid, rect, TerrainLod::BaseLevel + coarseness))
    {
        builder.AddSkirts(grid, rect, GetLongestSide(parts));
        Build(node.record->mesh, parts, rect);
    }
    else
    {
        node.record->mesh.reset();
    }

    builder.Reset();
    parts.chunkManager->ForEachIn(node.chunks, [&](const ChunkRenderRecord& chunk) {
        if (const HeightGrid* surface = parts.heightManager->water.Find(chunk.column, chunk.row))
        {
            const MathPrim::Rect2i own = parts.layout.GetChunkRect(chunk.column, chunk.row);
            builder.AddWater(*surface, own.xmin, own.ymin);
        }
    });
    Build(node.record->water, parts, rect);
    node.record->lightContext.Reset();
    node.record->waterLightContext.Reset();
}

void TerrainMeshBuilder::UpdateChunks(TerrainParts& parts)
{
    TChunkManager& chunks = *parts.chunkManager;
    if (!chunks.HasOutdated())
    {
        return;
    }
    for (ChunkRenderRecord* chunk : chunks.TakeOutdated())
    {
        BuildChunkMesh(parts, *chunk);
        chunks.OnChunkChanged(*chunk);
    }
    chunks.RefreshBounds();
}

void TerrainMeshBuilder::BuildAll(TerrainParts& parts)
{
    TChunkManager& chunks = *parts.chunkManager;
    chunks.TakeOutdated();
    chunks.ForEachIn(chunks.GetGridRect(), [&](ChunkRenderRecord& chunk) {
        BuildChunkMesh(parts, chunk);
        BuildWaterMesh(parts, chunk);
        if (chunk.mesh)
        {
            MathPrim::BoundingBox& box = chunks.quadtree.FindLeaf(chunk.column, chunk.row)->bounds;
            box.min.y = chunk.mesh->GetBounds().min.y;
            box.max.y = chunk.mesh->GetBounds().max.y;
        }
    });
    chunks.quadtree.UpdateHeights();
    for (ChunkQuadtreeNode* node : chunks.quadtree.GetNodes())
    {
        BuildNodeMesh(parts, *node); // now rather than when the camera first sees it
    }
}
}
