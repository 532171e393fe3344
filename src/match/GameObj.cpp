#include "match/GameObj.h"

#include "kits/calc/FloatState.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObjData.h"
#include "match/GameObjLoader.h"
#include "match/GameObjSteps.h"
#include "match/MatchSound.h"
#include "match/campaign/CampaignServices.h"
#include "match/replay/GameRecorder.h"
#include "match/setup/AppServices.h"
#include "net/core/NetworkManager.h"
#include "world/WorldManager.h"

namespace
{
GameObj* current = nullptr;

void LogStart(const GameInfo& info)
{
    if (info.IsPlayback())
    {
        dbTimeStampedTracefAux("GAME -- Beginning playback %s", info.gameRecordName);
    }
    else if (info.gameType == GameInfo::SavedGame)
    {
        dbTimeStampedTracefAux("GAME -- Restarting savegame %s", info.scenario.baseName);
    }
    else
    {
        const auto humans = std::count_if(info.players.begin(), info.players.end(),
                                          [](const GameInfo::PlayerSlot& slot) { return slot.IsHuman(); });
        dbTracef("");
        dbTimeStampedTracefAux("GAME -- *** Beginning mission %s (%d Humans, %d Computers) ***",
                               info.scenario.baseName, int(humans), int(info.CountPlayers()) - int(humans));
        dbTracef("");
    }
}

void AddLogComment(const char* format, const GameInfo& info)
{
    AppServices::Get().AddLogComment(Fault::Format(format, info.scenario.baseName).c_str());
}
}

GameObj::GameObj(GameInfo& info, MatchEnd& end, GameRecorder* recorder)
    : mData(std::make_unique<Data>(*this, info, end, recorder))
{
    GameObjLoader::RegisterSteps(GameObjSteps(*this, *mData), mData->loadList, mData->counterattackList);
    current = this;
}

GameObj::~GameObj()
{
    ShutdownGameObj(true);
    if (current == this)
    {
        current = nullptr;
    }
}

GameObj* GameObj::Get()
{
    return current;
}

// Start ---------------------------------------------------------------------------------------------------

void GameObj::StartGameObj(std::unique_ptr<SynchronizationInterface> synchronization,
                           std::unique_ptr<MatchPeers> peers)
{
    AssertMainThread();
    ShutdownGameObj(true);
    Data& match = *mData;
    LogStart(match.info);
    match.isRunning = true;
    match.peers = std::move(peers);
    if (IsMultiplayer())
    {
        dbTimeStampedTracefAux("GameObj::StartGameObj - info, network session GUID set to [%s].",
                               match.info.sessionGuid);
    }
    match.end.reason = MatchEnd::InProgress;
    match.end.message.clear();
    CampaignServices::Get().SetGameOutcome(false, match.end);
    match.end.showNextSandmap = true;

    GameRecorder* recorder = match.info.IsRecording() ? match.recorder : nullptr;
    match.controller =
        std::make_unique<SimulationController>(std::move(synchronization), recorder, match.info, *this);
    if (recorder && !IsPlayback() && recorder->StartRecording(match.info))
    {
        dbTimeStampedTracefAux("GAME -- Recording game");
    }
    match.campaign = IsCampaign() ? CampaignServices::Get().GetCurrentIndex() : -1;
    if (match.campaign >= 0)
    {
        CampaignServices::Get().MoveToScenario(match.info.scenario);
    }

    match.ui = MatchUI::Create(*this);
    BeginLoadScreen();
    match.vis = GameVis::Create(*this);
    match.isLoadStepDue = true;
    match.status = Loading;
    match.loadStart = Plat::Time::GetTimeMilliseconds();
    AddLogComment("[MISSION_LOAD] '%s'", match.info);
}

void GameObj::BeginLoadScreen()
{
    WorldManager::Get()->ShutdownScenarioPack();
    WorldManager::Get()->InitScenarioPack(mData->info.scenario);
    mData->ui->ShowLoadScreen();
    Plat::Input::HideCursor();
}

