/*
 * Checks the record that describes a match before it starts: resetting it, fitting its slots to a
 * scenario or saved game, finding players in it and validating it. Make builds a record from a
 * list of slot types, and GetTypes and GetTeams turn one back into lists that a single comparison
 * covers. Write and Read carry a record through a chunk stream in memory, for a full round trip
 * and for cut and mutated bytes, while streams of older versions are written by hand.
 */
#include "match/setup/GameInfo.h"

#include "kits/fault/TestLog.h"
#include "kits/host/Options.h"
#include "kits/vault/Chunky.h"
#include "tests/support/Mutator.h"
#include "tests/support/NullAppServices.h"

#include <gtest/gtest.h>

namespace
{
using Types = std::vector<uint32_t>;
using Bytes = std::vector<uint8_t>;

// The count comes first, because the loop writes into slots that SetPlayerCount has to have made.
// Apart from the type, a slot keeps its defaults.
GameInfo Make(const Types& types)
{
    GameInfo info;
    info.SetPlayerCount(uint32_t(types.size()));
    for (size_t i = 0; i < types.size(); ++i)
    {
        info.players[i].type = types[i];
    }
    return info;
}

Types GetTypes(const GameInfo& info)
{
    Types types;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        types.push_back(slot.type);
    }
    return types;
}

Types GetTeams(const GameInfo& info)
{
    Types teams;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        teams.push_back(slot.team);
    }
    return teams;
}

// The sixty characters matter to the campaign test, which expects a match name of exactly
// MaxMatchName characters from this scenario.
ScenarioDesc MakeScenario(uint32_t players)
{
    ScenarioDesc desc;
    desc.SetPath("data:scenarios\\sp\\m1");
    desc.name.text.assign(60, u'x');
    desc.scenarioType = desc.kind = 1;
    desc.maxPlayers = players;
    return desc;
}

// An object of this type only has to exist while a test runs. Nobody passes it on, yet its player
// name turns up in a slot and its build number in a stream.
struct Services : NullAppServices
{
    std::u16string GetPlayerName() const override { return u"Änne"; }
    const char* GetBuildNumber() const override { return "1.2 [today]"; }
};

Bytes Write(const GameInfo& info)
{
    Bytes bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    info.WriteChunk(out);
    return bytes;
}

GameInfo Read(Bytes bytes)
{
    GameInfo info;
    RamStream stream(bytes);
    Chunky in(stream);
    info.LoadFromSaveGame(in);
    return info;
}
}

TEST(GameInfo, ResetKeepsOnlyTheNamedValues)
{
    GameInfo info = Make({0, 1});
    info.SetUIntValue("GameMajorVersion", 600);
    info.SetOption(1, 2);
    info.SetMatchName(u"match");
    info.recordGame = false;
    // ResetInfo looks at this option, so it must be set before the call. It is removed right
    // after, or the fresh record compared below would not get its SyncLevel of 0.
    Plat::Options::Set("sync_high");
    info.ResetInfo();
    Plat::Options::Remove("sync_high");

    EXPECT_EQ(info.gameType, GameInfo::NoGame);
    EXPECT_EQ(info.GetPlayerCount(), 0u);
    EXPECT_EQ(info.GetOptionCount(), 0u);
    EXPECT_TRUE(info.matchName.empty());
    EXPECT_TRUE(info.recordGame);
    EXPECT_EQ(info.randomSeed, -1);
    EXPECT_EQ(info.sessionGuid, "{00000000-0000-0000-0000-000000000000}");
    EXPECT_EQ(info.SyncLevel, 1);
    EXPECT_EQ(GameInfo().SyncLevel, 0);
    EXPECT_EQ(info.uintValues.size(), 1u);
}

