/*
 * Runs the program with a Lua script in place of its menus and checks what the script may do, what
 * is logged and with which exit code the program ends. The option "Init" names the script and has
 * to be set before Start. The script's hooks SCRIPT_Before, SCRIPT_Connect and SCRIPT_GameStart
 * take the game from its setup to its start. No match is played: End(true) and Begin(AfterMatch)
 * on the front end stand for one, and the pending request to start it is then taken back by hand.
 */
#include "MenusRun.h"

#include "app/GameAppData.h"
#include "app/console/Console.h"
#include "kits/pack/SetupInterface.h"

#include <gtest/gtest.h>

namespace
{
constexpr const char* players = R"(
    function SCRIPT_Connect()
        SetPlayerName(0, "A") SetPlayerRace(0, "allies") SetPlayerReady(0)
        SetPlayerToAI(1) SetPlayerName(1, "B") SetPlayerRace(1, "axis") SetPlayerReady(1)
    end
)";
// The blank at the end matters: other functions are appended to this text, and without it "end"
// and "function" would run together.
constexpr const char* skirmish = "function SCRIPT_Before() SetGameSkirmishMP('2p_demo') return true end ";

/// Runs a script in place of the menus.
class ScriptRun : public MenusRun
{
public:
    // The base class has made the folder and the program by now, but has not started it, so the
    // script can still be named.
    explicit ScriptRun(const std::string& script)
    {
        files.Write("script.lua", script);
        Plat::Options::Set("Init", (files.path + "/script.lua").c_str());
    }

    /// The program's exit code, 0 when it goes on.
    int Run()
    {
        // A function that returns a value can't use ASSERT_TRUE, so a failed start is noted and
        // the run goes on.
        EXPECT_TRUE((*this)->Start());
        return (*this)->RunFrame() ? 0 : GameAppData::Get()->exitCode;
    }
};
}

TEST(ScriptedFrontEnd, SetsUpTheDemoMatchAndAsksForIt)
{
    ScriptRun run("");
    // Replaces the empty script that the constructor has named.
    Plat::Options::Set("Init", "demo_skirmish.lua");
    ASSERT_TRUE(run->Start());

    const GameAppData& app = *GameAppData::Get();
    // Start alone has taken the script through the whole setup; no frame has run yet.
    EXPECT_EQ(app.pendingTransition, GameApp::StartGame);
    EXPECT_EQ(app.gameInfo.gameType, GameInfo::Skirmish);
    EXPECT_EQ(app.gameInfo.scenario.baseName, "2p_demo");
    DLLSetupInterface& mod = *ModInterface::i()->SetupGet();
    // Filled by Validate and printed if the check fails.
    int32_t reason = 0;
    EXPECT_TRUE(app.gameInfo.Validate(true, reason, false)) << reason;
    EXPECT_EQ(mod.GetOptionCount(), app.gameInfo.GetOptionCount());
    EXPECT_NE(app.gameInfo.GetPlayer(0).team, app.gameInfo.GetPlayer(1).team);
    EXPECT_EQ(PlayerProfileMan::Get()->GetCurrent()->name, u"ScriptedFE");

    app.frontEnd->End(true); // the match begins here
    EXPECT_TRUE(app.frontEnd->Begin(FrontEnd::AfterMatch, {}));
    EXPECT_EQ(dynamic_cast<ScriptedFrontEnd2&>(*app.frontEnd).GetPhase(), ScriptedFrontEnd2::Phase::After);
    // Without this the StartGame request from the setup would still be pending and the next frame
    // would act on it.
    run->app->RequestTransition(GameApp::NoTransition); // it is over already
    // The waiting timer is what keeps the program going here. With nothing left to do it would
    // end, as the first case of EndsWithItsMatchWhenNobodyWatches shows.
    Console::Get()->Execute("timer_add('restart()', 1000)", true);
    EXPECT_TRUE(run->RunFrame()) << "a timer may want another match";
    run->app->RequestFrontEndRestart();
    run->RunFrame();
    EXPECT_EQ(app.pendingTransition, GameApp::RestartGame);
    run->app->RequestTransition(GameApp::NoTransition);
    app.frontEnd->Quit();
    EXPECT_EQ(app.exitCode, 0);
    EXPECT_FALSE(run->RunFrame());
}

