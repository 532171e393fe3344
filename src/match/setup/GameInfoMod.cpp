// The match setup and the active mod: teams by race, validation, and what the mod is told before a
// match.

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/pack/SetupInterface.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchSettings.h"

namespace
{
DLLSetupInterface* GetModSetup()
{
    ModInterface* mod = ModInterface::i();
    return mod ? mod->SetupGet() : nullptr;
}

const char* GetText(Dictionary::Key key)
{
    return Dictionary::Instance().GetString(key);
}

/// The next race after this one, round the table, that is allied with it, or that is not. The same race when
/// there is none.
uint32_t GetNextRace(DLLSetupInterface& mod, uint32_t race, bool allied)
{
    const uint32_t count = mod.GetRaceCount();
    for (uint32_t i = 1; i < count; ++i)
    {
        const uint32_t next = (race + i) % count;
        if (mod.AreRacesAllied(race, next) == allied)
        {
            return next;
        }
    }
    return race;
}

bool IsWinConditionKnown(DLLSetupInterface& mod, uint32_t id)
{
    const char* name = id == 0 ? nullptr : mod.GetWinConditionName(mod.GetWinConditionIndex(id));
    return name && *name;
}

void ActivateWinCondition(DLLSetupInterface& mod, uint32_t id)
{
    if (IsWinConditionKnown(mod, id))
    {
        mod.EnableWinCondition(mod.GetWinConditionName(mod.GetWinConditionIndex(id)));
    }
}

template<class Map, class F> void HandOver(const Map& values, F&& set)
{
    for (const auto& [key, value] : values)
    {
        set(GetText(key), value);
    }
}

/// Players are numbered without the empty slots.
void HandOverPlayer(DLLSetupInterface& mod, uint32_t player, uint32_t slotIndex,
                    const GameInfo::PlayerSlot& slot, bool isCampaign)
{
    if (slot.IsHuman())
    {
        mod.SetPlayerHuman(player);
    }
    else
    {
        mod.SetPlayerComputer(player);
        mod.SetPlayerAIDifficulty(player, slot.aiDifficulty);
    }
    mod.SetPlayerName(player, slot.name.c_str());
    mod.SetPlayerProfileId(player, slot.profileId);
    if (!isCampaign)
    {
        mod.SetPlayerRace(player, slot.raceName.c_str());
        mod.SetPlayerTeam(player, slot.team);
    }
    mod.SetPlayerSlotIndex(player, slotIndex);
    mod.SetPlayerArmyKey(player, GetText(slot.armyKey));
    mod.SetPlayerArmyKeyListB(player, slot.armyKeyListB);
    mod.SetPlayerArmyKeyListA(player, slot.armyKeyListA);
    for (const GameInfo::ArmyKeyCount& entry : slot.armyKeyCounts)
    {
        mod.AddPlayerArmyKeyCount(player, entry.key, entry.count);
    }
    for (const GameInfo::ArmyEntry& entry : slot.armyEntries)
    {
        mod.AddPlayerArmyEntry(player, entry.id, entry.first, entry.second, entry.amount, entry.value);
    }
    mod.SetPlayerArmyItems(player, slot.armyItems);
}

bool IsArmyValid(DLLSetupInterface& mod, const GameInfo::PlayerSlot& slot)
{
    DLLSetupInterface::Keys counted;
    for (const GameInfo::ArmyKeyCount& entry : slot.armyKeyCounts)
    {
        counted.push_back(entry.key);
    }
    std::vector<std::pair<Dictionary::Key, Dictionary::Key>> pairs;
    for (const GameInfo::ArmyEntry& entry : slot.armyEntries)
    {
        pairs.emplace_back(entry.first, entry.second);
    }
    return mod.ValidateArmy(slot.armyParam, slot.armyKey, counted, slot.armyKeyListA, slot.armyKeyListB,
                            pairs);
}
}

// Teams ---------------------------------------------------------------------------------------------------

void GameInfo::AssignTeams()
{
    if (teamsByRace)
    {
        AssignTeamsByRace();
    }
    else if (autoTeams)
    {
        AssignAutoTeams();
    }
    else if (freeForAll)
    {
        for (uint32_t i = 0; i < GetPlayerCount(); ++i)
        {
            if (players[i].IsPlayer())
            {
                players[i].team = i;
            }
        }
    }
    else
    {
        CloseTeamGaps();
    }
}

