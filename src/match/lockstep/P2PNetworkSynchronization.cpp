#include "match/lockstep/P2PNetworkSynchronization.h"

#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "match/lockstep/SyncMessages.h"

namespace
{
constexpr uint32_t FirstPatience = 2;       // attempts
constexpr uint32_t DropDelay = 2;           // frames from a station's last command to the end of its players
constexpr uint32_t NobodyWaits = INT32_MAX; // queue length where there is no queue

uint64_t Number(StationId station)
{
    return uint64_t(station);
}
}

P2PNetworkSynchronization::P2PNetworkSynchronization(PeerLink& link)
    : SynchronizationInterface(Network), Listener(link), mPatience(FirstPatience),
      mLocalLag(StatGraph::ChannelCreate("localcommandlag")),
      mMaximumLag(StatGraph::ChannelCreate("maxcommandlag"))
{}

P2PNetworkSynchronization::~P2PNetworkSynchronization()
{
    StatGraph::ChannelDestroy(mLocalLag);
    StatGraph::ChannelDestroy(mMaximumLag);
}

ReceiveQueue* P2PNetworkSynchronization::FindQueue(StationId station)
{
    const auto peer = mPeers.find(station);
    return peer == mPeers.end() ? nullptr : &peer->second;
}

const ReceiveQueue* P2PNetworkSynchronization::FindQueue(StationId station) const
{
    return const_cast<P2PNetworkSynchronization*>(this)->FindQueue(station);
}

Consolidation* P2PNetworkSynchronization::FindConsolidation(StationId departed)
{
    const auto found = std::find_if(mConsolidations.begin(), mConsolidations.end(),
                                    [&](const Consolidation& c) { return c.GetStation() == departed; });
    return found == mConsolidations.end() ? nullptr : &*found;
}

bool P2PNetworkSynchronization::RegisterPeer(StationId station, bool isLocal)
{
    const char* kind = isLocal ? "local" : "remote";
    if (!mPeers.try_emplace(station, station, isLocal).second)
    {
        dbTimeStampedTracefAux(
            "P2PNetworkSynchronization::RegisterPeer - info, %s station [%I64x] already registered.", kind,
            Number(station));
        return false;
    }
    dbTimeStampedTracefAux("P2PNetworkSynchronization::RegisterPeer - info, registered %s station [%I64x].",
                           kind, Number(station));
    return true;
}

std::vector<StationId> P2PNetworkSynchronization::GetPeers() const
{
    std::vector<StationId> stations;
    for (const auto& [station, queue] : mPeers)
    {
        stations.push_back(station);
    }
    return stations;
}

// Local commands ------------------------------------------------------------------------------------------

void P2PNetworkSynchronization::SubmitChecksum(uint32_t checksum)
{
    mChecksums.insert(mChecksums.end(), mIsPrimed ? 1 : ChecksumDelay, checksum);
    mIsPrimed = true;
}

bool P2PNetworkSynchronization::SendSyncCommand(SyncCommand& command)
{
    if (!mConsolidations.empty())
    {
        if (IsNews(NotSending))
        {
            dbTimeStampedTracefAux(
                "P2PNetworkSynchronization::SendSyncCommand - there are (%d) consolidations in "
                "progress, not sending any sync commands.",
                mConsolidations.size());
        }
        return false;
    }
    if (mChecksums.empty())
    {
        return false;
    }
    command.checksum = mChecksums.front();
    mChecksums.pop_front();
    if (ReceiveQueue* queue = FindQueue(mLink.GetLocalStation()))
    {
        queue->OnReceive(command);
    }
    mLink.SendToAll(SyncMessage::Channel, SyncMessage::CommandMessage{command}.Write());
    return true;
}

// The next frame ------------------------------------------------------------------------------------------

SynchronizationInterface::Result P2PNetworkSynchronization::GetSyncCommand(SyncCommand& out)
{
    if (mPeers.empty())
    {
        return Over;
    }
    if (!mConsolidations.empty())
    {
        if (IsNews(Consolidating))
        {
            dbTimeStampedTracefAux("Cannot simulate, consolidations in progress... not empty");
            for (const Consolidation& consolidation : mConsolidations)
            {
                consolidation.Dump();
            }
        }
        return Waiting;
    }
    if (!IsFrameReady())
    {
        return Waiting;
    }
    if (mPeers.empty())
    {
        return Over;
    }
    CheckChecksums();
    if (mPeers.empty()) // the local station had to leave
    {
        return Over;
    }
    Merge(out);
    mCurrentFrame = out.frame;
    return Ready;
}

