#include "net/session/Peer.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/session/Compression.h"

namespace Net
{

using RouteState = Transport::ConnectionListener::State;

namespace
{
// Milliseconds
constexpr uint32_t ResendDelay = 250; // on top of the round trip

constexpr uint32_t ResendDelayWithoutPing = 650;
constexpr uint32_t AckDelay = 150; // waits for a message that could carry it

/// No machine has so many addresses, and all peers share 255 channels.
constexpr size_t MaxRoutes = 16;

/// Resends in one tick, oldest first: a peer that acknowledges nothing gets no growing flood.
constexpr int MaxResendsAtOnce = 8;
}

class Peer::Route : public Transport::ConnectionListener, public SessionMemoryPool
{
public:
    Route(Peer& peer, const Address& address) : mPeer(peer)
    {
        peer.mTransport.Open(*this, address);
        dbTimeStampedTracefAux("Allocated route ID=%u for PeerID %u at %s", GetId(), peer.id,
                               address.ToString());
    }
    ~Route() override
    {
        dbTimeStampedTracefAux("Deallocated route ID=%u for PeerID %u at %s", GetId(), mPeer.id,
                               GetAddress().ToString());
        mPeer.mTransport.Close(*this);
    }

    bool IsUsable() const { return GetState() == RouteState::Open || GetState() == RouteState::Opening; }

private:
    void OnPacket(std::span<const uint8_t> message) override { mPeer.ProcessIncomingPacket(message); }
    void OnStateChange() override
    {
        if (GetState() == RouteState::Closed || GetState() == RouteState::ClosedByRemote)
        {
            dbTimeStampedTracefAux(GetState() == RouteState::Closed
                                       ? "Closed route %u<>%u for PeerID %u at %s"
                                       : "Closed route %u<>%u by remote request for PeerID %u at %s",
                                   GetId(), GetRemoteId(), mPeer.id, GetAddress().ToString());
        }
    }

    Peer& mPeer;
};

PeerPayload MakePayload(ByteVector bytes, bool compress)
{
    PeerPayload payload;
    const SessionMessage::Type type = SessionMessage::PeekType(bytes);
    payload.isIntroduction =
        type == SessionMessage::Type::RequestJoin || type == SessionMessage::Type::RouteCheck;
    payload.isCompressed = compress && CompressPayload(bytes);
    if (!bytes.empty())
    {
        payload.bytes = std::make_shared<const ByteVector>(std::move(bytes));
    }
    return payload;
}

Peer::Peer(Transport& transport) : mTransport(transport) {}
Peer::~Peer() = default;

Peer::Route* Peer::FindRoute(const Address& address) const
{
    const auto found = std::find_if(mRoutes.begin(), mRoutes.end(),
                                    [&](const auto& route) { return route->GetAddress() == address; });
    return found == mRoutes.end() ? nullptr : found->get();
}

void Peer::AllocateRoute(const Address& address)
{
    if (mRoutes.size() == MaxRoutes)
    {
        return;
    }
    auto route = std::make_unique<Route>(*this, address);
    if (route->GetState() == RouteState::Opening)
    {
        mRoutes.push_back(std::move(route));
    }
}

void Peer::AllocateLocalRoute()
{
    AllocateRoute(mTransport.GetLocalAddress());
    if (!mRoutes.empty())
    {
        mTransport.AcceptChannel(*mRoutes.back(), mRoutes.back()->GetId(), false);
    }
}

void Peer::AcceptRoute(const Address& address, Transport::ChannelId remoteId)
{
    if (!HasRoute(address))
    {
        AllocateRoute(address);
    }
    Route* route = FindRoute(address);
    if (!route)
    {
        return;
    }
    if (remoteId == 0)
    {
        dbTimeStampedTracefAux("Peer::AcceptRoute - route %u<>%u pending accept @ %s for peerID:%u",
                               route->GetId(), remoteId, address.ToString(), id);
    }
    else if (route->GetState() == RouteState::Opening)
    {
        mTransport.AcceptChannel(*route, remoteId);
        dbTimeStampedTracefAux("Peer::AcceptRoute - accepted route %u<>%u %s for peerID:%u", route->GetId(),
                               remoteId, address.ToString(), id);
    }
    else
    {
        dbTimeStampedTracefAux(
            "Peer::AcceptRoute - cant accept route %u<>%u %s for peerID:%u (its in state %d)", route->GetId(),
            remoteId, address.ToString(), id, int(route->GetState()));
    }
}

bool Peer::HasOpenRoute() const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(),
                       [](const auto& route) { return route->GetState() == RouteState::Open; });
}

bool Peer::HasOpenRouteTo(uint32_t ip) const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(), [ip](const auto& route) {
        return route->GetState() == RouteState::Open && route->GetAddress().ip == ip;
    });
}