void GameObj::StartCounterattack(const std::string& scenarioName)
{
    Data& match = *mData;
    if (!match.world)
    {
        return;
    }
    MatchSound::OnCounterattackBegins();
    match.counterattackList.Unload();
    match.isLoadStepDue = true;
    match.status = LoadingCounterattack;
    match.counterattack = scenarioName;
    CampaignServices::Get().CompleteMission(match.end);
    match.ui->ShowLoadScreen();
    Plat::Input::HideCursor();
    match.loadStart = Plat::Time::GetTimeMilliseconds();
}

// Load ----------------------------------------------------------------------------------------------------

void GameObj::LoadStep()
{
    Data& match = *mData;
    InitList::Manager& list = match.status == Loading ? match.loadList : match.counterattackList;
    const InitList::LoadResult result = list.Load();
    match.ui->SetLoadProgress(list.LoadProgress());
    if (match.peers)
    {
        match.peers->ReportLocalProgress(list.LoadProgress());
    }
    switch (result)
    {
    case InitList::NotFinished:
        match.isLoadStepDue = true;
        break;
    case InitList::Done:
        FinishLoad();
        break;
    case InitList::Failed:
        dbTimeStampedTracefAux("GAME -- Load failed... (%s)", list.GetCurrentName());
        match.end.reason = MatchEnd::LoadingFailed;
        StopMatch();
        break;
    }
}

void GameObj::FinishLoad()
{
    Data& match = *mData;
    AddLogComment("[MISSION_START] '%s'", match.info);
    dbTimeStampedTracefAux("GAME -- Loading completed (%.0f seconds)",
                           double(Plat::Time::GetTimeMilliseconds() - match.loadStart) / 1000);
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SendEvent(sp::LoadingDone);
    }
    AppServices::Get().OnMatchLoaded();

    SimManager& simulation = GetWorld()->GetSimManager();
    simulation.SetSyncCheckingLevel(match.info.SyncLevel);
    CRCBlock data;
    ModInterface::i()->SimInterface()->ComputeDataCRC(data);
    data.Print("DataCRC");

    if (IsMultiplayer())
    {
        if (!match.peers)
        {
            dbFatalfAux("APP - GameObj requires load arbitrator to load multi-player game!");
        }
        match.ui->ShowWaitingForPeers();
        match.peers->SetLocalLoadingDone(data.GetCRC());
        WaitForPeers();
        return;
    }
    match.ui->SetLoaded();
    if (!IsPlayback())
    {
        TryBeginMission();
    }
}

void GameObj::TryBeginMission()
{
    if (mData->loadList.GetState() != InitList::Manager::Loaded)
    {
        return;
    }
    if (mData->ui->IsWaitingForPlayer() && !Plat::Options::Exist("pressanykey"))
    {
        return;
    }
    if (Plat::Options::Exist("startpaused"))
    {
        SetPaused(true, false);
    }
    BeginMission();
}

void GameObj::WaitForPeers()
{
    if (mData->loadList.GetState() != InitList::Manager::Loaded || !mData->peers)
    {
        return;
    }
    if (mData->peers->IsAnyPeerLoading())
    {
        mData->peers->ResendLoadingDone();
        return;
    }
    BeginMission();
}

void GameObj::BeginMission()
{
    Data& match = *mData;
    match.isSyncErrorFound = false;
    match.status = Playing;
    match.counterattack.clear();
    DLLGuiInterface* hud = ModInterface::i()->GuiInterface();
    hud->StartHUD();
    match.ui->DismissLoadScreen();
    Plat::Input::ShowCursor();
    if (IsPlayback())
    {
        match.ui->ShowMessageText(Localizer::GetString(1752).c_str());
    }
    match.vis->Setup(*match.world);
    MatchSound::OnMissionBegins();
    GameObjSteps(*this, *mData).RunStartScripts();
    MatchSound::PlayMusic(match.info.scenario);
    match.ambientAudio.Start();
    match.performance.StartRecording(int(match.info.CountPlayers()));
    match.performance.SetPerformanceTest(Plat::Options::Exist("perftest"));
    match.departed.AnnounceAll();
    dbTimeStampedTracefAux("GAME -- Starting mission...");
    if (match.isMatchOver) // the connection was lost during the load
    {
        GoOnAfterEnd();
    }
}

// Frames --------------------------------------------------------------------------------------------------

