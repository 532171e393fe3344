#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "kits/pack/DropReason.h"
#include "net/core/StationId.h"

class GameObj;

/// What a match does about machines that have left it, and why they left.
///
/// Two things tell of it, in either order: this machine loses its connection to the station, and the
/// lock-step agrees with all others on the frame without it. The player hears of it from the first. From that
/// frame on the station's players are gone, or go on under a computer player.
class DepartedStations
{
public:
    explicit DepartedStations(GameObj& match) : mMatch(&match) {}

    /// What a station says before it leaves. It counts for more than what the connection looks like.
    void RecordAnnouncedReason(StationId station, DropReason reason) { mAnnounced[station] = reason; }

    /// The connection to the station broke; cause: a PeerLink::Cause. False when that was known.
    bool OnRemoteStationDisconnected(StationId station, uint64_t userId, int cause);

    /// The lock-step goes on without the station from that frame on.
    void SchedulePeerForDestruction(StationId station, uint32_t frame);

    /// Tells the player of all who have left while the match was loading.
    void AnnounceAll() const;

    /// After each run of simulated frames. Every station does the same on the same frame.
    void KillAllDropped();

    /// Applies the match's drop rule: a computer player of the target takes over, or the player is removed.
    void RemoveHuman(uint32_t slot, DropReason reason, StationId target);

private:
    /// A player who leaves the simulation when it comes to the frame.
    struct Destruction
    {
        uint32_t simPlayerId;
        DropReason reason;
        uint32_t frame;
    };

    void RemoveDropped(uint32_t simPlayerId, DropReason reason, StationId target);

    GameObj* mMatch;
    std::map<StationId, DropReason> mAnnounced; // what they said before they left
    std::map<StationId, DropReason> mDropped;   // their connection broke; until they are scheduled
    std::map<StationId, DropReason> mHandled;   // scheduled before their connection was seen to break
    std::vector<Destruction> mDestructions;
};
