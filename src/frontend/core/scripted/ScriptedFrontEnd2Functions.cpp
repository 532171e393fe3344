// What the script of the scripted front end can call. Numbers of players count from 0.

#include "app/GameApp.h"
#include "app/StatsReports.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/PlayerProfileMan.h"
#include "app/console/Console.h"
#include "frontend/core/scripted/ScriptedFrontEnd2.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "match/AppData.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "match/replay/GameRecorder.h"
#include "world/WorldManager.h"

using Fault::ToNarrow;
using Fault::ToWide;

namespace
{
constexpr const char* alreadySetUp = "game has already been setup";

bool IsSameName(std::string_view a, std::string_view b)
{
    return Localizer::CompareEqual(ToWide(a), b);
}

PlayerProfileMan::Profile* GetProfile()
{
    return PlayerProfileMan::Get()->GetCurrent();
}
}

void ScriptedFrontEnd2::RegisterLuaFunctions()
{
    for (const char* library :
         {LuaConfig::STDLIB_IO, LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_TABLE})
    {
        mScript.RegisterLibrary(library);
    }
    mScript.SetNumber("GAMETYPE_Skirmish", GameInfo::Skirmish);
    mScript.SetNumber("GAMETYPE_Multi", GameInfo::Multiplayer);
    RegisterProfileFunctions();
    RegisterScenarioFunctions();
    RegisterCampaignFunctions();
    RegisterGameFunctions();
    RegisterOptionFunctions();
    RegisterPlayerFunctions();
    RegisterPlayerQueries();
    RegisterNetworkFunctions();
    RegisterAccountFunctions();
    RegisterProgramFunctions();
}

// Rules and helpers ---------------------------------------------------------------------------------------

void ScriptedFrontEnd2::RequireBefore() const
{
    if (mPhase != Phase::Before)
    {
        RaiseScriptError("function can only be called in 'SCRIPT_Before'");
    }
}

void ScriptedFrontEnd2::RequireAfterBefore() const
{
    if (mPhase == Phase::Before)
    {
        RaiseScriptError("function can't be called in 'SCRIPT_Before'");
    }
}

void ScriptedFrontEnd2::RequirePlayerSetup() const
{
    RequireAfterBefore();
    if (mPhase == Phase::After)
    {
        RaiseScriptError("function can't be called in 'SCRIPT_After'");
    }
}

void ScriptedFrontEnd2::RequireConnect() const
{
    if (mPhase != Phase::Connect)
    {
        RaiseScriptError("function can only be called in 'SCRIPT_Connect'");
    }
}

GameInfo& ScriptedFrontEnd2::GetInfo()
{
    return GameAppData::Get()->gameInfo;
}

uint32_t ScriptedFrontEnd2::GetSlotCount()
{
    return IsNetworkSetup() ? 0 : GetInfo().GetPlayerCount();
}

GameInfo::PlayerSlot& ScriptedFrontEnd2::GetSlot(int index)
{
    if (uint32_t(index) >= GetSlotCount())
    {
        RaiseScriptError("invalid player index (%d)", index);
    }
    return GetInfo().GetPlayer(uint32_t(index));
}

GameInfo::PlayerSlot& ScriptedFrontEnd2::GetLocalSlot(int index)
{
    GameInfo::PlayerSlot& slot = GetSlot(index);
    if (slot.type != GameInfo::LocalHuman && slot.type != GameInfo::LocalComputer)
    {
        RaiseScriptError("can only change local player");
    }
    return slot;
}

const GameInfo::PlayerSlot& ScriptedFrontEnd2::GetTakenSlot(int index, const char* what)
{
    const GameInfo::PlayerSlot& slot = GetSlot(index);
    if (slot.IsEmpty())
    {
        RaiseScriptError("requesting %s of missing player (%d)", what, index);
    }
    return slot;
}

/// Options are known by four letters, the first one highest.
uint32_t ScriptedFrontEnd2::GetOptionId(const char* code)
{
    if (std::string_view(code).size() != 4)
    {
        RaiseScriptError("Invalid game option (%s)", code);
    }
    uint32_t id = 0;
    for (int i = 0; i < 4; ++i)
    {
        id = id << 8 | static_cast<unsigned char>(code[i]);
    }
    return id;
}

