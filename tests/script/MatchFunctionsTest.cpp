/*
 * Calls the script functions that act on a match from three places: the console of the running
 * program, a separate ScriptState with chosen libraries, and the mission's own script. The tests
 * cover what a call does without a match, in a skirmish and in a campaign. A skirmish is recorded
 * and must run alike everywhere, so its scripts may not learn or change what belongs to one
 * machine, while a campaign is freer.
 */
#include "MatchRun.h"
#include "ScriptState.h"

#include <gtest/gtest.h>

#include "match/GameVis.h"
#include "physics/game/GameWorld.h"
#include "physics/world/World.h"
#include "renderanim/ViewSwitches.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"
#include "scene/SuperScreenshot.h"
#include "scene/weather/Atmosphere.h"

namespace
{
/// Functions of the running match, called as they are meant.
constexpr const char* matchCalls[] = {
    "getlocalplayer()",
    "listplayers()",
    "getgametype()",
    "getmapname()",
    "getsimrate()",
    "setsimframecap(1)",
    "net_say('hello')",
    "Game_EnableInput(true)",
    "Game_ShowSystemMessage('Hold out!')",
    "Game_HideSystemMessage('Hold out!')",
    "Game_ScreenFade(0, 0, 0, 1, 2)",
    "Game_LockRandom()",
    "Game_ShowNextSandmap(true)",
    "Game_GetSPDifficulty()",
    "Misc_IsPosOnScreen({0, 0, 0})",
    "Misc_EnablePerformanceTest(false)",
    "Misc_EnableNightFlares(0, 1, 2)",
    "Misc_DisableNightFlares()",
    "Misc_SetAmbientFXVisibility(true)",
    "Misc_ScreenFadeStart('art\\\\ui\\\\missing', 0, 1, 2)",
    "Misc_ScreenFadeChange(1, 1, 0, 2)",
    "Misc_ScreenFadeRemove(1)",
    "Game_TriggerLightning()",
    "RainSplashes_ReLoadConfig()",
    "Vesk_PlayNIS('m1_intro')",
    "Vesk_PlayNIS2('m1_intro', 'm1_outro')",
    "Vesk_SetSimRate(4)",
    "TutorialMenu_SetButtonInfo(7, true, 'text', 'help', '', print)",
};
// These work without a match, or quietly do nothing, so the console prints no message for them.
constexpr const char* otherCalls[] = {
    "Game_GetRenderFrameCount()",
    "Game_CurrentSystemTime()",
    "Misc_DetectMouseInput()",
    "Misc_DetectKeyboardInput()",
    "Misc_IsDevMode()",
    "Vesk_GetMedalImage('medalbps\\\\none', true)",
    "Vesk_GetMedalName('medalbps\\\\none')",
    "Vesk_PlayerHasMedal('medalbps\\\\none')",
    "Vesk_Autosave('now')",
    "TutorialMenu_EnableResumeButton(true)",
    "RulesProfiler_ScrollUp(3)",
};
constexpr std::initializer_list<const char*> allLibraries = {"gameobj_game", "game",       "game_misc",
                                                             "game_vesk",    "game_setup", "localizer"};
}

TEST(MatchFunctions, WithoutAMatchSaySoAndDoNothing)
{
    MatchRun run;
    ScriptState console(allLibraries);
    for (const char* call : matchCalls)
    {
        // Cuts the call off at its bracket, so "setsimframecap(1)" is expected to complain as
        // "setsimframecap: there is no match".
        const std::string name(call, std::strchr(call, '('));
        EXPECT_EQ(console.Run(call), name + ": there is no match\n");
    }
    for (const char* call : otherCalls)
    {
        EXPECT_EQ(console.Run(call), "") << call;
    }
    EXPECT_EQ(console.Run("switchplayer(1001)"), "failed to change local player\n");
    EXPECT_EQ(console.Run("Vesk_AwardMedal('medalbps\\\\village')"),
              "Vesk_AwardMedal: no campaign is played\n");
}