TEST(ScriptedFrontEnd, GivesWayToTheMenusAfterAMatchInAWindow)
{
    MenusRun run({"window", "nulldevice"});
    Plat::Options::Set("Init", "demo_skirmish.lua");
    ASSERT_TRUE(run->Start());
    FrontEnd& script = *GameAppData::Get()->frontEnd;
    script.End(true);
    script.Begin(FrontEnd::AfterMatch, {});
    run->app->RequestTransition(GameApp::NoTransition);

    GameAppData& app = *GameAppData::Get();
    // Long idle times alone make the program count as unattended. One act of the player outweighs
    // them, though the times stay as they are.
    app.keyboardIdleTime = app.mouseIdleTime = 1000;
    EXPECT_TRUE(run->app->IsUnattended(31));
    app.hasPlayerActed = true;
    EXPECT_FALSE(run->app->IsUnattended(31));
    script.ShowMatchFailure(u"line 3");
    EXPECT_TRUE(run->log.Contains("line 3"));

    run->RunFrame();
    ASSERT_TRUE(run->app->IsRestartRequested());
    // Does by hand what follows a request for a restart: the old run is stopped, the request
    // cleared and a new run started in the same process, which must come up with the menus and not
    // with the script again.
    run->app->StopRun();
    run->app->ClearRestart();
    ASSERT_EQ(run->app->StartRun(), 0);
    EXPECT_TRUE(run.RunUntilShown("FE_mm_01"));
}

TEST(ScriptedFrontEnd, EndsWithItsMatchWhenNobodyWatches)
{
    const struct
    {
        const char *name, *option;
        // Called after the match is over and before the next frame, to bring about the way in
        // which this case ends.
        std::function<void(GameAppData&)> end;
        int exitCode;
    } cases[] = {
        {"nothing is left to do", "noappwindow", [](GameAppData&) {}, ScriptedFrontEnd2::Finished},
        {"the script at its end has quit", "window", [](GameAppData&) { GameApp::Get()->Quit(0); },
         ScriptedFrontEnd2::Finished},
        {"it can't be loaded", "window",
         [](GameAppData& app) { app.frontEnd->ShowStartFailure(GameInfo::LoadFailed); },
         ScriptedFrontEnd2::MatchFailed},
        {"an error has ended it", "window",
         [](GameAppData& app) {
             // The quit with 0 comes first, but the failure reported after it must decide the exit
             // code.
             GameApp::Get()->Quit(0); // by the script at its end
             app.frontEnd->ShowMatchFailure(u"line 3");
         },
         ScriptedFrontEnd2::MatchFailed},
    };
    for (const auto& test : cases)
    {
        MenusRun run({test.option, "nulldevice"});
        Plat::Options::Set("Init", "demo_skirmish.lua");
        ASSERT_TRUE(run->Start());
        GameAppData& app = *GameAppData::Get();
        app.frontEnd->End(true);
        app.frontEnd->Begin(FrontEnd::AfterMatch, {});
        run->app->RequestTransition(GameApp::NoTransition);
        test.end(app);
        // There is no limit on the frames here: a case that doesn't end the program would keep the
        // test running.
        while (run->RunFrame())
        {
        }
        EXPECT_FALSE(run->app->IsRestartRequested()) << test.name;
        EXPECT_EQ(app.exitCode, test.exitCode) << test.name;
    }
}

