#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "match/lockstep/PeerLink.h"

struct GameInfo;

/// Every station loads the match by itself and tells the others how far it has come, so that all can begin
/// together. Stations that leave are no longer waited for.
class LoadArbitrator : private PeerLink::Listener
{
public:
    /// The setup must outlive it: stations speak for their own players only.
    LoadArbitrator(PeerLink& link, const GameInfo& info);

    /// 0 to 1. The others hear of it about four times a second.
    void ReportLocalProgress(float progress) { Report(progress, 0); }
    void SetLocalLoadingDone(uint32_t dataChecksum);

    /// Tells again every two seconds.
    void ResendLoadingDone();

    bool IsAnyPeerLoading() const;
    std::optional<float> GetPeerProgress(uint64_t userId) const;

private:
    struct Peer
    {
        uint64_t userId;
        StationId station;
        float progress;
    };

    void OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload) override;
    void OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause) override;
    void Report(float progress, uint32_t checksum);
    void UpdateLoadProgress(StationId station, uint64_t userId, float progress, uint32_t checksum);

    const GameInfo& mInfo;
    std::vector<Peer> mPeers;              // as they were heard of
    uint32_t mDoneChecksum = 0;            // 0: this machine is still loading
    int64_t mLastDone;                     // seconds
    std::optional<uint32_t> mLastProgress; // milliseconds
};