TEST(MatchFunctions, SteerTheMatch)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish());
    // The console doesn't have this library by itself, and Vesk_SetSimRate below needs it.
    GlobalLua::GetState()->RegisterLibrary("game_vesk");
    // The lines build on each other. Setters return nothing, so "or" goes on to the question
    // behind them. Zero, a negative rate and 0/0, which is not a number, are refused and leave the
    // rate at 2, and so does Vesk_SetSimRate.
    const std::pair<const char*, const char*> answers[] = {
        {"getgametype() == GT_SINGLEPLAYER_SKIRMISH", "true"},
        {"getmapname()", "2p_demo"},
        {"getlocalplayer()", "1000"},
        {"getsimrate()", "8"},
        {"setsimrate(2) or getsimrate()", "2"},
        {"setsimrate(0) or setsimrate(-1) or setsimrate(0/0) or getsimrate()", "2"},
        {"Vesk_SetSimRate(4) or getsimrate()", "2"},
        {"Game_GetSPDifficulty() == GD_EASY", "true"},
    };
    for (const auto& [expression, answer] : answers)
    {
        EXPECT_EQ(run.Ask(expression), std::string(answer) + '\n') << expression;
    }
    // The cap doesn't go below one frame: 0.5 becomes 1.
    EXPECT_EQ(run.Run("setsimframecap(0.5)"), "");
    EXPECT_EQ(run.GetMatch().GetController()->GetFrameCap(), 1);
    EXPECT_EQ(run.Run("setsimpause()"), "Simulation is now paused\n");
    EXPECT_EQ(run.Run("setsimpause()"), "Simulation is now running\n");
    EXPECT_EQ(run.Run("listplayers()"),
              "players\n-------\n1000, Anton, local, alive\n1001, Computer 1, ai local, alive\n\n");

    EXPECT_EQ(run.Run("switchplayer('me')"), "incorrect number of parm\n");
    EXPECT_EQ(run.Run("switchplayer(7)"), "failed to change local player\n");
    EXPECT_EQ(run.Run("switchplayer(1001)"), "");
    // The change of player is looked at after two frames, not right after the command.
    run.Play(2);
    EXPECT_EQ(run.GetMatch().GetLocalPlayerId(), 1001u);
}

TEST(MatchFunctions, AnotherSpeedLeavesPhysicsItsStepsASecond)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish());
    const float usual = GamePhy::GetWorld()->GetStepRate();
    // The step rate changes against the simulation's rate so that their product stays the same: 16
    // times 0.5 equals 4 times 2 equals 8 times 1. The refused rate of 0 leaves the factor at 2.
    const std::pair<const char*, float> factors[] = {
        {"setsimrate(16)", 0.5f}, {"setsimrate(4)", 2}, {"setsimrate(0)", 2}, {"setsimrate(8)", 1}};
    for (const auto& [call, factor] : factors)
    {
        run.Run(call);
        EXPECT_FLOAT_EQ(GamePhy::GetWorld()->GetStepRate(), usual * factor) << call;
    }
}

TEST(MatchFunctions, ChangeTheVisualsOfACampaign)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m2"));
    // Images that can't be found give the number 0, so the first real one gets 1. Once removed,
    // that number is unknown and changing it answers 0. The intensity is kept in one byte: 300
    // minus 256 is 44.
    const std::pair<const char*, const char*> answers[] = {
        {"Misc_ScreenFadeStart('art\\\\ui\\\\missing', 0, 1, 2)", "0"},
        {"Misc_ScreenFadeStart('art\\\\ui\\\\missingui', 0, 1, 2)", "1"},
        {"Misc_ScreenFadeChange(1, 1, 0, 1)", "1"},
        {"Misc_ScreenFadeRemove(1) or Misc_ScreenFadeChange(1, 1, 0, 1)", "0"},
        {"FOW_SetVisibleIntensity(300) or FOW_GetVisibleIntensity()", "44"},
        {"FOW_Toggle() or FOW_IsTintEnabled()", "false"},
        {"FOW_EnableTint(true) or FOW_IsTintEnabled()", "true"},
    };
    for (const auto& [expression, answer] : answers)
    {
        EXPECT_EQ(run.Ask(expression), std::string(answer) + '\n') << expression;
    }
    EXPECT_NE(run.Run("Game_LoadAtmosphere('data:none.lua', 1)")
                  .find("Game_LoadAtmosphere: file not found: data:none.lua"),
              std::string::npos);

    ASSERT_TRUE(run.StartSkirmish());
    // In a skirmish the script gets 0 and not the 7 it has just set.
    EXPECT_EQ(run.Ask("FOW_SetVisibleIntensity(7) or FOW_GetVisibleIntensity()"), "0\n");
}

