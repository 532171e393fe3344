#include "frontend/setup/MatchSetupHelpers.h"

#include "app/GameAppData.h"
#include "frontend/setup/Lobby.h"
#include "kits/calc/Text.h"
#include "kits/host/Options.h"
#include "kits/pack/SetupInterface.h"
#include "kits/vault/FilePath.h"
#include "kits/world/PropertyBags.h"
#include "match/setup/MatchSettings.h"
#include "net/core/NetworkManager.h"
#include "net/features/AutomatchInterface.h"
#include "world/WorldManager.h"

namespace MatchSetupHelpers
{
namespace
{
using SlotType = Net::SlotInfo::Type;

/// The army items named in a seat's data, without those that are unknown here.
std::vector<const PropertyBagGroup*> ReadArmyItems(std::span<const uint8_t> customData)
{
    std::vector<std::string> names;
    ByteReader(customData).ReadStringList(names);
    std::vector<const PropertyBagGroup*> items;
    for (const std::string& name : names)
    {
        const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
        if (group && group->FindBag<ArmyItemBag>())
        {
            items.push_back(group);
        }
    }
    return items;
}

void ApplySettings(const MatchSettings& settings, DLLSetupInterface& mod, GameInfo& info)
{
    for (const MatchSettings::Option& option : settings.options)
    {
        info.SetOption(option.key, uint32_t(option.value));
    }
    info.SetWinConditions({mod.GetWinConditionId(uint32_t(settings.winCondition))});
    info.atmospherePreset = settings.atmosphere;
    mod.SetDebugFlag(settings.isDebug);
}

void FillComputer(const Net::MatchInfo& match, const Net::SlotInfo& slot, GameInfo::PlayerSlot& player)
{
    constexpr int easyName = 1309;
    constexpr uint8_t expert = 3;
    const auto host = std::ranges::find_if(match.stations, &Net::StationInfo::isHost);
    player.type = Lobby::GetMatch().IsHost() ? GameInfo::LocalComputer : GameInfo::RemoteComputer;
    player.stationId = host == match.stations.end() ? StationId::None : host->id;
    player.aiDifficulty = slot.rankLevel <= expert ? slot.rankLevel : 0;
    player.name = Localizer::GetString(easyName + int(player.aiDifficulty)).str();
}

void FillPlayer(const Net::MatchInfo& match, const Net::SlotInfo& slot, DLLSetupInterface& mod,
                StationId localStation, GameInfo::PlayerSlot& player)
{
    player.name = slot.name;
    if (slot.type == SlotType::Computer)
    {
        FillComputer(match, slot, player);
    }
    else if (slot.user != UserId::None)
    {
        player.stationId = Lobby::GetStationOf(slot.user).id;
        player.type = player.stationId == localStation ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
    }
    else
    {
        player.type = GameInfo::Closed;
    }
    player.profileId = uint64_t(slot.user);
    player.raceName = mod.GetRaceBlueprint(slot.army);
    player.raceIndex = uint32_t(mod.GetArmyIndex(slot.army));
    player.ready = true;
    player.team = slot.team;
    FillPlayerArmyItems(player, slot);
}

/// The first seats of each team are the scenario's places of that team.
void FillPlayers(const Net::MatchInfo& match, DLLSetupInterface& mod, bool closeEmptySlots, GameInfo& info)
{
    constexpr auto lastPlayingType = SlotType(4);
    constexpr uint8_t any = Net::SlotPreferences::Any;
    const uint32_t teamSize = info.GetPlayerCount() / 2;
    uint32_t taken[2] = {};
    for (const Net::SlotInfo& slot : match.slots)
    {
        if (slot.team >= std::size(taken) || taken[slot.team] >= teamSize)
        {
            continue;
        }
        GameInfo::PlayerSlot& player = info.GetPlayer(slot.team * teamSize + taken[slot.team]++);
        if (slot.type == SlotType::Closed || slot.type > lastPlayingType)
        {
            continue;
        }
        FillPlayer(match, slot, mod, info.localStationId, player);
        if (closeEmptySlots && player.IsEmpty() && Lobby::GetMatch().IsHost())
        {
            Lobby::GetMatch().SetSlot(slot.index, SlotType::Closed, any, any, any, 0);
        }
    }
}

/// Only computer players can be handed out, and only to stations of the match.
bool FitsMatch(const MatchStartRecord& record, const GameInfo& info)
{
    constexpr uint8_t highestSyncLevel = 2;
    const auto isComputer = [&info](uint32_t index) {
        return index < info.GetPlayerCount() && info.GetPlayer(index).IsComputer();
    };
    return record.syncLevel <= highestSyncLevel &&
           std::ranges::all_of(record.stations, [&](const MatchStartRecord::Station& station) {
               return station.computers.empty() ||
                      (info.FindHuman(station.id) && std::ranges::all_of(station.computers, isComputer));
           });
}
}

std::string BuildDefaultSettings()
{
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!mod)
    {
        return {};
    }
    MatchSettings settings;
    for (const uint32_t key : MatchSettings::OptionKeys)
    {
        settings.options.push_back({key, mod->GetOptionDefault(key)});
    }
    Net::AutomatchInterface* automatch = Net::NetworkManager::Get()->GetAutomatchInterface();
    const bool hasTeam = automatch && automatch->GetTeamID() != Net::PlayerInfo::NoTeam;
    settings.isDebug = !hasTeam && Plat::Options::Exist("donkey") && GameAppData::Get()->devMode;
    return settings.ToString();
}

