/*
 * Draws whole frames of a match and reads single pixels back to check terrain, player colours,
 * weather, shadows, debug drawing and large screenshots. Places in the world are projected with
 * the camera of the last Look, so camera and frame have to belong together. The shadow tests put a
 * tank with its side to the sun and compare the ground behind it with lit ground. Settings for
 * shadows and views are global, and the tests that change them set them back at their end.
 */
#include "SceneFixture.h"
#include "kits/world/Player.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/ViewSwitches.h"
#include "scene/ShadowScene.h"
#include "scene/SuperScreenshot.h"
#include "scene/camera/CameraMan.h"
#include "scene/weather/RainSplashes.h"
#include "ui/DebugRenderProxyImp.h"

namespace
{
/// Red, green and blue, each from 0 to 255.
struct Rgb
{
    // Takes the channels from a pixel and drops the highest byte: 0xFF3A62C8 becomes 58, 98, 200.
    explicit Rgb(uint32_t pixel) : r(int(pixel >> 16 & 255)), g(int(pixel >> 8 & 255)), b(int(pixel & 255)) {}
    int r, g, b;
};

constexpr float TankReach = 1.6f; // from its middle to its side

class FrameTest : public SceneGame
{
protected:
    void SetUp() override { StartDevice(true); }

    // Reads the frame anew for each call. Where many places are looked up in one frame, the
    // overload that takes the frame saves that.
    Rgb GetColourAt(const Math::Vector3f& place) { return GetColourAt(place, ReadFrame()); }

    Rgb GetColourAt(const Math::Vector3f& place, const std::vector<uint32_t>& frame) const
    {
        Math::Vector3f seen;
        camera.WorldToNdc(place, seen);
        // The vertical axis points up in the projection and down in the rows of the frame, hence 1
        // - seen.y.
        const auto x = size_t((seen.x + 1) / 2 * Width), y = size_t((1 - seen.y) / 2 * Height);
        return Rgb(frame.at(y * Width + x));
    }

    // Clears only the shadow bit, so the objects stay visible and a changed pixel can only come
    // from their shadows. The new mask takes effect with ApplyMask.
    static void TakeAllShadowsAway()
    {
        for (Viz::Object* object : Viz::Manager::Get()->GetObjects())
        {
            Viz::Record& record = Viz::Manager::Get()->GetRecord(object->index);
            record.renderMask &= ~Viz::Record::InShadows;
            record.ApplyMask();
        }
    }

    /// Share of the frame.
    template<class F> static float Count(const std::vector<uint32_t>& frame, F&& isCounted)
    {
        // A value from 0 to 1, which keeps the thresholds independent of the frame's size.
        return float(std::count_if(frame.begin(), frame.end(),
                                   [&](uint32_t pixel) { return isCounted(Rgb(pixel)); })) /
               float(frame.size());
    }
};

TEST_F(FrameTest, ABattleOnHillsIsSeenFromAllHeights)
{
    // Must be set before the match starts, as the terrain is made then.
    scenery.hilly = true;
    StartMatch();
    const PlayerManager& players = match->GetWorld().GetPlayerManager();
    ra::RegisterPlayerColour(0, players.GetPlayerAt(0)->GetID(), 0xFF3A62C8, 0);
    ra::RegisterPlayerColour(1, players.GetPlayerAt(1)->GetID(), 0xFFC43A30, 0);
    match->Play(8 * 60);

    CameraMan man;
    ASSERT_TRUE(man.LoadSettings("data:camera.lua"));
    man.ResetToDefault();
    man.SetAspect(float(Height) / Width);
    man.FitWorld(match->GetWorld().GetTerrain());
    view->currentCamera = &man;
    // Sets the whole view first and then snaps to it, so that the frame shows the final place and
    // not one on the way there.
    const auto look = [&](float x, float z, float distance, float declination) {
        man.GetFocus({x, 0, z});
        man.SetDistance(distance);
        man.SetDeclination(declination);
        man.SnapToTarget();
        man.Update(0.02f);
        DrawFrame();
        return ReadFrame();
    };
    const auto isGround = [](Rgb c) { return c.g > c.b + 15; };
    // Ratios between the channels hold in light and shade alike. The red player's 196, 58, 48
    // passes, since 196 is more than twice 58; the blue one's 58, 98, 200 passes the next test in
    // the same way.
    const auto isRed = [](Rgb c) { return c.r > 100 && c.r > 2 * c.g && c.r > 2 * c.b; };
    const auto isBlue = [](Rgb c) { return c.b > 80 && c.b > 2 * c.r; };

    EXPECT_GT(Count(look(0, 0, 60, 0.6f), isGround), 0.8f);
    const std::vector<uint32_t> atRed = look(-88, -88, 38, 0.87f);
    EXPECT_GT(Count(atRed, isRed), 0.001f);
    // The blue player's things are at the opposite corner, so none of that colour may show up
    // here.
    EXPECT_EQ(Count(atRed, isBlue), 0);
    const std::vector<uint32_t> atBlue = look(60, 60, 15, 0.3f);
    EXPECT_GT(Count(atBlue, isBlue), 0.001f);
    EXPECT_GT(Count(atBlue, [](Rgb c) { return c.r > 190 && c.g > 190 && c.b > 190; }), 0.05f)
        << "a hazy horizon";

    ASSERT_TRUE(match->scene->GetAtmosphere()->Load("data:art/scenarios/presets/atmosphere/rain", 0));
    // The splashes need some frames to gather before they are counted.
    for (int i = 0; i < 20; ++i)
    {
        DrawFrame();
    }
    EXPECT_GT(view->GetRainSplashes().GetCount(), 50u);
    ReadFrame();
}

TEST_F(FrameTest, ATankThrowsAShadowAwayFromTheSun)
{
    StartMatch();
    const Math::Vector3f sun = match->scene->GetAtmosphere()->GetDirectionToSun();
    Entity* tank =
        match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 62},
                                      Math::Normalize(Math::Vector2f{-sun.z, sun.x})); // its side to the sun
    const Math::Vector3f away = Math::Normalize(Math::Vector3f{-sun.x, 0, -sun.z});
    // Measured from the tank's middle: 1.6 to its side and 0.6 beyond, so 2.2 into the shadow. The
    // place to compare with is 3.1 away on the sunny side.
    const Math::Vector3f behind = tank->GetPosition() + away * (TankReach + 0.6f);
    const Math::Vector3f before = tank->GetPosition() - away * (TankReach + 1.5f);
    Look(tank->GetPosition() + Math::Vector3f{0, 25, -1}, tank->GetPosition());
    DrawFrame();
    const int shaded = GetColourAt(behind).g, lit = GetColourAt(before).g;
    // Less than three quarters of the light, in whole numbers: with 100 in the sun the shadow may
    // have at most 74.
    EXPECT_LT(shaded * 4, lit * 3);

    TakeAllShadowsAway();
    DrawFrame();
    EXPECT_GT(GetColourAt(behind).g * 3, shaded * 4) << "what is not in the shadow view throws none";
    // The sunny side must stay as it was, which shows that only the shadow has gone.
    EXPECT_NEAR(GetColourAt(before).g, lit, 2);
}

