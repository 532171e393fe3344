/*
 * Textures go from an image through TextureBuilder or a saved file into the loader, and the
 * outcome is checked by format, size, level count and pixel difference. Sources are written into
 * the data folder by the test itself, so each test loads only what it has put there. Around that
 * path the tests cover the configured dropping of levels, damaged files, texture sets read from
 * chunks, reloading in place, and loading after the device is gone.
 */
#include "tests/renderanim/ImageFixture.h"

#include "kits/core/SystemConfig.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/Screenshot.h"
#include "renderanim/texture/TextureConfig.h"
#include "renderanim/texture/TextureSet.h"
#include "tests/support/Mutator.h"

namespace
{
// Takes ownership of the raw pointer that the loader returns, so a null result simply becomes an
// empty pointer that the tests can check as false.
std::unique_ptr<sp::Texture> Load(const char* name, uint32_t flags = ra::LoadForModels)
{
    return std::unique_ptr<sp::Texture>(ra::LoadTexture(name, flags));
}
}

TEST_F(ImageTest, TextureFileKeepsFormatAndLevels)
{
    for (const uint32_t format : {2u, 13u, 14u, 15u})
    {
        const auto image = MakeImage(64, 32);
        // The name has a backslash while the file is saved and loaded with a forward slash.
        image->SetName("art\\tank");
        const std::unique_ptr<sp::Texture> made(TextureBuilder::CreateFromImage(*image, format));
        // Halving 64 by 32 down to 1 by 1 gives widths 64, 32, 16, 8, 4, 2 and 1, hence seven
        // levels; the height reaches 1 one level earlier and stays there.
        ASSERT_EQ(made->GetLevelCount(), 7);
        ra::SaveTextureToFile(made.get(), "data:art/tank.txq");
        const std::unique_ptr<sp::Texture> loaded = Load("art/tank");
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->GetDescription().format, int(format));
        for (uint32_t level = 0; level < 7; ++level)
        {
            // The comparison is with the texture that was saved and not with the source image, so
            // what the conversion to the format loses does not count, and the difference has to be
            // exactly 0.
            EXPECT_EQ(Difference(*TextureBuilder::ReadMipLevel(made.get(), level),
                                 *TextureBuilder::ReadMipLevel(loaded.get(), level)),
                      0);
        }
    }
    // A file that does not exist gives null and no exception, unlike a damaged one.
    EXPECT_FALSE(Load("art/plane"));
}

TEST_F(ImageTest, TexturesGetMipmapsOnlyWhenAskedFor)
{
    Image::Save("data:wide.tga", *MakeImage(100, 30));
    // With the default flags a width of 100 goes up to the next power of two.
    EXPECT_EQ(Load("wide")->GetWidth(), 128);
    const auto asStored = Load("wide.tga", ra::LoadAsStored);
    EXPECT_EQ(asStored->GetWidth(), 100);
    EXPECT_EQ(asStored->GetLevelCount(), 1);

    // blocks with their levels are taken over as they are
    const std::unique_ptr<sp::Texture> made(TextureBuilder::CreateFromImage(*MakeImage(32, 32), 15));
    // 32 by 32 down to 1 by 1 is six levels, so the image has room for the whole chain.
    const std::unique_ptr<Image> levels = Image::Create(IT_DXT5);
    levels->Resize(32, 32, 6);
    for (int i = 0; i < 6; ++i)
    {
        sp::Texture::Locked locked;
        ASSERT_TRUE(made->LockRegion({.level = i}, 0, locked));
        const Image::Level level = levels->GetLevel(uint32_t(i));
        // The level is copied in one piece, which needs the same pitch in the locked texture and
        // in the image.
        std::memcpy(level.bytes, locked.data, size_t(level.pitch) * level.rows);
    }
    Image::Save("data:blocks.dds", *levels);
    const auto blocks = Load("blocks");
    EXPECT_EQ(blocks->GetDescription().format, 15);
    // Level 3 is 4 by 4. Checking a level below the top shows that the stored levels were used.
    EXPECT_EQ(Difference(*TextureBuilder::ReadMipLevel(blocks.get(), 3),
                         *TextureBuilder::ReadMipLevel(made.get(), 3)),
              0);
}

TEST_F(ImageTest, ConfigurationDropsLevels)
{
    SystemConfig::Initialize();
    // The setting textureDetail picks one of the two lists, counted from 0. An entry has a
    // directory and then its values; the first value is the number of top levels to drop.
    folder.Write("TextureConfig.lua", "configurations = {"
                                      "  { { dir = 'art/fx', 2 }, { dir = 'art', 1, 7 } },"
                                      "  { { dir = 'art', 0 } } }");
    EXPECT_EQ(TextureConfig::GetValue("art\\fx\\smoke", 0), 0u) << "not started";
    ASSERT_TRUE(TextureConfig::Startup());
    SaveTexture("data:art/fx/smoke.txq", *MakeImage(64, 64), 15, true);
    SaveTexture("data:art/one.txq", *MakeImage(64, 64));

    const Dictionary::Key detail = Dictionary::Instance().GetKey("textureDetail");
    SystemConfig::SetSetting(detail, 0);
    // The entry for art/fx wins over the one for art, whatever the case of the path. Dropping 2
    // levels takes 64 to 32 to 16 and leaves 5 of the 7 levels.
    EXPECT_EQ(Load("ART/fx/smoke")->GetWidth(), 16);
    EXPECT_EQ(Load("ART/fx/smoke")->GetLevelCount(), 5);
    EXPECT_EQ(Load("art/one")->GetWidth(), 64) << "the only level stays";
    EXPECT_EQ(TextureConfig::GetValue("Art/x", 1), 7u);
    // An index behind the last value of an entry reads as 0.
    EXPECT_EQ(TextureConfig::GetValue("Art/x", 2), 0u);
    // Without a name the pushed directory decides, and none has been pushed yet.
    EXPECT_EQ(TextureConfig::GetValue(nullptr, 1), 0u);
    TextureConfig::PushDirectory(TextureConfig::FindDirectory("data:art\\tank"));
    EXPECT_EQ(TextureConfig::GetValue(nullptr, 1), 7u);
    TextureConfig::PopDirectory();
    SystemConfig::SetSetting(detail, 5);
    EXPECT_EQ(Load("art/fx/smoke")->GetWidth(), 64) << "the last list serves higher values";
    TextureConfig::Shutdown();
    // A second shutdown has to pass without effect.
    TextureConfig::Shutdown();
    SystemConfig::Shutdown();
}

