#include <gtest/gtest.h>

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/paint/TerrainTexture.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

using namespace Dirt::TT;

/// Ground of 8 x 8 chunks on the null device, which keeps books like any other.
class TerrainTextureTest : public testing::Test
{
protected:
    TerrainTextureTest()
    {
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "game:Shaders", {}));
        for (const char* name : {"grass", "default"})
        {
            const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(ColourImage(64, 64)));
            const std::string path = std::string("data:art/scenarios/textures/tiles/") + name + ".txq";
            ra::SaveTextureToFile(texture.get(), path.c_str());
        }
        picture = MakePicture();
        camera.SetClipPlanes(1, 1000);
    }
    ~TerrainTextureTest() override
    {
        picture.reset();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    static std::unique_ptr<TerrainTexture> MakePicture()
    {
        auto made = std::make_unique<TerrainTexture>(GroundGrid{{-128, -128}, 32, 8, 8});
        for (int i = 0; i < 64; ++i)
        {
            made->GetTileCompositor().SetCellTiles(i % 8, i / 8, {{"grass"}});
        }
        return made;
    }

    /// The chunks around a place, the nearest ones in the middle.
    static std::vector<AreaRequest> Look(int column, int row)
    {
        std::vector<AreaRequest> areas;
        for (int y = std::max(row - 2, 0); y <= std::min(row + 2, 7); ++y)
        {
            for (int x = std::max(column - 2, 0); x <= std::min(column + 2, 7); ++x)
            {
                const float distance = 20 + 30 * std::hypot(float(x - column), float(y - row));
                areas.push_back({{x, x, y, y}, 4 / distance, distance});
            }
        }
        return areas;
    }

    uint64_t UpdateUntilComplete(const std::vector<AreaRequest>& areas)
    {
        const uint64_t before = picture->GetCounts().chunks;
        int updates = 0;
        do
        {
            picture->Update(camera, 1280, areas);
        } while (!picture->IsComplete() && ++updates < 1000);
        EXPECT_LT(updates, 1000);
        return picture->GetCounts().chunks - before;
    }

    const TempFolder folder;
    const TempAlias game{"game", "game", WrittenDataFolder(), 0, StreamRead};
    const TempAlias data{"data", "data", folder.path.c_str(), 0, StreamReadWrite};
    std::unique_ptr<TerrainTexture> picture;
    MathPrim::Camera camera;
};

TEST_F(TerrainTextureTest, PaintsOnceAndThenOnlyWhatChanged)
{
    EXPECT_EQ(UpdateUntilComplete(Look(3, 3)), 64u + 25u) << "overview and chunks in sight";
    EXPECT_EQ(UpdateUntilComplete(Look(3, 3)), 0u);
    EXPECT_EQ(picture->GetCounts().drawCalls, 0u);

    picture->GetTileCompositor().SetCellTiles(4, 3, {{"default"}});
    picture->GetTileCompositor().SetCellTiles(4, 3, {{"grass"}});
    EXPECT_EQ(UpdateUntilComplete(Look(3, 3)), 2u) << "in the overview and in its own picture";
    picture->MarkRectDirty({-40, -1, 1, 40}); // 2 x 2 chunks
    EXPECT_EQ(UpdateUntilComplete(Look(3, 3)), 8u);
}

TEST_F(TerrainTextureTest, TravellersPaintOnlyWhatComesIntoSight)
{
    UpdateUntilComplete(Look(3, 3));
    const uint64_t painted = UpdateUntilComplete(Look(4, 3));
    EXPECT_GE(painted, 5u) << "one more column";
    EXPECT_LE(painted, 16u) << "and what needs more texels";
    EXPECT_GE(picture->GetCounts().copies, 8u);
}

