/*
 * Saves the setup of a skirmish for three players to a stream in memory, resets it, and loads it
 * back over a setup that has four players.
 */
#include "RunningApp.h"

#include "kits/vault/Chunky.h"

#include <gtest/gtest.h>

TEST(AppData, SetupOfASavedGameComesBackIntoTheSameScenario)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    GameAppData& data = *GameAppData::Get();
    data.gameInfo.gameType = GameInfo::Skirmish;
    data.gameInfo.SetPlayerCount(3);
    data.gameInfo.GetPlayer(0).name = u"Ann";
    data.gameInfo.GetPlayer(2).team = 7;

    RamStream stream;
    Chunky writer(stream);
    data.appData.SaveGameInfo(writer);

    data.gameInfo.ResetInfo();
    data.gameInfo.SetPlayerCount(4); // one more than was saved
    // The stream holds players 0 to 2 only, so loading has to leave this fourth one as it is.
    data.gameInfo.GetPlayer(3).name = u"Dan";
    stream.SetPosition(0);
    Chunky reader(stream);
    data.appData.LoadGameInfo(reader);
    EXPECT_EQ(data.gameInfo.gameType, GameInfo::Skirmish);
    EXPECT_EQ(data.gameInfo.GetPlayer(0).name, u"Ann");
    EXPECT_EQ(data.gameInfo.GetPlayer(2).team, 7u);
    EXPECT_EQ(data.gameInfo.GetPlayer(3).name, u"Dan");
}
