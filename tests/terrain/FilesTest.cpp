/*
 * Checks that a ground survives its file: written, read and written again, it has to give the same
 * bytes. Other tests put foreign chunks between its parts, cut or damage the bytes, or write older
 * layouts by hand, since saving yields just the current one. Loading answers in one of three ways:
 * a ground, null where there is none, or a stream exception. Chunks nest, so each one opened for
 * writing needs its own PopChunk.
 */
#include <gtest/gtest.h>

#include "TestLand.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/TerrainIO.h"
#include "terrain/WaterSurfaceSettings.h"
#include "terrain/ground/HeightGridChunk.h"
#include "tests/support/Mutator.h"

namespace
{
// Loading has to find the ground behind a foreign chunk. Comparisons use this function on both
// sides, so that chunk is in both.
std::vector<uint8_t> Save(const Dirt::Terrain& terrain)
{
    RamStream stream;
    Chunky out(stream);
    out.WriteDataChunk(dbChannel("ATMO"), 1); // something of others in front
    out.WriteU32(7);
    out.PopChunk();
    Dirt::TerrainIO::Save(out, terrain);
    return stream.GetData();
}

std::unique_ptr<Dirt::Terrain> Load(std::vector<uint8_t> bytes)
{
    RamStream stream(bytes);
    Chunky in(stream);
    return Dirt::TerrainIO::Load(in);
}
}

TEST(Files, ComeBackAsTheyWere)
{
    WaterSurfaceSettings::Create();
    WaterSurfaceSettings::Get()->SetSurfaceSpeed(0.5f);
    const auto terrain = TestLand::Make(97, 65, 3, 2);
    Dirt::TerrainMaterial& materials = *terrain->GetParts().terrainMaterial;
    materials.SetGridSize(96, 64);
    materials.SetMaterialAtCell(50, 10, materials.AddMaterial("sand"));
    terrain->GetParts().weatherManager->SetUniformWetness(true);
    terrain->GetParts().mapSizeX = 80;
    const std::vector<uint8_t> bytes = Save(*terrain);
    // The settings are global, so the speed is changed after saving: 0.5 can then come from
    // nowhere but the file.
    WaterSurfaceSettings::Get()->SetSurfaceSpeed(0);

    const auto loaded = Load(bytes);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(WaterSurfaceSettings::Get()->GetLook().surfaceSpeed, 0.5f);
    // Equal bytes also cover what the checks below don't ask for one by one.
    EXPECT_EQ(Save(*loaded), bytes);
    loaded->PrepareChunks(); // with the levels of the file
    EXPECT_EQ(Save(*loaded), bytes);
    EXPECT_EQ(loaded->GetMapSizeX(), 80u);
    EXPECT_STREQ(loaded->GetParts().terrainMaterial->GetMaterialName(
                     loaded->GetParts().terrainMaterial->GetMaterialAtCell(50, 10)),
                 "sand");
    EXPECT_TRUE(loaded->GetParts().weatherManager->IsUniform());
    for (float x = -50; x < 50; x += 3.7f)
    {
        EXPECT_EQ(loaded->GetHeight(x, x / 2), terrain->GetHeight(x, x / 2));
        EXPECT_EQ(loaded->GetWaterHeight(x, x / 2), terrain->GetWaterHeight(x, x / 2));
    }
    // Taken down again, as other tests in the same process would otherwise find these settings.
    WaterSurfaceSettings::Destroy();
}

TEST(Files, KeepWhatTheyHaveForOthersInItsPlace)
{
    std::vector<uint8_t> bytes = Save(*TestLand::Make(33, 33, 2, 2));
    RamStream stream(bytes), changed;
    Chunky in(stream), out(changed);
    // Enters the folder of the ground, so that the loop below meets its parts one by one.
    in.ReadFolderChunk(dbChannel("TERR"), 2012);
    out.WriteDataChunk(dbChannel("ATMO"), 1);
    out.WriteU32(7);
    out.PopChunk();
    // Version and name have to be those that saving writes, because the whole file is compared at
    // the end.
    out.WriteFolderChunkName(dbChannel("TERR"), 2012, "Terrain");
    // Each round takes one part, writes it unchanged and puts an unknown folder behind it. The
    // part is emptied before the next round. Saving then has to return each unknown folder to its
    // place, not gather them at the end.
    for (KeptChunks part; part.Keep(in); part = {})
    {
        part.Write(out);
        out.WriteFolderChunkName(dbChannel("XTRA"), 7, "marks");
        out.WriteDataChunk(dbChannel("DATA"), 3);
        out.WriteU32(77);
        out.PopChunk();
        out.PopChunk();
    }
    out.PopChunk();
    EXPECT_EQ(Save(*Load(changed.GetData())), changed.GetData());
}

