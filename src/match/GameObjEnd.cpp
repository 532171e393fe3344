// How a match ends for the local player:
//
// what happens          | where               | MatchEnd::reason | others hear | the player
// ----------------------|---------------------|------------------|-------------|------------------------
// somebody wins         | GameOver            | GameOver         |             | is asked how to go on
// he surrenders         | LeaveGame, GameOver | GameOver         | Surrendered | quits, restarts or is asked
// he leaves otherwise   | LeaveGame           | Aborted          |             | gets what he left for
// a replay is over      | OnPlaybackOver      | GameOver         |             | reads so
// his world differs     | OnOutOfSync         | SyncError        | OutOfSync   | reads so, and may leave
// he is voted out       | OnKickedOut         | KickedOut        | Kicked      | reads so, and leaves
// his connection breaks | DropLocalPlayer     | ConnectionLost   |             | is asked how to go on
// he was away for long  | OnLeftBehind        | ConnectionLost   |             | reads so, and leaves
// the load fails        | LoadStep            | LoadingFailed    |             | is back in the menus
// scripts hold it up    | OnScriptsHalted     | Aborted          |             | is back in the menus
//
// A lost connection and a world that differs have reasons of their own while the match is loading. An error
// of a script ends nothing: the match stands still until the player resumes it. Where nobody is there to read
// or to resume, LeaveUnattended ends it.

#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObjData.h"
#include "match/MatchSound.h"
#include "match/campaign/CampaignServices.h"
#include "match/replay/GameRecorder.h"
#include "match/setup/AppServices.h"
#include "world/UnwrittenFiles.h"

// Leaving -------------------------------------------------------------------------------------------------

void GameObj::LeaveGame(LeaveKind kind)
{
    Data& match = *mData;
    AppServices& app = AppServices::Get();
    match.isQuitRequested = kind == QuitProgram;
    match.isRestartRequested = kind == RestartGame;

    World* world = GetWorld();
    const Player* local = GetLocalPlayer();
    const bool isUndecided = match.isRunning && !IsLoading() && world && !world->IsHalted() && local &&
                             match.isLocalPlayerAlive; // or has lost since the last frame
    const bool surrenders = !match.info.leaveWithoutSurrender && !IsCampaign() && !IsPlayback();
    if (surrenders && isUndecided)
    {
        if (!IsMultiplayer())
        {
            KillSimPlayer(Surrender, match.localPlayer);
            match.isSimulationEnabled = true; // a cinematic may have stopped it
        }
        else if (!local->IsPlayerDead())
        {
            HaltMatch();
            if (match.peers)
            {
                match.peers->SendDepartureNotice(DropReason::Surrendered);
            }
            match.end.reason = MatchEnd::Aborted;
            if (ModInterface::i()->SimInterface()->HasPlayerWon(match.localPlayer))
            {
                return GameOver(); // his last opponent has left before him
            }
            KillSimPlayer(Surrender, match.localPlayer);
            if (kind == StopGame)
            {
                DoGameOverPopup();
            }
        }
        if (!match.isMatchOver)
        {
            return; // the next frame sees that he has lost, and ends the match
        }
    }

    match.isMatchOver = match.isRunning;
    switch (kind)
    {
    case QuitProgram:
        app.Quit(0);
        break;
    case StopGame:
        match.end.reason = MatchEnd::Aborted;
        app.ReportStats();
        StopMatch();
        break;
    case RestartGame:
        RestartMatch();
        break;
    }
}

void GameObj::StopMatch()
{
    mData->isMatchOver = mData->isRunning;
    if (AppServices::Get().GetState() == AppServices::InMatch)
    {
        AppServices::Get().ShowRestartingForm();
    }
    AppServices::Get().RequestTransition(AppServices::StopGame);
}

void GameObj::RestartMatch()
{
    switch (AppServices::Get().GetState())
    {
    case AppServices::InFrontEnd:
        AppServices::Get().RequestTransition(AppServices::RestartFrontEnd);
        break;
    case AppServices::InMatch:
        AppServices::Get().RequestTransition(AppServices::RestartGame);
        break;
    case AppServices::InNeither:
        break;
    }
}

// A decision ----------------------------------------------------------------------------------------------

namespace
{
void LogResults(const GameInfo& info)
{
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (slot.IsPlayer())
        {
            const int result = ModInterface::i()->ScoreGet()->GetResult(slot.simPlayerId);
            dbTimeStampedTracefAux("GAME -- '%s' has %s", slot.name,
                                   result == int(PlayerResult::Won) ? "won" : "not won");
        }
    }
}
}

/// Once his last opponent has left, the local player has won, whatever he makes of the match with a computer.
void GameObj::ReportEarlyVictory()
{
    if (IsMultiplayer() && !mData->isMatchOver &&
        ModInterface::i()->SimInterface()->HasPlayerWon(mData->localPlayer))
    {
        AppServices::Get().ReportStats();
    }
}

