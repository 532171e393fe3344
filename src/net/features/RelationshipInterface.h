#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/core/UserId.h"

namespace Net
{

/// The relationship of one user with another.
struct Relationship
{
    enum class Type : uint32_t
    {
        None = 0,
        RequestSent = 1,
        RequestReceived = 2,
        Friend = 3,
        Ignored = 4
    };
    /// Presences above these say what a friend is doing; the menus give them their meaning.
    static constexpr int32_t Unknown = -1, Offline = 0, Online = 1;

    UserId owner = UserId::None, other = UserId::None;
    Type type = Type::None;
    int32_t presence = Unknown;
    bool isChanging = false; // a request about the other one is under way
};

/// One list for each type.
using RelationshipLists = std::array<std::vector<Relationship>, 5>;

struct RelationshipNotification
{
    UserId owner = UserId::None, other = UserId::None;
    std::u16string name; // of the other one
};

struct GetRelationshipEvent : NumberedEvent<RelationshipEvent, 0>
{
    GetRelationshipEvent(UserId of, RelationshipLists told) : user(of), lists(std::move(told)) {}
    UserId user;
    RelationshipLists lists;
};

/// Some records were marked as changing.
using RelationshipsMarkedEvent = NumberedEvent<RelationshipEvent, 1>;

/// How a request of the local user ended.
struct RelationshipNotificationSentEvent : RelationshipEvent
{
    RelationshipNotificationSentEvent(int type, bool succeeded, RelationshipNotification told)
        : RelationshipEvent(type, succeeded), notification(std::move(told))
    {}
    RelationshipNotification notification;
};

template<int type> struct RelationshipSentEvent : RelationshipNotificationSentEvent
{
    static constexpr int Type = type;
    RelationshipSentEvent(bool succeeded, RelationshipNotification told)
        : RelationshipNotificationSentEvent(type, succeeded, std::move(told))
    {}
};
using AddFriendEvent = RelationshipSentEvent<2>;
using AcceptFriendEvent = RelationshipSentEvent<3>;
using DeclineFriendEvent = RelationshipSentEvent<4>;
using IgnoreEvent = RelationshipSentEvent<5>;
using ClearRelationshipEvent = RelationshipSentEvent<6>;

/// What another user has done.
struct RelationshipNotificationReceivedEvent : RelationshipEvent
{
    RelationshipNotificationReceivedEvent(int type, UserId who) : RelationshipEvent(type), other(who) {}
    UserId other;
};

template<int type> struct RelationshipReceivedEvent : RelationshipNotificationReceivedEvent
{
    static constexpr int Type = type;
    explicit RelationshipReceivedEvent(UserId who) : RelationshipNotificationReceivedEvent(type, who) {}
};
using AddFriendReceivedEvent = RelationshipReceivedEvent<10>;
using AcceptFriendReceivedEvent = RelationshipReceivedEvent<11>;
using DeclineFriendReceivedEvent = RelationshipReceivedEvent<12>;
using IgnoreReceivedEvent = RelationshipReceivedEvent<13>;
using ClearRelationshipReceivedEvent = RelationshipReceivedEvent<14>;
using FriendOnlineReceivedEvent = RelationshipReceivedEvent<16>;
using FriendOfflineReceivedEvent = RelationshipReceivedEvent<17>;

template<int type> struct PresenceEvent : NumberedEvent<RelationshipEvent, type>
{
    explicit PresenceEvent(int32_t told, bool succeeded = true)
        : NumberedEvent<RelationshipEvent, type>(succeeded), presence(told)
    {}
    int32_t presence;
};
using SetPresenceEvent = PresenceEvent<7>;
using SetPresenceReceivedEvent = PresenceEvent<15>;

/// Friends and ignored users. Without a connection there are none, and requests fail at once, inside the
/// call.
class RelationshipInterface : public NetworkMemoryPool
{
public:
    virtual ~RelationshipInterface() = default;

    virtual bool GetRelationships(int controller, std::vector<Relationship>& list) = 0;
    // False only for the type None and for numbers that are no type.
    virtual bool GetRelationshipsOfType(int controller, Relationship::Type type,
                                        std::vector<Relationship>& list) = 0;
    virtual bool GetRelationshipsOfTypeFor(UserId owner, Relationship::Type type,
                                           std::vector<Relationship>& list) = 0;
    /// False, and the type None, when they have none.
    virtual bool GetRelationship(UserId owner, UserId other, Relationship& relationship) = 0;
    virtual bool GetPresence(UserId owner, UserId other, int32_t& presence) = 0;

    virtual void AddFriendByName(int controller, const std::u16string& name) = 0;
    /// Accepts, when the other one has asked first.
    virtual void AddFriend(int controller, UserId user) = 0;
    virtual void AcceptFriend(int controller, UserId user) = 0;
    virtual void DeclineFriend(int controller, UserId user) = 0;
    virtual void Ignore(int controller, UserId user) = 0;
    virtual void IgnoreByName(int controller, const std::u16string& name) = 0;
    virtual void ClearRelationship(int controller, UserId user) = 0;

    /// False: it was not published.
    virtual bool SetPresence(int controller, int32_t presence) = 0;
};

}
