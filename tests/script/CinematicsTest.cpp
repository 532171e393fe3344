// The first mission's cinematic in the running program.

#include "MatchRun.h"
#include "gamevis/MatchCamera.h"
#include "match/GameVis.h"
#include "nis/GameNIS.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"

namespace
{
class Intro : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(run.StartMission("m1"));
        PlaySeconds(2);
        ASSERT_EQ(GameNIS::Get()->GetState(), GameNIS::Playing);
        EXPECT_FALSE(HasHisCamera());
    }

    void PlaySeconds(int seconds) { run.Play(seconds * World::FramesPerSecond); }
    GameView& GetView() { return *run.GetMatch().GetVis()->GetView(); }

    bool HasHisCamera()
    {
        const CameraMan& camera = MatchCamera::Get()->man;
        return GetView().currentCamera == &camera && camera.controllerFlag;
    }

    void ExpectAllAsBefore()
    {
        EXPECT_TRUE(HasHisCamera());
        EXPECT_FALSE(run.GetMatch().GetVis()->IsCinematicPlaying());
        EXPECT_FALSE(World::Current()->GetSimManager().GetVesk()->GetEventSystem()->IsStarted());
        EXPECT_TRUE(run.GetMatch().IsSimulationEnabled());
        EXPECT_FALSE(ShadowSettings::Get().farMap.override);
        EXPECT_EQ(GameAppData::Get()->frameTimeSource, nullptr);
        EXPECT_EQ(GameNIS::Get()->GetTransitionTimes().out, 1);
        for (const ScreenFade::Layer& layer : GetView().GetScreenFade()->layers)
        {
            EXPECT_EQ(layer.current[3], 0);
        }
        EXPECT_FALSE(run->log.Contains(".vesk:")) << "an error of the script";
    }

    MatchRun run;
};

struct Ending
{
    const char *name, *script;
    int seconds; // until it is over
};

class Endings : public Intro, public testing::WithParamInterface<Ending>
{};

INSTANTIATE_TEST_SUITE_P(
    All, Endings,
    testing::Values(Ending{"PlayedThrough", "nis_enablesimulation(false)", 26},
                    Ending{"Skipped", "nis_skip()", 4}, Ending{"Stopped", "nis_stop()", 1},
                    Ending{"PausedAndMovedOn", "nis_pause() nis_settime(23)", 3},
                    Ending{"LoadedAnew", "nis_load('M1_Intro')", 1},
                    Ending{"TwoSkipped", "nis_play2('m1_intro', 'm1_intro') nis_skip()", 4},
                    Ending{"TwoPlayed", "nis_play2('m1_intro', 'm1_intro') nis_settime(23)", 29}),
    [](const auto& info) { return std::string(info.param.name); });
}

TEST_P(Endings, GiveEverythingBack)
{
    EXPECT_EQ(run.Run(GetParam().script), "");
    PlaySeconds(GetParam().seconds - 4);
    EXPECT_TRUE(GetParam().seconds <= 4 || GameNIS::Get()->IsPlaying());
    PlaySeconds(std::min(GetParam().seconds, 4));
    ExpectAllAsBefore();
}

TEST_F(Intro, AnEventWaitsForTheEnd)
{
    run.Run("Vesk_DoString([[Event_Start(function() Mission_PlayCinematic('m1_intro') Wait(0) over = true "
            "end)]])");
    PlaySeconds(5);
    EXPECT_TRUE(run.GetMatch().GetVis()->SkipCinematic());
    PlaySeconds(2);
    EXPECT_FALSE(run.GetMissionScript().GetBoolean("over", false));
    PlaySeconds(2);
    EXPECT_TRUE(run.GetMissionScript().GetBoolean("over", false));
    ExpectAllAsBefore();
}

TEST_F(Intro, AnAmbientOneIsNotSkippedAndAMissingOneIsALineInTheLog)
{
    run.Run("nis_stop() nis_playambient('m1_intro')");
    EXPECT_FALSE(run.GetMatch().GetVis()->SkipCinematic());
    run.Run("nis_stop() Vesk_DoString([[Event_Start(function() Mission_PlayCinematic('none') end)]])");
    PlaySeconds(1);
    EXPECT_TRUE(run->log.Contains("NIS file 'none' could not be loaded"));
    ExpectAllAsBefore();
}

TEST_F(Intro, ASavedGameHasItLoadedAgain)
{
    run.Run("saved = save('In the middle') loadsavegame_sp(saved)");
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    PlaySeconds(1);
    ExpectAllAsBefore();
    EXPECT_TRUE(GameNIS::Get()->PlayNIS("m1_intro", true));
}

TEST_F(Intro, AScriptsFadeComesBackWithASavedGame)
{
    run.Run("nis_stop()");
    GetView().GetScreenFade()->SetColour(0xFF000000, ScreenFade::ScriptLayer, 0);
    run.Run("saved = save('In the dark') loadsavegame_sp(saved)");
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    EXPECT_EQ(GetView().GetScreenFade()->layers[ScreenFade::ScriptLayer].current[3], 1);
}
