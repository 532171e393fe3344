// Helpers for game modes, types of matches, armies and scenarios.

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "net/features/AutomatchInterface.h"
#include "world/WorldManager.h"

namespace FEHelpers
{
namespace
{
constexpr GameMode gameModes[] = {
    {"classic", Classic, 0, 555170, -1, -1},
    {"skirmish", Skirmish, 0, 555171, -1, -1},
    {"stonewall", Stonewall, 1, 555172, 551021, 551022},
    {"zezerereduv", Zezerereduv, 2, 555173, 551023, 551024},
    {"assault", Assault, 3, 555174, 551025, 551026},
    {"domination", Domination, 4, 555175, 551027, 551028},
};

struct MatchType
{
    const char* itemName; // of automatches
    int nameId;
};

constexpr MatchType matchTypes[] = {{nullptr, 559078},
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
constexpr int firstAutomatchType = 1, lastAutomatchType = 13;

/// Null also when it has no such race.
DLLSetupInterface* GetSetupWithRace(int race)
{
    DLLSetupInterface* setup = ModInterface::i() ? ModInterface::i()->SetupGet() : nullptr;
    return setup && std::uint32_t(race) < setup->GetRaceCount() ? setup : nullptr;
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

std::uint32_t GetGameModeOperation(int mode)
{
    const GameMode* row = FindGameMode(mode);
    return row ? row->operation : 0;
}

int LookupRaceValue(std::uint32_t operation)
{
    const GameMode* found = std::ranges::find(gameModes, operation, &GameMode::operation);
    return found == std::end(gameModes) ? NoGameMode : found->id;
}

void AddGameModeItem(int mode, UI::CustomComboBox& combo, const char* itemName)
{
    AddIconComboItem(combo, itemName, Localizer::GetString(GetGameModeNameId(mode)), std::uint32_t(mode));
}

void PopulateGameModes(UI::CustomComboBox& combo)
{
    struct Item
    {
        int mode;
        const char* name;
        int text; // says who fights whom, which the name alone doesn't
    };
    combo->DeleteAllItems();
    for (const Item& item :
         {Item{Classic, "BASIC_MATCH", 555180}, Item{Stonewall, "STONEWALL_OPERATION", 555182},
          Item{Zezerereduv, "ZEZEREREDUV_OPERATION", 555183}, Item{Assault, "ASSAULT_OPERATION", 555184},
          Item{Skirmish, "SKIRMISH", 555181}})
    {
        AddIconComboItem(combo, item.name, Localizer::GetString(item.text), std::uint32_t(item.mode));
    }
}

// Types of matches ------------------------------------------------------------------------------------------

LocString GetMatchTypeName(int matchType)
{
    const bool isKnown = matchType >= 0 && matchType < std::ssize(matchTypes);
    return isKnown ? Localizer::GetString(matchTypes[matchType].nameId) : LocString();
}

LocString GetAutomatchTypeName(int matchType)
{
    const bool isAutomatch = matchType >= firstAutomatchType && matchType <= lastAutomatchType;
    return isAutomatch ? GetMatchTypeName(matchType) : LocString();
}

int MatchTypeToCategory(int matchType)
{
    if (matchType < 0 || matchType > lastAutomatchType)
    {
        return NoGameMode;
    }
    return matchType <= 7 ? Classic : matchType <= 10 ? Assault : Zezerereduv;
}

bool IsMatchTypeAvailable(int matchType)
{
    std::vector<Net::AutomatchMap> maps;
    if (Net::AutomatchInterface* automatch = FEOnline::Automatch())
    {
        automatch->GetMaps(maps);
    }
    return std::ranges::any_of(maps, [=](const Net::AutomatchMap& map) {
        return int(map.teamSize) == matchType && ScenarioExists(map.name);
    });
}

void PopulateMatchTypes(UI::CustomComboBox& combo)
{
    for (int type = firstAutomatchType; type <= lastAutomatchType; ++type)
    {
        if (IsMatchTypeAvailable(type))
        {
            AddIconComboItem(combo, matchTypes[type].itemName, GetMatchTypeName(type), std::uint32_t(type));
        }
    }
}

// Armies ----------------------------------------------------------------------------------------------------

bool IsRaceNameForKey(int mode, std::string_view raceName)
{
    const auto is = [=](const char* name) { return StrEqualNoCase(raceName, name); };
    if (mode == Classic || mode == Skirmish)
    {
        return is("allies") || is("axis") || is("allies_dominion") || is("axis_vanguard");
    }
    return (mode == Stonewall || mode == Zezerereduv || mode == Assault) && (is("allies") || is("axis"));
}

int FindRaceForModeAndSide(int mode, int side)
{
    for (int race = 0; DLLSetupInterface* setup = GetSetupWithRace(race); ++race)
    {
        const auto index = std::uint32_t(race);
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
    return race >= 0 && race < armies ? race % 2 : NoSide;
}

std::string GetRaceName(int race)
{
    constexpr int anyRace = 4;
    DLLSetupInterface* setup = race == anyRace ? nullptr : GetSetupWithRace(race);
    return setup ? setup->GetRaceName(std::uint32_t(race)) : "Unknown_Race";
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
        return GetStatText(race & 1);
    }
    DLLSetupInterface* setup = GetSetupWithRace(race);
    return setup ? setup->GetRaceText(std::uint32_t(race)) : LocString();
}

// Scenarios -------------------------------------------------------------------------------------------------

ScenarioDesc DoScenarioSelection(int mode)
{
    if (mode == NoGameMode)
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