/// The log tells once for each frame why it has to wait, not at every attempt.
bool P2PNetworkSynchronization::IsNews(WaitReason reason)
{
    return std::exchange(mToldFrames[reason], mCurrentFrame) != mCurrentFrame;
}

/// Stations that are gone leave here, as soon as their commands are used up.
bool P2PNetworkSynchronization::IsFrameReady()
{
    bool isReady = true, isNews = false;
    for (const StationId station : GetPeers())
    {
        const ReceiveQueue* queue = FindQueue(station);
        if (!queue)
        {
            continue;
        }
        if (queue->HasNext())
        {
            if (station == mWatched)
            {
                mWaits = 0;
                mPatience = FirstPatience;
            }
            continue;
        }
        if (queue->GetState() == ReceiveQueue::STATE_DISCONNECTED)
        {
            mDroppedPeers.push_back({station, queue->GetDropFrame()});
            dbTimeStampedTracefAux(
                "P2PNetworkSynchronization::GetSyncCommand - info, peer[%I64x] is being removed.",
                Number(station));
            mPeers.erase(station);
            continue;
        }
        isNews = isNews || (isReady && IsNews(MissingCommand));
        isReady = false;
        if (isNews)
        {
            dbTimeStampedTracefAux("We do not have a sync command for peer=%I64x, currentframe=%d",
                                   Number(station), mCurrentFrame);
        }
        if (!mLink.HasStation(station))
        {
            OnDestroyedPeerEvent(station);
            dbTimeStampedTracefAux(
                "P2PNetworkSynchronization::GetSyncCommand - info, Station [%I64x] does not "
                "exist according to network, force registering for destruction.",
                Number(station));
        }
        WatchLag(station);
    }
    return isReady;
}

/// Tells the others when a station holds this one up: soon at first, then at growing intervals.
void P2PNetworkSynchronization::WatchLag(StationId station)
{
    if (station != mWatched)
    {
        mWatched = station;
        mWaits = 0;
        return;
    }
    if (mWaits < mPatience)
    {
        ++mWaits;
        return;
    }
    dbTimeStampedTracefAux(
        "P2PNetworkSynchronization::GetSyncCommand - warning, no sync command from  station "
        "[%I64x], current lag complaint threshold = [%d] frames.",
        Number(station), mPatience);
    mLink.SendToAll(SyncMessage::Channel,
                    SyncMessage::LagComplaintMessage{mLink.GetLocalStation(), station, mPatience}.Write());
    mWaits = 0;
    mPatience *= 2;
}

void P2PNetworkSynchronization::CheckChecksums()
{
    std::map<StationId, uint32_t> checksums;
    std::map<uint32_t, int> counts;
    uint32_t frame = 0;
    for (const auto& [station, queue] : mPeers)
    {
        frame = queue.GetNext().frame;
        if (const uint32_t checksum = queue.GetNext().checksum)
        {
            checksums[station] = checksum;
            ++counts[checksum];
        }
    }
    if (counts.size() < 2)
    {
        return;
    }
    // Every station must come to the same result, so the smallest one wins a tie.
    const uint32_t good = std::max_element(counts.begin(), counts.end(), [](const auto& a, const auto& b) {
                              return a.second < b.second;
                          })->first;
    const StationId goodStation = std::find_if(checksums.begin(), checksums.end(), [&](const auto& c) {
                                      return c.second == good;
                                  })->first;
    for (const auto& [station, checksum] : checksums)
    {
        if (checksum != good && mReported.insert(station).second)
        {
            ReportOutOfSync(station, frame, goodStation, checksums);
        }
    }
}

void P2PNetworkSynchronization::ReportOutOfSync(StationId station, uint32_t frame, StationId good,
                                                const std::map<StationId, uint32_t>& checksums)
{
    OutOfSyncReport& report = mReports.emplace_back();
    report.station = station;
    report.isLocal = station == mLink.GetLocalStation();
    report.frame = frame;
    report.text = Fault::Format("Frame=%d Checksum: usi=%I64u (%X) != ulGoodId=%I64u (%X)", frame,
                                Number(station), checksums.at(station), Number(good), checksums.at(good));
    if (report.isLocal)
    {
        mLink.Disconnect();
    }
    else
    {
        mLink.Kick(station, "P2PNetworkSynchronization::SendRequestToLeaveSession");
    }
}

