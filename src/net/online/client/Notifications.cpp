#include <charconv>
#include <sstream>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/link/MatchType.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/account/LeaderboardInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/InvitationInternal.h"
#include "net/features/lobby/StatsInternal.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/online/ServiceLayer.h"
#include "net/online/client/RendezvousNotifier.h"
#include "net/online/session/RendezvousManager.h"

namespace Net
{

namespace
{

using Notification = Quazal::NotificationEvent;

// A notification's type is 1000 times its kind, and its subtype.

enum NotificationKind : uint32_t
{
    Unused = 1,
    SessionLaunched = 2,
    ParticipationEvent = 3,
    OwnershipChangeEvent = 4,
    MatchNotice = 1000,
    AccountNotice = 1001,
    ChatNotice = 1003,
    AutoMatcherNotice = 1004,
    JoinRequestNotice = 1005
};

/// The same among the notices of matches, of the automatcher and of join requests.
enum InvitationSubtype : uint32_t
{
    InvitationExtended = 3,
    InvitationCancelled = 4,
    InvitationAnswered = 5
};

/// Takes a text apart at its spaces.
class Words
{
public:
    explicit Words(const Quazal::String& text) : mStream(Fault::ToNarrow(text.GetText())) {}

    // False, and the variable stays as it is, when the next word is missing or no such thing.

    bool Take(std::u16string& word)
    {
        std::string narrow;
        if (mStream >> narrow)
        {
            word = Fault::ToWide(narrow);
        }
        return bool(mStream);
    }

    bool Take(std::integral auto& number)
    {
        std::string word;
        mStream >> word;
        auto read = number;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), read);
        const bool isNumber = error == std::errc() && end == word.data() + word.size();
        number = isNumber ? read : number;
        return isNumber;
    }

    /// Ids and names in turn, as far as they go.
    std::vector<NamedUserID> TakeUsers()
    {
        std::vector<NamedUserID> users;
        uint64_t id = 0;
        for (std::u16string name; Take(id) && Take(name);)
        {
            users.push_back({UserId(id), name});
        }
        return users;
    }

private:
    std::istringstream mStream;
};

/// False: the subtype is none of an invitation's.
bool OnInvitationNotice(InvitationInfo::Kind kind, uint32_t subtype, const Notification& event)
{
    auto& invitations = InvitationInternal::Get();
    const UserId other{event.source};
    const bool isRequest = kind == InvitationInfo::JoinRequest;
    switch (subtype)
    {
    case InvitationExtended:
        invitations.OnExtendInvitationNotification(kind, other,
                                                   isRequest ? InvitationInfo::NoContext : event.parameter1,
                                                   isRequest ? u"" : event.text.GetText());
        return true;
    case InvitationCancelled:
        invitations.OnCancelInvitationNotification(other, kind);
        return true;
    case InvitationAnswered:
        invitations.OnReplyToInvitationNotification(kind, other, event.parameter2);
        return true;
    default:
        return false;
    }
}

void OnSessionLaunched(const Notification& event)
{
    dbTimeStampedTracefAux("RendezvousNotifier - Received SessionLaunched Event (gid=%d, URL=%ws).",
                           event.parameter1, event.text.GetText());
    AutomatchInternal::Get().OnJoinAutomatch(
        {event.parameter1, UserId(Quazal::StationURL(event.text).GetPrincipalId())},
        Fault::ToNarrow(event.text.GetText()));
}

void OnParticipation(uint32_t subtype)
{
    constexpr const char* names[] = {"unknown",          "Participate",      "CancelParticipation",
                                     "Invite",           "AcceptInvitation", "DeclineInvitation",
                                     "CancelInvitation", "Disconnect",       "EndParticipation"};
    dbTimeStampedTracefAux("RendezvousNotifier - Received %s ParticipationEvent.",
                           names[subtype < std::size(names) ? subtype : 0]);
}

// Matches

