#include "match/GameObjSteps.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/script/LuaBinding.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/world/CRCBlockManager.h"
#include "kits/world/TerrainVis.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/BlueprintPrecache.h"
#include "match/GameObjData.h"
#include "match/MatchSound.h"
#include "match/campaign/CampaignServices.h"
#include "match/setup/AppServices.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

namespace
{
// Libraries of every match's console, and those that only developers get.
constexpr const char* ConsoleLibraries[] = {"gameobj_game", "GameEngine"};
constexpr const char* DeveloperLibraries[] = {"Sound",     "SimVis",  "game", "localizer",
                                              "game_misc", "GameNIS", "Dirt"};

// Libraries of mission scripts: bound before their files are read, and once the simulation exists.
constexpr const char* SetupLibraries[] = {"game_setup", "localizer"};
constexpr const char* MissionLibraries[] = {"game_vesk",    "game_misc", "GameNIS",   "game",
                                            "luacameralib", "Sound",     "GameEngine"};

bool IsDeveloperMode()
{
    return Plat::Options::Exist("dev");
}

void AddLibraries(LuaConfig& state, std::span<const char* const> names)
{
    for (const char* name : names)
    {
        state.RegisterLibrary(name);
    }
}

void RemoveLibraries(LuaConfig& state, std::span<const char* const> names)
{
    for (const char* name : names)
    {
        state.DeRegisterLibrary(name);
    }
}

/// A path on the disk, without aliases. False when there is no such script, or it has an error.
bool RunFile(const std::string& path, const char* complaint = nullptr)
{
    const std::unique_ptr<ByteStream> file = FilePathHDRaw::UnaliasedFileOpen(path, StreamRead);
    LuaConfig* console = GlobalLua::GetState();
    if (!file && complaint)
    {
        dbTimeStampedTracefAux(complaint, path);
    }
    return file && console && LuaConfigSave::LoadLua(*console, *file);
}

void RunAutoScript(const char* option, const char* developerFile, const char* complaint)
{
    std::string path;
    if (Plat::Options::Get(option, path))
    {
        if (!RunFile(path, complaint) && Plat::Options::Exist("Init"))
        {
            constexpr int scriptFailed = -2;       // like a script that can't set the match up
            AppServices::Get().Quit(scriptFailed); // or it would go on with nobody playing
        }
    }
    else if (IsDeveloperMode())
    {
        RunFile(developerFile);
    }
}
}

// Services of the simulation ------------------------------------------------------------------------------

bool GameObjSteps::StartSyncChecking()
{
    CRCBlockManager::Initialize();
    mData->isSyncErrorFound = mData->isSyncErrorInitial = false;
    return true;
}

void GameObjSteps::StopSyncChecking()
{
    mData->isSyncErrorFound = mData->isSyncErrorInitial = false;
    CRCBlockManager::Shutdown();
}

bool GameObjSteps::CreateFactories()
{
    SimInterfaceImp::Instance().CreateFactories();
    return true;
}

void GameObjSteps::DestroyFactories()
{
    SimInterfaceImp::Instance().DestroyFactories();
}

bool GameObjSteps::CreateModGame()
{
    const std::u16string scenario = Fault::ToWide(mGame->GetInfo().scenario.path);
    if (!ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), scenario))
    {
        return false;
    }
    ModInterface::i()->ScoreCreate();
    return true;
}

void GameObjSteps::DestroyModGame()
{
    ModInterface::i()->ScoreDestroy();
    ModInterface::i()->DestroyGame();
}

// Computer players ----------------------------------------------------------------------------------------

bool GameObjSteps::CreateComputers()
{
    mData->computers.Create();
    return true;
}

void GameObjSteps::DestroyComputers()
{
    mData->computers.Destroy();
}

bool GameObjSteps::StartComputers()
{
    mData->computers.Start();
    return true;
}

void GameObjSteps::StopComputers()
{
    mData->computers.Stop();
}

// World ---------------------------------------------------------------------------------------------------

