#include "script/LLGameObj_Game.h"

#include <cmath>

#include "kits/phrase/Localizer.h"
#include "kits/vault/Path.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/MatchChat.h"
#include "match/campaign/CampaignState.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "simvis/VisualPhysics.h"

namespace
{
constexpr size_t MaxSaveTitle = 256; // UTF-16 units

template<class... Arguments> void Print(const char* format, const Arguments&... arguments)
{
    luax_print(LuaBinding::GetContext(), format, arguments...);
}

template<void (*scroll)(int)> void Scroll(int lines)
{
    if (LuaRulesProfiler::IsRunning())
    {
        scroll(lines);
    }
}

const char* Save(GameObj& match, const char* name)
{
    static std::string file; // lives until Lua has copied it
    if (!match.CanSave())
    {
        Print("The game can't be saved now.");
        return "";
    }
    const std::u16string title = Localizer::String2LocString(name).substr(0, MaxSaveTitle);
    CampaignState* campaign = match.IsCampaign() ? CampaignState::Get() : nullptr;
    ScenarioDesc saved;
    const bool isSaved = campaign && campaign->GetCurrentMission()
                             ? campaign->SetMostRecentSave(title, ScenarioDesc::PlayerSave, saved)
                             : AppServices::Get().SaveGame(title, ScenarioDesc::PlayerSave, saved);
    if (!isSaved)
    {
        Print("The game could not be saved.");
        return "";
    }
    fs::PathParts path;
    fs::SplitPath(Localizer::LocString2String(saved.filePath), path);
    file = path.name;
    Print("Savegame '%s' saved.", file);
    return file.c_str();
}

int GetLocalPlayer(GameObj& match)
{
    const GameInfo::PlayerSlot* slot = match.GetInfo().FindLocalHuman();
    return slot ? int(slot->simPlayerId) : 0;
}

const char* DescribeSlot(const GameInfo& info, uint32_t simPlayerId)
{
    constexpr const char* kinds[] = {"local", "ai local", "human remote", "ai remote"};
    const int slot = info.FindPlayerByKey(simPlayerId);
    const uint32_t type = slot < 0 ? GameInfo::Unset : info.GetPlayer(uint32_t(slot)).type;
    return type < std::size(kinds) ? kinds[type] : "";
}

void ListPlayers(GameObj& match, World& world)
{
    Print("players");
    Print("-------");
    const PlayerManager& players = world.GetPlayerManager();
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        const Player& player = *players.GetPlayerAt(i);
        Print("%2d, %S, %s, %s", player.GetID(), player.GetName(),
              DescribeSlot(match.GetInfo(), player.GetID()), player.IsPlayerDead() ? "dead" : "alive");
    }
    Print("");
}

// For developers ------------------------------------------------------------------------------------------

/// Runs the function as if it belonged to a frame.
template<class Function> void ChangeSimulation(World& world, Function function)
{
    const World::RandomScope random(world);
    function(*world.GetSimManager().GetVesk());
}

/// Physics runs by the visual clock, which speeds up with the match; longer steps keep its work the same.
void SetSimRate(GameObj& match, float rate)
{
    match.SetSimRate(rate);
    ScalePhysicsStepRate(float(World::FramesPerSecond) / match.GetSimRate());
}

void SetFrameCap(GameObj& match, float cap)
{
    constexpr float highest = 1e6f;
    match.SetSimFrameCap(cap > 0 ? int(std::min(cap, highest)) : 0); // not a number: 0
}

void TogglePause(GameObj& match)
{
    match.RequestPause(!match.IsPaused(), true);
    Print("Simulation is now %s", match.IsPaused() ? "paused" : "running");
}

void SayToAll(GameObj& match, const char* text)
{
    MatchChat* chat = match.GetChat();
    if (!chat)
    {
        Print("netsay: no network session active");
    }
    else if (*text)
    {
        chat->SendLine(false, Localizer::String2LocString(text).c_str());
    }
}

int SwitchPlayer(lua_State* L)
{
    float id = 0;
    GameObj* match = GameObj::Get();
    if (!LuaBinding::ParmTraits<float>::Pop(id, L, 1))
    {
        luax_print(L, "incorrect number of parm");
    }
    else if (!match || !match->IsRunning() || !(id >= 0 && id < 1e9f) ||
             !match->SwitchLocalPlayer(uint32_t(id)))
    {
        luax_print(L, "failed to change local player");
    }
    return 0;
}

