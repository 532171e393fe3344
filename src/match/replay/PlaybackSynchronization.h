#pragma once

#include <deque>

#include "match/lockstep/SynchronizationInterface.h"

class PlaybackStream;

/// Plays a replay: the commands come from there, and each recorded checksum is compared with that of the
/// world as it is now. What players order meanwhile is dropped.
class PlaybackSynchronization : public SynchronizationInterface
{
public:
    /// The stream must outlive this object.
    explicit PlaybackSynchronization(PlaybackStream& stream)
        : SynchronizationInterface(Playback), mStream(stream)
    {}

    bool GetOutOfSyncReports(std::vector<OutOfSyncReport>& out) override;
    void ClearOutOfSyncReports() override { mReports.clear(); }

    /// With the option "replayvalidation" the replay ends before the first frame that doesn't match.
    Result GetSyncCommand(SyncCommand& out) override;

    bool GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>& out) override;
    void SubmitChecksum(uint32_t checksum) override;
    bool SendSyncCommand(SyncCommand&) override { return true; }
    bool RegisterPeer(StationId, bool) override { return false; }
    uint32_t GetPeerCount() const override { return 0; }
    uint32_t GetMaxRemoteQueueLength() const override { return 1; }
    uint32_t GetMinRemoteQueueLength() const override { return 1; }
    uint32_t GetLocalQueueLength() const override { return 1; }
    void OnPause(bool) override {}
    bool GetDroppedPeers(std::vector<DroppedPeer>&) override { return false; }
    void ClearDroppedPeers() override {}
    void Stop() override {}
    float ComputeSimPeriod(float nominalPeriod, float) override { return nominalPeriod; }

private:
    void CheckSyncChecksum(const SyncCommand& command);

    PlaybackStream& mStream;
    std::deque<uint32_t> mChecksums; // of the last 12 frames; the oldest belongs to the next command
    std::vector<OutOfSyncReport> mReports;
    std::vector<RecordedGameObjCommand> mGameObjCommands;
};
