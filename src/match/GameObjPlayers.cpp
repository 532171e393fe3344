// Who plays: the local player, computer players, and players whose station is gone.

#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObjData.h"
#include "match/GameObjSteps.h"
#include "match/lockstep/PeerLink.h"
#include "match/replay/GameRecorder.h"
#include "match/replay/RecordedCommands.h"

namespace
{
constexpr std::uint32_t AIList = dbChannel("GAIL"), AIEntry = dbChannel("GOAI");
constexpr std::uint32_t AIOrdinal = dbChannel("GAII"), AIState = dbChannel("GAIF");
constexpr std::uint32_t AIVersion = 2;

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
        dbTimeStampedTracefAux("Unable to find player with net ID [%d] in Game Info", std::uint32_t(station));
    }
    return computer;
}

const std::unique_ptr<GameAI>* FindComputer(const std::vector<std::unique_ptr<GameAI>>& computers,
                                            std::uint32_t simPlayerId)
{
    const auto found = std::find_if(computers.begin(), computers.end(), [&](const auto& computer) {
        return computer->GetPlayerId() == simPlayerId;
    });
    return found == computers.end() ? nullptr : &*found;
}
}

// Players -------------------------------------------------------------------------------------------------

Player* GameObj::GetSimPlayer(std::uint32_t slot) const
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

std::uint32_t GameObj::GetLocalPlayerId() const
{
    return mData->localPlayer;
}

void GameObj::SetPendingLocalPlayer(std::uint32_t simPlayerId)
{
    mData->pendingLocalPlayer = simPlayerId;
}

void GameObj::KillSimPlayer(int reason, std::uint32_t simPlayerId)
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

std::unique_ptr<GameAI> GameObj::CreateComputer()
{
    std::unique_ptr<GameAI> computer(ModInterface::i()->AIInterface()->CreateAI(mData->controller.get()));
    if (!computer)
    {
        dbFatalfAux("GAME -- Failed to create AI player");
    }
    computer->SetFatalErrorHandler([this] { OnFatalAIError(); });
    return computer;
}

bool GameObj::SwitchLocalPlayerToAI()
{
    Data& match = *mData;
    if (!GetLocalPlayer() || FindComputer(match.computers, match.localPlayer))
    {
        return false;
    }
    match.computers.push_back(CreateComputer());
    match.computers.back()->Start(match.controller.get(), match.localPlayer, GameAI::LocalPlayerAI,
                                  DefaultAIParameter);
    return true;
}

bool GameObj::SwitchLocalPlayer(std::uint32_t simPlayerId)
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
    const std::unique_ptr<GameAI>* computer = FindComputer(match.computers, simPlayerId);
    if (oldSlot < 0 || newSlot < 0 || !computer ||
        match.info.GetPlayer(std::uint32_t(newSlot)).type != GameInfo::LocalComputer)
    {
        return false;
    }

    GameObjSteps(*this).StopInterface();
    const std::uint32_t oldPlayer = match.localPlayer;
    std::erase_if(match.computers, [&](const auto& one) {
        return one->GetPlayerId() == simPlayerId || one->GetPlayerId() == oldPlayer;
    });
    match.info.GetPlayer(std::uint32_t(oldSlot)).type = GameInfo::LocalComputer;
    match.info.GetPlayer(std::uint32_t(newSlot)).type = GameInfo::LocalHuman;
    match.localPlayer = simPlayerId;
    match.isLocalPlayerAlive = true;
    GameObjSteps(*this).StartInterface();
    ModInterface::i()->GuiInterface()->StartHUD();

    match.computers.push_back(CreateComputer());
    match.computers.back()->Start(match.controller.get(), oldPlayer, GameAI::SetupAI, DefaultAIParameter);
    if (GetLocalPlayer()->IsPlayerDead())
    {
        OnLocalPlayerDefeated();
    }
    return true;
}

void GameObj::MigrateAIPlayer(std::uint32_t slotIndex, StationId target, bool wasHuman)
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
        const std::unique_ptr<GameAI>* earlier = FindComputer(match.computers, slot.simPlayerId);
        const std::uint8_t parameter = earlier ? (*earlier)->GetStartParameter() : DefaultAIParameter;
        match.computers.push_back(CreateComputer());
        match.computers.back()->SetFatalErrorHandler({}); // an AI error must not end the match for all
        match.computers.back()->Start(match.controller.get(), slot.simPlayerId,
                                      wasHuman ? GameAI::TakenOverHuman : GameAI::TakenOverAI, parameter);
    }
    player->OnControlMigrated();
    dbTimeStampedTracefAux("GameObj - AI Simulation for player [%d] migrated to %s station [%I64x].",
                           slotIndex, isHere ? "local" : "remote", std::uint64_t(target));
}