void SendDefaultSettings()
{
    Lobby::GetMatch().SetKey(BuildDefaultSettings());
}

int32_t GetScenarioFileSize(const ScenarioDesc& scenario)
{
    const std::string path = scenario.GetDataPath() + ".sgb";
    std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamRead);
    if (!file && scenario.isInScenarioPack)
    {
        WorldManager::Get()->ShutdownScenarioPack();
        WorldManager::Get()->InitScenarioPack(scenario);
        file = FilePath::OpenStream(path, StreamRead);
    }
    return file ? int32_t(file->GetLength()) : 0;
}

MatchCheck CheckMatchScenario(const ScenarioDesc& scenario, const Net::AdvertisementInfo& match,
                              int32_t fileSize)
{
    MatchSettings settings;
    if (scenario.IsNull() || !settings.FromString(match.settings) ||
        settings.mapSize != (fileSize != 0 ? fileSize : GetScenarioFileSize(scenario)))
    {
        return MatchCheck::MapDiffers;
    }
    Net::ModInfo ours;
    Lobby::GetAdvertisements().GetVersionInfo(ours);
    const Net::ModInfo& theirs = match.modInfo;
    if (ours.modName != theirs.modName)
    {
        return MatchCheck::ModNameDiffers;
    }
    if (ours.modVersion != theirs.modVersion)
    {
        return MatchCheck::ModVersionDiffers;
    }
    if (ours.isDevMode != theirs.isDevMode)
    {
        return MatchCheck::DevModeDiffers;
    }
    const bool isSame = ours.dataCRC == theirs.dataCRC && ours.appBinaryCRC == theirs.appBinaryCRC &&
                        ours.modDllCRC == theirs.modDllCRC;
    return isSame ? MatchCheck::Playable : MatchCheck::ChecksumDiffers;
}

MatchCheck CheckAdvertisedMatch(const Net::AdvertisementInfo& match)
{
    return CheckMatchScenario(Lobby::FindScenario(match.mapName), match, 0);
}

bool IsAdvertisedMatchPlayable(const Net::AdvertisementInfo& match)
{
    return CheckAdvertisedMatch(match) == MatchCheck::Playable;
}

bool AdvertisedCategoryDiffers(int32_t category, const Net::AdvertisementInfo& match)
{
    return MatchSettings(match.settings).category != category;
}

bool IsAdvertisedBasicCategory(const Net::AdvertisementInfo& match)
{
    return MatchCategory::IsBasic(MatchSettings(match.settings).category);
}

bool AllStationsAcknowledged(const Net::MatchInfo& match)
{
    return std::ranges::all_of(match.stations, [&match](const Net::StationInfo& station) {
        return station.acknowledgedChange == match.changeNumber;
    });
}

bool AllPlayersReady()
{
    const std::vector<Net::PlayerInfo> players = Lobby::GetPlayers();
    const auto isReady = [](const Net::PlayerInfo& player) {
        return player.slot.isReady || Lobby::GetStationOf(player.user).isHost;
    };
    return Lobby::GetMatch().IsHost() && players.size() > 1 && std::ranges::all_of(players, isReady) &&
           AllStationsAcknowledged(Lobby::GetMatchInfo());
}