TEST(MatchFunctions, KeepTextsInThePlayersProfile)
{
    MatchRun run;
    ScriptState script({"game_misc"});
    EXPECT_EQ(script.Ask("PlayerProfile_GetVar('tips')"), "");
    EXPECT_EQ(script.Run("PlayerProfile_SetVar('tips', 'seen')"), "");
    EXPECT_EQ(script.Ask("PlayerProfile_GetVar('tips')"), "seen");

    LuaConfig& profile = PlayerProfileMan::Get()->GetCurrent()->config;
    // Fills the table that holds the scripts' variables directly. It has to be closed again before
    // the script functions look for it from the top of the profile.
    ASSERT_TRUE(profile.PushTable("VESK"));
    for (int i = 0; i < 4096; ++i)
    {
        profile.SetString("v" + std::to_string(i), "");
    }
    profile.PopTable();
    // A full table refuses new names but keeps what it has.
    EXPECT_NE(script.Run("PlayerProfile_SetVar('new', '')").find("too many variables"), std::string::npos);
    EXPECT_EQ(script.Ask("PlayerProfile_GetVar('tips')"), "seen");
    PlayerProfileMan::Get()->ReleaseProfile();
    EXPECT_NE(script.Ask("PlayerProfile_GetVar('tips')").find("PlayerProfile_GetVar: no current profile!"),
              std::string::npos);
    // Selecting the same profile again brings the text back, so releasing it must have stored it.
    EXPECT_TRUE(PlayerProfileMan::Get()->SelectProfile(u"Anton", "OstraHvn"));
    EXPECT_EQ(script.Ask("PlayerProfile_GetVar('tips')"), "seen");
}

// Whatever the console is asked for, the simulation goes on as it would have.
TEST(MatchFunctions, OfTheConsoleChangeNothingInTheSimulation)
{
    // Plays one whole match and returns a checksum for each frame. The match ends with the call,
    // so the second run starts afresh.
    const auto play = [](bool withConsole) {
        MatchRun run;
        EXPECT_TRUE(run.StartSkirmish());
        ScriptState console(allLibraries);
        std::vector<uint32_t> checksums;
        for (int i = 0; i < 200; ++i)
        {
            if (withConsole)
            {
                for (const char* call : matchCalls)
                {
                    console.Run(call);
                }
                // Random numbers drawn by the console must not come out of the simulation's
                // sequence, or all later frames would differ.
                console.Run("Game_UnLockRandom() math.random()");
            }
            run.Play(1);
            checksums.push_back(World::Current()->ComputeChecksum());
        }
        return checksums;
    };
    // Comparing all 200 checksums also catches a difference that evens out again later.
    EXPECT_EQ(play(true), play(false));
}

TEST(MatchFunctions, ChangeARecordedMatchForItsDeveloper)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish());
    ScriptState console(allLibraries);
    // The developer may do this even in a recorded match, but the log then says that the recording
    // no longer tells the whole story.
    EXPECT_EQ(console.Run("Vesk_DoString('tried = 1')"), "");
    double value = 0;
    EXPECT_TRUE(run.GetMissionScript().GetNumber("tried", value) && value == 1);
    EXPECT_TRUE(run->log.Contains("Vesk_DoString changes the match, which its recording won't show"));
}