bool Peer::HasUsableRoute() const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(), [](const auto& route) { return route->IsUsable(); });
}

bool Peer::WasClosedByRemote() const
{
    return !HasOpenRoute() && std::any_of(mRoutes.begin(), mRoutes.end(), [](const auto& route) {
        return route->GetState() == RouteState::ClosedByRemote;
    });
}

std::string Peer::GetAddressList() const
{
    std::string addresses;
    for (const auto& route : mRoutes)
    {
        addresses += route->GetAddress().ToString();
    }
    return addresses;
}

uint16_t Peer::GetPing() const
{
    uint16_t ping = 0;
    for (const auto& route : mRoutes)
    {
        if (route->GetState() == RouteState::Open)
        {
            ping = std::max(ping, route->GetPing());
        }
    }
    return ping;
}

/// Into pieces that fit into one datagram each. `proxyTargets`: 0 when they go directly.
std::vector<std::span<const uint8_t>> Peer::Split(const PeerPayload& payload, size_t proxyTargets)
{
    size_t overhead = PeerHeader::Size;
    for (; proxyTargets != 0; --proxyTargets)
    {
        overhead = ProxyList::GetOverhead(proxyTargets);
        if (overhead <= Transport::MaxPayload / 2)
        {
            break; // with more targets than that, several messages are better than tiny pieces
        }
    }
    return SplitEqually(*payload.bytes, Transport::MaxPayload - overhead);
}

bool Peer::Send(const PeerPayload& payload, SendMode mode, ProxyList* proxies, size_t proxyTargets)
{
    // The messages that the host is to relay travel together with its own copy.
    const bool isForHostToo = proxies && isHost && proxyTargets != 0;
    const bool isRelayed = isForHostToo || (proxies && !isHost && !HasOpenRoute());
    if (isMarkedForDeath || !payload.bytes || (!isRelayed && !HasUsableRoute()))
    {
        return false;
    }
    const bool isReliable = mode == SendMode::ReliableSequenced || mode == SendMode::Reliable;
    uint8_t flags = payload.isCompressed ? PeerHeader::Compressed : 0;
    flags |= isReliable ? PeerHeader::Reliable : 0;
    flags |= mode == SendMode::ReliableSequenced || mode == SendMode::Sequenced ? PeerHeader::Sequenced : 0;

    std::vector<std::span<const uint8_t>> pieces = {*payload.bytes};
    if (isReliable && !payload.isIntroduction)
    {
        pieces = Split(payload, isRelayed ? std::max<size_t>(proxyTargets, 1) : 0);
    }
    if (pieces.size() > 1)
    {
        flags |= PeerHeader::Sequenced | PeerHeader::Segment;
    }

    const uint32_t now = GetElapsedMilliseconds();
    SendWindow::Piece piece;
    piece.payload = payload.bytes;
    piece.mayRelay = proxies && !isHost;
    piece.firstSent = piece.lastSent = now;
    piece.sendCount = 1;
    for (size_t i = 0; i < pieces.size(); ++i)
    {
        const bool isLastOfMany = i != 0 && i + 1 == pieces.size();
        piece.header.flags = flags | (isLastOfMany ? PeerHeader::LastSegment : 0);
        piece.header.sequence = mSendWindow.TakeNumber(flags);
        piece.bytes = pieces[i];
        Transmit(piece, !isForHostToo, isRelayed ? proxies : nullptr);
        if (isReliable)
        {
            mSendWindow.Keep(piece);
        }
    }
    return true;
}

void Peer::SendNudge()
{
    Send(MakePayload(SessionMessage::NudgeMessage(), false), SendMode::Unreliable);
}

bool Peer::SendRaw(std::span<const uint8_t> message)
{
    if (isMarkedForDeath || !HasOpenRoute())
    {
        return false;
    }
    for (const auto& route : mRoutes)
    {
        if (route->IsUsable())
        {
            mTransport.SendTo(*route, message);
        }
    }
    return true;
}

/// Directly over every route that is open or opening, and with `proxies` through the host as well. All copies
/// carry the same acknowledgement: any of them may be the one that arrives.
void Peer::Transmit(SendWindow::Piece& piece, bool isDirect, ProxyList* proxies)
{
    isDirect = isDirect && HasUsableRoute();
    if (!isDirect && !proxies)
    {
        return;
    }
    mReceiveWindow.Acknowledge(piece.header);
    mLastSent = GetElapsedMilliseconds();
    if (isDirect)
    {
        mPacket.clear();
        piece.header.Write(mPacket);
        mPacket.insert(mPacket.end(), piece.bytes.begin(), piece.bytes.end());
        for (const auto& route : mRoutes)
        {
            if (route->IsUsable())
            {
                mTransport.SendTo(*route, mPacket);
            }
        }
    }
    if (proxies)
    {
        proxies->Add({id, piece.header, {piece.bytes.begin(), piece.bytes.end()}});
    }
}

