#pragma once

#include "match/PeerLink.h"
#include "net/session/Session.h"

/// A networked match over a game session. Somebody hosts it, the others join; when the host goes, another
/// station takes over.
class SessionLink : public PeerLink, private Net::Session::ConnectionCallback
{
public:
    /// The manager must outlive it. Only those who come with the same version are let in.
    SessionLink(Net::SessionManager& manager, const std::string& version);

    /// Takes over what the session has to tell, and tells the listeners. Once per frame.
    void Update();

    bool Host(std::uint64_t sessionId);

    /// address: of the host, as Net::Address writes it.
    bool Join(std::uint64_t sessionId, const std::string& address);

    /// The attempt to host or join is over, and it failed.
    bool HasFailed() const { return mHasFailed; }
    bool IsHost() const { return mSession.IsHost(); }

    /// Nobody else may join.
    void Close() { mIsClosed = true; }

    bool IsConnected() const override { return mLocalStation != StationId::None; }
    StationId GetLocalStation() const override { return mLocalStation; }
    StationId GetHost() const override { return StationId(mSession.GetHostPeerID()); }
    std::vector<StationId> GetStations() const override { return mStations; }
    bool SendToAll(std::uint32_t channel, Payload payload) override;
    bool SendTo(StationId station, std::uint32_t channel, Payload payload) override;
    void Kick(StationId station, const std::string& reason) override;
    void Disconnect() override;

private:
    bool ValidateCustomData(const ByteVector& customData, Net::SessionOperationInfo& refusal) override;

    void On(const Net::NewPeerAcceptedEventEx& event);
    void On(const Net::PeerDisconnectionEvent& event);
    void On(const Net::GameDataReceivedEvent& event);
    void On(const Net::PeerHostMigrationEvent& event);
    void On(const Net::ConnectionEvent& event);
    void On(const Net::GameVoiceReceivedEvent&) {}
    void On(const Net::SessionFoundEvent&) {}

    const ByteVector mVersion;
    Net::Session mSession;
    StationId mLocalStation = StationId::None; // as long as the session lasts
    std::vector<StationId> mStations;
    bool mHasFailed = false, mIsClosed = false;
};