int GameObj::Update(bool isWindowActive, float seconds)
{
    AssertMainThread();
    Data& match = *mData;
    if (!match.isRunning)
    {
        return 0;
    }
    if (match.status != Playing)
    {
        if (std::exchange(match.isLoadStepDue, false))
        {
            LoadStep();
        }
        else if (IsMultiplayer())
        {
            WaitForPeers();
        }
        else
        {
            TryBeginMission();
        }
        return 0;
    }

    if (std::exchange(match.isKickOutPending, false))
    {
        if (match.peers)
        {
            match.peers->SendDepartureNotice(DropReason::Surrendered);
            match.peers->Disconnect();
        }
        LeaveGame(StopGame);
    }
    UpdateSoundAndPause(isWindowActive);

    int frames = 0;
    if (!match.isMatchOver && match.isSimulationEnabled && (isWindowActive || IsMultiplayer()))
    {
        frames = Simulate(seconds);
    }
    if (const uint32_t pending = std::exchange(match.pendingLocalPlayer, 0))
    {
        match.localPlayer = pending;
        match.ui->OnLocalPlayerChanged(pending);
    }
    if (AppServices::Get().IsUiShown())
    {
        match.ui->Update(seconds);
    }
    if (match.peers)
    {
        match.peers->Update(seconds);
    }
    LeaveUnattended();
    return frames;
}

/// A local match pauses while the window has no focus; a networked one can't.
void GameObj::UpdateSoundAndPause(bool isWindowActive)
{
    Data& match = *mData;
    MatchSound::SetFocus(isWindowActive, match.isMatchOver);
    if (match.isMatchOver)
    {
        return;
    }
    if (isWindowActive || IsMultiplayer())
    {
        if (std::exchange(match.isAutoPaused, false))
        {
            SetPaused(false, true);
        }
        return;
    }
    if (IsPaused())
    {
        return;
    }
    const sp::Device* device = sp::Device::Instance();
    if (device && device->IsLost())
    {
        SetPaused(true, true);
        match.isAutoPaused = true;
    }
    else if (!GetWorld()->IsHalted())
    {
        if (match.vis->IsCinematicPlaying())
        {
            SetPaused(true, true);
        }
        else
        {
            match.ui->ShowPauseMenu();
        }
    }
}

int GameObj::Simulate(float seconds)
{
    Data& match = *mData;
    if (!Crt::RestoreFloatState()) // the menus, scripts and drivers of this frame have run before
    {
        dbTimeStampedTracefAux("GAME -- Resetting fp control word.");
    }
    if (IsMultiplayer() && match.peers && !match.peers->IsConnected())
    {
        dbTimeStampedTracefAux("Network is disconnected, turf the local player to force cleanup");
        DropLocalPlayer(ConnectionLost);
    }

    World& world = *GetWorld();
    const uint32_t before = world.GetCurrentFrame();
    match.controller->Update(seconds);
    const int frames = int(world.GetCurrentFrame() - before);
    if (frames > 0 && !IsPlayback())
    {
        match.computers.Update(float(world.GetCurrentFrame()) * (1 / world.GetSimRate()));
    }
    if (frames > 0)
    {
        match.vis->UpdateAnimators(float(frames) * World::FrameSeconds);
    }
    if (IsMultiplayer() || match.info.gameType == GameInfo::NetworkPlayback)
    {
        match.departed.KillAllDropped();
    }

    // A mission may still show how it ends. It is won from the moment in which its script says so.
    if (IsCampaign() && !match.end.won && ModInterface::i()->SimInterface()->HasPlayerWon(match.localPlayer))
    {
        CampaignServices::Get().SetGameOutcome(true, match.end);
    }

    // The end of a replay and a lost connection are already handled.
    if (!match.isMatchOver)
    {
        const Player* local = GetLocalPlayer();
        if (world.IsHalted())
        {
            GameOver();
        }
        else if (!IsPlayback() && local && local->IsPlayerDead() && match.isLocalPlayerAlive)
        {
            OnLocalPlayerDefeated();
            GameOver();
        }
    }
    match.vis->OnSimulated();
    return frames;
}

// End -----------------------------------------------------------------------------------------------------

