/*
 * Checks how grass types are registered and numbered, how clearing, damage and craters change the
 * cells, how an older chunk layout loads, and how much gets drawn. Several tests sow a land
 * through the fixture and then read cells back, save the land again or count triangles. A cell's
 * type number counts from 1, with 0 for no grass, whereas FindType counts from 0. What is drawn
 * depends on the detail level as well as on distance, so tests that need a certain level set it
 * first.
 */
#include "CoverLand.h"
#include "kits/calc/Vector.h"
#include "terrain/cover/GrassChunk.h"
#include "terrain/cover/GrassRenderer.h"

using Grass = CoverLand;

namespace
{
MathPrim::Camera LookAt(const Math::Vector3f& eye, const Math::Vector3f& target)
{
    MathPrim::Camera camera;
    camera.SetClipPlanes(0.5f, 1000);
    // Up is the y axis, so eye and target must differ in x or z; straight down, the sideways axis
    // would be undefined.
    camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, target, {0, 1, 0})));
    return camera;
}
}

TEST_F(Grass, TypesAreLimitedAndTheirValuesClamped)
{
    Dirt::GrassSet set;
    WriteType("wild",
              "{ blade_name = 'a', mesh = 5, num_tufts = 9, blade_heights = { 51, 1, 1, 1, 1, 1, 1, 1 } },"
              "{ blade_name = 'A' }");
    std::string many;
    for (int i = 0; i < 32; ++i)
    {
        many += Fault::Format("{ blade_name = 'n%d' },", i);
    }
    WriteType("many", many);
    EXPECT_TRUE(set.AddType("wild"));
    EXPECT_TRUE(set.AddType("WILD"));
    // 32 different blades are too many for one type. The refused type must leave none behind, so
    // the one blade shared by 'a' and 'A' is still the only one.
    EXPECT_FALSE(set.AddType("many"));
    EXPECT_FALSE(set.AddType("missing"));
    EXPECT_FALSE(set.AddType("../Types/a"));
    EXPECT_EQ(set.GetBlades().size(), 1u);

    SetDetail(1);
    set.Reload();
    const Dirt::GrassType::Entry& entry = set.GetTypes().at(0).entries.at(0);
    // Each value was written too large: mesh 5 becomes 1, 9 tufts become 6, and the eighth height
    // is dropped. Heights are stored as fractions, 51 / 255 = 0.2.
    EXPECT_EQ(std::tuple(entry.mesh, entry.tuftCount, entry.heights.size()), std::tuple(1, 6, 7u));
    EXPECT_FLOAT_EQ(entry.heights[0], 0.2f);
    EXPECT_EQ(set.GetPage()->GetWidth(), 512);
    EXPECT_EQ(set.GetBlades()[0].places[2].width * 512, 32);

    for (int i = 1; i <= 84; ++i)
    {
        WriteType(Fault::Format("t%d", i), "");
        // "wild" already takes one place, so t1 to t83 fill the 84 and t84 is refused.
        EXPECT_EQ(set.AddType(Fault::Format("t%d", i)), i < 84);
    }
    EXPECT_TRUE(WasTraced("maximum number of grass types has been reached (84)"));
}

TEST_F(Grass, RemovingAndReplacingTypesRenumbersTheCells)
{
    const auto terrain = TestLand::Make(33, 33, 2, 2);
    Dirt::GrassManager& grass = Sow(*terrain);
    const auto types = [&] {
        return std::vector<int>{grass.FindCell(0, 20)->type, grass.FindCell(1, 20)->type,
                                grass.FindCell(2, 20)->type};
    };
    grass.RemoveType("b");
    // Cells of the removed type become bare, and types behind it move down by one.
    EXPECT_EQ(types(), (std::vector{1, 0, 2}));
    EXPECT_EQ(grass.GetSet().GetBlades().size(), 2u);
    grass.FindCell(0, 20)->SetVariant(2);
    EXPECT_FALSE(grass.ReplaceType("a", "missing"));
    EXPECT_TRUE(grass.ReplaceType("a", "b"));
    // The replacement goes to the end instead of into the old place: once "a" is gone, the
    // remaining type slides from 2 to 1 and "b" becomes 2. The cell's variant has to survive this.
    EXPECT_EQ(types(), (std::vector{2, 0, 1}));
    EXPECT_EQ(grass.FindCell(0, 20)->GetVariant(), 2);
}

