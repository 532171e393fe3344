// Who plays: the local player, computer players, and players whose station is gone.

#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObjData.h"
#include "match/GameObjSteps.h"
#include "match/lockstep/PeerLink.h"
#include "match/replay/GameRecorder.h"
#include "match/replay/RecordedCommands.h"

namespace
{
/// The slot of a human of the station; without one the last slot of its computers. Null when there is
/// neither.
const GameInfo::PlayerSlot* FindStation(const GameInfo& info, StationId station, bool withLocal)
{
    const GameInfo::PlayerSlot* computer = nullptr;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (slot.stationId != station)
        {
            continue;
        }
        if (slot.type == GameInfo::RemoteHuman || (withLocal && slot.type == GameInfo::LocalHuman))
        {
            return &slot;
        }
        if (slot.type == GameInfo::RemoteComputer || (withLocal && slot.type == GameInfo::LocalComputer))
        {
            computer = &slot;
        }
    }
    if (!computer)
    {
        dbTimeStampedTracefAux("Unable to find player with net ID [%d] in Game Info", uint32_t(station));
    }
    return computer;
}
}

// Players -------------------------------------------------------------------------------------------------

Player* GameObj::GetSimPlayer(uint32_t slot) const
{
    const GameInfo::PlayerSlot& player = mData->info.GetPlayer(slot);
    if (player.type == GameInfo::Open)
    {
        dbTimeStampedTracefAux("GameObj::GetSimPlayer - player with index %d is missing.", slot);
        return nullptr;
    }
    if (player.type == GameInfo::Closed)
    {
        dbTimeStampedTracefAux("GameObj::GetSimPlayer - player with index %d is closed.", slot);
        return nullptr;
    }
    World* world = GetWorld();
    return world ? world->GetPlayerManager().GetPlayerFromID(player.simPlayerId) : nullptr;
}

Player* GameObj::GetLocalPlayer() const
{
    World* world = GetWorld();
    return world && mData->localPlayer ? world->GetPlayerManager().GetPlayerFromID(mData->localPlayer)
                                       : nullptr;
}

uint32_t GameObj::GetLocalPlayerId() const
{
    return mData->localPlayer;
}

void GameObj::SetPendingLocalPlayer(uint32_t simPlayerId)
{
    mData->pendingLocalPlayer = simPlayerId;
}

void GameObj::KillSimPlayer(int reason, uint32_t simPlayerId)
{
    dbTimeStampedTracefAux("GAME -- Frame %d - SimKillPlayer - Destroying SimPlayer %d, reason %d",
                           GetCurrentFrame(), simPlayerId, reason);
    if (World* world = GetWorld())
    {
        const World::RandomScope random(*world);
        ModInterface::i()->SimInterface()->KillPlayer(simPlayerId, reason);
    }
}

void GameObj::OnLocalPlayerDefeated()
{
    if (!IsPlayback())
    {
        mData->ui->ShowHudMessage(Localizer::GetString(1751).c_str());
    }
    mData->isLocalPlayerAlive = false;
}

// Computer players ----------------------------------------------------------------------------------------

bool GameObj::SwitchLocalPlayerToAI()
{
    Data& match = *mData;
    if (!GetLocalPlayer() || match.computers.Contains(match.localPlayer))
    {
        return false;
    }
    match.computers.Add(match.localPlayer, GameAI::LocalPlayerAI);
    return true;
}

bool GameObj::SwitchLocalPlayer(uint32_t simPlayerId)
{
    Data& match = *mData;
    if (!GetLocalPlayer())
    {
        return false;
    }
    if (simPlayerId == match.localPlayer)
    {
        return true;
    }
    if (GetWorld()->GetSimManager().GetVesk()->GetEventSystem()->IsStarted())
    {
        dbTimeStampedTracefAux("GAME -- Cannot switch local player while vesk events are running."
                               "Skip all NISlets and try again.");
        return false;
    }
    const int oldSlot = match.info.FindPlayerByKey(match.localPlayer);
    const int newSlot = match.info.FindPlayerByKey(simPlayerId);
    if (oldSlot < 0 || newSlot < 0 || !match.computers.Contains(simPlayerId) ||
        match.info.GetPlayer(uint32_t(newSlot)).type != GameInfo::LocalComputer)
    {
        return false;
    }

    GameObjSteps(*this, *mData).StopInterface();
    const uint32_t oldPlayer = match.localPlayer;
    match.computers.Remove(simPlayerId);
    match.computers.Remove(oldPlayer); // if one has played for him
    match.info.GetPlayer(uint32_t(oldSlot)).type = GameInfo::LocalComputer;
    match.info.GetPlayer(uint32_t(newSlot)).type = GameInfo::LocalHuman;
    match.localPlayer = simPlayerId;
    match.isLocalPlayerAlive = true;
    GameObjSteps(*this, *mData).StartInterface();
    ModInterface::i()->GuiInterface()->StartHUD();

    match.computers.Add(oldPlayer, GameAI::SetupAI);
    if (GetLocalPlayer()->IsPlayerDead())
    {
        OnLocalPlayerDefeated();
    }
    return true;
}

