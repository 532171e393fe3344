#include "match/peers/NetworkPeers.h"

#include "match/GameObj.h"
#include "match/peers/GameObjChat.h"
#include "match/setup/GameInfo.h"

NetworkPeers::NetworkPeers(PeerLink& link, GameObj& match)
    : PeerLink::Listener(link), mMatch(match), mLoad(link, match.GetInfo()), mLag(link, match),
      mMessages(link, match)
{}

void NetworkPeers::PingTeamMate(uint64_t userId)
{
    if (mMatch.GetInfo().IsTeamMate(userId))
    {
        GameObjChat::Ping(UserId(userId));
    }
}

void NetworkPeers::OnStationLeft(StationId station, bool isLocal, PeerLink::Cause cause)
{
    if (!isLocal)
    {
        const GameInfo::PlayerSlot* player = mMatch.GetInfo().FindHuman(station);
        mMatch.OnRemoteStationDisconnected(station, player ? player->profileId : 0, int(cause));
    }
    else if (!mMatch.IsMatchOver())
    {
        mMatch.DropLocalPlayer(int(PeerLink::GetReason(cause)));
    }
}

/// A player who is logged out of the online service can't stay in the match.
void NetworkPeers::OnAccountEvent(const Net::AccountEvent& event)
{
    enum Type
    {
        Lost = 0,
        UsedElsewhere = 1,
        Connect = 2
    };
    if (event.GetType() == Lost || event.GetType() == UsedElsewhere)
    {
        mHasLostAccount = true;
        mMatch.RequestKickOut();
    }
    else if (event.GetType() == Connect && !event.success && !mHasLostAccount && !mMatch.IsMatchOver())
    {
        mMatch.OnLocalStationDisconnected();
    }
}
