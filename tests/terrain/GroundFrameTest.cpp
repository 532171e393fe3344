/*
 * Draws whole terrains on an offscreen device, reads the picture back and judges it by its pixels.
 * The fixture brings up window, device and lights; Draw then renders one view and leaves its
 * picture in pixels, its cost in cost and its camera in camera. The helpers work on that last
 * picture: they project ground points to find their colour, count pixels that kept the clear
 * colour, or count differences from an earlier copy. A test that compares two frames must
 * therefore copy pixels before it draws again.
 */
#include <numeric>

#include <gtest/gtest.h>

#include "CoverLand.h"
#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/fault/Format.h"
#include "kits/host/Window.h"
#include "renderanim/image/Image.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/light/LightmapTexture.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/DebugSwitches.h"
#include "terrain/TerrainPainting.h"
#include "terrain/WaterSurfaceSettings.h"
#include "terrain/cover/ShellManager.h"
#include "terrain/cover/TerrainDecalInterface.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"
#include "viz/View.h"

/// Ground under an evening sun, on the offscreen display.
class GroundFrame : public testing::Test
{
protected:
    static constexpr int Width = 800, Height = 450;
    // Holes are found by exact comparison with this colour, so no test may paint the ground in it.
    static constexpr uint32_t Nothing = 0xFFFF00FF; // what shows where nothing was drawn