const ScenarioDesc* ScriptedFrontEnd2::FindScenario(const Scenarios& list, std::string_view name)
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const ScenarioDesc& scenario) {
        return IsSameName(scenario.baseName, name);
    });
    return found == list.end() ? nullptr : &*found;
}

const char* ScriptedFrontEnd2::Keep(std::string text)
{
    mText = std::move(text);
    return mText.c_str();
}

// Player profile and settings -----------------------------------------------------------------------------

void ScriptedFrontEnd2::RegisterProfileFunctions()
{
    Bind("SetPlayerProfile", [this](const char* name) {
        RequireBefore();
        PlayerProfileMan& profiles = *PlayerProfileMan::Get();
        if (!profiles.IsKnown(ToWide(name)))
        {
            RaiseScriptError("requested profile doesn't exists '%s'", name);
        }
        profiles.SelectProfile(ToWide(name), ModInterface::i()->ActiveMod()->name);
    });
    Bind("GetPlayerProfile", [this] { return Keep(GetProfile() ? ToNarrow(GetProfile()->name) : ""); });
    Bind("SetConfigLocalInt", [this](const char* key, int value) {
        RequireBefore();
        AppConfigFiles::Get()->user.SetInt(key, value);
    });
    Bind("SetProfileOption", [this](const char* table, const char* key, int value) {
        RequireBefore();
        if (!GetProfile())
        {
            RaiseScriptError("could not retrieve player profile, must set it first");
        }
        LuaConfig& config = GetProfile()->config;
        if (!config.PushTable(table))
        {
            RaiseScriptError("'%s' is no table of the player profile", table);
        }
        LCSetInt(config, key, value);
        config.PopTable();
    });
}

// Which match ---------------------------------------------------------------------------------------------

void ScriptedFrontEnd2::RegisterScenarioFunctions()
{
    Bind("GetMPScenarioCount", [this] { return int(mMultiplayer.size()); });
    Bind("GetMPScenarioName", [this](int index) {
        if (size_t(index) >= mMultiplayer.size())
        {
            RaiseScriptError("invalid scenario index (%d)", index);
        }
        return mMultiplayer[size_t(index)].baseName.c_str();
    });
    Bind("GetGameScenario", [this] {
        RequireAfterBefore();
        return GetInfo().scenario.baseName.c_str();
    });
    Bind("SetGameSkirmishMP", [this](const char* scenario) { SetUpSkirmish(scenario); });
    Bind("SetGameSinglePlayer", [this](const char* scenario) { SetUpCampaignGame(scenario); });
    Bind("SetGameLoadMP", [this](const char* save) { SetUpSavedGame(save); });
    Bind("SetGameHost", [this](const char* scenario, const char* session) { SetUpHost(scenario, session); });
    Bind("SetGamePlayback", [this](const char* name) {
        if (!std::string_view(name).starts_with("http://"))
        {
            SetUpPlayback(name);
        }
    });
}

/// The player of this machine sits in the first slot; the others are open.
void ScriptedFrontEnd2::SetUpMap(uint32_t gameType, const ScenarioDesc& scenario,
                                 std::u16string_view matchName, const char16_t* playerName)
{
    GameInfo& info = GetInfo();
    info.gameType = gameType;
    info.SetScenario(scenario);
    info.SetPlayerCount(scenario.maxPlayers); // also the places that an operation keeps for computers
    info.SetMatchName(matchName);
    info.randomSeed = GetMinutesOfDay();
    if (info.GetPlayerCount() < 2)
    {
        RaiseScriptError("failure to load scenario (%s)", scenario.baseName);
    }
    GameInfo::PlayerSlot& local = info.GetPlayer(0);
    local.type = GameInfo::LocalHuman;
    local.name = playerName;
    local.profileId = 0;
    local.team = 0;
    local.raceName.clear();
}

void ScriptedFrontEnd2::SetUpSkirmish(const char* scenarioName)
{
    RequireBefore();
    const ScenarioDesc* scenario = FindScenario(mMultiplayer, scenarioName);
    if (!scenario)
    {
        RaiseScriptError("invalid MP scenario (%s)\n", scenarioName);
    }
    if (GetInfo().gameType != GameInfo::NoGame)
    {
        RaiseScriptError("game has already been setup\n");
    }
    GetInfo().SyncLevel = 2;
    SetUpMap(GameInfo::Skirmish, *scenario, scenario->name.text, u"Local Human");
}