TEST(GameInfo, SlotsMakeRoom)
{
    Fault::TestLog log;
    EXPECT_EQ(GetTypes(Make({5, 0, 6, 1})), Types({5, 0, 6, 1}));
    GameInfo info = Make({5, 0, 6, 1});
    // Types 5 and 6 are the empty ones. The players 0 and 1 close up in their order, the empty
    // slots follow, and CountPlayers finds 2 of the 4 slots taken.
    info.MoveEmptySlotsToEnd();
    EXPECT_EQ(GetTypes(info), Types({0, 1, 6, 5}));
    EXPECT_EQ(info.CountPlayers(), 2u);
    EXPECT_EQ(info.LastPlayerOfTypeZero(), 0);
    EXPECT_THROW(info.GetPlayer(4), dbFatalError);

    // Open slots go first, then closed ones, then computers from the end.
    struct Case
    {
        Types before;
        uint32_t count;
        bool fits;
        Types after;
    };
    // From {1, 0, 6, 2, 1} with three places, the closed 6 goes and then the last 1, which leaves
    // {1, 0, 2}. {0, 2, 2} has nothing that may go, so ApplySaveGame returns false and the slots
    // stay as they were. {0} is two short and is filled up with open slots.
    for (const Case& c : {Case{{0, 1, 5, 6}, 2, true, {0, 1}}, Case{{0, 1, 1, 1}, 2, true, {0, 1}},
                          Case{{0, 2, 2}, 2, false, {0, 2, 2}}, Case{{1, 0, 6, 2, 1}, 3, true, {1, 0, 2}},
                          Case{{0}, 3, true, {0, 5, 5}}})
    {
        GameInfo save = Make(c.before);
        EXPECT_EQ(save.ApplySaveGame(MakeScenario(c.count)), c.fits);
        EXPECT_EQ(GetTypes(save), c.after);
    }
}

TEST(GameInfo, PlayersAreFoundByTheirIds)
{
    GameInfo info = Make({1, 2, 0, 0});
    for (uint32_t i = 0; i < 4; ++i)
    {
        info.players[i].stationId = StationId(7);
        // Pairs share an id: slots 0 and 1 get 1000, slots 2 and 3 get 1001. The search for 1001
        // must therefore settle on the first match, slot 2.
        info.players[i].simPlayerId = 1000 + i / 2;
    }
    EXPECT_EQ(info.FindPlayerById(StationId(7)), 1); // computers don't count
    EXPECT_EQ(info.FindPlayerById(StationId(8)), -1);
    EXPECT_EQ(info.FindPlayerByKey(1001), 2);
    EXPECT_EQ(info.LastPlayerOfTypeZero(), 3);
    // Slots 2 and 3 are both of type 0, and the last one wins. A record without such a slot gives
    // null.
    EXPECT_EQ(info.FindLocalHuman(), &info.players[3]);
    EXPECT_FALSE(Make({1, 2, 5}).FindLocalHuman());
}

TEST(GameInfo, TeamModesExcludeEachOther)
{
    GameInfo info;
    info.SetFreeForAll(true);
    // One team is no division, so this call changes nothing and free for all stays on. Two teams
    // are accepted below and switch it off.
    info.SetAutoTeams(true, 1);
    EXPECT_TRUE(info.freeForAll);
    EXPECT_FALSE(info.autoTeams);
    info.SetAutoTeams(true, 2);
    EXPECT_FALSE(info.freeForAll);
    info.SetFreeForAll(true);
    EXPECT_FALSE(info.autoTeams);
    EXPECT_EQ(info.autoTeamCount, 0u);
}

TEST(GameInfo, CampaignMissionIsSetUpFromItsScenario)
{
    const Services services;
    GameInfo info;
    info.SetupFromScenario(MakeScenario(4));
    EXPECT_EQ(GetTypes(info), Types({0, 1, 1, 1}));
    EXPECT_EQ(GetTeams(info), Types({0, 1, 2, 3}));
    EXPECT_EQ(info.players[0].name, u"Änne");
    EXPECT_EQ(info.players[1].aiDifficulty, 0u);
    EXPECT_EQ(info.matchName.size(), GameInfo::MaxMatchName);
    EXPECT_EQ(info.SyncLevel, 2);
    EXPECT_EQ(info.sessionGuid.size(), 38u);
    EXPECT_FALSE(info.IsRecording());

    info.SetupFromScenario(MakeScenario(1));
    EXPECT_EQ(GetTypes(info), Types({0}));
}

