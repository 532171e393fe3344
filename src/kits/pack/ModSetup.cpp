#include "kits/pack/ModSetup.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/Path.h"
#include "kits/world/PropertyBags.h"

namespace
{

std::string Text(const char* text)
{
    return text ? text : "";
}

bool IsItem(Dictionary::Key key)
{
    const char* name = Dictionary::Instance().GetString(key);
    if (!*name)
    {
        return true; // nothing was chosen
    }
    const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name);
    return group && group->FindBag<ArmyItemBag>();
}

bool AreItems(const DLLSetupInterface::Keys& keys)
{
    return std::all_of(keys.begin(), keys.end(), IsItem);
}

std::string GetGroupPath(std::string path)
{
    fs::Canonicalize(path);
    if (fs::HasExtension(path, "lua"))
    {
        fs::SetExtension(path, "");
    }
    return path;
}
}

ModSetup::ModSetup(std::shared_ptr<const ModuleFile> module) : mModule(std::move(module)) {}

void ModSetup::Reset()
{
    mMatch = Match();
}

const ModSetup::NamedValue* ModSetup::FindNamedValue(const std::string& name) const
{
    const auto found = mMatch.namedValues.find(name);
    return found == mMatch.namedValues.end() ? nullptr : &found->second;
}

// The match -----------------------------------------------------------------------------------------------

void ModSetup::SetGameMode(int mode)
{
    mMatch.gameMode = mode;
    mMatch.players.clear();
    mMatch.winConditions.clear();
    mMatch.hiddenScoreTabs.clear();
    mMatch.hiddenScoreColumns.clear();
    mMatch.namedValues.clear();
}

void ModSetup::SetScenarioNames(const char* name, const char* file, const char16_t* display)
{
    mMatch.scenarioName = Text(name);
    mMatch.scenarioFile = Text(file);
    mMatch.scenarioDisplayName = display ? display : u"";
}

void ModSetup::SetSessionGuid(const char* guid)
{
    mMatch.sessionGuid = Text(guid);
}

void ModSetup::SetStatsMatchId(uint32_t lo, uint32_t hi)
{
    mMatch.statsMatchId = uint64_t(hi) << 32 | lo;
}

void ModSetup::SetNamedUInt64(const char* name, uint64_t value)
{
    mMatch.namedValues[Text(name)] = value;
}

void ModSetup::SetNamedInt64(const char* name, int64_t value)
{
    mMatch.namedValues[Text(name)] = value;
}

void ModSetup::SetNamedString(const char* name, const char* value)
{
    mMatch.namedValues[Text(name)] = Text(value);
}

void ModSetup::SetNamedFloat(const char* name, float value)
{
    mMatch.namedValues[Text(name)] = value;
}

void ModSetup::SetNamedUInt(const char* name, uint32_t value)
{
    mMatch.namedValues[Text(name)] = value;
}

void ModSetup::SetNamedInt(const char* name, int32_t value)
{
    mMatch.namedValues[Text(name)] = value;
}

// Players -------------------------------------------------------------------------------------------------

void ModSetup::SetNumPlayers(uint32_t count)
{
    mMatch.players.resize(std::min(count, MaxPlayers));
}

ModSetup::Player* ModSetup::GetPlayer(uint32_t index)
{
    if (index >= MaxPlayers)
    {
        return nullptr;
    }
    if (index >= mMatch.players.size())
    {
        mMatch.players.resize(index + 1);
    }
    return &mMatch.players[index];
}

void ModSetup::SetPlayerComputer(uint32_t index)
{
    if (Player* player = GetPlayer(index))
    {
        player->isHuman = false;
    }
}

void ModSetup::SetPlayerHuman(uint32_t index)
{
    if (Player* player = GetPlayer(index))
    {
        player->isHuman = true;
    }
}

void ModSetup::SetPlayerName(uint32_t index, const char16_t* name)
{
    if (Player* player = GetPlayer(index))
    {
        player->name = name ? name : u"";
    }
}

void ModSetup::SetPlayerRace(uint32_t index, const char* race)
{
    if (Player* player = GetPlayer(index))
    {
        player->race = Text(race);
    }
}

void ModSetup::SetPlayerTeam(uint32_t index, uint32_t team)
{
    if (Player* player = GetPlayer(index))
    {
        player->team = team;
    }
}

void ModSetup::SetPlayerProfileId(uint32_t index, uint64_t id)
{
    if (Player* player = GetPlayer(index))
    {
        player->profileId = id;
    }
}

void ModSetup::SetPlayerAIDifficulty(uint32_t index, uint32_t difficulty)
{
    if (Player* player = GetPlayer(index))
    {
        player->aiDifficulty = difficulty;
    }
}

void ModSetup::SetPlayerSlotIndex(uint32_t index, uint32_t slot)
{
    if (Player* player = GetPlayer(index))
    {
        player->slotIndex = slot;
    }
}

void ModSetup::SetPlayerArmyItems(uint32_t index, const Keys& items)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyItems = items;
    }
}

void ModSetup::SetPlayerArmyKey(uint32_t index, const char* key)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyKey = Text(key);
    }
}