void Peer::Process(uint32_t now, ProxyList& proxies)
{
    RetransmitUnacked(now, proxies);
    if (mReceiveWindow.OwesAcknowledgement() && now - mLastSent > AckDelay)
    {
        SendAcknowledgements(proxies);
    }
}

void Peer::RetransmitUnacked(uint32_t now, ProxyList& proxies)
{
    const uint32_t delay = GetResendDelay();
    int resends = 0;
    for (SendWindow::Piece& piece : mSendWindow.GetPieces())
    {
        if (resends < MaxResendsAtOnce && now - piece.lastSent > delay)
        {
            Resend(piece, now, proxies);
            ++resends;
        }
    }
}

uint32_t Peer::GetResendDelay() const
{
    uint16_t ping = 0;
    for (const auto& route : mRoutes)
    {
        ping = route->IsUsable() ? std::max(ping, route->GetPing()) : ping;
    }
    return ping != 0 ? ping + ResendDelay : ResendDelayWithoutPing;
}

void Peer::Resend(SendWindow::Piece& piece, uint32_t now, ProxyList& proxies)
{
    Transmit(piece, true, piece.mayRelay && !HasOpenRoute() ? &proxies : nullptr);
    piece.lastSent = now;
    ++mResendCount;
    if ((++piece.sendCount & 15) == 15)
    {
        dbTimeStampedTracefAux(
            "Peer::RetransmitUnacked, bad connectivity to peerID:%u, packet unacked after %d tries", id,
            piece.sendCount);
    }
}

void Peer::SendAcknowledgements(ProxyList& proxies)
{
    do
    {
        SendWindow::Piece piece;
        piece.header.flags = PeerHeader::AckOnly;
        Transmit(piece, true, HasOpenRoute() ? nullptr : &proxies);
    } while (mReceiveWindow.OwesAcknowledgement());
}

void Peer::ProcessIncomingPacket(std::span<const uint8_t> packet)
{
    if (isMarkedForDeath)
    {
        return;
    }
    lastHeard = GetSteadySeconds();
    PeerHeader header;
    if (SessionMessage::PeekType(packet) == SessionMessage::Type::Proxy)
    {
        ParseSessionMessage(packet);
    }
    else if (header.Read(packet))
    {
        mSendWindow.TakeAcknowledgements(header, GetElapsedMilliseconds());
        std::vector<ByteVector> payloads;
        mReceiveWindow.ReceivePacket(header, packet.subspan(PeerHeader::Size), payloads);
        for (const ByteVector& payload : payloads)
        {
            ParseSessionMessage(payload);
        }
    }
}

void Peer::ParseSessionMessage(std::span<const uint8_t> payload)
{
    SessionMessage::PeerMessage message;
    if (SessionMessage::Read(message, payload))
    {
        mMessages.push_back(std::move(message));
    }
}

std::vector<SessionMessage::PeerMessage> Peer::TakeMessages()
{
    return std::exchange(mMessages, {});
}

void Peer::LogStatus() const
{
    const SendWindow::RoundTrips& trips = mSendWindow.GetRoundTrips();
    const uint32_t kept = mSendWindow.GetKeptCount();
    const double delivered = kept != 0 ? 100.0 * kept / (kept + mResendCount) : 100.0;
    const char *local = isLocal ? "local " : "      ", *host = isHost ? "host " : "     ";
    if (HasOpenRoute())
    {
        dbTimeStampedTracefAux("%s%sPeerID %u CONN ack=%3u (%3ums~%u) unack=%3u, retry=%3u, highwaterOOS=%u "
                               "@%s (ping=%dms) %.2f%%, pending=%d, dead=%d",
                               local, host, id, trips.count, trips.average, trips.deviation,
                               mSendWindow.GetPieceCount(), mResendCount, mReceiveWindow.GetMostWaiting(),
                               GetAddressList(), GetPing(), delivered, isPending, isMarkedForDeath);
        return;
    }
    dbTimeStampedTracefAux("%s%sPeerID %u PROX ack=%3u (%3ums~%u) unack=%3u, retry=%3u, highwaterOOS=%u "
                           "(ip=%s), pending=%d, dead=%d",
                           local, host, id, trips.count, trips.average, trips.deviation,
                           mSendWindow.GetPieceCount(), mResendCount, mReceiveWindow.GetMostWaiting(),
                           addressList, isPending, isMarkedForDeath);
}

}
