// How the application moves between menus and matches.

#include "app/AppNetwork.h"
#include "app/GameApp.h"
#include "app/StatsReports.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "match/MatchPeers.h"
#include "match/PerformanceRecorder.h"
#include "match/campaign/CampaignState.h"
#include "match/lockstep/EchoSynchronization.h"
#include "match/replay/PlaybackSynchronization.h"
#include "world/WorldManager.h"

namespace
{
/// The mission that answers the current one in the same world, or null.
const CampaignDesc::Mission* FindCounterattack(const CampaignState& state)
{
    const CampaignDesc* campaign = state.GetCurrentCampaign();
    const CampaignDesc::Mission* current = state.GetCurrentMission();
    if (!current || Plat::Options::Exist("nocounterattack"))
    {
        return nullptr;
    }
    const CampaignDesc::Successor next = campaign->GetNextMission(current->mission);
    return next.kind == MatchEnd::NextMission ? campaign->GetMission(next.mission) : nullptr;
}
}

void GameApp::ProcessTransition()
{
    struct Step
    {
        int transition;
        const char* trace;
        void (GameApp::*run)();
        bool isReported;
    };
    static constexpr Step steps[] = {
        {StartGame, "APP -- Game Start", &GameApp::StartGameByType, true},
        {StartCampaignMission, "APP -- Game Start Campaign Mission", &GameApp::GoOnWithCampaign, true},
        {StopGame, "APP -- Game Stop", &GameApp::TransitionGameStop, false},
        {LoadGame, "APP -- Game Load", &GameApp::TransitionGameLoad, true},
        {RestartGame, "APP -- Game Restart", &GameApp::TransitionRestart, true},
        {RestartFrontEnd, "APP -- Game Restart FE", &GameApp::TransitionRestartFE, true},
        {StartPlaybackGame, "APP -- Game Playback", &GameApp::StartGameByType, false},
        {StartNetworkPlayback, "APP -- Game NetPlayback", &GameApp::StartGameByType, false},
        {QuitNetwork, "APP - Network quit", &GameApp::TransitionNetworkQuit, false},
    };
    const int transition = std::exchange(mData->pendingTransition, NoTransition);
    const auto step = std::find_if(std::begin(steps), std::end(steps),
                                   [&](const Step& candidate) { return candidate.transition == transition; });
    if (step == std::end(steps))
    {
        return;
    }
    mData->currentTransition = transition;
    dbTimeStampedTracefAux(step->trace);
    (this->*step->run)();
    if (step->isReported)
    {
        StatsReports::ReportGameStart(*mData);
    }
    mData->currentTransition = NoTransition;
}

// Into a match --------------------------------------------------------------------------------------------

void GameApp::StartGameByType()
{
    if (int32_t reason = 0; !mData->gameInfo.Validate(true, reason, false))
    {
        FailStart(reason);
        return;
    }
    if (mData->state == GameAppData::InFrontEnd)
    {
        mData->frontEnd->End(true);
    }
    mData->state = GameAppData::InNeither;
    const bool isOtherMatchRunning = mData->gameObj->IsRunning();
    mData->gameObj->ShutdownGameObj(false);
    const bool isReplayClosed = isOtherMatchRunning && mData->gameInfo.gameType == GameInfo::Playback;
    if ((isReplayClosed && !StartPlayback(std::u16string(mData->gameInfo.gameRecordName), false)) ||
        !StartGameObj())
    {
        FailStart(GameInfo::Other);
        return;
    }
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SendEvent(sp::MatchStarts);
    }
    ApplyPendingDeviceReset();
    mData->state = GameAppData::InMatch;
}

/// False when there is nothing to start.
bool GameApp::StartGameObj()
{
    GameObj& match = *mData->gameObj;
    switch (mData->gameInfo.gameType)
    {
    case GameInfo::Campaign:
    case GameInfo::Skirmish:
        match.StartGameObj(std::make_unique<EchoSynchronization>());
        return true;
    case GameInfo::Playback:
        match.StartGameObj(std::make_unique<PlaybackSynchronization>(*mData->recorder));
        return true;
    case GameInfo::Multiplayer:
    {
        AppNetwork::Match network = AppNetwork::Get().JoinMatch(match);
        if (!network.synchronization)
        {
            dbTimeStampedTracefAux("APP -- there is no network match to start");
            return false;
        }
        match.StartGameObj(std::move(network.synchronization), std::move(network.peers));
        return true;
    }
    default:
        dbTimeStampedTracefAux("APP - Unknown game type!");
        return false;
    }
}

