#pragma once

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "net/core/AsyncJob.h"
#include "net/core/Listener.h"
#include "net/features/MatchInterface.h"
#include "net/features/lobby/MatchMessage.h"
#include "net/session/Session.h"

namespace Net
{

class AccountInterface;
class AdvertisementInternal;
class LeaderboardInterface;
class Matchmaker;
class MessageInternal;
class ServiceLayer;

/// Owns the match's session and its description. The advertisement feature fills the description when it
/// hosts or joins, and hands over what the session has to tell.
///
/// The host publishes a change by counting it; the next step sends the description, however much has changed.
/// Listeners may do anything, so the description may be gone after each event.
class MatchInternal : public MatchInterface, public AsyncJob, private MessageListener
{
public:
    static MatchInternal& Get();

    /// All made before it, and outliving it.
    struct Neighbours
    {
        ServiceLayer& services;
        SessionManager& sessions;
        AccountInterface& account;
        LeaderboardInterface& leaderboards;
        AdvertisementInternal& advertisements;
        MessageInternal& messages;
    };

    explicit MatchInternal(const Neighbours& neighbours);
    /// Says goodbye to the other stations. The listeners hear nothing.
    ~MatchInternal() override;

    bool GetMatchInfo(MatchInfo& match) override;
    void GetPlayers(std::vector<PlayerInfo>& players) override;
    bool GetPlayer(UserId user, PlayerInfo& player) override;
    bool GetStation(StationId id, StationInfo& station) override;
    bool GetStationOfPlayer(UserId user, StationInfo& station) override;
    bool GetLocalStation(StationInfo& station) override { return GetStation(GetLocalStationID(), station); }

    void RequestSlot(UserId user, uint32_t slot, const SlotPreferences& preferences) override;
    void SetReady(UserId user, bool ready) override;
    void ReplyToSwap(uint32_t request, SwapReply reply, const SlotPreferences& preferences) override;
    void ReportStationValue(uint16_t value) override;

    void SetMatchType(uint32_t type) override;
    void SetText(const std::u16string& text) override;
    void SetKey(const std::string& key) override;
    void SetMaxPlayers(uint32_t count) override;
    SlotInfo::Type SetSlot(uint32_t slot, SlotInfo::Type type, uint8_t team, uint8_t side, uint8_t army,
                           uint8_t rankLevel, const ByteVector* customData) override;
    bool SwapSlots(uint32_t a, uint32_t b) override;
    void KickStation(StationId station, uint32_t reason, const std::string& message) override;
    void SetMatchState(AdvertisementInfo::State state) override;
    void SetVisible(bool visible) override;

    void SetJoinable(bool joinable) override { mIsJoinable = joinable; }
    void SetMoveSlotBehavior(std::unique_ptr<MoveSlotBehavior> behavior) override;
    void SetUpdateSlotRankBehavior(std::unique_ptr<UpdateSlotRankBehavior> behavior) override;

    void Disconnect() override;
    bool IsIdle() override { return !IsJoining() && !IsDisconnecting() && !IsSessionConnected(); }
    bool IsJoining() override;
    bool IsConnected() override { return !IsJoining() && !IsDisconnecting() && IsSessionConnected(); }
    bool IsDisconnecting() override;
    bool IsHost() override;
    bool WasLeftBehind() override { return mSession.WasLeftBehind(); }

    bool ReportMatchResults(int controller, const MatchResults& results) override;
    void SendChatToPlayer(UserId user, MatchChatKind kind, const std::u16string& text) override;
    void SendChatToAll(MatchChatKind kind, const std::u16string& text) override;

    bool Step() override;

    // For the other features.

    /// It takes itself off before it goes.
    void AddMatchmaker(Matchmaker& matchmaker) { mMatchmakers.push_back(&matchmaker); }
    void RemoveMatchmaker(Matchmaker& matchmaker) { std::erase(mMatchmakers, &matchmaker); }
    std::vector<Matchmaker*> GetMatchmakers() const { return mMatchmakers; }

    /// Whether the user could come to the match with this id and password.
    bool ValidateInvitation(uint64_t matchId, UserId user, const std::u16string& password);

    /// How far away the players of a game are, be it this one or a listed one.
    void FillPings(AdvertisementInfo& game);

    // For the jobs that host and join.

    Session& GetSession() { return mSession; }
    /// Null outside a match.
    MatchInfo* GetDescription() { return mMatch ? &*mMatch : nullptr; }
    /// Begins a match, with a session that has forgotten everything.
    void CreateMatchInfo(MatchInfo match);
    /// Ends it at once, and tells no other station.
    void PeerRemoveAll();
    /// This station's join data. False while no profile is selected.
    bool CreatePeerAddInfo(const std::u16string& password, const std::vector<JoinPingResult>& pings,
                           ByteVector& bytes);
    /// From now on the service is to hear when this station leaves.
    void OnJoinAdvertisementSuccess();

