/*
 * Calls the script functions for the camera, for sound and for the engine's switches, and checks
 * the objects behind them. What needs a running match goes through MatchRun, while the sound tests
 * use a ScriptState with just that library. Much of what is changed belongs to the whole program,
 * so the tests also check that it is put back when the script or the match ends. The sound tests
 * start tonekit themselves and shut it down at their end.
 */
#include "MatchRun.h"
#include "ScriptState.h"

#include <gtest/gtest.h>

#include "fx/FXManager.h"
#include "kits/calc/Vector.h"
#include "kits/task/Scheduler.h"
#include "kits/tone/Tone.h"
#include "kits/vault/FilePath.h"
#include "renderanim/ViewSwitches.h"
#include "scene/GameView.h"
#include "scene/RenderConfig.h"
#include "scene/SceneList.h"
#include "scene/ShadowScene.h"
#include "scene/camera/CameraMan.h"
#include "terrain/DebugSwitches.h"

TEST(CameraFunctions, SteerTheCameraOfTheMatch)
{
    MatchRun run;
    // No match has been started yet, and the question must still get an answer.
    EXPECT_EQ(ScriptState({"luacameralib"}).Ask("Camera_IsDefault()"), "true");
    ASSERT_TRUE(run.StartSkirmish());
    // One match answers these in order, and later lines build on earlier ones. A setter gives
    // nothing, which counts as false, so "or" goes on to the getter. The bare TV_ names are
    // indices, not values: TV_DistMax is 16, while the value kept there becomes 70 and is 85 after
    // the reload.
    const std::pair<const char*, const char*> answers[] = {
        {"TV_DistMax", "16"},
        {"TV_PanMaxSpeedScalar", "59"},
        {"Camera_SetTuningValue(TV_DistMax, 70) or Camera_GetTuningValue(TV_DistMax)", "70"},
        {"Camera_SetZoomDist(65) or Camera_GetZoomDist()", "65"},
        {"Camera_IsDefault()", "false"},
        {"Camera_ResetToDefault() or Camera_IsDefault()", "true"},
        {"Camera_FocusOnTargetPos({10, 0, 20}) or Camera_GetTargetPos()[1]", "10"},
        {"Camera_Reload() or Camera_GetTuningValue(TV_DistMax)", "85"},
        {"Camera_GetTuningValue(TV_FieldOfView)", "60"},
    };
    for (const auto& [expression, answer] : answers)
    {
        // Here the answer comes as printed, with its line end, unlike that of ScriptState::Ask.
        EXPECT_EQ(run.Ask(expression), std::string(answer) + '\n') << expression;
    }
    // One past TV_PanMaxSpeedScalar, which is 59, and one below zero: both must end in an error.
    for (const char* mistake : {"Camera_SetTuningValue(60, 1)", "Camera_GetTuningValue(-1)"})
    {
        EXPECT_NE(run.Run(mistake).find("there is no value"), std::string::npos) << mistake;
    }

    CameraMan& camera = *run.GetMatch().GetView().gameCamera->GetCameraMan();
    // The override is kept as a factor of the tuned rate, so half of the rate gives 0.5.
    run.Run("Camera_SetSlideTargetRate(Camera_GetTuningValue(TV_SlideTargetRate) / 2)");
    EXPECT_FLOAT_EQ(camera.slideOverride.factor, 0.5f);

    run.Run("Camera_AutoRotate({0, 0, 0}, 40, 90, 0)");
    const float orbit = camera.orbit;
    run.Play(8); // a second
    // The orbit may wrap at a full turn, and the remainder takes that out: from 6.0 to 1.288 the
    // difference is -4.712, which becomes 1.571, a quarter turn.
    EXPECT_NEAR(std::remainder(camera.orbit - orbit, Math::TwoPi), Math::HalfPi, 0.01f);
    EXPECT_FLOAT_EQ(camera.distance, 40);
    run.Run("Camera_StopAutoRotating()");

    LuaConfig& mission = run.GetMissionScript();
    EXPECT_TRUE(mission.RunString("Camera_ClampToMarker(Marker_Find('start_1'))", false));
    run.Run("Camera_FocusOnTargetPos({0, 0, 0})");
    // Clamped to the marker, the camera can't reach the origin it was sent to. Once unclamped, the
    // same call gets there.
    EXPECT_EQ(run.Ask("Camera_GetTargetPos()[1] ~= 0"), "true\n");
    run.Run("Camera_Unclamp() Camera_FocusOnTargetPos({0, 0, 0})");
    EXPECT_EQ(run.Ask("Camera_GetTargetPos()[1]"), "0\n");
    EXPECT_EQ(run.Run("Camera_Dump()").substr(0, 7), "mode=0\n");
}

