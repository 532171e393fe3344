#pragma once

#include <string_view>
#include <vector>

#include "net/features/AccountInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/MatchInterface.h"

class DLLSetupInterface;
struct MatchSettings;
struct ScenarioDesc;

/// The short way to the match that this machine hosts or has joined. The network must be up. Records are
/// copies; where there is none they are empty.
namespace Lobby
{
/// A match has two teams of four seats.
constexpr uint32_t TeamSize = 4, SeatCount = 2 * TeamSize;

Net::MatchInterface& GetMatch();
Net::AdvertisementInterface& GetAdvertisements();
Net::AccountInterface& GetAccount();
Net::ChatInterface& GetChat();

Net::MatchInfo GetMatchInfo();
std::vector<Net::PlayerInfo> GetPlayers();
Net::UserInfo GetLocalUser();
Net::PlayerInfo GetLocalPlayer();
Net::StationInfo GetLocalStation();
Net::StationInfo GetStationOf(UserId user);

/// The null description when this machine doesn't have it.
ScenarioDesc FindScenario(std::u16string_view fileName);

/// Null while no mod is being set up.
DLLSetupInterface* GetModSetup();

/// Host only. Does nothing when they are the same as before, as every change costs the others their
/// readiness.
void PublishSettings(const MatchSettings& settings);

/// Host only: another kind of seat, with the same team, side and army. level: of a computer player.
void SetSlotType(const Net::SlotInfo& slot, Net::SlotInfo::Type type, uint8_t level = 0);

bool HoldsHuman(const Net::SlotInfo& slot);
bool IsOpen(const Net::SlotInfo& slot); // for a human, and free
bool IsForHumans(const Net::SlotInfo& slot);
}