TEST_F(ImageTest, CutTextureFilesThrowAndMutatedOnesDoNoHarm)
{
    SaveTexture("data:t.txq", *MakeImage(16, 16), 15, true);
    const std::string whole = folder.Read("t.txq");
    // The cuts start at size 0, so the empty file is among them, and go on in steps of 13 bytes.
    for (size_t size = 0; size < whole.size(); size += 13)
    {
        folder.Write("t.txq", whole.substr(0, size));
        EXPECT_THROW(Load("t"), std::runtime_error) << size;
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(1000); ++round)
    {
        folder.Write("t.txq", mutator.Mutate(whole));
        // A mutated file may load or throw a runtime_error; another exception or a crash fails the
        // test.
        try
        {
            Load("t");
        }
        catch (const std::runtime_error&)
        {}
    }
}

TEST_F(ImageTest, TextureSetNamesAFileOrHoldsTheTexture)
{
    SaveTexture("data:art/wood.txq", *MakeImage(32, 32));
    const std::unique_ptr<sp::Texture> inside(TextureBuilder::CreateFromImage(*MakeImage(8, 8)));
    // A reference that leads to a file wins over the embedded texture, as the width of 32 instead
    // of 8 shows, and its extension, slashes and case do not matter. If the file is missing, the
    // embedded texture serves, and without one the set has no data.
    struct
    {
        uint32_t version;
        const char* reference;
        int width; // 0: nothing comes
        bool embedded;
    } const cases[] = {{1, "", 8, true},
                       {2, "", 8, true},
                       {3, "art/wood.tga", 32, true},
                       {2, "art\\WOOD", 32, false},
                       {3, "art/none", 8, true},
                       {3, "art/none", 0, false}};
    for (const auto& c : cases)
    {
        RamStream stream;
        Chunky writer(stream);
        writer.WriteFolderChunkName(dbChannel("TSET"), 1, "skin");
        writer.WriteDataChunk(dbChannel("DATA"), c.version);
        // The layout grows with the version: 1 has no reference, 2 adds it, and 3 adds the flags
        // behind it.
        if (c.version >= 2)
        {
            writer.WriteString(std::string_view(c.reference));
        }
        if (c.version >= 3)
        {
            writer.WriteU32(5);
        }
        writer.PopChunk();
        if (c.embedded)
        {
            ra::WriteTextureChunk(writer, inside.get());
        }
        writer.PopChunk();
        // A chunk behind the set shows where the reader stands afterwards. It must be readable
        // even if the set came to nothing.
        writer.WriteDataChunk(dbChannel("NEXT"), 1);
        writer.PopChunk();

        stream.SetPosition(0);
        Chunky reader(stream);
        const Inv::ResourceRef set = ra::ReadTextureSet(reader);
        const auto* data = set.Data<ra::TextureSet>();
        EXPECT_EQ(data ? data->GetTexture()->GetWidth() : 0, c.width) << c.version << " " << c.reference;
        // The flags are compared only for sets that gave the embedded texture: 5 from version 3,
        // and 0 from the versions that do not store them.
        EXPECT_EQ(data && c.width == 8 ? data->flags : 0, c.width == 8 && c.version == 3 ? 5u : 0u);
        EXPECT_NO_THROW(reader.ReadDataChunk(dbChannel("NEXT"), 1));
    }
}

TEST_F(ImageTest, ReloadedTextureKeepsItsHandle)
{
    SaveTexture("data:flag.txq", *MakeImage(16, 16));
    Inv::ResourceRef set;
    ASSERT_TRUE(ra::LoadTextureSet("flag", set));
    const uint64_t handle = set.Data<ra::TextureSet>()->GetTexture()->GetHandle();
    // The new file differs in both dimensions, so the width of 32 proves that the content was
    // exchanged behind the same handle.
    SaveTexture("data:flag.txq", *MakeImage(32, 8));
    Inv::Warehouse::Reload(set, ra::TextureSetTypeInfo());
    EXPECT_EQ(set.Data<ra::TextureSet>()->GetTexture()->GetHandle(), handle);
    EXPECT_EQ(set.Data<ra::TextureSet>()->GetTexture()->GetWidth(), 32);
}

TEST_F(ImageTest, WithoutADeviceNothingIsMade)
{
    // Written while there is still a device, so that the null below comes from the missing device
    // and not from a missing file.
    SaveTexture("data:flag.txq", *MakeImage(16, 16));
    sp::Device::Shutdown();
    EXPECT_FALSE(Load("flag"));
    EXPECT_FALSE(TextureBuilder::CreateFromImage(*MakeImage(4, 4)));
    EXPECT_FALSE(ra::GrabScreenshot(nullptr));
}