    // What the session tells.
    void OnPeerAdded(const NewPeerAcceptedEventEx& event);
    void OnPeerRemoved(StationId id, const SessionOperationInfo& reason);
    void OnHostMigration(const PeerHostMigrationEvent& event);

private:
    class DisconnectAsync;

    struct JoinValidator : Session::ConnectionCallback
    {
        explicit JoinValidator(MatchInternal& owner) : lobby(owner) {}
        bool ValidateCustomData(const ByteVector& customData, SessionOperationInfo& refusal) override;
        MatchInternal& lobby;
    };

    // MatchInternal.cpp: the description
    bool IsSessionConnected() { return mSession.GetState() == Session::State::Connected; }
    bool IsSessionAlive()
    {
        return IsSessionConnected() || mSession.GetState() == Session::State::Connecting;
    }
    bool HostsMatch() { return mMatch && IsHost(); }
    StationId GetLocalStationID() const { return StationId(mSession.GetLocalPeerID()); }
    StationId GetHostStationID() const { return StationId(mSession.GetHostPeerID()); }
    UserId GetLocalUserID();
    PlayerInfo WithSlot(PlayerInfo player) const;
    StationInfo WithSlots(StationInfo station) const;
    void MarkStations();
    /// True when a player has become reachable or unreachable.
    bool RereadHostPings();
    void Publish();
    void AnnounceChange();
    void RemoveDanglingStations();

    // MatchInternalSlots.cpp: who sits where
    void UpdateSlotInfo();
    void PlacePlayer(PlayerInfo& player);
    void SeatHost();
    SlotInfo* FindFreeSlot(UserId user);
    void Assign(SlotInfo& slot, PlayerInfo* player, const SlotPreferences& preferences);
    void UpdateSlotRank(SlotInfo& slot);
    void StartSwap(const SlotInfo& source, const SlotInfo& target, const SlotPreferences& preferences);
    bool ExecuteSwap(const SwapRequest& request, const SlotPreferences& replierPreferences);

    // MatchInternalMessages.cpp: what stations tell each other
    /// The local station hears it before this returns.
    void SendToStation(StationId station, const ByteVector& message);
    void SendToHost(const ByteVector& message) { SendToStation(GetHostStationID(), message); }
    void OnMessageEvent(const MessageEvent& event) override;
    void Handle(StationId sender, MatchMessage::Kind kind, ByteReader& reader);
    bool SpeaksFor(StationId sender, UserId user);
    void OnDescription(ByteReader& reader);
    void AnnouncePlayers(const MatchInfo& previous);
    void On(StationId sender, const MatchMessage::Chat& chat);
    void On(StationId sender, const MatchMessage::PlayerReadyRequest& request);
    void On(StationId sender, const MatchMessage::PlayerSlotRequest& request);
    void On(StationId sender, const SwapRequest& request);
    void On(StationId sender, const MatchMessage::MatchInfoAck& ack);
    void On(StationId sender, const MatchMessage::SwapReplyToHost& reply);
    void On(StationId sender, const MatchMessage::SwapReplyToPlayer& reply);
    void On(StationId sender, const MatchMessage::StationValue& report);

    // MatchInternalPeers.cpp: who comes and goes
    /// Empty: the station may join.
    std::optional<SessionOperationInfo> FindRefusal(const JoinData& data);
    void StoreJoinData(const JoinData& data);
    std::u16string MakeUniqueName(const std::u16string& name) const;
    void RemoveStation(StationId id, const SessionOperationInfo& reason);
    void RemovePlayers(const StationInfo& station, RemovedPlayerInfo how);
    void AnnounceRemoval(const RemovedPlayerInfo& removed);
    bool TakeOverHosting(StationId local);
    void LeaveMatchInternal();
    void DestroyMatchInfo();

    ServiceLayer& mServices;
    AccountInterface& mAccount;
    LeaderboardInterface& mLeaderboards;
    AdvertisementInternal& mAdvertisements;
    MessageInternal& mMessages;
    JoinValidator mValidator{*this};
    Session mSession;
    std::vector<Matchmaker*> mMatchmakers;
    std::unique_ptr<MoveSlotBehavior> mMoveSlot = std::make_unique<DefaultMoveSlotBehavior>();
    std::unique_ptr<UpdateSlotRankBehavior> mSlotRank = std::make_unique<DefaultUpdateSlotRankBehavior>();

    /// The description, and what lasts exactly as long.
    struct Match : MatchInfo
    {
        explicit Match(MatchInfo description) : MatchInfo(std::move(description)) {}

        MatchInfo announced;     // as the listeners know it
        bool hasChanged = false; // since then
        SwapTable<SwapRequest> swaps;
        std::set<UserId> gone; // whose removal the listeners have heard of
        bool mustLeaveService = false;
    };
    std::optional<Match> mMatch;

    std::vector<StationId> mPeers; // that the session has let in, in that order
    uint32_t mLastSwapId = 0;
    bool mIsJoinable = true;
};

}
