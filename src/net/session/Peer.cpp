#include "net/session/Peer.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/session/Compression.h"

namespace Net
{

using RouteState = Transport::ConnectionListener::State;

// Milliseconds
static constexpr std::uint32_t ResendDelay = 250; // on top of the way there and back
static constexpr std::uint32_t ResendDelayWithoutPing = 650;
static constexpr std::uint32_t AckDelay =
    150; // an acknowledgement waits so long for a message to travel with

/// Pieces up to this size are sent twice at once, in different datagrams. They are the commands of the
/// players: one that gets lost would hold up everybody's match until it is sent again.
static constexpr std::size_t MaxRepeatedSize = 512;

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

private:
    void OnPacket(std::span<const std::uint8_t> message) override { mPeer.ProcessIncomingPacket(message); }
    void OnStateChange() override
    {
        if (GetState() == RouteState::ClosedByRemote || GetState() == RouteState::TimedOut)
        {
            dbTimeStampedTracefAux("%s route %u<>%u for PeerID %u at %s",
                                   GetState() == RouteState::TimedOut ? "Lost" : "Closed by remote request",
                                   GetId(), GetRemoteId(), mPeer.id, GetAddress().ToString());
        }
    }

    Peer& mPeer;
};

PeerPayload MakePayload(ByteVector bytes, bool compress)
{
    PeerPayload payload;
    const SessionMessage::Type type = SessionMessage::PeekType(bytes);
    payload.opensRoutes =
        type == SessionMessage::Type::RequestJoin || type == SessionMessage::Type::RouteCheck;
    payload.isCompressed = compress && CompressPayload(bytes);
    payload.bytes = std::move(bytes);
    return payload;
}

Peer::Peer(Transport& transport) : mTransport(transport) {}
Peer::~Peer() = default;

void Peer::AllocateRoute(const Address& address)
{
    mRoutes.push_back(std::make_unique<Route>(*this, address));
}

void Peer::AllocateLocalRoute()
{
    AllocateRoute(mTransport.GetLocalAddress());
    mTransport.AcceptChannel(*mRoutes.back(), mRoutes.back()->GetId(), false);
}

void Peer::AcceptRoute(const Address& address, Transport::ChannelId remoteId)
{
    if (!HasRoute(address))
    {
        AllocateRoute(address);
    }
    Route& route = **std::find_if(mRoutes.begin(), mRoutes.end(),
                                  [&](const auto& candidate) { return candidate->GetAddress() == address; });
    const char* outcome = "cant accept";
    if (remoteId == 0)
    {
        outcome = "pending accept of";
    }
    else if (route.GetState() == RouteState::Opening)
    {
        mTransport.AcceptChannel(route, remoteId);
        outcome = "accepted";
    }
    dbTimeStampedTracefAux("Peer::AcceptRoute - %s route %u<>%u %s for peerID:%u", outcome, route.GetId(),
                           remoteId, address.ToString(), id);
}

bool Peer::HasRoute(const Address& address) const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(),
                       [&](const auto& route) { return route->GetAddress() == address; });
}

bool Peer::HasOpenRoute() const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(),
                       [](const auto& route) { return route->GetState() == RouteState::Open; });
}

bool Peer::HasOpenRouteTo(std::uint32_t ip) const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(), [ip](const auto& route) {
        return route->GetState() == RouteState::Open && route->GetAddress().ip == ip;
    });
}

bool Peer::HasUsableRoute() const
{
    return std::any_of(mRoutes.begin(), mRoutes.end(), [](const auto& route) {
        return route->GetState() == RouteState::Open || route->GetState() == RouteState::Opening;
    });
}

std::string Peer::GetRouteAddresses() const
{
    std::string addresses;
    for (const auto& route : mRoutes)
    {
        addresses += route->GetAddress().ToString();
    }
    return addresses;
}

std::uint16_t Peer::GetPing() const
{
    std::uint16_t ping = 0;
    for (const auto& route : mRoutes)
    {
        if (route->GetState() == RouteState::Open)
        {
            ping = std::max(ping, route->GetPing());
        }
    }
    return ping;
}

