#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/ChatInterface.h"
#include "net/features/MatchInfo.h"
#include "net/features/UserStats.h"

namespace Net
{

enum class SwapReply : uint8_t
{
    Accept = 1,
    Decline = 2,
    Busy = 3
};

/// Decides what a player takes along when the host seats him or swaps two seats.
class MoveSlotBehavior
{
public:
    virtual ~MoveSlotBehavior() = default;

    /// `from`: null when the player had no seat. Preferences left at Any take the value of the new seat.
    virtual void MoveSlot(const SlotInfo* from, const SlotInfo& to, SlotPreferences& preferences) = 0;
};

/// Nothing.
class DefaultMoveSlotBehavior : public MoveSlotBehavior
{
public:
    void MoveSlot(const SlotInfo* from, const SlotInfo& to, SlotPreferences& preferences) override;
};

/// Decides which rank a seat shows.
class UpdateSlotRankBehavior
{
public:
    virtual ~UpdateSlotRankBehavior() = default;

    /// `stats`: of the seat's user. The outputs come in as the seat has them.
    virtual void UpdateSlotRank(const SlotInfo& slot, const UserStats& stats, uint8_t& level,
                                uint8_t& matchType) = 0;
};

/// The first that the user has with the seat's army.
class DefaultUpdateSlotRankBehavior : public UpdateSlotRankBehavior
{
public:
    void UpdateSlotRank(const SlotInfo& slot, const UserStats& stats, uint8_t& level,
                        uint8_t& matchType) override;
};

/// The outcome of a match as it is told to the online service.
struct MatchResults
{
    struct Player
    {
        UserId user = UserId::None;
        int32_t result = 0; // the simulation's PlayerResult
        uint8_t team = 0, race = 0;
        uint32_t simPlayerId = 0;
    };

    uint32_t scoreRecord = 0; // of the mod: seconds that the match has lasted
    std::vector<Player> players;
};

struct AddPlayerEvent : NumberedEvent<MatchEvent, 0>
{
    explicit AddPlayerEvent(PlayerInfo who) : player(std::move(who)) {}
    PlayerInfo player;
};

/// Once for each player who goes. When the local station goes, all the others come first.
struct RemovePlayerEvent : NumberedEvent<MatchEvent, 1>
{
    explicit RemovePlayerEvent(RemovedPlayerInfo who) : player(std::move(who)) {}
    RemovedPlayerInfo player;
};

/// Another player wants the local player's seat: answer with ReplyToSwap.
struct SwapSlotRequestEvent : NumberedEvent<MatchEvent, 2>
{
    explicit SwapSlotRequestEvent(SwapRequest told) : request(std::move(told)) {}
    SwapRequest request;
};

struct SwapSlotReplyEvent : NumberedEvent<MatchEvent, 3>
{
    SwapSlotReplyEvent(SwapReply told, SwapRequest to, SlotPreferences wanted)
        : NumberedEvent(told == SwapReply::Accept), reply(told), request(std::move(to)),
          preferences(std::move(wanted))
    {}
    SwapReply reply;
    SwapRequest request;
    SlotPreferences preferences; // of the player who replied
};

/// On every station, once an update at most.
struct MatchInfoUpdatedEvent : NumberedEvent<MatchEvent, 4>
{
    MatchInfoUpdatedEvent(MatchInfo before, MatchInfo now)
        : previous(std::move(before)), current(std::move(now))
    {}
    MatchInfo previous, current;
};

struct HostMigrationEvent : NumberedEvent<MatchEvent, 5>
{
    HostMigrationEvent(StationId before, StationId now, StationInfo host)
        : oldHost(before), newHost(now), station(std::move(host))
    {}
    StationId oldHost, newHost;
    StationInfo station; // the new host's
};

/// On the host: a station has seen a description.
struct MatchInfoAckEvent : NumberedEvent<MatchEvent, 6>
{
    MatchInfoAckEvent(StationId from, uint32_t seen) : station(from), changeNumber(seen) {}
    StationId station;
    uint32_t changeNumber;
};

/// The lobby of the one game that this machine hosts or has joined, from then until it leaves, the match
/// itself included. The host owns the description and sends it to all after each change; the others ask him.
/// When the host goes, another station takes over.
class MatchInterface : public NetworkMemoryPool
{
public:
    virtual ~MatchInterface() = default;