TEST_F(TerrainTextureTest, NoUpdateTakesLong)
{
    UpdateUntilComplete(Look(1, 1));
    uint64_t before = picture->GetCounts().texels, most = 0;
    for (int i = 0; i < 200; ++i)
    {
        picture->Update(camera, 1280, Look(1 + i / 3 % 6, 1 + i / 20 % 6)); // faster than anyone can paint
        most = std::max(most, picture->GetCounts().texels - before);
        before = picture->GetCounts().texels;
        TerrainTexture::Picture found;
        EXPECT_TRUE(picture->FindPicture({i % 8, i % 8, 4, 4}, found));
    }
    EXPECT_GT(most, 0u);
    EXPECT_LE(most, 2u * 1024 * 1024);
}

TEST_F(TerrainTextureTest, PiecesWithoutAPictureShowTheirPartOfALargerOne)
{
    TerrainTexture::Picture whole, part;
    EXPECT_FALSE(picture->FindPicture({0, 7, 0, 7}, whole));
    picture->Update(camera, 1280, {{{0, 7, 0, 7}, 1, 200}});
    ASSERT_TRUE(picture->FindPicture({0, 7, 0, 7}, whole));
    ASSERT_TRUE(picture->FindPicture({4, 5, 2, 3}, part));
    EXPECT_EQ(part.diffuse, whole.diffuse);
    EXPECT_FLOAT_EQ(part.scaleU, whole.scaleU / 4);
    EXPECT_FLOAT_EQ(part.offsetU, whole.offsetU + whole.scaleU / 2);
    EXPECT_FLOAT_EQ(part.offsetV, whole.offsetV + whole.scaleV / 4);
}

TEST_F(TerrainTextureTest, FilesKeepTilesMasksAndLayersOfOthers)
{
    RenderCompositeTiles& tiles = picture->GetTileCompositor();
    tiles.SetCellTiles(2, 1, {{"sand", 0.5f, 2, 1.5f}, {"grass"}});
    auto mask = std::make_unique<ColourImage>(34, 34);
    std::fill_n(mask->data, 34 * 34, 0x80402010);
    tiles.SetCellMask(2, 1, 0, std::move(mask));
    RamStream stream;
    Chunky out(stream);
    out.WriteFolderChunk(1, 1);
    picture->Save(out);
    out.PopChunk();

    const auto load = [](std::vector<uint8_t> bytes) {
        RamStream from(bytes);
        Chunky in(from);
        auto loaded = std::make_unique<TerrainTexture>(GroundGrid{{-128, -128}, 32, 8, 8});
        in.ReadFolderChunk(1, 1);
        loaded->Load(in);
        return loaded;
    };
    const auto loaded = load(stream.GetData());
    const std::vector<Tile>& cell = loaded->GetTileCompositor().GetCellTiles(2, 1);
    ASSERT_EQ(cell.size(), 2u);
    EXPECT_EQ(cell[0].name, "sand");
    EXPECT_EQ(cell[0].scaleV, 2);
    EXPECT_EQ(cell[0].angle, 1.5f);
    ASSERT_TRUE(loaded->GetTileCompositor().GetCellMask(2, 1, 0));
    EXPECT_EQ(loaded->GetTileCompositor().GetCellMask(2, 1, 0)->data[500], 0x80402010u);

    // strips that a later program has painted
    RamStream later;
    Chunky other(later);
    other.WriteFolderChunk(1, 1);
    other.WriteFolderChunk(dbChannel("RCST"), 2000);
    other.WriteDataChunk(dbChannel("HEAD"), 2000);
    other.WriteU32(77);
    other.PopChunk();
    other.PopChunk();
    other.PopChunk();
    const auto withStrips = load(later.GetData());
    RamStream again;
    Chunky saved(again);
    withStrips->Save(saved);
    again.SetPosition(0);
    saved.ReadFolderChunk(dbChannel("COMP"), 2001);
    Chunky::ChunkHeader next;
    while (saved.PeekNextChunk(next) && next.GetID() != dbChannel("RCST"))
    {}
    saved.ReadFolderChunk(dbChannel("RCST"), 2000);
    saved.ReadDataChunk(dbChannel("HEAD"), 2000);
    EXPECT_EQ(saved.ReadU32(), 77u);
}
