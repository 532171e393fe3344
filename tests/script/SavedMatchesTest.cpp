// Saved games go on as if nothing had happened.

#include "MatchRun.h"

#include "match/SimulationController.h"
#include "match/setup/AppServices.h"

#include <gtest/gtest.h>

namespace
{
/// After each frame of the simulation.
std::vector<uint32_t> GetChecksums(MatchRun& run, int frames)
{
    std::vector<uint32_t> checksums;
    for (int i = 0; i < frames; ++i)
    {
        // One frame at a time, so that a comparison of whole lists shows at which frame two runs
        // part.
        run.Play(1);
        checksums.push_back(World::Current()->ComputeChecksum());
    }
    return checksums;
}

ScenarioDesc Save()
{
    ScenarioDesc saved;
    EXPECT_TRUE(AppServices::Get().SaveGame(u"Halfway", ScenarioDesc::PlayerSave, saved));
    return saved;
}

void Load(MatchRun& run, const ScenarioDesc& saved)
{
    // The record only names what to load; the frame after it lets the program begin, before
    // RunUntilPlaying looks at the state.
    GameApp::Get()->SetScenarioRecord(saved);
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
}

/// Saved when the events of the beginning are over.
void ExpectToGoOn(MatchRun& run, int seconds)
{
    run.Play(40 * World::FramesPerSecond);
    const ScenarioDesc saved = Save();
    // Only the last checksum is kept, taken after the whole time has been played. The seconds must
    // be more than zero, or the list would have no last element.
    const uint32_t wentOn = GetChecksums(run, seconds * World::FramesPerSecond).back();
    Load(run, saved);
    EXPECT_EQ(GetChecksums(run, seconds * World::FramesPerSecond).back(), wentOn);
}

class SavedMissions : public testing::TestWithParam<const char*>
{};

INSTANTIATE_TEST_SUITE_P(All, SavedMissions, testing::Values("m1", "m3", "k1"),
                         [](const auto& info) { return std::string(info.param); });
}

/// Their scripts tell the computers once a second to rest.
TEST_P(SavedMissions, LetTheGuardsSleep)
{
    // One save for each frame of a whole second, so whatever the scripts do once a second falls at
    // a different distance from each save.
    constexpr int saves = World::FramesPerSecond, frames = 100;
    MatchRun run;
    ASSERT_TRUE(run.StartMission(GetParam()));
    run.Play(40 * World::FramesPerSecond);
    std::vector<ScenarioDesc> saved;
    std::vector<uint32_t> wentOn;
    for (int i = 0; i < saves; ++i)
    {
        saved.push_back(Save());
        // One frame follows each save, so entry i is the checksum of the first frame after save i.
        // With the 100 frames added below, the list is long enough for the last save, too.
        wentOn.push_back(GetChecksums(run, 1).front());
    }
    const std::vector<uint32_t> later = GetChecksums(run, frames);
    wentOn.insert(wentOn.end(), later.begin(), later.end());
    for (int i = 0; i < saves; ++i)
    {
        Load(run, saved[size_t(i)]);
        // Save i is compared with the 100 entries from i on: the save with i = 3 has to repeat
        // entries 3 to 102.
        EXPECT_EQ(GetChecksums(run, frames), std::vector(wentOn.begin() + i, wentOn.begin() + i + frames))
            << i << " frames later";
    }
}

/// Some bring reinforcements minutes later.
TEST_P(SavedMissions, GoOnWithAllTheirRules)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission(GetParam()));
    ExpectToGoOn(run, 5 * 60);
}

/// Their maps have scripts, too.
TEST(SavedMatch, GoesOnWithAllRulesOfTheMap)
{
    constexpr uint32_t expert = 3;
    for (const char* map : {"4p_wall", "8p_armour", "8p_road"})
    {
        SCOPED_TRACE(map);
        MatchRun run;
        ASSERT_TRUE(run.StartSkirmish(map, 0, expert));
        ExpectToGoOn(run, 100);
    }
}

TEST(SavedMatch, HoldsTheOrdersThatWaitForTheNextFrame)
{
    MatchRun run;
    constexpr uint32_t expert = 3; // easy ones give no orders for minutes
    ASSERT_TRUE(run.StartSkirmish("4p_demo", 0, expert));
    run.Play(30 * World::FramesPerSecond);
    // Belongs to the match being played, so it is used only before Load replaces that match.
    const SimulationController& controller = *run.GetMatch().GetController();
    const uint32_t sent = controller.GetCommandsSent();
    ScenarioDesc saved;
    std::vector<uint32_t> wentOn;
    // Saves before each frame and overwrites the save before, until a frame in which commands are
    // sent. What remains is the state just before that frame, and wentOn begins with the frame's
    // checksum.
    for (int i = 0; i < 100 && controller.GetCommandsSent() == sent; ++i)
    {
        saved = Save();
        wentOn = GetChecksums(run, 1);
    }
    ASSERT_GT(controller.GetCommandsSent(), sent) << "the computers have ordered nothing";
    for (const uint32_t checksum : GetChecksums(run, 100))
    {
        wentOn.push_back(checksum);
    }
    Load(run, saved);
    // As many frames as were recorded: the one with the orders and the 100 after it.
    EXPECT_EQ(GetChecksums(run, int(wentOn.size())), wentOn);
}

TEST(SavedMatch, GoesOnInTheMiddleOfABattleAmongHouses)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish("2p_town"));
    run.Play(1);
    {
        // Held only while the script runs, and ended with the block before frames are played
        // again.
        const World::RandomScope random(*World::Current());
        // Seven places from -18 to 18 with two squads at each give 14 squads a side. The
        // subtraction binds tighter than the joining of strings, so player 1 heads for 'start_2'
        // and player 2 for 'start_1'.
        ASSERT_TRUE(run.GetMissionScript().RunString(
            "for i = 1, 2 do\n"
            "    local player, home, goal = World_GetPlayerAt(i), 'start_' .. i, 'start_' .. 3 - i\n"
            "    for x = -18, 18, 6 do\n"
            "        Mission_Spawn('tank', player, home, x, 20)\n"
            "        Mission_Spawn('rifles', player, home, x, 28)\n"
            "    end\n"
            "    Cmd_AttackMove(Player_GetSquads(player), Mission_Place(goal))\n"
            "end",
            false));
    }
    const size_t squads = World::Current()->GetSquads().size();
    // Plays until a quarter of the squads is lost, so the save falls into the fighting.
    // Multiplying first keeps the fraction: 30 squads give 90 / 4, or 22.
    while (World::Current()->GetSquads().size() > squads * 3 / 4)
    {
        run.Play(1);
        ASSERT_LT(World::Current()->GetCurrentFrame(), 100u * World::FramesPerSecond) << "nobody falls";
    }
    const ScenarioDesc saved = Save();
    const std::vector<uint32_t> wentOn = GetChecksums(run, 200);
    // The loop can stop at exactly three quarters. Fewer squads 200 frames later mean that losses
    // went on, so the compared stretch isn't a quiet one.
    EXPECT_LT(World::Current()->GetSquads().size(), squads * 3 / 4) << "the battle was over";
    Load(run, saved);
    EXPECT_EQ(GetChecksums(run, 200), wentOn);
}