    // Copies. False without a match, or when there is no such one. Players come with their seats.

    virtual bool GetMatchInfo(MatchInfo& match) = 0;
    virtual void GetPlayers(std::vector<PlayerInfo>& players) = 0;
    virtual bool GetPlayer(UserId user, PlayerInfo& player) = 0;
    virtual bool GetStation(StationId id, StationInfo& station) = 0;
    virtual bool GetStationOfPlayer(UserId user, StationInfo& station) = 0;
    virtual bool GetLocalStation(StationInfo& station) = 0;

    // Requests to the host, each for a player of this station.

    /// One's own seat changes its values, a free one is taken, that of another player becomes a request to
    /// swap. The player is no longer ready.
    virtual void RequestSlot(UserId user, uint32_t slot, const SlotPreferences& preferences) = 0;
    virtual void SetReady(UserId user, bool ready) = 0;
    virtual void ReplyToSwap(uint32_t request, SwapReply reply, const SlotPreferences& preferences = {}) = 0;
    /// Shows on this station's seats.
    virtual void ReportStationValue(uint16_t value) = 0;

    // On the host only; elsewhere they do nothing.

    virtual void SetMatchType(uint32_t type) = 0;
    virtual void SetText(const std::u16string& text) = 0;
    virtual void SetKey(const std::string& key) = 0;
    /// Players without a seat afterwards are removed.
    virtual void SetMaxPlayers(uint32_t count) = 0;
    /// Any, and no data, keep what the seat has. Answers the type that the seat has now: the last seat for a
    /// human stays one.
    virtual SlotInfo::Type SetSlot(uint32_t slot, SlotInfo::Type type, uint8_t team, uint8_t side,
                                   uint8_t army, uint8_t rankLevel,
                                   const ByteVector* customData = nullptr) = 0;
    virtual bool SwapSlots(uint32_t a, uint32_t b) = 0;
    /// All hear the reason as RemovedPlayerInfo::detail.
    virtual void KickStation(StationId station, uint32_t reason, const std::string& message) = 0;
    virtual void SetMatchState(AdvertisementInfo::State state) = 0;
    /// Whether the lists of games show it. A new host starts hidden.
    virtual void SetVisible(bool visible) = 0;

    /// Counts whenever this station is the host.
    virtual void SetJoinable(bool joinable) = 0;
    virtual void SetMoveSlotBehavior(std::unique_ptr<MoveSlotBehavior> behavior) = 0;
    virtual void SetUpdateSlotRankBehavior(std::unique_ptr<UpdateSlotRankBehavior> behavior) = 0;

    /// Leaves the game; a few updates later the lobby is idle.
    virtual void Disconnect() = 0;

    /// Neither joining, connected nor disconnecting.
    virtual bool IsIdle() = 0;
    /// Or beginning to host.
    virtual bool IsJoining() = 0;
    virtual bool IsConnected() = 0;
    virtual bool IsDisconnecting() = 0;
    virtual bool IsHost() = 0;
    /// See Session::WasLeftBehind.
    virtual bool WasLeftBehind() = 0;

    virtual bool ReportMatchResults(int controller, const MatchResults& results) = 0;

    /// For the chat, which trims and filters: screens go through ChatInterface.
    virtual void SendChatToPlayer(UserId user, MatchChatKind kind, const std::u16string& text) = 0;
    virtual void SendChatToAll(MatchChatKind kind, const std::u16string& text) = 0;
};

}