TEST_F(FrameTest, TheNearMapHasTheShadowsThatTheFarOneLeavesOut)
{
    StartMatch();
    const Math::Vector3f sun = match->scene->GetAtmosphere()->GetDirectionToSun();
    const Entity* tank = match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 62},
                                                       Math::Normalize(Math::Vector2f{-sun.z, sun.x}));
    const Math::Vector3f away = Math::Normalize(Math::Vector3f{-sun.x, 0, -sun.z});
    const Math::Vector3f behind = tank->GetPosition() + away * (TankReach + 0.6f);
    Look(tank->GetPosition() + away * 14 + Math::Vector3f{0, 4, 0}, tank->GetPosition());
    // The far map starts at 70, while the place is only about 12.5 from the eye, so it is lit
    // although the tank stands next to it.
    ShadowSettings::Get().farMap = {true, 70, 90};
    DrawFrame();
    const int lit = GetColourAt(behind).g;

    // The range from 0 to 30 includes the place, and now the shadow has to appear.
    ShadowSettings::Get().nearMap = {true, 0, 30};
    DrawFrame();
    EXPECT_LT(GetColourAt(behind).g * 4, lit * 3);
    ShadowSettings::Get() = {};
}

TEST_F(FrameTest, TheEdgeOfAShadowStandsStillWhileTheCameraMoves)
{
    StartMatch();
    ShadowSettings::Get().resolution = 128; // coarse enough to tell a texel from a pixel
    const Math::Vector3f sun = match->scene->GetAtmosphere()->GetDirectionToSun();
    const Entity* tank =
        match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 62},
                                      Math::Normalize(Math::Vector2f{-sun.z, sun.x})); // its side to the sun
    const Math::Vector3f away = Math::Normalize(Math::Vector3f{-sun.x, 0, -sun.z});
    // Returns the distance from the tank's side at which the shadow ends. The direction of view is
    // the same for each eye, so the camera only shifts and does not turn.
    const auto findEdge = [&](Math::Vector3f eye) {
        Look(eye, eye + Math::Vector3f{0, -25, 1});
        DrawFrame();
        const std::vector<uint32_t> frame = ReadFrame();
        const auto getBrightness = [&](float distance) {
            return GetColourAt(tank->GetPosition() + away * (TankReach + distance), frame).g;
        };
        // Halfway between a point in the shadow and one in the sun: 40 and 100 give 70.
        const int middle = (getBrightness(0.3f) + getBrightness(6)) / 2;
        float distance = 0.3f;
        // Goes outwards in steps of 0.05. Without an edge it stops at about 6, which the check for
        // less than 5 then refuses.
        while (distance < 6 && getBrightness(distance) < middle)
        {
            distance += 0.05f;
        }
        return distance;
    };
    const Math::Vector3f above = tank->GetPosition() + Math::Vector3f{0, 25, -1};
    const float edge = findEdge(above);
    EXPECT_GT(edge, 0.5f);
    EXPECT_LT(edge, 5);
    for (int i = 1; i <= 8; ++i)
    {
        // The shifts add up to 1.04 and 0.72, by parts of a texel and of a pixel. The edge may
        // differ by two steps of the search and a little rounding.
        EXPECT_NEAR(findEdge(above + Math::Vector3f{0.13f, 0, 0.09f} * float(i)), edge, 0.11f) << i;
    }
    ShadowSettings::Get().resolution = 0;
}

