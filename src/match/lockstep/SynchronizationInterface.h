#pragma once

#include <cstdint>
#include <vector>

#include "match/lockstep/SyncCommand.h"

/// Where the commands of each frame come from.
///
/// A match advances in lock-step: frame N is simulated only when the commands that every participant gave for
/// it are there. One implementation gets them from the peers, one from a replay, and one gives back the local
/// ones.
///
/// The controller's order: SubmitChecksum once with the initial state; then for each frame SendSyncCommand,
/// BeforeFrame, GetSyncCommand, GetRecordedGameObjCommands, the reports and dropped peers with their Clear,
/// and SubmitChecksum when the frame was simulated.
class SynchronizationInterface
{
public:
    enum Kind : int32_t
    {
        Echo = 0,
        Network = 1,
        Playback = 3
    };

    enum Result : int32_t
    {
        Waiting = 1,
        Ready = 2, // the commands of the next frame
        Over = 3   // no peers left, or the end of the replay
    };

    /// A command carries the checksum of the world this many frames before.
    static constexpr int ChecksumDelay = 12;

    explicit SynchronizationInterface(Kind kind) : mKind(kind) {}
    virtual ~SynchronizationInterface() = default;
    Kind GetKind() const { return mKind; }

    /// True when there are any. They stay until they are cleared.
    virtual bool GetOutOfSyncReports(std::vector<OutOfSyncReport>& out) = 0;
    virtual void ClearOutOfSyncReports() = 0;

    virtual Result GetSyncCommand(SyncCommand& out) = 0;

    /// What a replay holds before the frame that was taken last. True when there was any; it comes once.
    virtual bool GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>& out) = 0;

    virtual void SubmitChecksum(uint32_t checksum) = 0;

    /// Takes the local command of the next frame and fills in its checksum. False: too early, offer it again.
    virtual bool SendSyncCommand(SyncCommand& command) = 0;

    /// True when the station was added.
    virtual bool RegisterPeer(StationId station, bool isLocal) = 0;
    virtual uint32_t GetPeerCount() const = 0;

    /// The stations in the lock-step, lowest first, this one included. After each frame they are the same on
    /// all machines. Empty without a network.
    virtual std::vector<StationId> GetPeers() const { return {}; }

    // How many frames in a row could be simulated as far as a station is concerned.
    virtual uint32_t GetMaxRemoteQueueLength() const = 0;
    virtual uint32_t GetMinRemoteQueueLength() const = 0;
    virtual uint32_t GetLocalQueueLength() const = 0;

    virtual void OnPause(bool isPaused) = 0;

    /// Whether the next frame can't be simulated for lack of this station's command.
    virtual bool IsPeerWaiting(StationId) const { return false; }

    virtual bool GetDroppedPeers(std::vector<DroppedPeer>& out) = 0;
    virtual void ClearDroppedPeers() = 0;

    /// The match ends.
    virtual void Stop() = 0;

    /// Seconds that the next frame is to take.
    virtual float ComputeSimPeriod(float nominalPeriod, float accumulated) = 0;

    virtual void BeforeFrame() {}

private:
    const Kind mKind;
};