bool Peer::Send(const PeerPayload& payload, SendMode mode, ProxyList* proxies, std::size_t proxyTargets)
{
    // The host gets what it shall pass on together with its own copy.
    const bool isForHostToo = proxies && isHost && proxyTargets != 0;
    const bool isRelayed = isForHostToo || (proxies && !isHost && !HasOpenRoute());
    if (isMarkedForDeath || payload.bytes.empty() || (!isRelayed && !HasUsableRoute()))
    {
        return false;
    }
    const bool isReliable = mode == SendMode::ReliableSequenced || mode == SendMode::Reliable;
    std::uint8_t flags = payload.isCompressed ? PeerHeader::Compressed : 0;
    flags |= isReliable ? PeerHeader::Reliable : 0;
    flags |= mode == SendMode::ReliableSequenced || mode == SendMode::Sequenced ? PeerHeader::Sequenced : 0;

    std::vector<std::span<const std::uint8_t>> pieces = {payload.bytes};
    if (isReliable && !payload.opensRoutes) // strangers understand whole messages only
    {
        std::size_t overhead = PeerHeader::Size;
        if (isRelayed)
        {
            // With very many targets the list is cut into several messages, so that pieces don't get tiny.
            for (std::size_t targets = std::max<std::size_t>(proxyTargets, 1);
                 (overhead = ProxyList::GetOverhead(targets)) > Transport::MaxPayload / 2; --targets)
            {}
        }
        pieces = SplitEqually(payload.bytes, Transport::MaxPayload - overhead);
    }
    if (pieces.size() > 1)
    {
        flags |= PeerHeader::Sequenced | PeerHeader::Segment;
    }

    const std::uint32_t now = GetElapsedMilliseconds();
    for (const std::span<const std::uint8_t>& bytes : pieces)
    {
        PeerHeader header;
        header.flags = flags;
        if (pieces.size() > 1 && &bytes == &pieces.back())
        {
            header.flags |= PeerHeader::LastSegment;
        }
        header.sequence = mSendWindow.TakeNumber(flags);
        const bool isSent = isRelayed || HasOpenRoute() || payload.opensRoutes;
        if (!isForHostToo)
        {
            Transmit(header, bytes, payload.opensRoutes);
        }
        if (isRelayed)
        {
            mReceiveWindow.Acknowledge(header);
            proxies->Add({id, header, {bytes.begin(), bytes.end()}});
        }
        if (isReliable)
        {
            SendWindow::Piece piece;
            piece.header = header;
            piece.bytes.assign(bytes.begin(), bytes.end());
            piece.mayRelay = proxies && !isHost;
            piece.opensRoutes = payload.opensRoutes;
            piece.needsRepeat = !isRelayed && bytes.size() <= MaxRepeatedSize;
            piece.flushCount = mTransport.GetFlushCount();
            piece.firstSent = piece.lastSent = now;
            piece.sendCount = isSent;
            mSendWindow.Keep(std::move(piece));
        }
    }
    return true;
}

void Peer::SendNudge()
{
    Send(MakePayload(SessionMessage::NudgeMessage(), false), SendMode::Unreliable);
}

bool Peer::SendRaw(std::span<const std::uint8_t> message)
{
    if (isMarkedForDeath || !HasOpenRoute())
    {
        return false;
    }
    for (const auto& route : mRoutes)
    {
        if (route->GetState() == RouteState::Open)
        {
            mTransport.SendTo(*route, message);
        }
    }
    return true;
}

/// Over every open route. Routes that haven't answered yet get only what may make them answer.
void Peer::Transmit(PeerHeader& header, std::span<const std::uint8_t> bytes, bool opensRoutes)
{
    mPacket.clear();
    for (const auto& route : mRoutes)
    {
        if (route->GetState() == RouteState::Open ||
            (opensRoutes && route->GetState() == RouteState::Opening))
        {
            if (mPacket.empty())
            {
                mReceiveWindow.Acknowledge(header);
                header.Write(mPacket);
                mPacket.insert(mPacket.end(), bytes.begin(), bytes.end());
                mLastSent = GetElapsedMilliseconds();
            }
            mTransport.SendTo(*route, mPacket);
        }
    }
}