void P2PNetworkSynchronization::Merge(SyncCommand& out)
{
    constexpr float milliseconds = 0.001f; // of a microsecond
    const int64_t now = Plat::Time::GetClock().MonotonicMicroseconds();
    int64_t longest = 0;
    out.stations.clear();
    for (auto& [station, queue] : mPeers)
    {
        ReceiveQueue::Entry next = queue.PopNext();
        if (station == mPeers.begin()->first)
        {
            out.frame = next.command.frame;
            out.checksum = next.command.checksum;
        }
        std::move(next.command.stations.begin(), next.command.stations.end(),
                  std::back_inserter(out.stations));
        const int64_t lag = now - next.received;
        if (queue.IsLocal())
        {
            StatGraph::ChannelSubmit(mLocalLag, float(lag) * milliseconds);
        }
        longest = std::max(longest, lag);
    }
    StatGraph::ChannelSubmit(mMaximumLag, float(longest) * milliseconds);
}

// Messages ------------------------------------------------------------------------------------------------

void P2PNetworkSynchronization::OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload)
{
    if (channel != SyncMessage::Channel || mPeers.empty()) // empty: stopped, while the others play on
    {
        return;
    }
    const ReceiveQueue* queue = FindQueue(sender);
    if (!queue)
    {
        dbTimeStampedTracefAux(
            "P2PNetworkSynchronization::OnSyncCmd - error, peer [%I64x] is not registered.", Number(sender));
        return;
    }
    // A departed station has no vote in what the others agree on.
    const bool isVoter = queue->GetState() == ReceiveQueue::STATE_CONNECTED;
    switch (SyncMessage::GetKind(payload))
    {
    case SyncMessage::Vote:
        if (isVoter)
        {
            OnConsolidationVote(payload, sender);
        }
        break;
    case SyncMessage::ConsolidationCommand:
        if (isVoter)
        {
            OnConsolidationSyncCmd(payload);
        }
        break;
    case SyncMessage::Command:
        OnSyncCmd(payload, sender);
        break;
    case SyncMessage::QuitNotice:
        dbTimeStampedTracefAux("P2PNetworkSynchronization::OnQuitSessionNotification - info, station[%I64x] "
                               "quit the session.",
                               Number(sender));
        RemovePeerFromSync(sender);
        break;
    default:
        break;
    }
}

/// Once the others settle the last command of a station, only what they hand on counts: a later one would be
/// simulated here and nowhere else.
void P2PNetworkSynchronization::OnSyncCmd(PeerLink::Payload payload, StationId sender)
{
    ReceiveQueue& queue = *FindQueue(sender);
    if (queue.GetState() != ReceiveQueue::STATE_CONNECTED)
    {
        dbTimeStampedTracefAux("P2PNetworkSynchronization::OnSyncCmd - info, too late from peer [%I64x].",
                               Number(sender));
        return;
    }
    queue.OnReceive(SyncMessage::CommandMessage::Read(payload).command);
}

void P2PNetworkSynchronization::OnConsolidationVote(PeerLink::Payload payload, StationId sender)
{
    const auto vote = SyncMessage::VoteMessage::Read(payload);
    dbTimeStampedTracefAux("P2PNetworkSynchronization::OnConsolidationVote - got consolidation vote from "
                           "[%I64x] gmcv.frameNo=%d, gmcv.usi=%I64x",
                           Number(sender), vote.frame, Number(vote.station));
    if (vote.station == mLink.GetLocalStation())
    {
        return; // they go on without this machine
    }
    if (const auto settled = mLastFrames.find(vote.station); settled != mLastFrames.end())
    {
        // The sender has received another command after we saw everyone agree. Repeating our last vote
        // tells it that we can't go back.
        if (vote.frame > settled->second)
        {
            mLink.SendTo(sender, SyncMessage::Channel,
                         SyncMessage::VoteMessage{vote.station, settled->second}.Write());
        }
        return;
    }
    if (!FindConsolidation(vote.station) && FindQueue(vote.station) && mLink.HasStation(vote.station))
    {
        // Either we are about to learn of the departure too, or the sender is the one who is cut off.
        mEarlyVotes[vote.station][sender] = vote.frame;
        return;
    }
    if (!FindConsolidation(vote.station) && !StartConsolidation(vote.station))
    {
        dbTimeStampedTracefAux(
            "P2PNetworkSynchronization::OnConsolidationVote - info, couldn't find or create "
            "a consolidation.");
        return;
    }
    CountVote(vote.station, sender, vote.frame);
}

