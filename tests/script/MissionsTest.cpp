// The missions of the game, played by the program itself.

#include "MatchRun.h"

#include <gtest/gtest.h>

namespace
{
constexpr int longestMission = 10 * 60 * World::FramesPerSecond;

class Missions : public testing::TestWithParam<const char*>
{
protected:
    /// A mission in which "me" or "foe" is far stronger than the other.
    void StartWithTanksFor(const char* side)
    {
        ASSERT_TRUE(run.StartMission(GetParam()));
        EXPECT_EQ(
            run.Run(std::string("Vesk_DoString([[for i = 1, 8 do Squad_Spawn('sbps\\\\halvorn\\\\tank', ") +
                    side + ", Marker_GetPosition(Marker_Find('village'))) end]])"),
            "");
    }

    void PlayToTheEnd()
    {
        EXPECT_TRUE(run.PlayToTheEnd(longestMission));
        EXPECT_FALSE(run->log.Contains(".vesk:")) << "an error of the script";
    }

    MatchRun run;
};

INSTANTIATE_TEST_SUITE_P(All, Missions, testing::Values("m1", "m2", "m3"),
                         [](const auto& info) { return std::string(info.param); });
}

TEST_P(Missions, CanBeWon)
{
    StartWithTanksFor("me");
    EXPECT_EQ(run.Ask("Misc_AIControlLocalPlayer()"), "true\n");
    PlayToTheEnd();
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
}

TEST_P(Missions, AreLostByWhoeverDoesNothing)
{
    StartWithTanksFor("foe");
    PlayToTheEnd();
    EXPECT_FALSE(run.GetMatch().GetEnd().won);
}

TEST(Mission, SavedInTheMiddleItEndsWithItsMedal)
{
    MatchRun run;
    const PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup("medalbps\\village");
    ASSERT_TRUE(run.StartMission("m1"));
    run.Run("Misc_AIControlLocalPlayer()");
    run.Play(1000);
    const std::uint32_t frame = run.GetMatch().GetCurrentFrame();
    run.Run("saved = save('Half time')");
    run.Play(100);

    run.Run("loadsavegame_sp(saved)");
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
