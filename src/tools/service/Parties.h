#pragma once

#include "tools/service/Shared.h"

namespace Ostra
{

class Matches;
class Ratings;

/// Friends who look for a match together, and invitations: into a party, into a match, or asking to be let
/// in.
class Parties
{
public:
    Parties(Shared& shared, Matches& matches, Ratings& ratings);

    /// The leader first. Only himself for a player without a party.
    Ids GetMembers(Id player) const;

    /// Told of a leader whose party has changed or ended.
    std::function<void(Id leader)> onChanged;

private:
    struct Invitation
    {
        Id to, gathering;
        Notice kind;
    };

    Ids& GetParty(Id id);
    Id FindPartyOf(Id player) const;
    void Add(Id party, Id player);
    /// A party ends with its leader.
    void Remove(Id player, bool flag);
    /// By somebody in the match, and has not answered yet.
    bool IsInvited(Id player, Id match) const;
    std::optional<Invitation> TakeInvitation(Id from, Id to, Id gathering);

    void Create(Session&, const Quazal::GatheringHolder&, Id& id);
    void Destroy(Session&, Id id);
    void RemoveMember(Session&, Id id, Id member, uint16_t flag, uint32_t);
    void Invite(Session&, const String& name, Id gathering, const String& text, bool& isDone);
    void Cancel(Session&, const String& name, Id gathering, bool& isDone);
    void Reply(Session&, const String& name, Id gathering, uint32_t reply, const String&, bool& isDone);

    Shared& mShared;
    Matches& mMatches;
    Ratings& mRatings;
    std::map<Id, Ids> mParties;
    std::map<Id, Id> mPartyOf;                          // by member
    std::map<Id, std::vector<Invitation>> mInvitations; // by sender, the oldest first
};

}