bool GameObjSteps::PrecacheBlueprints()
{
    if (!Plat::Options::Exist("fastload") && !Plat::Options::Exist("noprecache"))
    {
        BlueprintPrecache::Run(mGame->GetInfo());
    }
    return true;
}

bool GameObjSteps::PrecacheScenario()
{
    return WorldManager::Get()->LoadPrecacheData(mGame->GetInfo().scenario);
}

World& GameObjSteps::GetWorld() const
{
    World* world = mGame->GetWorld();
    Assert(world);
    return *world;
}

bool GameObjSteps::CreateWorld()
{
    dbTimeStampedTracefAux("GAME - SessionSetup");
    const uint32_t start = Plat::Time::GetTimeMilliseconds();
    const ScenarioDesc& scenario = mData->info.scenario;

    WorldManager::Block readSetup;
    WorldManager::WorldBlock readState;
    if (scenario.kind == ScenarioDesc::SavedGame)
    {
        if (!mGame->IsPlayback()) // a replay has its own
        {
            readSetup = [&](Chunky& in) { AppData::LoadGameInfo(in, mData->info); };
        }
        readState = [&](Chunky& in, GEWorld&) { mData->appData.LoadAppState(in, *mGame); };
    }
    mData->world = WorldManager::Get()->LoadWorld(scenario, readSetup, readState);
    dbTimeStampedTracefAux("GAME - CreateGEWorld in %u ms", Plat::Time::GetTimeMilliseconds() - start);
    if (!mData->world)
    {
        dbTimeStampedTracefAux("GEWorld loading failed!");
        return false;
    }
    ModInterface::i()->TerrainInterface()->Reset();
    World& world = GetWorld();
    if (world.GetPlayerManager().GetPlayerCount() < mData->info.CountPlayers())
    {
        dbTimeStampedTracefAux("GAME -- failed to load scenario: too many players");
        DestroyWorld();
        return false;
    }
    const int32_t preset = mData->info.atmospherePreset;
    AtmosphereObjInterface* atmosphere = mData->world->GetAtmosphereInterface();
    if (atmosphere && world.GetCurrentFrame() == 0 && preset >= 0 &&
        size_t(preset) < scenario.atmospheres.size())
    {
        const std::string& name = scenario.atmospheres[size_t(preset)].name;
        atmosphere->LoadPreset(("data:art/scenarios/presets/atmosphere/" + name).c_str(), 0);
    }
    dbTimeStampedTracefAux("GAME - SessionSetup finished in %u ms",
                           Plat::Time::GetTimeMilliseconds() - start);
    return true;
}

void GameObjSteps::DestroyWorld()
{
    World& world = GetWorld();
    if (!world.IsHalted())
    {
        world.GetSimManager().SetGameOver();
    }
    mData->world.reset();
}

bool GameObjSteps::CreatePlayers()
{
    Assert(mGame->GetWorld());
    DLLSimInterface& mod = *ModInterface::i()->SimInterface();
    mod.PreparePlayers();
    if (mData->info.scenario.kind != ScenarioDesc::SavedGame)
    {
        uint32_t ordinal = 0;
        for (GameInfo::PlayerSlot& slot : mData->info.players)
        {
            if (slot.IsEmpty())
            {
                continue;
            }
            slot.simPlayerId = mod.CreatePlayer(ordinal++);
            if (slot.simPlayerId == Player::InvalidID)
            {
                return false;
            }
        }
    }

    const bool isNetworkPlayback = mData->info.gameType == GameInfo::NetworkPlayback;
    const GameInfo::PlayerSlot* slot =
        isNetworkPlayback ? &mData->info.GetPlayer(0) : mData->info.FindLocalHuman();
    if (!slot)
    {
        mData->localPlayer = 0;
        mData->isLocalPlayerAlive = true;
        mData->chat = MatchChat::Create(*mGame, u"", 0);
        return true;
    }
    mData->localPlayer = slot->simPlayerId;
    mData->isLocalPlayerAlive = mGame->GetLocalPlayer() && !mGame->GetLocalPlayer()->IsPlayerDead();
    mData->chat = MatchChat::Create(*mGame, slot->name, slot->simPlayerId);
    return true;
}