/// From the menus: their mission, behind its film. After a won mission: its counterattack in the same world,
/// or the next mission, or the end of the campaign.
void GameApp::GoOnWithCampaign()
{
    CampaignState* state = CampaignState::Get();
    const CampaignDesc* campaign = state ? state->GetCurrentCampaign() : nullptr;
    if (!campaign)
    {
        dbTimeStampedTracefAux("APP -- no campaign is open");
        LeaveForMenus(FrontEnd::BackFromMatch);
        return;
    }
    if (mData->state == GameAppData::InMatch)
    {
        const bool isWon = mData->gameEnd.won;
        if (const CampaignDesc::Mission* counterattack = FindCounterattack(*state); counterattack && isWon)
        {
            mData->gameObj->StartCounterattack(counterattack->mission);
            return;
        }
        if (isWon && state->GetScenarioIndex() + 1 >= campaign->GetMissionCount())
        {
            EndCampaign();
            return;
        }
        LeaveMatch(false);
    }
    ScenarioDesc scenario;
    if (!state->GetCurrentScenarioDesc(scenario))
    {
        dbTimeStampedTracefAux("APP -- the scenario of mission %d is missing", state->GetScenarioIndex() + 1);
        FailStart(GameInfo::InvalidScenario);
        return;
    }
    const int32_t difficulty = mData->gameInfo.campaignDifficulty;
    mData->gameInfo.SetupFromScenario(scenario);
    mData->gameInfo.campaignDifficulty = difficulty;
    mData->state = GameAppData::InFrontEnd;
    mData->frontEnd->Begin(FrontEnd::NextMission, {.mission = state->GetCurrentMission()});
}

void GameApp::EndCampaign()
{
    if (mData->frontEnd->ShowCampaignEnd())
    {
        RequestTransition(RestartFrontEnd);
    }
    else
    {
        Quit(0);
    }
}

void GameApp::TransitionRestart()
{
    dbTimeStampedTracefAux("GameApp::TransitionRestart");
    GameInfo& info = mData->gameInfo;
    mData->gameObj->ShutdownGameObj(true);
    const std::unique_ptr<ScenarioDesc> chosen = std::move(mData->pendingScenario);
    if (!ModInterface::i()->SetupBegin(true))
    {
        dbTimeStampedTracefAux("GameApp -- failed SetupCreate");
        Quit(ModSetupFailed);
        return;
    }
    if (info.gameType == GameInfo::NoGame)
    {
        dbTimeStampedTracefAux("GameApp -- game info has not been setup yet");
        if (mData->state == GameAppData::InMatch)
        {
            ShowRestartingForm();
        }
        RequestTransition(StopGame);
        return;
    }
    const ScenarioDesc scenario = chosen ? *chosen : FindRestartScenario();
    if (!scenario.IsNull())
    {
        if (info.GetPlayerCount() > std::max(scenario.maxPlayers, scenario.GetPlayableSlotCount()))
        {
            dbTimeStampedTracefAux(
                "APP - Restarting to a scenario that has a different number of players than "
                "the current game or savegame");
            FailStart(GameInfo::InvalidScenario);
            return;
        }
        info.SetScenario(scenario);
    }
    if (info.gameType != GameInfo::Playback)
    {
        info.ApplyToModSetup();
    }
    else if (!StartPlayback(std::u16string(info.gameRecordName), false))
    {
        FailStart(GameInfo::Other);
        return;
    }
    ModInterface::i()->SetupEnd();
    StartGameByType();
}

/// The scenario to restart; the null description stands for the one just played.
ScenarioDesc GameApp::FindRestartScenario() const
{
    const GameInfo& info = mData->gameInfo;
    ScenarioDesc scenario;
    const CampaignState* state = CampaignState::Get();
    if (info.gameType == GameInfo::Campaign && state && state->GetCurrentScenarioDesc(scenario))
    {
        return scenario;
    }
    if (info.scenario.kind == ScenarioDesc::ScenarioFile)
    {
        return ScenarioDesc::Null();
    }
    return WorldManager::Get()->GetScenarioDesc(info.scenario.baseName,
                                                info.scenario.scenarioType == ScenarioDesc::Multiplayer,
                                                info.scenario.packIndex);
}

// Back to the menus ---------------------------------------------------------------------------------------