void GameObj::GameOver()
{
    Data& match = *mData;
    const bool hasLeft = match.end.reason == MatchEnd::Aborted;
    MatchSound::OnGameOver();
    match.end.reason = MatchEnd::GameOver;
    const bool hasWon = ModInterface::i()->SimInterface()->HasPlayerWon(match.localPlayer);
    match.ui->BlockInput(false);
    CampaignServices::Get().SetGameOutcome(hasWon, match.end);
    match.isMatchOver = true;
    if (match.peers && !GetWorld()->IsHalted())
    {
        match.controller->Stop(); // the others play on, and would wait for this machine's orders
    }
    if (match.recorder && match.recorder->IsRecording())
    {
        match.recorder->WriteRecordingFile();
    }
    LogResults(match.info);
    AppServices::Get().ReportStats();

    const int result = ModInterface::i()->ScoreGet()->GetResult(match.localPlayer);
    if (match.peers && (hasLeft || result == int(PlayerResult::Aborted)))
    {
        match.peers->Disconnect();
    }
    if (IsPlayback())
    {
        OnPlaybackOver();
    }
    else
    {
        GoOnAfterEnd();
    }
}

/// Does what the local player had in mind when he left; else he is asked.
void GameObj::GoOnAfterEnd()
{
    if (mData->isRestartRequested)
    {
        RestartMatch();
    }
    else if (mData->isQuitRequested)
    {
        AppServices::Get().Quit(0);
    }
    else if (AppServices::Get().IsPerformanceTest())
    {
        StopMatch(); // the menus show the result
    }
    else if (!mData->isLeftBehind || !TellOfAbsence())
    {
        DoGameOverPopup();
    }
}

void GameObj::DoGameOverPopup()
{
    dbTimeStampedTracefAux("GameObj::DoGameOverPopup");
    ModInterface::i()->GuiInterface()->ShowGameOverPopup();
}

void GameObj::OnPlaybackOver()
{
    Data& match = *mData;
    match.isMatchOver = true;
    match.end.reason = MatchEnd::GameOver;
    if (match.ui)
    {
        constexpr int over = 1753, overByDamage = 6160;
        const bool isDamaged = match.recorder && match.recorder->IsPlaybackDamaged();
        const LocString text = Localizer::GetString(isDamaged ? overByDamage : over);
        match.ui->ShowMessageText(text.c_str());
        match.ui->ShowHudMessage(text.c_str()); // as long as the last frame stands
    }
    if (Plat::Options::Exist("perftest"))
    {
        AppServices::Get().SetStatGraphFileOutput(false);
        match.performance.EndRecording();
        LogFile report;
        report.Create("perfreport", ".txt");
        report.Write("average fps = %f", match.performance.GetAverageFps());
        report.Write("minimum fps = %f", match.performance.GetMinFps());
        report.Write("maximum fps = %f", match.performance.GetMaxFps());
    }
    if (World* world = GetWorld())
    {
        world->GetSimManager().GetVesk()->DoPlayBackOver();
    }
}

// Ends without a winner -----------------------------------------------------------------------------------

void GameObj::EndForLocalPlayer(DropReason reason, uint32_t endReason)
{
    Data& match = *mData;
    match.isMatchOver = true;
    if (const GameInfo::PlayerSlot* slot = match.info.FindLocalHuman())
    {
        KillSimPlayer(int(reason), slot->simPlayerId);
    }
    match.end.reason = endReason;
    AppServices::Get().ReportStats();
}

void GameObj::LeaveSession(DropReason reason)
{
    if (mData->peers)
    {
        mData->peers->SendDepartureNotice(reason);
        mData->peers->Disconnect();
    }
}

/// In a networked match only the station that is out of sync leaves; the others go on without it.
void GameObj::OnSyncError(uint32_t frame, StationId station)
{
    if (IsMultiplayer() && station != mData->info.localStationId)
    {
        const int slot = mData->info.FindPlayerById(station);
        dbTimeStampedTracefAux("GAME -- the world of station [%I64x], player \"%S\", differs since frame %d; "
                               "it must leave",
                               uint64_t(station), slot < 0 ? u"" : mData->info.GetPlayer(uint32_t(slot)).name,
                               frame);
        RecordAnnouncedReason(station, int(DropReason::OutOfSync));
        return;
    }
    OnOutOfSync(frame, station, mData->isSyncErrorInitial);
}