void GameObjSteps::ForgetPlayers()
{
    mData->localPlayer = 0;
    mData->isLocalPlayerAlive = false;
}

void GameObjSteps::SetDropBehavior()
{
    const int32_t chosen = mGame->GetInfo().scenario.playerDropBehavior;
    DLLSimInterface& mod = *ModInterface::i()->SimInterface();
    switch (chosen)
    {
    case 0:
        mod.SetPlayerDropBehavior(ModInterface::i()->ActiveMod()->defaultDropBehavior);
        break;
    case 2:
        mod.SetPlayerDropBehavior(int(DropBehavior::GiveToTeamMate));
        break;
    case 3:
        mod.SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
        break;
    default:
        mod.SetPlayerDropBehavior(int(DropBehavior::Kill));
        break;
    }
}

bool GameObjSteps::StartSimulation()
{
    ModInterface& mod = *ModInterface::i();
    const GEWorld& scene = *mGame->GetGameWorld();
    mod.SplineInterface()->SetSplines(scene.GetWallSplines());
    mod.WaypointInterface()->SetWaypoints(scene.GetWaypoints());
    mod.AtmosphereInterface()->SetAtmosphere(scene.GetAtmosphereInterface());
    auto* terrain = dynamic_cast<TerrainVis*>(scene.GetTerrain());
    mod.TerrainInterface()->SetOverlay(terrain ? terrain->GetTerrainOverlay() : nullptr);

    World& world = GetWorld();
    {
        const World::RandomScope random(world);
        world.SimulatePre();
    }
    world.SetDeveloperChecks(IsDeveloperMode());
    mGame->GetController()->SetNextFrame(world.GetCurrentFrame() + 1);
    SetDropBehavior();
    return true;
}

void GameObjSteps::StopSimulation()
{
    GetWorld().SimulatePost();
    ModInterface& mod = *ModInterface::i();
    mod.SplineInterface()->SetSplines(nullptr);
    mod.WaypointInterface()->SetWaypoints(nullptr);
    mod.AtmosphereInterface()->SetAtmosphere(nullptr);
    mod.TerrainInterface()->SetOverlay(nullptr);
}

// Interface -----------------------------------------------------------------------------------------------

bool GameObjSteps::StartInterface()
{
    mData->ui->Init();
    mGame->ShowErrors();
    DLLGuiInterface& hud = *ModInterface::i()->GuiInterface();
    if (mData->appData.interfaceState)
    {
        hud.RestoreState(*mData->appData.interfaceState);
        mData->appData.interfaceState.reset();
    }
    if (LuaConfig* console = GlobalLua::GetState())
    {
        if (IsDeveloperMode())
        {
            hud.RegisterLibraries(*console);
        }
        AddLibraries(*console, std::array{"luacameralib"});
    }
    hud.SetPlayerSwitchingInPlayback(mGame->IsPlayback() &&
                                     mData->info.scenario.canSwitchPlayersDuringPlayback);
    return true;
}

void GameObjSteps::StopInterface()
{
    if (LuaConfig* console = GlobalLua::GetState())
    {
        RemoveLibraries(*console, std::array{"luacameralib"});
        if (IsDeveloperMode())
        {
            ModInterface::i()->GuiInterface()->UnregisterLibraries(*console);
        }
    }
    mData->ui->Shutdown();
    if (GameVis* vis = mData->vis.get()) // else the match ends
    {
        vis->ReleaseCamera();
    }
}

// Scripts -------------------------------------------------------------------------------------------------

bool GameObjSteps::AddConsoleLibraries()
{
    LuaConfig* console = GlobalLua::GetState();
    if (!console)
    {
        return true;
    }
    AddLibraries(*console, ConsoleLibraries);
    if (IsDeveloperMode())
    {
        AddLibraries(*console, DeveloperLibraries);
        DLLSimInterface& mod = *ModInterface::i()->SimInterface();
        mod.RegisterLibraries(*console);
        ModInterface::i()->AIInterface()->RegisterLibraries(*console);
        mod.AttachScriptState(*console);
        mod.StartScriptState(*console);
    }
    return true;
}