TEST(Files, WithoutGroundLeaveTheReaderWhereItStood)
{
    RamStream stream;
    Chunky chunks(stream);
    chunks.WriteDataChunk(dbChannel("ATMO"), 1);
    chunks.PopChunk();
    // Back to the start, for reading what has just been written.
    stream.SetPosition(0);
    EXPECT_EQ(Dirt::TerrainIO::Load(chunks), nullptr);
    // The search for the ground must not use up the chunks it passes, or their own reader would
    // miss them.
    EXPECT_TRUE(chunks.ScanNextChunk(Chunky::DataChunk, dbChannel("ATMO")));
}

/// Whatever a damaged file makes of the ground: an exception, or ground that answers.
TEST(Files, CutAndMutatedOnesDoNoHarm)
{
    const std::vector<uint8_t> bytes = Save(*TestLand::Make(33, 33, 2, 2));
    int refused = 0, damaged = 0;
    // Counts each attempt, and as refused those that end in a stream exception. Null counts as not
    // refused. Other exceptions escape and fail the test.
    const auto tryLoad = [&](const std::vector<uint8_t>& broken) {
        ++damaged;
        try
        {
            if (const auto terrain = Load(broken))
            {
                terrain->PrepareChunks();
                // The results don't matter, just that the questions can be asked of a ground made
                // from damaged bytes.
                terrain->GetHeight(3, 4);
                terrain->TraceRayResult({0, 50, 0}, {0.3f, -1, 0.2f}, true, 0);
            }
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    };
    // Cuts short files at each length, from empty on, and longer ones in steps that grow: 1 up to
    // length 39, then 11 at length 400. That keeps the number of loads small for a large file.
    for (size_t length = 0; length < bytes.size(); length += 1 + length / 40)
    {
        tryLoad({bytes.begin(), bytes.begin() + ptrdiff_t(length)});
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        tryLoad(mutator.Mutate(bytes));
    }
    // Keeps the test from passing when damage goes mostly unnoticed.
    EXPECT_GT(refused, damaged / 2);
}

namespace
{
// Writes a square ground, with `verts` for both sides. Versions after 2000 carry two more numbers,
// the first of which comes back as the map size along x.
void WriteOldInfo(Chunky& out, uint32_t version, uint32_t verts, float spacing)
{
    out.WriteDataChunk(dbChannel("INFO"), version);
    out.WriteU32(verts);
    out.WriteU32(verts);
    out.WriteF32(spacing);
    out.WriteU32(0);
    if (version > 2000)
    {
        out.WriteF32(50);
        out.WriteF32(40);
    }
    out.PopChunk();
}

/// A ground of 2 x 2 chunks, each with what `writeParts` puts into it.
template<class Work>
void WriteOldChunks(Chunky& out, uint32_t version, uint32_t partsVersion, const Work& writeParts)
{
    out.WriteFolderChunk(dbChannel("TCHM"), 2000);
    out.WriteDataChunk(dbChannel("DATA"), 2000);
    out.WriteU32(2);
    out.WriteU32(2);
    out.PopChunk();
    out.WriteFolderChunk(dbChannel("CHNK"), 2000);
    // Chunks go row by row: i = 2 is column 0 of row 1. Each is preceded by a flag that says it
    // exists.
    for (uint32_t i = 0; i < 4; ++i)
    {
        out.WriteDataChunk(dbChannel("EXST"), 2000);
        out.WriteBool(true);
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("TCHK"), version);
        out.WriteDataChunk(dbChannel("DATA"), 2000);
        out.WriteU32(i % 2);
        out.WriteU32(i / 2);
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("COMP"), partsVersion);
        writeParts(i % 2, i / 2);
        // An empty chunk between the heights and the grass, which the reader has to get past.
        out.WriteDataChunk(dbChannel("LITE"), 1);
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("GRAS"), 2000);
        // The types take one byte a cell and the masks four, so 1024 and 4096 bytes. The grid is
        // 32 by 32 whatever the number of height cells in the chunk.
        for (const auto& [id, cellBytes] : {std::pair(dbChannel("TYPE"), 1u), {dbChannel("MASK"), 4u}})
        {
            const std::vector<uint8_t> cells(32 * 32 * cellBytes, 1);
            out.WriteDataChunk(id, 2000);
            out.WriteU32(32);
            out.WriteU32(32);
            out.WriteArray(cells.data(), cells.size());
            out.PopChunk();
        }
        // Closes the grass, the parts and the chunk, in that order.
        out.PopChunk();
        out.PopChunk();
        out.PopChunk();
    }
    out.PopChunk();
    out.PopChunk();
}
}

