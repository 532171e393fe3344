#include "tests/app/RunningApp.h"

#include <gtest/gtest.h>

#include "script/LuaLibraryApp.h"

namespace
{
/// The result of an expression in the console's state.
std::string Evaluate(const std::string& code)
{
    LuaConfig& state = *GlobalLua::GetState();
    // Without this, code that fails would show the result of the expression before it. An
    // expression that yields nil gives "nil", while a failed one leaves "(failed)".
    state.ClearVariable("result");
    state.RunString("result = tostring(" + code + ")", false);
    std::string result = "(failed)";
    state.GetString("result", result);
    return result;
}

TEST(LuaLibraryApp, AnswersQuestionsAboutTheApplication)
{
    LuaLibraryApp::Register();
    RunningApp run({"hello"});
    Plat::Options::Set("map", "m1");
    ASSERT_TRUE(run.Start());
    run.RunFrame();
    run.RunFrame();

    // The order counts for the pair that toggles. The two frames run above are the frame count
    // expected here, and unlike the Misc_ functions, cmdline_exist takes a dash as part of the
    // name.
    const std::pair<const char*, const char*> cases[] = {
        {"cmdline_exist('hello')", "true"},
        {"cmdline_exist('-hello')", "false"},
        {"cmdline_string('map')", "m1"},
        {"cmdline_string('absent')", ""},
        {"app_isgamealive()", "false"},
        {"network_ishost()", "false"},
        {"network_sessionname()", "nosession"},
        {"getbuildtype()", "RTM"},
        {"app_getrenderframecount()", "2"},
        {"app_warningsat(app_warningscount())", ""},
        {"app_togglePerfRecorderDebug()", "true"},
        {"app_togglePerfRecorderDebug()", "false"},
        {"app_fixedframerate", "nil"}, // for developers only
        {"render", "nil"},
        {"crash('oops')", "(failed)"}, // no result, and no end either
        {"loadsavegame_mp('missing')", "(failed)"},
    };
    for (const auto& [code, expected] : cases)
    {
        EXPECT_EQ(Evaluate(code), expected) << code;
    }
    // The load that failed must not have left a change of state waiting for the next frame.
    EXPECT_EQ(GameAppData::Get()->pendingTransition, GameApp::NoTransition);
}

TEST(LuaLibraryApp, SteersTheApplication)
{
    LuaLibraryApp::Register();
    RunningApp run({"dev"});
    ASSERT_TRUE(run.Start());
    const auto call = [](const char* code) {
        EXPECT_TRUE(GlobalLua::GetState()->RunString(code, false)) << code;
    };

    // Eight frames a second make each one 1/8 of a second long.
    call("app_fixedframerate(8)");
    run.RunFrame();
    EXPECT_FLOAT_EQ(run.frontEnd.seconds, 0.125f);
    call("render()");
    EXPECT_FALSE(GameAppData::Get()->renderUi || GameAppData::Get()->renderWorld);
    // Two calls don't lead back to the start: the world is drawn again although render() had
    // turned it off, and the interface stays off.
    call("norenderwithupdate_toggle() norenderwithupdate_toggle()");
    EXPECT_FALSE(GameAppData::Get()->renderUi);
    EXPECT_TRUE(GameAppData::Get()->renderWorld);

    call("restart()"); // nothing has been set up yet
    run.RunFrame();
    GameAppData::Get()->gameInfo.gameType = GameInfo::Multiplayer;
    call("restart()");
    run.RunFrame();
    // Neither a restart without a setup nor one of a multiplayer game reached the front end; its
    // one start is still that of the program.
    EXPECT_EQ(run.frontEnd.startTypes, std::vector<int>{FrontEnd::ProgramStart});
    GameAppData::Get()->gameInfo.gameType = GameInfo::Skirmish;
    call("restart()");
    run.RunFrame();
    EXPECT_EQ(run.frontEnd.startTypes.back(), FrontEnd::BackFromMatch);

    call("quit()");
    EXPECT_FALSE(run.RunFrame());
    EXPECT_EQ(GameAppData::Get()->exitCode, 0);
}
}