TEST_F(Grass, AMissingTypeKeepsItsNumberAndItsCells)
{
    const auto terrain = TestLand::Make(33, 33, 2, 2);
    Sow(*terrain);
    const std::vector<uint8_t> file = SaveLand(*terrain);
    WriteFile("Grass/Types/a.gdf", "this is no Lua");
    const auto loaded = LoadLand(file);
    EXPECT_TRUE(WasTraced("TERRAIN LOAD -- Could not add grass type 'a'."));
    EXPECT_EQ(loaded->GetParts().grassManager->GetSet().FindType("b"), 1);
    // Equal bytes show that the type that failed to load is still written under its name and that
    // no cell was renumbered.
    EXPECT_EQ(SaveLand(*loaded), file);
}

TEST_F(Grass, IsClearedCrushedAndBurntAcrossChunksAndFollowsCraters)
{
    const auto terrain = TestLand::Make();
    Dirt::GrassManager& grass = Sow(*terrain);
    const auto at = [&](int x, int z) { return *grass.FindCell(x + 64, z + 64); };
    grass.ClearGrass({32, 0}, 3);
    // This centre lies off the land, 6 from the cell at -64, so a radius of 3 must not reach it.
    grass.ClearGrass({-70, 10}, 3);
    grass.ClearGrass({50, 50}, 0.9f);
    // (35, 1) is 3.16 away and still cleared, while (35, 3) at 4.24 keeps its grass.
    EXPECT_EQ(at(29, 0).type + at(35, 1).type + at(32, -3).type, 0);
    EXPECT_TRUE(at(28, 0).type && at(35, 3).type && at(-64, 10).type && at(50, 50).type);

    grass.DamageGrass({40, 32}, 1.2f, TerrainGrassInterface::Burnt);
    grass.DamageGrass({40, 32}, 2.2f, TerrainGrassInterface::Crushed);
    // Burnt is variant 2 and crushed is 1. The cell at distance 1 was burnt first and the wider
    // crushing must not lower it; the one at distance 2 is just crushed, and distance 3 is out of
    // reach.
    EXPECT_EQ(std::tuple(at(40, 31).GetVariant(), at(40, 30).GetVariant(), at(40, 29).GetVariant()),
              std::tuple(2, 1, 0));

    Dig(*terrain, 40, 32);
    for (int x = 34; x < 46; ++x)
    {
        EXPECT_EQ(at(x, 32).height, terrain->GetHeight(float(x), 32)) << x;
    }
    EXPECT_GT(at(43, 32).slopeX - at(37, 32).slopeX, 0.3f);
}

TEST_F(Grass, OldFilesHaveTypesAndMasksInPlaceOfCells)
{
    RamStream stream;
    Chunky file(stream);
    file.WriteFolderChunk(dbChannel("GRAS"), 2000);
    for (const bool isMask : {false, true})
    {
        file.WriteDataChunk(isMask ? dbChannel("MASK") : dbChannel("TYPE"), 2000);
        file.WriteU32(16);
        file.WriteU32(16);
        for (int i = 0; i < 256; ++i)
        {
            // The type byte holds the variant too: 86 = 1 * 84 + 2 is type 2 in variant 1. Density
            // comes from the middle colour byte of the mask, 0x20, and a mask of 0 leaves the cell
            // bare.
            isMask ? file.WriteU32(i == 0 ? 0 : 0x00102030) : file.WriteU8(84 + 2);
        }
        file.PopChunk();
    }
    file.PopChunk();
    stream.SetPosition(0);

    const auto terrain = TestLand::Make(33, 33, 2, 2);
    Dirt::TerrainParts& parts = terrain->GetParts();
    parts.chunkManager->Find(1, 0)->grass = Dirt::GrassChunk::Load(file);
    WriteFile("Grass/newterrain.lua", "grass_types = { 'a', 'b' }");
    Dirt::GrassManager grass(parts);
    grass.CreateForNewTerrain();
    EXPECT_EQ(grass.FindCell(16, 0)->type, 0);
    const Dirt::GrassCell cell = *grass.FindCell(17, 0);
    EXPECT_EQ(std::tuple(cell.type, cell.GetVariant(), cell.density), std::tuple(2, 1, 0x20));
    EXPECT_EQ(cell.height, terrain->GetHeight(1.5f, -15.5f));
}