    GroundFrame()
    {
        // The last argument keeps a driver that the environment has already chosen.
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        // Static, so the window is set up once for the whole run, while the device is set up and
        // shut down around each test.
        static const bool hasWindow = Plat::Window::Setup();
        EXPECT_TRUE(hasWindow);
        sp::Device::InspectDevices({});
        // Takes the first device found, so InspectDevices has to run before this and must have
        // found one.
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().front(), "data:Shaders", {}));
        device = sp::Device::Instance();
        EXPECT_TRUE(device->SetMode({.width = Width, .height = Height}));
        LightManager::Create();
        WaterSurfaceSettings::Create();
        ra::LightInfo sun{};
        sun.type = ra::LightInfo::Directional;
        sun.orientation = MathPrim::QuaternionFromMatrix3(Matrix3::FromDirection({0.7f, -0.6f, 0.3f}));
        sun.colour = {1, 0.95f, 0.85f, 1};
        LightManager::Instance()->AddLight(sun);
        ra::LightInfo sky{};
        sky.type = ra::LightInfo::Harmonics;
        // With the first of nine harmonics alone above zero, the sky lights the ground equally
        // from each direction, and shading differences come from the sun.
        sky.harmonics.assign(9, {0, 0, 0});
        sky.harmonics[0] = {0.9f, 1.0f, 1.2f};
        LightManager::Instance()->AddLight(sky);
        // Added lights stay pending until this call.
        LightManager::Instance()->ProcessPendingLights();
        camera.SetAspect(float(Height) / Width);
        camera.SetClipPlanes(0.5f, 2000);
    }
    ~GroundFrame() override
    {
        // Undoes the constructor, with the device last. Terrains are locals of the test bodies, so
        // they are already gone here.
        WaterSurfaceSettings::Destroy();
        LightManager::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    void Draw(Dirt::Terrain& terrain, const Math::Vector3f& eye, const Math::Vector3f& target)
    {
        // The up vector is y, which is why views from above put the eye 1 off in z: exactly
        // downwards there would be no sideways axis.
        camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, target, {0, 1, 0})));
        view.SetCamera(camera);
        terrain.BuildChunks(view, Height);
        LightManager::Instance()->NextFrame();
        // A failed ASSERT returns from Draw but not from the calling test, which then goes on with
        // the pixels of the frame before.
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, Nothing, 1, 0);
        sp::Scene scene;
        scene.SetViewMatrix(camera.view);
        scene.SetProjection(camera.projection);
        scene.Begin();
        // Reset after the clear and read before the scene ends, so that cost covers just the three
        // terrain passes.
        device->ResetFrameStats();
        terrain.Render(view);
        terrain.RenderSecondPass(view);
        terrain.RenderShells(view);
        device->GetFrameStats(cost);
        scene.End();
        int width = 0, height = 0;
        // The picture has to be fetched while the frame is still open.
        ASSERT_TRUE(device->ReadBackBuffer(pixels, width, height));
        device->EndFrame();
        Keep();
    }

    /// For looking at: into the folder that the environment names.
    void Keep() const
    {
        if (const char* folder = std::getenv("HVN_PICTURES"))
        {
            ColourImage image{Width, Height};
            // Relies on pixels holding exactly Width * Height values, as many as the image has
            // room for.
            std::copy(pixels.begin(), pixels.end(), image.data);
            const TempAlias out("pictures", "out", folder, 0, 0);
            // Static, so numbering runs on through all tests of a run and no picture overwrites
            // another.
            static int number = 0;
            Image::Save(Fault::Format("pictures:ground_%02d.tga", number++).c_str(), image);
        }
    }

    /// Level ground with one soft pattern all over it.
    std::unique_ptr<Dirt::Terrain> MakePainted(uint32_t chunks = 16) const
    {
        constexpr int side = 64;
        ColourImage waves(side, side);
        for (int i = 0; i < side * side; ++i)
        {
            // One full wave per side makes the tile repeat without a step at its edges, which the
            // search for seams depends on. Grey stays between 28 and 228 and changes by at most
            // about 5 from one texel to the next.
            const float x = float(i % side) / side * 2 * Math::Pi, y = float(i / side) / side * 2 * Math::Pi;
            const uint32_t grey = uint32_t(128 + 50 * std::sin(x) + 50 * std::sin(y));
            waves.data[i] = 0xFF000000 | grey * 0x010101;
        }
        for (const char* name : {"waves", "default"})
        {
            const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(waves));
            ra::SaveTextureToFile(
                texture.get(), (std::string("data:art/scenarios/textures/tiles/") + name + ".txq").c_str());
        }
        // Each paint gets a colour, a black specular map and a flat normal map, so that it shows
        // as a plain hue. The default splat is fully transparent.
        const std::pair<const char*, uint32_t> paints[] = {
            {"red", 0xFFFF0000}, {"blue", 0xFF0000FF}, {"default_splat", 0}};
        for (const auto& [name, colour] : paints)
        {
            const std::string path = Dirt::TT::MakeSplatPath(name);
            for (const auto& [file, value] : {std::pair{path, uint32_t(colour)},
                                              {path + "_specular", 0xFF000000},
                                              {path + "_normal", 0xFF8080FF}})
            {
                // The waves are already saved, so their buffer can be used again for the plain
                // colours.
                std::fill_n(waves.data, side * side, value);
                const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(waves));
                ra::SaveTextureToFile(texture.get(), (file + ".txq").c_str());
            }
        }
        // 32 quads per chunk and one more vertex at the end: 16 chunks give 513 vertices, a ground
        // from -256 to 256.
        auto terrain = Dirt::Terrain::Create(chunks * 32 + 1, chunks * 32 + 1, 1, chunks, chunks);
        Dirt::TerrainParts& parts = terrain->GetParts();
        Dirt::TT::RenderComposite& layers = Dirt::TerrainPainting::Create(parts, "default").GetComposite();
        for (int i = 0; i < 16 * 16; ++i)
        {
            layers.GetTileCompositor().SetCellTiles(i % 16, i / 16, {{"waves", 1 / 15.0f, 1 / 15.0f, 0.3f}});
        }
        // The tiles are laid after the terrain was created, so it is rebuilt before anyone draws
        // it.
        terrain->Rebuild();
        return terrain;
    }

    /// 'r' or 'b' where the level ground is that red or blue, else '.'.
    char GetPaintAt(float x, float z) const
    {
        Math::Vector3f seen;
        camera.WorldToNdc({x, 0, z}, seen);
        // Normalised y points up but rows count downwards, hence 1 - y. The centre (0, 0) lands in
        // row 225, column 400. A point outside the picture may read a wrong pixel or make at()
        // throw, so callers must pick points in view.
        const uint32_t pixel =
            pixels.at(size_t((1 - seen.y) / 2 * Height) * Width + size_t((1 + seen.x) / 2 * Width));
        const int red = pixel >> 16 & 255, blue = pixel & 255;
        // The margin of 80 keeps the grey pattern and faint mixtures of both paints from counting
        // as either.
        return red > blue + 80 ? 'r' : blue > red + 80 ? 'b' : '.';
    }

    int CountChangesSince(const std::vector<uint32_t>& old) const
    {
        // Compares the lowest byte, blue, and lets a difference of 2 pass as rounding: 100 against
        // 102 is equal, 100 against 103 is a change. The old picture must be at least as long as
        // the new one.
        return std::inner_product(
            pixels.begin(), pixels.end(), old.begin(), 0, std::plus(),
            [](uint32_t a, uint32_t b) { return std::abs(int(a & 255) - int(b & 255)) > 2; });
    }

    int CountHoles() const { return int(std::count(pixels.begin(), pixels.end(), Nothing)); }

    // These aliases are members so that they exist before the constructor body loads shaders from
    // "data:". This one is read-only; what tests save goes through the second alias into the
    // temporary folder, which must be declared before it and so also outlives it.
    const TempAlias data{"data", "game", WrittenDataFolder(), 0, StreamRead};
    const TempFolder folder;
    const TempAlias tiles{"data", "tiles", folder.path.c_str(), 50, StreamReadWrite};
    sp::Device* device = nullptr;
    MathPrim::Camera camera;
    Viz::View view;
    sp::FrameStats cost{};
    std::vector<uint32_t> pixels;
};

