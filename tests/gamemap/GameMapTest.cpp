/*
 * Draws a GameMap into an offscreen window and reads the pixels back, so that places, colours and
 * layers are judged by what is seen. The fixture sets up window, device, a small map image and a
 * match on a ground of 512 x 256, in that order of need. A test changes the map, calls Draw and
 * then asks for colours by window fraction or by world place. The colours come from the last Draw,
 * so each change needs a new one before it can be seen.
 */
#include "gamemap/GameMap.h"

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "renderanim/image/Image.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/kits/world/TestGround.h"
#include "tests/kits/world/TestMatch.h"
#include "tests/support/Folders.h"

#include <gtest/gtest.h>

namespace
{
constexpr uint32_t Red = 0xFFFF0000, Green = 0xFF00FF00, Blue = 0xFF0000FF, White = 0xFFFFFFFF,
                   Black = 0xFF000000;

/// Twice as wide as long; the surface rises to the east.
class WideGround : public TestMatch::Ground
{
public:
    // The ground is centred on the origin: x runs from -256 to 256, z from -128 to 128, and the
    // height at x = 100 is 10.
    WideGround() : Ground(512, [](float x, float) { return x / 10; }) {}
    float GetWorldSizeZ() const override { return 256; }
    uint32_t GetMapSizeZ() const override { return 256; }
};

/// A map in a window of 400 x 400 pixels. Its image is red in the south and blue in the north, and green in
/// the north-east.
class GameMapTest : public testing::Test
{
protected:
    static constexpr int Side = 400;

    GameMapTest()
    {
        // Must come before the window is set up. The 0 keeps a driver that the environment has
        // already chosen.
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        Plat::Window::Setup();
        Plat::Window::SetWindowSize(0, 0, Side, Side);
        sp::Device::InspectDevices({});
        // A constructor cannot use ASSERT_TRUE, which returns from the function, so a failure here
        // is noted and the set-up goes on.
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}));
        sp::Device::Instance()->SetMode({.width = Side, .height = Side});

        ColourImage image(64, 32); // rows run north
        for (uint32_t i = 0; i < image.count; ++i)
        {
            // The row is i / 64 and the column i % 64: i = 1060 is row 16, column 36, so
            // north-east and green.
            const bool isNorth = i / 64 >= 16, isEast = i % 64 >= 32;
            image.data[i] = !isNorth ? Red : isEast ? Green : Blue;
        }
        // The image has to lie there before LoadMapTexture looks for it.
        Image::Save("test:field_map.tga", image);
        map = std::make_unique<GameMap>("test:field");
        map->SetScreenRect({0, 1, 0, 1}, 1);
        map->LoadMapTexture(8, 4);
    }
    ~GameMapTest() override
    {
        // The map goes while the device still exists, and the device before the window it draws
        // in. The match and the ground are members and go only after this body.
        map.reset();
        sp::Device::Shutdown();
        Plat::Window::Shutdown();
    }

    // A failed BeginFrame ends only this function; the calling test goes on with the pixels it had
    // before.
    void Draw()
    {
        sp::Device& device = *sp::Device::Instance();
        ASSERT_TRUE(device.BeginFrame());
        device.Clear(sp::ClearAll, Black, 1, 0);
        map->Render();
        int width = 0, height = 0;
        device.ReadBackBuffer(mPixels, width, height);
        device.EndFrame();
    }

    // Uses the zoom, pan and rotation of this moment, which must still be those of the last Draw.
    // The height of the place is given as 0.
    uint32_t GetColourAt(float worldX, float worldZ)
    {
        float x, y;
        map->WorldToMap({worldX, 0, worldZ}, x, y);
        map->MapToScreen(x, y);
        return GetColour(x, y);
    }

    /// Fractions of the window.
    uint32_t GetColour(float x, float y) const
    {
        // Alpha is filled up so that a pixel can equal the opaque constants. Both fractions must
        // stay below 1: (0.5, 0.25) is pixel 100 * 400 + 200 = 40200.
        return mPixels[size_t(int(y * Side) * Side + int(x * Side))] | 0xFF000000;
    }

    // The order of these members matters: the alias needs the folder's path and the match needs
    // the ground. They are destroyed the other way round, so the folder outlasts its alias.
    const TempFolder files;
    const TempAlias mData{"data", "repository", WrittenDataFolder(), 1, StreamRead};
    const TempAlias mTest{"test", "files", files.path};
    WideGround ground;
    TestMatch::Match match{&ground};
    std::unique_ptr<GameMap> map;

private:
    std::vector<uint32_t> mPixels;
};
}