constexpr LuaBinding::StaticBound gameObjDeveloperFunctions[] = {{"switchplayer", SwitchPlayer}};

constexpr std::pair<const char*, GameInfo::GameType> gameTypes[] = {
    {"GT_SINGLEPLAYER_CAMPAIGN", GameInfo::Campaign}, {"GT_SINGLEPLAYER_SKIRMISH", GameInfo::Skirmish},
    {"GT_MULTIPLAYER", GameInfo::Multiplayer},        {"GT_PLAYBACK", GameInfo::Playback},
    {"GT_NETPLAYBACK", GameInfo::NetworkPlayback},    {"GT_SAVEGAME", GameInfo::SavedGame},
};
}

bool LLGameObj_Game::RegisterFunctions(LuaConfig& state)
{
    Bind(state, "RulesProfiler_Enable", LuaRulesProfiler::SetEnabled);
    Bind(state, "RulesProfiler_Activate", LuaRulesProfiler::Activate);
    BindLocal(state, "RulesProfiler_IsActive", false, LuaRulesProfiler::IsRunning);
    Bind(state, "RulesProfiler_ScrollUp", Scroll<LuaRulesProfiler::ScrollUp>);
    Bind(state, "RulesProfiler_ScrollDown", Scroll<LuaRulesProfiler::ScrollDown>);
    BindLocalAction(state, "save", "", Save);
    Bind(state, "abortgame", [](GameObj& match) { match.LeaveGame(GameObj::StopGame); });
    BindLocal(state, "getlocalplayer", 0, GetLocalPlayer);
    Bind(state, "listplayers", ListPlayers);
    BindShared(state, "getgametype", [](GameObj& match) { return int(match.GetInfo().gameType); });
    BindShared(state, "getmapname", [](GameObj& match) { return match.GetInfo().scenario.baseName.c_str(); });
    if (IsDeveloperMode())
    {
        BindDeveloperFunctions(state);
    }
    for (const auto& [name, type] : gameTypes)
    {
        state.SetNumber(name, double(type));
    }
    return true;
}

void LLGameObj_Game::BindDeveloperFunctions(LuaConfig& state)
{
    // The console stands outside the simulation: what it changes there happens on this machine only.
    Bind(state, "Vesk_Reload", [](GameObj&, World& world) {
        RequireOwnSimulation("Vesk_Reload");
        ChangeSimulation(world, [](Vesk& scripts) { scripts.ReloadScripts(); });
    });
    Bind(state, "Vesk_DoFile", [](GameObj&, World& world, const char* path) {
        RequireOwnSimulation("Vesk_DoFile");
        ChangeSimulation(world, [=](Vesk& scripts) {
            if (!scripts.LoadScript(path, false))
            {
                Say("Vesk_DoFile", "the file is missing or has errors");
            }
        });
    });
    Bind(state, "Vesk_DoString", [](GameObj&, World& world, const char* code) {
        RequireOwnSimulation("Vesk_DoString");
        ChangeSimulation(world, [=](Vesk& scripts) { scripts.GetState()->RunString(code, false); });
    });
    Bind(state, "setsimrate", SetSimRate);
    Bind(state, "setsimframecap", SetFrameCap);
    BindLocal(state, "getsimrate", 0.0f, [](GameObj& match) { return match.GetSimRate(); });
    Bind(state, "setsimpause", TogglePause);
    Bind(state, "net_say", SayToAll);
    Bind(state, "net_kickout", [](const char*) {});
    Bind(state, "SimSpeedControllerParameters",
         [](unsigned long, unsigned long, float, float, float, float) {});
    LuaBinding::StaticBind(state, gameObjDeveloperFunctions, std::size(gameObjDeveloperFunctions));
}

bool LLGameObj_Game::UnregisterFunctions(LuaConfig& state)
{
    ClearLuaBindingObj(state);
    LuaBinding::StaticClear(state, gameObjDeveloperFunctions, std::size(gameObjDeveloperFunctions));
    return true;
}
