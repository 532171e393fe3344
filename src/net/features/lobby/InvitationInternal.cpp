#include "net/features/lobby/InvitationInternal.h"

#include <algorithm>

#include "kits/host/Time.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/IdText.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

InvitationInternal& InvitationInternal::Get()
{
    return GetImplementation<InvitationInternal>(NetworkManager::Get()->GetInvitationInterface());
}

// The two lists

const InvitationInfo* InvitationInternal::List::Find(Kind kind, UserId user) const
{
    const auto found = std::ranges::find_if(entries, [&](const InvitationInfo& entry) {
        return entry.kind == kind && (entry.*other).id == user;
    });
    return found == entries.end() ? nullptr : &*found;
}

std::optional<InvitationInfo> InvitationInternal::List::Take(Kind kind, UserId user)
{
    const InvitationInfo* found = Find(kind, user);
    if (!found)
    {
        return std::nullopt;
    }
    const InvitationInfo taken = *found;
    entries.erase(entries.begin() + (found - entries.data()));
    return taken;
}

bool InvitationInternal::List::Remove(const InvitationInfo& invitation)
{
    const UserId user = (invitation.*other).id;
    const InvitationInfo* found = Find(invitation.kind, user);
    return found && found->context == invitation.context && Take(invitation.kind, user);
}

bool InvitationInternal::List::CopyTo(std::vector<InvitationInfo>& list, int controller) const
{
    list = controller == LocalController ? entries : std::vector<InvitationInfo>();
    return controller == LocalController;
}

// Jobs. Outcomes that are known at once are told in the next update too, never inside the request.

class InvitationInternal::ValidateExtendInvitationAsync : public AsyncJob
{
public:
    ValidateExtendInvitationAsync(InvitationInternal& owner, InvitationInfo invitation)
        : AsyncJob("ValidateExtendInvitationAsync"), mOwner(owner), mInvitation(std::move(invitation))
    {}

    bool Step() override
    {
        mOwner.Send(mInvitation);
        return false;
    }

private:
    InvitationInternal& mOwner;
    const InvitationInfo mInvitation;
};

class InvitationInternal::CancelInvitationFailureAsync : public AsyncJob
{
public:
    CancelInvitationFailureAsync(InvitationInternal& owner, InvitationInfo invitation)
        : AsyncJob("CancelInvitationFailureAsync"), mOwner(owner), mInvitation(std::move(invitation))
    {}

    bool Step() override
    {
        mOwner.OnCancelInvitationComplete(mInvitation, false);
        return false;
    }

private:
    InvitationInternal& mOwner;
    const InvitationInfo mInvitation;
};

class InvitationInternal::ReplyToInvitationFailureAsync : public AsyncJob
{
public:
    ReplyToInvitationFailureAsync(InvitationInternal& owner, InvitationInfo invitation, uint32_t reply)
        : AsyncJob("ReplyToInvitationFailureAsync"), mOwner(owner), mInvitation(std::move(invitation)),
          mReply(reply)
    {}

    bool Step() override
    {
        mOwner.OnReplyToInvitationComplete(mInvitation, mReply, false);
        return false;
    }

private:
    InvitationInternal& mOwner;
    const InvitationInfo mInvitation;
    const uint32_t mReply;
};

/// Fetches what the player needs to judge an invitation: the sender's name, and the game.
class InvitationInternal::ExtendInvitationNotificationAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "ExtendInvitationNotificationAsync";

    ExtendInvitationNotificationAsync(InvitationInternal& owner, InvitationInfo invitation)
        : AsyncJob(Name), mOwner(owner), mInvitation(std::move(invitation))
    {}

    bool IsFor(Kind kind, UserId sender) const
    {
        return mInvitation.kind == kind && mInvitation.sender.id == sender;
    }

    bool Step() override
    {
        if (!mOwner.mAccount.IsConnected() || mInvitation.recipient.id == UserId::None ||
            Plat::Time::GetSeconds() - mInvitation.time >= LifetimeSeconds)
        {
            return false;
        }
        if (FindCache<UserNameCache>()->Lookup(mInvitation.sender.id).state == CacheEntry::State::Pending ||
            (mInvitation.kind == InvitationInfo::Game && IsGameAwaited()))
        {
            return true;
        }
        Deliver();
        return false;
    }