TEST_F(GameMapTest, KeepsTheProportionsOfTheGround)
{
    // Both axes are divided by the longer side, 512, and y grows to the south: z = 128 gives -128
    // / 512 = -0.25. The height of the place plays no part.
    const struct
    {
        Math::Vector3f place;
        float x, y;
    } cases[] = {{{0, 0, 0}, 0, 0},
                 {{256, 0, 0}, 0.5f, 0},
                 {{0, 0, 128}, 0, -0.25f},
                 {{-128, 9, -64}, -0.25f, 0.125f}};
    for (const auto& test : cases)
    {
        float x = 9, y = 9;
        map->WorldToMap(test.place, x, y);
        EXPECT_FLOAT_EQ(x, test.x);
        EXPECT_FLOAT_EQ(y, test.y);
        Math::Vector3f back;
        map->MapToWorld({x, y}, back);
        EXPECT_NEAR(back.x, test.place.x, 0.6f); // the border itself is not ground
        EXPECT_NEAR(back.z, test.place.z, 0.6f);
        EXPECT_FLOAT_EQ(back.y, back.x / 10);
    }
    Math::Vector3f nearest;
    // A point far outside is brought back to half a unit within the border, and the height is that
    // of the ground there: 255.5 / 10 = 25.55.
    map->MapToWorld({9, -9}, nearest);
    EXPECT_EQ(nearest, (Math::Vector3f{255.5f, 25.55f, 127.5f}));
}

TEST_F(GameMapTest, FindsItsPlacesHoweverItIsTurned)
{
    map->SetZoom(9);
    EXPECT_EQ(map->GetZoom(), GameMap::GreatestZoom);
    map->SetZoom(0.8f);
    map->SetRotation(0.7f);
    map->SetPan(3, -0.1f);
    float x = 0, y = 0;
    map->GetPan(x, y);
    EXPECT_EQ(x, 0.5f); // as far as the border

    // Both calls overwrite x and y, so the values go to the screen and return. The map is a square
    // reaching 0.5 each way, which is why y = 0.3 is found although the ground ends at 0.25.
    x = -0.5f;
    y = 0.3f;
    map->MapToScreen(x, y);
    EXPECT_TRUE(map->ScreenToMap(x, y)); // the border belongs to the map
    EXPECT_NEAR(x, -0.5f, 1e-5f);
    EXPECT_NEAR(y, 0.3f, 1e-5f);
    x = 0.51f;
    map->MapToScreen(x, y);
    EXPECT_FALSE(map->ScreenToMap(x, y));
}

TEST_F(GameMapTest, ShowsTheGroundWithNorthUp)
{
    const auto check = [this](float x, float y, uint32_t colour) {
        Draw();
        EXPECT_EQ(GetColour(x, y), colour) << x << ' ' << y;
    };
    check(0.1f, 0.3f, Blue);
    check(0.9f, 0.3f, Green);
    check(0.1f, 0.7f, Red);
    check(0.1f, 0.2f, Black); // above the ground

    // Seen from the centre, (-0.4, -0.2) turns into (0.2, -0.4), so the blue from (0.1, 0.3) is
    // now at (0.7, 0.1).
    map->SetRotation(Math::HalfPi); // clockwise
    check(0.7f, 0.1f, Blue);
    check(0.7f, 0.9f, Green);
    check(0.3f, 0.5f, Red);
    map->SetRotation(0);

    map->SetLowDetailImage(true);
    check(0.1f, 0.3f, Blue);
}

TEST_F(GameMapTest, CellsDarkenWhatLiesBelow)
{
    const uint32_t fog = map->CreateLayer(0, 0);
    map->SelectGrid(fog);
    map->FillGrid(0);
    const uint32_t rows[2][8] = {{Black, Black, Black, Black}, {Black, Black, Black, Black}};
    // The rectangle begins outside the grid and is cut. The colours are looked up by the cell's
    // own position: cell 0 takes rows[0][0], Black; counted from the corner at -5 it would take
    // rows[0][5], which is 0.
    map->FillGridRect({rows[0], 8}, {-5, 3, 0, 1}); // the south-west
    map->SetGridCell(8, 0, Black);                  // outside
    Draw();
    EXPECT_EQ(GetColour(0.1f, 0.7f), Red); // not before the textures are told
    map->UpdateLayerTextures();
    Draw();
    EXPECT_EQ(GetColour(0.1f, 0.7f), Black);
    EXPECT_EQ(GetColour(0.9f, 0.7f), Red);
    EXPECT_EQ(GetColour(0.1f, 0.3f), Blue);

    map->DestroyLayer(fog);
    map->SetGridCell(0, 0, White); // nobody has it any more
    Draw();
    EXPECT_EQ(GetColour(0.1f, 0.7f), Red);
}

TEST_F(GameMapTest, ALaterCircleCoversAnEarlierOne)
{
    // The first circle is only an outline at radius 20, the second only a disc of 60. Drawing
    // discs first and outlines after them would let the black line show through at x = 20. Steps
    // of 0.5 are finer than a pixel, which covers 1.28 units.
    map->AddCircle({0, 0, 0}, 20, Black, true, false, true);
    map->AddCircle({0, 0, 0}, 60, White, false, true, true);
    Draw();
    for (float x = 0; x < 40; x += 0.5f)
    {
        EXPECT_EQ(GetColourAt(x, 1), White) << x;
    }
}