TEST(SoundFunctions, GiveAHandleToWhatPlays)
{
    MatchRun run;
    ScriptState script({"Sound"});
    EXPECT_EQ(script.Ask("Sound_Play2D('ambient/wind')"), "0") << "there are no sounds";

    ASSERT_TRUE(tonekit::init({}));
    const int first = std::stoi(script.Ask("Sound_Play2D('ambient/wind')")); // others may have played before
    ASSERT_GT(first, 0);
    // Handles count up from the first. A missing 2D sound gives 0 and uses up none, so the next
    // one is first + 1, but a missing streamed sound does take first + 2.
    const std::pair<const char*, std::string> answers[] = {
        {"Sound_Play2D('missing')", "0"},
        {"Sound_Play2D('ambient/wind')", std::to_string(first + 1)},
        {"Sound_PlayStreamed('missing')", std::to_string(first + 2)},
        {"Sound_Stop(3) or Sound_Stop(0)", "nil"},
        {"Sound_Play3D('ambient/wind', nil)", "0"},
    };
    for (const auto& [call, answer] : answers)
    {
        EXPECT_EQ(script.Ask(call), answer) << call;
    }
    EXPECT_TRUE(run->log.Contains("Sound_Play2D unable to play sound file missing"));
    EXPECT_EQ(script.Run("for i = 1, 20 do last = Sound_Play2D('ambient/wind') end"), "");
    // The 20 sounds of the loop take first + 3 to first + 22.
    EXPECT_EQ(script.Ask("last"), std::to_string(first + 22));
    // The range takes in 0 and numbers that were not given out here, and stopping those must not
    // be an error.
    EXPECT_EQ(script.Run("for i = 0, last do Sound_Stop(i) end"), "");
    EXPECT_EQ(script.Run("Sound_SetVolume('Music', 0, 0)"), "");
    EXPECT_EQ(tonekit::Singleton<tonekit::VolumeManager>::instance()->effective("Music"), 0);
    EXPECT_EQ(script.Run("Sound_SetVolumeDefault('Music', 0)"), "");
    EXPECT_EQ(tonekit::Singleton<tonekit::VolumeManager>::instance()->effective("Music"), 1);
    tonekit::shutdown();
}

TEST(SoundFunctions, ChangeVolumesForOneMatch)
{
    ASSERT_TRUE(tonekit::init({}));
    const tonekit::VolumeManager& volumes = *tonekit::Singleton<tonekit::VolumeManager>::instance();
    {
        // The inner scope ends the script while tonekit still runs, so that the volumes can be
        // looked at afterwards.
        ScriptState script({"Sound"});
        EXPECT_EQ(script.Run("Sound_SetVolume('Music', 0, 0)"), "");
        EXPECT_EQ(volumes.effective("Music"), 0);
        // The number of groups a script can bring into being is limited: the first still gets a
        // place, the 3000th doesn't.
        EXPECT_EQ(script.Run("for i = 1, 3000 do Sound_SetVolume('group' .. i, 0, 0) end"), "");
        EXPECT_GE(volumes.groupIndex("group1"), 0);
        EXPECT_LT(volumes.groupIndex("group3000"), 0) << "they would last as long as the program";
    }
    EXPECT_EQ(volumes.effective("Music"), 1);
    tonekit::shutdown();
}