/// The open campaign may be another one by now: that of the saved game that is loaded next.
void GameObj::EndCampaignMission(bool keepCampaign)
{
    const Data& match = *mData;
    if (match.campaign < 0)
    {
        return;
    }
    CampaignServices& campaigns = CampaignServices::Get();
    const int next = campaigns.GetCurrentIndex();
    campaigns.OpenState(match.campaign);
    const bool isLoaded = match.loadList.GetState() == InitList::Manager::Loaded;
    if (isLoaded && match.end.won && match.end.followUp != MatchEnd::NoFollowUp)
    {
        GameObjSteps(*this, *mData).SaveFollowUp();
    }
    if (!keepCampaign)
    {
        campaigns.CompleteMission(match.end);
    }
    campaigns.OpenState(next);
}

void GameObj::ShutdownGameObj(bool keepCampaign)
{
    AssertMainThread();
    Data& match = *mData;
    if (!match.isRunning)
    {
        return;
    }
    dbTimeStampedTracefAux("GameObj::ShutdownGameObj");
    if (match.status == LoadingCounterattack)
    {
        match.counterattackList.LoadAll(); // its last step saves what was won for it
    }
    match.performance.EndRecording();
    GameObjSteps::RunEndScripts();
    const bool isConnected = match.peers && match.peers->IsConnected();
    if (isConnected)
    {
        dbTimeStampedTracefAux("Calling disconnect...");
        match.peers->SendDepartureNotice(DropReason::Surrendered);
        match.peers->Disconnect();
    }
    match.peers.reset();
    if (Net::NetworkManager* network = Net::NetworkManager::Get(); network && isConnected)
    {
        network->Update(); // else the others would wait until the world is unloaded
    }
    StopMusic();

    const bool isLoaded = match.loadList.GetState() == InitList::Manager::Loaded;
    const uint32_t reason = match.end.reason;
    const bool isDecided = reason == MatchEnd::GameOver || reason == MatchEnd::ConnectionLostWhileLoading ||
                           reason == MatchEnd::LobbyConnectionLostWhileLoading ||
                           reason == MatchEnd::SyncErrorWhileLoading;
    if (isLoaded && !isDecided)
    {
        ModInterface::i()->SimInterface()->OnMatchAbandoned();
    }
    LogMissionEnd();
    EndCampaignMission(keepCampaign);

    if (IsLoading())
    {
        match.ui->DismissLoadScreen();
        Plat::Input::ShowCursor(); // normally done when the mission begins
    }
    match.isLoadStepDue = false;
    match.vis.reset();
    match.counterattackList.Unload();
    match.loadList.Unload();
    match.ui.reset();
    match.chat.reset();
    if (match.recorder)
    {
        match.recorder->ResetPlayback();
        if (match.recorder->IsRecording())
        {
            match.recorder->WriteRecordingFile();
        }
    }
    match.controller.reset();

    static_cast<Course&>(match) = Course(*this);
}

void GameObj::LogMissionEnd()
{
    static constexpr const char* Reasons[] = {"?",
                                              "Game In Progress",
                                              "Game over",
                                              "Abort",
                                              "Connection Lost",
                                              "Lobby Connection Lost",
                                              "Connection Lost - Kicked Out",
                                              "Sync error",
                                              "Connection Lost While Loading",
                                              "Lobby Connection Lost While Loading",
                                              "Sync error While Loading",
                                              "Game Error Loading"};
    AddLogComment("[MISSION_END] '%s'", mData->info);
    const uint32_t reason = mData->end.reason;
    dbTimeStampedTracefAux("GAME -- Ending mission (%s)",
                           reason < std::size(Reasons) ? Reasons[reason] : Reasons[0]);
}

// Time ----------------------------------------------------------------------------------------------------

void GameObj::SetPaused(bool isPaused, bool withMusic)
{
    Data& match = *mData;
    if (!match.controller)
    {
        return;
    }
    match.controller->Pause(isPaused);
    if (!match.isMatchOver)
    {
        MatchSound::SetPaused(isPaused, withMusic);
    }
    if (isPaused)
    {
        return;
    }
    if (std::exchange(match.isScriptErrorShown, false))
    {
        match.ui->HideHudMessage(Localizer::GetString(ScriptErrorNotice).c_str());
    }
    if (std::exchange(match.isAIErrorShown, false))
    {
        match.ui->HideHudMessage(Localizer::GetString(AIErrorNotice).c_str());
    }
}

