#include "match/SessionLink.h"

#include "kits/fault/Fault.h"

namespace
{
// What the machines of a match talk about: the lobby, the load, the lock-step, the chat, and the rest.
constexpr std::uint32_t Channels[] = {dbChannel("LOBY"), dbChannel("GOBJ"), dbChannel("SYNC"),
                                      dbChannel("GMCC"), dbChannel("MODM")};
}

SessionLink::SessionLink(Net::SessionManager& manager, Net::MessageInternal& messages,
                         const std::string& version)
    : mMessages(messages), mVersion(version.begin(), version.end()), mSession(manager, this)
{
    for (const std::uint32_t channel : Channels)
    {
        mMessages.CreateChannel(channel, true, true);
    }
    mMessages.SetMatchSession(&mSession);
}

SessionLink::~SessionLink()
{
    mMessages.SetMatchSession(nullptr);
    for (const std::uint32_t channel : Channels)
    {
        mMessages.DestroyChannel(channel);
    }
}

bool SessionLink::Host(std::uint64_t sessionId)
{
    return mSession.Host(sessionId, "", mVersion);
}

void SessionLink::Show(const std::string& name)
{
    mSession.SetSessionData({reinterpret_cast<const std::uint8_t*>(name.data()), name.size()});
    mSession.SetVisible(true);
}

void SessionLink::Close()
{
    mIsClosed = true;
    mSession.SetVisible(false);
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
    return mMessages.SendToAllOnSession(mSession, channel, payload);
}

bool SessionLink::SendTo(StationId station, std::uint32_t channel, Payload payload)
{
    return HasStation(station) && mMessages.SendToPeerOnSession(mSession, channel, payload, station);
}

void SessionLink::Kick(StationId station, const std::string& reason)
{
    if (!HasStation(station) || station == mLocalStation)
    {
        return;
    }
    if (mSession.IsHost())
    {
        mSession.KickOut(Net::PeerId(station), {int(Cause::Kicked), reason});
    }
    else if (station == GetHost() || mDeserted.count(GetHost()))
    {
        dbTimeStampedTracefAux("NET -- goes on without station %I64x: %s", std::uint64_t(station), reason);
        mDeserted.insert(station);
        std::erase(mStations, station);
        TellStationLeft(station, false, Cause::Kicked);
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
    mDeserted.erase(station);
    if (event.peer.isLocal)
    {
        mDeserted.clear();
    }
    if (std::erase(mStations, station) == 0)
    {
        return; // the listeners know
    }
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
    if (!event.sender.isLocal && !mDeserted.count(StationId(event.sender.id)) && mMessages.Deliver(event))
    {
        TellMessage(event.channel, StationId(event.sender.id), event.payload);
    }
}

void SessionLink::On(const Net::SessionFoundEvent& event)
{
    const std::string name(event.sessionData.begin(), event.sessionData.end());
    if (!mWantedName.empty() && name == mWantedName && Join(event.sessionId, event.address))
    {
        mWantedName.clear();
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
