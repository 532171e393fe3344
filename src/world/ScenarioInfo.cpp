// The .info and .options files, which describe a scenario without its being opened.

#include "kits/fault/Fault.h"
#include "kits/script/LuaUnread.h"
#include "world/WorldManager.h"

namespace
{
struct Constant
{
    const char* name;
    int value;
};

/// What an options file may write instead of numbers.
constexpr Constant Constants[] = {
    // player slots
    {"open", ScenarioDesc::SlotOpen},
    {"closed", ScenarioDesc::SlotClosed},
    {"human", ScenarioDesc::SlotHuman},
    {"ai", ScenarioDesc::SlotAI},
    {"easy", ScenarioDesc::SlotAIEasy},
    {"normal", ScenarioDesc::SlotAINormal},
    {"hard", ScenarioDesc::SlotAIHard},
    {"expert", ScenarioDesc::SlotAIExpert},
    {"hidden", ScenarioDesc::SlotHidden},
    {"ai_hidden", ScenarioDesc::SlotAIHidden},
    // what happens to the forces of a player who left
    {"default", 0},
    {"kill", 1},
    {"transfer", 2},
    {"aitakeover", 3},
    // operations
    {"stonewall", 1},
    {"zezerereduv", 2},
    {"assault", 3},
    {"domination", 4},
    // score tabs
    {"total", 0},
    {"infantry", 1},
    {"vehicle", 2},
    {"building", 3},
    {"territory", 4},
    // score columns; 20 has no name
    {"total_infantry", 0},
    {"total_vehicle", 1},
    {"total_building", 2},
    {"total_territory", 3},
    {"total_kills", 4},
    {"total_losses", 5},
    {"total_score", 6},
    {"infantry_produced", 7},
    {"infantry_lost", 8},
    {"infantry_friendlyfire", 9},
    {"infantry_enemykilled", 10},
    {"infantry_reinforced", 11},
    {"infantry_veterancy", 12},
    {"infantry_weapons", 13},
    {"vehicle_produced", 14},
    {"vehicle_lost", 15},
    {"vehicle_friendlyfire", 16},
    {"vehicle_destroyed", 17},
    {"vehicle_veterancy", 18},
    {"building_constructed", 19},
    {"building_destroyed", 21},
    {"building_occupied", 22},
    {"building_seized", 23},
    {"building_lost", 24},
    {"territory_captured", 25},
    {"territory_seized", 26},
    {"territory_lost", 27},
    {"territory_power", 28},
    {"territory_munitions", 29},
    {"territory_fuel", 30},
};

/// Enters a table for the life of the object. Never makes one.
class TableScope
{
public:
    TableScope(LuaConfig& config, const char* name)
        : mConfig(config), mIsIn(config.TableExists(name) && config.PushTable(name))
    {}
    ~TableScope()
    {
        if (mIsIn)
        {
            mConfig.PopTable();
        }
    }
    explicit operator bool() const { return mIsIn; }

private:
    LuaConfig& mConfig;
    bool mIsIn;
};

/// Errors of a file begin with its name.
void TellError(const char* error)
{
    dbWarningfAux(dbChannel("Scen"), "GAME -- %s", error);
}

void TellProblem(const ScenarioDesc& scenario, const char* extension, std::string_view problem)
{
    dbWarningfAux(dbChannel("Scen"), "GAME -- %s%s: %s", scenario.GetDataPath(), extension, problem);
}

void TellUnread(const ScenarioDesc& scenario, const char* extension, LuaUnread& unread)
{
    for (const std::string& problem : unread.Find())
    {
        TellProblem(scenario, extension, problem);
    }
}

std::vector<int32_t> ReadNumbers(LuaConfig& config, const char* table)
{
    std::vector<int32_t> numbers;
    if (const TableScope scope(config, table); scope)
    {
        for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
        {
            int32_t number = 0;
            if (LCGetInt(config, entry.GetName(), number))
            {
                numbers.push_back(number);
            }
        }
    }
    return numbers;
}

std::vector<ScenarioDesc::AtmosphereChoice> ReadAtmospheres(LuaConfig& config)
{
    std::vector<ScenarioDesc::AtmosphereChoice> atmospheres;
    if (const TableScope list(config, "atmospheres"); list)
    {
        for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
        {
            if (const TableScope scope(config, entry.GetName()); scope)
            {
                ScenarioDesc::AtmosphereChoice& atmosphere = atmospheres.emplace_back();
                LCGetInt(config, "1", atmosphere.id);
                LCGetString(config, "2", atmosphere.name);
            }
        }
    }
    return atmospheres;
}

/// Lists of maps lay these texts out.
bool ReadText(const LuaConfig& config, const char* key, std::u16string& out)
{
    constexpr size_t maxLetters = 2000;
    if (!LCGetWString(config, key, out))
    {
        return false;
    }
    if (out.size() > maxLetters)
    {
        const bool isPairCut = out[maxLetters] >= 0xDC00 && out[maxLetters] < 0xE000;
        out.resize(maxLetters - isPairCut);
    }
    return true;
}

void ReadInfo(LuaConfig& config, ScenarioDesc& scenario)
{
    constexpr uint32_t mostPlayers = 127;
    if (LCGetULong(config, "maxplayers", scenario.maxPlayers))
    {
        scenario.maxPlayers = std::min(scenario.maxPlayers, mostPlayers);
    }
    if (const TableScope size(config, "mapsize"); size)
    {
        std::array<uint32_t, 2> mapSize{};
        if (LCGetULong(config, "1", mapSize[0]))
        {
            LCGetULong(config, "2", mapSize[1]);
            scenario.mapSize = mapSize;
        }
    }
    std::string modName;
    if (LCGetString(config, "modname", modName))
    {
        scenario.SetModName(modName);
    }
    const struct
    {
        const char* key;
        void (ScenarioDesc::*set)(std::u16string_view);
    } texts[] = {{"scenarioname", &ScenarioDesc::SetName},
                 {"scenarioabbrname", &ScenarioDesc::SetShortName},
                 {"scenariodescription", &ScenarioDesc::SetDescription},
                 {"date", &ScenarioDesc::SetDateText}};
    for (const auto& text : texts)
    {
        std::u16string value;
        if (ReadText(config, text.key, value))
        {
            (scenario.*text.set)(value);
        }
    }
    LCGetLong(config, "scenariotype", scenario.scenarioType);
    LCGetString(config, "music", scenario.music);
}

void ReadOptions(LuaConfig& config, ScenarioDesc& scenario)
{
    scenario.atmospheres = ReadAtmospheres(config);
    const struct
    {
        const char* key;
        bool ScenarioDesc::*flag;
    } flags[] = {{"fixed_starting_locations", &ScenarioDesc::hasFixedStartingLocations},
                 {"humans_locked_to_same_team", &ScenarioDesc::areHumansLockedToSameTeam},
                 {"treat_allies_as_humans", &ScenarioDesc::areAlliesTreatedAsHumans},
                 {"disallow_ai_partners", &ScenarioDesc::areAIPartnersDisallowed},
                 {"hide_player_info_on_load", &ScenarioDesc::isHidingPlayerInfoOnLoad},
                 {"disallow_ai_changes", &ScenarioDesc::areAIChangesDisallowed},
                 {"ignore_army_enhancements", &ScenarioDesc::isIgnoringArmyEnhancements},
                 {"show_description_on_load", &ScenarioDesc::isShowingDescriptionOnLoad},
                 {"can_switch_players_during_playback", &ScenarioDesc::canSwitchPlayersDuringPlayback},
                 {"hide_cpus_in_post_game_stats", &ScenarioDesc::isHidingCpusInPostGameStats},
                 {"put_cpus_last_in_post_game_stats", &ScenarioDesc::isPuttingCpusLastInPostGameStats}};
    for (const auto& flag : flags)
    {
        LCGetBool(config, flag.key, scenario.*flag.flag);
    }
    int32_t operation = 0;
    if (LCGetInt(config, "operation_map_type", operation) && operation >= 0 && operation < 5)
    {
        scenario.operationMapType = uint32_t(operation);
    }
    if (const TableScope slots(config, "player_slots"); slots)
    {
        bool areSidesKnown = true;
        for (auto team = config.IterateBegin(); team != config.IterateEnd(); ++team)
        {
            areSidesKnown = areSidesKnown && scenario.GetTeamSlots(team.GetName());
            if (team.GetType() == LuaConfig::Table)
            {
                scenario.SetTeamSlots(team.GetName(), ReadNumbers(config, team.GetName()));
            }
        }
        if (!areSidesKnown)
        {
            TellProblem(scenario, ".options", "player_slots has another side than allies and axis");
        }
    }
    scenario.hiddenScoreTabs = ReadNumbers(config, "hidden_score_tabs");
    scenario.hiddenScoreColumns = ReadNumbers(config, "hidden_score_columns");
    LCGetInt(config, "player_drop_behavior", scenario.playerDropBehavior);
}
}

