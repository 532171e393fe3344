#include "net/features/Queries.h"

#include <algorithm>

#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/MatchInterface.h"

namespace Net
{

namespace
{
template<class T> T* FindFeature(T* (NetworkManager::*getter)() const)
{
    const NetworkManager* manager = NetworkManager::Get();
    return manager ? (manager->*getter)() : nullptr;
}

UserId GetLocalUserID()
{
    AccountInterface* account = FindFeature(&NetworkManager::GetAccountInterface);
    UserInfo user;
    return account && account->GetLocalUser(LocalController, user) ? user.id : UserId::None;
}

std::vector<ChatChannelInfo> ListChatChannels()
{
    std::vector<ChatChannelInfo> channels;
    if (ChatInterface* chat = FindFeature(&NetworkManager::GetChatInterface))
    {
        chat->GetChannels(channels);
    }
    return channels;
}
}

bool IsLocalUserID(UserId user)
{
    return user != UserId::None && user == GetLocalUserID();
}

bool IsOnlineIdle()
{
    const AccountInterface* account = FindFeature(&NetworkManager::GetAccountInterface);
    MatchInterface* match = FindFeature(&NetworkManager::GetMatchInterface);
    AutomatchInterface* automatch = FindFeature(&NetworkManager::GetAutomatchInterface);
    return account && account->IsLoggedIn(LocalController) && account->IsConnected() && match &&
           match->IsIdle() &&
           !(automatch &&
             (automatch->IsCreatingTeam() || automatch->IsDestroyingTeam() || automatch->IsInTeam()));
}

bool CanPlayNow()
{
    return IsOnlineIdle() && GetLocalUserID() != UserId::None;
}

bool GetLocalPlayerInfo(PlayerInfo& player)
{
    MatchInterface* match = FindFeature(&NetworkManager::GetMatchInterface);
    return match && match->GetPlayer(GetLocalUserID(), player);
}

bool AreAllStationsUpToDate()
{
    MatchInterface* match = FindFeature(&NetworkManager::GetMatchInterface);
    MatchInfo info;
    if (!match || !match->GetMatchInfo(info))
    {
        return false;
    }
    std::erase_if(info.stations, [](const StationInfo& station) { return station.players.empty(); });
    return !info.stations.empty() && std::ranges::all_of(info.stations, [&](const StationInfo& station) {
        return station.acknowledgedChange == info.changeNumber;
    });
}

void SendTeamChat(const std::u16string& text)
{
    ChatInterface* chat = FindFeature(&NetworkManager::GetChatInterface);
    PlayerInfo local;
    MatchInfo info;
    if (!chat || !GetLocalPlayerInfo(local) ||
        !NetworkManager::Get()->GetMatchInterface()->GetMatchInfo(info))
    {
        return;
    }
    for (const SlotInfo& slot : info.slots)
    {
        if (slot.user != UserId::None && slot.user != local.user && slot.team == local.slot.team)
        {
            chat->SendMatchTextToPlayer(slot.user, MatchChatKind::Team, text);
        }
    }
}

void GetJoinedChatChannels(std::vector<ChatChannelInfo>& channels)
{
    channels = ListChatChannels();
    std::erase_if(channels, [](const ChatChannelInfo& channel) { return !channel.isJoined; });
}

bool IsJoiningAnyChatChannel()
{
    return std::ranges::any_of(ListChatChannels(), &ChatChannelInfo::isJoining);
}

bool GetRelationshipWith(UserId user, Relationship& relationship)
{
    RelationshipInterface* relationships = FindFeature(&NetworkManager::GetRelationshipInterface);
    const UserId local = GetLocalUserID();
    if (!relationships || local == UserId::None || local == user)
    {
        return false;
    }
    relationships->GetRelationship(local, user, relationship);
    return true;
}

bool IsRelationshipType(UserId user, Relationship::Type type)
{
    Relationship relationship;
    return GetRelationshipWith(user, relationship) && relationship.type == type;
}

std::vector<UserId> GetOnlineFriendIDs()
{
    std::vector<Relationship> friends;
    if (RelationshipInterface* relationships = FindFeature(&NetworkManager::GetRelationshipInterface))
    {
        relationships->GetRelationshipsOfType(LocalController, Relationship::Type::Friend, friends);
    }
    std::vector<UserId> ids;
    for (const Relationship& one : friends)
    {
        if (one.presence != Relationship::Offline)
        {
            ids.push_back(one.other);
        }
    }
    return ids;
}

bool AdvertisementInfo::IsCompatible() const
{
    const AdvertisementInterface* advertisements = FindFeature(&NetworkManager::GetAdvertisementInterface);
    if (!advertisements)
    {
        return false;
    }
    ModInfo local;
    advertisements->GetVersionInfo(local);
    local.modDllFile = modInfo.modDllFile; // only the host looks at that
    return local == modInfo;
}

}
