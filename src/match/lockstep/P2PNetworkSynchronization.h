#pragma once

#include <array>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "kits/core/StatGraph.h"
#include "match/lockstep/Consolidation.h"
#include "match/lockstep/PeerLink.h"
#include "match/lockstep/ReceiveQueue.h"
#include "match/lockstep/SyncPacer.h"
#include "match/lockstep/SynchronizationInterface.h"

/// The lock-step of a networked match. Every station sends its command of each frame to all others; a frame
/// is ready when the commands of all stations are there.
///
/// The commands carry checksums. A station that differs from the majority is reported, once, and must leave.
/// When a station is gone, the others first agree on its last command (see Consolidation); until then no
/// station simulates.
class P2PNetworkSynchronization : public SynchronizationInterface, private PeerLink::Listener
{
public:
    /// The link must outlive it. Every station of the match is then registered, the local one included.
    explicit P2PNetworkSynchronization(PeerLink& link);
    ~P2PNetworkSynchronization() override;

    bool GetOutOfSyncReports(std::vector<OutOfSyncReport>& out) override;
    void ClearOutOfSyncReports() override { mReports.clear(); }
    Result GetSyncCommand(SyncCommand& out) override;
    bool GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>&) override { return false; }
    void SubmitChecksum(uint32_t checksum) override;
    bool SendSyncCommand(SyncCommand& command) override;
    bool RegisterPeer(StationId station, bool isLocal) override;
    uint32_t GetPeerCount() const override { return uint32_t(mPeers.size()); }
    std::vector<StationId> GetPeers() const override;
    uint32_t GetMaxRemoteQueueLength() const override;
    uint32_t GetMinRemoteQueueLength() const override;
    uint32_t GetLocalQueueLength() const override;
    void OnPause(bool) override {}
    bool IsPeerWaiting(StationId station) const override;
    bool GetDroppedPeers(std::vector<DroppedPeer>& out) override;
    void ClearDroppedPeers() override { mDroppedPeers.clear(); }
    void Stop() override;
    float ComputeSimPeriod(float nominalPeriod, float accumulated) override;

private:
    // What the others tell.
    void OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload) override;
    void OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause) override;
    void OnSyncCmd(PeerLink::Payload payload, StationId sender);
    void OnConsolidationVote(PeerLink::Payload payload, StationId sender);
    void OnConsolidationSyncCmd(PeerLink::Payload payload);

    // The next frame.
    enum WaitReason
    {
        NotSending,
        Consolidating,
        MissingCommand,
        WaitReasonCount
    };
    bool IsNews(WaitReason reason);
    bool IsFrameReady();
    void WatchLag(StationId station);
    void CheckChecksums();
    void ReportOutOfSync(StationId station, uint32_t frame, StationId good,
                         const std::map<StationId, uint32_t>& checksums);
    void Merge(SyncCommand& out);

    // Stations that are gone. Each call may end consolidations and so change the lists: nothing that was
    // found in them before lasts.
    void OnDestroyedPeerEvent(StationId station);
    void RemovePeerFromSync(StationId station);
    bool StartConsolidation(StationId station);
    void Vote(StationId departed);
    void CountVote(StationId departed, StationId voter, uint32_t frame);
    void SendMissingCommands(StationId departed, uint32_t votedFrame);
    void CheckConsolidation(StationId departed);
    void Settle(StationId departed, uint32_t lastFrame);
    Consolidation* FindConsolidation(StationId departed);

    ReceiveQueue* FindQueue(StationId station);
    const ReceiveQueue* FindQueue(StationId station) const;

    SyncPacer mPacer;
    std::map<StationId, ReceiveQueue> mPeers;
    std::vector<Consolidation> mConsolidations;
    std::map<StationId, uint32_t> mLastFrames; // of the stations whose consolidation is over
    std::map<StationId, std::map<StationId, uint32_t>> mEarlyVotes; // about, from: frame
    std::vector<DroppedPeer> mDroppedPeers;
    uint32_t mCurrentFrame = 0;                                       // the last one that was ready
    std::array<std::optional<uint32_t>, WaitReasonCount> mToldFrames; // in the log

    std::deque<uint32_t> mChecksums; // for the next local commands
    bool mIsPrimed = false;
    std::set<StationId> mReported; // as out of sync, each once in a match
    std::vector<OutOfSyncReport> mReports;

    // The station that is waited for, and the number of attempts before the others are told.
    StationId mWatched = StationId::None;
    uint32_t mWaits = 0, mPatience;

    StatGraph::Handle mLocalLag, mMaximumLag; // milliseconds that commands lay here
};