TEST_F(GameMapTest, MarksStandWhereTheirPlacesAre)
{
    map->AddPoint({128, 0, 64}, White, 4);
    map->AddCircle({-128, 0, -64}, 20, White, true, true, true);
    map->AddCircle({256, 0, 0}, 60, White, false, true, true); // half of it lies beyond the map
    // At full size x = 270 would fall at 1.03 of the window's width, outside the pixels; now it is
    // at 0.92.
    map->SetZoom(0.8f);
    Draw();
    EXPECT_EQ(GetColourAt(130, 62), White);
    EXPECT_EQ(GetColourAt(118, 64), Green);
    EXPECT_EQ(GetColourAt(-140, -64), White);
    EXPECT_EQ(GetColourAt(-155, -64), Red);
    EXPECT_EQ(GetColourAt(240, 0), White);
    // The circle reaches to 316, but it is cut off at the map's border at 256.
    EXPECT_EQ(GetColourAt(270, 0), Black);

    map->ClearPoints();
    map->ClearCircles();
    Draw();
    EXPECT_EQ(GetColourAt(130, 62), Green);
    EXPECT_EQ(GetColourAt(-140, -64), Red);
}

TEST_F(GameMapTest, OutlinesWhatTheCameraSees)
{
    struct FromAbove : MapCameraSource
    {
        const MathPrim::Camera& GetCamera() override { return camera; }
        Math::Vector3f GetFocus() override { return {0, 0, 0}; }
        MathPrim::Camera camera;
    } source;
    source.camera.SetFov(Math::Pi / 2);
    // The camera looks straight down from 100 above x = 30. Half of its 90 degrees reaches 100 to
    // each side at height 0, so the outline crosses at 30 - 100 = -70 and 30 + 100 = 130.
    source.camera.SetWorldTransform({{{1, 0, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 0}, {30, 100, 0, 1}}});
    // The map goes on using this local object, and the area below, in Render, so nothing may be
    // drawn after the test body ends.
    map->SetCameraSource(&source);
    map->AddLine({-200, 0, -100}, {-200, 0, 100}, White);
    // At z = 8, where isCrossed looks, the triangle spans x from about -247 to -210: it holds -220
    // but neither the line at -200 nor -180.
    const std::vector<MapVertex> area{
        {-250, 0, 0, White, 0, 0}, {-210, 0, 100, White, 0, 0}, {-210, 0, -100, White, 0, 0}};
    map->SetHighlight(&area, 0, "");
    const auto isCrossed = [this](float x) {
        return GetColourAt(x - 1, 8) == White || GetColourAt(x, 8) == White || GetColourAt(x + 1, 8) == White;
    };
    Draw();
    EXPECT_TRUE(isCrossed(-70));
    EXPECT_TRUE(isCrossed(130));
    EXPECT_FALSE(isCrossed(30));
    EXPECT_TRUE(isCrossed(-200));
    EXPECT_TRUE(isCrossed(-220)); // inside the area
    EXPECT_FALSE(isCrossed(-180));
}

TEST_F(GameMapTest, ManyMarksCostAsManyCallsAsOne)
{
    const auto countDraws = [this](int marks, int circles) {
        map->ClearPoints();
        map->ClearCircles();
        for (int i = 0; i < marks; ++i)
        {
            map->AddPoint({float(i), 0, 0}, White);
            map->AddIcon({0, 0, float(i)}, White, 1);
        }
        for (int i = 0; i < circles; ++i)
        {
            map->AddCircle({0, 0, float(i)}, 3, White, true, true, true);
        }
        std::vector<sp::Device::DrawRecord> draws;
        sp::Device::Instance()->SetRecorder(&draws);
        Draw();
        // The recorder points to a local vector and must be taken away before that is gone.
        sp::Device::Instance()->SetRecorder(nullptr);
        return draws.size();
    };
    // Points and icons are drawn together, however many there are, while each circle costs its own
    // two calls.
    EXPECT_EQ(countDraws(300, 0), countDraws(1, 0));
    EXPECT_EQ(countDraws(1, 5), countDraws(1, 0) + 2 * 5) << "a circle's disc and its outline";
}

// Without the fixture there is no window, device, ground or image, and the screen rectangle has no
// size to divide by. MapToWorld then sets x and z to 0 and leaves the height as it was.
TEST(GameMap, AsksForNothingThatIsNotThere)
{
    World::SetCurrent(nullptr);
    GameMap map("test:nothing");
    map.SetScreenRect({0, 0, 0, 0}, 1);
    map.LoadMapTexture(4, 4);
    map.SelectGrid(map.CreateLayer(0, 0));
    map.FillGrid(White);
    map.Render();
    Math::Vector3f place{1, 2, 3};
    map.MapToWorld({1, 1}, place);
    EXPECT_EQ(place, (Math::Vector3f{0, 2, 0}));
}
