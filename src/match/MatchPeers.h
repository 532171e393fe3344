#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "kits/pack/DropReason.h"
#include "net/core/StationId.h"

class MessageInterface;
class PeerLink;

/// What the local player does after a team mate was kicked out, as he tells the rest of the team.
enum class TeamMateAnswer : uint8_t
{
    KeepsPlaying = 0,
    Resigns = 1,
    Disputes = 2 // and leaves
};

/// The other stations of a networked match: their load progress, their lag and the votes about it, and how
/// they leave.
///
/// Made for one match, given to GameObj::StartGameObj and destroyed when the match ends. It calls back:
/// GameObj::OnRemoteStationDisconnected, OnLocalStationDisconnected, DropLocalPlayer, OnKickedOut,
/// OnSyncError, OnPlayerLagging, RequestKickOut, RecordAnnouncedReason.
class MatchPeers
{
public:
    virtual ~MatchPeers() = default;

    // Loading.

    virtual void ReportLocalProgress(float fraction) = 0;
    virtual void SetLocalLoadingDone(uint32_t dataChecksum) = 0;

    /// Tells it again when that is due: a peer may have missed it.
    virtual void ResendLoadingDone() = 0;
    virtual bool IsAnyPeerLoading() const = 0;

    /// 0 to 1; empty for a user who has not reported yet.
    virtual std::optional<float> GetPeerProgress(uint64_t userId) const = 0;

    // Lagging.

    virtual void Update(float seconds) = 0;

    /// How many others have complained of late that they wait for it.
    virtual int GetLagVoteState(StationId station) const = 0;
    virtual int CountKickVotes(StationId station) const = 0;

    /// The local player's vote; a later one replaces it.
    virtual void VoteToKick(StationId station, bool kick) = 0;

    // The connection.

    virtual bool IsConnected() const = 0;
    virtual void SendDepartureNotice(DropReason reason) = 0;
    virtual void TellTeam(TeamMateAnswer answer) = 0;
    virtual void Disconnect() = 0;

    /// Asks a team mate whose connection broke whether he is still online.
    virtual void PingTeamMate(uint64_t userId) = 0;

    /// Carries the messages between the stations; may be null.
    virtual PeerLink* GetLink() = 0;

    /// Carries the messages between the players' HUDs; may be null.
    virtual MessageInterface* GetMessages() = 0;
};