void ScriptedFrontEnd2::SetUpCampaignGame(const char* scenarioName)
{
    RequireBefore();
    const ScenarioDesc* scenario = FindScenario(mSinglePlayer, scenarioName);
    if (!scenario)
    {
        RaiseScriptError("invalid SP scenario (%s)", scenarioName);
    }
    if (GetInfo().gameType != GameInfo::NoGame)
    {
        RaiseScriptError(alreadySetUp);
    }
    if (scenario->GetPlayableSlotCount() == 0)
    {
        RaiseScriptError(" invalid SP scenario (%s) - doesn't have enough player slots", scenarioName);
    }
    GetInfo().SetupFromScenario(*scenario);
    if (CampaignState* state = CampaignState::Get())
    {
        state->SetCampaignForScenario(*scenario);
    }
}

void ScriptedFrontEnd2::SetUpSavedGame(const char* name)
{
    RequireBefore();
    const ScenarioDesc save = WorldManager::Get()->FindSaveGame("Save:Skirmish\\", name);
    if (save.IsNull())
    {
        RaiseScriptError("invalid savegame (%s)", name);
    }
    if (GetInfo().gameType != GameInfo::NoGame)
    {
        RaiseScriptError(alreadySetUp);
    }
    GameInfo info;
    if (AppData::LoadScenarioRecord(save, info) != AppData::Loaded)
    {
        RaiseScriptError("invalid savegame (%s)", name);
    }
    GetInfo() = std::move(info);
}

void ScriptedFrontEnd2::SetUpHost(const char* scenarioName, const char* sessionName)
{
    constexpr size_t maxSessionName = 260;
    RequireBefore();
    const size_t length = std::string_view(sessionName).size();
    if (length == 0 || length > maxSessionName)
    {
        RaiseScriptError("invalid session name (%s)", sessionName);
    }
    const ScenarioDesc* scenario = FindScenario(mMultiplayer, scenarioName);
    if (!scenario)
    {
        RaiseScriptError("invalid scenario (%s)\n", scenarioName);
    }
    if (GetInfo().gameType != GameInfo::NoGame)
    {
        RaiseScriptError("game has already been setup\n");
    }
    SetUpMap(GameInfo::Multiplayer, *scenario, ToWide(sessionName), u"host");
    EnterNetwork().Host(ToWide(sessionName), ToWide(scenario->baseName));
}

/// By the recording's name or by its path.
void ScriptedFrontEnd2::SetUpPlayback(const char* name)
{
    RequireBefore();
    if (GetInfo().gameType != GameInfo::NoGame)
    {
        RaiseScriptError(alreadySetUp);
    }
    std::vector<RecordingInfo> recordings;
    GameRecorder::EnumerateRecordings(recordings);
    const auto recording =
        std::find_if(recordings.begin(), recordings.end(), [&](const RecordingInfo& entry) {
            return entry.name == ToWide(name) || Localizer::CompareEqual(entry.path, name);
        });
    if (recording == recordings.end())
    {
        RaiseScriptError("unable to find playback file (%s)", name);
    }
    constexpr bool startsNow = false;
    if (!GameApp::Get()->StartPlayback(recording->path, startsNow))
    {
        RaiseScriptError("invalid or incompatible playback file (%s)", name);
    }
}

// Campaigns -----------------------------------------------------------------------------------------------

void ScriptedFrontEnd2::RegisterCampaignFunctions()
{
    const auto find = [](const char* name) -> const CampaignDesc& {
        const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByName(name);
        if (!campaign)
        {
            RaiseScriptError("unknown campaign (%s)", name);
        }
        return *campaign;
    };
    Bind("GetCampaignScenarioCount", [find](const char* name) { return find(name).GetMissionCount(); });
    Bind("GetCampaignScenarioName", [find](const char* name, int index) {
        const CampaignDesc::Mission* mission = find(name).GetMission(index);
        if (!mission)
        {
            RaiseScriptError("scenario index '%d' out of bound for campaign '%s'", index, name);
        }
        return mission->mission.c_str();
    });
    Bind("CreateSetCampaignState", [this](const char* stateName, const char* campaign) {
        RequireBefore();
        CampaignState* state = CampaignState::Get();
        int index = state ? state->FindCampaign(ToWide(stateName)) : -1;
        if (state && index < 0 && CampaignManager::Get()->FindCampaignByName(campaign))
        {
            index = state->CreateCampaignSave(campaign, ToWide(stateName));
        }
        if (index < 0)
        {
            RaiseScriptError("could not create or set campaign state '%s' for campaign '%s'", stateName,
                             campaign);
        }
        state->OpenState(index);
    });
    Bind("SetGameMission", [this](unsigned long mission) {
        RequireBefore();
        CampaignState* state = CampaignState::Get();
        if (!state || mission > INT_MAX || !state->SetScenario(int(mission)))
        {
            RaiseScriptError("could not jump to missionnum (%d)", mission);
        }
        RaiseScriptError("campaign not hooked up");
    });
}

