/*
 * Checks the visuals of a running match: that they take new settings, keep to the simulation's
 * time, let go of a locked camera, and show units that obey the mouse. Small helpers are hooked
 * into Viz::Manager, a factory whose objects remember what they were given and an observer that
 * adds up time. Each test makes a Screen and then a match, in this order, so that the match is
 * destroyed first.
 */
#include "SeenMatch.h"
#include "kits/core/SystemConfig.h"
#include "scene/GameView.h"
#include "scene/ShaderStats.h"
#include "scene/weather/RainSplashes.h"
#include "viz/Manager.h"

namespace
{
/// Knows who lets it rain.
struct WetObject : Viz::Object
{
    using Object::Object;
    // Keeps the latest maker, so that a test can compare it with the one now in use.
    void SetRainSplashes(ra::RainSplashesIntersectionInterface* maker) override { splashes = maker; }
    ra::RainSplashesIntersectionInterface* splashes = nullptr;
};

struct WetFactory : Viz::Factory
{
    // Name and matrix don't matter here; the index alone is handed on.
    Viz::Object* CreateObject(const char*, int index, int, const Math::Matrix43f&) override
    {
        return new WetObject(index);
    }
    // Belongs to the new in CreateObject; the two must be changed together.
    void DestroyObject(Viz::Object* object) override { delete object; }
};
}

TEST(MatchVisuals, AnswersNewSettingsInTheMiddleOfAMatch)
{
    TestGame::Get();
    const Screen screen;
    // The settings may already be in use by others in this process. What this test didn't start it
    // must not shut down.
    const bool isNew = !SystemConfig::IsInitialized();
    if (isNew)
    {
        SystemConfig::Initialize();
    }
    {
        // In a block of its own, so that the match is closed before the settings are shut down.
        SeenMatch match;
        match.Start();
        match.Load();
        Viz::Manager& manager = *Viz::Manager::Get();
        manager.RegisterFactory(new WetFactory, "wet");
        // The cast holds because WetFactory is registered for "wet" and makes nothing but
        // WetObjects.
        const auto* object = static_cast<WetObject*>(manager.CreateObject("wet", Math::Identity43));
        for (const char* setting : {"Shadows", "Reflections", "PostProcessing", "RainDetail"})
        {
            // Each setting is turned off and then on, and left at 1 for the next.
            for (const uint32_t value : {0u, 1u})
            {
                SystemConfig::SetSetting(Dictionary::Instance().GetKey(setting), value);
                match.RunFrame();
                // A new setting may replace parts of the view. The object must know the splashes
                // of the present view after a single frame; an address from before the change
                // fails.
                EXPECT_EQ(object->splashes, &match.game.GetVis()->GetView()->GetRainSplashes()) << setting;
            }
        }
        match.ReadFrame();
    }
    if (isNew)
    {
        SystemConfig::Shutdown();
    }
}

TEST(MatchVisuals, TheyNeverRunAheadOfTheSimulation)
{
    struct Clock : Viz::Observer
    {
        void OnObjectAdded(Viz::Object&) override {}
        void OnObjectRemoved(Viz::Object&) override {}
        // Adds up the time the visuals were given, to compare with the time that was simulated.
        void Update(float step) override { seconds += step; }
        float seconds = 0;
    };
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    match.Start();
    match.Load();
    // The match gets going before the clock is hooked in, so the start isn't counted.
    match.RunSeconds(0.5f);
    Clock clock;
    Viz::Manager::Get()->AddObserver(&clock);
    match.game.RequestPause(true, true);
    match.RunSeconds(2);
    // One step may still come through after the pause is asked for, but not more, though 2 seconds
    // are run.
    EXPECT_LE(clock.seconds, World::FrameSeconds);
    match.game.RequestPause(false, true);
    match.RunSeconds(1);
    // The sum may contain that one step from before and lose a little when the match goes on,
    // hence the margin of 2.5 steps.
    EXPECT_NEAR(clock.seconds, 1, 2.5f * World::FrameSeconds);
}

TEST(MatchVisuals, ALockedCameraIsFreeForTheNextPlayer)
{
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    match.Start();
    match.Load();
    CameraMan& camera = MatchCamera::Get()->man;
    Entity* soldier = match.game.GetLocalPlayer()->GetSquads().at(0)->GetEntities().at(0);
    // Tries to pull the camera to the middle of the world and tells how far from the soldier it
    // ends up. A lock shows by the camera staying with him.
    const auto getDistance = [&] {
        camera.GetFocus({0, 0, 0});
        match.RunFrame();
        return Math::Length(camera.target - soldier->GetPosition());
    };
    camera.LockOnEntity(soldier, -1, -1);
    EXPECT_LT(getDistance(), 2);
    ASSERT_TRUE(match.game.SwitchLocalPlayer(match.info.GetPlayer(1).simPlayerId));
    // With the lock gone the camera obeys and goes to the middle, which is more than 20 from the
    // soldier.
    EXPECT_GT(getDistance(), 20);
}

TEST(MatchVisuals, UnitsAreSeenSelectedAndSentWithTheMouse)
{
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    match.Start();
    match.Load();
    ASSERT_FALSE(match.game.IsLoading());
    Player* me = match.game.GetLocalPlayer();
    ASSERT_NE(me, nullptr);
    Squad* squad = me->GetSquads().at(0);
    const Entity* soldier = squad->GetEntities().at(0);

    CameraMan& camera = MatchCamera::Get()->man;
    camera.GetFocus(soldier->GetPosition());
    // Places on the screen are worked out below, so the camera must be at rest and not still
    // gliding.
    camera.SnapToTarget();
    for (int i = 0; i < 5; ++i)
    {
        match.RunFrame();
    }
    match.ReadFrame();

    const Math::Vector2f onSoldier =
        SeenMatch::GetScreenPlace(soldier->GetPosition() + Math::Vector3f{0, 1, 0});
    match.Click(Plat::Key_MouseLeft, onSoldier);

    const Math::Vector3f goal = soldier->GetPosition() + Math::Vector3f{8, 0, 8};
    match.Click(Plat::Key_MouseRight, SeenMatch::GetScreenPlace(goal));
    // Measured after the click, whose frame may already have moved him a little. He has about 11.3
    // to go and must do more than 3 of it in 2 seconds.
    const float before = Math::Length(soldier->GetPosition() - goal);
    match.RunSeconds(2);
    EXPECT_LT(Math::Length(soldier->GetPosition() - goal), before - 3);
    match.ReadFrame();

    ShaderStats& statistics = ShaderStats::Instance();
    statistics.enabled = true;
    match.RunFrame();
    match.RunFrame();
    statistics.enabled = false;
    match.RunFrame();
    EXPECT_TRUE(std::any_of(
        statistics.entries.begin(), statistics.entries.end(), [](const ShaderStats::Entry& entry) {
            return entry.shader == "model" && entry.draws >= 2; // for the view, and for the shadows
        }));
    // The statistics are shared by the process; the next test must find them empty.
    statistics.Clear();
}
