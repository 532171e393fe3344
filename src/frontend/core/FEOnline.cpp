#include "frontend/core/FEOnline.h"

#include "kits/host/Time.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/DownloadInterface.h"
#include "net/features/MatchInterface.h"

namespace FEOnline
{
namespace
{
template<class Feature> Feature* GetFeature(Feature* (Net::NetworkManager::*getter)() const)
{
    const Net::NetworkManager* network = Net::NetworkManager::Get();
    return network ? (network->*getter)() : nullptr;
}
}

Net::AccountInterface* Account()
{
    return GetFeature(&Net::NetworkManager::GetAccountInterface);
}

Net::AccountManagementInterface* AccountManagement()
{
    return GetFeature(&Net::NetworkManager::GetAccountManagementInterface);
}

Net::AdvertisementInterface* Advertisements()
{
    return GetFeature(&Net::NetworkManager::GetAdvertisementInterface);
}

Net::AutomatchInterface* Automatch()
{
    return GetFeature(&Net::NetworkManager::GetAutomatchInterface);
}

Net::ChatInterface* Chat()
{
    return GetFeature(&Net::NetworkManager::GetChatInterface);
}

Net::DownloadInterface* Downloads()
{
    return GetFeature(&Net::NetworkManager::GetDownloadInterface);
}

Net::InvitationInterface* Invitations()
{
    return GetFeature(&Net::NetworkManager::GetInvitationInterface);
}

Net::LeaderboardInterface* Leaderboard()
{
    return GetFeature(&Net::NetworkManager::GetLeaderboardInterface);
}

Net::MatchInterface* Match()
{
    return GetFeature(&Net::NetworkManager::GetMatchInterface);
}

Net::NewsInterface* News()
{
    return GetFeature(&Net::NetworkManager::GetNewsInterface);
}

Net::RelationshipInterface* Relationships()
{
    return GetFeature(&Net::NetworkManager::GetRelationshipInterface);
}

bool IsConnected()
{
    return Account() && Account()->IsConnected();
}

bool IsLoggedIn()
{
    return Account() && Account()->IsLoggedIn(Net::LocalController);
}

bool HasSelectedProfile()
{
    return Account() && Account()->HasSelectedProfile(Net::LocalController);
}

bool GetLocalUser(Net::UserInfo& user)
{
    return Account() && Account()->GetLocalUser(Net::LocalController, user);
}

UserId GetLocalUserId()
{
    Net::UserInfo user;
    GetLocalUser(user);
    return user.id;
}

std::u16string GetUserName(UserId user)
{
    std::u16string name;
    if (Account())
    {
        Account()->GetUserName(user, name);
    }
    return name;
}

bool IsInMatch()
{
    return Match() && Match()->IsConnected();
}

bool IsMatchIdle()
{
    return !Match() || Match()->IsIdle();
}

bool IsInAutomatchTeam()
{
    return Automatch() && Automatch()->IsInTeam();
}

void BlockDownloads(bool isBlocked)
{
    if (Net::DownloadInterface* downloads = Downloads())
    {
        downloads->SetTrafficBlocked(isBlocked);
    }
}

bool UpdateWhile(bool (*isBusy)())
{
    constexpr int maxUpdates = 5000; // with a millisecond between them
    for (int updates = 0; isBusy(); ++updates)
    {
        if (updates == maxUpdates || !Net::NetworkManager::Get())
        {
            return false;
        }
        Net::NetworkManager::Get()->Update();
        Plat::Time::GetClock().Sleep(1);
    }
    return true;
}

void SelectProfileNow(const std::u16string& name)
{
    Account()->SelectProfile(Net::LocalController, name);
    UpdateWhile([] { return Account()->IsSelectingProfile(Net::LocalController); });
}

bool SelectProfileOfOfflineAccount()
{
    Net::AccountUsers account;
    if (!IsLoggedIn() || !Account()->GetAccount(Net::LocalController, account) || !account.isOffline)
    {
        return false;
    }
    if (!account.profiles.empty() && !HasSelectedProfile())
    {
        SelectProfileNow(account.profiles.front().name);
    }
    return true;
}
}