void P2PNetworkSynchronization::CountVote(StationId departed, StationId voter, uint32_t frame)
{
    Consolidation* consolidation = FindConsolidation(departed);
    if (!consolidation)
    {
        return; // over as soon as it began
    }
    if (consolidation->HasVotedFor(voter, frame) && frame >= mCurrentFrame)
    {
        Settle(departed, frame); // a repeated vote means the sender has settled on it
        return;
    }
    if (consolidation->SetVote(voter, frame))
    {
        SendMissingCommands(departed, frame);
    }
    CheckConsolidation(departed);
}

void P2PNetworkSynchronization::SendMissingCommands(StationId departed, uint32_t votedFrame)
{
    const ReceiveQueue* queue = FindQueue(departed);
    if (!queue)
    {
        return;
    }
    for (SyncCommand& command : queue->GetCommandsAfter(votedFrame))
    {
        mLink.SendToAll(SyncMessage::Channel,
                        SyncMessage::ConsolidationCommandMessage{departed, std::move(command)}.Write());
    }
}

void P2PNetworkSynchronization::OnConsolidationSyncCmd(PeerLink::Payload payload)
{
    auto message = SyncMessage::ConsolidationCommandMessage::Read(payload);
    ReceiveQueue* queue = FindQueue(message.station);
    if (!queue || !FindConsolidation(message.station))
    {
        return;
    }
    const uint32_t before = queue->ReadyCount();
    dbTimeStampedTracefAux("P2PNetworkSynchronization::OnConsolidationSyncCmd - receive consolidation from "
                           "station id = [%I64u], frame = [%d]",
                           Number(message.station), before);
    queue->OnReceive(std::move(message.command));
    if (queue->ReadyCount() != before)
    {
        Vote(message.station);
    }
}

// Stations that are gone ----------------------------------------------------------------------------------

void P2PNetworkSynchronization::OnStationLeft(StationId station, bool, PeerLink::Cause)
{
    OnDestroyedPeerEvent(station);
}

void P2PNetworkSynchronization::OnDestroyedPeerEvent(StationId station)
{
    const bool isLocal = station == mLink.GetLocalStation();
    dbTimeStampedTracefAux(
        "P2PNetworkSynchronization::OnDestroyedPeerEvent - info, drop event received for %s "
        "station [%I64x].",
        isLocal ? "local" : "remote", Number(station));
    if (!isLocal)
    {
        dbTimeStampedTracefAux("OnDestroyedPeerEvent - calling RemovePeerFromSync.");
        RemovePeerFromSync(station);
        return;
    }
    for (auto& [id, queue] : mPeers)
    {
        queue.SetState(ReceiveQueue::STATE_DISCONNECTED);
    }
    mConsolidations.clear(); // no station is left to agree with
}

void P2PNetworkSynchronization::RemovePeerFromSync(StationId station)
{
    std::vector<StationId> running;
    for (const Consolidation& consolidation : mConsolidations)
    {
        running.push_back(consolidation.GetStation());
    }
    for (const StationId departed : running)
    {
        if (Consolidation* consolidation = FindConsolidation(departed))
        {
            consolidation->DropStation(station);
            // It may have handed on commands to some of us only.
            SendMissingCommands(departed, consolidation->GetLowestVote());
            CheckConsolidation(departed);
        }
    }
    if (FindQueue(station))
    {
        StartConsolidation(station);
    }
}

/// False when there is nothing to agree on.
bool P2PNetworkSynchronization::StartConsolidation(StationId station)
{
    if (FindConsolidation(station))
    {
        dbTimeStampedTracefAux("P2PNetworkSynchronization::StartConsolidation - cannot start found a "
                               "consolidation in progress for %d",
                               Number(station));
        return false;
    }
    ReceiveQueue* queue = FindQueue(station);
    if (!queue)
    {
        dbTimeStampedTracefAux(
            "P2PNetworkSynchronization::StartConsolidation - Can't start, peer not in peer list %d.",
            Number(station));
        return false;
    }
    if (queue->GetState() != ReceiveQueue::STATE_CONNECTED)
    {
        dbTimeStampedTracefAux("P2PNetworkSynchronization::StartConsolidation - queue->GetState() != "
                               "ReceiveQueue::STATE_CONNECTED %d",
                               Number(station));
        return false;
    }
    dbTimeStampedTracefAux("P2PNetworkSynchronization::StartConsolidation - info, starting consolidation for "
                           "station, station id= [%I64x].",
                           Number(station));
    queue->SetState(ReceiveQueue::STATE_CONSOLIDATING);
    Consolidation consolidation(station);
    for (const auto& [id, peer] : mPeers)
    {
        if (peer.GetState() == ReceiveQueue::STATE_CONNECTED)
        {
            consolidation.AddVoter(id);
        }
        else if (id != station)
        {
            dbTimeStampedTracefAux("P2PNetworkSynchronization::StartConsolidation - peer rec state not "
                                   "connected, station id= [%I64x].",
                                   Number(id));
        }
    }
    mConsolidations.push_back(std::move(consolidation));
    Vote(station);
    if (const auto early = mEarlyVotes.extract(station); !early.empty())
    {
        for (const auto& [voter, frame] : early.mapped())
        {
            CountVote(station, voter, frame);
        }
    }
    return true;
}

