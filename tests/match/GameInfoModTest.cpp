/*
 * Checks how a GameInfo puts its slots and rules in order, has them validated and hands them to
 * the mod. The helpers build a skirmish from lists of slot types and races and read back what
 * arrived. ApplyToModSetup writes into the setup behind ModInterface, which the tests share, so
 * GetSetup shows what the last handover left there.
 */
#include "LocalMatch.h"

#include "kits/fault/TestLog.h"
#include "kits/pack/ModSetup.h"

#include <gtest/gtest.h>

namespace
{
using Numbers = std::vector<uint32_t>;

/// A skirmish with slots of these types and races.
GameInfo Make(const Numbers& types, const std::vector<std::string>& races = {})
{
    // Of the types used here 0 is a human, 1 a computer, and 5 and 6 are slots without a player.
    // Slots beyond the end of races become allies.
    GameInfo info = MakeSkirmish();
    info.players.clear();
    info.SetPlayerCount(uint32_t(types.size()));
    for (size_t i = 0; i < types.size(); ++i)
    {
        info.players[i].type = types[i];
        info.players[i].raceName = i < races.size() ? races[i] : "allies";
    }
    return info;
}

// Takes a copy, so the caller's teams and races stay as they were.
Numbers AssignTeams(GameInfo info)
{
    info.AssignTeams();
    Numbers teams;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        teams.push_back(slot.team);
    }
    return teams;
}

const ModSetup& GetSetup()
{
    // The cast is unchecked and holds only while the setup behind the interface is a ModSetup.
    return static_cast<const ModSetup&>(*ModInterface::i()->SetupGet());
}
}

TEST(GameInfoMod, TeamsFollowTheirMode)
{
    GameInfo free = Make({0, 5, 1});
    free.freeForAll = true;
    // Everybody gets his slot index as team, so the player in slot 2 has team 2 although slot 1 is
    // empty.
    EXPECT_EQ(AssignTeams(free), Numbers({0, 0, 2}));

    GameInfo races = Make({0, 1, 1, 1, 5}, {"axis", "allies", "axis_vanguard", "martians", "axis"});
    races.teamsByRace = true;
    races.players[3].team = 7;
    // Races of the allies go to team 0 and those of the axis to team 1. An unknown race keeps the
    // team it had, here 7, and the empty slot stays at 0 in spite of its race.
    EXPECT_EQ(AssignTeams(races), Numbers({1, 0, 1, 7, 0}));

    GameInfo automatic = Make({0, 1, 5, 1, 1, 1});
    automatic.autoTeams = true;
    // no number of teams: nothing to share out
    EXPECT_EQ(AssignTeams(automatic), Numbers({0, 0, 0, 0, 0, 0}));
    automatic.autoTeamCount = 2;
    // Called on the object itself, because the helper's copy would hide the new races that are
    // looked at below.
    automatic.AssignTeams();
    // Five players in two teams make three and two: slots 0, 1 and 3 get team 0, slots 4 and 5
    // team 1. The empty slot 2 isn't counted.
    EXPECT_EQ(AssignTeams(automatic), Numbers({0, 0, 0, 0, 1, 1}));
    std::vector<std::string> names;
    for (const GameInfo::PlayerSlot& slot : automatic.players)
    {
        names.push_back(slot.raceName);
    }
    // Computers get races that suit their team and differ within it.
    EXPECT_EQ(names[1], "allies_dominion");
    EXPECT_TRUE(names[4].starts_with("axis") && names[5].starts_with("axis") && names[4] != names[5]);

    // Without a mode the chosen teams stay together and only the gaps are closed: 2 becomes 0 and
    // 5 becomes 1.
    GameInfo gaps = Make({0, 1, 1});
    gaps.players[0].team = gaps.players[1].team = 2;
    gaps.players[2].team = 5;
    EXPECT_EQ(AssignTeams(gaps), Numbers({0, 0, 1}));
}

TEST(GameInfoMod, KeepsTheWinConditionsThatTheModKnows)
{
    Fault::TestLog log;
    GameInfo info = MakeSkirmish();
    // 0 and 7 are unknown and the second 2 is a duplicate; what remains keeps its order.
    info.SetWinConditions({2, 0, 2, 7, 1});
    EXPECT_EQ(info.winConditions, Numbers({2, 1}));
    // A scenario under sp brings its own rules, so validation empties the list.
    info.scenario.SetPath("data:scenarios\\sp\\m1");
    info.ValidateWinConditions();
    EXPECT_TRUE(info.winConditions.empty());
    // The list is still empty, and without such a scenario that is an error.
    info.scenario = {};
    EXPECT_THROW(info.ValidateWinConditions(), dbFatalError);
}