bool ApplyMatchToGameInfo(bool closeEmptySlots)
{
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!mod)
    {
        return false;
    }
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    GameInfo& info = GameAppData::Get()->gameInfo;
    info.ResetInfo();
    info.gameType = GameInfo::Multiplayer;
    info.localStationId = Lobby::GetLocalStation().id;

    const ScenarioDesc scenario = Lobby::FindScenario(match.mapName);
    MatchSettings settings;
    if (scenario.IsNull() || !settings.FromString(match.settings))
    {
        return false;
    }
    info.SetScenario(scenario);
    info.SetPlayerCount(scenario.maxPlayers);
    info.teamsByRace = true;
    ApplySettings(settings, *mod, info);
    FillPlayers(match, *mod, closeEmptySlots, info);
    if (Lobby::GetPlayers().size() < 2)
    {
        info.gameType = GameInfo::Skirmish;
    }

    // As strictly as the start of the match does, which takes a failure for a fault of the program.
    int32_t reason = 0;
    return info.Validate(true, reason, !closeEmptySlots) && info.ValidateWithMod(reason);
}

bool PopulateGameInfo(const MatchStartRecord& record)
{
    GameInfo& info = GameAppData::Get()->gameInfo;
    char guid[40];
    if (!ApplyMatchToGameInfo(true) || !GUIDToString(guid, sizeof(guid), record.guid, true))
    {
        dbTimeStampedTracefAux("PopulateGameInfo - the match can't be played as the host describes it");
        return false;
    }
    if (!FitsMatch(record, info))
    {
        dbTimeStampedTracefAux("PopulateGameInfo - the start record does not fit the match");
        return false;
    }
    info.randomSeed = int32_t(record.time);
    info.SetSessionGuid(guid);
    info.SyncLevel = record.syncLevel;
    info.SetUIntValue("GameMajorVersion", Net::NetworkManager::ServiceMajor);
    info.SetUIntValue("GameMinorVersion", Net::NetworkManager::ServiceMinor);

    const Net::MatchInfo match = Lobby::GetMatchInfo();
    if (match.service == Net::MatchInfo::Service::Online && Lobby::GetMatch().IsConnected())
    {
        info.statsMatchIdLow = uint32_t(match.matchId);
        info.statsMatchIdHigh = uint32_t(match.matchId >> 32);
        info.matchCategory = int32_t(match.matchType);
        info.isAutomatch = match.isAutomatch;
        info.statsReported = false;
    }
    info.SetStringValue("MatchName", ToUtf8(match.name));

    for (const MatchStartRecord::Station& station : record.stations)
    {
        for (const uint32_t index : station.computers)
        {
            GameInfo::PlayerSlot& player = info.GetPlayer(index);
            player.stationId = station.id;
            player.type =
                station.id == info.localStationId ? GameInfo::LocalComputer : GameInfo::RemoteComputer;
        }
    }
    dbTimeStampedTracefAux("PopulateGameInfo - random seed:[%u], guid:[%s], sync level:[%d]", record.time,
                           guid, record.syncLevel);
    return true;
}

bool SlotHasArmyItems(std::span<const uint8_t> customData, int armyIndex)
{
    return std::ranges::any_of(ReadArmyItems(customData), [armyIndex](const PropertyBagGroup* item) {
        return ArmyIndexOfBlueprint(item->FindBag<ArmyItemBag>()->armyBlueprint) == armyIndex;
    });
}

void FillPlayerArmyItems(GameInfo::PlayerSlot& player, const Net::SlotInfo& slot)
{
    player.armyItems.clear();
    for (const PropertyBagGroup* item : ReadArmyItems(slot.customData))
    {
        player.armyItems.push_back(item->GetKey());
    }
}

int ArmyIndexOfBlueprint(std::string_view name)
{
    constexpr const char* blueprints[] = {"racebps\\allied_rifle_division.lua",
                                          "racebps\\axis_infantry_division.lua",
                                          "racebps\\allied_dominion.lua", "racebps\\axis_vanguard.lua"};
    const auto found = std::ranges::find_if(
        blueprints, [name](const char* blueprint) { return StrEqualNoCase(name, blueprint); });
    return found == std::end(blueprints) ? -1 : int(found - blueprints);
}
}
