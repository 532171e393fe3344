#include <gtest/gtest.h>

#include "TestLand.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/TerrainIO.h"
#include "terrain/WaterSurfaceSettings.h"

namespace
{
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
    WaterSurfaceSettings::Get()->SetSurfaceSpeed(0);

    const auto loaded = Load(bytes);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(WaterSurfaceSettings::Get()->GetLook().surfaceSpeed, 0.5f);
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
    WaterSurfaceSettings::Destroy();
}

TEST(Files, KeepWhatTheyHaveForOthers)
{
    std::vector<uint8_t> bytes = Save(*TestLand::Make(33, 33, 2, 2));
    RamStream stream(bytes), changed;
    Chunky in(stream), out(changed);
    in.ReadFolderChunk(dbChannel("TERR"), 2012);
    KeptChunks parts;
    while (parts.Keep(in))
    {}
    out.WriteFolderChunk(dbChannel("TERR"), 2012);
    parts.Write(out);
    out.WriteFolderChunkName(dbChannel("DECM"), 7, "marks");
    out.WriteDataChunk(dbChannel("DATA"), 3);
    out.WriteU32(77);
    out.PopChunk();
    out.PopChunk();
    out.PopChunk();

    std::vector<uint8_t> savedBytes = Save(*Load(changed.GetData()));
    RamStream again(savedBytes);
    Chunky saved(again);
    saved.ReadFolderChunk(dbChannel("TERR"), 2012);
    Chunky::ChunkHeader next;
    while (saved.PeekNextChunk(next) && next.GetID() != dbChannel("DECM"))
    {}
    EXPECT_STREQ(saved.ReadFolderChunk(dbChannel("DECM"), 7).GetName(), "marks");
    saved.ReadDataChunk(dbChannel("DATA"), 3);
    EXPECT_EQ(saved.ReadU32(), 77u);
}

TEST(Files, WithoutGroundLeaveTheReaderWhereItStood)
{
    RamStream stream;
    Chunky chunks(stream);
    chunks.WriteDataChunk(dbChannel("ATMO"), 1);
    chunks.PopChunk();
    stream.SetPosition(0);
    EXPECT_EQ(Dirt::TerrainIO::Load(chunks), nullptr);
    EXPECT_TRUE(chunks.ScanNextChunk(Chunky::DataChunk, dbChannel("ATMO")));
}

/// Whatever a damaged file makes of the ground: an exception, or ground that answers.
TEST(Files, DamagedOnesDoNoHarm)
{
    const std::vector<uint8_t> bytes = Save(*TestLand::Make(33, 33, 2, 2));
    int refused = 0, damaged = 0;
    const auto tryLoad = [&](const std::vector<uint8_t>& broken) {
        ++damaged;
        try
        {
            if (const auto terrain = Load(broken))
            {
                terrain->PrepareChunks();
                terrain->GetHeight(3, 4);
                terrain->TraceRayResult({0, 50, 0}, {0.3f, -1, 0.2f}, true, 0);
            }
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    };
    for (size_t length = 0; length < bytes.size(); length += 1 + length / 40)
    {
        tryLoad({bytes.begin(), bytes.begin() + ptrdiff_t(length)});
    }
    for (size_t i = 0; i < bytes.size() * 2; ++i)
    {
        std::vector<uint8_t> broken = bytes;
        broken[i / 2] ^= uint8_t(i % 2 ? 0x80 : 1 << (i / 2 % 7));
        tryLoad(broken);
    }
    EXPECT_GT(refused, damaged / 2);
}