// The scripts get further from case to case: one that can't be parsed, one without SCRIPT_Before,
// one that returns nothing from it, one that calls a function too early, one that refuses, one
// that sets nothing up, and then failures in connecting, in the finished setup and at the start.
// Returning nothing and returning false are told apart, as BeforeFailed and BeforeRefused.
TEST(ScriptedFrontEnd, TellsByItsExitCodeWhatWentWrong)
{
    using Code = ScriptedFrontEnd2::ExitCode;
    // A std::string, because two C strings can't be joined with +: skirmish + connectOnly works
    // through this one.
    const std::string connectOnly = players;
    const struct
    {
        std::string script;
        Code exitCode;
        const char* line;
    } cases[] = {
        {"function", Code::InitialiseFailed, "script.lua:1"},
        {"", Code::BeforeFailed, "'SCRIPT_Before' failure"},
        {"function SCRIPT_Before() end", Code::BeforeFailed, "'SCRIPT_Before' failure"},
        {"function SCRIPT_Before()\n SetPlayerReady(0)\n return true end", Code::BeforeFailed,
         "script.lua:2: scripted front-end - function can't be called in 'SCRIPT_Before'"},
        {"function SCRIPT_Before() return false end", Code::BeforeRefused, "Retrieve fail"},
        {"function SCRIPT_Before() return true end", Code::NothingSetUp, "type (0) invalid scenario (1)"},
        {skirmish, Code::ConnectFailed, "'SCRIPT_Connect' failure"},
        {std::string(skirmish) + "function SCRIPT_Connect() end", Code::SetupInvalid, "GAMEINFO"},
        {skirmish + connectOnly + "function SCRIPT_GameStart() SetPlayerRace(1, 'nobody') end",
         Code::StartInvalid, "Invalid gameinfo"},
    };
    for (const auto& test : cases)
    {
        ScriptRun run(test.script);
        EXPECT_EQ(run.Run(), test.exitCode) << test.script;
        EXPECT_TRUE(run->log.Contains(test.line)) << test.script;
    }

    ScriptRun run("");
    // Points away from the script just written, to a path that can't be opened.
    Plat::Options::Set("Init", "/no/such/file.lua");
    EXPECT_EQ(run.Run(), Code::InitialiseFailed);
    EXPECT_TRUE(run->log.Contains("failed to open script '/no/such/file.lua'"));
}