private:
    bool IsGameAwaited()
    {
        if (!std::exchange(mHasAskedForGame, true))
        {
            mOwner.mAdvertisements.RequestAdvertisement(mInvitation.context);
        }
        if (!mOwner.mServices.advertisement->IsMatchWatched(mInvitation.context))
        {
            return false;
        }
        mOwner.mAdvertisements.RefreshAdvertisements();
        return true;
    }

    void Deliver()
    {
        if (AdvertisementInfo game; mInvitation.kind == InvitationInfo::Game &&
                                    !mOwner.mAdvertisements.FindAdvertisement(mInvitation.context, game))
        {
            dbTimeStampedTracefAux(
                "OnExtendInvitationReceived - received invitation to unknown match %s, ignoring",
                FormatID(mInvitation.context));
            return;
        }
        mInvitation.sender.name = mOwner.mAccount.LookupUserName(mInvitation.sender.id);
        mOwner.AddReceivedInvitation(mInvitation);
    }

    InvitationInternal& mOwner;
    InvitationInfo mInvitation;
    bool mHasAskedForGame = false;
};

// The feature

InvitationInternal::InvitationInternal(ServiceLayer& services, AccountInternal& account,
                                       AdvertisementInternal& advertisements)
    : AsyncJob("InvitationInternal"), mServices(services), mAccount(account), mAdvertisements(advertisements)
{}

NamedUserID InvitationInternal::GetLocalUser()
{
    UserInfo user;
    mAccount.GetLocalUser(LocalController, user);
    return {user.id, user.name};
}

bool InvitationInternal::IsOnline() const
{
    return mAccount.IsConnected() && mAccount.HasSelectedProfile(LocalController);
}

bool InvitationInternal::GetSentInvitations(Kind, int controller, std::vector<InvitationInfo>& list)
{
    return mSent.CopyTo(list, controller);
}

bool InvitationInternal::GetReceivedInvitations(Kind, int controller, std::vector<InvitationInfo>& list)
{
    return mReceived.CopyTo(list, controller);
}

bool InvitationInternal::Step()
{
    for (InvitationInfo& sent : mSent.entries)
    {
        if (const int64_t now = Plat::Time::GetSeconds(); now - sent.time >= LifetimeSeconds)
        {
            CancelInvitation(sent.kind, sent.recipient.id);
            sent.time = now;
        }
    }
    // The sender's withdrawal would never arrive, and his next invitation would be taken for a repetition.
    while (!mReceived.entries.empty() && !IsOnline())
    {
        OnCancelInvitationNotification(mReceived.entries.front().sender.id, mReceived.entries.front().kind);
    }
    return true;
}

// Inviting

void InvitationInternal::ExtendInvitation(Kind kind, uint64_t context, UserId recipient,
                                          const std::u16string& text, uint32_t detail)
{
    const std::u16string name = recipient == UserId::None ? u"" : mAccount.LookupUserName(recipient);
    StartRequest(std::make_unique<ValidateExtendInvitationAsync>(
        *this,
        InvitationInfo{
            GetLocalUser(), {recipient, name}, kind, context, text, Plat::Time::GetSeconds(), detail}));
}

bool InvitationInternal::IsValid(const InvitationInfo& invitation) const
{
    if (invitation.sender.id == UserId::None || invitation.recipient.id == UserId::None)
    {
        return false;
    }
    AutomatchInterface* automatch = NetworkManager::Get()->GetAutomatchInterface();
    switch (invitation.kind)
    {
    case InvitationInfo::Game:
        return MatchInternal::Get().ValidateInvitation(invitation.context, invitation.recipient.id,
                                                       invitation.text);
    case InvitationInfo::Party:
        return automatch && automatch->ValidateExtendAutomatchInvitation(invitation.context);
    case InvitationInfo::JoinRequest:
        return invitation.context == InvitationInfo::NoContext;
    default:
        return false;
    }
}

void InvitationInternal::Send(const InvitationInfo& invitation)
{
    if (IsValid(invitation) && !mSent.Find(invitation.kind, invitation.recipient.id))
    {
        mSent.entries.push_back(invitation);
        if (StartRequest(mServices.invitation->CreateExtendInvitationAsync(invitation)) >= 0)
        {
            return;
        }
    }
    OnExtendInvitationComplete(invitation, false);
}

void InvitationInternal::OnExtendInvitationComplete(const InvitationInfo& invitation, bool succeeded)
{
    if (!succeeded)
    {
        mSent.Take(invitation.kind, invitation.recipient.id);
    }
    DispatchEvent(
        ExtendInvitationEvent(succeeded && mSent.Find(invitation.kind, invitation.recipient.id), invitation));
}

void InvitationInternal::CancelInvitation(Kind kind, UserId recipient)
{
    const InvitationInfo* sent = mSent.Find(kind, recipient);
    if (!sent || StartRequest(mServices.invitation->CreateCancelInvitationAsync(*sent)) < 0)
    {
        StartRequest(std::make_unique<CancelInvitationFailureAsync>(
            *this, sent ? *sent : InvitationInfo{{}, {recipient, {}}, kind, 0, {}}));
    }
}