void GameObj::OnOutOfSync(uint32_t frame, StationId station, bool isInitialState)
{
    Data& match = *mData;
    dbTimeStampedTracefAux("GAME -- simulation is out of sync, reporting station id = [%I64u],frame number= "
                           "[%d], local frame number =[%d]",
                           uint64_t(station), frame, GetCurrentFrame());
    match.isSyncErrorFound = true;
    match.isSyncErrorInitial = isInitialState;
    if (match.ui)
    {
        constexpr int recordedByOtherVersion = 6161;
        const bool isOtherVersion = match.recorder && match.recorder->IsPlaybackOfOtherVersion();
        const int notice = isInitialState ? InitialSyncErrorNotice : SyncErrorNotice;
        match.ui->ShowHudMessage(
            Localizer::GetString(isOtherVersion ? recordedByOtherVersion : notice).c_str());
    }
    if (IsMultiplayer())
    {
        EndForLocalPlayer(DropReason::OutOfSync,
                          IsLoading() ? MatchEnd::SyncErrorWhileLoading : MatchEnd::SyncError);
        LeaveSession(DropReason::OutOfSync);
    }
    else if (IsPlayback() && Plat::Options::Exist("replayvalidation"))
    {
        const int slot = match.info.FindPlayerById(station);
        if (slot >= 0)
        {
            KillSimPlayer(OutOfSync, match.info.GetPlayer(uint32_t(slot)).simPlayerId);
        }
    }
}

// Errors of scripts ---------------------------------------------------------------------------------------

/// Pauses the match so that the player notices, and lets him continue or leave. Other players in the match
/// are not kept waiting.
void GameObj::PauseAfterError(bool& isErrorShown)
{
    RequestPause(true, true);
    isErrorShown = true;
    ShowErrors();
    if (IsPlayback() && Plat::Options::Exist("replayvalidation"))
    {
        OnPlaybackOver();
    }
}

void GameObj::ShowErrors()
{
    Data& match = *mData;
    if (!match.ui || !match.ui->IsReady())
    {
        return;
    }
    if (match.isScriptErrorShown)
    {
        match.ui->ShowHudMessage(Localizer::GetString(ScriptErrorNotice).c_str());
    }
    if (match.isAIErrorShown)
    {
        match.ui->ShowHudMessage(Localizer::GetString(AIErrorNotice).c_str());
    }
    if (const std::string warnings = std::exchange(match.earlyScriptWarnings, {}); !warnings.empty())
    {
        OnVeskWarning(warnings.c_str());
    }
}

void GameObj::OnFatalVeskError(const char* text)
{
    dbTimeStampedTracefAux("GameObj::OnFatalVeskError: %s", text);
    const std::string warning = Fault::Format("\n*FATAL VESK ERROR: %s\n", text);
    dbWarningfAux(dbChannel("VESK"), "%s", warning);
    OnVeskWarning(warning.c_str());
    PauseAfterError(mData->isScriptErrorShown);
}

void GameObj::OnVeskWarning(const char* text)
{
    if (!Plat::Options::Exist("veskWarnings") || !mData->ui)
    {
        return;
    }
    if (!mData->ui->IsReady())
    {
        mData->earlyScriptWarnings += text;
    }
    else
    {
        mData->ui->ShowMessageBox(u"Vesk Warning", Fault::ToWide(text), MatchUI::YesButton, {});
    }
}

/// Another machine may have been quick enough, and its world goes on otherwise.
void GameObj::OnScriptsHalted(const char* text)
{
    constexpr int message = 1759;
    Data& match = *mData;
    dbTimeStampedTracefAux("GAME -- The script of the map '%s' takes too much time: %s",
                           match.info.scenario.baseName, text);
    match.end.message =
        Localizer::FormatText(message, match.info.scenario.name.text, Fault::ToWide(text)).str();
    if (!IsLoading()) // else the load fails
    {
        match.end.reason = MatchEnd::Aborted;
        AppServices::Get().ReportStats();
        StopMatch();
    }
}

void GameObj::OnFatalAIError()
{
    PauseAfterError(mData->isAIErrorShown);
}

// Nobody there --------------------------------------------------------------------------------------------

/// The text that tells the player why the match stands still; 0: it goes on.
int GameObj::FindErrorNotice() const
{
    constexpr int notSaved = 6092;
    const Data& match = *mData;
    if (IsMultiplayer() && match.isSyncErrorFound)
    {
        return match.isSyncErrorInitial ? InitialSyncErrorNotice : SyncErrorNotice;
    }
    if (match.isLeftBehind)
    {
        return LeftBehindNotice;
    }
    if (!UnwrittenFiles::Get().IsEmpty() && (IsPaused() || match.isMatchOver))
    {
        return notSaved; // he is asked whether to try again
    }
    return !IsPaused()                ? 0
           : match.isScriptErrorShown ? ScriptErrorNotice
           : match.isAIErrorShown     ? AIErrorNotice
                                      : 0;
}

void GameObj::LeaveUnattended()
{
    Data& match = *mData;
    const int notice = FindErrorNotice();
    const bool isReplayOver = IsPlayback() && match.isMatchOver;
    if (!notice && !isReplayOver)
    {
        match.stillSince.reset();
        return;
    }
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    match.stillSince = match.stillSince.value_or(now);
    if (!AppServices::Get().IsUnattended(float(now - *match.stillSince) / 1000))
    {
        return;
    }
    if (notice)
    {
        match.end.reason = match.end.reason == MatchEnd::InProgress ? MatchEnd::Aborted : match.end.reason;
        match.end.message = Localizer::GetString(notice).str();
    }
    StopMatch();
}
