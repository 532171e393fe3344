// What the application has of the network once it has started.

#include "RunningApp.h"

#include <gtest/gtest.h>

#include <thread>

#include "app/AppNetwork.h"
#include "app/StatsReports.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"

TEST(NetworkStart, AFirstRunCanHostASkirmishWithoutTheService)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    Net::NetworkManager& network = *Net::NetworkManager::Get();
    Net::AccountInterface& account = *network.GetAccountInterface();
    run.app->StartNetworkDuringLoad();
    EXPECT_EQ(AppNetwork::Get().GetService(), AppNetwork::Service::Connecting);
    for (int i = 0; i < 100 && account.IsConnecting(); ++i)
    {
        network.Update(); // the refusal takes a few
    }
    run.app->StartNetworkDuringLoad();
    EXPECT_EQ(AppNetwork::Get().GetService(), AppNetwork::Service::Offline);

    std::vector<Net::AccountUsers> stored;
    ASSERT_TRUE(account.GetStoredAccounts(stored));
    EXPECT_EQ(stored.at(0).name, u"%%%DefaultAccountName%%%");
    AppNetwork::Get().Login(stored[0].name, u"");
    network.Update();
    account.SelectProfile(Net::LocalController, stored[0].profiles.at(0).name);
    network.Update();
    EXPECT_EQ(UserId(AppNetwork::Get().GetUserId()), stored[0].profiles[0].id);

    StatsReports::ReportVersionInfo(*GameAppData::Get());
    Net::MatchInterface& lobby = *network.GetMatchInterface();
    const auto runUntil = [&](const auto& isDone) {
        for (int i = 0; i < 5000 && !isDone(); ++i)
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            network.Update();
        }
        return isDone();
    };
    network.GetAdvertisementInterface()->Host(Net::AdvertisementInfo::Service::Skirmish, u"", 14, u"", 2, "");
    ASSERT_TRUE(runUntil([&] { return lobby.IsConnected(); }));
    lobby.SetSlot(0, Net::SlotInfo::Type::Human, 0, 0, 1, 0);
    Net::MatchInfo match;
    lobby.GetMatchInfo(match);
    EXPECT_EQ(match.modInfo.modVersion, "600");
    EXPECT_TRUE(match.slots[0].rankLevel == 1 && match.slots[0].rankMatchType == 14);
    EXPECT_TRUE(run.app->IsMatchHost().value() && AppNetwork::Get().IsLocalNetworkMatch());

    AppNetwork::Get().LeaveMatch();
    EXPECT_TRUE(runUntil([&] { return lobby.IsIdle(); }));
}
