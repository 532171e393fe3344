#include "net/online/matches/QuazalInvitationService.h"

#include "net/cache/PingCache.h"
#include "net/cache/UserCaches.h"
#include "net/features/lobby/InvitationInternal.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

/// The service wants the other user by name, and tells the kinds of invitation apart by the gathering.
class InvitationCallAsync : public OneCallJob
{
protected:
    InvitationCallAsync(const char* name, InvitationInfo invitation, UserId other)
        : OneCallJob(name), mInvitation(std::move(invitation)), mOther(other)
    {}

    const InvitationInfo mInvitation;

private:
    virtual void Call(const Quazal::String& otherName, uint32_t gathering) = 0;

    Readiness Prepare() final
    {
        if (FindCache<UserNameCache>()->Lookup(mOther).state == CacheEntry::State::Pending)
        {
            return Readiness::Wait;
        }
        const bool isKnown =
            mInvitation.kind >= InvitationInfo::Game && mInvitation.kind <= InvitationInfo::JoinRequest;
        return isKnown ? Readiness::Ready : Readiness::Refused;
    }

    void StartCall() final
    {
        Call(FindCache<UserNameCache>()->Lookup(mOther).name,
             mInvitation.context == InvitationInfo::NoContext ? 0 : uint32_t(mInvitation.context));
        TraceStart();
    }

    const UserId mOther;
};

class QuazalExtendInvitationAsync final : public InvitationCallAsync
{
public:
    explicit QuazalExtendInvitationAsync(const InvitationInfo& invitation)
        : InvitationCallAsync("ExtendInvitationAsync", invitation, invitation.recipient.id)
    {}

private:
    void Call(const Quazal::String& name, uint32_t gathering) override
    {
        if (mInvitation.kind == InvitationInfo::Party)
        {
            // The leader is to see whether he reaches a team-mate now, not whether he once did.
            mPing = &FindCache<PingCache>()->QueueRefresh(mInvitation.recipient.id);
            mPing->stamp = 0;
        }
        Quazal::CallExtendInvitation(Begin(), Session().GetMatchProtocol(), name, gathering, mInvitation.text,
                                     &mIsDelivered);
    }

    bool IsWaiting() override { return mPing && mPing->stamp == 0; }

    void Finish(bool succeeded) override
    {
        InvitationInternal::Get().OnExtendInvitationComplete(mInvitation, succeeded && mIsDelivered);
    }

    PingEntry* mPing = nullptr;
    bool mIsDelivered = false;
};

class QuazalCancelInvitationAsync final : public InvitationCallAsync
{
public:
    explicit QuazalCancelInvitationAsync(const InvitationInfo& invitation)
        : InvitationCallAsync("CancelInvitationAsync", invitation, invitation.recipient.id)
    {}

private:
    void Call(const Quazal::String& name, uint32_t gathering) override
    {
        Quazal::CallCancelInvitation(Begin(), Session().GetMatchProtocol(), name, gathering, nullptr);
    }

    void Finish(bool succeeded) override
    {
        InvitationInternal::Get().OnCancelInvitationComplete(mInvitation, succeeded);
    }
};

class QuazalReplyToInvitationAsync final : public InvitationCallAsync
{
public:
    QuazalReplyToInvitationAsync(const InvitationInfo& invitation, uint32_t reply)
        : InvitationCallAsync("ReplyToInvitationAsync", invitation, invitation.sender.id), mReply(reply)
    {}

private:
    void Call(const Quazal::String& name, uint32_t gathering) override
    {
        Quazal::CallReplyToInvitation(Begin(), Session().GetMatchProtocol(), name, gathering, mReply, u"",
                                      nullptr);
    }

    void Finish(bool succeeded) override
    {
        InvitationInternal::Get().OnReplyToInvitationComplete(mInvitation, mReply, succeeded);
    }

    const uint32_t mReply;
};

}

InvitationService::Job QuazalInvitationService::CreateExtendInvitationAsync(const InvitationInfo& invitation)
{
    return std::make_unique<QuazalExtendInvitationAsync>(invitation);
}

InvitationService::Job QuazalInvitationService::CreateCancelInvitationAsync(const InvitationInfo& invitation)
{
    return std::make_unique<QuazalCancelInvitationAsync>(invitation);
}

InvitationService::Job QuazalInvitationService::CreateReplyToInvitationAsync(const InvitationInfo& invitation,
                                                                             uint32_t reply)
{
    return std::make_unique<QuazalReplyToInvitationAsync>(invitation, reply);
}

}