void GameObj::MigrateAIPlayer(uint32_t slotIndex, StationId target, bool wasHuman)
{
    Data& match = *mData;
    Player* player = GetSimPlayer(slotIndex);
    GameInfo::PlayerSlot& slot = match.info.GetPlayer(slotIndex);
    const bool isRemote = slot.type == GameInfo::RemoteHuman || slot.type == GameInfo::RemoteComputer;
    if (!player || !isRemote || player->IsPlayerDead())
    {
        return;
    }
    slot.stationId = target;
    slot.hasMigrated = true;
    const bool isHere = target == match.info.localStationId;
    slot.type = isHere ? GameInfo::LocalComputer : GameInfo::RemoteComputer;
    if (isHere)
    {
        match.computers.TakeOver(slot.simPlayerId, wasHuman ? GameAI::TakenOverHuman : GameAI::TakenOverAI);
    }
    player->OnControlMigrated();
    dbTimeStampedTracefAux("GameObj - AI Simulation for player [%d] migrated to %s station [%I64x].",
                           slotIndex, isHere ? "local" : "remote", uint64_t(target));
    if (wasHuman)
    {
        ReportEarlyVictory();
    }
}

void GameObj::WriteAIChunks(Chunky& out) const
{
    mData->computers.Save(out);
}

void GameObj::ReadAIChunks(Chunky& in)
{
    mData->computers.Load(in);
}

// Stations that are gone ----------------------------------------------------------------------------------

void GameObj::OnRemoteStationDisconnected(StationId station, uint64_t userId, int cause)
{
    if (mData->departed.OnRemoteStationDisconnected(station, userId, cause) && IsLoading())
    {
        WaitForPeers(); // it may be the last one that was waited for
    }
}

void GameObj::SchedulePeerForDestruction(StationId station, uint32_t frame)
{
    mData->departed.SchedulePeerForDestruction(station, frame);
}

void GameObj::RecordAnnouncedReason(StationId station, int reason)
{
    mData->departed.RecordAnnouncedReason(station, DropReason(reason));
}

void GameObj::AnnounceDroppedStation(StationId station, DropReason reason)
{
    Data& match = *mData;
    const GameInfo::PlayerSlot* slot = FindStation(match.info, station, false);
    if (slot)
    {
        ModInterface::i()->GuiInterface()->SetPlayerDropped(slot->simPlayerId, int(reason));
    }
    const int human = match.info.FindPlayerById(station);
    if (reason == DropReason::Kicked && human >= 0 && match.chat)
    {
        match.chat->AddSystemLine(Localizer::FormatText(1760, match.info.GetPlayer(uint32_t(human)).name));
    }
}

void GameObj::ShowSlowMachineNotice(StationId station)
{
    if (const GameInfo::PlayerSlot* slot = FindStation(mData->info, station, true))
    {
        const bool isLocal = slot->type == GameInfo::LocalHuman || slot->type == GameInfo::LocalComputer;
        ModInterface::i()->GuiInterface()->ShowSlowMachineNotice(slot->simPlayerId, isLocal);
    }
}

// The local station ---------------------------------------------------------------------------------------

/// False without a box that could tell it.
bool GameObj::TellOfKick()
{
    return mData->ui && mData->ui->ShowMessageBox(Localizer::GetString(559082), Localizer::GetString(559083),
                                                  MatchUI::AcceptButton, [this] { LeaveGame(StopGame); });
}

void GameObj::OnKickedOut(bool withMessage)
{
    Data& match = *mData;
    if (!match.ui)
    {
        return;
    }
    if (withMessage)
    {
        TellOfKick();
    }
    EndForLocalPlayer(DropReason::Kicked, MatchEnd::KickedOut);
    LeaveSession(DropReason::Kicked);
}