void GameObjSteps::RemoveConsoleLibraries()
{
    LuaConfig* console = GlobalLua::GetState();
    if (!console)
    {
        return;
    }
    RemoveLibraries(*console, ConsoleLibraries);
    if (IsDeveloperMode())
    {
        RemoveLibraries(*console, DeveloperLibraries);
        DLLSimInterface& mod = *ModInterface::i()->SimInterface();
        mod.UnregisterLibraries(*console);
        ModInterface::i()->AIInterface()->UnregisterLibraries(*console);
        mod.DetachScriptState(*console);
    }
}

/// The files beside a scenario: its script, its events, and one that all scenarios with the same map share.
void GameObjSteps::LoadScriptsOf(const ScenarioDesc& scenario, const std::string& path)
{
    Vesk& vesk = *GetWorld().GetSimManager().GetVesk();
    fs::PathParts parts;
    fs::SplitPath(path, parts);
    const std::string folder = parts.drive + parts.directory;
    const std::string data = scenario.GetDataPath() + "_ID.";
    for (const std::string& file :
         {path + "." + Vesk::FILE_EXT, path + "." + Vesk::EVENTS_FILE_EXT, data + Vesk::FILE_EXT})
    {
        if (FilePath::GetFileType(file) == FilePlain)
        {
            vesk.SetScriptDirectory(folder.c_str(), file.c_str());
            vesk.LoadScript(true);
        }
    }
}

bool GameObjSteps::LoadMissionScripts()
{
    GameObj& match = *mGame;
    Vesk& vesk = *GetWorld().GetSimManager().GetVesk();
    vesk.SetOnFatal([&match](const char* text) { match.OnFatalVeskError(text); });
    vesk.SetOnWarning([&match](const char* text) { match.OnVeskWarning(text); });
    vesk.SetOnHalt([&match](const char* text) { match.OnScriptsHalted(text); });
    vesk.GetEventSystem()->SetWaitingAllowed(match.IsCampaign());
    ModInterface::i()->SimInterface()->AttachScriptState(*vesk.GetState());
    AddLibraries(*vesk.GetState(), SetupLibraries);

    const ScenarioDesc& scenario = match.GetInfo().scenario;
    std::string path = scenario.path;
    if (std::string chosen; Plat::Options::Get("vesk", chosen))
    {
        path = "DATA:Scenarios\\" + chosen;
    }
    LoadScriptsOf(scenario, path);
    vesk.EnableRuleLogging(Plat::Options::Exist("rulesdebug"));
    return !vesk.IsHalted();
}

bool GameObjSteps::AddMissionLibraries()
{
    LuaConfig& state = *GetWorld().GetSimManager().GetVesk()->GetState();
    ModInterface::i()->SimInterface()->StartScriptState(state);
    AddLibraries(state, MissionLibraries);
    return true;
}

void GameObjSteps::RemoveMissionLibraries()
{
    LuaConfig& state = *GetWorld().GetSimManager().GetVesk()->GetState();
    RemoveLibraries(state, MissionLibraries);
    RemoveLibraries(state, SetupLibraries);
    ModInterface::i()->SimInterface()->DetachScriptState(state);
}

bool GameObjSteps::StartMissionScript()
{
    Vesk& vesk = *GetWorld().GetSimManager().GetVesk();
    if (const std::unique_ptr<Chunky> saved = std::exchange(mGame->GetAppData().scriptState, nullptr))
    {
        vesk.Load(*saved);
        vesk.DoGameRestore();
    }
    vesk.StartScript();
    return !vesk.IsHalted();
}

// Start and end of the mission ----------------------------------------------------------------------------

bool GameObjSteps::LoadAmbientAudio()
{
    mData->ambientAudio.Load(mGame->GetInfo().scenario.path);
    return true;
}