TEST_F(GroundFrame, GroundAndWaterFromSeveralPlaces)
{
    const auto terrain = TestLand::Make(257, 257, 8, 8);
    Draw(*terrain, {40, 30, -60}, {0, 5, 0});
    EXPECT_GT(CountHoles(), 0) << "the sky";
    EXPECT_LT(CountHoles(), Width * Height / 2);
    Draw(*terrain, {0, 220, -1}, {0, 0, 0});
    // Switches are static and outlast the test, so each one set here has to be cleared again.
    Dirt::DebugSwitches::SetSwitch("wireframe", true);
    Draw(*terrain, {0, 220, -1}, {0, 0, 0});
    Draw(*terrain, {40, 30, -60}, {0, 5, 0});
    Dirt::DebugSwitches::SetSwitch("wireframe", false);
    // Between the lines the clear colour shows through, here over more than a quarter of the
    // picture.
    EXPECT_GT(CountHoles(), Width * Height / 4);
}

TEST_F(GroundFrame, ALakeIsFullAlsoWhereItsBedIsOutOfSight)
{
    const auto terrain = Dirt::Terrain::Create(257, 257, 1, 8, 8);
    Dirt::TerrainParts& parts = terrain->GetParts();
    // The bed is 45 below the water. The eye is 15 above the surface and 60 above the bed, so a
    // ray meets the water after a quarter of its way to the bed. Near chunks therefore show water
    // while their bed is below the picture's lower edge, and choosing chunks by their bed alone
    // would lose it.
    parts.heightManager->grid = Dirt::HeightGrid(257, 257, 1.0f, -40.0f);
    const uint32_t verts = uint32_t(parts.layout.chunkVerts);
    for (int chunk = 0; chunk < 64; ++chunk)
    {
        parts.heightManager->water.Set(chunk % 8, chunk / 8,
                                       std::make_unique<Dirt::HeightGrid>(verts, verts, 1.0f, 5.0f));
    }
    terrain->Rebuild();
    Draw(*terrain, {-100, 20, 0}, {-40, 0, 0});
    const auto isBed = [](uint32_t pixel) { return (pixel >> 8 & 255) > 64; }; // deep water is dark
    // Counts in the lower half of the picture, which holds the nearer part of the view.
    EXPECT_EQ(std::count_if(pixels.begin() + Width * Height / 2, pixels.end(), isBed), 0);
}

