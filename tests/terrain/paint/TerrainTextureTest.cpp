/*
 * Paints composite textures for areas of the terrain and checks when they are painted again, which
 * targets they use and how areas share a target. A second group saves a ground with Save, loads
 * the bytes into a Ground(false), which starts without content, and compares the two. Older,
 * foreign and damaged files go the same way and must either load into something that can be
 * painted or be refused with an exception. Decorate supplies a ground with something of each kind
 * that a file holds.
 */
#include "PaintedGround.h"
#include "kits/core/SystemConfig.h"
#include "tests/support/Mutator.h"

using TerrainTextureTest = PaintedGround;

TEST_F(TerrainTextureTest, PaintsOnceAndThenOnlyWhatChanged)
{
    const auto areas = ground->Look(3, 3);
    EXPECT_EQ(ground->Paint(areas), 9u);
    EXPECT_EQ(ground->Paint(areas), 0u);
    EXPECT_EQ(ground->texture.GetRenderCalls(), 0u);
    // Nine areas with one call for each of two targets make 18. They belong to the paint before
    // the latest one, which had nothing to do.
    EXPECT_EQ(ground->texture.GetLastRenderCalls(), 18u);

    // Changing a cell and changing it back marks its chunk once. Chunks 2 to 4 are in view, so
    // chunk 4, 3 is painted and chunk 7, 7 is not.
    ground->layers.GetTileCompositor().SetCellTiles(4, 3, {{"other"}});
    ground->layers.GetTileCompositor().SetCellTiles(4, 3, {{"default"}});
    ground->texture.MarkChunkDirty(7, 7); // out of sight
    EXPECT_EQ(ground->Paint(areas), 1u);
    // From -40 to -1 are chunks 2 and 3, from -1 to 1 chunks 3 and 4, all of them in view.
    ground->texture.MarkRectDirty({-40, -1, -1, 1}); // 2 x 2 chunks
    EXPECT_EQ(ground->Paint(areas), 4u);
    // Bounds far beyond the range of an int have to be cut to the terrain before they become chunk
    // numbers.
    ground->texture.MarkRectDirty({-1e30f, 1e30f, -1e30f, 1e30f});
    EXPECT_EQ(ground->Paint(areas), 9u);
}

TEST_F(TerrainTextureTest, SwitchesAndNewTargetsPaintAll)
{
    const auto areas = ground->Look(3, 3);
    TerrainTexture& texture = ground->texture;
    ground->Paint(areas);
    // Each assignment replaces the whole set, so switches that aren't named go back to their
    // defaults.
    texture.switches = {.forceFullRecomposite = true};
    EXPECT_EQ(ground->Paint(areas), 9u);
    texture.switches = {.enabled = false, .forceFullRecomposite = true};
    EXPECT_EQ(ground->Paint(areas), 0u);
    // This one waits for a change: nothing is painted until a single chunk is dirty, and then all
    // nine are.
    texture.switches = {.recompositeAllOnChange = true};
    EXPECT_EQ(ground->Paint(areas), 0u);
    texture.MarkChunkDirty(3, 3);
    EXPECT_EQ(ground->Paint(areas), 9u);

    texture.switches = {};
    // A new target has no content, so areas that were up to date must be painted again.
    texture.SetCompositorSize(0, 256, 128);
    EXPECT_EQ(ground->Paint(areas), 9u);
    EXPECT_EQ(texture.GetChunkTexture(*areas[4].node, 0)->GetHeight(), 128);
    texture.SetCompositorSize(1, 100000, 1); // refused: the first target goes on
    ground->Paint(areas);
    EXPECT_TRUE(texture.GetChunkTexture(*areas[4].node, 1));
    EXPECT_FALSE(texture.GetChunkTexture(*areas[0].node, 0));
}