void InvitationInternal::CancelInvitationsOfKind(Kind kind)
{
    for (const InvitationInfo& sent : mSent.entries)
    {
        if (sent.kind == kind)
        {
            CancelInvitation(kind, sent.recipient.id);
        }
    }
}

void InvitationInternal::OnCancelInvitationComplete(const InvitationInfo& invitation, bool succeeded)
{
    // The service forgets a player's invitations together with him: there is nothing to try again.
    const bool isRemoved = (succeeded || !IsOnline()) && mSent.Remove(invitation);
    DispatchEvent(CancelInvitationEvent(succeeded && isRemoved, invitation));
}

void InvitationInternal::OnReplyToInvitationNotification(Kind kind, UserId invitee, uint32_t reply)
{
    if (const std::optional<InvitationInfo> answered = mSent.Take(kind, invitee))
    {
        DispatchEvent(ReplyToInvitationReceivedEvent(true, *answered, reply));
        return;
    }
    dbTimeStampedTracefAux("OnReplyToInvitationNotification - reply from unmatched invitation with details "
                           "type:%d inviteeUserID:%d",
                           kind, uint32_t(invitee));
}

// Being invited

void InvitationInternal::OnExtendInvitationNotification(Kind kind, UserId sender, uint64_t context,
                                                        const std::u16string& text)
{
    FindCache<UserStatusCache>()->SetUserStatus(sender, UserStatusEntry::Online);
    StartRequest(std::make_unique<ExtendInvitationNotificationAsync>(
        *this, InvitationInfo{{sender, {}}, GetLocalUser(), kind, context, text, Plat::Time::GetSeconds()}));
}

void InvitationInternal::AddReceivedInvitation(const InvitationInfo& invitation)
{
    if (mReceived.Find(invitation.kind, invitation.sender.id))
    {
        return;
    }
    mReceived.entries.push_back(invitation);
    if (invitation.kind != InvitationInfo::JoinRequest || !AnswerJoinRequest(invitation.sender.id))
    {
        DispatchEvent(ExtendInvitationReceivedEvent(true, invitation));
    }
}

bool InvitationInternal::AnswerJoinRequest(UserId sender)
{
    MatchInternal& lobby = MatchInternal::Get();
    const MatchInfo* match = lobby.GetDescription();
    if (!lobby.IsConnected() || !match || AdvertisementService::IsUnlisted(*match))
    {
        ReplyToInvitation(InvitationInfo::JoinRequest, sender, InvitationInfo::NotInMatch);
        return true;
    }
    if (!match->password.empty() || match->state == AdvertisementInfo::State::Started)
    {
        return false;
    }
    ExtendInvitation(InvitationInfo::Game, match->matchId, sender, {}, InvitationInfo::AnswersJoinRequest);
    ReplyToInvitation(InvitationInfo::JoinRequest, sender, InvitationInfo::Accepted);
    return true;
}

void InvitationInternal::OnCancelInvitationNotification(UserId sender, Kind kind)
{
    mAccount.LookupUserName(sender);
    // One that the player hasn't been shown yet must not come up after its withdrawal.
    for (AsyncJob* job : FindRequests(ExtendInvitationNotificationAsync::Name))
    {
        if (static_cast<ExtendInvitationNotificationAsync*>(job)->IsFor(kind, sender))
        {
            NetworkManager::Get()->GetOnlineDriver().Remove(job);
        }
    }
    if (const std::optional<InvitationInfo> withdrawn = mReceived.Take(kind, sender))
    {
        DispatchEvent(CancelInvitationReceivedEvent(true, *withdrawn));
        return;
    }
    dbTimeStampedTracefAux("OnCancelInvitationNotification - received unmatched cancel invitation with "
                           "details type:%d inviterUserID:%d",
                           kind, uint32_t(sender));
}

void InvitationInternal::ReplyToInvitation(Kind kind, UserId sender, uint32_t reply)
{
    const InvitationInfo* received = mReceived.Find(kind, sender);
    if (!received || StartRequest(mServices.invitation->CreateReplyToInvitationAsync(*received, reply)) < 0)
    {
        StartRequest(std::make_unique<ReplyToInvitationFailureAsync>(
            *this, received ? *received : InvitationInfo{{sender, {}}, {}, kind, 0, {}}, reply));
    }
}

void InvitationInternal::OnReplyToInvitationComplete(const InvitationInfo& invitation, uint32_t reply,
                                                     bool succeeded)
{
    DispatchEvent(ReplyToInvitationEvent(succeeded && mReceived.Remove(invitation), invitation, reply));
}

}