TEST(MissionScripts, OfStrangersWriteNoFilesAndSeeNothingOfOneMachine)
{
    // Without options the program is not in developer mode, which is what these refusals depend
    // on.
    MatchRun run({});
    ASSERT_TRUE(run.StartSkirmish());
    LuaConfig& script = run.GetMissionScript();
    EXPECT_TRUE(script.RunString("SS_Interval(1) clip_save('mine') "
                                 "card = Misc_ScreenFadeStart('art/ui/none', 0, 1, 1) "
                                 "known = Misc_ScreenFadeChange(card, 1, 0, 1)",
                                 false));
    // Zero means that the script's SS_Interval(1) had no effect.
    EXPECT_EQ(ViewSwitches::Get().screenshotInterval, 0u);
    EXPECT_TRUE(run->log.Contains("clip_save: missions can call this in developer mode only"));
    for (const char* name : {"card", "known"}) // though there is no such image here
    {
        // In a campaign a missing image gives 0. Here the script gets 1 in any case, because an
        // answer that depends on local files would let machines sharing the match drift apart.
        double value = 0;
        EXPECT_TRUE(script.GetNumber(name, value) && value == 1) << name;
    }
}

TEST(MissionScripts, WaitForAFade)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m2"));
    LuaConfig& state = run.GetMissionScript();
    // Called from an event, Game_ScreenFade holds it up until the fade is over, so the variable is
    // set after the two seconds.
    run.Run("Vesk_DoString([[Event_Start(function() local start = World_GetGameTime() "
            "Game_ScreenFade(0, 0, 0, 1, 2) waited = World_GetGameTime() - start end)]])");
    // Ten frames are 1.25 seconds, too early; twenty are 2.5. The margin of 0.25 allows for two
    // frames.
    run.Play(10);
    EXPECT_EQ(state.GetType("waited"), LuaConfig::Nil);
    run.Play(10);
    double seconds = 0;
    EXPECT_TRUE(state.GetNumber("waited", seconds));
    EXPECT_NEAR(seconds, 2, 0.25);
}

TEST(MissionScripts, SetTheVisualsUpBeforeTheMissionBegins)
{
    TempFolder files;
    // The first fade takes no time and makes the screen black at once; the second clears it over
    // four seconds. OnInit doesn't wait for either.
    files.Write("scenarios/dawn.vesk", R"(
        function OnInit()
            Game_ScreenFade(0, 0, 0, 1, 0)
            Game_ScreenFade(0, 0, 0, 0, 4)
            card = Misc_ScreenFadeStart('art/ui/missingui', 1, 1, 60)
            Misc_SetAmbientFXVisibility(false)
            Game_LoadAtmosphere('data:art/scenarios/presets/atmosphere/rain.lua', 0)
            Misc_EnableNightFlares(0, 0.1, 0.1)
        end)");
    MatchRun run;
    const TempAlias data("data", "test", files.path);
    // Has the mission run scenarios/dawn.vesk from the temporary folder.
    Plat::Options::Set("vesk", "dawn");
    ASSERT_TRUE(run.StartMission("m2"));
    GameView& view = *run.GetMatch().GetVis()->GetView();
    // Read before any frame is played, so that the brighter light of the flare has something to be
    // compared with.
    const float darkness = view.GetAtmosphere()->current.ambient.at(0).x;
    // Two seconds, half of the four that the fade takes, hence an opacity of about 0.5 below.
    run.Play(16);
    EXPECT_NEAR(view.GetScreenFade()->layers[ScreenFade::ScriptLayer].current[3], 0.5f, 0.1f);
    EXPECT_EQ(run.Ask("Misc_ScreenFadeChange(1, 1, 0, 1)"), "1\n");
    EXPECT_GT(view.GetAtmosphere()->current.ambient.at(0).x, darkness) << "a flare";
    EXPECT_FALSE(ViewSwitches::Get().ambientEffects);
    EXPECT_GT(view.GetAtmosphere()->current.rainDensity, 0);

    // Ends the match while its files can still be found, as the alias goes before run does. The
    // switch for ambient effects outlives the match, so the shutdown has to turn it back on.
    run.GetMatch().ShutdownGameObj(false);
    EXPECT_TRUE(ViewSwitches::Get().ambientEffects);
}