void GameObj::WriteAIChunks(Chunky& out) const
{
    out.WriteFolderChunk(AIList, AIVersion);
    std::uint32_t ordinal = 0;
    for (const GameInfo::PlayerSlot& slot : mData->info.players)
    {
        const std::unique_ptr<GameAI>* computer =
            slot.type == GameInfo::LocalComputer ? FindComputer(mData->computers, slot.simPlayerId) : nullptr;
        if (!computer)
        {
            continue;
        }
        out.WriteFolderChunk(AIEntry, AIVersion);
        out.WriteDataChunk(AIOrdinal, AIVersion);
        out.WriteU32(ordinal++);
        out.PopChunk();
        out.WriteFolderChunk(AIState, AIVersion);
        (*computer)->Save(out);
        out.PopChunk();
        out.PopChunk();
    }
    out.PopChunk();
}

void GameObj::ReadAIChunks(Chunky& in)
{
    in.ReadFolderChunk(AIList, AIVersion);
    while (in.ScanNextChunk(Chunky::FolderChunk, AIEntry))
    {
        in.ReadFolderChunk(AIEntry, AIVersion);
        in.ReadDataChunk(AIOrdinal, AIVersion);
        const std::uint32_t ordinal = in.ReadU32();
        in.PopChunk();
        if (ordinal < mData->computers.size())
        {
            in.ReadFolderChunk(AIState, AIVersion);
            mData->computers[ordinal]->Load(in);
            in.PopChunk();
        }
        in.PopChunk();
    }
    in.PopChunk();
}

// Stations that are gone ----------------------------------------------------------------------------------

void GameObj::OnRemoteStationDisconnected(StationId station, std::uint64_t userId, int cause)
{
    Data& match = *mData;
    dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] was "
                           "disconnected reason %d",
                           std::uint64_t(station), cause);
    if (match.droppedStations.count(station))
    {
        dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected already in droppedPeers, returning.");
        return;
    }
    if (match.handledStations.count(station))
    {
        dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected already handled by "
                               "GameObj::SchedulePeerForDestruction, returning.");
        return;
    }
    const auto announced = match.announcedReasons.find(station);
    const DropReason reason = announced == match.announcedReasons.end()
                                  ? PeerLink::GetReason(PeerLink::Cause(cause))
                                  : announced->second;
    if (reason == DropReason::ConnectionLost && userId != 0 && match.peers)
    {
        match.peers->PingTeamMate(userId);
    }
    match.droppedStations[station] = reason;
    dbTimeStampedTracefAux(match.status == Playing
                               ? "GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] is "
                                 "disconnected"
                               : "GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] is "
                                 "disconnected while loading, ",
                           std::uint64_t(station));
    if (match.status == Playing)
    {
        AnnounceDroppedStation(station, reason);
    }
    else
    {
        WaitForPeers(); // tells of all dropped stations when the mission begins
    }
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
        match.chat->AddSystemLine(
            Localizer::FormatText(1760, match.info.GetPlayer(std::uint32_t(human)).name));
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

void GameObj::RecordAnnouncedReason(StationId station, int reason)
{
    mData->announcedReasons[station] = DropReason(reason);
}

