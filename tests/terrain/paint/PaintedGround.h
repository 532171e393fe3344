/*
 * Sets up painted ground for tests without a real graphics card. Ground ties the chunks, the
 * materials and the TerrainTexture of one map together and offers short cuts to save, load, look
 * at and paint it. PaintedGround is the fixture around it: it starts the device, writes small
 * textures into a temporary folder and only then creates a Ground, whose default tile is among
 * them.
 */
#pragma once

#include <gtest/gtest.h>

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/ground/TerrainMaterial.h"
#include "terrain/mesh/TChunkManager.h"
#include "terrain/paint/TerrainTexture.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

using namespace Dirt::TT;

/// 8 x 8 chunks of 32 units, with paint.
struct Ground
{
    static Dirt::TerrainLayout MakeLayout()
    {
        Dirt::TerrainLayout layout;
        layout.Init(257, 257, 1, 8, 8);
        return layout;
    }

    /// Not filled: as it is before a file is read.
    explicit Ground(bool isFilled = true)
    {
        // Cells lie between vertices, so 257 vertices make 256 cells.
        materials->SetGridSize(256, 256);
        texture.SetTerrainSize(257, 257, 1);
        texture.SetChunkCount(8, 8);
        layers.Resize(8, 8);
        layers.SetAreaGrid(chunks.quadtree);
        if (isFilled)
        {
            layers.Reset("default");
            ForEachCell({0, 7, 0, 7}, [this](int column, int row) { layers.FillCell(column, row); });
        }
    }

    std::vector<uint8_t> Save() const
    {
        RamStream stream;
        Chunky out(stream);
        layers.Save(out);
        return stream.GetData();
    }

    void Load(std::vector<uint8_t> bytes)
    {
        RamStream stream(bytes);
        Chunky in(stream);
        layers.Load(in);
    }

    /// The chunks around one, the nearest in the middle.
    std::vector<Dirt::VisibleArea> Look(int column, int row, int reach = 1)
    {
        std::vector<Dirt::VisibleArea> areas;
        ForEachCell({column - reach, column + reach, row - reach, row + reach}, [&](int x, int y) {
            // 60 in the middle, 150 beside it and about 187 at the corners. FindLeaf gives null
            // off the map, so in a corner of the map four areas are left of nine.
            const float distance = 60 + 90 * std::hypot(float(x - column), float(y - row));
            if (Dirt::ChunkQuadtreeNode* leaf = chunks.quadtree.FindLeaf(x, y))
            {
                areas.push_back({leaf, distance, 4 / distance});
            }
        });
        return areas;
    }

    /// The number of chunks that were painted.
    uint32_t Paint(const std::vector<Dirt::VisibleArea>& areas)
    {
        texture.Update(camera, camera.frustum, 720, chunks, areas, true);
        // Each painted chunk makes two tile calls.
        return texture.GetCounts().tileCalls / 2;
    }

    /// Of a camera there, on the ground, that looks along +z.
    static MathPrim::Frustum GetViewFrom(float x, float z)
    {
        MathPrim::Camera eye;
        eye.SetClipPlanes(1, 100);
        // No rotation; the last row of the matrix is the place.
        eye.SetWorldTransform({{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, 0, z, 1}}});
        return eye.frustum;
    }

    SplatHandle AddSplat(const char* name, float x, float z, float size = 2, bool onTop = true)
    {
        return splats.CreateSplatAt(name, {x, z}, {size, size}, 0, 0xFFFFFFFF, false, false, onTop, false);
    }

    StripHandle AddStraightStrip(const char* name, float from, float to, float z)
    {
        // Evenly spaced points keep the strip straight: from 0 to 30 they are 0, 10, 20 and 30.
        const float third = (to - from) / 3;
        const Math::Vector2f points[] = {{from, z}, {from + third, z}, {to - third, z}, {to, z}};
        return strips.AddStrip(points, name, 4);
    }

    // The order matters: chunks and texture are built from layout and materials, and the
    // references below lead into texture, so each member must stand after what it uses.
    const Dirt::TerrainLayout layout = MakeLayout();
    Dirt::TChunkManager chunks{layout};
    const std::unique_ptr<Dirt::TerrainMaterial> materials =
        std::make_unique<Dirt::TerrainMaterial>(256, 256);
    TerrainTexture texture{{layout, materials}};
    RenderComposite& layers = texture.GetComposite();
    RenderCompositeSplats& splats = layers.GetSplatCompositor();
    RenderCompositeStrips& strips = layers.GetStripCompositor();
    MathPrim::Camera camera;
};

/// On the null device, which keeps books like any other.
class PaintedGround : public testing::Test
{
protected:
    PaintedGround()
    {
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "game:Shaders", {}));
        SaveTexture("data:art/scenarios/textures/tiles/default", 16, 16);
        for (const char* name : {"default_splat", "mud/patch", "ui/note"})
        {
            SaveTexture(MakeSplatPath(name), 16, 16);
        }
        SaveTexture(MakeSplatPath("wide"), 64, 32);
        ground = std::make_unique<Ground>();
    }
    ~PaintedGround() override
    {
        // As a member, ground would outlive this body, so it is released by hand while the device
        // still exists.
        ground.reset();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    static void SaveTexture(const std::string& path, uint32_t width, uint32_t height)
    {
        // One path stands for three files: the plain one in Dxt5, the specular and normal ones in
        // Dxt1.
        for (const std::string ending : {"", "_specular", "_normal"})
        {
            const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(
                ColourImage(width, height),
                ending.empty() ? sp::Texture::FormatDxt5 : sp::Texture::FormatDxt1));
            ra::SaveTextureToFile(texture.get(), (path + ending + ".txq").c_str());
        }
    }

    // Declared before data, whose alias is given its path; members go in reverse, so the alias is
    // gone before the folder.
    const TempFolder folder;
    const TempAlias game{"game", "game", WrittenDataFolder(), 0, StreamRead};
    const TempAlias data{"data", "data", folder.path.c_str(), 0, StreamReadWrite};
    std::unique_ptr<Ground> ground;
};
