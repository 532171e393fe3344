#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/core/Clock.h"
#include "net/session/ProxyList.h"
#include "net/session/ReceiveWindow.h"
#include "net/session/SendWindow.h"
#include "net/session/SessionMessage.h"
#include "net/session/Transport.h"

namespace Net
{

/// A member of a session: 1 to 255, given by the host; 0 is none.
using PeerId = uint8_t;

/// How a message is delivered. Features know these numbers.
enum class SendMode : uint8_t
{
    ReliableSequenced = 0, // all of them, in order
    Reliable = 1,          // all of them, once each
    Sequenced = 2,         // some may get lost, none comes after a later one
    Unreliable = 3
};

/// A message made ready once, for any number of peers.
struct PeerPayload
{
    std::shared_ptr<const ByteVector> bytes; // none: it couldn't be written
    bool isCompressed = false;
    bool isIntroduction = false; // strangers understand whole messages only
};

/// Seals what was written.
PeerPayload MakePayload(ByteVector bytes, bool compress);

template<class Message> PeerPayload MakePayload(const Message& message, bool compress = true)
{
    ByteVector bytes;
    SessionMessage::Write(message, bytes);
    return MakePayload(std::move(bytes), compress);
}

/// One member of a session as this machine sees it, this machine's own included. Whatever the session tells a
/// member goes through here: over each of its routes, or through the host as long as none does.
class Peer : public SessionMemoryPool
{
public:
    explicit Peer(Transport& transport);
    /// Closes the routes.
    ~Peer();
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    // What the session knows of it.
    PeerId id = 0;
    bool isLocal = false;
    bool isHost = false;
    bool isPending = true;         // the feature that owns the session hasn't accepted it yet
    bool isApplicant = false;      // it asked to join, and this host hasn't admitted it yet
    bool isMarkedForDeath = false; // gone: it gets nothing any more and is not heard
    std::string addressList;       // as it announced them
    ByteVector customData;
    int64_t lastHeard = GetSteadySeconds(); // over a route or a relay; pings don't count
    std::optional<SessionMessage::IntegrityCheckMessage>
        earlyCheck; // came before we knew that we are the host

    // Routes: addresses under which it may be reached.

    /// Does nothing when the transport has no channel left, or the peer has 16 routes.
    void AllocateRoute(const Address& address);
    /// From this machine to itself.
    void AllocateLocalRoute();
    /// It can be reached there. `remoteId`: its end of the channel, or 0 while that isn't known.
    void AcceptRoute(const Address& address, Transport::ChannelId remoteId);
    bool HasRoute(const Address& address) const { return FindRoute(address); }
    /// At least one route works.
    bool HasOpenRoute() const;
    /// To any port of that machine.
    bool HasOpenRouteTo(uint32_t ip) const;
    /// At least one route works or may still come to.
    bool HasUsableRoute() const;
    /// No route works, and the other end has closed one.
    bool WasClosedByRemote() const;
    /// "WINaddr:192.168.0.7:6112;", one after the other.
    std::string GetAddressList() const;
    /// The slowest open route's; 0 without one.
    uint16_t GetPing() const;

    // Sending takes place with the next update of the transport.

    /// False when there is no way to it. `proxies`: takes what must go through the host; null when nothing
    /// may. `proxyTargets`: how many peers get the same through the host, the host itself included.
    bool Send(const PeerPayload& payload, SendMode mode, ProxyList* proxies = nullptr,
              size_t proxyTargets = 0);
    void SendNudge();
    /// Without header and number.
    bool SendRaw(std::span<const uint8_t> message);

    /// Once a tick: repeats what wasn't acknowledged and acknowledges what came. `now`: the network clock.
    void Process(uint32_t now, ProxyList& proxies);

    /// Takes a packet that comes from this peer, directly or through the host.
    void ProcessIncomingPacket(std::span<const uint8_t> packet);
    /// What it said since the last call.
    std::vector<SessionMessage::PeerMessage> TakeMessages();

    void LogStatus() const;

private:
    class Route;

    Route* FindRoute(const Address& address) const;
    static std::vector<std::span<const uint8_t>> Split(const PeerPayload& payload, size_t proxyTargets);
    void Transmit(SendWindow::Piece& piece, bool isDirect, ProxyList* proxies);
    void RetransmitUnacked(uint32_t now, ProxyList& proxies);
    uint32_t GetResendDelay() const;
    void Resend(SendWindow::Piece& piece, uint32_t now, ProxyList& proxies);
    void SendAcknowledgements(ProxyList& proxies);
    void ParseSessionMessage(std::span<const uint8_t> payload);

    Transport& mTransport;
    std::vector<std::unique_ptr<Route>> mRoutes;
    SendWindow mSendWindow;
    ReceiveWindow mReceiveWindow;
    std::vector<SessionMessage::PeerMessage> mMessages;
    ByteVector mPacket;     // what is being sent; kept for its memory
    uint32_t mLastSent = 0; // milliseconds
    uint32_t mResendCount = 0;
};

}