void ModSetup::AddPlayerArmyKeyCount(uint32_t index, Dictionary::Key key, uint16_t count)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyCounts.push_back({key, count});
    }
}

void ModSetup::SetPlayerArmyKeyListB(uint32_t index, const Keys& keys)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyKeysB = keys;
    }
}

void ModSetup::SetPlayerArmyKeyListA(uint32_t index, const Keys& keys)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyKeysA = keys;
    }
}

void ModSetup::AddPlayerArmyEntry(uint32_t index, uint64_t id, Dictionary::Key first, Dictionary::Key second,
                                  float amount, uint32_t value)
{
    if (Player* player = GetPlayer(index))
    {
        player->armyEntries.push_back({id, first, second, amount, value});
    }
}

bool ModSetup::ValidateArmy(uint32_t, Dictionary::Key army, const Keys& counts, const Keys& a, const Keys& b,
                            const std::vector<std::pair<Dictionary::Key, Dictionary::Key>>& entries)
{
    return IsItem(army) && AreItems(counts) && AreItems(a) && AreItems(b) &&
           std::all_of(entries.begin(), entries.end(),
                       [](const auto& entry) { return IsItem(entry.first) && IsItem(entry.second); });
}

// Options -------------------------------------------------------------------------------------------------

const ModuleFile::Option* ModSetup::FindOption(uint32_t id) const
{
    const auto& options = mModule->options;
    const auto found =
        std::find_if(options.begin(), options.end(), [id](const auto& option) { return option.id == id; });
    return found == options.end() ? nullptr : &*found;
}

uint32_t ModSetup::GetOptionCount()
{
    return uint32_t(mModule->options.size());
}

uint32_t ModSetup::GetOptionId(uint32_t index)
{
    return index < mModule->options.size() ? mModule->options[index].id : 0;
}

int32_t ModSetup::GetOptionDefault(uint32_t id)
{
    const ModuleFile::Option* option = FindOption(id);
    return option ? option->defaultChoice : 0;
}

bool ModSetup::IsOptionValueValid(uint32_t id, int32_t value)
{
    return value >= 0 && uint32_t(value) < GetOptionChoiceCount(id);
}

void ModSetup::SetOptionValue(uint32_t id, int32_t value)
{
    if (IsOptionValueValid(id, value))
    {
        mMatch.options[id] = value;
    }
}

int32_t ModSetup::GetOptionValue(uint32_t id)
{
    const auto chosen = mMatch.options.find(id);
    return chosen == mMatch.options.end() ? GetOptionDefault(id) : chosen->second;
}

int32_t ModSetup::GetOptionAmount(uint32_t id) const
{
    const ModuleFile::Option* option = FindOption(id);
    if (!option || option->choices.empty())
    {
        return 0;
    }
    const auto chosen = mMatch.options.find(id);
    return option->choices[size_t(chosen == mMatch.options.end() ? option->defaultChoice : chosen->second)]
        .amount;
}

LocString ModSetup::GetOptionName(uint32_t id)
{
    const ModuleFile::Option* option = FindOption(id);
    return option ? option->name : LocString();
}

uint32_t ModSetup::GetOptionChoiceCount(uint32_t id)
{
    const ModuleFile::Option* option = FindOption(id);
    return option ? uint32_t(option->choices.size()) : 0;
}

LocString ModSetup::GetOptionChoiceName(uint32_t id, int32_t choice)
{
    return IsOptionValueValid(id, choice) ? FindOption(id)->choices[size_t(choice)].name : LocString();
}

// Win conditions ------------------------------------------------------------------------------------------

bool ModSetup::ScenarioSupportsWinConditions(const char* file)
{
    std::string path = Text(file);
    fs::Canonicalize(path);
    // Missions and operations end as their scripts say.
    return !path.empty() && path.find("scenarios\\sp\\") == path.npos &&
           path.find("\\operations\\") == path.npos;
}

void ModSetup::EnableWinCondition(const char* name)
{
    if (FindWinCondition(name) < GetWinConditionCount() && !IsWinConditionEnabled(name))
    {
        mMatch.winConditions.push_back(name);
    }
}

bool ModSetup::IsWinConditionEnabled(const char* name) const
{
    const auto& enabled = mMatch.winConditions;
    return std::find(enabled.begin(), enabled.end(), name) != enabled.end();
}

uint32_t ModSetup::GetWinConditionCount()
{
    return uint32_t(mModule->winConditions.size());
}

const char* ModSetup::GetWinConditionName(uint32_t index)
{
    return index < GetWinConditionCount() ? mModule->winConditions[index].name.c_str() : nullptr;
}

uint32_t ModSetup::GetWinConditionId(uint32_t index)
{
    return index < GetWinConditionCount() ? mModule->winConditions[index].id : 0;
}

uint32_t ModSetup::GetWinConditionIndex(uint32_t id)
{
    uint32_t index = 0;
    while (index < GetWinConditionCount() && mModule->winConditions[index].id != id)
    {
        ++index;
    }
    return index;
}

LocString ModSetup::GetWinConditionText(int32_t index)
{
    return uint32_t(index) < GetWinConditionCount() ? mModule->winConditions[size_t(index)].text
                                                    : LocString();
}