TEST_F(TerrainTextureTest, TerrainDetailChoosesTheTargets)
{
    constexpr int cases[][3] = {
        {1, 2048, 2048}, {2, 2048, 1024}, {3, 1024, 0}}; // widths of colours and gloss
    SystemConfig::Initialize();
    for (const auto& [detail, colours, gloss] : cases)
    {
        // Comes before the ground is built and painted, as the target sizes follow from it. A
        // fresh ground for each case keeps the targets of the last one out.
        SystemConfig::SetSetting(KeyOf("TerrainDetail"), detail);
        Ground other;
        other.AddSplat("wide", 0, 0);
        const auto areas = other.Look(4, 4, 0);
        other.Paint(areas);
        const sp::Texture* second = other.texture.GetChunkTexture(*areas[0].node, 1);
        EXPECT_EQ(other.texture.GetChunkTexture(*areas[0].node, 0)->GetWidth(), colours);
        EXPECT_EQ(second ? second->GetWidth() : 0, gloss);
        // The splat is drawn once into each target, so without gloss one call is left.
        EXPECT_EQ(other.texture.GetCounts().splats.calls, gloss ? 2u : 1u);
    }
    SystemConfig::Shutdown();
}

TEST_F(TerrainTextureTest, JobsKeepHalfATexelFromTheirNeighbours)
{
    const Dirt::ChunkQuadtreeNode& area = *ground->chunks.quadtree.FindLeaf(2, 5)->parent;
    UVTransform uv;
    EXPECT_FALSE(ground->texture.GetChunkUV(area, uv));
    ground->texture.SetCompositorSize(0, 512, 512);
    // One area was asked for, but the result counts its 2 by 2 chunks.
    EXPECT_EQ(ground->Paint({{ground->chunks.quadtree.FindLeaf(2, 5)->parent, 50, 1}}), 4u);
    ASSERT_TRUE(ground->texture.GetChunkUV(area, uv));
    // The job takes 256 of the target's 512 texels. Half a texel stays free on either side, so
    // sampling covers 255 and never blends with a neighbour.
    EXPECT_FLOAT_EQ(uv.offsetU, 0.5f / 512);
    EXPECT_FLOAT_EQ(uv.scaleV, 255.0f / 512);
    // Parts of the whole terrain: chunks 2 to 4 along x, 4 to 6 along z. With 256 texels for 2
    // chunks, a texel is 1/128 of a chunk, so the 1/256 added along z is half a texel.
    EXPECT_EQ(ground->texture.FindJob(area)->covered,
              MathPrim::Rect2f(2 / 8.0f, (4 + 1 / 256.0f) / 8, 4 / 8.0f, (6 + 1 / 256.0f) / 8));
}

namespace
{
void Decorate(Ground& ground)
{
    RenderCompositeTiles& tiles = ground.layers.GetTileCompositor();
    tiles.SetCellTiles(2, 1, {{"sand", 0.5f, 2, 1.5f}, {"default"}});
    auto mask = std::make_unique<ColourImage>(2, 2);
    std::fill_n(mask->data, 4, 0x80402010);
    tiles.SetCellMask(2, 1, 0, std::move(mask));
    PackSizes sizes;
    sizes.fill({{128, 128}, {64, 64}});
    ground.layers.SetPackSizes(sizes);
    for (const char* name : {"mud/patch", "wide"}) // of the same order
    {
        // The last argument puts the new splat below the older one, so "wide" ends up under
        // "mud/patch". Without MarkPersistent neither would be saved.
        ground.splats.AddFlags(
            ground.splats.CreateSplatAt(name, {3, -4}, {5, 6}, 0.7f, 0x80FF8040, true, false, false, false),
            MarkPersistent);
        const StripHandle strip = ground.AddStraightStrip(name, -50, 20, 7);
        ground.strips.SetColours(strip, {{0, 0x00FFFFFF}, {0.3f, 0xFF102030}, {1, 0xFFFFFFFF}});
        ground.strips.SetFlipAlong(strip, true);
    }
    ground.splats.RenumberDrawOrder();
}
}

