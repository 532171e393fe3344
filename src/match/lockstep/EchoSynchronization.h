#pragma once

#include <deque>

#include "match/lockstep/SynchronizationInterface.h"

/// For matches on one machine: hands the local commands straight back.
class EchoSynchronization : public SynchronizationInterface
{
public:
    EchoSynchronization() : SynchronizationInterface(Echo) {}

    bool GetOutOfSyncReports(std::vector<OutOfSyncReport>&) override { return false; }
    void ClearOutOfSyncReports() override {}
    Result GetSyncCommand(SyncCommand& out) override;
    bool GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>&) override { return false; }
    void SubmitChecksum(uint32_t checksum) override;
    bool SendSyncCommand(SyncCommand& command) override;
    bool RegisterPeer(StationId, bool) override { return false; }
    uint32_t GetPeerCount() const override { return 1; }
    uint32_t GetMaxRemoteQueueLength() const override { return 1; }
    uint32_t GetMinRemoteQueueLength() const override { return 1; }
    uint32_t GetLocalQueueLength() const override { return 1; }
    void OnPause(bool) override {}
    bool GetDroppedPeers(std::vector<DroppedPeer>&) override { return false; }
    void ClearDroppedPeers() override {}
    void Stop() override {}
    float ComputeSimPeriod(float nominalPeriod, float) override { return nominalPeriod; }

private:
    std::deque<SyncCommand> mCommands;
    std::deque<uint32_t> mChecksums; // for the next commands
    bool mIsPrimed = false;
};
