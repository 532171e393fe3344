#pragma once

#include "match/MatchPeers.h"
#include "match/peers/LagArbitrator.h"
#include "match/peers/LoadArbitrator.h"
#include "match/peers/ModMessageController.h"
#include "net/core/Listener.h"

/// The other stations of a match, as far as they are more than the lock-step.
class NetworkPeers : public MatchPeers, private PeerLink::Listener, private Net::AccountListener
{
public:
    /// Both must outlive it. The match's setup is complete: who plays on which station.
    NetworkPeers(PeerLink& link, GameObj& match);

    void ReportLocalProgress(float fraction) override { mLoad.ReportLocalProgress(fraction); }
    void SetLocalLoadingDone(uint32_t dataChecksum) override { mLoad.SetLocalLoadingDone(dataChecksum); }
    void ResendLoadingDone() override { mLoad.ResendLoadingDone(); }
    bool IsAnyPeerLoading() const override { return mLoad.IsAnyPeerLoading(); }
    std::optional<float> GetPeerProgress(uint64_t userId) const override
    {
        return mLoad.GetPeerProgress(userId);
    }

    void Update(float seconds) override { mLag.Update(seconds); }
    int GetLagVoteState(StationId station) const override { return mLag.CountRecentComplaints(station); }
    int CountKickVotes(StationId station) const override { return mLag.CountVotes(station); }
    void VoteToKick(StationId station, bool kick) override { mLag.VoteToKickPlayer(station, kick); }

    bool IsConnected() const override { return mLink.IsConnected(); }
    void SendDepartureNotice(DropReason reason) override { mMessages.SendDepartureNotice(reason); }
    void TellTeam(TeamMateAnswer answer) override { mMessages.SendTeamMateAnswer(answer); }
    void Disconnect() override { mLink.Disconnect(); }
    void PingTeamMate(uint64_t userId) override;
    PeerLink* GetLink() override { return &mLink; }
    MessageInterface* GetMessages() override { return &mMessages; }

private:
    void OnPeerMessage(uint32_t, StationId, PeerLink::Payload) override {}
    void OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause) override;
    void OnAccountEvent(const Net::AccountEvent& event) override;

    GameObj& mMatch;
    LoadArbitrator mLoad;
    LagArbitrator mLag;
    ModMessageController mMessages;
    bool mHasLostAccount = false; // the connection follows, and that is no news then
};