void GameInfo::AssignTeamsByRace()
{
    DLLSetupInterface* mod = GetModSetup();
    if (!mod)
    {
        return;
    }
    std::vector<uint32_t> teamOfRace;
    uint32_t newTeam = 0;
    for (uint32_t race = 0; race < mod->GetRaceCount(); ++race)
    {
        uint32_t ally = 0;
        while (ally < race && !mod->AreRacesAllied(ally, race))
        {
            ++ally;
        }
        teamOfRace.push_back(ally < race ? teamOfRace[ally] : newTeam++);
    }
    for (PlayerSlot& slot : players)
    {
        const uint32_t race = mod->GetRaceIndex(slot.raceName.c_str());
        if (slot.IsPlayer() && race < teamOfRace.size())
        {
            slot.team = teamOfRace[race];
        }
    }
}

void GameInfo::AssignAutoTeams()
{
    DLLSetupInterface* mod = GetModSetup();
    const uint32_t playerCount = CountPlayers();
    const uint32_t teamCount = std::min(playerCount, autoTeamCount);
    if (!mod || teamCount == 0)
    {
        return;
    }
    uint32_t team = 0, race = 0, members = 0;
    for (PlayerSlot& slot : players)
    {
        if (!slot.IsPlayer())
        {
            continue;
        }
        slot.team = team;
        if (const char* name = mod->GetRaceName(race))
        {
            slot.raceName = name;
        }
        race = GetNextRace(*mod, race, true);
        const uint32_t size = playerCount / teamCount + (team < playerCount % teamCount ? 1 : 0);
        if (++members == size)
        {
            members = 0;
            ++team;
            race = GetNextRace(*mod, race, false);
        }
    }
}

void GameInfo::CloseTeamGaps()
{
    constexpr uint32_t TeamCount = 8;
    for (uint32_t team = 0; team < TeamCount; ++team)
    {
        if (HasTeam(team))
        {
            continue;
        }
        const auto first = std::find_if(players.begin(), players.end(),
                                        [=](const PlayerSlot& slot) { return slot.team > team; });
        if (first == players.end())
        {
            return;
        }
        const uint32_t moved = first->team;
        for (PlayerSlot& slot : players)
        {
            if (slot.team == moved)
            {
                slot.team = team;
            }
        }
    }
}

// Options and win conditions ------------------------------------------------------------------------------

void GameInfo::SetDefaultOptions()
{
    DLLSetupInterface* mod = GetModSetup();
    for (uint32_t i = 0; mod && i < mod->GetOptionCount(); ++i)
    {
        const uint32_t id = mod->GetOptionId(i);
        SetOption(id, uint32_t(mod->GetOptionDefault(id)));
    }
}

void GameInfo::SetWinConditions(const std::vector<uint32_t>& list)
{
    winConditions = list;
    ValidateWinConditions();
}

void GameInfo::ValidateWinConditions()
{
    if (scenario.path.empty())
    {
        dbFatalfAux("Illegal call! Win conditions can't be validated without the scenario being known.");
    }
    DLLSetupInterface* mod = GetModSetup();
    if (!mod || !mod->ScenarioSupportsWinConditions(scenario.path.c_str()))
    {
        winConditions.clear();
        return;
    }
    std::vector<uint32_t> kept;
    for (const uint32_t id : winConditions)
    {
        if (IsWinConditionKnown(*mod, id) && std::find(kept.begin(), kept.end(), id) == kept.end())
        {
            kept.push_back(id);
        }
    }
    winConditions = std::move(kept);
}

// Validation and hand-over --------------------------------------------------------------------------------

bool GameInfo::ValidateWithMod(int32_t& reason) const
{
    DLLSetupInterface* mod = GetModSetup();
    if (!mod)
    {
        return false;
    }
    for (const Option& option : options)
    {
        if (!mod->IsOptionValueValid(option.id, int32_t(option.value)))
        {
            dbTimeStampedTracefAux("GAMEINFO -- option out of range");
            reason = BadOption;
            return false;
        }
    }
    if (gameType == Campaign)
    {
        return true;
    }
    for (uint32_t i = 0; i < GetPlayerCount(); ++i)
    {
        const PlayerSlot& slot = players[i];
        if (!slot.IsPlayer())
        {
            continue;
        }
        if (mod->GetRaceIndex(slot.raceName.c_str()) >= mod->GetRaceCount())
        {
            dbTimeStampedTracefAux(
                "GAMEINFO -- race out of range or incorrectly set for player [%d], army [%s]", i,
                slot.raceName);
            reason = BadArmy;
            return false;
        }
        if (!IsArmyValid(*mod, slot))
        {
            dbTimeStampedTracefAux("GameInfoModValidate - Player [%s] in slot [%i] has an invalid army",
                                   Fault::ToNarrow(slot.name), i);
            reason = BadArmy;
            return false;
        }
    }
    return true;
}