// Builds one script out of both tables, runs it once and looks each answer up in the log. The
// entries of a table share the state of the game, so their order counts: SetOption('ABCD', 1) must
// come before the GetOption that gives 1, AddWinCondition must fail before a scenario is set, and
// the second SetGameSkirmishMP fails because the first one worked.
TEST(ScriptedFrontEnd, FunctionsKeepToTheirRules)
{
    // Each line runs by itself; what it gives or how it fails is printed.
    const struct
    {
        // A Lua expression. A call that succeeds without giving anything back is printed as "nil".
        const char* line;
        const char* expected; // part of what is printed
    } before[] =
        {
            {"GetGameType()", "can't be called in 'SCRIPT_Before'"},
            {"SetOption('ABC', 1)", "Invalid game option (ABC)"},
            {"SetOption('ABCD', 1)", "nil"},
            {"GetOption('ABCD')", "1"},
            {"GetOption('ABCE')", "Invalid game option (ABCE)"},
            {"SetAutoTeams(true, 1)", "can't set auto-teams with a team count less than 2"},
            {"SetAutoTeams(2.5, 4)", "nil"},
            {"SetAutoTeams(true, 2.5)",
             "Invalid parameter 2 (type expected=int, received=number) in function SetAutoTeams"},
            {"GetMPScenarioName(-1)", "invalid scenario index (-1)"},
            {"SetPlayerProfile('nobody')", "requested profile doesn't exists 'nobody'"},
            {"SetGameJoinIP('')", "invalid ip parameter"},
            {"SetGameJoin('', 3)", "invalid session parameter"},
            {"SetGameJoin('demo', 2)", "invalid wait parameter (2)"},
            {"SetGameLoadMP('never saved')", "invalid savegame (never saved)"},
            {"SetGamePlayback('never recorded')", "unable to find playback file (never recorded)"},
            {"AddWinCondition('annihilation')", "the scenario must be set"},
            {"GetCampaignScenarioCount('HVN') >= 3", "true"},
            {"GetCampaignScenarioName('hvn', 1)", "m2"},
            {"GetCampaignScenarioName('hvn', -1)", "scenario index '-1' out of bound for campaign 'hvn'"},
            {"CreateSetCampaignState('mine', 'nothing')", "could not create or set campaign state 'mine'"},
            {"SetGameSkirmishMP('2P_DEMO')", "nil"},
            {"SetGameSkirmishMP('2p_demo')", "game has already been setup"},
        },
      connect[] = {
          {"SetAutoTeams(true, 2)", "can only be called in 'SCRIPT_Before'"},
          {"GetPlayerLocalIndex()", "0"},
          {"GetPlayerCount()", "2"},
          {"SetPlayerName(2, 'C')", "invalid player index (2)"},
          {"SetPlayerName(1, 'C')", "can only change local player"},
          {"GetProfileName(1)", "requesting name of missing player (1)"},
          {"SetPlayerToAI(1)", "nil"},
          {"GetPlayerType(1)", "1"},
          {"SetPlayerAIDifficulty(1, 4)", "player ai difficulty level out of bounds"},
          {"SetPlayerAIDifficulty(1, -1)", "type expected=unsigned int"},
          {"SetPlayerReady(1)", "nil"},
          {"SetPlayerReady(1)", "can't change player after it has been set to ready"},
          {"GetTerms()", "nil"},
          {"GetCommandLineString('Init')", "script.lua"},
          {"GetCommandLineString('nothing')", "Use IsCommandLineOptionSet first."},
      };
    // pcall catches the error of a line, so the lines after it still run; r is then the error
    // message, otherwise the result.
    std::string script =
        "function check(n, f) local ok, r = pcall(f) print('#' .. n .. ' ' .. tostring(r)) end\n";
    int count = 0;
    const auto add = [&](const char* hook, const auto& lines) {
        script += std::string("function ") + hook + "()\n";
        for (const auto& entry : lines)
        {
            // The fourth entry, for example, becomes check(3, function() return GetOption('ABCD')
            // end) and prints "#3 1". The count runs on into the second table, whose lines begin
            // at 22.
            script += "check(" + std::to_string(count++) + ", function() return " + entry.line + " end)\n";
        }
        // SCRIPT_Before has to return true, or SCRIPT_Connect would not be called and the second
        // table would print nothing.
        script += "return true end\n";
    };
    add("SCRIPT_Before", before);
    add("SCRIPT_Connect", connect);

    ScriptRun run(script);
    // The exit code doesn't matter here; the answers are in the log.
    run.Run();
    // Starts the numbers again, so the tables must be looked up in the order in which they were
    // added.
    count = 0;
    const auto expect = [&](const auto& lines) {
        for (const auto& entry : lines)
        {
            // The blank belongs to what is searched for: "#1" alone would also be found in "#12".
            const std::string number = "#" + std::to_string(count++) + " ";
            // Kept in a variable because the iterator found below points into it.
            const std::vector<std::string> log = run->log.Lines();
            const auto line = std::find_if(log.begin(), log.end(), [&](const std::string& text) {
                return text.find(number) != std::string::npos;
            });
            // Leaves the lambda when the line is missing, since the end iterator can't be read
            // below.
            ASSERT_NE(line, log.end()) << entry.line;
            EXPECT_NE(line->find(entry.expected), std::string::npos) << entry.line << ": " << *line;
        }
    };
    expect(before);
    expect(connect);
}

// SetPlayerToAI must work on the last of the eight places too, index 7. The type printed for it is
// 1, the same that place 1 has in the table above after that call.
TEST(ScriptedFrontEnd, FillsAlsoThePlacesThatAnOperationKeepsForComputers)
{
    ScriptRun run("function SCRIPT_Before() SetGameSkirmishMP('8p_armour') return true end "
                  "function SCRIPT_Connect() SetPlayerToAI(7) print('#type ' .. GetPlayerType(7)) end");
    run.Run();
    EXPECT_TRUE(run->log.Contains("#type 1"));
}

TEST(ScriptedFrontEnd, LooksForANetworkMatchOnlySoLong)
{
    // The wait of 3 is accepted, whereas the table above has a wait of 2 refused.
    ScriptRun run("function SCRIPT_Before() SetGameJoin('nobody hosts this', 3) return true end");
    ASSERT_TRUE(run->Start());
    int seconds = 0;
    // Each frame is counted as one second. The limit of 10 ends the loop if the search doesn't
    // give up by itself.
    while (seconds < 10 && run->RunFrame(1))
    {
        ++seconds;
    }
    // The program may not end before the wait of 3 is over, and it must have ended by itself
    // before the limit.
    EXPECT_GE(seconds, 3);
    EXPECT_LT(seconds, 10);
    EXPECT_EQ(GameAppData::Get()->exitCode, ScriptedFrontEnd2::NoConnection);
}
