/*
 * Drives the game camera over artificial hills, either by calling its setters or by sending input
 * events through the key handler, and checks where target, eye and matrices end up. Time passes
 * only in Run, which steps the camera frame by frame and checks in each frame that the eye stays
 * above the ground. Other tests cover limits, saved views, placing from a given transform, random
 * values as a script might set them, and the settings file.
 */
#include <random>

#include <gtest/gtest.h>

#include "kits/calc/Vector.h"
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "scene/camera/CameraKeyHandler.h"
#include "scene/camera/CameraMan.h"
#include "world/FlatGround.h"

#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

namespace
{
using Math::Vector3f;

/// Hills of 20 units height, steeper than any map's.
class Hills : public FlatGround
{
public:
    // The map spans 256 by 256 around the origin, so its border is at 128 on either side.
    Hills() : FlatGround(256, 256) {}
    float GetSurfaceHeight(float x, float z) const override
    {
        // The height stays between 0 and 20. The slope along x reaches 10 * 0.15 = 1.5, and along
        // z 10 * 0.12 = 1.2.
        return 10 + 10 * std::sin(x * 0.15f) * std::cos(z * 0.12f);
    }
};

// Gives each test a camera with the settings from the data folder, reset to its defaults and
// fitted to the hills. The members exist before the constructor's body runs, so the data alias is
// in place when the settings are loaded.
class CameraTest : public testing::Test
{
protected:
    CameraTest()
    {
        Plat::ResetForTest();
        EXPECT_TRUE(camera.LoadSettings("Data:camera.lua"));
        camera.ResetToDefault();
        camera.FitWorld(&hills);
    }

    // Stands in for the player's key bindings. The map is static, so the returned pointers stay
    // valid between calls; an action without a binding gives null.
    static const std::vector<std::vector<Plat::InputKey>>* FindBindings(int action)
    {
        static const std::map<int, std::vector<std::vector<Plat::InputKey>>> bindings = {
            {2, {{Plat::Key_Backspace}}}, {4, {{Plat::Key_Alt}}},    {9, {{Plat::Key_MouseMiddle}}},
            {10, {{Plat::Key_Left}}},     {11, {{Plat::Key_Right}}}, {12, {{Plat::Key_Up}}},
            {13, {{Plat::Key_Down}}}};
        const auto place = bindings.find(action);
        return place != bindings.end() ? &place->second : nullptr;
    }

    // Runs whole frames, for example 15 for 0.25 seconds at 60 frames per second. Held keys are
    // applied before the update, so they count in the same frame. A failed assertion ends only
    // this function and not the test that called it.
    void Run(float seconds, float framesPerSecond = 60)
    {
        for (int i = 0; i < int(seconds * framesPerSecond); ++i)
        {
            camera.UpdateKeyScroll();
            camera.Update(1 / framesPerSecond);
            const float above = camera.eye.y - hills.GetSurfaceHeight(camera.eye.x, camera.eye.z);
            ASSERT_GT(above, 1.0f) << "in the ground at " << camera.eye.x << ", " << camera.eye.z;
        }
    }

    // Passes one event to the camera as the input system would and returns whether the camera took
    // it.
    bool Send(int type, Plat::InputKey key, float x = 0, float y = 0, float wheel = 0)
    {
        Plat::InputEvent event;
        event.type = type;
        event.key = key;
        event.x = x;
        event.y = y;
        event.wheel = wheel;
        return camera.HandleKey(event, keys);
    }

    // The third row of the transform is the direction of view.
    Vector3f GetForward() const
    {
        const Math::Vector4f& row = camera.transform.row[2];
        return {row.x, row.y, row.z};
    }