TEST(EngineFunctions, TurnSwitchesOver)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish());
    // A reference, so the checks below see the switches as they are at that moment.
    const ViewSwitches& switches = ViewSwitches::Get();
    run.Run("VIS_Wireframe()");
    EXPECT_TRUE(switches.wireframe[0] && switches.wireframe[1]);
    run.Run("VIS_Wireframe()");
    EXPECT_FALSE(switches.wireframe[0] || switches.wireframe[1]);

    run.Run("dirt_debugtoggle('nowater')");
    EXPECT_TRUE(Dirt::DebugSwitches::IsSwitchOn("nowater"));
    run.Run("dirt_debugset('nowater', false)");
    EXPECT_FALSE(Dirt::DebugSwitches::IsSwitchOn("nowater"));

    EXPECT_EQ(run.Run("viz_dumpobjectlist()"), "");
    EXPECT_EQ(FilePath::GetFileType("log:VizObjects.csv"), FilePlain);

    RenderConfig& config = RenderConfig::Get();
    const uint32_t shrubs = config.GetShrubsDetail();
    run.Run("shrubs_detail_toggle()");
    EXPECT_NE(config.GetShrubsDetail(), shrubs);
    run.Run("shrubs_detail_toggle('LOW')"); // no such word
    EXPECT_NE(config.GetShrubsDetail(), shrubs);
    run.Run("shrubs_detail_toggle()");
    EXPECT_EQ(config.GetShrubsDetail(), shrubs);

    // Two toggles leave the culling as it was and put both messages into the log.
    run.Run("Cull_ToggleAggressive() Cull_ToggleAggressive() sp_dumpresources()");
    EXPECT_TRUE(run->log.Contains("VIZ -- Aggressive culling ENABLED."));
    EXPECT_TRUE(run->log.Contains("VIZ -- Aggressive culling DISABLED."));
    EXPECT_TRUE(run->log.Contains("Usage: sp_dumpresources"));
    EXPECT_EQ(run.Run("reload_property_group('ebps\\\\halvorn\\\\tank')"), "");

    // Changes many switches at once, to see them all undone below. Wireframe and shrubs were
    // brought back to their start above, so one toggle moves them away from it.
    run.Run("VIS_Wireframe() VIS_TeamColour() ee_bigheadmode() shadowmap_toggle() shadowmap_toggle_pcf() "
            "water_reflection_toggle() thread_enablefork(false) Misc_SetDesignerSplatsVisibility(true) "
            "fx_toggle() dirt_debugset('nowater', true) RulesProfiler_Enable(true) "
            "os_togglerender() shrubs_detail_toggle() scene_togglestatgraph() Sound_ContainerDebug()");
    EXPECT_NE(config.GetShrubsDetail(), shrubs);
    // The graph can be on only if there is such a scene, so the expectation depends on it.
    const bool hasScenes = SceneList::Get()->FindScene("WorldScene");
    EXPECT_EQ(StatGraph::IsEnabled("Scene_WorldScene"), hasScenes);
    EXPECT_TRUE(switches.wireframe[0] && !switches.teamColours && switches.bigHeads &&
                switches.designerSplats);
    EXPECT_TRUE(ShadowSettings::Get().isOff && !config.waterReflection && !XThread::IsForkEnabled());
    EXPECT_TRUE(Dirt::DebugSwitches::IsSwitchOn("nowater") && LuaRulesProfiler::IsRunning());
    EXPECT_FALSE(FXManager::Instance()->IsSpawningEnabled() || switches.scars);
    EXPECT_TRUE(tonekit::debug().containers);
    // Ending the match is what puts the switches back; no script call does it here.
    run.GetMatch().ShutdownGameObj(false); // the next match knows nothing of all this
    EXPECT_FALSE(Dirt::DebugSwitches::IsSwitchOn("nowater") || LuaRulesProfiler::IsRunning());
    EXPECT_TRUE(FXManager::Instance()->IsSpawningEnabled() && switches.scars);
    EXPECT_FALSE(switches.wireframe[0] || !switches.teamColours || switches.bigHeads ||
                 switches.designerSplats);
    EXPECT_FALSE(ShadowSettings::Get().isOff || !config.waterReflection || !XThread::IsForkEnabled());
    EXPECT_FALSE(tonekit::debug().containers);
    EXPECT_EQ(config.GetShadowFiltering(), 1u);
    EXPECT_EQ(config.GetShrubsDetail(), shrubs);
    EXPECT_FALSE(StatGraph::IsEnabled("Scene_WorldScene"));
}