TEST(GameInfo, StreamKeepsWhatAMatchNeeds)
{
    const Services services;
    const auto key = [](const char* text) { return Dictionary::Instance().GetKey(text); };
    GameInfo info = Make({0, 6, 3});
    info.gameType = GameInfo::Multiplayer;
    info.randomSeed = 77;
    info.SetOption(0x534C4F43, 2);
    info.SetOption(0x52535354, 1);
    // Sets the first option a second time. Its value changes from 2 to 3 in its old place, so the
    // stream carries two options, not three, in the order they were first set.
    info.SetOption(0x534C4F43, 3);
    info.winConditions = {1, 2};
    info.SetMatchName(u"Größe");
    info.autoTeams = info.teamsByRace = info.isAutomatch = info.leaveWithoutSurrender = true;
    info.autoTeamCount = 3;
    info.atmospherePreset = 4;
    info.intValues[key("int")] = -5;
    info.SetUIntValue("uint", 5);
    info.floatValues[key("float")] = 0.5f;
    info.SetStringValue("string", "text");
    info.int64Values[key("int64")] = -1ll << 40;
    info.uint64Values[key("uint64")] = 1ull << 63;
    // A reference into info.players. It stays valid because the slot count doesn't change again,
    // and the comparisons at the end still read through it.
    GameInfo::PlayerSlot& slot = info.players[0];
    slot.name = u"Änne";
    slot.raceName = "allies";
    slot.team = 2;
    slot.ready = true;
    slot.simPlayerId = 1004;
    slot.armyKey = key("army");
    slot.armyKeyListA = {key("a"), key("b")};
    slot.armyKeyListB = {key("c")};
    slot.armyKeyCounts = {{key("d"), 300}};
    slot.armyEntries = {{1ull << 50, key("e"), key("f"), 1.5f, 9}};

    const GameInfo read = Read(Write(info));
    EXPECT_EQ(GetTypes(read), Types({0, 5, 3})); // a closed slot comes back open
    EXPECT_EQ(read.gameType, info.gameType);
    EXPECT_EQ(read.randomSeed, 77);
    EXPECT_EQ(read.options, (std::vector<GameInfo::Option>{{0x534C4F43, 3}, {0x52535354, 1}}));
    EXPECT_EQ(read.winConditions, info.winConditions);
    EXPECT_EQ(read.matchName, info.matchName);
    EXPECT_TRUE(read.autoTeams && read.teamsByRace && read.isAutomatch && read.leaveWithoutSurrender);
    EXPECT_EQ(read.autoTeamCount, 3u);
    EXPECT_EQ(read.atmospherePreset, 4);
    EXPECT_EQ(read.intValues, info.intValues);
    EXPECT_EQ(read.uintValues, info.uintValues);
    EXPECT_EQ(read.floatValues, info.floatValues);
    EXPECT_EQ(read.stringValues.at(key("string")), key("text"));
    // The test sets no such value: it is the build number of Services.
    EXPECT_EQ(read.stringValues.at(key("GameVersion")), key("1.2 [today]"));
    EXPECT_EQ(read.int64Values, info.int64Values);
    EXPECT_EQ(read.uint64Values, info.uint64Values);
    const GameInfo::PlayerSlot& player = read.players[0];
    EXPECT_EQ(player.name, slot.name);
    EXPECT_EQ(player.raceName, slot.raceName);
    EXPECT_EQ(player.team, 2u);
    EXPECT_TRUE(player.ready);
    EXPECT_EQ(player.simPlayerId, 1004u);
    EXPECT_EQ(player.armyKey, slot.armyKey);
    EXPECT_EQ(player.armyKeyListA, slot.armyKeyListA);
    EXPECT_EQ(player.armyKeyListB, slot.armyKeyListB);
    EXPECT_EQ(player.armyKeyCounts, slot.armyKeyCounts);
    EXPECT_EQ(player.armyEntries, slot.armyEntries);
    EXPECT_NE(read.sessionGuid, info.sessionGuid);
}

