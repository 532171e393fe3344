#pragma once

#include "net/online/Services.h"

namespace Net
{

/// Sends, withdraws and answers invitations. Each job ends in the invitation feature's completion.
class QuazalInvitationService final : public InvitationService
{
public:
    Job CreateExtendInvitationAsync(const InvitationInfo& invitation) override;
    Job CreateCancelInvitationAsync(const InvitationInfo& invitation) override;
    Job CreateReplyToInvitationAsync(const InvitationInfo& invitation, uint32_t reply) override;
};

}
