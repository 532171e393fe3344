/*
 * Surrounds a test ground with what it needs: a device, settings, commands, and data written to a
 * temporary folder. A test built on the fixture makes a terrain, may sow grass on it, and lowers
 * it with the brush through a single call. Saving and loading go through streams in memory, so two
 * grounds can be compared by their bytes. What is traced meanwhile gathers in a string that the
 * test can search.
 */
#pragma once

#include <gtest/gtest.h>

#include "TestLand.h"
#include "dca/CommandDatabase.h"
#include "kits/core/Inv.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/TerrainIO.h"
#include "terrain/cover/GrassManager.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

/// Lowers all of its rectangle by the same depth in each pass.
struct FlatBrush : SimDeformationBrush
{
    explicit FlatBrush(float depth, bool isClamped = true, bool marks = false, uint32_t passes = 1)
        : depth(depth), isClamped(isClamped), marks(marks), passes(passes)
    {}
    uint32_t GetWidth() const override { return 64; }
    uint32_t GetHeight() const override { return 64; }
    uint32_t GetPassCount() const override { return passes; }
    bool IsClamped() const override { return isClamped; }
    bool Marks(uint32_t, uint32_t) const override { return marks; }
    // Starts from the current height, so passes add up: a depth of 0.5 in two passes lowers by 1,
    // unless a clamp or a lock stops it.
    float NewHeight(uint32_t, uint32_t, uint32_t, float current, float, float, float) const override
    {
        return current - depth;
    }

    float depth;
    bool isClamped, marks;
    uint32_t passes;
};

// `side` is the full length of the square, so 5 reaches 2.5 to each side of the centre. No undo
// record is asked for, since the result is dropped.
inline void Dig(Dirt::Terrain& terrain, float x, float z, float depth = 0.7f, float side = 5)
{
    terrain.GetDeformationInterface()->Deform({x, z}, {side, side}, 0, FlatBrush(depth), false);
}

inline std::vector<uint8_t> SaveLand(const Dirt::Terrain& terrain)
{
    RamStream stream;
    Chunky out(stream);
    Dirt::TerrainIO::Save(out, terrain);
    return stream.GetData();
}

// Gives null when the stream holds no ground. Preparing the chunks is a step of its own after
// loading, done here so that tests get a ground ready for use.
inline std::unique_ptr<Dirt::Terrain> LoadLand(std::vector<uint8_t> bytes)
{
    RamStream stream(bytes);
    Chunky in(stream);
    std::unique_ptr<Dirt::Terrain> terrain = Dirt::TerrainIO::Load(in);
    if (terrain)
    {
        terrain->PrepareChunks();
    }
    return terrain;
}

/// A device that draws nothing, the best settings, and a data folder with three types of grass and a decal.
class CoverLand : public testing::Test
{
protected:
    CoverLand()
    {
        sp::Device::InspectDevices({});
        // The devices have to be inspected first, as back() needs a list that is not empty.
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "data:Shaders", {}));
        SystemConfig::Initialize();
        SetDetail(0);
        EXPECT_TRUE(dca::CommandBPDatabase::Setup("data:"));
        dbTraceHandlerAdd(Note, &traces);
        for (const std::string name : {"a", "b", "c"})
        {
            WriteType(name,
                      "{ blade_name = '" + name + "', mesh = 1, num_tufts = 1, blade_heights = { 255 } }");
            WriteTexture("Grass/Blades/Textures/" + name + "_01.dds", IT_DXT3);
            WriteTexture("Grass/Blades/Textures/" + name + "_crushed_01.dds", IT_DXT3);
            WriteTexture("Grass/Blades/Textures/" + name + "_burnt_01.dds", IT_DXT3);
        }
        WriteTexture("textures/splats/mark.tga", IT_Colour32);
    }
    // Device and Inv are shut down here even if a test has already done so, and have to bear the
    // second call. The handler goes first, because `traces` dies with the members soon after.
    ~CoverLand() override
    {
        dbTraceHandlerRmv(Note, &traces);
        dca::CommandBPDatabase::Shutdown();
        SystemConfig::Shutdown();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    static void SetDetail(uint32_t detail) { SystemConfig::SetSetting(KeyOf("TerrainDetail"), detail); }

    static void WriteFile(const std::string& name, const std::string& text)
    {
        const auto file = FilePath::OpenStream("data:art/scenarios/" + name, StreamWrite);
        file->Write(text.data(), text.size());
        EXPECT_TRUE(file->Close());
    }

    static void WriteType(const std::string& name, const std::string& blades)
    {
        WriteFile("Grass/Types/" + name + ".gdf", "scale = 1 blades = { " + blades + " }");
    }

    /// White, 64 by 32.
    static void WriteTexture(const std::string& name, uint32_t type)
    {
        ColourImage image(64, 32);
        std::fill_n(image.data, image.count, 0xFFFFFFFF);
        EXPECT_TRUE(Image::Save(("data:art/scenarios/" + name).c_str(), *Image::Convert(image, type)));
    }

    /// The three types in turn along x, all over the ground.
    static Dirt::GrassManager& Sow(Dirt::Terrain& terrain)
    {
        Dirt::TerrainParts& parts = terrain.GetParts();
        parts.grassManager = std::make_unique<Dirt::GrassManager>(parts);
        for (const char* name : {"a", "b", "c"})
        {
            EXPECT_TRUE(parts.grassManager->AddType(name));
        }
        // Cells are one fewer than vertices: 17 vertices make 16 a side. Cell 20 then lies at x =
        // 4 in row 1 and gets type 4 % 3 + 1 = 2, which is "b". One side serves for both
        // directions, so the ground has to be square.
        const int side = int(parts.layout.vertsX) - 1;
        for (int i = 0; i < side * side; ++i)
        {
            parts.grassManager->Plant(i % side, i / side, uint8_t(i % side % 3 + 1), 255);
        }
        return *parts.grassManager;
    }

    bool WasTraced(std::string_view text) const { return traces.find(text) != traces.npos; }

    const TempAlias data{"data", "game", WrittenDataFolder(), 0, StreamRead};
    // Has to stand before `own`, which takes its path. Members are destroyed in reverse, so the
    // alias is gone before the folder is.
    const TempFolder folder;
    const TempAlias own{"data", "own", folder.path.c_str(), 50, StreamReadWrite};
    std::string traces;

private:
    // Static, so it reaches the string through the pointer given at registration.
    static void Note(std::span<const std::string> lines, uint32_t, void* traces)
    {
        for (const std::string& line : lines)
        {
            *static_cast<std::string*>(traces) += line + "\n";
        }
    }
};
