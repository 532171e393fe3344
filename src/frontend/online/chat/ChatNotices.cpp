#include "frontend/online/chat/ChatNotices.h"

#include "frontend/core/FEOnline.h"
#include "frontend/online/Invitations.h"
#include "net/features/RelationshipInterface.h"

namespace
{
constexpr int NoNotice = 0;

LocString FormatNotice(int textId, const std::u16string& name)
{
    return textId == NoNotice ? LocString() : Localizer::FormatText(textId, name);
}

/// Of the answer to something that the player has sent.
int GetAnswerText(uint32_t reply, bool isJoinRequest)
{
    struct Texts
    {
        uint32_t reply;
        int toInvitation, toJoinRequest;
    };
    constexpr Texts all[] = {
        {Invitations::Accept, 555040, NoNotice}, // an invitation follows
        {Invitations::Decline, 555041, 555053},    {Invitations::Restarting, 555042, 555054},
        {Invitations::Busy, 555043, 555055},       {Invitations::NoAnswer, 555044, 555056},
        {Invitations::CannotJoin, 555130, 555130}, {Invitations::CalledOff, 555045, 555057},
        {Invitations::NotInGame, 555131, 555131}};
    const auto found = std::ranges::find(all, reply, &Texts::reply);
    if (found == std::end(all))
    {
        return NoNotice;
    }
    if (isJoinRequest)
    {
        return found->toJoinRequest;
    }
    return found->toInvitation;
}
}

LocString GetRelationshipNotice(const Net::RelationshipEvent& event)
{
    constexpr int asksToBeFriend = 559009, hasAccepted = 559010, hasDeclined = 559011;
    constexpr int isOnline = 559002, isOffline = 559003;
    constexpr int wasAsked = 559144, wasNotAsked = 559100, wasAccepted = 559007, wasDeclined = 559008;
    constexpr int wasNotAnswered = 7700, wasNotIgnored = 557006;
    const auto received = [&event](int textId) {
        const UserId other = static_cast<const Net::RelationshipNotificationReceivedEvent&>(event).other;
        return FormatNotice(textId, FEOnline::GetUserName(other));
    };
    const auto sent = [&event](int successText, int failureText) {
        const auto& outcome = static_cast<const Net::RelationshipNotificationSentEvent&>(event);
        return FormatNotice(outcome.success ? successText : failureText, outcome.notification.name);
    };
    switch (event.GetType())
    {
    case Net::AddFriendReceivedEvent::Type:
        return received(asksToBeFriend);
    case Net::AcceptFriendReceivedEvent::Type:
        return received(hasAccepted);
    case Net::DeclineFriendReceivedEvent::Type:
        return received(hasDeclined);
    case Net::FriendOnlineReceivedEvent::Type:
        return received(isOnline);
    case Net::FriendOfflineReceivedEvent::Type:
        return received(isOffline);
    case Net::AddFriendEvent::Type:
        return sent(wasAsked, wasNotAsked);
    case Net::IgnoreEvent::Type:
        return sent(NoNotice, wasNotIgnored);
    case Net::AcceptFriendEvent::Type:
        return sent(wasAccepted, wasNotAnswered);
    case Net::DeclineFriendEvent::Type:
        return sent(wasDeclined, wasNotAnswered);
    default:
        return {};
    }
}

LocString GetInvitationNotice(const Net::InvitationInfoEvent& event)
{
    constexpr int requestCalledOff = 555057, takenBack = 555047, missedGame = 555061, missedTeam = 555060;
    constexpr int requestWithdrawn = 555059, withdrawn = 555048;
    constexpr uint32_t sentByPlayer = 1; // InvitationInfo::detail
    const Net::InvitationInfo& invitation = event.invitation;
    const bool isJoinRequest = invitation.kind == Net::InvitationInfo::JoinRequest;
    switch (event.GetType())
    {
    case Net::CancelInvitationEvent::Type:
        return FormatNotice(isJoinRequest ? requestCalledOff : takenBack, invitation.recipient.name);
    case Net::ReplyToInvitationEvent::Type:
        if (event.reply != Invitations::Busy || isJoinRequest)
        {
            return {};
        }
        return FormatNotice(invitation.kind == Net::InvitationInfo::Game ? missedGame : missedTeam,
                            invitation.sender.name);
    case Net::CancelInvitationReceivedEvent::Type:
        return FormatNotice(isJoinRequest ? requestWithdrawn : withdrawn, invitation.sender.name);
    case Net::ReplyToInvitationReceivedEvent::Type:
        return FormatNotice(invitation.detail == sentByPlayer ? GetAnswerText(event.reply, isJoinRequest)
                                                              : NoNotice,
                            invitation.recipient.name);
    default:
        return {};
    }
}
