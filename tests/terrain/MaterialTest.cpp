/*
 * Checks how TerrainMaterial numbers materials by name, finds the one at a place on a map centred
 * on zero, and refuses a saved map whose size cannot be true.
 */
#include <gtest/gtest.h>

#include "kits/vault/Chunky.h"
#include "terrain/ground/TerrainMaterial.h"

TEST(Material, AnswersForPlacesOnTheMap)
{
    Dirt::TerrainMaterial materials(512, 512);
    EXPECT_EQ(materials.GetMaterialAt(0, 0), Dirt::TerrainMaterial::None);
    const uint8_t grass = materials.AddMaterial("grass"), sand = materials.AddMaterial("sand");
    EXPECT_EQ(materials.AddMaterial("grass"), grass);
    EXPECT_EQ(materials.GetMaterialCount(), 2u);

    materials.SetGridSize(256, 256);
    materials.SetMaterialAtCell(0, 128, grass);
    materials.SetMaterialAtCell(255, 128, sand);
    materials.SetMaterialAtCell(256, 128, sand); // beyond
    // 512 units in 256 cells make cells 2 wide, starting at -256: -254.1 is 1.9 in, still cell 0,
    // and 0 is in cell 128, which has no material. z = 1 falls in row 257 / 2 = 128.
    constexpr struct
    {
        float x;
        const char* name;
    } places[] = {{-256, "grass"}, {-254.1f, "grass"}, {-256.1f, ""}, {0, ""}, {255.9f, "sand"}, {256, ""}};
    for (const auto& place : places)
    {
        EXPECT_STREQ(materials.GetMaterialName(materials.GetMaterialAt(place.x, 1)), place.name) << place.x;
    }
    EXPECT_EQ(materials.GetMaterialKey(sand), dca::GetKey("sand"));
    EXPECT_EQ(materials.GetMaterialKey(9), dca::Key::INVALID);
}

TEST(Material, HasRoomForAllNumbersButOne)
{
    Dirt::TerrainMaterial materials(1, 1);
    for (int i = 0; i < 255; ++i)
    {
        EXPECT_EQ(materials.AddMaterial("m" + std::to_string(i)), i);
    }
    EXPECT_EQ(materials.AddMaterial("one more"), Dirt::TerrainMaterial::None);
}

TEST(Material, AMapOfAnImpossibleSizeIsRefused)
{
    Dirt::TerrainMaterial materials(4, 4);
    materials.SetGridSize(4, 4);
    RamStream file;
    Chunky out(file);
    materials.Save(out);
    std::vector<uint8_t> bytes = file.GetData();
    // The file ends with width, height and 16 cells of a byte each. Setting the top byte of a
    // little-endian 4 to 0xFF makes it 4278190084.
    const size_t width = bytes.size() - 16 - 2 * sizeof(uint32_t), height = width + sizeof(uint32_t);
    ASSERT_TRUE(bytes[width] == 4 && bytes[height] == 4);
    bytes[width + 3] = bytes[height + 3] = 0xFF;
    RamStream changed(bytes);
    Chunky in(changed);
    EXPECT_THROW(materials.Load(in), Chunky::Exception);
}