TEST_F(TerrainTextureTest, FilesLoseNothingButWhatIsNotMeantToLast)
{
    Decorate(*ground);
    ground->AddSplat("wide", 0, 0);
    // MarkExcluded outweighs MarkPersistent: of the four splats two are written, the pair from
    // Decorate.
    ground->splats.AddFlags(ground->AddSplat("wide", 0, 0), MarkPersistent | MarkExcluded);
    ground->strips.SetFlags(ground->AddStraightStrip("wide", 0, 9, 0), MarkExcluded);
    Ground loaded(false);
    loaded.Load(ground->Save());
    // Comparing bytes also covers values that have no check of their own below.
    EXPECT_EQ(loaded.Save(), ground->Save());

    EXPECT_EQ(loaded.layers.GetTileCompositor().GetCellTiles(2, 1).at(0).angle, 1.5f);
    EXPECT_EQ(loaded.layers.GetTileCompositor().GetCellMask(2, 1, 0)->data[3], 0x80402010u);
    std::vector<SplatHandle> splats;
    loaded.splats.Enumerate(splats);
    ASSERT_EQ(splats.size(), 2u);
    SplatInfo lower;
    loaded.splats.GetInfo(splats[0], lower);
    EXPECT_TRUE(lower.textureName == "wide" && lower.size.y == 6 && lower.flipX &&
                lower.colour == 0x80FF8040);
    std::vector<StripHandle> strips;
    loaded.strips.ListStrips(strips);
    ASSERT_EQ(strips.size(), 2u);
    EXPECT_STREQ(loaded.strips.GetTextureName(strips[0]), "wide") << "still the lower one";
    uint32_t id = 0;
    loaded.splats.GetId(loaded.AddSplat("wide", 0, 0), id);
    // Ids 3 and 4 belonged to splats that weren't saved. Going on with 5 shows that the file keeps
    // the counter, so ids aren't given out twice.
    EXPECT_EQ(id, 5u);
}

TEST_F(TerrainTextureTest, AChunkHasAMaskForEachFourTiles)
{
    RenderCompositeTiles& tiles = ground->layers.GetTileCompositor();
    const ColourImage* first = tiles.GetCellMask(2, 1, 0);
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(first->width, 34u);
    EXPECT_EQ(first->data[first->count - 1], 0xFFFF0000);
    EXPECT_EQ(tiles.GetCellMask(2, 1, 1), nullptr);

    tiles.SetCellTiles(2, 1, std::vector<Tile>(5, {"default"}));
    // The fifth tile needs a second mask. Going back to four removes it and leaves the first image
    // in place.
    EXPECT_NE(tiles.GetCellMask(2, 1, 1), nullptr);
    std::vector<std::string> names{"sand"};
    tiles.GetTileNames(names);
    // Names are added to those in the list, without repeating any: "sand" stays, and five equal
    // tiles add one name.
    EXPECT_EQ(names, (std::vector<std::string>{"sand", "default"}));
    // Two texels of each side don't count towards the total, so a mask of 34 contributes 32.
    EXPECT_EQ(tiles.GetMaskWidth(), tiles.GetColumnCount() * (tiles.GetMaskSide() - 2));
    tiles.SetCellTiles(2, 1, std::vector<Tile>(4, {"default"}));
    EXPECT_EQ(tiles.GetCellMask(2, 1, 1), nullptr);
    EXPECT_EQ(tiles.GetCellMask(2, 1, 0), first) << "with its weights";

    Ground bare(false);
    // There are no cells before something is loaded, so the tiles are dropped without an error.
    bare.layers.GetTileCompositor().SetCellTiles(2, 1, {{"default"}});
    EXPECT_TRUE(bare.layers.GetTileCompositor().GetCellTiles(2, 1).empty());
}