void OnStatsUpdate(const Notification& event, uint32_t localUser)
{
    dbTimeStampedTracefAux(
        "RendezvousNotifier - StatsUpdate MatchEvent - flushing player stats for pid = %d.", localUser);
    WinLossRecord record;
    record.user = UserId(localUser);
    record.matchType = uint8_t(event.parameter1);
    record.race = uint8_t(event.parameter2);
    uint32_t winningTeam = 0, ownTeam = 0;
    Words words(event.text);
    if (words.Take(winningTeam) && words.Take(ownTeam) && words.Take(record.oldLevel) &&
        words.Take(record.newLevel))
    {
        words.Take(record.party);
        LeaderboardInternal::Get().RNT_StatsUpdate(record, winningTeam, ownTeam);
    }
}

void OnCancelParticipation(const Notification& event)
{
    // The text: his name and, when he could not connect, the players whom he did not reach.
    NamedUserID user{UserId(event.source), {}};
    Words words(event.text);
    words.Take(user.name);
    ServiceLayer::Get().advertisement->AddCancelledParticipant(event.parameter1, user);
    if (event.parameter2 == 0)
    {
        dbTimeStampedTracefAux("RNT_CancelParticipation: user %u:%ws left the match", event.source,
                               event.text.GetText());
        return;
    }
    dbTimeStampedTracefAux("RNT_CancelParticipation: user %u:%ws failed to connect to the match",
                           event.source, event.text.GetText());
    const std::vector<NamedUserID> unreachable = words.TakeUsers();
    for (const NamedUserID& other : unreachable)
    {
        FindCache<UserNameCache>()->SetUserName(other.id, other.name);
    }
    AdvertisementInternal::Get().OnNATFailureNotification(unreachable, user);
}

void OnReportPing(const Notification& event)
{
    const auto ping = uint16_t(event.parameter1);
    FindCache<PingCache>()->StorePing(UserId(event.source), ping);
    if (ping == SlotInfo::Unreachable)
    {
        dbTimeStampedTracefAux("RNT_ReportPing: user %u:%ws CANNOT connect pingMS=%hu", event.source,
                               event.text.GetText(), ping);
    }
}

void OnReportSimulationStats(const Notification& event)
{
    dbTimeStampedTracefAux("RendezvousNotifier - received report simulation stats notification, %ssending "
                           "simulation stats to lobby.",
                           event.parameter1 != 0 ? "" : "not ");
    auto& stats = StatsInternal::Get();
    if (event.parameter1 != 0)
    {
        stats.PostStoredStats(event.parameter2);
    }
    else
    {
        stats.DropStoredStats(event.parameter2);
    }
}

void OnMatchNotice(uint32_t subtype, const Notification& event, uint32_t localUser)
{
    enum Subtype
    {
        RNT_StatsUpdate = 2,
        RNT_CancelParticipation = 6,
        RNT_ReportPing = 7,
        RNT_ReportSimulationStats = 8
    };
    switch (subtype)
    {
    case RNT_StatsUpdate:
        return OnStatsUpdate(event, localUser);
    case RNT_CancelParticipation:
        return OnCancelParticipation(event);
    case RNT_ReportPing:
        return OnReportPing(event);
    case RNT_ReportSimulationStats:
        return OnReportSimulationStats(event);
    }
    if (!OnInvitationNotice(InvitationInfo::Game, subtype, event))
    {
        dbTimeStampedTracefAux("RendezvousNotifier - Received unknown MatchEvent.");
    }
}

// The automatcher

AutomatchInternal::Order ReadOrder(const Notification& event)
{
    const auto army = uint8_t(event.parameter2), side = uint8_t(GetSideOfArmy(army));
    return {event.parameter1, UserId(event.source), side, side, army};
}

