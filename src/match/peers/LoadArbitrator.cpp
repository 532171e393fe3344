#include "match/peers/LoadArbitrator.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "match/peers/PlayerText.h"
#include "match/setup/GameInfo.h"

namespace
{
constexpr uint32_t Channel = dbChannel("GOBJ");
constexpr uint32_t LoadProgress = 0; // the only kind of message
}

LoadArbitrator::LoadArbitrator(PeerLink& link, const GameInfo& info)
    : Listener(link), mInfo(info), mLastDone(Plat::Time::GetSeconds())
{}

void LoadArbitrator::Report(float progress, uint32_t checksum)
{
    constexpr uint32_t interval = 250; // milliseconds
    const GameInfo::PlayerSlot* local = mInfo.FindHuman(mLink.GetLocalStation());
    if (!local)
    {
        return;
    }
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    if (mDoneChecksum != 0 || !mLastProgress || now - *mLastProgress > interval)
    {
        ByteBuffer message;
        message.WriteU32(LoadProgress);
        message.WriteU64(local->profileId);
        message.WriteFloat(progress);
        message.WriteU32(checksum);
        mLink.SendToAll(Channel, message.GetBytes());
        mLastProgress = now;
    }
    UpdateLoadProgress(mLink.GetLocalStation(), local->profileId, progress, checksum);
}

void LoadArbitrator::SetLocalLoadingDone(uint32_t dataChecksum)
{
    const GameInfo::PlayerSlot* local = mInfo.FindHuman(mLink.GetLocalStation());
    if (!local)
    {
        dbTimeStampedTracefAux("SetLocalLoadingDone - Local user not found, this is very bad");
        return;
    }
    mDoneChecksum = dataChecksum;
    mLastDone = Plat::Time::GetSeconds();
    Report(GetPeerProgress(local->profileId).value_or(0), dataChecksum);
}

void LoadArbitrator::ResendLoadingDone()
{
    constexpr int64_t interval = 2; // seconds
    if (Plat::Time::GetSeconds() - mLastDone >= interval)
    {
        SetLocalLoadingDone(mDoneChecksum);
    }
}

/// A station that has not reported yet has not begun to load, and would miss the others' first orders.
bool LoadArbitrator::IsAnyPeerLoading() const
{
    return std::any_of(mInfo.players.begin(), mInfo.players.end(), [&](const GameInfo::PlayerSlot& slot) {
        return slot.IsHuman() && mLink.HasStation(slot.stationId) &&
               GetPeerProgress(slot.profileId).value_or(0) < 1;
    });
}

std::optional<float> LoadArbitrator::GetPeerProgress(uint64_t userId) const
{
    const auto peer =
        std::find_if(mPeers.begin(), mPeers.end(), [&](const Peer& p) { return p.userId == userId; });
    return peer == mPeers.end() ? std::nullopt : std::optional(peer->progress);
}

void LoadArbitrator::OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload)
{
    ByteReader in(payload);
    uint32_t kind = 0, checksum = 0;
    uint64_t userId = 0;
    float progress = 0;
    if (channel == Channel && in.ReadU32(kind) && kind == LoadProgress && in.ReadU64(userId) &&
        in.ReadFloat(progress) && in.ReadU32(checksum))
    {
        UpdateLoadProgress(sender, userId, progress, checksum);
        // A station that has finished and keeps reporting it is waiting for another: it may have missed this
        // machine's report.
        if (checksum != 0 && mDoneChecksum != 0 && sender != mLink.GetLocalStation())
        {
            ResendLoadingDone();
        }
    }
}

void LoadArbitrator::UpdateLoadProgress(StationId station, uint64_t userId, float progress, uint32_t checksum)
{
    const GameInfo::PlayerSlot* player = mInfo.FindHuman(station);
    if (!player || player->profileId != userId)
    {
        dbTimeStampedTracefAux(
            "LoadArbitrator::UpdateLoadProgress - warning, trying to add a player that the "
            "network doesn't know about.");
        return;
    }
    if (checksum != 0)
    {
        dbTimeStampedTracefAux(
            "LoadArbitrator::UpdateLoadProgress - info, player \"%S\" finished loading with "
            "checksum [%lu].",
            DescribePlayer(mInfo, station), checksum);
    }
    const auto peer =
        std::find_if(mPeers.begin(), mPeers.end(), [&](const Peer& p) { return p.userId == userId; });
    if (peer == mPeers.end())
    {
        mPeers.push_back({userId, station, progress});
    }
    else
    {
        peer->progress = progress;
    }
}

void LoadArbitrator::OnStationLeft(StationId station, bool isLocal, PeerLink::Cause)
{
    std::erase_if(mPeers, [&](const Peer& peer) {
        const bool isGone = isLocal || peer.station == station;
        if (isGone)
        {
            dbTimeStampedTracefAux("LoadArbitrator::UpdateLoadProgress - info, player \"%S\" dropped "
                                   "during load.",
                                   DescribePlayer(mInfo, peer.station));
        }
        return isGone;
    });
}