void GameObjSteps::StopAmbientAudio()
{
    mData->ambientAudio.Clear();
}

void GameObjSteps::RunStartScripts()
{
    RunAutoScript("exec", "autoexec.lua", "GAME -- Failed to open auto-exec file '%s'");
    RunFile("localexec.lua");
    if (Plat::Options::Exist("perftest"))
    {
        GetWorld().GetSimManager().GetVesk()->GetState()->RunString("Screensaver(true,false)", false);
    }
}

void GameObjSteps::RunEndScripts()
{
    RunAutoScript("gameendexec", "autoexec_end.lua", "GAME -- Failed to open auto-exec-end file '%s'");
}

// Counterattack -------------------------------------------------------------------------------------------

bool GameObjSteps::ShowLoadScreen()
{
    mGame->GetUI()->ShowLoadScreen();
    return true;
}

bool GameObjSteps::PrepareCounterattack()
{
    if (mData->view.camera)
    {
        mData->view.camera->ClearPendingFocus();
    }
    GetWorld().PrepareCounterattack();
    CampaignServices::Get().SetGameOutcome(false, mData->end);
    mData->end.reason = MatchEnd::InProgress;
    mData->isMatchOver = false;
    mData->isLocalPlayerAlive = mGame->GetLocalPlayer() && !mGame->GetLocalPlayer()->IsPlayerDead();
    return true;
}

bool GameObjSteps::ResetInterface()
{
    StopInterface();
    StartInterface();
    return ShowLoadScreen();
}

bool GameObjSteps::PrepareCounterattackScript()
{
    const World::RandomScope random(GetWorld()); // the files run
    Vesk& vesk = *GetWorld().GetSimManager().GetVesk();
    vesk.ResetImports();
    constexpr const char* setup = "__SetupCounterattack";
    if (vesk.GetState()->GetType(setup) == LuaConfig::Function &&
        !vesk.GetState()->RunString(std::string(setup) + "()", false))
    {
        return false;
    }
    const ScenarioDesc scenario = WorldManager::Get()->FindScenarioDesc(-1, mData->counterattack);
    LoadScriptsOf(scenario, scenario.path);
    vesk.DoGameSetup("OnGameSetup");
    return StartMissionScript();
}

/// The saved game belongs to the coming mission, as does the match from now on. The mission is played even
/// when the disk has no room for it.
bool GameObjSteps::SaveCounterattack()
{
    constexpr int notSaved = 6091, tooMuch = 6120;
    World& world = GetWorld();
    world.GetEntityManager().FlushQueues();
    world.GetSquadManager().RestoreNewSquads(false);
    world.GetSquadManager().DeleteEmptySquads();

    const ScenarioDesc next = WorldManager::Get()->FindScenarioDesc(-1, mData->counterattack);
    if (next.IsNull())
    {
        return false;
    }
    mGame->GetInfo().scenario = next;
    const LocString title = Localizer::FormatText(1609, next.name.text, Localizer::GetString(1610).str());
    if (!CampaignServices::Get().SaveMatch(title.str(), ScenarioDesc::CounterattackSave))
    {
        dbTimeStampedTracefAux("GAME -- the counterattack '%s' isn't saved yet", next.baseName);
        if (world.GetSimManager().GetVesk()->IsTooMuchToSave()) // for a full disk the saved game waits
        {
            mGame->GetUI()->ShowMessageBox(Localizer::GetString(notSaved), Localizer::GetString(tooMuch),
                                           MatchUI::AcceptButton, {});
        }
    }
    return true;
}

void GameObjSteps::SaveFollowUp()
{
    mData->counterattack = CampaignServices::Get().GetScenarioName(mData->end.followUpMission);
    GetWorld().PrepareCounterattack();
    StopInterface();
    StartInterface(); // which counts losses and time from here
    if (!PrepareCounterattackScript() || !SaveCounterattack())
    {
        dbTimeStampedTracefAux("GAME -- the counterattack '%s' can't be saved, it will begin anew",
                               mData->counterattack);
    }
}
