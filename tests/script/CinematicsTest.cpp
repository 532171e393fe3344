// The first mission's cinematic in the running program.

#include "MatchRun.h"
#include "gamevis/MatchCamera.h"
#include "kits/calc/Vector.h"
#include "kits/world/Squad.h"
#include "match/GameVis.h"
#include "nis/GameNIS.h"
#include "nis/NISAppTimer.h"
#include "nis/curves/PlacementControllers.h"
#include "nis/streams/StreamKinds.h"
#include "renderanim/anim/Anim.h"
#include "renderanim/model/RenderModel.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"

namespace
{
// Every test begins two seconds into the cinematic that the first mission starts by itself. The
// asserts in SetUp are fatal, so a test's body doesn't run when that beginning fails.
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

    // Play counts frames of the simulation; at the usual eight a second, 2 becomes 16.
    void PlaySeconds(int seconds) { run.Play(seconds * World::FramesPerSecond); }
    GameView& GetView() { return *run.GetMatch().GetVis()->GetView(); }

    // Both must hold: the view looks through the match's camera, and that camera has its
    // controller flag set. While the cinematic plays, the answer is false.
    bool HasHisCamera()
    {
        const CameraMan& camera = MatchCamera::Get()->man;
        return GetView().currentCamera == &camera && camera.controllerFlag;
    }

    // Checks what a cinematic borrows from the match: camera, simulation, shadow map, clock,
    // transition times and fades. Tests call it once the cinematic should be over, however it
    // ended.
    void ExpectAllAsBefore()
    {
        EXPECT_TRUE(HasHisCamera());
        EXPECT_FALSE(run.GetMatch().GetVis()->IsCinematicPlaying());
        EXPECT_FALSE(World::Current()->GetSimManager().GetVesk()->GetEventSystem()->IsStarted());
        EXPECT_TRUE(run.GetMatch().IsSimulationEnabled());
        EXPECT_FALSE(ShadowSettings::Get().farMap.override);
        // The source of frame times is a pointer, so one left behind would keep steering the
        // program's clock after the cinematic.
        EXPECT_EQ(GameAppData::Get()->frameTimeSource, nullptr);
        EXPECT_EQ(GameNIS::Get()->GetTransitionTimes().out, 1);
        for (const ScreenFade::Layer& layer : GetView().GetScreenFade()->layers)
        {
            // The fourth component is the opacity; at 0 the layer hides nothing.
            EXPECT_EQ(layer.current[3], 0);
        }
        // Errors of a script are logged with file and line, such as "broken.vesk:2:", so this
        // piece of text finds them whatever the script is called.
        EXPECT_FALSE(run->log.Contains(".vesk:")) << "an error of the script";
    }

    MatchRun run;
};

// One way for the cinematic to end. Each start of it brings one tank into the group "help", so the
// cases that start it a second time expect 2.
struct Ending
{
    const char *name, *script;
    int seconds; // until it is over
    size_t tanks = 1;
};

class Endings : public Intro, public testing::WithParamInterface<Ending>
{};

// The seconds count from the end of SetUp. The jumps to 23 or 23.5 seconds shorten the wait for
// the rest, while "TwoPlayed" still has to sit through the whole second cinematic.
INSTANTIATE_TEST_SUITE_P(
    All, Endings,
    testing::Values(Ending{"PlayedThrough", "nis_enablesimulation(false)", 26},
                    Ending{"Skipped", "nis_skip()", 4}, Ending{"Stopped", "nis_stop()", 1},
                    Ending{"PausedAndMovedOn", "nis_pause() nis_settime(23)", 3},
                    Ending{"LoadedAnew", "nis_load('M1_Intro')", 1},
                    Ending{"StartedDuringASkip", "nis_skip() nis_play('m1_intro') nis_settime(23.5)", 2, 2},
                    Ending{"TwoSkipped", "nis_play2('m1_intro', 'm1_intro') nis_skip()", 4, 2},
                    Ending{"TwoPlayed", "nis_play2('m1_intro', 'm1_intro') nis_settime(23)", 29, 2}),
    [](const auto& info) { return std::string(info.param.name); });
}

TEST_P(Endings, GiveEverythingBack)
{
    EXPECT_EQ(run.Run(GetParam().script), "");
    // Long cases are checked four seconds before their end too: 26 gives 22 seconds, after which
    // it must still play, and then 4 more. For cases of up to four seconds the first count is zero
    // or less and the check is passed over.
    PlaySeconds(GetParam().seconds - 4);
    EXPECT_TRUE(GetParam().seconds <= 4 || GameNIS::Get()->IsPlaying());
    PlaySeconds(std::min(GetParam().seconds, 4));
    ExpectAllAsBefore();
    // The tank must be there however the cinematic ended, since the mission goes on with it.
    EXPECT_EQ(World::Current()
                  ->GetSimManager()
                  .GetVesk()
                  ->GetSGroupManager()
                  ->FindGroup("help")
                  ->GetSquads()
                  .size(),
              GetParam().tanks);
}

