#include "match/lockstep/PeerLink.h"

DropReason PeerLink::GetReason(Cause cause)
{
    switch (cause)
    {
    case Cause::ConnectionLost:
        return DropReason::ConnectionLost;
    case Cause::Kicked:
        return DropReason::Kicked;
    default:
        return DropReason::Other;
    }
}

PeerLink::Listener::Listener(PeerLink& link) : mLink(link)
{
    link.mListeners.push_back(this);
}

PeerLink::Listener::~Listener()
{
    std::replace(mLink.mListeners.begin(), mLink.mListeners.end(), this, static_cast<Listener*>(nullptr));
}

bool PeerLink::HasStation(StationId station) const
{
    const std::vector<StationId> stations = GetStations();
    return std::find(stations.begin(), stations.end(), station) != stations.end();
}

template<class F> void PeerLink::Tell(F&& call)
{
    ++mWalks;
    for (size_t i = 0; i < mListeners.size(); ++i)
    {
        if (mListeners[i])
        {
            call(*mListeners[i]);
        }
    }
    if (--mWalks == 0)
    {
        std::erase(mListeners, nullptr);
    }
}

void PeerLink::TellMessage(uint32_t channel, StationId sender, Payload payload)
{
    Tell([&](Listener& listener) { listener.OnPeerMessage(channel, sender, payload); });
}

void PeerLink::TellStationLeft(StationId station, bool isLocal, Cause cause)
{
    Tell([&](Listener& listener) { listener.OnStationLeft(station, isLocal, cause); });
}
