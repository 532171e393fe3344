/*
 * Checks that the meshes of neighbouring chunks and quadtree nodes meet without gaps, and that
 * water, bounds and heights follow the grids. Sides works on BuilderMesh alone and counts shared
 * triangle sides, so it needs no device; FindBorder reads finished TerrainMesh buffers, skirts
 * included, and runs under a NullDevice. Tests that write heights or water straight into the grids
 * call Rebuild before they look at the chunks.
 */
#include <map>

#include <gtest/gtest.h>

#include "CoverLand.h"
#include "kits/draw/Device.h"
#include "terrain/mesh/BuilderMesh.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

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
        // Skirt indices follow those of the surface and are left out, since they would hide a
        // misfit.
        for (size_t i = 0; i < mesh.GetSurfaceIndexCount(); i += 3)
        {
            for (size_t corner = 0; corner < 3; ++corner)
            {
                const BuilderMesh::Vertex& a = mesh.GetVertices()[indices[i + corner]];
                const BuilderMesh::Vertex& b = mesh.GetVertices()[indices[i + (corner + 1) % 3]];
                const std::pair<int, int> first{a.x, a.y}, second{b.x, b.y};
                // Neighbours may run along a side in opposite directions, so its ends are sorted
                // to give one key. minmax returns references, which is why first and second are
                // variables that outlive the call.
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
            // A side is expected once on the border of the map and twice inside. If one piece has
            // a side from 0 to 8 where its neighbour has 0 to 4 and 4 to 8, all three occur once
            // and count as gaps.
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
        // From the leaves at BaseLevel up to the root, each step up uses the next coarser level
        // and must need fewer triangles than the one before.
        for (int depth = tree.GetLeafDepth(); depth >= 0; --depth)
        {
            Sides sides;
            size_t triangles = 0;
            bool isWhole = true;
            for (const Dirt::ChunkQuadtreeNode* node : tree.GetNodes(depth))
            {
                BuilderMesh mesh;
                // The build stands before && isWhole, so that it still runs after an earlier piece
                // has failed.
                isWhole =
                    mesh.BuildFromLevels(parts.heightManager->grid, parts.layout.GetRangeRect(node->chunks),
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

TEST(Meshes, CratersLeaveNoCracksAndNoOldMeshes)
{
    // On level ground the chunks beside a crater need new vertices, too.
    const auto terrain = Dirt::Terrain::Create(129, 129, 1, 4, 4);
    terrain->PrepareChunks();
    Dirt::TerrainParts& parts = terrain->GetParts();
    // Builds each chunk afresh and compares its index count with that of the stored mesh, which
    // shows up a chunk that PrepareChunks failed to renew.
    const auto check = [&] {
        terrain->PrepareChunks();
        Sides sides;
        parts.chunkManager->ForEachIn({0, 3, 0, 3}, [&](const Dirt::ChunkRenderRecord& chunk) {
            BuilderMesh mesh;
            mesh.BuildFromLevels(parts.heightManager->grid,
                                 parts.layout.GetChunkRect(chunk.column, chunk.row),
                                 Dirt::TerrainLod::BaseLevel);
            sides.Add(mesh);
            EXPECT_EQ(size_t(chunk.mesh->GetSurfaceIndexCount()), mesh.GetIndices().size());
        });
        EXPECT_EQ(sides.CountGaps(parts.layout), 0);
    };
    // Inside a chunk, on the corner of four chunks, near the border of the map and on its very
    // corner: chunks start every 32 units from -64.
    for (const Math::Vector2f place : {Math::Vector2f{10, 20}, {-32, -32}, {63, -5}, {-64, 64}})
    {
        Dig(*terrain, place.x, place.y);
        check();
    }
    auto& ground = *terrain->GetDeformationInterface();
    const std::unique_ptr<Dirt::DeformationImp::UndoDesc> undo(
        ground.Deform({1, 30}, {9, 4}, 0.5f, FlatBrush(9, false), true));
    terrain->PrepareChunks();
    // The root is still dirty after PrepareChunks, but its bounds must already reach down to the
    // crater.
    EXPECT_TRUE(parts.chunkManager->quadtree.GetRoot().dirty);
    EXPECT_LE(parts.chunkManager->quadtree.GetRoot().bounds.min.y, -9);
    ground.Undo(undo.get());
    check();
}

TEST(Meshes, LevelGroundNeedsTwoTrianglesAChunk)
{
    const auto terrain = Dirt::Terrain::Create(129, 129, 1, 4, 4);
    terrain->PrepareChunks();
    EXPECT_EQ(terrain->GetParts().chunkManager->Find(1, 2)->mesh->GetSurfaceIndexCount(), 6);
    SimTerrainBounds bounds;
    terrain->GetBounds(bounds);
    // 129 vertices 1 apart span 128 units, centred on zero.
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
    // resize adds fifteen zeros, the commonest height, yet only heights above zero count for the
    // level. 2 and 1.5 occur five times each, and the lower wins the tie.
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

namespace
{
/// A device that draws nothing.
struct NullDevice
{
    NullDevice()
    {
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "data:Shaders", {}));
    }
    ~NullDevice() { sp::Device::Shutdown(); }

    // As a member it is set up before the constructor's body, so that Setup can find the shaders,
    // and it goes only after Shutdown.
    const TempAlias data{"data", "game", WrittenDataFolder(), 0, StreamRead};
};

/// The border of a piece as it is drawn: how high the ground is along it, and how far down it hides gaps.
struct Border
{
    using Line = std::map<int, float>; // height at a vertex; straight in between

    // Place must lie between the first and the last vertex of the line, or there is no neighbour
    // to read. With heights 1 at 0 and 3 at 4, place 1 has a share of 0.25 and gives 1.5.
    static float GetHeight(const Line& line, int place)
    {
        const auto after = line.lower_bound(place);
        if (after->first == place)
        {
            return after->second;
        }
        const auto before = std::prev(after);
        const float share = float(place - before->first) / float(after->first - before->first);
        return before->second + (after->second - before->second) * share;
    }

    Line top, bottom;
};

/// What the mesh has along x = at, or along y = at.
Border FindBorder(const Dirt::TerrainMesh& mesh, const Dirt::TerrainLayout& layout, bool isX, int at)
{
    // Must match the mesh's own vertices byte for byte, as the locked buffer is read through it.
    struct Vertex
    {
        Math::Vector3f position;
        uint32_t normal, texCoord;
    };
    const auto* vertices = static_cast<const Vertex*>(mesh.GetVertexSet()->Lock(sp::LockRead));
    const uint16_t* indices = mesh.GetIndexSet()->Lock(sp::LockRead);
    const auto find = [&](uint16_t index) {
        const Math::Vector3f& place = vertices[index].position;
        // Back from world units to vertex numbers; rounding keeps an inexact 2.9999 from becoming
        // 2.
        const int x = int(std::lround((place.x + layout.GetWorldSizeX() / 2) / layout.spacing));
        const int y = int(std::lround((place.z + layout.GetWorldSizeZ() / 2) / layout.spacing));
        return isX ? std::pair{x, y} : std::pair{y, x};
    };
    Border border;
    for (int i = 0; i < mesh.GetIndexSet()->GetCount(); i += 3)
    {
        const bool isSurface = i < mesh.GetSurfaceIndexCount();
        // Skirt triangles that hang along the line have all three corners on it. Those of the
        // piece's other borders touch it with two at most, at its ends, and must not count.
        const int onLine = int(std::count_if(indices + i, indices + i + 3,
                                             [&](uint16_t index) { return find(index).first == at; }));
        for (int corner = 0; corner < 3; ++corner)
        {
            const auto [across, along] = find(indices[i + corner]);
            const float height = vertices[indices[i + corner]].position.y;
            if (isSurface && across == at)
            {
                border.top[along] = height;
            }
            else if (!isSurface && onLine == 3)
            {
                // The upper and lower edge of a skirt share the same place, so the lowest height
                // is kept.
                const auto place = border.bottom.emplace(along, height).first;
                place->second = std::min(place->second, height);
            }
        }
    }
    return border;
}
}

/// Pieces of any two sizes side by side: where one is higher, it hangs down to the other at least.
TEST(Meshes, PiecesOfDifferentDetailHideTheGapsBetweenThem)
{
    const NullDevice device;
    const auto terrain = TestLand::Make(257, 129, 32, 16);
    Dirt::TerrainParts& parts = terrain->GetParts();
    uint32_t random = 1;
    for (float& height : parts.heightManager->grid.GetHeights())
    {
        // Unsigned overflow wraps, so the same rough ground comes out on each run: up to 0.82 of
        // noise, and 3.3 more at about one vertex in 32.
        random = random * 1664525 + 1013904223;
        height += float(random >> 20) * 0.0002f + (random >> 27 == 0 ? 3.3f : 0.0f);
    }
    terrain->Rebuild();

    int gaps = 0, openGaps = 0;
    const std::vector<Dirt::ChunkQuadtreeNode*> nodes = parts.chunkManager->quadtree.GetNodes();
    const auto compare = [&](const Dirt::ChunkQuadtreeNode& a, const Dirt::ChunkQuadtreeNode& b, bool isX) {
        const MathPrim::Rect2i first = parts.layout.GetRangeRect(a.chunks);
        const MathPrim::Rect2i second = parts.layout.GetRangeRect(b.chunks);
        const int at = isX ? first.xmax : first.ymax;
        const int from = isX ? std::max(first.ymin, second.ymin) : std::max(first.xmin, second.xmin);
        const int to = isX ? std::min(first.ymax, second.ymax) : std::min(first.xmax, second.xmax);
        const Dirt::ChunkRenderRecord* records[2] = {parts.chunkManager->GetRecord(a),
                                                     parts.chunkManager->GetRecord(b)};
        // Only pairs where b begins on the line at which a ends, with some length in common, are
        // compared. The loops below try both orders, so each border is still found.
        if (at != (isX ? second.xmin : second.ymin) || from >= to || !records[0] || !records[1] ||
            !records[0]->mesh || !records[1]->mesh)
        {
            return;
        }
        const Border borders[2] = {FindBorder(*records[0]->mesh, parts.layout, isX, at),
                                   FindBorder(*records[1]->mesh, parts.layout, isX, at)};
        // Clamped to the vertices there are, because Border::GetHeight cannot look beyond the
        // ends.
        for (int place = std::max(from, 0); place <= std::min(to, borders[0].top.rbegin()->first); ++place)
        {
            const float heights[2] = {Border::GetHeight(borders[0].top, place),
                                      Border::GetHeight(borders[1].top, place)};
            // If the heights are equal, higher is 0 and neither count grows. With 6 against 5, the
            // skirt of the higher piece must reach down to 5.001 or less.
            const int higher = heights[1] > heights[0];
            gaps += heights[higher] > heights[1 - higher];
            openGaps += heights[higher] > heights[1 - higher] &&
                        Border::GetHeight(borders[higher].bottom, place) > heights[1 - higher] + 0.001f;
        }
    };
    for (const Dirt::ChunkQuadtreeNode* a : nodes)
    {
        for (const Dirt::ChunkQuadtreeNode* b : nodes)
        {
            compare(*a, *b, true);
            compare(*a, *b, false);
        }
    }
    EXPECT_GT(gaps, 1000);
    EXPECT_EQ(openGaps, 0);
}

TEST(Meshes, ChunksWithMoreVerticesThanAMeshCanHaveAreStillDrawn)
{
    // 513 x 513 is 263169 vertices, while 16-bit indices reach 65536, so a mesh of this chunk has
    // to do with fewer of them.
    const auto terrain = Dirt::Terrain::Create(513, 513, 1, 1, 1);
    std::vector<float>& heights = terrain->GetParts().heightManager->grid.GetHeights();
    for (size_t i = 0; i < heights.size(); ++i)
    {
        heights[i] = float(i * i % 7) * float(i % 513) * 0.01f; // rougher and rougher
    }
    terrain->Rebuild();
    const Dirt::ChunkRenderRecord& chunk = *terrain->GetParts().chunkManager->Find(0, 0);
    ASSERT_TRUE(chunk.mesh);
    EXPECT_GT(chunk.mesh->GetSurfaceIndexCount(), 1000);
}

TEST(Meshes, ALargeChunkThatCannotBeSimplifiedHasNoMeshAndStillItsHeights)
{
    // 90601 vertices are too many for 16-bit indices as well, but 300 cells cannot be halved down
    // to one as 512 can. Vertex 150 is the centre.
    const auto terrain = Dirt::Terrain::Create(301, 301, 1, 1, 1);
    terrain->GetParts().heightManager->grid.SetHeightAt(150, 150, 7);
    terrain->Rebuild();
    EXPECT_FALSE(terrain->GetParts().chunkManager->Find(0, 0)->mesh);
    EXPECT_EQ(terrain->GetCentreHeight(), 7);
}

/// A match must not depend on who has a graphics card.
TEST(Meshes, TheGroundIsTheSameWithAndWithoutADevice)
{
    const auto describe = [] {
        const auto terrain = TestLand::Make();
        const Dirt::HeightGrid& grid = terrain->GetParts().heightManager->grid;
        SimTerrainBounds bounds;
        terrain->GetBounds(bounds);
        // Reads the six bounds as one row of floats, which relies on minX being the first of six
        // that lie side by side.
        std::vector<float> answers(&bounds.minX, &bounds.minX + 6);
        answers.insert(answers.end(), grid.GetHeights().begin(), grid.GetHeights().end());
        answers.insert(answers.end(), grid.GetLevels().begin(), grid.GetLevels().end());
        for (float x = -70; x < 70; x += 0.7f)
        {
            const SimTerrainHit hit = terrain->TraceRayResult({x, 60, -70}, {-x * 0.01f, -0.5f, 1}, true, 0);
            answers.insert(answers.end(),
                           {terrain->GetSurfaceHeight(x, x / 3), hit.hit.x, hit.hit.y, hit.hit.z});
        }
        return answers;
    };
    // Must run before the device exists. The comparison below is exact: a difference in the last
    // bit counts.
    const std::vector<float> without = describe();
    const NullDevice device;
    EXPECT_EQ(describe(), without);
}
