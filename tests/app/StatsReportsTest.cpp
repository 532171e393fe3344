// What the online service is told about matches.

#include "RunningApp.h"

#include <gtest/gtest.h>

#include "app/FeatureNetwork.h"
#include "app/StatsReports.h"
#include "kits/pack/SimInterface.h"
#include "net/features/StatsInterface.h"
#include "world/SimInterfaceImp.h"

namespace
{
/// Keeps a report as text: "MatchStart{ScenarioName=x ComputerConfig{...} }".
class NotedStats final : public Net::StatsInterface
{
public:
    uint32_t GetReportPolicy() override { return policy; }
    // Forgets the tables and columns of the last report, so that their numbers start at 0 again.
    // The count in sent goes on.
    bool BeginReport(uint64_t matchId) override
    {
        text = std::to_string(matchId) + " ";
        mTables.clear();
        mColumns.clear();
        return true;
    }
    bool SetReportSchema(std::string_view name, uint32_t version) override
    {
        text.append(name) += std::to_string(version) + " ";
        return true;
    }
    // The number handed out is the index into mTables, by which BeginRow finds the name again.
    int32_t AddTable(int32_t, std::string_view name) override
    {
        mTables.emplace_back(name);
        return int32_t(mTables.size()) - 1;
    }
    // Columns of all tables share one list, so a column number is enough for Set to find the name,
    // whichever table the row belongs to.
    int32_t AddColumn(int32_t, std::string_view name, ColumnType) override
    {
        mColumns.emplace_back(name);
        return int32_t(mColumns.size()) - 1;
    }
    bool FinalizeSchema(uint32_t&) override { return true; }
    bool BeginRow(int32_t table) override
    {
        text += mTables.at(size_t(table)) + "{";
        return true;
    }
    bool SetUnsignedInt64(int32_t column, uint64_t value) override
    {
        return Set(column, std::to_string(value));
    }
    // Only the types that Set writes as text are accepted; a report that uses one of the others
    // gets false.
    bool SetInt64(int32_t, int64_t) override { return false; }
    bool SetString(int32_t column, std::string_view value) override { return Set(column, value); }
    bool SetFloat(int32_t, float) override { return false; }
    bool SetUnsignedInt(int32_t, uint32_t) override { return false; }
    bool SetInt(int32_t column, int32_t value) override { return Set(column, std::to_string(value)); }
    bool EndRow() override
    {
        text += "} ";
        return true;
    }
    bool EndReport(bool) override
    {
        ++sent;
        return true;
    }

    // Asks for the computer's data too: with 0x101, which lacks only the bit 0x200, the row
    // ComputerConfig is expected to be missing.
    uint32_t policy = 0x301;
    std::string text;
    int sent = 0;

private:
    bool Set(int32_t column, std::string_view value)
    {
        text += mColumns.at(size_t(column)) + "=";
        text.append(value) += " ";
        return true;
    }
    std::vector<std::string> mTables, mColumns;
};

// The fixture is itself the network that the reports ask, so each test can change the service, the
// kind of match and the policy through plain members and read what was told from stats and
// reported.
class Reports : public testing::Test, protected FeatureNetwork
{
protected:
    Reports()
    {
        EXPECT_TRUE(run.Start());
        Register(this);
    }
    // Runs before the members are destroyed, so the application in run shuts down without a
    // pointer to this dying fixture.
    ~Reports() override { Register(nullptr); }