void GameObj::SchedulePeerForDestruction(StationId station, std::uint32_t frame)
{
    Data& match = *mData;
    const std::uint32_t now = GetCurrentFrame();
    dbTimeStampedTracefAux("GameObj::SchedulePeerForDestruction - info, frame [%d], peer for station [%I64x] "
                           "scheduled for destruction on frame %d.",
                           now, std::uint64_t(station), frame);
    DropReason reason = DropReason::ConnectionLost;
    if (const auto dropped = match.droppedStations.find(station); dropped != match.droppedStations.end())
    {
        reason = dropped->second;
        match.droppedStations.erase(dropped);
    }
    else
    {
        dbTimeStampedTracefAux("GameObj::SchedulePeerForDestruction - did not find peer.");
        const auto announced = match.announcedReasons.find(station);
        if (announced != match.announcedReasons.end())
        {
            reason = announced->second;
        }

        dbTimeStampedTracefAux(
            "GameObj::SchedulePeerForDestruction - handling UI call to inform user of drop.");
        match.handledStations[station] = reason;
        AnnounceDroppedStation(station, reason);
    }
    for (const GameInfo::PlayerSlot& slot : match.info.players)
    {
        if (slot.stationId == station && slot.IsPlayer())
        {
            match.destructions.push_back({slot.simPlayerId, reason, frame});
            dbTimeStampedTracefAux(
                "GAME -- Frame %d - SchedulePeerForDestruction - peer %d scheduledfor destruction", now,
                slot.simPlayerId);
        }
    }
}

/// Every station does the same on the same frame.
void GameObj::KillAllDropped()
{
    Data& match = *mData;
    if (match.destructions.empty())
    {
        return;
    }
    const GameInfo::PlayerSlot* local = match.info.FindLocalHuman();
    StationId target = local ? local->stationId : StationId::None;
    for (const StationId station : match.controller->GetSynchronization().GetPeers())
    {
        target = std::min(target, station);
    }
    const std::uint32_t now = GetCurrentFrame();
    std::vector<Data::Destruction> waiting;
    for (const Data::Destruction& entry : std::exchange(match.destructions, {}))
    {
        dbTimeStampedTracefAux("GameObj::KillAllDropped - info, processing disconnected player [%d], set to "
                               " migrate to station [%I64x], local station [%I64x].",
                               entry.simPlayerId, std::uint64_t(target),
                               std::uint64_t(match.info.localStationId));
        if (now < entry.frame && match.controller->GetSynchronization().GetPeerCount() > 0)
        {
            dbTimeStampedTracefAux("GameObj::KillAllDropped - info, not time yet, waiting [%d] ticks.",
                                   entry.frame - now);
            waiting.push_back(entry);
        }
        else
        {
            RemoveDropped(entry.simPlayerId, entry.reason, target);
        }
    }
    match.destructions.insert(match.destructions.begin(), waiting.begin(), waiting.end());
}

void GameObj::RemoveDropped(std::uint32_t simPlayerId, DropReason reason, StationId target)
{
    Data& match = *mData;
    const int index = match.info.FindPlayerByKey(simPlayerId);
    if (index < 0)
    {
        return;
    }
    const GameInfo::PlayerSlot& slot = match.info.GetPlayer(std::uint32_t(index));
    switch (slot.type)
    {
    case GameInfo::RemoteComputer:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Remote AI");
        MigrateAIPlayer(std::uint32_t(index), target, false);
        break;
    case GameInfo::RemoteHuman:
    case GameInfo::LocalHuman:
        if (slot.type == GameInfo::RemoteHuman)
        {
            RecordCommand(RecordedCommands::WritePlayerKill({simPlayerId, std::uint32_t(reason)}));
        }
        RemoveHuman(std::uint32_t(index), reason, target);
        break;
    case GameInfo::LocalComputer:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Local AI");
        break;
    default:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Trying to drop unknown player type, network ID "
                               "[%I64x], sim ID [%d], gameinfo info index [%d], player type [%d]",
                               std::uint64_t(slot.stationId), simPlayerId, index, slot.type);
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Unknown");
        break;
    }
}

/// Applies the match's drop rule: a computer player takes over, or the player is removed.
void GameObj::RemoveHuman(std::uint32_t slot, DropReason reason, StationId target)
{
    if (ModInterface::i()->SimInterface()->GetPlayerDropBehavior() == int(DropBehavior::ComputerTakesOver))
    {
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Remote Human - doing station takeover");
        MigrateAIPlayer(slot, target, true);
    }
    else
    {
        KillSimPlayer(int(reason), mData->info.GetPlayer(slot).simPlayerId);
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
    std::uint32_t end = mData->end.reason;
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
                           std::uint32_t(station));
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

bool GameObj::IsPeerWaiting(StationId station) const
{
    return mData->controller && mData->controller->GetSynchronization().IsPeerWaiting(station);
}

std::optional<float> GameObj::GetPeerLoadProgress(std::uint64_t userId) const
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
            RemoveHuman(std::uint32_t(slot), DropReason(kill->reason), match.info.localStationId);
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