uint32_t ModSetup::FindWinCondition(const char* name)
{
    uint32_t index = 0;
    while (index < GetWinConditionCount() && mModule->winConditions[index].name != Text(name))
    {
        ++index;
    }
    return index;
}

// Races ---------------------------------------------------------------------------------------------------

const ModuleFile::Race* ModSetup::FindRace(uint32_t index) const
{
    return index < mModule->races.size() ? &mModule->races[index] : nullptr;
}

uint32_t ModSetup::GetRaceCount()
{
    return uint32_t(mModule->races.size());
}

uint32_t ModSetup::GetRaceIndex(const char* text)
{
    const std::string name = Text(text), path = GetGroupPath(name);
    const auto& races = mModule->races;
    const auto found = std::find_if(races.begin(), races.end(), [&](const ModuleFile::Race& race) {
        return race.name == name || GetGroupPath(race.blueprint) == path;
    });
    return uint32_t(found - races.begin());
}

const char* ModSetup::GetRaceName(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    return race ? race->name.c_str() : "";
}

bool ModSetup::AreRacesAllied(uint32_t a, uint32_t b)
{
    return FindRace(a) && FindRace(b) && GetRaceSide(a) == GetRaceSide(b);
}

LocString ModSetup::GetRaceText(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    return race && race->bag ? race->bag->name : LocString();
}

const char* ModSetup::GetRaceBlueprint(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    return race ? race->blueprint.c_str() : "";
}

uint8_t ModSetup::GetRaceId(uint32_t index)
{
    return FindRace(index) ? uint8_t(index) : 0;
}

int ModSetup::GetRaceSide(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    if (!race)
    {
        return -1;
    }
    if (race->bag)
    {
        return race->bag->side;
    }
    return 0;
}

const char* ModSetup::GetRaceFlagTexture(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    return race && race->bag ? race->bag->flagTexture.c_str() : "";
}

const char* ModSetup::GetRaceIconTexture(uint32_t index)
{
    const ModuleFile::Race* race = FindRace(index);
    return race && race->bag ? race->bag->iconTexture.c_str() : "";
}

int32_t ModSetup::GetArmyIndex(uint32_t army)
{
    return FindRace(army) ? int32_t(army) : -1;
}

// Saved games ---------------------------------------------------------------------------------------------

void ModSetup::Save(Chunky& out) const
{
    out.WriteDataChunk(DataChunkId, 1);
    out.WriteI32(mMatch.gameMode);
    out.WriteI32(mMatch.randomSeed);
    out.WriteString(mMatch.scenarioName);
    out.WriteString(mMatch.scenarioFile);
    out.WriteU32(uint32_t(mMatch.options.size()));
    for (const auto& [id, value] : mMatch.options)
    {
        out.WriteU32(id);
        out.WriteI32(value);
    }
    out.WriteU32(uint32_t(mMatch.winConditions.size()));
    for (const std::string& name : mMatch.winConditions)
    {
        out.WriteString(name);
    }
    out.WriteU32(uint32_t(mMatch.players.size()));
    for (const Player& player : mMatch.players)
    {
        out.WriteBool(player.isHuman);
        out.WriteString(player.name);
        out.WriteString(player.race);
        out.WriteU32(player.team);
        out.WriteU32(player.aiDifficulty);
        out.WriteU32(player.slotIndex);
        out.WriteU32(uint32_t(player.armyItems.size()));
        for (const Dictionary::Key item : player.armyItems)
        {
            out.WriteString(Dictionary::Instance().GetString(item));
        }
    }
    out.PopChunk();
}

void ModSetup::Load(Chunky& in)
{
    ModSetup loaded(mModule);
    Match& match = loaded.mMatch;
    in.ReadDataChunk(DataChunkId, 1);
    match.gameMode = in.ReadI32();
    match.randomSeed = in.ReadI32();
    in.ReadString(match.scenarioName);
    in.ReadString(match.scenarioFile);
    for (uint32_t count = in.ReadCount(8); count > 0; --count)
    {
        const uint32_t id = in.ReadU32();
        loaded.SetOptionValue(id, in.ReadI32());
    }
    std::string text;
    for (uint32_t count = in.ReadCount(4); count > 0; --count)
    {
        in.ReadString(text);
        loaded.EnableWinCondition(text.c_str());
    }
    const uint32_t playerCount = in.ReadCount(25);
    if (playerCount > MaxPlayers)
    {
        throw Chunky::Exception("a match with too many players", Chunky::Exception::BadData);
    }
    match.players.resize(playerCount);
    for (Player& player : match.players)
    {
        player.isHuman = in.ReadBool();
        in.ReadString(player.name);
        in.ReadString(player.race);
        player.team = in.ReadU32();
        player.aiDifficulty = in.ReadU32();
        player.slotIndex = in.ReadU32();
        for (uint32_t count = in.ReadCount(4); count > 0; --count)
        {
            in.ReadString(text);
            player.armyItems.push_back(Dictionary::Instance().GetKey(text));
        }
    }
    in.PopChunk();
    match.isSavedGame = true;
    mMatch = std::move(match);
}
