#include "match/SessionLink.h"

#include "kits/fault/Fault.h"

using Net::SendMode;

SessionLink::SessionLink(Net::SessionManager& manager, const std::string& version)
    : mVersion(version.begin(), version.end()), mSession(manager, this)
{}

bool SessionLink::Host(std::uint64_t sessionId)
{
    return mSession.Host(sessionId, "", mVersion);
}

bool SessionLink::Join(std::uint64_t sessionId, const std::string& address)
{
    return mSession.Connect(sessionId, address, {}, mVersion);
}

void SessionLink::Update()
{
    while (const std::optional<Net::SessionEvent> event = mSession.GetEvent())
    {
        std::visit([this](const auto& told) { On(told); }, *event);
    }
}

bool SessionLink::ValidateCustomData(const ByteVector& customData, Net::SessionOperationInfo& refusal)
{
    constexpr int otherVersion = 110, matchRuns = 111;
    const bool isSame = customData == mVersion;
    refusal = isSame ? Net::SessionOperationInfo{matchRuns, "the match has begun"}
                     : Net::SessionOperationInfo{otherVersion, "another version of the game"};
    return isSame && !mIsClosed;
}

bool SessionLink::SendToAll(std::uint32_t channel, Payload payload)
{
    constexpr Net::PeerId everybody = 0;
    return mSession.SendData(SendMode::ReliableSequenced, everybody, channel, payload);
}

bool SessionLink::SendTo(StationId station, std::uint32_t channel, Payload payload)
{
    return HasStation(station) &&
           mSession.SendData(SendMode::ReliableSequenced, Net::PeerId(station), channel, payload);
}

void SessionLink::Kick(StationId station, const std::string& reason)
{
    if (mSession.IsHost() && HasStation(station))
    {
        mSession.KickOut(Net::PeerId(station), {int(Cause::Kicked), reason});
    }
}

void SessionLink::Disconnect()
{
    if (IsConnected())
    {
        mSession.Disconnect({int(Cause::Left), "left"});
    }
}

void SessionLink::On(const Net::NewPeerAcceptedEventEx& event)
{
    const auto station = StationId(event.peer.id);
    mStations.insert(std::lower_bound(mStations.begin(), mStations.end(), station), station);
    if (event.peer.isLocal)
    {
        mLocalStation = station;
    }
    dbTimeStampedTracefAux("NET -- station %I64x is in the session", std::uint64_t(station));
}

void SessionLink::On(const Net::PeerDisconnectionEvent& event)
{
    const auto station = StationId(event.peer.id);
    dbTimeStampedTracefAux("NET -- station %I64x has left the session, %d: %s", std::uint64_t(station),
                           event.reason.code, event.reason.text);
    std::erase(mStations, station);
    const Cause cause = event.reason.code == int(Cause::Left)     ? Cause::Left
                        : event.reason.code == int(Cause::Kicked) ? Cause::Kicked
                                                                  : Cause::ConnectionLost;
    TellStationLeft(station, event.peer.isLocal, cause);
    if (event.peer.isLocal)
    {
        mLocalStation = StationId::None; // only now: the listeners still ask for it
        mStations.clear();
    }
}

void SessionLink::On(const Net::GameDataReceivedEvent& event)
{
    if (!event.sender.isLocal)
    {
        TellMessage(event.channel, StationId(event.sender.id), event.payload);
    }
}

void SessionLink::On(const Net::PeerHostMigrationEvent& event)
{
    dbTimeStampedTracefAux("NET -- station %d is the host now, after %d", event.newHost.id,
                           event.previousHost.id);
}

void SessionLink::On(const Net::ConnectionEvent& event)
{
    mHasFailed = event.result.code != Net::SessionOperationInfo::Success;
    if (mHasFailed)
    {
        dbTimeStampedTracefAux("NET -- no way into the session, %d: %s", event.result.code,
                               event.result.text);
    }
}
