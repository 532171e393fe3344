#pragma once

#include <cstdint>
#include <utility>

#include "kits/calc/ByteBuffer.h"
#include "net/core/Memory.h"
#include "net/core/StationId.h"

/// What the network has to tell. Requests only start work; their outcome, and whatever the service or another
/// player does, reaches the listeners as an event.
namespace Net
{

enum class EventCategory : int
{
    Account = 0,
    Chat = 1,
    News = 2,
    Relationship = 3,
    Advertisement = 4,
    Match = 5,
    Message = 6,
    Leaderboard = 8,
    Automatch = 9,
    AccountManagement = 10,
    Invitation = 11,
    Download = 13,
    Party = 14,
    QuickMatch = 15,
    Count = 16
};

class Event : public NetworkMemoryPool
{
public:
    virtual ~Event() = default;

    EventCategory GetCategory() const { return mCategory; }

    /// Numbered by the feature that the category belongs to.
    int GetType() const { return mType; }

    /// Null when it is another kind of event.
    template<class T> const T* As() const { return dynamic_cast<const T*>(this); }

    /// Whether the reported operation succeeded. Always true for plain news.
    bool success;

protected:
    Event(EventCategory category, int type, bool succeeded)
        : success(succeeded), mCategory(category), mType(type)
    {}

private:
    EventCategory mCategory;
    int mType;
};

/// Base of a category's events, which add what they report.
template<EventCategory category> class CategoryEvent : public Event
{
public:
    explicit CategoryEvent(int type, bool succeeded = true) : Event(category, type, succeeded) {}
};

/// Base of one kind of event. `Type` is what GetType answers.
template<class Category, int type> class NumberedEvent : public Category
{
public:
    static constexpr int Type = type;

    explicit NumberedEvent(bool succeeded = true) : Category(type, succeeded) {}
};

using AccountEvent = CategoryEvent<EventCategory::Account>;
using ChatEvent = CategoryEvent<EventCategory::Chat>;
using NewsEvent = CategoryEvent<EventCategory::News>;
using RelationshipEvent = CategoryEvent<EventCategory::Relationship>;
using AdvertisementEvent = CategoryEvent<EventCategory::Advertisement>;
using MatchEvent = CategoryEvent<EventCategory::Match>;
using LeaderboardEvent = CategoryEvent<EventCategory::Leaderboard>;
using AutomatchEvent = CategoryEvent<EventCategory::Automatch>;
using AccountManagementEvent = CategoryEvent<EventCategory::AccountManagement>;
using DownloadEvent = CategoryEvent<EventCategory::Download>;
using PartyEvent = CategoryEvent<EventCategory::Party>;
using QuickMatchEvent = CategoryEvent<EventCategory::QuickMatch>;

/// A message of another peer, sent on a message channel.
class MessageEvent : public CategoryEvent<EventCategory::Message>
{
public:
    MessageEvent(uint32_t onChannel, StationId from, ByteVector bytes)
        : CategoryEvent(0), channel(onChannel), sender(from), payload(std::move(bytes))
    {}

    uint32_t channel;
    bool reliable = false, sequenced = false; // how the channel sends
    StationId sender;
    ByteVector payload;
};

class InvitationEvent : public CategoryEvent<EventCategory::Invitation>
{
public:
    InvitationEvent(int type, uint32_t invitationKind, bool succeeded = true)
        : CategoryEvent(type, succeeded), kind(invitationKind)
    {}

    uint32_t kind; // what one is invited to
};

}
