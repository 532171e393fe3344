/*
 * Asks the Lua library "game_setup" about command line options and has it change teams, then
 * compares the answers with the options and the setup in C++. Options belong to the whole process,
 * so the first test removes the one it set.
 */
#include "ScriptState.h"

#include "app/GameAppData.h"
#include "kits/host/Options.h"

#include <gtest/gtest.h>

TEST(LuaGameSetup, KnowsTheCommandLineWithOrWithoutDashes)
{
    Plat::Options::Set("speed", "7");
    ScriptState script({"game_setup"});
    // The option is stored without dashes, and leading ones are dropped from the question.
    for (const char* option : {"speed", "-speed", "--speed"})
    {
        const std::string argument = std::string("('") + option + "')";
        EXPECT_EQ(script.Ask("Misc_IsCommandLineOptionSet" + argument), "true");
        EXPECT_EQ(script.Ask("Misc_GetCommandLineString" + argument), "7");
    }
    Plat::Options::Remove("speed");
    EXPECT_EQ(script.Ask("Misc_IsCommandLineOptionSet('-speed')"), "false");
    EXPECT_NE(script.Ask("Misc_GetCommandLineString('-speed')")
                  .find("option (speed) that is not set. Use Misc_IsCommandLineOptionSet first."),
              std::string::npos);
}

TEST(LuaGameSetup, ChangesTeamsOfPlayersWhoExist)
{
    ScriptState script({"game_setup"});
    EXPECT_NE(script.Run("Game_SetPlayerTeam(1, 0)").find("there is no player 1"), std::string::npos);

    // From here on the script finds a setup. Scripts count players from 1 and GetPlayer from 0, so
    // player 2 is GetPlayer(1).
    GameAppData app;
    GameInfo& setup = app.gameInfo;
    setup.SetPlayerCount(2);
    EXPECT_EQ(script.Run("Game_SetPlayerTeam(2, 3)"), "");
    EXPECT_EQ(setup.GetPlayer(1).team, 3u);
    // With two players, 0 and 3 lie just outside the range.
    for (const char* player : {"0", "-1", "3"})
    {
        EXPECT_NE(script.Run(std::string("Game_SetPlayerTeam(") + player + ", 1)").find("there is no player"),
                  std::string::npos);
    }
    EXPECT_NE(script.Run("Game_SetPlayerTeam(2, -1)").find("there is no team -1"), std::string::npos);
    EXPECT_EQ(setup.GetPlayer(1).team, 3u);
}
