// The ways between menus and matches.

#include "RunningApp.h"

#include <gtest/gtest.h>

#include "app/FeatureNetwork.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "world/WorldManager.h"

namespace
{
// Starts the application anew for each test, with a front end that records what it is told. The
// tests request a transition, run frames by hand and then read the record.
class MenusAndMatches : public testing::Test
{
protected:
    MenusAndMatches()
    {
        run.frontEnd.isLoadingMod = true;
        EXPECT_TRUE(run.Start());
        // Start() may already have told the menus how to begin; clearing leaves the test with just
        // the entries it causes itself.
        run.frontEnd.startTypes.clear();
    }

    GameAppData& Data() const { return *GameAppData::Get(); }

    /// What the menus were told to begin with since the last call.
    std::vector<int> TakeStartTypes() { return std::exchange(run.frontEnd.startTypes, {}); }

    RunningApp run;
};

/// Counts how often the lobby is left.
class NotedNetwork final : public FeatureNetwork
{
public:
    // The network is registered by pointer, so the destructor has to withdraw it before this
    // object goes.
    NotedNetwork() { Register(this); }
    ~NotedNetwork() override { Register(nullptr); }
    void LeaveMatch() override { ++leaves; }
    int leaves = 0;
};

TEST_F(MenusAndMatches, TheLastRequestOfAFrameCounts)
{
    // Both requests fall into one frame and the second replaces the first: the restart is lost,
    // and StopGame has nothing to end.
    run.app->RequestTransition(GameApp::RestartFrontEnd);
    run.app->RequestTransition(GameApp::StopGame); // there is no match
    run.RunFrame();
    EXPECT_TRUE(TakeStartTypes().empty());
    EXPECT_EQ(run.frontEnd.ends, 0);

    run.app->RequestFrontEndRestart();
    // A request is used up once it is carried out: two frames, yet one end and one new start of
    // the menus.
    run.RunFrame();
    run.RunFrame();
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::BackFromMatch});
    EXPECT_EQ(run.frontEnd.ends, 1);
}

TEST_F(MenusAndMatches, AMatchThatCanNotStartLeadsBackToTheMenus)
{
    NotedNetwork network;
    // Clears the counters first, because one test calls it several times, then gives the
    // transition a single frame to fail in. An empty list of reasons stands for a silent return to
    // the menus, in which case the lobby is not left either.
    const auto fail = [&](int transition, std::vector<int> reasons) {
        network.leaves = 0;
        run.frontEnd.failures.clear();
        run.frontEnd.ends = 0;
        run.app->RequestTransition(transition);
        run.RunFrame();
        EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::BackFromMatch}) << transition;
        EXPECT_EQ(run.frontEnd.ends, 1) << transition;
        EXPECT_EQ(run.frontEnd.failures, reasons) << transition;
        EXPECT_EQ(network.leaves, reasons.empty() ? 0 : 1) << transition; // or the others wait
        EXPECT_EQ(Data().state, GameAppData::InFrontEnd) << transition;
        EXPECT_TRUE(run.RunFrame());
    };
    // No scenario is chosen yet, which StartGame reports. The mission and the saved game lead back
    // without a reason.
    fail(GameApp::StartGame, {GameInfo::InvalidScenario});
    fail(GameApp::StartCampaignMission, {});
    fail(GameApp::LoadGame, {});

    GameInfo& info = Data().gameInfo;
    // With a valid scenario StartGame gets past InvalidScenario and fails with Other instead.
    info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "2p_demo"));
    info.gameType = GameInfo::Multiplayer;
    for (GameInfo::PlayerSlot& slot : info.players)
    {
        slot.name = u"Anton";
        slot.raceName = "allies";
    }
    fail(GameApp::StartGame, {GameInfo::Other}); // without a network
    info.gameType = GameInfo::SavedGame;
    fail(GameApp::RestartGame, {GameInfo::Other});
}

TEST_F(MenusAndMatches, TheMenusLoadSavedGames)
{
    ScenarioDesc save;
    save.baseName = "m1 - save0";
    run.app->SetScenarioRecord(save);
    run.RunFrame();
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::LoadSavedGame});
    EXPECT_EQ(run.frontEnd.savedGame, "m1 - save0");
}

TEST_F(MenusAndMatches, ReplaysThatCanNotBePlayedChangeNothing)
{
    // The temporary stream closes at the end of the statement, so the file is on disk before
    // StartPlayback() looks for it.
    std::ofstream(Fault::ToNarrow(Plat::File::GetPathUserStorage()) + "playback/bad.rec") << "HVN__REC";
    EXPECT_FALSE(run.app->StartPlayback(u"playback:bad.rec"));
    EXPECT_FALSE(run.app->StartPlayback(u"playback:missing.rec"));
    EXPECT_EQ(Data().gameInfo.gameType, GameInfo::NoGame);
    EXPECT_EQ(Data().pendingTransition, GameApp::NoTransition);
    std::string path;
    EXPECT_FALSE(run.app->SaveReplay(path, u"Evening"));
}

TEST_F(MenusAndMatches, EditionsAreKnownInAnyLetterCase)
{
    EXPECT_EQ(GameApp::FindEditionIndex("KYV2"), 2);
    EXPECT_EQ(GameApp::FindEditionIndex("hvn "), GameAppData::NoEdition);
    for (int i = 0; i < 20; ++i)
    {
        run.RunFrame(0.003);
        // NoEdition doubles as the exclusive upper bound, so the menus must get a real index in
        // each of the twenty frames.
        const int edition = run.app->ChooseFEBackground();
        EXPECT_TRUE(edition >= 0 && edition < GameAppData::NoEdition);
    }
}

TEST_F(MenusAndMatches, ThePlayerLogsInOncePerRunWhenHeWantsThat)
{
    struct Network : FeatureNetwork
    {
        void Login(const std::u16string& name, const std::u16string& password) override
        {
            logins.push_back(name + u"/" + password);
        }
        std::vector<std::u16string> logins;
    } network;
    AppNetwork::Register(&network);
    PlayerProfileMan& profiles = *PlayerProfileMan::Get();
    profiles.CreateProfile(u"Anton");
    ASSERT_TRUE(profiles.SelectProfile(u"Anton", "OstraHvn"));
    LuaConfig& config = profiles.GetCurrent()->config;
    // The login settings are written inside this table; PopTable() has to follow before the config
    // is used again.
    config.PushTable("ostra_online_info");
    LCSetBool(config, "auto_login", true);
    LCSetWString(config, "player_name", u"Änne");
    LCSetString(config, "password", "secret");
    config.PopTable();

    run.app->InitOnlineLogin();
    // The second call must not add another entry to the logins.
    run.app->InitOnlineLogin();
    AppNetwork::Register(nullptr);
    EXPECT_EQ(network.logins, std::vector<std::u16string>{u"Änne/secret"});
}
}
