#include "terrain/mesh/TerrainLod.h"

#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/mesh/LevelGenerator.h"

namespace Dirt
{
namespace
{
template<class Work> void ForEachChunk(const TerrainLayout& layout, const Work& work)
{
    for (int row = 0; row < int(layout.chunksY); ++row)
    {
        for (int column = 0; column < int(layout.chunksX); ++column)
        {
            work(column, row);
        }
    }
}

/// The shape of the ground alone, chunk by chunk.
void BuildChunkLevels(const TerrainLayout& layout, HeightGrid& grid)
{
    PropagationTChunkManager field{grid};
    ForEachChunk(layout, [&](int column, int row) {
        LevelGenerator(field, layout.GetChunkRect(column, row)).FindErrors();
    });
    for (int sweep = 0; sweep < 2; ++sweep) // chunks lift vertices on the borders of their neighbours
    {
        ForEachChunk(layout, [&](int column, int row) {
            LevelGenerator(field, layout.GetChunkRect(column, row)).Propagate();
        });
    }
}

/// Larger and larger squares, so that they fit together at every size.
void BuildSquareLevels(const TerrainLayout& layout, HeightGrid& grid, const WaterMap& water,
                       ChunkQuadtree& quadtree)
{
    PropagationLod field{grid, water};
    for (int depth = quadtree.GetLeafDepth(); depth >= 0; --depth)
    {
        for (const ChunkQuadtreeNode* node : quadtree.GetNodes(depth))
        {
            const MathPrim::Rect2i square = layout.GetRangeRect(node->chunks);
            field.outsideLevel = GetLevelCount(square);
            LevelGenerator generator(field, square);
            if (node->IsLeaf())
            {
                generator.FindErrors();
            }
            generator.Propagate();
            generator.RaiseCorners(GetLevelCount(square) + TerrainLod::BaseLevel);
        }
    }
}
}

uint8_t TerrainLod::ActivateRect(HeightGrid& grid, const MathPrim::Rect2i& rect)
{
    PropagationTChunkManager field{grid};
    LevelGenerator generator(field, rect);
    generator.FindErrors();
    generator.Propagate();
    generator.RaiseCorners(GetLevelCount(rect) + BaseLevel);
    return generator.GetBorders();
}

void TerrainLod::Build(const TerrainLayout& layout, HeightGrid& grid, const WaterMap& water,
                       ChunkQuadtree& quadtree)
{
    grid.ClearLevels();
    if (layout.CanSimplify())
    {
        BuildChunkLevels(layout, grid);
        BuildSquareLevels(layout, grid, water, quadtree);
        for (const int y : {0, int(layout.vertsY) - 1})
        {
            for (const int x : {0, int(layout.vertsX) - 1})
            {
                grid.RaiseLevel(x, y, quadtree.GetLeafDepth() + BaseLevel); // even the root's mesh has them
            }
        }
    }
}
}
