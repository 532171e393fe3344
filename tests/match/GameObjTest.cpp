#include "DemoMatch.h"

#include "match/PlaybackSynchronization.h"

#include <gtest/gtest.h>

TEST(GameObj, PlaysASkirmishFromSetupToWinnerAndReplaysIt)
{
    std::vector<std::uint32_t> checksums;
    {
        DemoMatch demo;
        demo.Start();
        EXPECT_EQ(demo.Load(), 35);
        ASSERT_TRUE(demo.game.SwitchLocalPlayerToAI());
        checksums = demo.Play(50000);
        ASSERT_TRUE(demo.game.IsMatchOver());
        EXPECT_EQ(demo.end.reason, MatchEnd::GameOver);
        demo.game.ShutdownGameObj(false);
    }

    DemoMatch replay;
    ASSERT_EQ(replay.recorder.OpenPlayback("playback:temp.rec", replay.info), checksums.size());
    replay.info.gameType = GameInfo::Playback;
    replay.info.ApplyToModSetup();
    replay.game.StartGameObj(std::make_unique<PlaybackSynchronization>(replay.recorder));
    replay.Load();
    EXPECT_EQ(replay.Play(50000), checksums);
    EXPECT_TRUE(replay.game.IsMatchOver());
}