bool GameInfoModValidate(const GameInfo* info, int32_t& reason)
{
    return info && info->ValidateWithMod(reason);
}

void GameInfo::ApplyToModSetup()
{
    DLLSetupInterface* mod = GetModSetup();
    if (!mod || gameType == Playback || gameType == SavedGame)
    {
        return;
    }

    enum Mode
    {
        CampaignMode = 0,
        MultiplayerMode = 1,
        SkirmishMode = 2
    };
    const bool isNetworked = gameType == Multiplayer || gameType == NetworkPlayback;
    mod->SetGameMode(isNetworked ? MultiplayerMode : gameType == Skirmish ? SkirmishMode : CampaignMode);
    mod->SetNetworked(isNetworked);
    mod->SetAutomatch(isAutomatch);
    mod->SetNetPlaybackFlag(gameType == NetworkPlayback);
    if (gameType == NetworkPlayback)
    {
        mod->SetNetPlaybackSecondFlag(false);
    }
    if (const std::optional<bool> isHost = AppServices::Get().IsMatchHost())
    {
        mod->SetIsHost(*isHost);
    }

    for (const Option& option : options)
    {
        mod->SetOptionValue(option.id, int32_t(option.value));
    }
    if (scenario.hasFixedStartingLocations) // also when no lobby has said so
    {
        mod->SetOptionValue(MatchSettings::StartingLocations, MatchSettings::FixedLocations);
    }
    seedInUse = gameType == Skirmish && randomSeed == -1 ? GetMinutesOfDay() : randomSeed;
    mod->SetRandomSeed(seedInUse);
    mod->SetScenarioNames(scenario.baseName.c_str(), scenario.path.c_str(), scenario.name.text.c_str());
    const uint32_t operation = scenario.operationMapType;
    mod->SetOperationMapType(operation <= 4 ? int(operation) : 0);
    mod->SetHideCpusInPostGameStats(scenario.isHidingCpusInPostGameStats);
    mod->SetPutCpusLastInPostGameStats(scenario.isPuttingCpusLastInPostGameStats);
    for (const int32_t tab : scenario.hiddenScoreTabs)
    {
        mod->AddHiddenScoreTab(tab);
    }
    for (const int32_t column : scenario.hiddenScoreColumns)
    {
        mod->AddHiddenScoreColumn(column);
    }
    mod->SetSessionGuid(sessionGuid.c_str());
    mod->SetStatsMatchId(statsMatchIdLow, statsMatchIdHigh);

    HandOver(intValues, [=](const char* name, int32_t value) { mod->SetNamedInt(name, value); });
    HandOver(uintValues, [=](const char* name, uint32_t value) { mod->SetNamedUInt(name, value); });
    HandOver(floatValues, [=](const char* name, float value) { mod->SetNamedFloat(name, value); });
    HandOver(stringValues, [=](const char* name, Key value) { mod->SetNamedString(name, GetText(value)); });
    HandOver(int64Values, [=](const char* name, int64_t value) { mod->SetNamedInt64(name, value); });
    HandOver(uint64Values, [=](const char* name, uint64_t value) { mod->SetNamedUInt64(name, value); });

    mod->SetSavedGame(scenario.kind == ScenarioDesc::SavedGame);
    mod->SetNumPlayers(CountPlayers());
    mod->SetSlotCount(GetPlayerCount());
    uint32_t player = 0;
    for (uint32_t i = 0; i < GetPlayerCount(); ++i)
    {
        if (players[i].IsPlayer())
        {
            HandOverPlayer(*mod, player++, i, players[i], gameType == Campaign);
        }
    }
    for (const uint32_t condition : winConditions)
    {
        ActivateWinCondition(*mod, condition);
    }
}