bool GameObj::TellOfAbsence()
{
    return mData->ui &&
           mData->ui->ShowMessageBox(Localizer::GetString(559142), Localizer::GetString(LeftBehindNotice),
                                     MatchUI::AcceptButton, [this] { LeaveGame(StopGame); });
}

/// They have finished the match without him, so he has lost, however alone he is now.
void GameObj::OnLeftBehind()
{
    if (!mData->isMatchOver)
    {
        mData->isLeftBehind = true;
        DropLocalPlayer(ConnectionLost);
        mData->peers->Disconnect();
    }
}

/// The stations talk to each other directly, so the match goes on without the online service.
void GameObj::OnLocalStationDisconnected()
{
    if (mData->ui && !mData->ui->ShowMessageBox(Localizer::GetString(559142), Localizer::GetString(559143),
                                                MatchUI::AcceptButton, nullptr))
    {
        dbTimeStampedTracefAux("GameObj::OnLocalStationDisconnected : The pBasicMessageBox was NULL, so no "
                               "error was displayed.");
    }
}

void GameObj::DropLocalPlayer(int reason)
{
    uint32_t end = mData->end.reason;
    if (reason == ConnectionLost)
    {
        end = IsLoading() ? MatchEnd::ConnectionLostWhileLoading : MatchEnd::ConnectionLost;
    }
    else if (reason == KickedOut)
    {
        end = MatchEnd::KickedOut;
    }
    EndForLocalPlayer(DropReason(reason), end);
    if (!IsLoading() && !(reason == KickedOut && TellOfKick()))
    {
        GoOnAfterEnd();
    }
}

void GameObj::RequestKickOut()
{
    mData->isKickOutPending = mData->isRunning;
}

// Lag -----------------------------------------------------------------------------------------------------

void GameObj::OnPlayerLagging(StationId station)
{
    dbTimeStampedTracefAux("GameObj::OnPlayerLagging - player %d exceeded lag grace period",
                           uint32_t(station));
    const Player* local = GetLocalPlayer();
    const GameInfo::PlayerSlot* slot = mData->info.FindLocalHuman();
    if (IsMultiplayer() && !IsLoading() && mData->ui && local && !local->IsPlayerDead() && slot)
    {
        mData->ui->AddPlayerToVoteOn(slot->stationId, station);
    }
}

int GameObj::GetLagVoteState(StationId station) const
{
    return mData->peers ? mData->peers->GetLagVoteState(station) : 0;
}

int GameObj::CountKickVotes(StationId station) const
{
    return mData->peers ? mData->peers->CountKickVotes(station) : 0;
}

void GameObj::VoteToKick(StationId station, bool kick)
{
    if (mData->peers)
    {
        mData->peers->VoteToKick(station, kick);
    }
}

bool GameObj::IsPeerThere(StationId station) const
{
    const PeerLink* link = mData->peers ? mData->peers->GetLink() : nullptr;
    return link && link->HasStation(link->GetLocalStation()) && link->HasStation(station);
}

bool GameObj::IsPeerWaiting(StationId station) const
{
    return mData->controller && mData->controller->GetSynchronization().IsPeerWaiting(station);
}

std::optional<float> GameObj::GetPeerLoadProgress(uint64_t userId) const
{
    return mData->peers ? mData->peers->GetPeerProgress(userId) : std::nullopt;
}

// Replays -------------------------------------------------------------------------------------------------

void GameObj::RecordCommand(const RecordedGameObjCommand& command)
{
    if (mData->recorder && mData->recorder->IsRecording())
    {
        mData->recorder->RecordGameObjCommand(command.type, command.data);
    }
}

void GameObj::RecordChatLine(const ChatLine& line)
{
    RecordCommand(RecordedCommands::WriteChatLine(line));
}

void GameObj::ReplayRecordedCommand(const RecordedGameObjCommand& command)
{
    Data& match = *mData;
    if (command.type == RecordedGameObjCommand::PlayerKill)
    {
        const std::optional<RecordedCommands::PlayerKill> kill = RecordedCommands::ReadPlayerKill(command);
        const int slot = kill ? match.info.FindPlayerByKey(kill->simPlayerId) : -1;
        if (slot >= 0)
        {
            match.departed.RemoveHuman(uint32_t(slot), DropReason(kill->reason), match.info.localStationId);
        }
    }
    else if (command.type == RecordedGameObjCommand::ChatLine)
    {
        const std::optional<ChatLine> line = RecordedCommands::ReadChatLine(command);
        if (line && match.chat)
        {
            match.chat->Publish(*line);
        }
    }
}