TEST_F(GroundFrame, DecalsAndTheOverlayLieOnCratersUnderShellsToo)
{
    ColourImage flag(8, 8); // red at low u, green at high u
    for (uint32_t i = 0; i < flag.count; ++i)
    {
        flag.data[i] = i % 8 < 4 ? 0xFFFF0000 : 0xFF00FF00;
    }
    ASSERT_TRUE(Image::Save("data:art/scenarios/textures/splats/flag.tga", flag));
    const auto terrain = MakePainted();
    Dirt::TerrainMaterial& materials = *terrain->GetParts().terrainMaterial;
    materials.SetGridSize(1, 1);
    materials.SetMaterialAtCell(0, 0, materials.AddMaterial("grass"));
    ASSERT_TRUE(terrain->GetParts().shellManager->Init(true));
    // A quarter turn lays the 12 long side along z, so the flag covers x from -3 to 3 and z from
    // -6 to 6, its red half at positive z.
    terrain->GetDecalManager()->CreateDecal("flag", {0, 0}, {12, 6}, Math::HalfPi, false, false, 0xFFFFFFFF);
    Dig(*terrain, 0, 3, 1, 3);
    std::vector<uint8_t> sectors(512 * 512);
    // Row 256 is z from 0 to 1, and columns 260 to 267 are x from 4 to 12, since sector 256 begins
    // at the origin. Index 1 picks opaque blue from the palette.
    std::fill_n(sectors.begin() + 256 * 512 + 260, 8, 1);
    const uint32_t palette[] = {0, 0xFF0000FF};
    terrain->GetTerrainOverlay()->Update(sectors, 512, 512, palette);
    terrain->GetTerrainOverlay()->SetShown(true);
    Draw(*terrain, {0, 22, -4}, {0, 0, 0});
    terrain->GetTerrainOverlay()->SetShown(false);

    const auto getHue = [&](float x, float z) {
        Math::Vector3f seen;
        // Uses the present height, as the crater has lowered the ground and a point at the old
        // level would project elsewhere.
        camera.WorldToNdc({x, terrain->GetHeight(x, z), z}, seen);
        const auto [r, g, b, a] = MathPrim::Colour::FromPackedARGB(
            pixels[size_t((0.5f - seen.y / 2) * Height) * Width + size_t((0.5f + seen.x / 2) * Width)]);
        return r > 2 * (g + b) ? 'r' : g > 2 * (r + b) ? 'g' : b > 2 * (r + g) ? 'b' : '-';
    };
    // In order: the red half in the crater, the green half, a point beside the flag at x = 4, and
    // the overlay.
    EXPECT_EQ((std::string{getHue(0, 3), getHue(0, -3), getHue(4, -3), getHue(6, 0.5f)}), "rg-b");
    EXPECT_EQ(CountHoles(), 0);
}

TEST_F(GroundFrame, ALightStaysInItsPlaceWhereAllGroundIsEquallyWet)
{
    const auto terrain = MakePainted();
    terrain->GetParts().weatherManager->SetUniformWetness(true);
    LightManager& lights = *LightManager::Instance();
    lights.GetPointLightMap().Create(terrain->GetWorldSizeX(), terrain->GetWorldSizeZ());
    const auto getLight = [&](float x) {
        Math::Vector3f seen;
        camera.WorldToNdc({x, 0, 0}, seen);
        return pixels[size_t((0.5f - seen.y / 2) * Height) * Width + size_t((0.5f + seen.x / 2) * Width)] >>
                   16 &
               255;
    };
    Draw(*terrain, {0, 80, -1}, {0, 0, 0});
    const uint32_t before[] = {getLight(0), getLight(30)};

    ra::LightInfo lamp{};
    lamp.type = ra::LightInfo::Point;
    lamp.position = {30, 2, 0};
    lamp.colour = {3, 0, 0, 1};
    lamp.attenuationEnd = 15;
    lights.AddLight(lamp);
    lights.ProcessPendingLights();
    // The map has to be rendered again after the lamp was taken in, or the next frame would still
    // show the old one.
    lights.RenderPointLightMap();
    Draw(*terrain, {0, 80, -1}, {0, 0, 0});
    // The lamp reaches from x = 15 to 45, so the origin must stay exactly as it was; any change
    // there means the map is laid over the ground wrongly.
    EXPECT_EQ(getLight(0), before[0]);
    EXPECT_GT(getLight(30), before[1] + 20);
}

