// The missions of the game, played by the program itself.

#include "MatchRun.h"

#include <gtest/gtest.h>

namespace
{
constexpr int longestMission = 10 * 60 * World::FramesPerSecond;

class Missions : public testing::TestWithParam<const char*>
{
protected:
    /// Nothing went wrong in the mission's script.
    void ExpectNoErrors() { EXPECT_FALSE(run->log.Contains(".vesk:")); }

    MatchRun run;
};

INSTANTIATE_TEST_SUITE_P(All, Missions, testing::Values("m1", "m2", "m3"),
                         [](const auto& info) { return std::string(info.param); });
}

TEST_P(Missions, CanBeWon)
{
    ASSERT_TRUE(run.StartMission(GetParam()));
    EXPECT_EQ(run.Ask("Misc_AIControlLocalPlayer()"), "true\n");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
    ExpectNoErrors();
}

TEST_P(Missions, CanBeLost)
{
    ASSERT_TRUE(run.StartMission(GetParam()));
    run.Play(100);
    run.GetMatch().KillSimPlayer(GameObj::Surrender, run.GetMatch().GetLocalPlayerId());
    ASSERT_TRUE(run.PlayToTheEnd(100));
    EXPECT_FALSE(run.GetMatch().GetEnd().won);
    ExpectNoErrors();
}

TEST(Mission, SavedInTheMiddleItEndsWithItsMedal)
{
    MatchRun run;
    const PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup("medalbps\\village");
    ASSERT_TRUE(run.StartMission("m1"));
    run.Run("Misc_AIControlLocalPlayer()");
    run.Play(1000);
    const std::uint32_t frame = run.GetMatch().GetCurrentFrame();
    EXPECT_NE(run.Run("save('Half time')").find("saved."), std::string::npos);
    run.Play(100);

    run.Run("loadsavegame_sp('Half time')");
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    EXPECT_LT(run.GetMatch().GetCurrentFrame(), frame + 10);
    EXPECT_FALSE(CampaignState::Get()->IsMedalAwarded(medal, 0));
    run.Run("Misc_AIControlLocalPlayer()");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
    EXPECT_TRUE(CampaignState::Get()->IsMedalAwarded(medal, 0));
    EXPECT_TRUE(run->log.Contains("Medal awarded: medalbps\\village"));
}