TEST_F(Intro, AnEventWaitsForTheEnd)
{
    // Mission_PlayCinematic holds the event up until the cinematic is over, so the variable shows
    // when the script got past it.
    run.Run("Vesk_DoString([[Event_Start(function() Mission_PlayCinematic('m1_intro') Wait(0) over = true "
            "end)]])");
    PlaySeconds(5);
    EXPECT_TRUE(run.GetMatch().GetVis()->SkipCinematic());
    PlaySeconds(2);
    // The skip is still fading here, and the call has to go on answering true so that the key
    // counts as used. Two seconds later it answers false and the event has moved on.
    EXPECT_TRUE(run.GetMatch().GetVis()->SkipCinematic()) << "Escape opens a menu on the black screen";
    EXPECT_FALSE(run.GetMissionScript().GetBoolean("over", false));
    PlaySeconds(2);
    EXPECT_FALSE(run.GetMatch().GetVis()->SkipCinematic());
    EXPECT_TRUE(run.GetMissionScript().GetBoolean("over", false));
    ExpectAllAsBefore();
}

TEST_F(Intro, WhoLeavesDuringTheLastOneFindsTheNextMissionOverKnownLand)
{
    run.Run("nis_stop() Vesk_DoString([[Event_Start(Victory)]])");
    PlaySeconds(7); // troops may have to make way first
    EXPECT_TRUE(run.GetMatch().GetVis()->SkipCinematic());
    PlaySeconds(1);
    // Asked twice with the camera in the same place, so that the difference comes from the setup
    // function between the two answers.
    const auto seesCamp = [&] { return run.Ask("Player_Sees(World_GetPlayerAt(1), Camera_GetTargetPos())"); };
    EXPECT_EQ(seesCamp(), "false\n");
    EXPECT_TRUE(run.GetMissionScript().RunString("__SetupCounterattack()", false));
    EXPECT_EQ(seesCamp(), "true\n");
}

TEST_F(Intro, AnAmbientOneIsNotSkippedAndAMissingOneIsALineInTheLog)
{
    run.Run("nis_stop() nis_playambient('m1_intro')");
    EXPECT_FALSE(run.GetMatch().GetVis()->SkipCinematic());
    // A cinematic that can't be loaded must not leave the event waiting or the match without its
    // camera, hence the full check at the end.
    run.Run("nis_stop() Vesk_DoString([[Event_Start(function() Mission_PlayCinematic('none') end)]])");
    PlaySeconds(1);
    EXPECT_TRUE(run->log.Contains("NIS file 'none' could not be loaded"));
    ExpectAllAsBefore();
}

TEST_F(Intro, ComesToItsEndThoughTheMatchIsOver)
{
    // With a dark screen at the moment the match ends, the test can tell whether the fade is still
    // finished afterwards.
    run.Run("nis_settime(0.1)"); // it begins in the dark
    World::Current()->GetSimManager().SetGameOver();
    PlaySeconds(1);
    ASSERT_TRUE(run.GetMatch().IsMatchOver());
    EXPECT_TRUE(GameNIS::Get()->Skip());
    PlaySeconds(4);
    EXPECT_FALSE(GameNIS::Get()->IsPlaying());
    for (const ScreenFade::Layer& layer : GetView().GetScreenFade()->layers)
    {
        EXPECT_EQ(layer.current[3], 0);
    }
}

TEST_F(Intro, ASavedGameHasItLoadedAgain)
{
    // During the cinematic, saving is refused with a message; after the stop and one more second
    // the same call succeeds.
    EXPECT_NE(run.Run("save('In the middle')").find("can't be saved"), std::string::npos);
    run.Run("nis_stop()");
    PlaySeconds(1);
    EXPECT_EQ(run.Run("saved = save('Behind it') loadsavegame_sp(saved)"), "Savegame 'm1 - save0' saved.\n");
    // The load that the script asked for is carried out by this frame; then the loaded match has
    // to get as far as playing.
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    PlaySeconds(1);
    ExpectAllAsBefore();
    // Nothing here calls nis_load, so playing succeeds only if the saved game brought the
    // cinematic back.
    EXPECT_TRUE(GameNIS::Get()->PlayNIS("m1_intro", true));
}

TEST_F(Intro, AScriptsFadeComesBackWithASavedGame)
{
    run.Run("nis_stop()");
    GetView().GetScreenFade()->SetColour(0xFF000000, ScreenFade::ScriptLayer, 4);
    PlaySeconds(1);
    EXPECT_EQ(run.Run("saved = save('In the dusk') loadsavegame_sp(saved)"),
              "Savegame 'm1 - save0' saved.\n");
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    const auto getDarkness = [&] {
        return GetView().GetScreenFade()->layers[ScreenFade::ScriptLayer].current[3];
    };
    PlaySeconds(1);
    // One second before saving and one after loading make two of the four seconds, hence 0.5. A
    // fade begun anew would stand at 0.25, outside the margin.
    EXPECT_NEAR(getDarkness(), 0.5f, 0.1f);
    PlaySeconds(2.2f);
    EXPECT_EQ(getDarkness(), 1);
}

