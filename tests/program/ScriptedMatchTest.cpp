/*
 * Runs the whole program with command-line options and Lua scripts, and judges it from outside: by
 * the text it prints, its exit code and the files it leaves. A test writes the scripts it needs
 * into the program's folder before Start, since their names go in as arguments. End then gives the
 * exit code, and the output is searched after that.
 */
#include "tests/support/ProgramRun.h"

#include <gtest/gtest.h>

TEST(ScriptedFrontEnd, PlaysTheDemoMatchToItsEnd)
{
    ProgramRun program;
    program.Start({"noappwindow", "nulldevice", "nosound", "forceactive", "dev", "pressanykey",
                   "multiple_instances", "-Init", "demo_skirmish.lua", "-exec", "demo_start.lua",
                   "-gameendexec", "demo_end.lua"});
    EXPECT_TRUE(program.WaitFor("Starting mission..."));
    EXPECT_TRUE(program.WaitFor("Ending mission"));
    EXPECT_EQ(program.End(), 0) << program.GetOutput();
}

TEST(ScriptedFrontEnd, GoesOnWithASavedGame)
{
    ProgramRun program;
    // The function runs once a frame, so its 60th call saves the game and quits, which ends the
    // run without any wait on a clock.
    std::ofstream(program.GetPath("save.lua"))
        << "app_fixedframerate(8) frame = 0\n"
           "timer_addframe('frame = frame + 1 if frame == 60 then save(\"Evening\") quit() end')";
    std::ofstream(program.GetPath("load.lua"))
        << "function SCRIPT_Before() SetGameLoadMP('2p_demo - save0') return true end";
    const auto play = [&](const char* setup) {
        program.Start({"noappwindow", "nulldevice", "nosound", "forceactive", "dev", "pressanykey",
                       "multiple_instances", "-Init", setup, "-exec", "save.lua"});
        EXPECT_EQ(program.End(), 0) << program.GetOutput();
    };
    play("demo_skirmish.lua");
    EXPECT_NE(program.GetOutput().find("GAME -- Frame 5"), std::string::npos); // 59, where he leaves
    play("load.lua");
    // The script counts from 0 again, but the game goes on from the saved frame: 59 and some 60
    // more end close to 119.
    EXPECT_NE(program.GetOutput().find("GAME -- Frame 11"), std::string::npos);
    // The second run saves as well, under the next number beside the save0 it was loaded from.
    EXPECT_TRUE(program.HasUserFile("Savegames/OstraHvn/Skirmish/2p_demo - save1.hvnsav"));
}

/// Else the match would go on for ever, with nobody playing.
TEST(ScriptedFrontEnd, EndsWhenAScriptOfTheMatchCannotRun)
{
    const struct
    {
        const char *code, *line;
    } cases[] = {{"x = 1\nnobody.plays()", "broken.lua:2: attempt to index global 'nobody'"},
                 {"x = = 1", "broken.lua:1: unexpected symbol"},
                 {nullptr, "Failed to open auto-exec file 'broken.lua'"}};
    for (const auto& test : cases)
    {
        ProgramRun program;
        // Without code the file stays unwritten, so that the third case fails on opening it.
        if (test.code)
        {
            std::ofstream(program.GetPath("broken.lua")) << test.code;
        }
        program.Start({"noappwindow", "nulldevice", "nosound", "forceactive", "dev", "pressanykey",
                       "fastload", "multiple_instances", "-Init", "demo_skirmish.lua", "-exec",
                       "broken.lua"});
        EXPECT_EQ(program.End(), 254) << program.GetOutput();
        EXPECT_NE(program.GetOutput().find(test.line), std::string::npos) << program.GetOutput();
    }
}
