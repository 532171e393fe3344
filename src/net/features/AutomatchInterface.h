#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/MatchInfo.h"
#include "net/features/UserStats.h"

namespace Net
{

/// The players who wait for one kind of match with the same army.
struct AutomatchPoolEntry
{
    uint32_t matchType = 0, race = 0;
    uint32_t playerCount = 0;
    uint32_t estimatedWait = 0; // seconds
};

/// What the service said at the last poll.
struct AutomatchInfo
{
    uint64_t hostMatchId = AdvertisementInfo::NoMatch;
    uint32_t poolCount = 0, matchCount = 0;
    std::vector<AutomatchPoolEntry> entries;
};

/// What is searched for, and the seat that the service has given the local player.
struct AutomatchPartySettings
{
    uint8_t matchType = 255;
    uint8_t team = SlotPreferences::Any, side = SlotPreferences::Any, army = SlotPreferences::Any;
    std::vector<std::u16string> vetoedMaps;
    std::string key; // the game's settings as text
    uint8_t teamCount = 0, playersPerTeam = 0;
};

struct AutomatchRaceSelection
{
    UserId user = UserId::None;
    uint8_t army = SlotPreferences::Any, side = SlotPreferences::Any;
};

struct AutomatchMap
{
    uint32_t id = 0;
    std::u16string name;
    uint32_t teamCount = 0, playerCount = 0;
    uint32_t matchType = 0; // the service calls it a team size, as it is for the first four types
};

struct AutomatchPartyMember
{
    std::u16string name;
    UserId user = UserId::None;
    bool hasJoined = false; // otherwise he is invited
    uint16_t ping = 0;
};

struct AutomatchPollEvent : NumberedEvent<AutomatchEvent, 0>
{
    AutomatchPollEvent(AutomatchPartySettings wanted, AutomatchInfo told)
        : settings(std::move(wanted)), info(std::move(told))
    {}
    AutomatchPartySettings settings;
    AutomatchInfo info;
};

/// All players sit in their seats and are ready.
struct AutomatchPollCompleteEvent : NumberedEvent<AutomatchEvent, 1>
{
    static constexpr uint32_t Found = 2;

    AutomatchPollCompleteEvent(uint32_t told, AutomatchPartySettings final)
        : NumberedEvent(told == Found), result(told), settings(std::move(final))
    {}
    uint32_t result;
    AutomatchPartySettings settings;
};

using AutomatchDestroyPartyEvent = NumberedEvent<AutomatchEvent, 2>;

template<int type> struct AutomatchPartyMemberEvent : NumberedEvent<AutomatchEvent, type>
{
    AutomatchPartyMemberEvent(NamedUserID who, uint64_t statistics, uint32_t why = 0)
        : user(std::move(who)), teamStatistics(statistics), reason(why)
    {}
    NamedUserID user;
    uint64_t teamStatistics;
    uint32_t reason; // of a removal
};
using AutomatchPartyMemberAddedEvent = AutomatchPartyMemberEvent<3>;
using AutomatchPartyMemberRemovedEvent = AutomatchPartyMemberEvent<4>;

struct GetAutomatchMapsEvent : NumberedEvent<AutomatchEvent, 5>
{
    explicit GetAutomatchMapsEvent(std::vector<AutomatchMap> told) : maps(std::move(told)) {}
    std::vector<AutomatchMap> maps;
};

template<int type> struct AutomatchPartyTextEvent : NumberedEvent<AutomatchEvent, type>
{
    AutomatchPartyTextEvent(NamedUserID from, std::u16string said)
        : sender(std::move(from)), text(std::move(said))
    {}
    NamedUserID sender;
    std::u16string text;
};
using AutomatchSendPartyTextEvent = AutomatchPartyTextEvent<6>;
using AutomatchReceivedPartyTextEvent = AutomatchPartyTextEvent<7>;

struct AutomatchReceivedPartyDataEvent : NumberedEvent<AutomatchEvent, 9>
{
    AutomatchReceivedPartyDataEvent(NamedUserID from, ByteVector bytes)
        : sender(std::move(from)), data(std::move(bytes))
    {}
    NamedUserID sender;
    ByteVector data;
};

struct AutomatchHostedNotificationEvent : NumberedEvent<AutomatchEvent, 10>
{
    explicit AutomatchHostedNotificationEvent(NamedUserID from) : sender(std::move(from)) {}
    NamedUserID sender;
};

using AutomatchPollStartedEvent = NumberedEvent<AutomatchEvent, 11>;

/// Lets the online service find opponents for a team, be it of one player, and then hosts or joins the match
/// and seats the local player.
class AutomatchInterface : public NetworkMemoryPool
{
public:
    virtual ~AutomatchInterface() = default;

    virtual bool IsPolling() = 0;
    virtual bool IsCreatingTeam() = 0;
    virtual bool IsDestroyingTeam() = 0;
    /// Also while one is created or destroyed.
    virtual bool IsInTeam() = 0;
    virtual bool IsTeamLeader() = 0;

    /// The settings while there is a team; true, and the rest, while it polls.
    virtual bool GetStatus(AutomatchPartySettings& settings, AutomatchInfo& info) = 0;

    // To the other members.
    virtual void SendTeamText(const std::u16string& text) = 0;
    virtual void SendTeamData(const ByteVector& data) = 0;

    /// The leader removes anybody, a member himself. An invited user loses his invitation.
    virtual bool RemoveMember(UserId user) = 0;
    virtual bool CreateParty() = 0;
    /// A leader who leaves dissolves the team.
    virtual void LeaveParty() = 0;

    // PlayerInfo::NoTeam without one.
    virtual uint64_t GetTeamID() = 0;
    virtual uint64_t GetTeamStatsID() = 0;
    /// The leader first, the invited last.
    virtual bool GetMembers(std::vector<AutomatchPartyMember>& members) = 0;

    // For the leader.
    virtual bool StartPolling(uint8_t matchType, const std::vector<AutomatchRaceSelection>& races,
                              const std::vector<std::u16string>& vetoedMaps, const std::string& key) = 0;
    virtual void StopPolling() = 0;

    /// Becomes the custom data of the local player's seat.
    virtual void SetTeamData(const ByteVector& data) = 0;
    virtual void GetMaps(std::vector<AutomatchMap>& maps) = 0;

    /// Whether invitations to that team are possible now. Logs the reason when they are not.
    virtual bool ValidateExtendAutomatchInvitation(uint64_t team) = 0;
};

}