// How it is played ----------------------------------------------------------------------------------------

void ScriptedFrontEnd2::RegisterGameFunctions()
{
    Bind("GetGameType", [this] {
        RequireAfterBefore();
        return int(GetInfo().gameType);
    });
    Bind("SetGameDifficulty", [](int difficulty) { GetInfo().campaignDifficulty = difficulty; });
    Bind("GetRandomSeed", [] { return int(GetInfo().randomSeed); });
    Bind("SetRandomSeed", [this](int seed) {
        RequireBefore();
        GetInfo().randomSeed = seed;
    });
    Bind("Record", [this](const char*) {
        RequireBefore();
        GetInfo().recordGame = true;
    });
    Bind("SetAutoTeams", [this](bool on, int count) {
        RequireBefore();
        GameInfo& info = GetInfo();
        if (IsNetworkSetup())
        {
            return;
        }
        if (on && count < 2)
        {
            RaiseScriptError("can't set auto-teams with a team count less than 2");
        }
        info.autoTeams = on;
        info.autoTeamCount = uint32_t(std::max(count, 0));
        info.freeForAll = info.freeForAll && !on;
    });
    Bind("SetFreeForAll", [this](bool on) {
        RequireBefore();
        if (!IsNetworkSetup())
        {
            GetInfo().SetFreeForAll(on);
        }
    });
    Bind("SetTeamsByRace", [this](bool on) {
        RequireBefore();
        if (!IsNetworkSetup())
        {
            GetInfo().teamsByRace = on;
        }
    });
}

void ScriptedFrontEnd2::RegisterOptionFunctions()
{
    Bind("SetGameOption", [](const char* code, unsigned value) {
        const uint32_t id = GetOptionId(code);
        if (!IsNetworkSetup())
        {
            GetInfo().SetOption(id, value);
        }
    });
    Bind("SetOption", [this](const char* code, int value) {
        const uint32_t id = GetOptionId(code);
        RequireBefore();
        if (!IsNetworkSetup())
        {
            GetInfo().SetOption(id, uint32_t(value));
        }
    });
    Bind("GetOption", [this](const char* code) {
        const uint32_t id = GetOptionId(code);
        if (IsNetworkSetup())
        {
            RequireConnect();
        }
        const GameInfo::Option* option = GetInfo().FindOption(id);
        if (!option)
        {
            RaiseScriptError("Invalid game option (%s)", code);
        }
        return int(option->value);
    });
    Bind("AddWinCondition", [this](const char* name) {
        if (IsNetworkSetup())
        {
            RequireConnect();
            return;
        }
        RequireBefore();
        AddWinCondition(name);
    });
}

void ScriptedFrontEnd2::AddWinCondition(const char* name)
{
    GameInfo& info = GetInfo();
    if (info.scenario.IsNull())
    {
        RaiseScriptError("the scenario must be set before its win conditions");
    }
    DLLSetupInterface* modSetup = ModInterface::i()->SetupGet();
    info.winConditions.push_back(modSetup->GetWinConditionId(modSetup->FindWinCondition(name)));
    info.ValidateWinConditions();
}

// Who plays -----------------------------------------------------------------------------------------------

