#pragma once

#include "kits/phrase/LocString.h"
#include "net/core/Event.h"

namespace Net
{
struct InvitationInfoEvent;
}

/// How the player is told what has become of friendships and invitations. Empty: it isn't worth a line.
LocString GetRelationshipNotice(const Net::RelationshipEvent& event);
LocString GetInvitationNotice(const Net::InvitationInfoEvent& event);