TEST_F(FrameTest, WhatStandsOutOfSightTowardsTheSunThrowsItsShadowIntoTheFrame)
{
    StartMatch();
    ra::Atmosphere& atmosphere = *match->scene->GetAtmosphere();
    // Set before the direction is read, because the tank's facing and the places below are derived
    // from it.
    atmosphere.SetSunDirection(12, 30);
    const Math::Vector3f sun = atmosphere.GetDirectionToSun();
    const Entity* tank =
        match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 62},
                                      Math::Normalize(Math::Vector2f{-sun.z, sun.x})); // its side to the sun
    const Math::Vector3f away = Math::Normalize(Math::Vector3f{-sun.x, 0, -sun.z});
    const Math::Vector3f seen = tank->GetPosition() + away * (TankReach + 4);
    // From 4 above, almost straight down at a place 5.6 from the tank's middle, so the tank itself
    // is out of the frame. The 0.1 keeps the view from being exactly vertical.
    Look(seen + Math::Vector3f{0, 4, -0.1f}, seen);
    DrawFrame();
    const int shaded = GetColourAt(seen).g;
    TakeAllShadowsAway();
    DrawFrame();
    // Without the shadow the place has to be more than a fifth brighter: from 50 to above 60.
    EXPECT_GT(GetColourAt(seen).g * 5, shaded * 6);
}

TEST_F(FrameTest, DebugDrawingLiesWhereTheCameraSeesIt)
{
    StartMatch();
    Look({0, 40, -40}, {0, 0, 0});
    DrawFrame();
    DebugRenderProxyImp drawing;
    // Has to come before the draw call, which reaches the proxy through this registration.
    DebugRender::Register(&drawing);
    const Math::Vector3f place{12, 15, -10};
    DebugRender::Draw(DebugRender::Sphere{place, 2, 0xFFFF00FF}, "test");
    ASSERT_TRUE(device->BeginFrame());
    // Black everywhere, so that red at the sphere and none at the origin can only come from the
    // debug drawing.
    device->Clear(sp::ClearAll, 0xFF000000, 1, 0);
    static_cast<WorldScene*>(SceneList::Get()->FindScene("WorldScene"))->DisplayDebugDrawing();
    // The proxy is a local object, so it is taken off before it goes out of scope.
    DebugRender::Unregister(&drawing);
    std::vector<uint32_t> frame;
    int width = 0, height = 0;
    ASSERT_TRUE(device->ReadBackBuffer(frame, width, height));
    EXPECT_EQ(GetColourAt(place, frame).r, 255);
    EXPECT_EQ(GetColourAt({0, 0, 0}, frame).r, 0);
}

TEST_F(FrameTest, ALargeScreenshotConsistsOfTiles)
{
    StartMatch();
    Look({0, 40, -40}, {0, 0, 0});
    DrawFrame();
    // Sends the pictures to the test's own folder, where they are loaded from below.
    const TempAlias screen("screen", "test", files.path);
    ViewSwitches::Get().superScreenshotTiles = 2;
    ASSERT_TRUE(device->BeginFrame());
    auto* world = static_cast<WorldScene*>(SceneList::Get()->FindScene("WorldScene"));
    ASSERT_NE(world, nullptr);
    EXPECT_TRUE(SuperScreenshot::Capture(*world, "large"));
    // No interval is set yet, so this call must not write a picture.
    SuperScreenshot::CaptureWhenDue();
    EXPECT_FALSE(Image::Load("screen:Timed_Row 0_Col 0.tga", IT_Colour32)) << "only when it was asked for";
    ViewSwitches::Get().screenshotInterval = 1;
    SuperScreenshot::CaptureWhenDue();
    // Back to 0, which turns the timed pictures off for later tests.
    ViewSwitches::Get().screenshotInterval = 0;
    EXPECT_TRUE(Image::Load("screen:Timed_Row 0_Col 0.tga", IT_Colour32));
    device->EndFrame();
    const std::unique_ptr<Image> tile = Image::Load("screen:large_Row 1_Col 0.tga", IT_Colour32);
    ASSERT_TRUE(tile);
    // A tile is as wide as the whole frame, so two tiles a side make a picture of twice the width.
    EXPECT_EQ(tile->Width(), uint32_t(Width));
    ViewSwitches::Get().superScreenshotTiles = 4;
}
}