void P2PNetworkSynchronization::Vote(StationId departed)
{
    const uint32_t frame = mCurrentFrame + FindQueue(departed)->ReadyCount();
    dbTimeStampedTracefAux("P2PNetworkSynchronization::Vote - info, voting for consolidation, station id = "
                           "[%I64x], frame = [%d]",
                           Number(departed), frame);
    mLink.SendToAll(SyncMessage::Channel, SyncMessage::VoteMessage{departed, frame}.Write());
    FindConsolidation(departed)->SetVote(mLink.GetLocalStation(), frame);
    CheckConsolidation(departed);
}

/// Ends the consolidation when all stations agree.
void P2PNetworkSynchronization::CheckConsolidation(StationId departed)
{
    const Consolidation* consolidation = FindConsolidation(departed);
    if (consolidation && consolidation->IsDone())
    {
        Settle(departed, consolidation->GetLowestVote());
    }
}

void P2PNetworkSynchronization::Settle(StationId departed, uint32_t lastFrame)
{
    dbTimeStampedTracefAux("P2PNetworkSynchronization::CheckConsolidation - info, consolidation for station "
                           "[%I64x] completed.",
                           Number(departed));
    if (ReceiveQueue* queue = FindQueue(departed))
    {
        queue->Close(lastFrame, lastFrame + DropDelay);
    }
    mLastFrames[departed] = lastFrame;
    std::erase_if(mConsolidations, [&](const Consolidation& c) { return c.GetStation() == departed; });
    for (const Consolidation& other : mConsolidations)
    {
        dbTimeStampedTracefAux("P2PNetworkSynchronization::CheckConsolidation - info, consolidation still in "
                               "progress, station id= [%I64x].",
                               Number(other.GetStation()));
    }
}

bool P2PNetworkSynchronization::GetDroppedPeers(std::vector<DroppedPeer>& out)
{
    out = mDroppedPeers;
    return !out.empty();
}

bool P2PNetworkSynchronization::GetOutOfSyncReports(std::vector<OutOfSyncReport>& out)
{
    out = mReports;
    return !out.empty();
}

void P2PNetworkSynchronization::Stop()
{
    dbTimeStampedTracefAux("P2PNetworkSynchronization::Stop - info, stop called. m_peers will be cleared.");
    mPeers.clear();
    mConsolidations.clear();
    mLink.SendToAll(SyncMessage::Channel, SyncMessage::QuitNoticeMessage{mCurrentFrame}.Write());
}

// Pace ----------------------------------------------------------------------------------------------------

uint32_t P2PNetworkSynchronization::GetMinRemoteQueueLength() const
{
    uint32_t length = NobodyWaits;
    for (const auto& [station, queue] : mPeers)
    {
        if (queue.GetState() == ReceiveQueue::STATE_CONNECTED && !queue.IsLocal())
        {
            length = std::min(length, queue.ReadyCount());
        }
    }
    return length;
}

uint32_t P2PNetworkSynchronization::GetMaxRemoteQueueLength() const
{
    uint32_t length = 0;
    for (const auto& [station, queue] : mPeers)
    {
        if (queue.GetState() == ReceiveQueue::STATE_CONNECTED && !queue.IsLocal())
        {
            length = std::max(length, queue.ReadyCount());
        }
    }
    return length;
}

uint32_t P2PNetworkSynchronization::GetLocalQueueLength() const
{
    const ReceiveQueue* queue = FindQueue(mLink.GetLocalStation());
    return queue ? queue->ReadyCount() : NobodyWaits;
}

bool P2PNetworkSynchronization::IsPeerWaiting(StationId station) const
{
    const ReceiveQueue* queue = FindQueue(station);
    return queue && !queue->HasNext();
}

float P2PNetworkSynchronization::ComputeSimPeriod(float nominalPeriod, float)
{
    return mPacer.ComputePeriod(nominalPeriod, int32_t(GetMinRemoteQueueLength()),
                                int32_t(GetLocalQueueLength()), GetPeerCount());
}