void Peer::Process(ProxyList& proxies)
{
    const std::uint32_t now = GetElapsedMilliseconds();
    const std::uint16_t ping = mSendWindow.GetPieces().empty() ? 0 : GetPing();
    const std::uint32_t timeout = ping != 0 ? ping + ResendDelay : ResendDelayWithoutPing;
    for (SendWindow::Piece& piece : mSendWindow.GetPieces())
    {
        if (piece.sendCount == 0 ? HasOpenRoute() : now - piece.lastSent > timeout)
        {
            Resend(piece, now, proxies);
        }
        else if (piece.needsRepeat && piece.flushCount != mTransport.GetFlushCount())
        {
            piece.needsRepeat = false;
            Transmit(piece.header, piece.bytes, piece.opensRoutes);
        }
    }
    if (mReceiveWindow.OwesAcknowledgement() && now - mLastSent > AckDelay)
    {
        SendAcknowledgements(proxies);
    }
}

void Peer::Resend(SendWindow::Piece& piece, std::uint32_t now, ProxyList& proxies)
{
    Transmit(piece.header, piece.bytes, piece.opensRoutes);
    if (piece.mayRelay && !HasOpenRoute())
    {
        mReceiveWindow.Acknowledge(piece.header);
        proxies.Add({id, piece.header, piece.bytes});
    }
    piece.needsRepeat = false;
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
        PeerHeader header;
        header.flags = PeerHeader::AckOnly;
        if (HasOpenRoute())
        {
            Transmit(header, {}, false);
        }
        else
        {
            mReceiveWindow.Acknowledge(header);
            proxies.Add({id, header, {}});
            mLastSent = GetElapsedMilliseconds();
        }
    } while (mReceiveWindow.OwesAcknowledgement());
}

void Peer::ProcessIncomingPacket(std::span<const std::uint8_t> packet)
{
    if (isMarkedForDeath)
    {
        return;
    }
    std::vector<ByteVector> payloads;
    PeerHeader header;
    if (SessionMessage::PeekType(packet) == SessionMessage::Type::Proxy)
    {
        payloads.emplace_back(packet.begin(), packet.end());
    }
    else if (header.Read(packet))
    {
        mSendWindow.TakeAcknowledgements(header, GetElapsedMilliseconds());
        mReceiveWindow.Take(header, packet.subspan(PeerHeader::Size), payloads);
    }
    for (const ByteVector& payload : payloads)
    {
        SessionMessage::PeerMessage message;
        if (SessionMessage::Read(message, payload))
        {
            mMessages.push_back(std::move(message));
        }
    }
}

std::vector<SessionMessage::PeerMessage> Peer::TakeMessages()
{
    return std::exchange(mMessages, {});
}

void Peer::LogStatus() const
{
    const SendWindow::RoundTrips& trips = mSendWindow.GetRoundTrips();
    const std::uint32_t kept = mSendWindow.GetKeptCount();
    const double delivered = kept != 0 ? 100.0 * kept / (kept + mResendCount) : 100.0;
    const bool isConnected = HasOpenRoute();
    dbTimeStampedTracefAux("%s%sPeerID %u %s ack=%3u (%3ums~%u) unack=%3u, retry=%3u, highwaterOOS=%u @%s "
                           "(ping=%dms) %.2f%%, pending=%d, dead=%d",
                           isLocal ? "local " : "      ", isHost ? "host " : "     ", id,
                           isConnected ? "CONN" : "PROX", trips.count, trips.average, trips.deviation,
                           mSendWindow.GetPieceCount(), mResendCount, mReceiveWindow.GetMostWaiting(),
                           isConnected ? GetRouteAddresses() : addressList, GetPing(), delivered, isPending,
                           isMarkedForDeath);
}

}
