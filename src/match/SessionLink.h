#pragma once

#include "match/lockstep/PeerLink.h"
#include "net/features/MessageInternal.h"
#include "net/session/Session.h"

#include <set>

/// A networked match over a game session. Somebody hosts it, the others join; when the host goes, another
/// station takes over.
class SessionLink : public PeerLink, private Net::Session::ConnectionCallback
{
public:
    /// Both must outlive it. Its messages are those of the network's channels, and counted there. Only those
    /// who come with the same version are let in.
    SessionLink(Net::SessionManager& manager, Net::MessageInternal& messages, const std::string& version);
    ~SessionLink() override;

    /// Takes over what the session has to tell, and tells the listeners. Once per frame.
    void Update();

    bool Host(std::uint64_t sessionId);

    /// From now on the local network can find the hosted session under this name, until it is closed.
    void Show(const std::string& name);

    /// address: of the host, as Net::Address writes it.
    bool Join(std::uint64_t sessionId, const std::string& address);

    /// Joins as soon as the local network shows a session of this name.
    void JoinWhenFound(const std::string& name) { mWantedName = name; }

    /// The attempt to host or join is over, and it failed.
    bool HasFailed() const { return mHasFailed; }
    bool IsHost() const { return mSession.IsHost(); }

    /// Nobody else may join.
    void Close();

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
    void On(const Net::SessionFoundEvent& event);
    void On(const Net::GameVoiceReceivedEvent&) {}

    Net::MessageInternal& mMessages;
    const ByteVector mVersion;
    Net::Session mSession;
    StationId mLocalStation = StationId::None; // as long as the session lasts
    std::vector<StationId> mStations;
    std::set<StationId> mDeserted; // had to go, but there was no host who could remove them
    std::string mWantedName;       // empty: none
    bool mHasFailed = false, mIsClosed = false;
};
