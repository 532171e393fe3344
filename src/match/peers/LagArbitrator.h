#pragma once

#include <map>
#include <vector>

#include "kits/host/Time.h"
#include "match/lockstep/PeerLink.h"

class GameObj;

/// Handles stations that hold up the lock-step.
///
/// A lagging player uses up his time of grace, which the chat counts down. After that the others may vote to
/// remove him. Once half of the stations want it, his station is asked to leave; if it doesn't, the host
/// removes it. A machine that is too slow announces that itself.
class LagArbitrator : private PeerLink::Listener
{
public:
    LagArbitrator(PeerLink& link, GameObj& match);

    void VoteToKickPlayer(StationId target, bool kick);
    int CountVotes(StationId target) const;

    /// In the last two minutes.
    int CountRecentComplaints(StationId station) const;

    /// Once per frame while the match is played.
    void Update(float seconds);

private:
    /// Of one player. Seconds.
    struct Grace
    {
        float left, total;
        int64_t lastNotice, noticeInterval;
        Plat::Timer lagTimer;
    };

    void OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload) override;
    void OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause) override;
    void OnPlayerVote(StationId sender, PeerLink::Payload payload);
    void OnDropRequest(StationId sender, PeerLink::Payload payload);

    void CountVote(StationId voter, StationId target, bool kick);
    bool HasVotePassed(StationId target) const;
    void RemoveVotedOut(float seconds);
    void RefreshForm() const;
    void LeaveWhenVotedOut();
    void RestartTimers();
    void CheckPerformance();
    void UpdateGrace(float seconds);
    bool IsLagging(size_t slot, float seconds);

    GameObj& mMatch;
    std::map<StationId, std::map<StationId, int64_t>> mComplaints; // about, from: seconds
    std::map<StationId, std::map<StationId, bool>> mVotes;         // about, from: shall he go?
    std::map<StationId, float> mVotedOut; // seconds until it is removed. Later departures add nobody
    bool mIsAskedToLeave = false;

    bool mHasBegun = false;    // the match is loaded everywhere
    std::vector<Grace> mGrace; // by player slot
    float mLagThreshold;       // seconds without a command before the grace runs down
    float mGraceStep;          // seconds that the next refill adds

    int64_t mLastCheck, mLastSlowNotice = 0; // seconds
};