    Fault::TestLog log;
    TempAlias game{"data", "game", WrittenDataFolder()};
    // Declared before the camera, which gets its address, and therefore destroyed after it.
    Hills hills;
    CameraMan camera;
    CameraCL second;
    CameraKeyHandler keys{second, &FindBindings};
};

TEST_F(CameraTest, ScrollsOverHillsAndStopsAtTheBorder)
{
    // Lets the camera settle first, so that the way measured later comes from the key alone.
    Run(0.5f);
    const Vector3f start = camera.target;
    Send(Plat::InputEvent::Press, Plat::Key_Up);
    EXPECT_EQ(keys.mode, CameraKeyHandler::Scrolling);
    // The key stays held during this time, and still the target must not move.
    camera.controllerFlag = false; // a cinematic has it
    Run(0.25f);
    EXPECT_EQ(Math::Length(camera.target - start), 0);
    camera.controllerFlag = true;
    Run(0.25f);
    const Vector3f way = camera.target - start;
    EXPECT_GT(Math::Dot(way, GetForward()), 3) << "up is forward";
    // Twenty seconds are enough to reach the border in both directions, where the target stops in
    // the corner at 128, 128.
    Run(20);
    EXPECT_NEAR(camera.target.x, 128, 0.01f);
    EXPECT_NEAR(camera.target.z, 128, 0.01f);
    Send(Plat::InputEvent::Release, Plat::Key_Up);
    EXPECT_EQ(keys.mode, CameraKeyHandler::Idle);

    const Vector3f corner = camera.target;
    Run(1);
    EXPECT_EQ(Math::Length(camera.target - corner), 0);
}

TEST_F(CameraTest, NeverDipsIntoTheGround)
{
    camera.SetDeclination(0);
    for (int i = 0; i < 40; ++i) // the lowest and nearest view, all around, over the steepest slopes
    {
        // Even rounds look from 60 and odd ones from 15, so the distance changes along with place
        // and direction.
        camera.SetDistance(i % 2 ? 15 : 60);
        camera.SetOrbit(float(i));
        // The remainders spread the places over -120 to 119, inside the border. Round 1, for
        // instance, goes to -83, -67. The check itself is in Run.
        camera.GetFocus({float(i * 37 % 240 - 120), 0, float(i * 53 % 240 - 120)});
        Run(0.4f);
    }
}

TEST_F(CameraTest, MovesTheSameAtAnyFrameRate)
{
    Vector3f places[2];
    for (int i = 0; i < 2; ++i)
    {
        // Both rounds must start from the same view at rest, or the second would begin where the
        // first one ended.
        camera.GetFocus({0, 0, 0});
        camera.ResetToDefault();
        camera.SnapToTarget();
        camera.GetFocus({40, 0, 30});
        camera.SetDistance(20);
        // 6 frames in the first round and 24 in the second cover the same 0.2 seconds. The move is
        // still under way then, which is when a dependence on the frame rate would show.
        Run(0.2f, i ? 120.0f : 30.0f);
        places[i] = camera.eye;
    }
    EXPECT_LT(Math::Length(places[0] - places[1]), 1.5f);
    Run(2);
    const Vector3f rest = camera.eye;
    Run(0.5f);
    EXPECT_LT(Math::Length(camera.eye - rest), 0.01f) << "comes to rest";
}

TEST_F(CameraTest, TheWheelZoomsWithinTheLimits)
{
    const float before = camera.distance;
    Send(Plat::InputEvent::Wheel, Plat::Key_WheelUp, 0, 0, 1);
    const float step = before - camera.distance;
    EXPECT_GT(step, 2);
    for (int i = 0; i < 50; ++i)
    {
        Send(Plat::InputEvent::Wheel, Plat::Key_WheelUp, 0, 0, 1);
    }
    // The distance is cut to the limit exactly, however many steps follow.
    EXPECT_EQ(camera.distance, 15);
    for (int i = 0; i < 50; ++i)
    {
        Send(Plat::InputEvent::Wheel, Plat::Key_WheelDown, 0, 0, -1);
    }
    EXPECT_EQ(camera.distance, 85);
    camera.zoom = false;
    // Turned towards the near side, because at the far limit a step outwards would change nothing
    // anyway.
    Send(Plat::InputEvent::Wheel, Plat::Key_WheelUp, 0, 0, 1);
    EXPECT_EQ(camera.distance, 85);
}

TEST_F(CameraTest, AHeldKeyTurnsTheCameraWithTheMouse)
{
    const float orbit = camera.orbit, declination = camera.declination;
    EXPECT_FALSE(Send(Plat::InputEvent::Move, Plat::Key_None, 0.1f, 0))
        << "the HUD's, as long as nothing is held";
    EXPECT_TRUE(Send(Plat::InputEvent::Press, Plat::Key_Alt));
    Send(Plat::InputEvent::Move, Plat::Key_None, 0.1f, 0.02f);
    EXPECT_GT(camera.orbit, orbit + 0.2f);
    EXPECT_GT(camera.declination, declination);
    // 100 moves of 0.1 go far beyond the limit of 80 degrees, about 1.396 in radians.
    for (int i = 0; i < 100; ++i)
    {
        Send(Plat::InputEvent::Move, Plat::Key_None, 0, 0.1f);
    }
    EXPECT_NEAR(camera.declination, 80 * Math::TwoPi / 360, 0.001f);
    Send(Plat::InputEvent::Release, Plat::Key_Alt);
    EXPECT_EQ(keys.mode, CameraKeyHandler::Idle);

    Send(Plat::InputEvent::Press, Plat::Key_Backspace);
    EXPECT_NEAR(camera.orbit, orbit, 0.001f);
    EXPECT_EQ(Plat::Input::GetCursorVisibilityCount(), 1) << "hidden as often as shown";
}

TEST_F(CameraTest, ReproducesTheTransformThatItIsPlacedFrom)
{
    // With validation on, the camera could correct its position and would no longer match the
    // given transform.
    camera.validatePosition = false;
    for (int i = 0; i < 20; ++i)
    {
        const Vector3f eye{float(i * 17 % 50), 30 + float(i), float(i * 29 % 60)};
        // Round 0 looks straight down from height 30 to 20, parallel to the up vector, where the
        // orbit cannot be told from the direction of view alone. Round 1 looks from 17, 31, 29 to
        // 41, 3, -33.
        const Vector3f target =
            i == 0 ? eye - Vector3f{0, 10, 0} : Vector3f{float(i * 41 % 70), 3, float(i * 7 % 30) - 40};
        const Math::Matrix43f wanted = Matrix43::LookAt(eye, target, {0, 1, 0});
        camera.PlaceFromTransform(wanted);
        for (int row = 0; row < 4; ++row)
        {
            const Math::Vector4f& got = camera.transform.row[row];
            EXPECT_LT(Math::Length(Vector3f{got.x, got.y, got.z} - wanted.row[row]), 0.01f)
                << i << ", row " << row;
        }
    }
}

TEST_F(CameraTest, LimitsReplaceEachOtherAndCanBeLifted)
{
    // A box around 50, 50 that reaches 10 along x and 5 along z. The origin is therefore moved to
    // its nearest corner, 50 - 10 = 40 and 50 - 5 = 45.
    camera.FocusOnPosition({{50, 50}, {10, 5}, {1, 0}, {0, 1}});
    camera.GetFocus({0, 0, 0});
    EXPECT_EQ(camera.target.x, 40);
    EXPECT_EQ(camera.target.z, 45);
    // The circle replaces the box and acts at once: the target lands 10 from the entity without
    // another call of GetFocus.
    camera.FocusOnEntity({{-60, 0, 0}, 10});
    EXPECT_NEAR(std::hypot(camera.target.x + 60, camera.target.z), 10, 0.01f);
    camera.Unclamp();
    camera.GetFocus({0, 0, 0});
    EXPECT_EQ(camera.target.x, 0);
}

TEST_F(CameraTest, SavedViewsComeBackInReverse)
{
    camera.GetFocus({10, 0, 0});
    camera.PushState();
    camera.GetFocus({20, 0, 0});
    camera.SetDistance(20);
    camera.PushState();
    camera.GetFocus({30, 0, 0});
    camera.PopState();
    EXPECT_EQ(camera.target.x, 20);
    EXPECT_EQ(camera.distance, 20);
    camera.PopState();
    // The first of these two calls brings back the view at 10. The other finds nothing saved and
    // must leave the view alone.
    camera.PopState();
    EXPECT_EQ(camera.target.x, 10);
    EXPECT_EQ(camera.distance, 50);
    // Nothing is saved at this point, so the exception comes from the mode and not from the number
    // of saved views.
    camera.mode = 5;
    EXPECT_THROW(camera.PushState(), dbFatalError);
}

TEST_F(CameraTest, WhateverAScriptSetsTheViewStaysANumber)
{
    constexpr float numbers[] = {0, 1, -1, 1e-5f, 0.5f, 30, -30, 1e5f, -1e5f}; // as far as a script's may be
    // Starts from the default seed, so a failure comes again in the same round.
    std::minstd_rand random;
    const auto pick = [&] { return numbers[random() % std::size(numbers)]; };
    const auto isNumber = [](const Math::Matrix4f& matrix) {
        return std::ranges::all_of(matrix.row, [](const Math::Vector4f& row) {
            return std::isfinite(row.x) && std::isfinite(row.y) && std::isfinite(row.z) &&
                   std::isfinite(row.w);
        });
    };
    // The settings are not reset between rounds, so odd values pile up and meet in combinations
    // that a single change would not reach.
    for (int i = 0; i < 20'000; ++i)
    {
        const size_t changed = random() % CameraOperator::ValueCount;
        camera.values[changed] = pick();
        camera.validatePosition = random() % 4 != 0;
        camera.slideOverride = {random() % 4 == 0, pick()};
        camera.autoRotate = {random() % 4 == 0, {pick(), pick(), pick()}, pick(), pick(), pick(), 0};
        camera.SetDistance(pick());
        camera.SetOrbit(pick());
        camera.SetDeclination(pick());
        camera.GetFocus({pick(), pick(), pick()});
        // The wheel turns by -1, 0 or 1.
        Send(Plat::InputEvent::Wheel, Plat::Key_WheelUp, 0, 0, float(random() % 3) - 1);
        camera.Update(1 / 60.0f);
        ASSERT_TRUE(isNumber(camera.transform) && isNumber(camera.view) && isNumber(camera.projection))
            << "after " << i << " changes, the last one of " << CameraOperator::Settings[changed].name;
        // Equal or swapped distances would make the projection degenerate.
        ASSERT_GT(camera.farDistance, camera.nearDistance);
    }
}

TEST(CameraSettings, AFileChangesOnlyWhatItNames)
{
    Fault::TestLog log;
    TempFolder data;
    const TempAlias alias("data", "test", data.path);
    CameraOperator camera;
    EXPECT_EQ(camera.values[CameraOperator::FieldOfView], 90);
    EXPECT_EQ(camera.values[CameraOperator::PanMaxSpeedScalar], 2);
    // Text where a number is expected reads as 0, and an unknown name does not make the load fail.
    data.Write("camera.lua", "DistMax = 40000 DistMin = 'none' Nothing = 5");
    EXPECT_TRUE(camera.LoadSettings("Data:camera.lua"));
    EXPECT_EQ(camera.values[CameraOperator::DistMax], 40000);
    EXPECT_EQ(camera.values[CameraOperator::DistMin], 0);
    // A file with a syntax error and a missing one both report failure and keep the value read
    // before.
    data.Write("camera.lua", "DistMax = = 3");
    EXPECT_FALSE(camera.LoadSettings("Data:camera.lua"));
    EXPECT_FALSE(camera.LoadSettings("Data:nothing.lua"));
    EXPECT_EQ(camera.values[CameraOperator::DistMax], 40000);
}
}
