#include "match/NetworkPeers.h"

#include "match/GameInfo.h"
#include "match/GameObj.h"

NetworkPeers::NetworkPeers(PeerLink& link, GameObj& match)
    : Listener(link), mMatch(match), mLoad(link, match.GetInfo()), mLag(link, match), mMessages(link, match)
{}

void NetworkPeers::OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause)
{
    if (!isLocal)
    {
        const int slot = mMatch.GetInfo().FindPlayerById(station);
        const std::uint64_t userId = slot < 0 ? 0 : mMatch.GetInfo().GetPlayer(std::uint32_t(slot)).profileId;
        mMatch.OnRemoteStationDisconnected(station, userId, int(cause));
    }
    else if (!mMatch.IsMatchOver())
    {
        constexpr int leftOnPurpose = 4; // nothing else than the match's own reason
        mMatch.DropLocalPlayer(cause == PeerLink::Cause::ConnectionLost ? int(GameObj::ConnectionLost)
                               : cause == PeerLink::Cause::Kicked       ? int(GameObj::KickedOut)
                                                                        : leftOnPurpose);
    }
}
