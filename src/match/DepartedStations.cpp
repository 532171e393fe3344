#include "match/DepartedStations.h"

#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "match/GameObj.h"
#include "match/lockstep/PeerLink.h"
#include "match/replay/RecordedCommands.h"
#include "match/setup/GameInfo.h"

bool DepartedStations::OnRemoteStationDisconnected(StationId station, uint64_t userId, int cause)
{
    dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] was "
                           "disconnected reason %d",
                           uint64_t(station), cause);
    if (mDropped.count(station))
    {
        dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected already in droppedPeers, returning.");
        return false;
    }
    if (mHandled.count(station))
    {
        dbTimeStampedTracefAux("GameObj::OnRemoteStationDisconnected already handled by "
                               "GameObj::SchedulePeerForDestruction, returning.");
        return false;
    }
    const auto announced = mAnnounced.find(station);
    const DropReason reason =
        announced == mAnnounced.end() ? PeerLink::GetReason(PeerLink::Cause(cause)) : announced->second;
    const PeerLink* link = mMatch->GetPeers() ? mMatch->GetPeers()->GetLink() : nullptr;
    if (reason == DropReason::ConnectionLost && link && link->WasLeftBehind())
    {
        mMatch->OnLeftBehind();
        return false;
    }
    if (reason == DropReason::ConnectionLost && userId != 0 && mMatch->GetPeers())
    {
        mMatch->GetPeers()->PingTeamMate(userId);
    }
    mDropped[station] = reason;
    dbTimeStampedTracefAux(mMatch->IsLoading()
                               ? "GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] is "
                                 "disconnected while loading, "
                               : "GameObj::OnRemoteStationDisconnected - info, remote station [%I64x] is "
                                 "disconnected",
                           uint64_t(station));
    if (!mMatch->IsLoading()) // else AnnounceAll follows
    {
        mMatch->AnnounceDroppedStation(station, reason);
    }
    return true;
}

void DepartedStations::AnnounceAll() const
{
    for (const auto& [station, reason] : mDropped)
    {
        mMatch->AnnounceDroppedStation(station, reason);
    }
}

void DepartedStations::SchedulePeerForDestruction(StationId station, uint32_t frame)
{
    const uint32_t now = mMatch->GetCurrentFrame();
    dbTimeStampedTracefAux("GameObj::SchedulePeerForDestruction - info, frame [%d], peer for station [%I64x] "
                           "scheduled for destruction on frame %d.",
                           now, uint64_t(station), frame);
    DropReason reason = DropReason::ConnectionLost;
    if (const auto dropped = mDropped.find(station); dropped != mDropped.end())
    {
        reason = dropped->second;
        mDropped.erase(dropped);
    }
    else
    {
        dbTimeStampedTracefAux("GameObj::SchedulePeerForDestruction - did not find peer.");
        const auto announced = mAnnounced.find(station);
        if (announced != mAnnounced.end())
        {
            reason = announced->second;
        }

        dbTimeStampedTracefAux(
            "GameObj::SchedulePeerForDestruction - handling UI call to inform user of drop.");
        mHandled[station] = reason;
        mMatch->AnnounceDroppedStation(station, reason);
    }
    for (const GameInfo::PlayerSlot& slot : mMatch->GetInfo().players)
    {
        if (slot.stationId == station && slot.IsPlayer())
        {
            mDestructions.push_back({slot.simPlayerId, reason, frame});
            dbTimeStampedTracefAux(
                "GAME -- Frame %d - SchedulePeerForDestruction - peer %d scheduledfor destruction", now,
                slot.simPlayerId);
        }
    }
}

void DepartedStations::KillAllDropped()
{
    if (mDestructions.empty())
    {
        return;
    }
    // The lowest id takes over, so that all choose the same station.
    const GameInfo::PlayerSlot* local = mMatch->GetInfo().FindLocalHuman();
    StationId target = local ? local->stationId : StationId::None;
    const SynchronizationInterface& synchronization = mMatch->GetController()->GetSynchronization();
    for (const StationId station : synchronization.GetPeers())
    {
        target = std::min(target, station);
    }
    const uint32_t now = mMatch->GetCurrentFrame();
    std::vector<Destruction> waiting;
    for (const Destruction& entry : std::exchange(mDestructions, {}))
    {
        dbTimeStampedTracefAux("GameObj::KillAllDropped - info, processing disconnected player [%d], set to "
                               " migrate to station [%I64x], local station [%I64x].",
                               entry.simPlayerId, uint64_t(target),
                               uint64_t(mMatch->GetInfo().localStationId));
        if (now < entry.frame && synchronization.GetPeerCount() > 0)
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
    mDestructions.insert(mDestructions.begin(), waiting.begin(), waiting.end());
}

void DepartedStations::RemoveDropped(uint32_t simPlayerId, DropReason reason, StationId target)
{
    const GameInfo& info = mMatch->GetInfo();
    const int index = info.FindPlayerByKey(simPlayerId);
    if (index < 0)
    {
        return;
    }
    const GameInfo::PlayerSlot& slot = info.GetPlayer(uint32_t(index));
    switch (slot.type)
    {
    case GameInfo::RemoteComputer:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Remote AI");
        mMatch->MigrateAIPlayer(uint32_t(index), target, false);
        break;
    case GameInfo::RemoteHuman:
    case GameInfo::LocalHuman:
        if (slot.type == GameInfo::RemoteHuman)
        {
            mMatch->RecordCommand(RecordedCommands::WritePlayerKill({simPlayerId, uint32_t(reason)}));
        }
        RemoveHuman(uint32_t(index), reason, target);
        break;
    case GameInfo::LocalComputer:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Local AI");
        break;
    default:
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Trying to drop unknown player type, network ID "
                               "[%I64x], sim ID [%d], gameinfo info index [%d], player type [%d]",
                               uint64_t(slot.stationId), simPlayerId, index, slot.type);
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Unknown");
        break;
    }
}

void DepartedStations::RemoveHuman(uint32_t slot, DropReason reason, StationId target)
{
    if (ModInterface::i()->SimInterface()->GetPlayerDropBehavior() == int(DropBehavior::ComputerTakesOver))
    {
        dbTimeStampedTracefAux("GameObj::KillAllDropped - Remote Human - doing station takeover");
        mMatch->MigrateAIPlayer(slot, target, true);
    }
    else
    {
        mMatch->KillSimPlayer(int(reason), mMatch->GetInfo().GetPlayer(slot).simPlayerId);
    }
}