TEST(GameInfo, ReadsOlderStreams)
{
    // What each version of the first chunk ended with.
    for (const uint32_t version : {1, 3, 7, 8})
    {
        Bytes bytes;
        RamStream stream(bytes);
        Chunky out(stream);
        // The blocks below add up by version: 1 ends after the options, 3 adds the block with the
        // name, 7 the one with the win conditions and a last byte, and 8 has that block without
        // the byte.
        out.WriteDataChunk(dbChannel("BASE"), version);
        for (const uint32_t value : {2u, 1u, 55u, 0u}) // type, slots, seed, options
        {
            out.WriteU32(value);
        }
        if (version >= 3)
        {
            out.WriteBool(true);
            out.WriteString(u"old");
            out.WriteI32(3);
        }
        if (version >= 7)
        {
            out.WriteU32(0); // win conditions
            out.WriteI32(1);
            out.WriteBool(false);
            out.WriteU32(0);
            out.WriteBool(true);
            out.WriteBool(false);
        }
        if (version == 7)
        {
            out.WriteU8(9);
        }
        // Closes BASE, so that the player's folder stands beside it and not inside it.
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("GPLY"), 1);
        out.WriteDataChunk(dbChannel("INFO"), 4);
        out.WriteString(u"player");
        out.WriteU32(0);
        out.WriteU32(1);
        out.WriteString("axis");
        out.WriteU32(1000);
        out.WriteU32(2);
        out.WriteBool(true);
        out.WriteU32(1);
        out.WriteString("army");
        out.WriteU32(1); // a key without its count
        out.WriteString("key");
        for (int lists = 0; lists < 3; ++lists)
        {
            out.WriteU32(0);
        }
        out.PopChunk();
        out.PopChunk();

        const GameInfo info = Read(bytes);
        EXPECT_EQ(info.randomSeed, 55) << version;
        EXPECT_EQ(info.matchName, version >= 3 ? u"old" : u"");
        EXPECT_EQ(info.freeForAll, version >= 7);
        ASSERT_EQ(info.GetPlayerCount(), 1u);
        EXPECT_EQ(info.players[0].raceName, "axis");
        EXPECT_EQ(info.players[0].armyKeyCounts.size(), 1u);
    }
}

TEST(GameInfo, ACutOrMutatedStreamLeavesAResetRecord)
{
    Fault::TestLog log;
    GameInfo info = Make({0, 1});
    info.gameType = GameInfo::Skirmish;
    info.SetOption(1, 1);
    const Bytes good = Write(info);
    for (size_t length = 0; length < good.size(); ++length)
    {
        Bytes cut(good.begin(), good.begin() + ptrdiff_t(length));
        RamStream stream(cut);
        Chunky in(stream);
        // Starts from a filled record, not a new one. Only then do the missing type and slots show
        // that the failed load has reset it.
        GameInfo read = info;
        EXPECT_THROW(read.LoadFromSaveGame(in), fs::StreamException) << length;
        EXPECT_EQ(read.gameType, GameInfo::NoGame);
        EXPECT_EQ(read.GetPlayerCount(), 0u);
        EXPECT_EQ(read.loadStatus, 1);
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        // Such a stream may load or be refused. An exception of another type isn't caught here and
        // makes the test fail.
        Bytes bytes = mutator.Mutate(good);
        try
        {
            Read(bytes);
        }
        catch (const fs::StreamException&)
        {}
    }
}