TEST_F(Grass, FarCellsHaveFewerQuads)
{
    const auto terrain = Dirt::Terrain::Create(257, 257, 1, 1, 1);
    Dirt::GrassManager grass(terrain->GetParts());
    WriteType("leaning", "{ blade_name = 'a', mesh = 0, num_tufts = 1, blade_heights = { 255 } }");
    grass.AddType("leaning");
    // The assignment after this puts the cell's other members back to their defaults, so nothing
    // but the type is left of the planting.
    grass.Plant(128, 128, 1, 255);
    *grass.FindCell(128, 128) = {.type = 1};
    Dirt::GrassSpanList spans;
    spans.spans = {{128, 0, 255}};

    struct Case
    {
        uint32_t detail;
        int distance, quads;
    };
    // Pairs on both sides of a limit: at detail 0 the second quad goes after 44 and the last after
    // 110, at detail 2 already after 55, and detail 3 draws none. The eye is 1000 up, so these
    // numbers hold just if distance is measured along the ground.
    for (const Case& c : {Case{0, 14, 3}, Case{1, 15, 2}, Case{0, 44, 2}, Case{0, 45, 1}, Case{0, 110, 1},
                          Case{0, 111, 0}, Case{2, 55, 1}, Case{2, 56, 0}, Case{3, 1, 0}})
    {
        SetDetail(c.detail);
        Dirt::GrassRenderer renderer;
        const auto camera = LookAt({0, 1000, -float(c.distance)}, {0, 0, 0}); // no quad is seen edge on
        Dirt::GrassRenderer::Patch patch;
        const int vertices =
            renderer.Fill(camera, grass, *terrain->GetParts().chunkManager->Find(0, 0), spans, patch);
        EXPECT_EQ(vertices / 4, c.quads) << c.distance;
    }
}

TEST_F(Grass, IsDrawnAsItIsNowAlsoUnderAStillCamera)
{
    const auto terrain = TestLand::Make(33, 33, 2, 2);
    Dirt::GrassManager& grass = Sow(*terrain);
    Dirt::ChunkRenderRecord* chunk = terrain->GetParts().chunkManager->Find(0, 1);
    Dirt::GrassRenderer renderer;
    const auto countTriangles = [&](const MathPrim::Camera& camera) {
        sp::FrameStats before, after;
        sp::Device::Instance()->GetFrameStats(before);
        renderer.Draw(terrain->GetParts(), grass, camera, {&chunk, 1});
        sp::Device::Instance()->GetFrameStats(after);
        return after.triangles - before.triangles;
    };
    const MathPrim::Camera above = LookAt({-8, 12, -4}, {-8, 0, 8});
    const auto all = countTriangles(above);
    EXPECT_GT(all, 0u);
    EXPECT_EQ(countTriangles(above), all);
    // Same camera and same renderer as before: a result kept from the last frame would still count
    // the cleared cells.
    grass.ClearGrass({-8, 8}, 3);
    const auto rest = countTriangles(above);
    EXPECT_LT(rest, all);
    EXPECT_GT(rest, 0u);
    EXPECT_LT(countTriangles(LookAt({-8, 50, -42}, {-8, 0, 8})), rest) << "from afar";
}

TEST_F(Grass, SpansCoverTheGroundInSight)
{
    const auto terrain = Dirt::Terrain::Create(257, 257, 1, 8, 8);
    const Dirt::GrassManager grass(terrain->GetParts());
    Dirt::GrassSpanList list;
    const MathPrim::Camera camera = LookAt({20, 30, -15}, {12, 0, -5});
    Dirt::GrassRenderer::ComputeVisibleSpans(terrain->GetParts(), grass, camera, list);
    int seen = 0, missed = 0, listed = 0;
    for (int i = 0; i < 256 * 256; ++i)
    {
        const int x = i % 256, z = i / 256;
        const bool isListed = std::ranges::any_of(
            list.spans, [&](auto& s) { return s.row == z && s.first <= x && x <= s.last; });
        const bool isSeen = camera.frustum.ContainsPoint({float(x - 128), 0, float(z - 128)});
        seen += isSeen;
        listed += isListed;
        missed += isSeen && !isListed;
    }
    // Cells are tested by one point each, so a few at the rim of the view may disagree.
    EXPECT_LT(missed, seen / 50);
    EXPECT_LT(listed, seen * 5 / 4);

    // The list still holds the first view's spans, which the call has to replace. With a level
    // gaze, rows from 10 behind the eye to 72 ahead are expected.
    Dirt::GrassRenderer::ComputeVisibleSpans(terrain->GetParts(), grass, LookAt({0, 5, 0}, {0, 5, 9}), list);
    EXPECT_EQ(std::pair(list.spans.front().row, list.spans.back().row), std::pair(128 - 10, 128 + 72));
}
