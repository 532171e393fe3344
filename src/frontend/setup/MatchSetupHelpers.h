#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "frontend/setup/MatchStartRecord.h"
#include "match/setup/GameInfo.h"
#include "net/features/MatchInfo.h"

/// From the lobby's description of a match to the application's GameInfo, and what lobby and browser ask
/// about matches.
namespace MatchSetupHelpers
{
/// Whether this machine can play a match that another one hosts.
enum class MatchCheck : int
{
    Playable = 0,
    MapDiffers = 1, // or is missing, or the rules can't be read
    ModNameDiffers = 3,
    ModVersionDiffers = 4,
    ChecksumDiffers = 5,
    DevModeDiffers = 6
};

/// The text of the settings with the mod's default options; empty without a mod.
std::string BuildDefaultSettings();
void SendDefaultSettings();

/// Bytes of its file, 0 when that can't be opened. May leave the scenario's pack mapped.
int32_t GetScenarioFileSize(const ScenarioDesc& scenario);

/// fileSize: the scenario's, or 0 when the caller doesn't know it.
MatchCheck CheckMatchScenario(const ScenarioDesc& scenario, const Net::AdvertisementInfo& match,
                              int32_t fileSize);
MatchCheck CheckAdvertisedMatch(const Net::AdvertisementInfo& match);
bool IsAdvertisedMatchPlayable(const Net::AdvertisementInfo& match);

bool AdvertisedCategoryDiffers(int32_t category, const Net::AdvertisementInfo& match);
bool IsAdvertisedBasicCategory(const Net::AdvertisementInfo& match);

/// Every station has confirmed the latest description.
bool AllStationsAcknowledged(const Net::MatchInfo& match);

/// The same, with at least two players, all of them ready. False on a client.
bool AllPlayersReady();

/// Rebuilds the application's GameInfo. False when the match can't be played in its current state.
bool ApplyMatchToGameInfo(bool closeEmptySlots);

/// The same for the start, on every peer. False, with a trace, also when the record doesn't fit the match.
bool PopulateGameInfo(const MatchStartRecord& record);

/// Whether a seat's data holds an item for that army.
bool SlotHasArmyItems(std::span<const uint8_t> customData, int armyIndex);
void FillPlayerArmyItems(GameInfo::PlayerSlot& player, const Net::SlotInfo& slot);

/// -1 when it is none of the four.
int ArmyIndexOfBlueprint(std::string_view name);
}