void GameObj::RequestPause(bool isPaused, bool withMusic)
{
    if (!IsMultiplayer() || mData->info.CountPlayersOfType(GameInfo::RemoteHuman) == 0)
    {
        SetPaused(isPaused, withMusic);
    }
}

void GameObj::HaltMatch()
{
    if (!mData->controller)
    {
        return;
    }
    if (!mData->isMatchOver)
    {
        MatchSound::SetPaused(true, false);
    }
    mData->controller->Stop();
}

bool GameObj::IsPaused() const
{
    return mData->controller && mData->controller->IsPaused();
}

void GameObj::SetSimRate(float framesPerSecond)
{
    if (mData->controller)
    {
        mData->controller->SetSimRate(framesPerSecond);
    }
}

float GameObj::GetSimRate() const
{
    return mData->controller ? mData->controller->GetSimRate() : float(World::FramesPerSecond);
}

void GameObj::SetSimFrameCap(int frames)
{
    if (mData->controller)
    {
        mData->controller->SetFrameCap(std::max(frames, 1));
    }
}

void GameObj::SetSimulationEnabled(bool isEnabled)
{
    mData->isSimulationEnabled = isEnabled;
}

bool GameObj::IsSimulationEnabled() const
{
    return mData->isSimulationEnabled;
}

uint32_t GameObj::GetCurrentFrame() const
{
    const World* world = GetWorld();
    return world ? world->GetCurrentFrame() : 0;
}

void GameObj::StopMusic()
{
    MatchSound::StopMusic();
}

// What belongs to the match -------------------------------------------------------------------------------

GameObj::Status GameObj::GetStatus() const
{
    return mData->status;
}

bool GameObj::IsRunning() const
{
    return mData->isRunning;
}

bool GameObj::IsMatchOver() const
{
    return mData->isMatchOver;
}

bool GameObj::CanSave() const
{
    World* world = GetWorld();
    if (!(IsCampaign() || IsSkirmish()) || !world || mData->status != Playing || mData->isMatchOver)
    {
        return false;
    }
    if (IsCampaign() && !CampaignServices::Get().HasCampaign()) // the tutorial
    {
        return false;
    }
    const bool isEventRunning =
        IsCampaign() && world->GetSimManager().GetVesk()->GetEventSystem()->IsStarted();
    return !isEventRunning && !mData->vis->IsCinematicPlaying() && !mData->ui->IsInputDisabled() &&
           mData->info.scenario.operationMapType == 0;
}

bool GameObj::IsErrorShown() const
{
    return mData->isScriptErrorShown || mData->isAIErrorShown;
}

bool GameObj::IsCampaign() const
{
    return mData->info.gameType == GameInfo::Campaign;
}

bool GameObj::IsSkirmish() const
{
    return mData->info.gameType == GameInfo::Skirmish;
}

bool GameObj::IsMultiplayer() const
{
    return mData->info.gameType == GameInfo::Multiplayer;
}

bool GameObj::IsPlayback() const
{
    return mData->info.IsPlayback();
}

GameInfo& GameObj::GetInfo() const
{
    return mData->info;
}

MatchEnd& GameObj::GetEnd() const
{
    return mData->end;
}

GEWorld* GameObj::GetGameWorld() const
{
    return mData->world.get();
}

World* GameObj::GetWorld() const
{
    return mData->world ? mData->world->GetWorld() : nullptr;
}

SimulationController* GameObj::GetController() const
{
    return mData->controller.get();
}

MatchUI* GameObj::GetUI() const
{
    return mData->ui.get();
}

GameVis* GameObj::GetVis() const
{
    return mData->vis.get();
}

MatchChat* GameObj::GetChat() const
{
    return mData->chat.get();
}

MatchPeers* GameObj::GetPeers() const
{
    return mData->peers.get();
}

void GameObj::SetView(const MatchView& view)
{
    mData->view = view;
}

const MatchView& GameObj::GetView() const
{
    return mData->view;
}

AppData& GameObj::GetAppData() const
{
    return mData->appData;
}

PerformanceRecorder& GameObj::GetPerformanceRecorder() const
{
    return mData->performance;
}