TEST(Files, OldOnesHaveTheirHeightsInTheChunks)
{
    RamStream stream;
    Chunky out(stream);
    out.WriteFolderChunk(dbChannel("TERR"), 2005);
    WriteOldInfo(out, 2003, 33, 2); // 16 cells a chunk
    WriteOldChunks(out, 2001, 2006, [&](uint32_t column, uint32_t row) {
        // Each chunk is level, at 1 + column + 2 * row, so the four have heights 1 to 4 and a
        // mix-up of columns and rows would show. A chunk has 17 vertices for its 16 cells, as the
        // edge is shared with its neighbour.
        Dirt::HeightGridChunk::Save(out, Dirt::HeightGrid(17, 17, 2, float(1 + column + 2 * row)));
        out.WriteFolderChunk(dbChannel("WCNK"), 1000);
        out.WriteDataChunk(dbChannel("DATA"), 1000);
        // Says whether water follows, which it does in the eastern column alone.
        out.WriteBool(column == 1);
        out.PopChunk();
        if (column == 1)
        {
            Dirt::HeightGridChunk::Save(out, Dirt::HeightGrid(17, 17, 2, 9));
        }
        out.PopChunk();
    });
    out.PopChunk();

    const auto terrain = Load(stream.GetData());
    ASSERT_TRUE(terrain);
    // The 50 from the info, not the 64 that 32 cells of 2 would give.
    EXPECT_EQ(terrain->GetMapSizeX(), 50u);
    // The ground runs from -32 to 32. The points lie well inside their chunks, because neighbours
    // disagree about the height at their common edge.
    EXPECT_EQ(terrain->GetHeight(-20, -20), 1);
    EXPECT_EQ(terrain->GetHeight(20, 20), 4);
    EXPECT_EQ(terrain->GetWaterHeight(-20, -20), 0);
    EXPECT_EQ(terrain->GetWaterHeight(20, -20), 9);
    EXPECT_TRUE(terrain->GetParts().chunkManager->Find(1, 1)->grass);
}

TEST(Files, TheOldestHaveTheirHeightsInTrees)
{
    // One version on each side of 2003, where the heights move from a plain chunk into a folder
    // with a data chunk inside, which starts with one more number.
    for (const uint32_t partsVersion : {2002u, 2005u})
    {
        RamStream stream;
        Chunky out(stream);
        out.WriteFolderChunk(dbChannel("TERR"), 2000);
        WriteOldInfo(out, 2000, 33, 2);
        WriteOldChunks(out, 2000, partsVersion, [&](uint32_t column, uint32_t row) {
            const bool inFolder = partsVersion >= 2003;
            if (inFolder)
            {
                out.WriteFolderChunk(dbChannel("AABB"), 2000);
            }
            out.WriteDataChunk(inFolder ? dbChannel("DATA") : dbChannel("AABB"), 2000);
            if (inFolder)
            {
                out.WriteU32(1);
            }
            // The middle of the chunk in cells, 8 or 24. With cells of 2 and the ground starting
            // at -32, these are -16 and 16, where the hills are expected below.
            out.WriteU16(uint16_t(8 + 16 * column));
            out.WriteU16(uint16_t(8 + 16 * row));
            out.WriteU8(1); // a quarter of the ground
            out.WriteF32(0);
            out.WriteF32(0);
            // Three by three heights over the chunk, so number 4 is the centre: 5 in the western
            // column and 6 in the eastern one, with 1 around them.
            for (int i = 0; i < 9; ++i)
            {
                out.WriteF32(i == 4 ? 5 + float(column) : 1); // a hill in the middle
            }
            out.WriteU8(0);
            for (int i = 0; i < 4; ++i)
            {
                out.WriteU32(0);
            }
            out.PopChunk();
            if (inFolder)
            {
                out.PopChunk();
            }
        });
        out.PopChunk();

        const auto terrain = Load(stream.GetData());
        ASSERT_TRUE(terrain);
        EXPECT_EQ(terrain->GetHeight(-16, -16), 5) << partsVersion;
        EXPECT_EQ(terrain->GetHeight(16, 16), 6) << partsVersion;
        // On the western edge, where two chunks meet at their corners, the height is 1 and shows
        // nothing of the hills.
        EXPECT_EQ(terrain->GetHeight(-32, 0), 1) << partsVersion;
        EXPECT_TRUE(terrain->GetParts().chunkManager->Find(0, 1)->grass);
    }
}
