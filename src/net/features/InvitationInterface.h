#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/UserStats.h"

namespace Net
{

struct InvitationInfo
{
    enum Kind : uint32_t
    {
        NoKind = 0,
        Game = 1,       // context: the match id; text: its password
        Party = 2,      // context: the id of the automatch team
        JoinRequest = 3 // asks to be invited; no context
    };
    static constexpr uint64_t NoContext = ~uint64_t(0);
    /// The replies that the feature gives by itself. The screens have more.
    static constexpr uint32_t Accepted = 1, NotInMatch = 8;
    /// The detail of an invitation that the recipient has asked for.
    static constexpr uint32_t AnswersJoinRequest = 2;

    NamedUserID sender, recipient;
    Kind kind = NoKind;
    uint64_t context = 0;
    std::u16string text;
    int64_t time = 0;    // seconds since 1970
    uint32_t detail = 0; // the caller's own
};

/// Base of all events of the category.
struct InvitationInfoEvent : InvitationEvent
{
    InvitationInfoEvent(int type, bool succeeded, InvitationInfo about, uint32_t answer)
        : InvitationEvent(type, about.kind, succeeded), invitation(std::move(about)), reply(answer)
    {}
    InvitationInfo invitation;
    uint32_t reply; // in the two events that are about one
};

template<int type> struct NumberedInvitationEvent : InvitationInfoEvent
{
    static constexpr int Type = type;
    NumberedInvitationEvent(bool succeeded, InvitationInfo about, uint32_t answer = 0)
        : InvitationInfoEvent(type, succeeded, std::move(about), answer)
    {}
};
using ExtendInvitationEvent = NumberedInvitationEvent<0>;
using CancelInvitationEvent = NumberedInvitationEvent<1>;
using ReplyToInvitationEvent = NumberedInvitationEvent<2>;
using ExtendInvitationReceivedEvent = NumberedInvitationEvent<3>;
using CancelInvitationReceivedEvent = NumberedInvitationEvent<4>;
using ReplyToInvitationReceivedEvent = NumberedInvitationEvent<5>;

/// Invitations between users of the online service, one of each kind between two of them. Each request ends
/// in the event of its name. What isn't answered within 30 seconds is withdrawn.
class InvitationInterface : public NetworkMemoryPool
{
public:
    using Kind = InvitationInfo::Kind;

    virtual ~InvitationInterface() = default;

    virtual void ExtendInvitation(Kind kind, uint64_t context, UserId recipient, const std::u16string& text,
                                  uint32_t detail) = 0;
    virtual void CancelInvitation(Kind kind, UserId recipient) = 0;
    virtual void CancelInvitationsOfKind(Kind kind) = 0;
    virtual void ReplyToInvitation(Kind kind, UserId sender, uint32_t reply) = 0;

    // The kind is ignored: the lists hold invitations of every kind.
    virtual bool GetSentInvitations(Kind kind, int controller, std::vector<InvitationInfo>& list) = 0;
    virtual bool GetReceivedInvitations(Kind kind, int controller, std::vector<InvitationInfo>& list) = 0;
};

}