TEST(GameInfoMod, TheModRefusesWhatItDoesntKnow)
{
    Fault::TestLog log;
    GameInfo info = MakeSkirmish();
    info.SetDefaultOptions();
    EXPECT_EQ(info.GetOptionCount(), 3u);
    int32_t reason = 0;
    EXPECT_TRUE(info.ValidateWithMod(reason));
    EXPECT_FALSE(GameInfoModValidate(nullptr, reason));

    // One copy for each fault, so that the reason can only come from the fault that is tested.
    GameInfo option = info, race = info, army = info;
    option.SetOption(0x52535354, 9);
    EXPECT_FALSE(option.ValidateWithMod(reason));
    EXPECT_EQ(reason, GameInfo::BadOption);
    race.players[1].raceName = "martians";
    EXPECT_FALSE(race.ValidateWithMod(reason));
    EXPECT_EQ(reason, GameInfo::BadArmy);
    army.players[0].armyKeyListA = {Dictionary::Instance().GetKey("no such item")};
    EXPECT_FALSE(army.ValidateWithMod(reason));
    EXPECT_TRUE(log.Contains("GameInfoModValidate - Player [Änne] in slot [0] has an invalid army"));
    army.gameType = race.gameType = GameInfo::Campaign; // missions choose their own armies
    EXPECT_TRUE(army.ValidateWithMod(reason) && race.ValidateWithMod(reason));
}

TEST(GameInfoMod, HandsTheSetupOver)
{
    // Only slots 1 and 3 have players. They become players 0 and 1 of the setup and remember their
    // slot in slotIndex.
    GameInfo info = Make({5, 1, 6, 0}, {"", "axis", "", "allies"});
    info.players[3].name = u"Änne";
    info.players[1].aiDifficulty = 3;
    info.players[1].team = 2;
    info.SetOption(0x5650544B, 2);
    info.SetUIntValue("GameMajorVersion", 600);
    info.winConditions = {2};
    ModInterface::i()->SetupBegin(true);
    info.ApplyToModSetup();
    ModInterface::i()->SetupEnd();

    const ModSetup& setup = GetSetup();
    EXPECT_EQ(setup.GetGameMode(), 2);
    EXPECT_EQ(setup.GetRandomSeed(), 7);
    // The option holds the number of a choice, 2, and the mod turns it into the amount.
    EXPECT_EQ(setup.GetOptionAmount(0x5650544B), 1000);
    EXPECT_TRUE(setup.IsWinConditionEnabled("annihilation"));
    EXPECT_FALSE(setup.IsWinConditionEnabled("victory_points"));
    ASSERT_TRUE(setup.FindNamedValue("GameMajorVersion"));
    ASSERT_EQ(setup.GetPlayers().size(), 2u); // numbered without the empty slots
    EXPECT_EQ(setup.GetPlayers()[0].slotIndex, 1u);
    EXPECT_EQ(setup.GetPlayers()[0].aiDifficulty, 3u);
    EXPECT_EQ(setup.GetPlayers()[0].team, 2u);
    EXPECT_TRUE(setup.GetPlayers()[1].isHuman);
    EXPECT_EQ(setup.GetPlayers()[1].slotIndex, 3u);
    EXPECT_EQ(setup.GetPlayers()[1].name, u"Änne");
}

TEST(GameInfoMod, AMapWithFixedPlacesKeepsThemWhateverTheOptionSays)
{
    constexpr uint32_t startingPlaces = 0x534C4F43;
    for (const bool isFixed : {false, true})
    {
        GameInfo info = MakeSkirmish();
        info.SetOption(startingPlaces, 0);
        info.scenario.hasFixedStartingLocations = isFixed;
        info.ApplyToModSetup();
        // The 0 set above reaches the mod only if the map leaves the places open; fixed places
        // turn it into 1.
        EXPECT_EQ(ModInterface::i()->SetupGet()->GetOptionValue(startingPlaces), isFixed ? 1 : 0);
    }
}

TEST(GameInfoMod, AReplayHasTheSeedThatTheModWasGiven)
{
    Fault::TestLog log;
    GameInfo info = MakeSkirmish();
    // -1 asks for a seed to be drawn during the handover. It isn't written back, so the recorder
    // has to take the seed from the mod's setup, and the handover must come before the recording.
    info.randomSeed = -1;
    info.ApplyToModSetup();
    EXPECT_GE(GetSetup().GetRandomSeed(), 0);
    EXPECT_EQ(info.randomSeed, -1); // the next match draws anew

    GameRecorder recorder;
    recorder.StartRecording(info);
    recorder.WriteRecordingFile();
    GameInfo replayed;
    ASSERT_TRUE(GameRecorder::ReadPlaybackInfo("playback:temp.rec", replayed));
    EXPECT_EQ(replayed.randomSeed, GetSetup().GetRandomSeed());
}
