// What the application has of the network once it has started.

#include "RunningApp.h"

#include <gtest/gtest.h>

#include <thread>

#include "app/AppNetwork.h"
#include "app/StatsReports.h"
#include "kits/link/GameSettings.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"
#include "world/WorldManager.h"

namespace
{
// Sleeps in real time, not by the test's clock, and updates the network itself after each
// millisecond, for at most 60'000 rounds or roughly a minute. The condition is asked once more at
// the end, so one that the last Update fulfils still counts.
template<class Condition> bool RunUntil(const Condition& isDone)
{
    for (int i = 0; i < 60'000 && !isDone(); ++i)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        Net::NetworkManager::Get()->Update();
    }
    return isDone();
}

/// With the account that every machine has.
void LogIn()
{
    Net::NetworkManager& network = *Net::NetworkManager::Get();
    Net::AccountInterface& account = *network.GetAccountInterface();
    std::vector<Net::AccountUsers> stored;
    ASSERT_TRUE(account.GetStoredAccounts(stored));
    // The at(0) throws on an empty list, so the unchecked stored[0] further down is reached only
    // with an account in it.
    EXPECT_EQ(stored.at(0).name, u"%%%DefaultAccountName%%%");
    AppNetwork::Get().Login(stored[0].name, u"");
    network.Update();
    account.SelectProfile(Net::LocalController, stored[0].profiles.at(0).name);
    network.Update();
    EXPECT_EQ(UserId(AppNetwork::Get().GetUserId()), stored[0].profiles[0].id);
}

void HostSkirmish()
{
    Net::NetworkManager& network = *Net::NetworkManager::Get();
    network.GetAdvertisementInterface()->Host(Net::AdvertisementInfo::Service::Skirmish, u"", 14, u"", 2, "");
    // A failed ASSERT leaves only this helper, not the test that called it, so the caller still
    // runs on and fails at its own checks.
    ASSERT_TRUE(RunUntil([&] { return network.GetMatchInterface()->IsConnected(); }));
}
}

TEST(NetworkStart, AFirstRunCanHostASkirmishWithoutTheService)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    Net::NetworkManager& network = *Net::NetworkManager::Get();
    Net::AccountInterface& account = *network.GetAccountInterface();
    run.app->StartNetworkDuringLoad();
    EXPECT_EQ(AppNetwork::Get().GetService(), AppNetwork::Service::Connecting);
    ASSERT_TRUE(RunUntil([&] { return !account.IsConnecting(); }));
    // The same call is made again after the attempt has ended; Offline is expected only now, while
    // the first call had to give Connecting.
    run.app->StartNetworkDuringLoad();
    EXPECT_EQ(AppNetwork::Get().GetService(), AppNetwork::Service::Offline);

    LogIn();
    StatsReports::ReportVersionInfo(*GameAppData::Get());
    Net::MatchInterface& lobby = *network.GetMatchInterface();
    const std::unique_ptr<Net::ReconnectPolicy> reconnecting(GetGameSettings()->CreateReconnectPolicy());
    // One policy object is asked three times, so it has to look at the state on each call and not
    // when it is created: no in a match, yes in the menus, and no again in the menus once a lobby
    // is hosted.
    GameAppData::Get()->state = GameAppData::InMatch;
    EXPECT_FALSE(reconnecting->AllowsAutoReconnect());
    GameAppData::Get()->state = GameAppData::InFrontEnd;
    EXPECT_TRUE(reconnecting->AllowsAutoReconnect());
    HostSkirmish();
    EXPECT_FALSE(reconnecting->AllowsAutoReconnect()) << "it would cost the player his seat";
    lobby.SetSlot(0, Net::SlotInfo::Type::Human, 0, 0, 1, 0);
    Net::MatchInfo match;
    lobby.GetMatchInfo(match);
    EXPECT_EQ(match.modInfo.modVersion, "600");
    EXPECT_TRUE(match.slots[0].rankLevel == 1 && match.slots[0].rankMatchType == 14);
    EXPECT_TRUE(run.app->IsMatchHost().value() && AppNetwork::Get().IsLocalNetworkMatch());

    AppNetwork::Get().LeaveMatch();
    // Leaving takes further network updates, so the lobby is given time to become idle.
    EXPECT_TRUE(RunUntil([&] { return lobby.IsIdle(); }));
}

TEST(NetworkStart, TheOthersNeedNotWaitUntilALeftMatchIsUnloaded)
{
    RunningApp run({"pressanykey"});
    // Set before Start, so that a front end begun during start-up already loads the scenarios that
    // FindScenarioDesc looks through below.
    run.frontEnd.isLoadingMod = true;
    ASSERT_TRUE(run.Start());
    LogIn();
    HostSkirmish();
    Net::StationInfo local;
    ASSERT_TRUE(Net::NetworkManager::Get()->GetMatchInterface()->GetLocalStation(local));

    GameInfo& info = GameAppData::Get()->gameInfo;
    info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "2p_demo"));
    info.gameType = GameInfo::Multiplayer;
    info.SetDefaultOptions();
    info.SetWinConditions({2});
    info.localStationId = local.id;
    info.players[0].name = u"Anton";
    info.players[0].raceName = "allies";
    info.players[1].raceName = "axis";
    // The axis slot gets the local station as well, so no slot belongs to another machine that the
    // match would have to wait for.
    for (GameInfo::PlayerSlot& slot : info.players)
    {
        slot.stationId = local.id;
        slot.ready = true;
    }
    ModInterface::i()->SetupBegin(true);
    info.ApplyToModSetup();
    ModInterface::i()->SetupEnd();
    run.app->RequestTransition(GameApp::StartGame);
    GameObj& match = *GameAppData::Get()->gameObj;
    run.RunFrame();
    // At most 200 frames of 0.125 seconds, which is 25 seconds on the test's clock; a match still
    // loading then fails the check below.
    for (int i = 0; i < 200 && match.IsLoading(); ++i)
    {
        run.RunFrame(0.125);
    }
    ASSERT_TRUE(match.IsRunning() && !match.IsLoading());

    // Without this check the next one would prove nothing, as the line might have been logged
    // before. It has to come from ShutdownGameObj itself.
    EXPECT_FALSE(run.log.Contains("Session is marking the local peer"));
    match.ShutdownGameObj(false);
    EXPECT_TRUE(run.log.Contains("Session is marking the local peer"));
}
