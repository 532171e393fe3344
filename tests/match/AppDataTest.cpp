/*
 * Saves a game's setup into a memory stream and loads it into a GameInfo that was reset and
 * changed in between.
 */
#include "match/AppData.h"
#include "kits/vault/Chunky.h"
#include "match/setup/GameInfo.h"

#include <gtest/gtest.h>

TEST(AppData, SetupOfASavedGameComesBackIntoTheSameScenario)
{
    GameInfo info;
    info.gameType = GameInfo::Skirmish;
    info.SetPlayerCount(3);
    info.GetPlayer(0).name = u"Ann";
    info.GetPlayer(2).team = 7;

    RamStream stream;
    Chunky writer(stream);
    AppData::SaveGameInfo(writer, info);

    info.ResetInfo();
    // Slot 3 isn't in the stream, so Dan must outlast the loading.
    info.SetPlayerCount(4); // one more than was saved
    info.GetPlayer(3).name = u"Dan";
    stream.SetPosition(0);
    Chunky reader(stream);
    AppData::LoadGameInfo(reader, info);
    EXPECT_EQ(info.gameType, GameInfo::Skirmish);
    EXPECT_EQ(info.GetPlayer(0).name, u"Ann");
    EXPECT_EQ(info.GetPlayer(2).team, 7u);
    EXPECT_EQ(info.GetPlayer(3).name, u"Dan");
}
