#include <map>

#include <gtest/gtest.h>

#include "TestLand.h"
#include "terrain/BuilderMesh.h"

using Dirt::BuilderMesh;

namespace
{
/// How many triangles share each side. Sides run from place to place on the ground.
class Sides
{
public:
    void Add(const BuilderMesh& mesh)
    {
        const auto& indices = mesh.GetIndices();
        for (size_t i = 0; i < mesh.GetSurfaceIndexCount(); i += 3)
        {
            for (size_t corner = 0; corner < 3; ++corner)
            {
                const BuilderMesh::Vertex& a = mesh.GetVertices()[indices[i + corner]];
                const BuilderMesh::Vertex& b = mesh.GetVertices()[indices[i + (corner + 1) % 3]];
                const std::pair<int, int> first{a.x, a.y}, second{b.x, b.y};
                ++mCounts[std::minmax(first, second)];
            }
        }
    }

    /// Places where two pieces don't fit: a side that only one triangle has, away from the border of the map.
    int CountGaps(const Dirt::TerrainLayout& layout) const
    {
        int gaps = 0;
        for (const auto& [side, count] : mCounts)
        {
            const auto& [a, b] = side;
            const bool isBorder =
                (a.first == b.first && (a.first == 0 || a.first == int(layout.vertsX) - 1)) ||
                (a.second == b.second && (a.second == 0 || a.second == int(layout.vertsY) - 1));
            gaps += count != (isBorder ? 1 : 2);
        }
        return gaps;
    }

private:
    std::map<std::pair<std::pair<int, int>, std::pair<int, int>>, int> mCounts;
};
}

TEST(Meshes, PiecesOfTheSameDetailFitTogetherWithoutSkirts)
{
    struct Case
    {
        uint32_t vertsX, vertsY, chunksX, chunksY;
    };
    for (const Case& c :
         {Case{129, 129, 4, 4}, Case{97, 65, 3, 2}, Case{129, 129, 8, 8}, Case{257, 33, 8, 1}})
    {
        const auto terrain = TestLand::Make(c.vertsX, c.vertsY, c.chunksX, c.chunksY);
        Dirt::TerrainParts& parts = terrain->GetParts();
        Dirt::ChunkQuadtree& tree = parts.chunkManager->quadtree;
        size_t finer = 0;
        for (int depth = tree.GetLeafDepth(); depth >= 0; --depth)
        {
            Sides sides;
            size_t triangles = 0;
            bool isWhole = true;
            for (const Dirt::ChunkQuadtreeNode* node : tree.GetNodes(depth))
            {
                BuilderMesh mesh;
                isWhole = mesh.AddGround(parts.heightManager->grid, parts.layout.GetRangeRect(node->chunks),
                                         Dirt::TerrainLod::BaseLevel + tree.GetLeafDepth() - depth) &&
                          isWhole;
                sides.Add(mesh);
                triangles += mesh.GetIndices().size() / 3;
            }
            EXPECT_TRUE(isWhole) << c.vertsX << " depth " << depth;
            EXPECT_EQ(sides.CountGaps(parts.layout), 0) << c.vertsX << " depth " << depth;
            EXPECT_TRUE(finer == 0 || triangles < finer) << c.vertsX << " depth " << depth;
            finer = triangles;
        }
    }
}

TEST(Meshes, LevelGroundNeedsTwoTrianglesAChunk)
{
    const auto terrain = Dirt::Terrain::Create(129, 129, 1, 4, 4);
    terrain->PrepareChunks();
    EXPECT_EQ(terrain->GetParts().chunkManager->Find(1, 2)->mesh->GetSurfaceIndexCount(), 6);
    SimTerrainBounds bounds;
    terrain->GetBounds(bounds);
    EXPECT_EQ(bounds.minX, -64);
    EXPECT_EQ(bounds.maxZ, 64);
}

TEST(Meshes, WaterIsDrawnOnlyAboveZeroAndKnowsItsLevel)
{
    const auto terrain = Dirt::Terrain::Create(9, 9, 1, 2, 2);
    Dirt::WaterMap& water = terrain->GetParts().heightManager->water;
    auto lake = std::make_unique<Dirt::HeightGrid>(5, 5, 1.0f, 2.0f);
    water.Set(0, 0, std::move(lake));
    auto mixed = std::make_unique<Dirt::HeightGrid>(5, 5, 1.0f, 0.0f);
    mixed->GetHeights() = {2, 1.5f, 2, 1.5f, 2, 1.5f, 2, 1.5f, 2, 1.5f}; // as many of both, in two rows
    mixed->GetHeights().resize(25);
    std::fill(mixed->GetLevels().begin(), mixed->GetLevels().end(), 5);
    water.Set(1, 0, std::move(mixed));
    water.Set(0, 1, std::make_unique<Dirt::HeightGrid>(5, 5, 1.0f, -1.0f));
    terrain->Rebuild();

    const Dirt::TChunkManager& chunks = *terrain->GetParts().chunkManager;
    EXPECT_EQ(chunks.Find(0, 0)->water->GetSurfaceIndexCount(), 6);
    EXPECT_EQ(chunks.GetWaterLevel(0, 0), 2);
    ASSERT_TRUE(chunks.Find(1, 0)->water);
    EXPECT_EQ(chunks.GetWaterLevel(1, 0), 1.5f);
    EXPECT_EQ(chunks.Find(0, 1)->water, nullptr);
    EXPECT_EQ(chunks.GetWaterLevel(0, 1), 0);
    EXPECT_EQ(chunks.GetWaterLevel(7, 7), 0);
}
