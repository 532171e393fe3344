#include "match/peers/LobbyLink.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "net/core/NetworkManager.h"
#include "net/features/MatchInterface.h"
#include "net/features/MessageInterface.h"

namespace
{
// The channels of a match: loading, lock-step, chat, and everything else.
constexpr uint32_t MatchChannels[] = {dbChannel("GOBJ"), dbChannel("SYNC"), dbChannel("GMCC"),
                                      dbChannel("MODM")};
}

LobbyLink::LobbyLink(Net::NetworkManager& network, std::vector<StationId> stations)
    : MessageListener(std::vector(std::begin(MatchChannels), std::end(MatchChannels))), AsyncJob("LobbyLink"),
      mLobby(*network.GetMatchInterface()), mMessages(*network.GetMessageInterface()),
      mStations(std::move(stations))
{
    std::ranges::sort(mStations);
    mStations.erase(std::unique(mStations.begin(), mStations.end()), mStations.end());
    Net::MatchInfo match;
    mLobby.GetMatchInfo(match);
    for (const Net::StationInfo& station : match.stations)
    {
        mLocalStation = station.isLocal ? station.id : mLocalStation;
        mHost = station.isHost ? station.id : mHost;
    }
    mLobby.SetJoinable(false); // any station may become the host
    for (const uint32_t channel : MatchChannels)
    {
        mMessages.CreateChannel(channel, true, true);
    }
    network.GetFeatureDriver().StartJob(this);
}

LobbyLink::~LobbyLink()
{
    for (const uint32_t channel : MatchChannels)
    {
        mMessages.DestroyChannel(channel);
    }
}

/// Reports, once, the stations that left before there was a listener.
bool LobbyLink::Step()
{
    for (const StationId station : GetStations())
    {
        if (Net::StationInfo found; !mLobby.GetStation(station, found))
        {
            Remove(station, Cause::ConnectionLost);
        }
    }
    return false;
}

bool LobbyLink::IsConnected() const
{
    return mLocalStation != StationId::None && mLobby.IsConnected();
}

bool LobbyLink::WasLeftBehind() const
{
    return mLobby.WasLeftBehind();
}

bool LobbyLink::SendToAll(uint32_t channel, Payload payload)
{
    return mLocalStation != StationId::None && mMessages.SendToAll(channel, payload);
}

bool LobbyLink::SendTo(StationId station, uint32_t channel, Payload payload)
{
    return HasStation(station) && mMessages.SendToPeer(channel, payload, station);
}

void LobbyLink::Kick(StationId station, const std::string& reason)
{
    if (!HasStation(station) || station == mLocalStation)
    {
        return;
    }
    if (mLobby.IsHost())
    {
        mLobby.KickStation(station, 0, reason);
    }
    else if (station == mHost || !HasStation(mHost))
    {
        dbTimeStampedTracefAux("NET -- goes on without station %I64x: %s", station, reason);
        Remove(station, Cause::Kicked);
    }
}

void LobbyLink::Disconnect()
{
    if (IsConnected())
    {
        mIsLeaving = true;
        mLobby.Disconnect();
    }
}

void LobbyLink::Remove(StationId station, Cause cause)
{
    if (std::erase(mStations, station) == 0)
    {
        return; // the listeners know
    }
    const bool isLocal = station == mLocalStation;
    TellStationLeft(station, isLocal, cause);
    if (isLocal)
    {
        mLocalStation = StationId::None; // only now: the listeners still ask for it
        mStations.clear();
    }
}

void LobbyLink::OnMatchEvent(const Net::MatchEvent& event)
{
    dbTimeStampedTracefAux("GameObjController - OnMatchEvent: event type %d", event.GetType());
    if (event.As<Net::AddPlayerEvent>())
    {
        dbTimeStampedTracefAux("P2PNetworkSynchronization::OnMatchEvent() - ERROR ignoring new player");
    }
    else if (const auto* migration = event.As<Net::HostMigrationEvent>())
    {
        dbTimeStampedTracefAux("NET -- station %d is the host now, after %d", migration->newHost,
                               migration->oldHost);
        mHost = migration->newHost;
    }
    else if (const auto* removal = event.As<Net::RemovePlayerEvent>())
    {
        using enum Net::RemovedPlayerInfo::Reason;
        const Net::RemovedPlayerInfo& gone = removal->player;
        dbTimeStampedTracefAux("NET -- station %I64x has left the session, %d: %s", gone.station, gone.detail,
                               gone.message);
        const bool isOnPurpose = gone.reason != Left || (gone.station == mLocalStation && mIsLeaving);
        Remove(gone.station, gone.reason == Kicked ? Cause::Kicked
                             : isOnPurpose         ? Cause::Left
                                                   : Cause::ConnectionLost);
    }
}

void LobbyLink::OnMessageEvent(const Net::MessageEvent& event)
{
    if (event.sender != mLocalStation && HasStation(event.sender))
    {
        TellMessage(event.channel, event.sender, event.payload);
    }
}