TEST(MissionScripts, EndWithTheirErrorsAndTheMatchCanGoOn)
{
    // The texts start with ":2:" because each mistake is put on the second line of the script,
    // behind the one that starts the event.
    const std::pair<const char*, const char*> mistakes[] = {
        {"Vesk_AwardMedal(7)",
         ":2: Invalid parameter 1 (type expected=Medal, received=number) in function Vesk_AwardMedal"},
        {"Vesk_AwardMedal('medalbps\\\\none')",
         ":2: Vesk_AwardMedal: medal 'medalbps\\none' could not be awarded."},
        {"Game_SetPlayerTeam(5, 1)", ":2: Game_SetPlayerTeam: there is no player 5"},
        {"Loc_FormatTime(1, 2)",
         ":2: Invalid parameter 3 (type expected=bool, received=no value) in function Loc_FormatTime"},
    };
    MatchRun run({}); // for players
    ASSERT_TRUE(run.StartMission("m1"));
    for (const auto& [mistake, text] : mistakes)
    {
        run.GetMissionScript().RunString(
            std::string("Event_Start(function()\n") + mistake + "\nreached = true end)", false);
        run.Play(3);
        EXPECT_TRUE(run->log.Contains(text)) << mistake;
        EXPECT_TRUE(run.GetMatch().IsPaused()) << "so that the player notices";
        // The error has paused the match; without this the next mistake would never get its turn.
        run.GetMatch().SetPaused(false, true);
    }
    // No event got past its mistake, so the line after it never ran.
    EXPECT_EQ(run.GetMissionScript().GetType("reached"), LuaConfig::Nil);
    const uint32_t frame = run.GetMatch().GetCurrentFrame();
    run.Play(5);
    EXPECT_EQ(run.GetMatch().GetCurrentFrame(), frame + 5);
}

TEST(MissionScripts, WithErrorsAtTheStartLeaveAMatch)
{
    // The first can't even be read, the second fails while OnInit runs. Both must name the file
    // and line and still leave a match that plays.
    const std::pair<const char*, const char*> scripts[] = {
        {"function OnInit(", "broken.vesk:1:"},
        {"function OnInit()\n nothing.x = 1 end", "broken.vesk:2:"},
    };
    TempFolder files;
    for (const auto& [script, line] : scripts)
    {
        files.Write("scenarios/broken.vesk", script);
        MatchRun run;
        const TempAlias data("data", "test", files.path);
        Plat::Options::Set("vesk", "broken");
        ASSERT_TRUE(run.StartMission("m1"));
        EXPECT_TRUE(run->log.Contains(line));
        run.GetMatch().SetPaused(false, true);
        run.Play(5);
        EXPECT_GE(run.GetMatch().GetCurrentFrame(), 5u);
        run.GetMatch().ShutdownGameObj(false); // before its data go
    }
}

// What is true on one machine only must not reach a simulation that others share.
TEST(MissionScripts, LearnAboutTheirMachineInCampaignsOnly)
{
    MatchRun run;
    const auto askMission = [&run] {
        LuaConfig& state = run.GetMissionScript();
        // In a campaign both questions are answered. In a skirmish the first is refused, and the
        // line in the log tells that from a plain "false".
        state.RunString("answer = Misc_IsDevMode() and Misc_IsCommandLineOptionSet('dev')", false);
        return state.GetBoolean("answer", false);
    };
    ASSERT_TRUE(run.StartMission("m1"));
    EXPECT_TRUE(askMission());
    EXPECT_EQ(run.Run("Vesk_DoString('answer = false')"), "");
    // The default is true here, so a false can only come from the text that the console sent.
    EXPECT_FALSE(run.GetMissionScript().GetBoolean("answer", true));

    ASSERT_TRUE(run.StartSkirmish());
    EXPECT_FALSE(askMission());
    EXPECT_TRUE(run->log.Contains("Misc_IsDevMode: only the scripts of a campaign can ask for this"));
}
