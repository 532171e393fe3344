/*
 * Checks how a terrain material finds its files and what it does without them. Texture files of
 * different sizes are written to a temporary folder, and the width of a loaded texture then tells
 * which file it came from. A real device is needed for this, and it has to be set up before the
 * first texture is made.
 */
#include <gtest/gtest.h>

#include "kits/draw/Device.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/paint/pages/TextureMaterial.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

using Dirt::TextureMaterial;

TEST(TextureMaterial, NamesOfItsFiles)
{
    // The suffix goes in front of the last extension. In the last name the dot belongs to a
    // folder, so there is no extension and the suffix goes to the end.
    constexpr const char* names[][2] = {{"grass", "grass_normal"},
                                        {"grass.dds", "grass_normal.dds"},
                                        {"a.b.tga", "a.b_normal.tga"},
                                        {"data:v1.2/grass", "data:v1.2/grass_normal"}};
    for (const auto& [texture, normal] : names)
    {
        EXPECT_EQ(Dirt::NormalName(texture), normal);
    }
}

TEST(TextureMaterial, LoadsWhatThereIsAndStandsInForTheRest)
{
    const TempFolder folder;
    const TempAlias game("game", "game", WrittenDataFolder(), 0, StreamRead);
    const TempAlias data("data", "data", folder.path.c_str(), 0, StreamReadWrite);
    sp::Device::InspectDevices({});
    ASSERT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "game:Shaders", {}));
    const auto save = [](const char* path, uint32_t side) {
        const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(ColourImage(side, side)));
        ra::SaveTextureToFile(texture.get(), path);
    };
    save("data:tiles/grass.txq", 32);
    save("data:tiles/grass_specular.txq", 16);
    save("data:art/scenarios/textures/splats/default_splat.txq", 8);

    const auto load = [](const char* name) {
        return Inv::Warehouse::GetResource(name, Dirt::TextureMaterialSetTypeInfo());
    };
    const Inv::ResourceRef grass = load("data:tiles/grass"), gloss = load("data:tiles/grass_specular");
    ASSERT_TRUE(grass);
    EXPECT_EQ(grass, gloss) << "one material, whichever of its files is named";
    EXPECT_EQ(grass.Data<TextureMaterial>()->diffuse->GetWidth(), 32);
    EXPECT_EQ(grass.Data<TextureMaterial>()->specular->GetWidth(), 16);
    // No normal map was written, and the material leaves that texture empty instead of failing.
    EXPECT_FALSE(grass.Data<TextureMaterial>()->bump);

    const Inv::ResourceRef missing = load("data:tiles/nobody_has_this");
    ASSERT_TRUE(missing);
    // The width of 8 is that of default_splat, which stands in for a texture that isn't there.
    EXPECT_EQ(missing.Data<TextureMaterial>()->diffuse->GetWidth(), 8);

    // a reload keeps what can't be read any more
    save("data:tiles/grass.txq", 64);
    std::filesystem::remove(folder.path + "/tiles/grass_specular.txq");
    Inv::Warehouse::Reload(grass, Dirt::TextureMaterialSetTypeInfo());
    EXPECT_EQ(grass.Data<TextureMaterial>()->diffuse->GetWidth(), 64);
    // The gloss file is gone, so the texture loaded earlier has to survive the reload while the
    // colours change to 64.
    ASSERT_TRUE(grass.Data<TextureMaterial>()->specular);
    // The warehouse goes first, while the device that its textures were made with still exists.
    Inv::Shutdown();
    sp::Device::Shutdown();
}