    /// Three players of two teams; the second one has no profile.
    void StartMatch(uint32_t type)
    {
        // The game has to exist before the loop, which creates players through its SimInterface
        // and adds them to its world.
        ModInterface::i()->SetupBegin(true);
        ModInterface::i()->SetupEnd();
        SimInterfaceImp::Instance().CreateFactories();
        ASSERT_TRUE(ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), u""));
        ModInterface::i()->ScoreCreate();
        info.gameType = type;
        info.scenario.baseName = "field";
        info.statsMatchIdHigh = 1;
        info.statsMatchIdLow = 2;
        info.SetPlayerCount(3);
        for (uint32_t i = 0; i < 3; ++i)
        {
            const uint32_t id = Player::Base_PlayerID + i;
            players[i] = ModInterface::i()->SimInterface()->CreatePlayerObject(id);
            ModInterface::i()->SimInterface()->GetWorld()->GetPlayerManager().AddPlayer(players[i]);
            info.players[i].type = i == 0 ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
            info.players[i].simPlayerId = id;
            info.players[i].team = i == 2;
            // The slots become 100 on team 0, no profile on team 0, and 102 on team 1. The first
            // is the local player and matches GetUserId.
            info.players[i].profileId = i == 1 ? 0 : 100 + i;
        }
    }

    // Comes last in the tests that call StartMatch, while the application is still running.
    void EndMatch() { ModInterface::i()->DestroyGame(); }

    /// "100 won, 102 killed" as numbers of the results.
    std::string TakeResults()
    {
        // Gives an empty text if nothing was reported. The results are cleared on the way, so a
        // second call shows only what came in since the first.
        std::string text;
        for (const Net::MatchResults::Player& player : reported.players)
        {
            text += std::to_string(uint64_t(player.user)) + ":" + std::to_string(int(player.result)) + " ";
        }
        reported = {};
        return text;
    }

    Service GetService() const override { return service; }
    uint64_t GetUserId() const override { return 100; }
    Net::StatsInterface* GetStatistics() override { return &stats; }
    bool IsLocalNetworkMatch() const override { return isLocal; }
    void ReportResults(const Net::MatchResults& results) override { reported = results; }

    RunningApp run;
    // Stands after run, so the application is built before this reference is taken.
    GameInfo& info = GameAppData::Get()->gameInfo;
    Player* players[3] = {};
    NotedStats stats;
    Net::MatchResults reported;
    Service service = Service::Connected;
    bool isLocal = false;
};

TEST_F(Reports, ThePolicyDecidesWhichStartsAreReported)
{
    // The low part of the policy says how many starts are reported: 0 none, 1 all that are
    // allowed. Higher bits shut out kinds of matches, so 0x40001 stops a skirmish but lets a
    // campaign through. With 0x100001 the category decides: 9 is kept back and 11 is reported.
    const struct
    {
        uint32_t policy, type;
        int32_t category;
        bool isReported;
    } cases[] = {
        {0x00, GameInfo::Skirmish, -1, false},        {0x01, GameInfo::Skirmish, -1, true},
        {0x40001, GameInfo::Skirmish, -1, false},     {0x40001, GameInfo::Campaign, -1, true},
        {0x80001, GameInfo::Campaign, -1, false},     {0x20001, GameInfo::Multiplayer, -1, false},
        {0x100001, GameInfo::Multiplayer, 9, false},  {0x100001, GameInfo::Multiplayer, 11, true},
        {0x200001, GameInfo::Multiplayer, 16, false}, {0x400001, GameInfo::Multiplayer, 17, false},
    };
    for (const auto& test : cases)
    {
        GameInfo match;
        match.gameType = test.type;
        match.matchCategory = test.category;
        EXPECT_EQ(StatsReports::ShouldReportMatch(test.policy, match), test.isReported)
            << std::hex << test.policy << " " << test.type;
    }
    int reports = 0;
    for (int i = 0; i < 4000; ++i)
    {
        reports += StatsReports::ShouldReportMatch(10, info);
    }
    // A policy of 10 reports about one start in ten, 400 of 4000. Separate random draws would
    // spread by about 19, so a margin of 100 practically never fails by chance.
    EXPECT_NEAR(reports, 400, 100);
}

