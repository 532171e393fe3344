#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kits/fault/Fault.h"
#include "net/session/BroadcastListener.h"
#include "net/session/Peer.h"
#include "net/session/ProxyList.h"
#include "net/session/SessionEvent.h"
#include "net/session/Transport.h"

namespace Net
{

class SessionManager;

/// A game session: one host and the peers that have joined it, every one with direct lines to the others as
/// far as that is possible, and through the host where it isn't. When the host is gone, the remaining peer
/// with the lowest id takes over. What happens is told by events, which the owner takes with GetEvent.
///
/// Any thread; each call holds the network lock.
class Session : public SessionMemoryPool, private Transport::UnroutedListener
{
public:
    enum class State
    {
        Invalid,
        Disconnected,
        Connecting,
        Connected
    };

    /// To join by the host's address alone: whichever session the host shows to the local network.
    static constexpr uint64_t AnySession = ~uint64_t(0);

    /// Decides who may join.
    class ConnectionCallback : public SessionMemoryPool
    {
    public:
        virtual ~ConnectionCallback() = default;

        /// Called inside GetEvent for every new peer, this machine's own included. A joining peer is told the
        /// reason of a refusal.
        virtual bool ValidateCustomData(const ByteVector& customData, SessionOperationInfo& refusal) = 0;
    };

    /// The manager must outlive the session; the callback, too. Without a callback every peer may join.
    explicit Session(SessionManager& manager, ConnectionCallback* callback = nullptr);
    ~Session();

    /// Begins a new session. False when this one isn't disconnected, or with a `hostUrl`, which hosts have no
    /// use for. Connected once the event of this machine's own peer has been taken.
    bool Host(uint64_t sessionId, const std::string& hostUrl, ByteVector customData);

    /// Asks to join. `hostUrl`: where the host may be, one address after the other; `natAddresses`: where
    /// the other peers have answered the online service's probes. A ConnectionEvent tells the outcome, after
    /// 10 seconds at the latest.
    bool Connect(uint64_t sessionId, const std::string& hostUrl, std::vector<std::string> natAddresses,
                 ByteVector customData);

    /// After connecting to AnySession; until then everything goes through the host. Otherwise nothing.
    void LearnSessionID(uint64_t sessionId);

    /// Leaves. The session is over when the event of this machine's own peer has been taken.
    void Disconnect(const SessionOperationInfo& reason);
    /// Forgets everything at once, without a message to the peers.
    void Reset(const SessionOperationInfo& reason);
    /// Only the host can.
    bool KickOut(PeerId peer, const SessionOperationInfo& reason);

    /// Sends to one peer, or with 0 to all others. True when at least one will get it. At most 65535 bytes.
    bool SendData(SendMode mode, PeerId target, uint32_t channel, std::span<const uint8_t> data);

    /// The oldest event that waits.
    std::optional<SessionEvent> GetEvent();

    /// Whether the local network can find the session. It also needs data to show.
    void SetVisible(bool visible);
    bool IsVisible() const;
    void SetSessionData(std::span<const uint8_t> data);

    State GetState();
    uint64_t GetSessionID() const;
    bool IsHost() const;
    PeerId GetHostPeerID() const;
    PeerId GetLocalPeerID() const;
    /// Milliseconds there and back; 0 when unknown.
    uint16_t GetPeerPing(PeerId peer) const;
    /// This machine slept, or the program stood still, for so long that the others may have gone on without
    /// it, and none of them has said anything since.
    bool WasLeftBehind() const;

    /// One tick. The session manager calls it.
    void Process();

private:
    struct AddressCheck
    {
        Address address;
        int64_t start; // seconds
        PeerId peer;   // for whose sake
    };

    // Session.cpp: beginning, end, and the tick
    void Clear();
    Peer& AddLocalPeer(ByteVector customData);
    Peer* FindPeer(PeerId id) const;
    Peer* FindHost() const;
    PeerId GetNextPeerID();
    void DestroyPeer(const Peer* peer);
    void PollPeers();
    void PollTransportEvents(Peer& sender);
    void WatchOwnAbsence();
    void UpdateConnecting();
    void UpdateConnected();

