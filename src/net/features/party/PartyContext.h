#pragma once

#include <optional>
#include <set>
#include <vector>

#include "net/core/Listener.h"
#include "net/features/party/PartyMessage.h"
#include "net/features/party/PartySlots.h"
#include "net/session/Session.h"

namespace Net
{

class AccountInterface;
class MessageInternal;
class PartyService;

/// All that belongs to one party key: a session and, while there is a party, its description.
///
/// The host publishes a change by counting it; the next step sends the description, however much has changed.
/// Listeners may do anything, so the description may be gone after each event.
class PartyContext : private Session::ConnectionCallback
{
public:
    /// All outlive it.
    struct Neighbours
    {
        PartyService& service;
        SessionManager& sessions;
        AccountInterface& account;
        MessageInternal& messages;
    };

    PartyContext(PartyKey key, const Neighbours& neighbours);

    PartyKey GetKey() const { return mKey; }
    /// Null while there is no party.
    PartyInfo* GetInfo() { return mParty ? &*mParty : nullptr; }

    // Copies, the players with their seats. Empty when there is no such one.
    std::optional<PartyStation> GetStation(StationId id);
    std::optional<PartyStation> GetStationOfPlayer(UserId user);
    StationId GetLocalStationID() const { return StationId(mSession.GetLocalPeerID()); }

    bool IsBusy() const;
    bool IsLeaving() const;
    bool IsConnected() { return !IsBusy() && !IsLeaving() && IsSessionConnected(); }
    bool IsHost();

    void SendText(const std::u16string& text);
    void SendData(const ByteVector& data);
    void RequestSlot(const PartySlotRequestInfo& request);
    void ReplySwapSlot(uint32_t request, SwapReply reply);
    void KickStation(StationId station, uint32_t reason, const std::string& message);
    void SetMaxPlayers(uint32_t count);
    SlotInfo::Type SetSlotState(uint32_t slot, SlotInfo::Type state, uint8_t team,
                                const ByteVector* customData);

    void Step();
    /// Only what Step has just taken from this party's session is heard.
    void OnMessageEvent(const MessageEvent& event);
    /// Ends the party at once.
    void RemoveAllPeers();

    // For the jobs.

    Session& GetSession() { return mSession; }
    PartyService& GetService() { return mService; }
    bool IsSessionConnected() { return mSession.GetState() == Session::State::Connected; }
    bool IsSessionAlive()
    {
        return IsSessionConnected() || mSession.GetState() == Session::State::Connecting;
    }

    /// Begins a party, with a session that has forgotten everything.
    PartyInfo& CreatePartyInfo();
    void DestroyPartyInfo();
    /// This station's. False while no profile is selected.
    bool CreateJoinData(const std::vector<UserId>& group, ByteVector& bytes);
    /// From now on the service is to hear when this station leaves.
    void OnServiceJoinSuccess();
    /// The number of the service's job, or -1.
    int LeavePartyInternal();

    /// An event of this party, for the caller to fill.
    template<class T, class... Arguments> T MakeEvent(Arguments... arguments) const
    {
        T event(arguments...);
        event.key = mKey;
        return event;
    }

private:
    // PartyContext.cpp: the description and its changes
    bool HostsParty() { return mParty && IsHost(); }
    StationId GetHostStationID() const { return StationId(mSession.GetHostPeerID()); }
    UserId GetLocalUserID();
    PartyStation* FindStation(StationId id);
    PartyStation* FindStationOf(UserId user);
    PartyPlayer* FindPlayer(UserId user);
    void BumpChangeNumber();
    void AnnounceChange();
    void BroadcastPartyInfo();
    void AcknowledgePartyInfo();
    void AnnounceAddedStations();
    void AnnounceRemoval(const RemovedPlayerInfo& removed);

    // PartyContextPeers.cpp: who comes and goes
    bool ValidateCustomData(const ByteVector& customData, SessionOperationInfo& refusal) override;
    std::optional<SessionOperationInfo> FindRefusal(const PartyJoinData& data);
    void ProcessSessionEvent();
    void OnNewPeer(const NewPeerAcceptedEventEx& event);
    void OnPeerRemoved(StationId id, const SessionOperationInfo& reason);
    void RemoveStation(StationId id, const SessionOperationInfo& reason);
    /// Once the session is over.
    void RemoveRemainingStations(const SessionOperationInfo& reason);
    void CheckDanglingPeers();
    void OnHostMigration(const PeerHostMigrationEvent& event);

    // PartyContextMessages.cpp: what stations tell each other
    /// The local station hears it before this returns.
    void SendToStation(StationId station, const ByteVector& message);
    void Deliver(const GameDataReceivedEvent& data);
    void Handle(StationId sender, PartyMessage::Kind kind, ByteReader& reader);
    bool SpeaksFor(StationId sender, UserId user);
    NamedUserID WithName(UserId user);
    void OnPartyInfo(ByteReader& reader);
    void OnHostNotice(ByteReader& reader);
    void On(StationId sender, const NamedUserID& chat);
    void On(StationId sender, const PartyMessage::ChatData& chat);
    void On(StationId sender, const PartyMessage::PartyInfoAck& ack);
    void On(StationId sender, const PartySwapRequest& request);
    void On(StationId sender, const PartyMessage::SwapReplyToPlayer& reply);

    // PartyContextSlots.cpp: who sits where
    void UpdateSlotInfo(const PartySlotRequestInfo* request = nullptr);
    void Seat(const PartyPlayer& player, uint32_t slot);
    void SeatHost();
    void KickSeatless();
    void On(StationId sender, PartySlotRequestInfo request);
    void StartSwap(const PartySlot& source, const PartySlot& target);
    void On(StationId sender, const PartyMessage::SwapReplyToHost& reply);
    bool PerformSwap(const PartySwapRequest& request);

    const PartyKey mKey;
    PartyService& mService;
    AccountInterface& mAccount;
    MessageInternal& mMessages;
    Session mSession;

    /// The description, and what lasts exactly as long.
    struct Party : PartyInfo
    {
        PartyInfo snapshot;     // as the listeners know it
        bool hasChanged = true; // since then
        std::set<UserId> gone;  // whose removal they have heard of
        PartySwapTable swaps;
        bool needsServerLeave = false, isEnding = false;
    };
    std::optional<Party> mParty;

    std::vector<PartyJoinData> mPeers; // that the session has let in, in that order
    uint32_t mLastSwapId = 0;
    bool mIsDelivering = false;
};

}