TEST_F(Reports, AStartDescribesMatchAndMachine)
{
    StartMatch(GameInfo::Skirmish);
    GameAppData::Get()->currentTransition = GameApp::RestartGame;
    EXPECT_TRUE(StatsReports::ReportGameStart(*GameAppData::Get()));
    EXPECT_EQ(stats.sent, 1);
    // The match number joins both halves: 1 * 2^32 + 2 = 4294967298. Found at position 0 means
    // that the text begins with it.
    EXPECT_EQ(stats.text.find("4294967298 HVN2 MatchStart{OnlineID=4294967298 GUID="), 0u);
    for (const char* part : {"ScenarioName=field ", "StartType_id=5 ", "PlayerCountHuman=3 ",
                             "ComputerConfig{ProcessorArchitecture=", "FreeHDSpace="})
    {
        EXPECT_NE(stats.text.find(part), std::string::npos) << part;
    }
    stats.policy = 0x101;
    StatsReports::ReportGameStart(*GameAppData::Get());
    EXPECT_EQ(stats.text.find("ComputerConfig"), std::string::npos);

    service = Service::Offline;
    // Offline, and for a playback further down, the call still returns true but sends nothing, so
    // sent stays at the two reports from above.
    EXPECT_TRUE(StatsReports::ReportGameStart(*GameAppData::Get()));
    service = Service::Connected;
    info.gameType = GameInfo::Playback;
    EXPECT_TRUE(StatsReports::ReportGameStart(*GameAppData::Get()));
    EXPECT_EQ(stats.sent, 2);
    EndMatch();
}

TEST_F(Reports, ResultsAreToldOnceAndNotWhileNobodyHasLost)
{
    StartMatch(GameInfo::Multiplayer);
    run.app->ReportStats();
    EXPECT_EQ(TakeResults(), "");
    // The flag has to stay unset while there is nothing to tell, or the later result would be held
    // back.
    EXPECT_FALSE(info.statsReported);

    // The third player is alone on team 1, so his death is the first defeat. With onlyReportOnWin
    // that is not enough to report.
    players[2]->Kill(uint32_t(PlayerResult::Killed));
    info.onlyReportOnWin = true;
    run.app->ReportStats();
    EXPECT_EQ(TakeResults(), "");
    info.onlyReportOnWin = false;
    run.app->ReportStats();
    // Player 100 is still alive and the second player has no profile to report under, so only 102
    // is listed.
    EXPECT_EQ(TakeResults(), "102:3 ");
    EXPECT_TRUE(info.statsReported);
    // The results would be the same as before; statsReported is what keeps them from being sent
    // twice.
    run.app->ReportStats();
    EXPECT_EQ(TakeResults(), "");
    EndMatch();
}

TEST_F(Reports, AfterASyncErrorTheServiceDecides)
{
    StartMatch(GameInfo::Multiplayer);
    GameAppData::Get()->gameEnd.reason = MatchEnd::SyncErrorWhileLoading;
    run.app->ReportStats();
    // Nobody was killed, yet both players with a profile are listed, the local one with a
    // different result from the other. The log names the match by its high and low half, 1:2.
    EXPECT_EQ(TakeResults(), "100:5 102:3 ");
    EXPECT_TRUE(run.log.Contains("forcing arbitration for match 1:2"));
    EndMatch();
}

TEST_F(Reports, LocalAndUntrackedMatchesHaveNoResults)
{
    StartMatch(GameInfo::Multiplayer);
    isLocal = true;
    run.app->ReportStats();
    // Marked as done although nothing was sent, so later calls don't try again.
    EXPECT_TRUE(info.statsReported);

    // Clears both flags, so that the second half of the test depends on the match number alone and
    // not on the local match.
    isLocal = info.statsReported = false;
    info.gameType = GameInfo::Skirmish;
    info.statsMatchIdLow = info.statsMatchIdHigh = ~0u;
    run.app->ReportStats();
    EXPECT_TRUE(info.statsReported);
    // Nothing was taken in between, so this covers the local match as well as the untracked one.
    EXPECT_EQ(TakeResults(), "");
    EndMatch();
}

TEST_F(Reports, OtherMachinesCanTellThisBuild)
{
    // A file that can't be opened gives 0 and a line in the log, not a failure.
    EXPECT_EQ(StatsReports::CalculateFileCrc(), 0u); // the file lies beside the game, not beside the tests
    EXPECT_TRUE(run.log.Contains("couldn't open file"));
    StatsReports::ReportVersionInfo(*GameAppData::Get());
    // The version is logged as eight hex digits: 0x258 is 600, the mod version that a hosted match
    // carries.
    EXPECT_TRUE(run.log.Contains("CRC & Version Info : 00000258:"));
}
}