void ScriptedFrontEnd2::RegisterPlayerFunctions()
{
    Bind("SetPlayerCustomization", [this](int index, const char*) {
        RequirePlayerSetup();
        GetSlot(index);
    });
    Bind("SetPlayerTeam", [this](int index, int team) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerTeam : index (%d), team ( %d ) ", index, team);
        RequirePlayerSetup();
        if (!IsNetworkSetup())
        {
            GetSlot(index).team = uint32_t(team);
        }
    });
    Bind("SetPlayerToAI", [this](int index) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerToAI : index (%d) ", index);
        RequirePlayerSetup();
        if (IsNetworkSetup())
        {
            return;
        }
        GameInfo::PlayerSlot& slot = GetSlot(index);
        if (slot.type == GameInfo::Open)
        {
            slot.profileId = 0;
        }
        slot.type = GameInfo::LocalComputer;
        slot.aiDifficulty = 2;
        slot.team = uint32_t(index);
        slot.raceName.clear();
    });
    Bind("SetPlayerName", [this](int index, const char* name) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerName : index (%d), name( %s ) ", index, name);
        RequirePlayerSetup();
        if (IsNetworkSetup())
        {
            return;
        }
        if (!*name)
        {
            RaiseScriptError("invalid player name");
        }
        GetLocalSlot(index).name = ToWide(name);
    });
    Bind("SetPlayerRace", [this](int index, const char* race) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerRace : index (%d), racename( %s ) ", index,
                               race);
        RequirePlayerSetup();
        if (!IsNetworkSetup())
        {
            GetLocalSlot(index).raceName = race;
        }
    });
    Bind("SetPlayerReady", [this](int index) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerReady : index (%d) ", index);
        RequirePlayerSetup();
        if (!IsNetworkSetup() && std::exchange(GetLocalSlot(index).ready, true))
        {
            RaiseScriptError("can't change player after it has been set to ready");
        }
    });
    Bind("SetPlayerAIDifficulty", [this](int index, unsigned level) {
        dbTimeStampedTracefAux(" ScriptedFrontEnd2::SetPlayerAIDifficulty : index (%d), difflevel( %d ) ",
                               index, level);
        RequirePlayerSetup();
        if (IsNetworkSetup())
        {
            return;
        }
        GameInfo::PlayerSlot& slot = GetLocalSlot(index);
        if (level > 3)
        {
            RaiseScriptError("player ai difficulty level out of bounds");
        }
        slot.aiDifficulty = level;
    });
}

void ScriptedFrontEnd2::RegisterPlayerQueries()
{
    Bind("GetPlayerCount", [this] {
        RequireAfterBefore();
        return int(GetSlotCount());
    });
    Bind("GetPlayerLocalIndex", [this] {
        RequireAfterBefore();
        for (uint32_t i = 0; i < GetSlotCount(); ++i)
        {
            if (GetInfo().GetPlayer(i).type == GameInfo::LocalHuman)
            {
                return int(i);
            }
        }
        return -1;
    });
    Bind("GetPlayerType", [this](int index) {
        RequireAfterBefore();
        const GameInfo::PlayerSlot& slot = GetSlot(index);
        return int(slot.type == GameInfo::RemoteComputer ? GameInfo::LocalComputer : slot.type);
    });
    Bind("GetProfileName", [this](int index) {
        RequireAfterBefore();
        return Keep(ToNarrow(GetTakenSlot(index, "name").name));
    });
    Bind("GetPlayerRace", [this](int index) {
        RequireAfterBefore();
        return GetTakenSlot(index, "army").raceName.c_str();
    });
    Bind("GetPlayerReady", [this](int index) {
        dbTimeStampedTracefAux("ScriptedFrontEnd2::GetPlayerReady - index ( %d ) ", index);
        RequireAfterBefore();
        if (IsNetworkSetup())
        {
            return false;
        }
        const bool isReady = GetTakenSlot(index, "ready").ready;
        dbTimeStampedTracefAux("SFE -- player %d ready = %d", index, int(isReady));
        return isReady;
    });
}

// Networked matches ---------------------------------------------------------------------------------------

ScriptedLobby& ScriptedFrontEnd2::EnterNetwork()
{
    StatsReports::ReportVersionInfo(*GameAppData::Get());
    GetInfo().gameType = GameInfo::Multiplayer;
    mIsInLobby = true;
    mLobby.reset(); // there is one at a time
    mLobby = std::make_unique<ScriptedLobby>();
    return *mLobby;
}