void GameApp::TransitionGameStop()
{
    dbTimeStampedTracefAux("GameApp::TransitionGameStop");
    if (mData->state == GameAppData::InMatch)
    {
        EndRecordings();
        LeaveForMenus(FrontEnd::AfterMatch);
        if (!mData->gameEnd.message.empty())
        {
            mData->frontEnd->ShowMatchFailure(mData->gameEnd.message);
        }
        else if (mData->gameEnd.reason == MatchEnd::LoadingFailed)
        {
            mData->frontEnd->ShowStartFailure(GameInfo::LoadFailed);
        }
    }
}

/// The menus load the saved game.
void GameApp::TransitionGameLoad()
{
    dbTimeStampedTracefAux("GameApp::TransitionGameLoad");
    const std::unique_ptr<ScenarioDesc> chosen = std::move(mData->pendingScenario);
    LeaveForMenus(chosen ? FrontEnd::LoadSavedGame : FrontEnd::BackFromMatch, chosen.get());
}

void GameApp::TransitionRestartFE()
{
    dbTimeStampedTracefAux("GameApp::TransitionRestartFE");
    LeaveForMenus(FrontEnd::BackFromMatch);
}

void GameApp::TransitionNetworkQuit()
{
    dbTimeStampedTracefAux("GameApp::TransitionNetworkQuit");
    if (mData->state != GameAppData::InMatch)
    {
        return;
    }
    MatchPeers* peers = mData->gameObj->GetPeers();
    if (peers && peers->IsConnected())
    {
        dbTimeStampedTracefAux("Calling disconnect...");
        peers->SendDepartureNotice(DropReason::Surrendered);
        peers->Disconnect();
    }
    EndRecordings();
    LeaveMatch(false);
    Quit(0);
}

void GameApp::EndRecordings()
{
    dbTimeStampedTracefAux("GameApp::TransitionQuitCommon");
    mData->gameObj->GetPerformanceRecorder().EndRecording();
}

/// Leaves the application between match and menus.
void GameApp::LeaveMatch(bool keepCampaign)
{
    mData->gameObj->ShutdownGameObj(keepCampaign);
    AppNetwork::Get().LeaveMatch();
    ApplyPendingDeviceReset();
    mData->state = GameAppData::InNeither;
}

/// Goes to the menus from any state of the application.
void GameApp::LeaveForMenus(int startType, const ScenarioDesc* savedGame)
{
    if (mData->state == GameAppData::InFrontEnd)
    {
        mData->frontEnd->End(true);
    }
    else if (mData->state == GameAppData::InMatch)
    {
        LeaveMatch(false);
    }
    mData->state = GameAppData::InFrontEnd;
    mData->frontEnd->Begin(startType, {.savedGame = savedGame});
}

void GameApp::FailStart(int32_t reason)
{
    LeaveForMenus(FrontEnd::BackFromMatch);
    AppNetwork::Get().LeaveMatch(); // the other players would wait for this machine
    mData->frontEnd->ShowStartFailure(reason);
}

// Requests ------------------------------------------------------------------------------------------------

void GameApp::Quit(int exitCode)
{
    dbTimeStampedTracefAux("GameApp::Quit( exitValue = %d )", exitCode);
    if (mData->state == GameAppData::InMatch)
    {
        if (mData->gameInfo.gameType == GameInfo::Multiplayer)
        {
            RequestTransition(QuitNetwork);
        }
        ShowRestartingForm();
    }
    mData->keepRunning = false;
    mData->restartRequested = false;
    mData->restartMode = AsAtStart;
    mData->exitCode = exitCode;
}

void GameApp::RequestFrontEndRestart()
{
    if (mData->state != GameAppData::InNeither)
    {
        RequestTransition(mData->state == GameAppData::InMatch ? RestartGame : RestartFrontEnd);
    }
}

void GameApp::CheckCounterAttack()
{
    const CampaignState* state = CampaignState::Get();
    if (mData->state == GameAppData::InMatch && !(state && FindCounterattack(*state)))
    {
        BlankScreen();
    }
    RequestTransition(StartCampaignMission);
}

void GameApp::ShowRestartingForm()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateAllScreens();
    screens.LoadScreen("AppRestartingForm");
    screens.Flush();
    mData->frontEnd->ShowRestartingForm();
}

void GameApp::BlankScreen()
{
    constexpr MathPrim::PackedColour black = 0xFF000000;
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.SetClearColour(black);
    screens.DeactivateAllScreens();
    screens.Flush();
}
