#include "tools/service/Parties.h"

#include <algorithm>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "tools/service/Matches.h"
#include "tools/service/Ratings.h"

namespace Ostra
{

namespace
{
constexpr size_t MaxPartySize = 4, MaxOpenInvitations = 32, MaxInvitationText = 1024;
constexpr uint32_t Invited = 3, InvitationCancelled = 4, InvitationAnswered = 5; // in all three kinds
constexpr uint32_t MemberAdded = AutomatchNotice + 8, MemberRemoved = AutomatchNotice + 9,
                   PartyDestroyed = AutomatchNotice + 10;
}

Parties::Parties(Shared& shared, Matches& matches, Ratings& ratings)
    : mShared(shared), mMatches(matches), mRatings(ratings)
{
    shared.calls.Serve<Methods::CreateParty>(this, &Parties::Create);
    shared.calls.Serve<Methods::DestroyParty>(this, &Parties::Destroy);
    shared.calls.Serve<Methods::RemovePartyMember>(this, &Parties::RemoveMember);
    shared.calls.Serve<Methods::ExtendInvitation>(this, &Parties::Invite);
    shared.calls.Serve<Methods::CancelInvitation>(this, &Parties::Cancel);
    shared.calls.Serve<Methods::ReplyToInvitation>(this, &Parties::Reply);
    matches.isInvited = std::bind_front(&Parties::IsInvited, this);
    shared.sessions.OnLogOut([this](const User& user) {
        for (const Invitation& open : mInvitations[user.id])
        {
            mShared.sessions.Notify(open.to, {user.id, open.kind + InvitationCancelled, open.gathering, 0});
        }
        mInvitations.erase(user.id);
        Remove(user.id, false);
    });
}

Ids& Parties::GetParty(Id id)
{
    Require(mParties.contains(id), Result::InvalidGID);
    return mParties[id];
}

Id Parties::FindPartyOf(Id player) const
{
    const auto found = mPartyOf.find(player);
    return found == mPartyOf.end() ? 0 : found->second;
}

Ids Parties::GetMembers(Id player) const
{
    const Id party = FindPartyOf(player);
    return party != 0 ? mParties.at(party) : Ids{player};
}

void Parties::Add(Id party, Id player)
{
    Remove(player, false);
    Ids& members = mParties[party];
    members.push_back(player);
    mPartyOf[player] = party;
    onChanged(player);
    if (members.size() == 1)
    {
        return;
    }
    onChanged(members.front());

    std::string text;
    for (const Id member : members)
    {
        text +=
            Fault::Format("%s%u %S", text.empty() ? "" : " ", member, mShared.sessions.Find(member)->name);
    }
    const Id team = mRatings.GetTeamId(members);
    for (const Id member : members)
    {
        mShared.sessions.Notify(member, {player, MemberAdded, team, party, Fault::ToWide(text)});
    }
}

void Parties::Remove(Id player, bool flag)
{
    const Id party = FindPartyOf(player);
    if (party == 0)
    {
        return;
    }
    const Ids before = mParties[party];
    onChanged(before.front());
    if (player == before.front())
    {
        mParties.erase(party);
        for (const Id member : before)
        {
            mPartyOf.erase(member);
            if (member != player)
            {
                mShared.sessions.Notify(member, {player, PartyDestroyed, party, 0});
            }
        }
        return;
    }
    std::erase(mParties[party], player);
    mPartyOf.erase(player);
    const Id team = mRatings.GetTeamId(mParties[party]);
    for (const Id member : before)
    {
        mShared.sessions.Notify(member, {player, MemberRemoved, team, party,
                                         Fault::ToWide(Fault::Format("%u %d", player, int(flag)))});
    }
}

void Parties::Create(Session& session, const Quazal::GatheringHolder&, Id& id)
{
    id = ++mShared.lastGathering;
    Add(id, session.id);
}

void Parties::Destroy(Session& session, Id id)
{
    Require(GetParty(id).front() == session.id, Result::AccessDenied);
    Remove(session.id, false);
}

void Parties::RemoveMember(Session& session, Id id, Id member, uint16_t flag, uint32_t)
{
    Require(GetParty(id).front() == session.id || member == session.id, Result::AccessDenied);
    Require(FindPartyOf(member) == id, Result::InvalidPID);
    Remove(member, flag == 1);
}

// Invitations -----------------------------------------------------------------------------------------------

bool Parties::IsInvited(Id player, Id match) const
{
    return std::ranges::any_of(mMatches.Find(match)->participants, [&](Id sender) {
        const auto open = mInvitations.find(sender);
        return open != mInvitations.end() && std::ranges::any_of(open->second, [&](const Invitation& each) {
                   return each.to == player && each.gathering == match;
               });
    });
}

std::optional<Parties::Invitation> Parties::TakeInvitation(Id from, Id to, Id gathering)
{
    std::vector<Invitation>& open = mInvitations[from];
    const auto found = std::ranges::find_if(
        open, [&](const Invitation& each) { return each.to == to && each.gathering == gathering; });
    if (found == open.end())
    {
        return {};
    }
    const Invitation invitation = *found;
    open.erase(found);
    return invitation;
}

void Parties::Invite(Session& session, const String& name, Id gathering, const String& text, bool& isDone)
{
    Require(text.GetText().size() <= MaxInvitationText, Result::InvalidArgument);
    const Matches::Match* match = mMatches.Find(gathering);
    const Notice kind = gathering == 0 ? JoinRequestNotice : match ? MatchNotice : AutomatchNotice;
    Require(gathering == 0 || (match ? Contains(match->participants, session.id)
                                     : GetParty(gathering).front() == session.id),
            Result::AccessDenied);
    const Session* other = mShared.sessions.Find(name.GetText());
    isDone =
        other && other != &session && !mShared.Ignores(other->id, session.id) &&
        (mShared.AreFriends(session.id, other->id) ||
         mShared.Allows(mShared.limits.approaches, session, "notices to strangers")) &&
        mShared.sessions.NotifyUnlessFlooded(other->id, {session.id, kind + Invited, gathering, 0, text});
    if (!isDone)
    {
        return;
    }

    TakeInvitation(session.id, other->id, gathering);
    std::vector<Invitation>& open = mInvitations[session.id];
    if (open.size() == MaxOpenInvitations)
    {
        open.erase(open.begin());
    }
    open.push_back({other->id, gathering, kind});
}

void Parties::Cancel(Session& session, const String& name, Id gathering, bool& isDone)
{
    const Session* other = mShared.sessions.Find(name.GetText());
    const std::optional<Invitation> invitation =
        other ? TakeInvitation(session.id, other->id, gathering) : std::nullopt;
    isDone = invitation.has_value();
    if (isDone)
    {
        mShared.sessions.Notify(other->id,
                                {session.id, invitation->kind + InvitationCancelled, gathering, 0});
    }
}

void Parties::Reply(Session& session, const String& name, Id gathering, uint32_t reply, const String&,
                    bool& isDone)
{
    constexpr uint32_t accepted = 1;
    const Session* sender = mShared.sessions.Find(name.GetText());
    const std::optional<Invitation> invitation =
        sender ? TakeInvitation(sender->id, session.id, gathering) : std::nullopt;
    isDone = invitation.has_value();
    if (!isDone)
    {
        return;
    }
    const bool joins =
        invitation->kind == AutomatchNotice && reply == accepted && FindPartyOf(session.id) != gathering;
    if (joins && !(mParties.contains(gathering) && mParties[gathering].size() < MaxPartySize))
    {
        // His program keeps an invitation whose reply has failed, until it hears of its withdrawal.
        mInvitations[sender->id].push_back(*invitation);
        throw Refusal{mParties.contains(gathering) ? Result::AccessDenied : Result::InvalidGID};
    }
    mShared.sessions.Notify(sender->id,
                            {session.id, invitation->kind + InvitationAnswered, gathering, reply});
    if (joins)
    {
        Add(gathering, session.id);
    }
}

}