TEST_F(TerrainTextureTest, TilesThatAFileNamesByTheirPathsAreLookedForInTheirFolder)
{
    // A name with a drive in front loses drive, folders and extension. One without a drive is kept
    // as it is, with its folder and its dots.
    const std::pair<const char*, const char*> names[] = {
        {"Data:Art\\Scenarios\\Textures\\Tiles\\sand.tga", "sand"},
        {"other:some/where/mud.tga", "mud"},
        {"dry/grass.old", "dry/grass.old"}};
    for (const auto& [stored, wanted] : names)
    {
        ground->layers.GetTileCompositor().SetCellTiles(0, 0, {{stored}});
        Ground loaded(false);
        loaded.Load(ground->Save());
        EXPECT_EQ(loaded.layers.GetTileCompositor().GetCellTiles(0, 0).at(0).name, wanted);
    }
}

TEST_F(TerrainTextureTest, TheOldestFilesHaveSplatsWithoutIdsAndNoStrips)
{
    RamStream stream;
    Chunky out(stream);
    // The tiles are written in today's form; what follows builds the old splat folder by hand.
    // Chunks nest, so the last PopChunk closes the folder itself.
    ground->layers.GetTileCompositor().Save(out);
    out.WriteFolderChunk(dbChannel("RCSP"), 2000);
    out.WriteDataChunk(dbChannel("HEAD"), 2000);
    for (const uint32_t value : {1, 9, 9}) // a larger grid than ours
    {
        out.WriteU32(value);
    }
    out.PopChunk();
    out.WriteDataChunk(dbChannel("EXST"), 2000);
    // One byte for each cell of the 9 by 9 grid given in HEAD.
    out.WriteArray(std::vector<uint8_t>(81, 1).data(), 81);
    out.PopChunk();
    out.WriteDataChunk(dbChannel("SPLT"), 2000);
    out.WriteString("wide");
    out.WriteArray(std::vector<float>{1, 2, 3, 4, 0, 0, 0, 0}.data(), 8); // colour, order and flips too
    out.PopChunk();
    out.PopChunk();

    Ground loaded(false);
    loaded.Load(stream.GetData());
    uint32_t flags = 0;
    // The file has no ids, so the splat gets the first one, 1. It came from a file and therefore
    // counts as persistent.
    EXPECT_TRUE(loaded.splats.GetFlags(loaded.splats.FindById(1), flags));
    EXPECT_EQ(flags, MarkPersistent);
    EXPECT_EQ(loaded.layers.GetPackSizes()[5], PageSizeList(1, {2048, 2048}));
    const StripHandle strip = loaded.AddStraightStrip("wide", 0, 9, 0);
    // Without strips in the file their ids start at 0.
    EXPECT_EQ(loaded.strips.FindStrip(0), strip);
}

TEST_F(TerrainTextureTest, TilesOfAnotherGroundAreRefused)
{
    Ground smaller;
    smaller.layers.Resize(8, 4);
    EXPECT_THROW(smaller.Load(ground->Save()), Chunky::Exception);
}

TEST_F(TerrainTextureTest, MutatedFilesAreRefusedOrCanBePainted)
{
    Decorate(*ground);
    const std::vector<uint8_t> good = ground->Save();
    const std::string_view text(reinterpret_cast<const char*>(good.data()), good.size());
    const size_t tiles = text.find("RCTI"), splats = text.find("RCSP");
    int refused = 0, tried = 0;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(400); ++round)
    {
        // Two of three rounds damage the part from the splats onwards, the third one the start of
        // the file up to 200 bytes into the tiles. This keeps the bytes between from soaking up
        // most of the changes.
        std::vector<uint8_t> bytes =
            round % 3 ? mutator.Mutate(good, splats) : mutator.Mutate(good, 0, tiles + 200);
        ++tried;
        try
        {
            Ground loaded(false);
            loaded.Load(bytes);
            loaded.Paint(loaded.Look(3, 3));
        }
        catch (const fs::StreamException& error)
        {
            // Counts a refusal only if it gives a reason. Exceptions of another type aren't caught
            // and fail the test.
            refused += *error.what() != 0;
        }
    }
    // Both bounds matter: with too few refusals the damage hardly reaches the checks, and if
    // everything were refused, Paint would never run on damaged content.
    EXPECT_GT(refused, tried / 4);
    EXPECT_LT(refused, tried);
}
