#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"

namespace Net
{

/// Chosen by the code that registers the party.
using PartyKey = uint64_t;
inline constexpr uint64_t NoPartyId = ~uint64_t(0);

struct PartySlot
{
    uint32_t index = SlotInfo::NoIndex;
    SlotInfo::Type state = SlotInfo::Type::Human;
    UserId user = UserId::None;
    std::u16string name;
    UserId reservedFor = UserId::None; // the leader of a group that is joining
    uint8_t team = SlotPreferences::Any;
    uint16_t valueA = 0, valueB = 0, valueC = 0; // the caller's own
    ByteVector customData;
    bool isMarked = false; // not sent
    bool isFlagged = false;

    /// Open to any player, or taken by one.
    bool IsAssignable() const { return (int(state) == 0 || int(state) > 4) && reservedFor == UserId::None; }
    /// A party keeps one such seat at least.
    bool IsPlayable() const { return int(state) == 0 || int(state) == 3 || int(state) == 4; }

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PartyPlayer
{
    UserId user = UserId::None;
    StationId station = StationId::Unassigned;
    std::u16string name;
    PartySlot slot; // a copy of his seat, set when players are queried; not sent

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PartyStation
{
    StationId id = StationId::Unassigned;
    std::u16string name;
    std::string address;                  // not sent
    bool isHost = false, isLocal = false; // not sent
    std::vector<PartyPlayer> players;
    int64_t acknowledgedChange = 0; // not sent
    uint16_t stationValue = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PartyDescription
{
    uint32_t kind = 6;
    uint64_t sessionId = NoPartyId;
    PartyKey key = NoPartyId;
    std::string address;
    ByteVector customData;
    uint32_t maxPlayers = 0;
    std::vector<PartySlot> slots;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PartyInfo
{
    PartyDescription description;
    std::vector<PartyStation> stations;
    int32_t changeNumber = 1;
    // Still to be announced.
    std::vector<PartyStation> addedStations;
    std::vector<RemovedPlayerInfo> removedPlayers;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// The data that a peer brings when it joins.
struct PartyJoinData
{
    PartyStation station;
    std::vector<UserId> group; // players for one team, their leader first

    bool Write(ByteWriter& writer) const;
    /// Fails also on what no honest station sends.
    bool Read(ByteReader& reader);
};

struct PartySlotRequestInfo
{
    UserId user = UserId::None;
    std::u16string name;
    uint32_t slot = SlotInfo::NoIndex;
    uint8_t team = SlotPreferences::Any;
    ByteVector customData;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// A player wants the seat of another one, who has to agree.
struct PartySwapRequest
{
    uint32_t id = ~uint32_t(0);
    uint32_t sourceSlot = SlotInfo::NoIndex;
    UserId sourceUser = UserId::None;
    std::u16string sourceName;
    uint32_t targetSlot = SlotInfo::NoIndex;
    UserId targetUser = UserId::None;
    std::u16string targetName;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// Base of all events of the category.
struct KeyedPartyEvent : PartyEvent
{
    using PartyEvent::PartyEvent;
    PartyKey key = NoPartyId;
};

struct HostPartyEvent : NumberedEvent<KeyedPartyEvent, 0>
{
    using NumberedEvent::NumberedEvent;
    PartyDescription description;
    HostEvent::Result result = HostEvent::Result::Success;
};

using DestroyPartyEvent = NumberedEvent<KeyedPartyEvent, 1>;

struct JoinPartyEvent : NumberedEvent<KeyedPartyEvent, 2>
{
    using NumberedEvent::NumberedEvent;
    JoinEvent::Result result = JoinEvent::R_Invalid;
};

struct PartyMemberAddedEvent : NumberedEvent<KeyedPartyEvent, 4>
{
    PartyPlayer player;
};

struct PartyMemberRemovedEvent : NumberedEvent<KeyedPartyEvent, 5>
{
    RemovedPlayerInfo player;
};

struct ReceivedPartyTextEvent : NumberedEvent<KeyedPartyEvent, 7>
{
    NamedUserID sender;
    std::u16string text;
};

struct ReceivedPartyDataEvent : NumberedEvent<KeyedPartyEvent, 9>
{
    NamedUserID sender;
    ByteVector data;
};

struct PartyInfoUpdatedEvent : NumberedEvent<KeyedPartyEvent, 10>
{
    PartyInfo current, previous;
};

struct PartyInfoAckEvent : NumberedEvent<KeyedPartyEvent, 11>
{
    StationId station = StationId::Unassigned;
    int32_t changeNumber = 0;
};

struct PartySwapSlotRequestEvent : NumberedEvent<KeyedPartyEvent, 12>
{
    PartySwapRequest request;
};

struct PartySwapSlotReplyEvent : NumberedEvent<KeyedPartyEvent, 13>
{
    using NumberedEvent::NumberedEvent;
    SwapReply reply = SwapReply::Decline;
    PartySwapRequest request;
};

struct PartyHostMigrationEvent : NumberedEvent<KeyedPartyEvent, 14>
{
    StationId oldHost = StationId::Unassigned, newHost = StationId::Unassigned;
    PartyStation station; // the new host's
};

/// Small groups of players, each with a game session of its own and a host who owns its description. The
/// operations are those of a match's lobby; for a key that isn't registered they do nothing.
class PartyInterface : public NetworkMemoryPool
{
public:
    virtual ~PartyInterface() = default;

    virtual void RegisterParty(PartyKey key) = 0;
    virtual void UnregisterParty(PartyKey key) = 0;
    virtual void GetPartyKeys(std::vector<PartyKey>& keys) = 0;
    uint64_t GetNullID(PartyKey) const { return NoPartyId; }

    // False when the party exists; otherwise one event of the same name follows.

    /// Needs a party service that accepts the party.
    virtual bool HostParty(PartyKey key, uint32_t maxPlayers) = 0;
    /// `hostUrl`: the addresses of the host's transport. `group`: see PartyJoinData.
    virtual bool JoinParty(PartyKey key, uint64_t sessionId, const std::string& hostUrl,
                           const std::vector<UserId>& group) = 0;

    virtual void LeaveParty(PartyKey key) = 0;

    virtual void SendText(PartyKey key, const std::u16string& text) = 0;
    virtual void SendData(PartyKey key, const ByteVector& data) = 0;

    virtual bool GetPartyInfo(PartyKey key, PartyInfo& party) = 0;
    virtual bool GetPlayers(PartyKey key, std::vector<PartyPlayer>& players) = 0;
    virtual bool GetPlayer(PartyKey key, UserId user, PartyPlayer& player) = 0;
    virtual bool GetStation(PartyKey key, StationId id, PartyStation& station) = 0;
    virtual bool GetStationOfPlayer(PartyKey key, UserId user, PartyStation& station) = 0;
    virtual bool GetLocalStation(PartyKey key, PartyStation& station) = 0;

    // On the host only.
    virtual void KickStation(PartyKey key, StationId station, uint32_t reason,
                             const std::string& message) = 0;
    virtual void SetMaxPlayers(PartyKey key, uint32_t count) = 0;
    virtual SlotInfo::Type SetSlotState(PartyKey key, uint32_t slot, SlotInfo::Type state, uint8_t team,
                                        const ByteVector* customData) = 0;

    virtual void RequestSlot(PartyKey key, UserId user, uint32_t slot, uint8_t team,
                             const ByteVector& customData) = 0;
    virtual void ReplySwapSlot(PartyKey key, uint32_t request, SwapReply reply) = 0;

    virtual bool IsIdle(PartyKey key) = 0;
    /// Beginning to host, or joining.
    virtual bool IsBusy(PartyKey key) = 0;
    virtual bool IsConnected(PartyKey key) = 0;
    virtual bool IsLeaving(PartyKey key) = 0;
    virtual bool IsHost(PartyKey key) = 0;
};

}