TEST_F(Intro, LeavingTheMatchEndsIt)
{
    // The match goes while its cinematic still plays, so the player and the clock it lent to the
    // program must be gone after one frame.
    run.GetMatch().RestartMatch();
    run->RunFrame(World::FrameSeconds);
    EXPECT_EQ(GameNIS::Get(), nullptr);
    EXPECT_EQ(GameAppData::Get()->frameTimeSource, nullptr);
    EXPECT_FALSE(ShadowSettings::Get().farMap.override);
    EXPECT_TRUE(run.RunUntilPlaying());
}

TEST_F(Intro, KeepsToItsMasterSoundUntilThatHangs)
{
    // Stands in for the sound stream with a clock that the test moves by hand. The cursor is empty
    // until the player starts the sound, which is how the test sees that it did.
    struct Sound final : NIS::StreamExecutor, NIS::MasterSoundSource
    {
        void SetTime(float, NIS::StreamInstance&) override {}
        void Update(const NIS::Step&, NIS::StreamInstance&) override {}
        void StartMasterSound(NIS::StreamInstance&, uint32_t) override { cursor = 0; }
        std::optional<float> GetMasterSoundTime(NIS::StreamInstance&, uint32_t) override { return cursor; }
        std::optional<float> cursor;
    };
    run.Run("nis_stop()");
    StreamManager factories;
    NIS::RegisterStreamKinds(factories, nullptr);
    NIS::Player player(factories);
    // The player owns the executor; this plain pointer is good for as long as the player lives.
    auto* sound = new Sound;
    player.SetExecutor(NIS::GetKeyDictionary().GetKey("Sound"), std::unique_ptr<Sound>(sound));
    player.SetCinematic(NIS::LoadCinematic("data:scenarios/m1_intro.nis", factories));
    player.Play();
    ASSERT_TRUE(sound->cursor);

    NISAppTimer timer(player, run.GetMatch());
    const auto runFrames = [&](int count, float soundStep) {
        for (int i = 0; i < count; ++i)
        {
            *sound->cursor += soundStep;
            // The program offers 0.1 seconds a frame and the timer replaces that with what the
            // cinematic should advance by.
            float seconds = 0.1f;
            timer.GetFrameTime(seconds);
            player.Update(seconds);
        }
    };
    // Twenty frames of 0.13 make 2.6 seconds, where the program's own clock would have come to 2.
    // The cinematic follows the sound.
    runFrames(20, 0.13f);
    EXPECT_NEAR(player.GetElapsedTime(), 2.6f, 0.001f);
    // For half a second of standing sound the cinematic waits with it. During the next 25 frames
    // it must give up waiting, as it has to gain more than 1.4 seconds to get past 4.
    runFrames(5, 0);
    EXPECT_NEAR(player.GetElapsedTime(), 2.6f, 0.001f);
    runFrames(25, 0);
    EXPECT_GT(player.GetElapsedTime(), 4);
}

TEST_F(Intro, ControllersFollowTheAnimationsOfAModel)
{
    constexpr const char* file = "art/models/halvorn/rifleman";
    const Inv::ResourceRef model = FetchAnimationFile(file);
    ASSERT_TRUE(model);
    const ra::Anim& anim = *model.Data<ra::RenderModel>()->GetBag().anims.Get(0);
    ra::TransformSample sample;
    ASSERT_GT(anim.SampleTransform(0, 0.25f, nullptr, sample), 0);

    const auto made = NIS::ControllerTable::NewController(NIS::ControllerKind::ANQTransform);
    auto& transform = static_cast<NIS::ANQTransformController&>(*made);
    transform.InitChannels();
    transform.SetValue(Matrix43::FromTranslation({10, 0, 0}));
    // The animation begins at 3, so asking for 3.25 reads it at 0.25, the time sampled above. The
    // controller's own value of 10 along x is added to the animated position.
    transform.startTime = 3;
    transform.animation.SetAnimation(anim.GetName(), Dictionary::Instance().GetString(anim.GetChannelKey(0)),
                                     file);
    EXPECT_LT(Math::Length(transform.EvaluatePosition(3.25f) - sample.translation - Math::Vector3f{10, 0, 0}),
              1e-4f);
    // A quaternion and its negative are the same rotation, so the sign of the dot product doesn't
    // count.
    EXPECT_GT(std::abs(Math::Dot(transform.EvaluateRotation(3.25f), sample.rotation)), 0.9999f);

    // With an unknown channel the animation adds nothing and the controller's own value remains.
    transform.animation.SetAnimation(anim.GetName(), "none", file);
    EXPECT_TRUE(run->log.Contains("channel 'none' not found in model."));
    EXPECT_EQ(transform.EvaluatePosition(3.25f), (Math::Vector3f{10, 0, 0}));
}