    // SessionJoining.cpp: how peers find into the session and to each other
    static std::vector<Address> ParseAddressList(const std::string& list);
    void AskToJoin();
    void OnUnroutedPacket(const Address& from, Transport::ChannelId remoteId,
                          std::span<const uint8_t> message) override;
    void ProcessNewIncoming(const Address& from, Transport::ChannelId remoteId,
                            std::span<const uint8_t> message);
    void OnRequestJoin(const Address& from, Transport::ChannelId remoteId,
                       SessionMessage::RequestJoinMessage& request);
    void OnRouteCheck(const Address& from, Transport::ChannelId remoteId,
                      const SessionMessage::RouteCheckMessage& check);
    bool MayApply(const Address& from, uint64_t sessionId);
    bool IsKnownMachine(const Peer& peer, const Address& from) const;
    void AcceptRoute(Peer& peer, const Address& address, Transport::ChannelId remoteId);
    bool Admit(const NewPeerAcceptedEventEx& event);
    void Introduce(Peer& newcomer);
    void SendAddPeer(Peer& receiver, const Peer& about) const;
    void CheckAddresses(const std::string& list, PeerId peer);
    void CheckAddressSuccess(const Address& address);
    void ProcessCheckAddressList();
    SessionMessage::RouteCheckMessage MakeRouteCheck(int count) const;

    // SessionMembers.cpp: what peers tell each other, and who is gone
    void On(Peer& sender, SessionMessage::IntegrityCheckMessage& message);
    void On(Peer& sender, SessionMessage::RequestJoinResponseMessage& message);
    void On(Peer& sender, SessionMessage::AddPeerMessage& message);
    void On(Peer& sender, SessionMessage::RemovePeerMessage& message);
    void On(Peer& sender, SessionMessage::DropoutPeerMessage& message);
    void On(Peer& sender, SessionMessage::GameDataMessage& message);
    void On(Peer& sender, SessionMessage::GameVoiceMessage& message);
    void On(Peer& sender, SessionMessage::ProxyMessage& message);
    void TakeRelayed(const Peer& sender, PeerId source, std::span<const uint8_t> packet);
    void PassOn(const Peer& sender, PeerId source, PeerId target, std::span<const uint8_t> packet);
    void ProcessOutgoingProxyMessages();
    void SendToMembers(const PeerPayload& payload) const;
    void Bury(Peer& peer, const SessionOperationInfo& reason, const char* trace);
    Peer* SelectNewSessionHost();
    bool IsBetterHostThere() const;
    void SendIntegrityCheck(Peer& host);
    void HearFromHost();
    void UpdateHost();
    void UpdateMember();

    /// For what anybody can cause with a datagram: a flood of them must not fill the disk.
    template<class... A> void TraceBounded(const char* format, const A&... args)
    {
        if (MayTrace())
        {
            dbTimeStampedTracefAux(format, args...);
        }
    }
    bool MayTrace();

    SessionManager& mManager;
    Transport& mTransport;
    ConnectionCallback* mCallback;
    BroadcastListener mBroadcastListener;

    State mState = State::Disconnected, mReportedState = State::Invalid;
    uint64_t mSessionId = 0;
    bool mIsVisible = false;
    ByteVector mSessionData;
    std::vector<Address> mHostAddresses;
    std::vector<std::string> mNatAddresses;

    std::vector<std::unique_ptr<Peer>> mPeers; // this machine's own included
    Peer* mLocalPeer = nullptr;
    PeerId mLastPeerId = 0;
    std::deque<SessionEvent> mEvents;
    ProxyList mProxies;
    std::vector<AddressCheck> mAddressChecks;

    bool mHasConnectEnded = false; // the attempt to join failed: the next tick clears up
    int mIntegrityChecksLeft = 0;
    int mTracesThisSecond = 0;

    // Seconds
    int64_t mNow = 0;
    int64_t mLastTrace = 0;
    int64_t mConnectStart = 0, mLastJoinRequest = 0;
    int64_t mLastStatistics = 0;
    int64_t mLastSentToAll = 0;
    int64_t mLastAddressCheck = 0;
    int64_t mLastIntegrityCheck = 0;
    int64_t mChoiceEnd = 0; // until then a new host may turn out to be the wrong one

    int64_t mLastTick;              // seconds by the clock that runs on while the machine sleeps
    std::optional<int64_t> mReturn; // seconds: the end of an absence, until somebody is heard again
    int64_t mAbsence = 0;           // its length, seconds
};

}
