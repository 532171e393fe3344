// Helpers for game modes, types of matches, armies and scenarios.

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "net/features/AutomatchInterface.h"
#include "world/WorldManager.h"

namespace FEHelpers
{
namespace
{
constexpr GameMode gameModes[] = {
    {"classic", MatchCategory::Classic, 0, 555170, -1, -1},
    {"skirmish", MatchCategory::Skirmish, 0, 555171, -1, -1},
    {"stonewall", MatchCategory::Stonewall, 1, 555172, 551021, 551022},
    {"zezerereduv", MatchCategory::Zezerereduv, 2, 555173, 551023, 551024},
    {"assault", MatchCategory::Assault, 3, 555174, 551025, 551026},
    {"domination", MatchCategory::Domination, 4, 555175, 551027, 551028},
};

struct MatchTypeTexts
{
    const char* itemName; // of automatches
    int nameId;
};

constexpr MatchTypeTexts matchTypes[MatchType::Count] = {{nullptr, 559078},
                                                         {"1vs1", 559052},
                                                         {"2vs2", 559053},
                                                         {"3vs3", 559054},
                                                         {"4vs4", 559055},
                                                         {"2vs2 AT", 563100},
                                                         {"3vs3 AT", 563101},
                                                         {"4vs4 AT", 563102},
                                                         {"Assault 2vs2", 563190},
                                                         {"Assault 2vs2 AT", 563191},
                                                         {"Assault 3vs3 AT", 563192},
                                                         {"Zezerereduv 2vs2", 563193},
                                                         {"Zezerereduv 2vs2 AT", 563194},
                                                         {"Zezerereduv 3vs3 AT", 563195},
                                                         {nullptr, 555171},
                                                         {nullptr, 555174},
                                                         {nullptr, 555173},
                                                         {nullptr, 555172}};

/// Null also when it has no such race.
DLLSetupInterface* GetSetupWithRace(int race)
{
    DLLSetupInterface* setup = ModInterface::i() ? ModInterface::i()->SetupGet() : nullptr;
    return setup && uint32_t(race) < setup->GetRaceCount() ? setup : nullptr;
}
}

// Game modes ------------------------------------------------------------------------------------------------

const GameMode* FindGameMode(int mode)
{
    const GameMode* found = std::ranges::find(gameModes, mode, &GameMode::id);
    return found == std::end(gameModes) ? nullptr : found;
}

int GetGameModeNameId(int mode)
{
    const GameMode* row = FindGameMode(mode);
    return row ? row->nameId : -1;
}

void GetGameModeTextIds(int mode, int& titleId, int& textId)
{
    const GameMode* row = FindGameMode(mode);
    titleId = row ? row->tipTitleId : -1;
    textId = row ? row->tipTextId : -1;
}

const char* GetGameModeName(int mode)
{
    const GameMode* row = FindGameMode(mode);
    return row ? row->name : "";
}

uint32_t GetGameModeOperation(int mode)
{
    const GameMode* row = FindGameMode(mode);
    return row ? row->operation : 0;
}

int LookupRaceValue(uint32_t operation)
{
    const GameMode* found = std::ranges::find(gameModes, operation, &GameMode::operation);
    return found == std::end(gameModes) ? MatchCategory::None : found->id;
}

void AddGameModeItem(int mode, UI::CustomComboBox& combo, const char* itemName)
{
    AddIconComboItem(combo, itemName, Localizer::GetString(GetGameModeNameId(mode)), uint32_t(mode));
}

void PopulateGameModes(UI::CustomComboBox& combo)
{
    combo->DeleteAllItems();
    AddGameModeItem(MatchCategory::Classic, combo, "BASIC_MATCH");
    AddGameModeItem(MatchCategory::Stonewall, combo, "STONEWALL_OPERATION");
    AddGameModeItem(MatchCategory::Zezerereduv, combo, "ZEZEREREDUV_OPERATION");
    AddGameModeItem(MatchCategory::Assault, combo, "ASSAULT_OPERATION");
    AddGameModeItem(MatchCategory::Skirmish, combo, "SKIRMISH");
}

// Types of matches ------------------------------------------------------------------------------------------

LocString GetMatchTypeName(int matchType)
{
    const bool isKnown = MatchType::Find(matchType) != nullptr;
    return isKnown ? Localizer::GetString(matchTypes[matchType].nameId) : LocString();
}

LocString GetAutomatchTypeName(int matchType)
{
    return MatchType::IsAutomatch(matchType) ? GetMatchTypeName(matchType) : LocString();
}

int MatchTypeToCategory(int matchType)
{
    const bool hasCategory = matchType == MatchType::Basic || MatchType::IsAutomatch(matchType);
    return hasCategory ? MatchType::Find(matchType)->category : MatchCategory::None;
}

bool IsMatchTypeAvailable(int matchType)
{
    std::vector<Net::AutomatchMap> maps;
    if (Net::AutomatchInterface* automatch = FEOnline::Automatch())
    {
        automatch->GetMaps(maps);
    }
    return std::ranges::any_of(maps, [=](const Net::AutomatchMap& map) {
        return int(map.matchType) == matchType && ScenarioExists(map.name);
    });
}

void PopulateMatchTypes(UI::CustomComboBox& combo)
{
    for (int type = 0; type < MatchType::Count; ++type)
    {
        if (MatchType::IsAutomatch(type) && IsMatchTypeAvailable(type))
        {
            AddIconComboItem(combo, matchTypes[type].itemName, GetMatchTypeName(type), uint32_t(type));
        }
    }
}

// Armies ----------------------------------------------------------------------------------------------------

bool IsRaceNameForKey(int mode, std::string_view raceName)
{
    const auto is = [=](const char* name) { return StrEqualNoCase(raceName, name); };
    if (MatchCategory::IsBasic(mode))
    {
        return is("allies") || is("axis") || is("allies_dominion") || is("axis_vanguard");
    }
    return (mode == MatchCategory::Stonewall || mode == MatchCategory::Zezerereduv ||
            mode == MatchCategory::Assault) &&
           (is("allies") || is("axis"));
}

int FindRaceForModeAndSide(int mode, int side)
{
    for (int race = 0; DLLSetupInterface* setup = GetSetupWithRace(race); ++race)
    {
        const auto index = uint32_t(race);
        if (setup->GetRaceSide(index) == side && IsRaceNameForKey(mode, setup->GetRaceName(index)))
        {
            return race;
        }
    }
    return -1;
}

int RaceToSide(int race)
{
    constexpr int armies = 4;
    return race >= 0 && race < armies ? GetSideOfArmy(race) : NoSide;
}

std::string GetRaceName(int race)
{
    constexpr int anyRace = 4;
    DLLSetupInterface* setup = race == anyRace ? nullptr : GetSetupWithRace(race);
    return setup ? setup->GetRaceName(uint32_t(race)) : "Unknown_Race";
}

LocString GetStatText(int side)
{
    constexpr int allies = 559103;
    return side == 0 || side == 1 ? Localizer::GetString(allies + side) : LocString();
}

LocString GetRaceOrSideText(int race, bool isSideOnly)
{
    if (isSideOnly)
    {
        return GetStatText(GetSideOfArmy(race));
    }
    DLLSetupInterface* setup = GetSetupWithRace(race);
    return setup ? setup->GetRaceText(uint32_t(race)) : LocString();
}

// Scenarios -------------------------------------------------------------------------------------------------

ScenarioDesc DoScenarioSelection(int mode)
{
    if (mode == MatchCategory::None)
    {
        dbTimeStampedTracefAux("Unknown matchCategory %d", mode);
        return ScenarioDesc::Null();
    }
    if (const ProfileTable played("mp_game_played_info"); played && WorldManager::Get())
    {
        const std::string name = played.GetString(Fault::Format("last_played_%s", GetGameModeName(mode)));
        if (name.empty())
        {
            return ScenarioDesc::Null();
        }
        for (const ScenarioDesc& scenario : WorldManager::Get()->GetAllScenarios())
        {
            if (StrEqualNoCase(scenario.baseName, name))
            {
                return scenario;
            }
        }
    }
    dbTimeStampedTracefAux(
        "FEHelpers::DoScenarioSelection - Could not find current profile, using first scenario");
    return ScenarioDesc::Null();
}

ScenarioDesc GetScenarioDescByName(std::u16string_view name)
{
    const WorldManager* worlds = WorldManager::Get();
    return worlds ? worlds->GetScenarioDesc(Localizer::LocString2String(name), true, -1)
                  : ScenarioDesc::Null();
}

bool ScenarioExists(std::u16string_view name)
{
    return !GetScenarioDescByName(name).IsNull();
}

void GetScenarioTipTexts(const ScenarioDesc& scenario, LocString& title, LocString& text)
{
    constexpr int aboutThisMap = 600839;
    title = Localizer::GetString(aboutThisMap);
    text = scenario.description.text;
}
}
