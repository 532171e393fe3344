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
    for (float x = -50; x < 50; x += 3.7f)
    {
        EXPECT_EQ(loaded->GetHeight(x, x / 2), terrain->GetHeight(x, x / 2));
        EXPECT_EQ(loaded->GetWaterHeight(x, x / 2), terrain->GetWaterHeight(x, x / 2));
    }
    WaterSurfaceSettings::Destroy();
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