void OnAutoMatcherNotice(uint32_t subtype, const Notification& event)
{
    enum Subtype
    {
        RNT_HostAutoMatch = 0,
        RNT_JoinAutoMatch = 1,
        RNT_AddPartyMember = 8,
        RNT_RemovePartyMember = 9,
        RNT_DestroyParty = 10,
        RNT_PartyPollStart = 11,
        RNT_JoinFailure = 12,
        RNT_PartyPollStop = 13
    };
    const std::u16string& text = event.text.GetText();
    const AutomatchInternal::Order order = ReadOrder(event);
    Words words(event.text);
    switch (subtype)
    {
    case RNT_HostAutoMatch:
        dbTimeStampedTracefAux("Transport - got RNT_HostAutoMatch, setting race=%u, faction=%u, map = %ws",
                               order.side, order.army, text);
        return AutomatchInternal::Get().OnHostAutomatch(order, text);
    case RNT_JoinAutoMatch:
        dbTimeStampedTracefAux(
            "Transport - got RNT_JoinAutoMatch matchid=%u, setting race=%u, faction=%u, url = %ws",
            event.parameter1, order.army, order.side, text);
        return AutomatchInternal::Get().OnJoinAutomatch(order, Fault::ToNarrow(text));
    case RNT_AddPartyMember:
        for (const NamedUserID& member : words.TakeUsers())
        {
            AutomatchInternal::Get().OnAddPartyMemberNotification(event.parameter2, event.parameter1, member);
        }
        return;
    case RNT_RemovePartyMember:
    {
        uint64_t member = ~uint64_t(0);
        int reason = -1;
        words.Take(member) && words.Take(reason);
        return AutomatchInternal::Get().OnRemovePartyMemberNotification(event.parameter1, UserId(member),
                                                                        reason == 1);
    }
    case RNT_DestroyParty:
        return AutomatchInternal::Get().OnDestroyPartyNotification(event.parameter1);
    case RNT_PartyPollStart:
    {
        uint8_t matchType = StatsEntry::Any;
        words.Take(matchType);
        return AutomatchInternal::Get().OnPartyPollStart(event.parameter2, matchType);
    }
    case RNT_JoinFailure:
        return AutomatchInternal::Get().OnJoinFailureNotification(event.parameter2);
    case RNT_PartyPollStop:
        return AutomatchInternal::Get().OnPartyPollStop(event.parameter2);
    }
    if (!OnInvitationNotice(InvitationInfo::Party, subtype, event))
    {
        dbTimeStampedTracefAux("RendezvousNotifier - Received unknown AutoMatcherEvent.");
    }
}

// People

void OnAccountNotice(uint32_t subtype, const Notification& event)
{
    constexpr uint32_t forceLogout = 0;
    if (subtype != forceLogout)
    {
        return dbTimeStampedTracefAux("RendezvousNotifier = Received unknown AccountEvent.");
    }
    dbTimeStampedTracefAux("RendezvousNotifier - Forcing logout (%ws)", event.text.GetText());
    AccountInternal::Get().OnLinkSeize();
}

void OnChatNotice(uint32_t subtype, const Notification& event)
{
    constexpr uint32_t userVanished = 1;
    if (subtype == userVanished)
    {
        ChatInternal::Get().OnUserLeft(event.parameter1, {UserId(event.parameter2), event.text.GetText()});
    }
    else if (subtype != 0)
    {
        dbTimeStampedTracefAux("RendezvousNotified - Unknown Chat Event");
    }
}

void OnJoinRequestNotice(uint32_t subtype, const Notification& event)
{
    dbTimeStampedTracefAux(
        "RendezvousNotifier - Received JoinRequest Event %u (pid=%d, p1=%d, p2=%d, str=%ws).", subtype,
        event.source, event.parameter1, event.parameter2, event.text.GetText());
    if (!OnInvitationNotice(InvitationInfo::JoinRequest, subtype, event))
    {
        dbTimeStampedTracefAux("RendezvousNotifier - Received unknown JoinRequestEvent.");
    }
}

}

void RendezvousNotifier::ProcessNotificationEvent(const Quazal::NotificationEvent& event)
{
    const RendezvousManager* session = RendezvousManager::Instance();
    if (!session)
    {
        return;
    }
    const uint32_t subtype = event.type % 1000;
    switch (event.type / 1000)
    {
    case Unused:
        return;
    case SessionLaunched:
        return OnSessionLaunched(event);
    case ParticipationEvent:
        return OnParticipation(subtype);
    case OwnershipChangeEvent:
        return dbTimeStampedTracefAux("RendezvousNotifier - Received OwnershipChangeEvent.");
    case MatchNotice:
        return OnMatchNotice(subtype, event, session->GetPrincipalId());
    case AccountNotice:
        return OnAccountNotice(subtype, event);
    case ChatNotice:
        return OnChatNotice(subtype, event);
    case AutoMatcherNotice:
        return OnAutoMatcherNotice(subtype, event);
    case JoinRequestNotice:
        return OnJoinRequestNotice(subtype, event);
    default:
        return dbTimeStampedTracefAux("RendezvousNotifier - Received unknown kind of notification.");
    }
}

}
