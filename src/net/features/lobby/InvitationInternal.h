#pragma once

#include <optional>
#include <vector>

#include "net/core/AsyncJob.h"
#include "net/features/InvitationInterface.h"

namespace Net
{

class AccountInternal;
class AdvertisementInternal;
class ServiceLayer;

/// Keeps the invitations that were sent and received, withdraws those that nobody answers, and answers by
/// itself the requests to join a game that has no password.
class InvitationInternal : public InvitationInterface, public AsyncJob
{
public:
    static InvitationInternal& Get();

    using InvitationInterface::operator new;
    using InvitationInterface::operator delete;

    static constexpr int64_t LifetimeSeconds = 30;

    InvitationInternal(ServiceLayer& services, AccountInternal& account,
                       AdvertisementInternal& advertisements);

    void ExtendInvitation(Kind kind, uint64_t context, UserId recipient, const std::u16string& text,
                          uint32_t detail) override;
    void CancelInvitation(Kind kind, UserId recipient) override;
    void CancelInvitationsOfKind(Kind kind) override;
    void ReplyToInvitation(Kind kind, UserId sender, uint32_t reply) override;
    bool GetSentInvitations(Kind kind, int controller, std::vector<InvitationInfo>& list) override;
    bool GetReceivedInvitations(Kind kind, int controller, std::vector<InvitationInfo>& list) override;

    bool Step() override;

    // For the service's jobs.

    void OnExtendInvitationComplete(const InvitationInfo& invitation, bool succeeded);
    void OnCancelInvitationComplete(const InvitationInfo& invitation, bool succeeded);
    void OnReplyToInvitationComplete(const InvitationInfo& invitation, uint32_t reply, bool succeeded);

    // For its notifications.

    void OnExtendInvitationNotification(Kind kind, UserId sender, uint64_t context,
                                        const std::u16string& text);
    void OnCancelInvitationNotification(UserId sender, Kind kind);
    void OnReplyToInvitationNotification(Kind kind, UserId invitee, uint32_t reply);

private:
    class ValidateExtendInvitationAsync;
    class CancelInvitationFailureAsync;
    class ReplyToInvitationFailureAsync;
    class ExtendInvitationNotificationAsync;

    /// The invitations in one direction, oldest first: one of each kind for each other user.
    struct List
    {
        const InvitationInfo* Find(Kind kind, UserId user) const;
        std::optional<InvitationInfo> Take(Kind kind, UserId user);
        /// Not one that has taken its place since.
        bool Remove(const InvitationInfo& invitation);
        bool CopyTo(std::vector<InvitationInfo>& list, int controller) const;

        NamedUserID InvitationInfo::*other;
        std::vector<InvitationInfo> entries;
    };

    NamedUserID GetLocalUser();
    bool IsOnline() const;
    bool IsValid(const InvitationInfo& invitation) const;
    void Send(const InvitationInfo& invitation);
    void AddReceivedInvitation(const InvitationInfo& invitation);
    /// False: the player has to decide.
    bool AnswerJoinRequest(UserId sender);

    ServiceLayer& mServices;
    AccountInternal& mAccount;
    AdvertisementInternal& mAdvertisements;
    List mSent{&InvitationInfo::recipient, {}}, mReceived{&InvitationInfo::sender, {}};
};

}