TEST(GameInfo, ValidationNamesTheFirstFault)
{
    using Change = void (*)(GameInfo&);
    struct Case
    {
        int32_t reason;
        Change change;
    };
    // A change must get past the checks that come before the one it aims at. A player of type 2
    // gives 7 in a skirmish, for example, so the cases for 13 and 14 that use one also set game
    // type 3, where he is let in.
    const Case cases[] = {
        {0, [](GameInfo&) {}},
        {2, [](GameInfo& i) { i.scenario = {}; }},
        {3, [](GameInfo& i) { i.players.clear(); }},
        {4, [](GameInfo& i) { i.autoTeams = i.freeForAll = true; }},
        {5, [](GameInfo& i) { i.autoTeams = true; }},
        {6, [](GameInfo& i) { i.players[1].type = 4; }},
        {7, [](GameInfo& i) { i.players[1].type = 2; }},
        {7, [](GameInfo& i) { i.gameType = 6, i.players[1].type = 3; }},
        {8, [](GameInfo& i) { i.players[1].raceName.clear(); }},
        {9, [](GameInfo& i) { i.players[0].name.clear(); }},
        {10, [](GameInfo& i) { i.players[1].team = 9; }},
        {11, [](GameInfo& i) { i.players[0].ready = false; }},
        {12, [](GameInfo& i) { i.players[1].type = 0, i.players[1].name = u"x", i.players[1].ready = true; }},
        {13, [](GameInfo& i) { i.gameType = 3, i.players[0].type = 2, i.players.pop_back(); }},
        {14,
         [](GameInfo& i) {
             // Both players share team 0 here. In the plain skirmish further down that gives 15,
             // but with this operationMapType and game type 3 the answer is 14.
             i.scenario.operationMapType = 2, i.gameType = 3, i.players[1].type = 2, i.players[1].team = 0;
         }},
        {14, [](GameInfo& i) { i.freeForAll = true, i.players[1].type = 5; }},
        {15, [](GameInfo& i) { i.players[1].team = 0; }},
        {18, [](GameInfo& i) { i.gameType = 3, i.players[0].type = 3; }},
        {19, [](GameInfo& i) { i.SetAutoTeams(true, 2), i.players[1].type = 6; }},
        {21, [](GameInfo& i) { i.players[0].type = 1; }},
        {22, [](GameInfo& i) { i.gameType = 7; }},
        {22, [](GameInfo& i) { i.gameType = 4; }},
        {22, [](GameInfo& i) { i.gameType = 4, i.gameRecordName = u"x"; }}, // would be recorded
        {0, [](GameInfo& i) { i.gameType = 4, i.gameRecordName = u"x", i.recordGame = false; }},
        {0, [](GameInfo& i) { i.gameType = 1, i.players[0].ready = false, i.players[0].raceName.clear(); }},
        {0,
         [](GameInfo& i) {
             // Game type 6 takes players of type 2 in both slots, where the skirmish above answers
             // 7. The second one still needs a name and the ready flag, which the loop gives to
             // the first.
             i.gameType = 6, i.players[0].type = i.players[1].type = 2, i.players[1].name = u"x",
             i.players[1].ready = true;
         }},
    };
    Fault::TestLog log;
    for (const Case& c : cases)
    {
        GameInfo info = Make({0, 1});
        info.gameType = GameInfo::Skirmish;
        info.scenario = MakeScenario(2);
        info.players[0].name = u"Änne";
        info.players[0].ready = true;
        info.players[1].team = 1;
        for (GameInfo::PlayerSlot& slot : info.players)
        {
            slot.raceName = "allies";
        }
        c.change(info);

        const auto number = &c - cases;
        log.Clear();
        // No reason has this number, so a Validate that left the variable alone would be noticed.
        int32_t reason = -1;
        EXPECT_EQ(info.Validate(false, reason, false), c.reason == 0) << number;
        // A valid record leaves 22 in reason, a number that some faults have too. The return value
        // alone tells the two apart.
        EXPECT_EQ(reason, c.reason ? c.reason : 22) << number;
        EXPECT_EQ(log.Contains("GAMEINFO -- "), c.reason != 0) << number;
        log.Clear();
        info.Validate(false, reason, true);
        EXPECT_TRUE(log.Lines().empty());
    }
}

TEST(GameInfo, TeamNumbersCountOnDemandInATeamMode)
{
    GameInfo info = Make({0, 1});
    info.gameType = GameInfo::Campaign;
    info.scenario = MakeScenario(2);
    info.players[0].name = u"Änne";
    info.freeForAll = true;
    int32_t reason;
    // The slots were given no teams, so they don't oppose each other. In a free for all that
    // doesn't matter while the first argument is false. With true the team numbers count all the
    // same, and the record is refused.
    EXPECT_TRUE(info.Validate(false, reason, true));
    EXPECT_FALSE(info.Validate(true, reason, true));
    EXPECT_EQ(reason, GameInfo::NoOpposingTeam);
}