/// Land as rough as can be, seen from above at a slant: each gap between pieces of different detail would
/// show what lies behind.
TEST_F(GroundFrame, NoGapsBetweenPiecesOfDifferentDetail)
{
    const auto terrain = TestLand::Make(513, 513, 16, 16);
    Dirt::HeightGrid& grid = terrain->GetParts().heightManager->grid;
    // A fixed seed and wrapping 32-bit arithmetic give the same rough land on each run.
    uint32_t random = 1;
    for (float& height : grid.GetHeights())
    {
        random = random * 1664525 + 1013904223;
        // Adds a jitter of 0 to 0.78 to the doubled height, and a spike of 6 to about one vertex
        // in 32, where the top five bits are zero.
        height = height * 2 + (random >> 20) % 40 * 0.02f + (random >> 27 == 0 ? 6.0f : 0);
    }
    terrain->Rebuild();
    // Water under a gap would cover the clear colour and hide the hole from the count.
    Dirt::DebugSwitches::SetSwitch("nowater", true);
    std::set<int> details;
    for (int i = 0; i < 12; ++i)
    {
        // The eye spirals outwards and up, from 20 out and 60 high to 152 out and 192 high, in a
        // little more than one turn.
        const float angle = float(i) * 0.6f, distance = 20 + 12 * float(i);
        const Math::Vector3f eye{distance * std::cos(angle), 60 + 12 * float(i), distance * std::sin(angle)};
        Draw(*terrain, eye, {0, 5, 0});
        EXPECT_EQ(CountHoles(), 0) << i;
        for (const Dirt::VisibleArea& area : terrain->GetVisibleAreas())
        {
            details.insert(area.node->depth);
        }
    }
    Dirt::DebugSwitches::SetSwitch("nowater", false);
    // Without several depths in sight, no pieces of different detail would have met and the test
    // would prove nothing.
    EXPECT_GE(details.size(), 3u);
}

/// Where pieces of different detail meet, or a piece and what
/// lies beside it in its texture, any mistake would draw a line.
TEST_F(GroundFrame, PaintedGroundHasNoSeams)
{
    const auto terrain = MakePainted();
    std::set<int> details;
    for (const Math::Vector3f eye : {Math::Vector3f{0, 55, 0}, {-90, 80, 33}, {20, 220, -70}})
    {
        Draw(*terrain, eye, {eye.x + 60, 0, eye.z + 45});
        EXPECT_EQ(CountHoles(), 0);
        for (const Dirt::VisibleArea& area : terrain->GetVisibleAreas())
        {
            details.insert(area.node->depth);
        }
        int lines = 0;
        // Starts in the second row so that each pixel has one above it. The first column is left
        // out of the sideways comparison, as its left neighbour in memory is the end of the row
        // before.
        for (size_t i = Width; i < pixels.size(); ++i)
        {
            const auto green = [&](size_t at) { return int(pixels[at] >> 8 & 255); };
            constexpr int steepest = 14;
            lines += std::abs(green(i) - green(i - 1)) > steepest && i % Width != 0;
            lines += std::abs(green(i) - green(i - Width)) > steepest;
        }
        EXPECT_LT(lines, 20);
    }
    EXPECT_GE(details.size(), 3u);
}

/// What a frame shows doesn't depend on where the camera has been.
/// A card need not take as many textures at once as eight tiles have.
TEST_F(GroundFrame, EachOfEightTilesPaintsItsGloss)
{
    using Dirt::TT::RenderCompositeTiles;
    std::vector<Dirt::TT::Tile> all;
    // Tiles are 30 apart, 20 for the first and 230 for the eighth, so a mix-up can't pass within
    // the tolerance of 1.
    const auto getGloss = [](size_t tile) { return int(tile) * 30 + 20; };
    for (size_t i = 0; i < RenderCompositeTiles::MaxTiles; ++i)
    {
        all.push_back({"tile" + std::to_string(i)});
        ColourImage gloss(4, 4);
        std::fill_n(gloss.data, gloss.count, 0xFF000000 | uint32_t(getGloss(i)) * 0x010101);
        const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(gloss));
        const std::string path = RenderCompositeTiles::MakeFullPath(all.back().name);
        for (const char* kind : {".txq", "_specular.txq"})
        {
            ra::SaveTextureToFile(texture.get(), (path + kind).c_str());
        }
    }
    const Dirt::TT::CompositeSettings settings;
    // Hides the fixture's alias of the same name, which stays in force and still receives the
    // saved textures.
    RenderCompositeTiles tiles(settings);
    tiles.SetWorldBounds({0, 32, 0, 32});
    tiles.Resize(1, 1);
    tiles.FillCell(0, 0);
    tiles.SetCellTiles(0, 0, all);
    sp::Texture painted;
    ASSERT_TRUE(painted.Create(sp::Texture::MakeFormat("target", 8, 8)));
    sp::RenderTarget target;
    target.AddTarget(&painted);
    ASSERT_TRUE(device->BeginFrame());
    const sp::Device::TargetState screen = device->SaveTargets();
    for (size_t shown = 0; shown < all.size(); ++shown)
    {
        for (size_t mask = 0; mask < RenderCompositeTiles::MaxMasks; ++mask)
        {
            constexpr uint32_t channels[] = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};
            auto shares = std::make_unique<ColourImage>(34, 34);
            // Each mask carries four tiles, one per channel: tile 5 is the second channel of mask
            // 1. The other masks are set to 0 in every round, which also removes the share of the
            // tile shown before.
            std::fill_n(shares->data, shares->count, shown / 4 == mask ? channels[shown % 4] : 0);
            tiles.SetCellMask(0, 0, mask, std::move(shares));
        }
        ASSERT_TRUE(device->BeginTarget(target));
        tiles.DrawCell(0, 0, {8, 8}, {0, 1, 0, 1}, 1);
        uint32_t texels[8 * 8];
        ASSERT_TRUE(painted.ReadPixels(0, texels, 8 * 4));
        // Texel 27 is row 3, column 3, well inside the 8 x 8 target. Gloss is read from alpha.
        EXPECT_NEAR(int(texels[27] >> 24), getGloss(shown), 1) << shown;
        EXPECT_NEAR(int(texels[27] & 255), 255, 1) << "no bumps";
    }
    device->RestoreTargets(screen);
    device->EndFrame();
}