void ScriptedFrontEnd2::RegisterNetworkFunctions()
{
    Bind("SetGameJoin", [this](const char* session, int wait) {
        if (!*session)
        {
            RaiseScriptError("invalid session parameter");
        }
        if (wait < 3)
        {
            RaiseScriptError("invalid wait parameter (%d)", wait);
        }
        EnterNetwork().JoinByName(ToWide(session), wait);
        dbTimeStampedTracefAux("SFE -- Looking for session '%s'", session);
    });
    Bind("SetGameJoinIP", [this](const char* address) {
        if (!*address)
        {
            RaiseScriptError("invalid ip parameter");
        }
        EnterNetwork().JoinByAddress(address);
        dbTimeStampedTracefAux("SFE -- Looking for game with ip '%s'", address);
    });
    Bind("StartMultiplayer", [this] {
        dbTimeStampedTracefAux("ScriptedFrontEnd2::StartMultiplayer");
        RequireConnect();
        if (!IsNetworkSetup())
        {
            RaiseScriptError("can only be called in a network game");
        }
        if (!mLobby || !mLobby->IsHost())
        {
            RaiseScriptError("can only be called by the host");
        }
        mLobby->Start();
    });
    Bind("IsNetwork", [] { return IsNetworkSetup(); });
    Bind("IsHost", [this] { return mLobby && mLobby->IsHost(); });
    Bind("IsRemote", [this] { return !mLobby || !mLobby->IsHost(); });
    Bind("GetClientCount", [this] {
        RequireAfterBefore();
        if (!IsNetworkSetup())
        {
            RaiseScriptError("not a network game");
        }
        const int count = mLobby ? mLobby->GetClientCount() : 0;
        dbTimeStampedTracefAux("ScriptedFrontEnd2::GetClientCount - client count ( %d )", count);
        return count;
    });
    Bind("AllPlayersReady", [this] {
        dbTimeStampedTracefAux("ScriptedFrontEnd2::AllPlayersReady ");
        return mLobby && mLobby->AreAllReady();
    });
    Bind("UpdateLocalPlayerAndReadyUp", [this](const char* /*name*/, const char* race, int team) {
        dbTimeStampedTracefAux("ScriptedFrontEnd2::UpdateLocalPlayerAndReadyUp");
        if (mLobby)
        {
            mLobby->ChooseSeat(race, uint8_t(team));
        }
    });
}

/// Scripts play without an account: these say so.
void ScriptedFrontEnd2::RegisterAccountFunctions()
{
    static constexpr const char* noAccounts =
        "SFE -- Online Testing Failure: AccountManagementHandler not initialized";
    using Text = const char*;

    Bind("Login", [this](Text, Text) {
        RequireBefore();
        return false;
    });
    Bind("Logout", [] { dbTimeStampedTracefAux(noAccounts); });
    Bind("GetTerms", []() -> Text { return nullptr; });
    Bind("GetNumberOfProfiles", [](Text, Text) { return 0; });
    Bind("GetProfile", [](Text, Text, int) -> Text {
        dbTimeStampedTracefAux(noAccounts);
        return nullptr;
    });
    Bind("CreateAccount", [](Text, Text, Text, Text, Text) {
        dbTimeStampedTracefAux(noAccounts);
        return false;
    });
    Bind("CreateProfile", [](Text, Text, Text) { return false; });
    Bind("ValidateAccount", [](Text, Text) { return false; });
    Bind("GetNumberOfSecretQuestions", [] {
        dbTimeStampedTracefAux(noAccounts);
        return -1;
    });
    for (const char* name : {"AddFriend", "RemoveFriend", "IgnorePlayer"})
    {
        Bind(name, [](Text) { return false; });
    }
    Bind("UnignorePlayer", [](Text) {
        dbTimeStampedTracefAux(noAccounts);
        return false;
    });
}

// Console and command line --------------------------------------------------------------------------------

void ScriptedFrontEnd2::RunConsoleCommand(const std::string& command)
{
    if (Console* console = Console::Get())
    {
        console->Execute(command, true);
    }
    else if (LuaConfig* state = GlobalLua::GetState())
    {
        state->RunString(command, true);
    }
}

void ScriptedFrontEnd2::RegisterProgramFunctions()
{
    Bind("SendConsole", [](const char* command) { RunConsoleCommand(command); });
    Bind("SetScriptIndex",
         [](unsigned index) { RunConsoleCommand("balance_script_index = " + std::to_string(index)); });
    Bind("IsCommandLineOptionSet", [](const char* option) { return Plat::Options::Exist(option); });
    Bind("GetCommandLineString", [this](const char* option) {
        if (!Plat::Options::Exist(option))
        {
            RaiseScriptError("Getting command line string for option (%s) that is not set. Use "
                             "IsCommandLineOptionSet first.",
                             option);
        }
        return Keep(Plat::Options::Get(option));
    });
}
