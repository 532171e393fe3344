#pragma once

#include <memory>
#include <string>

#include "kits/online/Nat.h"
#include "net/online/protocols/QuazalInitializer.h"
#include "net/session/Transport.h"

namespace Net
{

/// What NAT traversal needs of the session with the online service. Called under the network lock, on the
/// thread that drives the transport.
class NatSession
{
public:
    /// Gives the session, or null while there is none.
    using Finder = NatSession* (*)();

    /// With a player's profile: guests don't play.
    virtual bool IsLoggedIn() const = 0;

    /// Binds a client and registers the adapter with the client's connectivity manager.
    virtual void CreateNATTraversalClient(std::unique_ptr<Quazal::NATTransportAdapter> adapter) = 0;
    virtual Quazal::NATTraversalClient* GetNATTraversalClient() const = 0;
    /// The one that was kept, else null.
    virtual Quazal::NATTransportAdapter* GetTransportAdapter() const = 0;

    /// Empty until the service has told it.
    virtual std::string GetPublicURL() const = 0;

protected:
    ~NatSession() = default;
};

/// Lends the game's port to the online layer, so that its probes open the very way through routers that the
/// match will take. It also gives that layer its time to work, whenever the transport receives.
class NatTraversal : public Transport::EventHandler
{
public:
    /// The transport owns it from now on. The option "transportlog" with a value traces every probe.
    static void Install(Transport& transport, NatSession::Finder findSession);

    ~NatTraversal() override;

    bool HandleRawDatagram(const Address& from, std::span<const uint8_t> datagram) override;
    void Housekeeping() override;

private:
    NatTraversal(Transport& transport, NatSession::Finder findSession);

    void StartClient(NatSession& session);

    QuazalInitializer mInitializer;
    Transport& mTransport;
    const NatSession::Finder mFindSession;
    const bool mTracesProbes;
    std::unique_ptr<Quazal::LogDevice> mLogDevice;
};

/// Where others on the local network reach the game sessions of the network manager.
Quazal::StationURL GetLocalStationURL();

/// Invalid when the URL names no address and port.
Address GetStationAddress(const Quazal::StationURL& url);

}