uint32_t WorldManager::ReadScenarioInfo(ScenarioDesc& scenario) const
{
    LuaConfig info;
    info.SetOnAlert(TellError);
    LuaUnread unreadInfo(info);
    const std::unique_ptr<ByteStream> infoFile =
        OpenScenarioStream(scenario.GetDataPath() + ".info", scenario);
    if (!infoFile || !LuaConfigSave::LoadLua(info, *infoFile))
    {
        return 0;
    }
    uint32_t version = 0;
    if (const TableScope header(info, "HeaderInfo"); header)
    {
        version = 2000;
        LCGetULong(info, "version", version);
        ReadInfo(info, scenario);
    }
    TellUnread(scenario, ".info", unreadInfo);
    if (version == 0)
    {
        return 0;
    }

    LuaConfig options;
    options.SetOnAlert(TellError);
    for (const Constant& constant : Constants)
    {
        options.SetNumber(constant.name, constant.value);
    }
    LuaUnread unreadOptions(options);
    const std::unique_ptr<ByteStream> optionsFile =
        OpenScenarioStream(scenario.GetDataPath() + ".options", scenario);
    if (optionsFile && LuaConfigSave::LoadLua(options, *optionsFile))
    {
        ReadOptions(options, scenario);
        TellUnread(scenario, ".options", unreadOptions);
    }
    return version;
}
