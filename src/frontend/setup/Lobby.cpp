#include "frontend/setup/Lobby.h"

#include "kits/calc/Text.h"
#include "kits/fault/Assert.h"
#include "kits/pack/ModInterface.h"
#include "match/setup/MatchSettings.h"
#include "net/core/NetworkManager.h"
#include "world/WorldManager.h"

namespace Lobby
{
namespace
{
template<class Feature> Feature& Require(Feature* (Net::NetworkManager::*getter)() const)
{
    const Net::NetworkManager* network = Net::NetworkManager::Get();
    Assert(network && (network->*getter)());
    return *(network->*getter)();
}
}

Net::MatchInterface& GetMatch()
{
    return Require(&Net::NetworkManager::GetMatchInterface);
}

Net::AdvertisementInterface& GetAdvertisements()
{
    return Require(&Net::NetworkManager::GetAdvertisementInterface);
}

Net::AccountInterface& GetAccount()
{
    return Require(&Net::NetworkManager::GetAccountInterface);
}

Net::ChatInterface& GetChat()
{
    return Require(&Net::NetworkManager::GetChatInterface);
}

Net::MatchInfo GetMatchInfo()
{
    Net::MatchInfo match;
    GetMatch().GetMatchInfo(match);
    return match;
}

std::vector<Net::PlayerInfo> GetPlayers()
{
    std::vector<Net::PlayerInfo> players;
    GetMatch().GetPlayers(players);
    return players;
}

Net::UserInfo GetLocalUser()
{
    Net::UserInfo user;
    GetAccount().GetLocalUser(Net::LocalController, user);
    return user;
}

Net::PlayerInfo GetLocalPlayer()
{
    Net::PlayerInfo player;
    GetMatch().GetPlayer(GetLocalUser().id, player);
    return player;
}

Net::StationInfo GetLocalStation()
{
    Net::StationInfo station;
    GetMatch().GetLocalStation(station);
    return station;
}

Net::StationInfo GetStationOf(UserId user)
{
    Net::StationInfo station;
    GetMatch().GetStationOfPlayer(user, station);
    return station;
}

ScenarioDesc FindScenario(std::u16string_view fileName)
{
    const WorldManager* worlds = WorldManager::Get();
    return worlds ? worlds->GetScenarioDesc(ToUtf8(fileName), true, -1) : ScenarioDesc::Null();
}

DLLSetupInterface* GetModSetup()
{
    return ModInterface::i() ? ModInterface::i()->SetupGet() : nullptr;
}

void PublishSettings(const MatchSettings& settings)
{
    if (const std::string text = settings.ToString(); text != GetMatchInfo().settings)
    {
        GetMatch().SetKey(text);
    }
}

void SetSlotType(const Net::SlotInfo& slot, Net::SlotInfo::Type type, uint8_t level)
{
    GetMatch().SetSlot(slot.index, type, slot.team, slot.side, slot.army, level);
}

bool HoldsHuman(const Net::SlotInfo& slot)
{
    return slot.type == Net::SlotInfo::Type::Human && slot.user != UserId::None;
}

bool IsOpen(const Net::SlotInfo& slot)
{
    return slot.type == Net::SlotInfo::Type::Human && slot.user == UserId::None;
}

bool IsForHumans(const Net::SlotInfo& slot)
{
    return slot.type != Net::SlotInfo::Type::Closed && slot.type != Net::SlotInfo::Type::Computer;
}
}