TEST_F(GroundFrame, NothingIsLeftOverFromFastScrolling)
{
    const auto travelled = MakePainted();
    for (int i = 0; i < 5; ++i)
    {
        // Steps 60 sideways each time while the height jumps between 40, 70 and 100, so pieces
        // must change both place and detail.
        Draw(*travelled, {-150 + 60 * float(i), 40 + 30 * float(i % 3), 20}, {-150 + 60 * float(i), 0, 60});
    }
    Draw(*travelled, {10, 60, -30}, {10, 0, 20});
    const std::vector<uint32_t> arrived = pixels;
    // A new terrain that has seen no other view serves as the reference.
    Draw(*MakePainted(), {10, 60, -30}, {10, 0, 20});
    EXPECT_LT(CountChangesSince(arrived), 10);
}

/// Also where the pieces reach beyond a ground of 6 x 6 chunks.
TEST_F(GroundFrame, StripsAndSplatsLieWhereTheyWerePutAndLeaveNoTrace)
{
    for (const auto& [chunks, height] : {std::pair{16u, 70.0f}, {16u, 140.0f}, {6u, 110.0f}})
    {
        const auto terrain = MakePainted(chunks);
        Dirt::TT::RenderComposite& layers = terrain->GetParts().terrainTexture->GetComposite();
        const auto draw = [&] { Draw(*terrain, {0, height, -1}, {0, 0, 0}); };
        const auto look = [&] {
            draw();
            return std::string{GetPaintAt(0, 0),  GetPaintAt(-14, 0),  GetPaintAt(14, 0),
                               GetPaintAt(14, 6), GetPaintAt(4.5f, 6), GetPaintAt(-4.5f, 6)};
        };
        // Draws the bare ground first, so that the strip and splat have to get into pieces that
        // are already painted.
        draw();
        const Math::Vector2f line[] = {{-40, 0}, {-10, 0}, {10, 0}, {40, 0}};
        const auto strip = layers.GetStripCompositor().AddStrip(line, "blue", 6);
        const auto splat = layers.GetSplatCompositor().CreateSplatAt("red", {0, 0}, {5, 22}, 0.64f,
                                                                     0xFFFFFFFF, false, false, true, false);
        // The strip covers z from -3 to 3 and the splat lies over it at the origin. (4.5, 6) is on
        // the splat's long axis, as atan(4.5 / 6) = 0.64, its angle; the mirrored point stays bare
        // and would turn red if the splat were turned the wrong way.
        EXPECT_EQ(look(), "rbb.r.") << chunks << " " << height;

        const auto above = layers.GetStripCompositor().AddStrip(line, "red", 6);
        layers.GetStripCompositor().SetOrder(strip, -1);
        layers.GetStripCompositor().SetTiling(strip, 30); // its vertices now lie behind the other's
        layers.GetSplatCompositor().DestroySplat(splat);
        EXPECT_EQ(look(), "rrr...");
        layers.GetStripCompositor().RemoveStrip(strip);
        layers.GetStripCompositor().RemoveStrip(above);
        EXPECT_EQ(look(), "......");
    }
}

/// Where four chunks meet, and in a river: as if the craters had always been there.
TEST_F(GroundFrame, CratersLeaveNothingOldUnderRoadsMarksAndWater)
{
    const auto makeRoad = [&] {
        auto terrain = MakePainted(6);
        Dirt::TT::RenderComposite& layers = terrain->GetParts().terrainTexture->GetComposite();
        const Math::Vector2f line[] = {{-40, 0}, {-10, 0}, {10, 0}, {40, 0}};
        layers.GetStripCompositor().AddStrip(line, "blue", 6);
        layers.GetSplatCompositor().CreateSplatAt("red", {2, 3}, {5, 5}, 0, 0xFFFFFFFF, false, false, true,
                                                  false);
        return terrain;
    };
    // Two lambdas have two different types, so std::function gives them a common one.
    const std::function<std::unique_ptr<Dirt::Terrain>()> lands[] = {makeRoad,
                                                                     [] { return TestLand::Make(); }};
    for (const auto& make : lands)
    {
        const auto draw = [&](Dirt::Terrain& terrain) { Draw(terrain, {4, 24, -8}, {0, 0, 0}); };
        const auto seen = make();
        draw(*seen);
        const std::vector<uint32_t> whole = pixels;
        Dig(*seen, 1, 1, 1.5f);
        draw(*seen); // the next one shows the crater
        draw(*seen);
        EXPECT_EQ(CountHoles(), 0);
        // Makes sure that the crater is in view at all; otherwise the comparison below would mean
        // little.
        EXPECT_GT(CountChangesSince(whole), 500);

        const std::vector<uint32_t> dug = pixels;
        const auto unseen = make();
        Dig(*unseen, 1, 1, 1.5f);
        // This land was dug before its first frame, so it can hold nothing old, and it must look
        // the same as the one that was drawn before digging.
        unseen->PrepareChunks();
        draw(*unseen);
        EXPECT_LT(CountChangesSince(dug), 10);
    }
}

TEST_F(GroundFrame, KnowsTheWaterInSightAndFeedsTheStatistics)
{
    const auto terrain = TestLand::Make(257, 257, 8, 8);
    const Dirt::TT::TerrainTexture& texture = Dirt::TerrainPainting::Create(terrain->GetParts(), "default");
    Draw(*terrain, {0, 220, -1}, {0, 0, 0});
    Viz::Ground::WaterInSight water;
    ASSERT_TRUE(terrain->FindWater(camera, water));
    EXPECT_EQ(texture.GetWaterHeight(), water.level);
    ASSERT_FALSE(texture.GetWaterBoxes().empty());
    EXPECT_EQ(texture.GetWaterBounds().max.y, texture.GetWaterBoxes()[0].max.y);

    // On 8 x 8 chunks this one touches the origin, right under the camera that the view still
    // holds, so building has to paint it again.
    terrain->GetParts().terrainTexture->MarkChunkDirty(4, 4);
    terrain->BuildChunks(view, Height);
    EXPECT_GT(terrain->GetParts().statistics[Dirt::TerrainStatistics::TileRenderCalls], 0);

    // Looks up into the sky: water found for the earlier view must not linger.
    Draw(*terrain, {0, 220, -1}, {0, 400, 0});
    EXPECT_EQ(texture.GetWaterHeight(), 0);
    EXPECT_TRUE(texture.GetWaterBoxes().empty());
}

TEST_F(GroundFrame, LargeMapsCostNoMoreDraws)
{
    // 32 x 32 chunks are sixteen times as many as 8 x 8, yet both must stay under the same limit.
    // The lower bound rules out an empty frame.
    for (const uint32_t chunks : {8u, 32u})
    {
        const auto terrain = TestLand::Make(chunks * 32 + 1, chunks * 32 + 1, chunks, chunks);
        Draw(*terrain, {0, 60, -120}, {0, 0, 0});
        EXPECT_GT(cost.calls, 4u);
        EXPECT_LT(cost.calls, 30u) << chunks;
    }
}
