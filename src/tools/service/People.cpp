#include "tools/service/People.h"

#include "tools/service/Content.h"
#include "tools/service/Ratings.h"

namespace Ostra
{

using Quazal::FriendsClient, Quazal::MessageRecipient;

namespace
{
constexpr int MaxRelations = 200;
constexpr size_t MaxChannelMembers = 200; // a program that is refused tries another channel
constexpr size_t MaxStatusSize = 64, MaxSubjectSize = 256, MaxLineSize = 1024,
                 MaxBodySize = 16384; // of what programs tell each other

Quazal::TextMessage MakeMessage(const User& from, MessageRecipient to, const String& subject,
                                const String& body)
{
    Quazal::TextMessage message;
    message.recipient = to;
    message.senderId = from.id;
    message.senderName = from.name;
    message.subject = subject;
    message.body = body;
    return message;
}
}

People::People(Shared& shared, Ratings& ratings)
    : mShared(shared), mDatabase(shared.database), mRatings(ratings)
{
    for (const String& name : shared.content.channels)
    {
        mChannels[++shared.lastGathering].name = name;
    }

    CallTable& calls = shared.calls;
    calls.Serve<Methods::RequestFriendship>(this, &People::RequestFriendship);
    calls.Serve<Methods::AcceptFriendship>(this, &People::AcceptFriendship);
    calls.Serve<Methods::DeclineFriendship>(this, &People::DeclineFriendship);
    calls.Serve<Methods::Ignore>(this, &People::Ignore);
    calls.Serve<Methods::ClearRelationship>(this, &People::ClearRelationship);
    calls.Serve<Methods::ListRelationships>(this, &People::ListRelationships);
    calls.Serve<Methods::GetRelationships>(this, &People::ListRequestsReceived);
    calls.Serve<Methods::SetStatusText>(this, &People::SetStatus);
    calls.Serve<Methods::GetStatusText>(this, &People::GetStatus);
    calls.Serve<Methods::GetChatChannels>(this, &People::ListChannels);
    calls.Serve<Methods::Participate>(this, &People::JoinChannel);
    calls.Serve<Methods::CancelParticipation>(this, &People::LeaveChannel);
    calls.Serve<Methods::GetChannelParticipants>(this, &People::ListMembers);
    calls.Serve<Methods::DeliverMessage>(this, &People::Deliver);
    shared.sessions.OnLogOut([this](const User& user) { OnLogOut(user); });
}

void People::OnLogOut(const User& user)
{
    constexpr uint32_t memberGone = ChatNotice + 1;
    for (auto& [id, channel] : mChannels)
    {
        if (std::erase(channel.members, user.id) == 0)
        {
            continue;
        }
        for (const Id member : channel.members)
        {
            mShared.sessions.Notify(member, {user.id, memberGone, id, user.id, user.name});
        }
    }
    for (const auto& [other] : mDatabase.Query<Id>("SELECT other FROM relations WHERE owner = ? AND kind = ?",
                                                   user.id, FriendsClient::Friends))
    {
        mShared.sessions.Send(other,
                              MakeMessage(user, {MessageRecipient::Principal, other}, u"R:FriendOff", u""));
    }
}

// Friends ---------------------------------------------------------------------------------------------------

uint8_t People::GetRelation(Id owner, Id other)
{
    return mDatabase
        .QueryOne<uint8_t>("SELECT kind FROM relations WHERE owner = ? AND other = ?", owner, other)
        .value_or(0);
}

void People::SetRelation(Id owner, Id other, uint8_t kind)
{
    mDatabase.Execute("DELETE FROM relations WHERE owner = ? AND other = ?", owner, other);
    if (kind == 0)
    {
        return;
    }
    Require(mDatabase.QueryOne<int>("SELECT count(*) FROM relations WHERE owner = ?", owner) < MaxRelations,
            Result::AccessDenied);
    mDatabase.Execute("INSERT INTO relations VALUES (?, ?, ?)", owner, other, kind);
}

Id People::FindOther(const Session& session, const String& name) const
{
    const Id other = mShared.FindProfile(name);
    Require(other != 0 && other != session.id, Result::InvalidPID);
    return other;
}

void People::RequestFriendship(Session& session, const String& name)
{
    const Id other = FindOther(session, name);
    if (GetRelation(other, session.id) == FriendsClient::RequestsSent)
    {
        AcceptFriendship(session, other);
    }
    else if (GetRelation(session.id, other) != FriendsClient::Friends)
    {
        SetRelation(session.id, other, FriendsClient::RequestsSent);
    }
}

void People::AcceptFriendship(Session& session, Id other)
{
    Require(GetRelation(other, session.id) == FriendsClient::RequestsSent, Result::InvalidPID);
    SetRelation(other, session.id, FriendsClient::Friends);
    SetRelation(session.id, other, FriendsClient::Friends);
}

void People::DeclineFriendship(Session& session, Id other)
{
    Require(GetRelation(other, session.id) == FriendsClient::RequestsSent, Result::InvalidPID);
    SetRelation(other, session.id, 0);
}

void People::Ignore(Session& session, const String& name)
{
    const Id other = FindOther(session, name);
    ClearRelationship(session, other);
    SetRelation(session.id, other, FriendsClient::Ignored);
}

void People::ClearRelationship(Session& session, Id other)
{
    SetRelation(session.id, other, 0);
    if (!mShared.Ignores(other, session.id))
    {
        SetRelation(other, session.id, 0);
    }
}

void People::ListRelationships(Session& session, uint8_t kind, Ids& ids, Strings& names)
{
    for (const auto& [id, name] :
         mDatabase.Query<Id, std::u16string>("SELECT id, name FROM relations JOIN profiles ON id = other "
                                             "WHERE owner = ? AND kind = ? ORDER BY name",
                                             session.id, kind))
    {
        ids.push_back(id);
        names.push_back(name);
    }
}

void People::ListRequestsReceived(Session& session, Id own, Strings& names, Ids& ids)
{
    Require(own == session.id, Result::AccessDenied);
    for (const auto& [id, name] : mDatabase.Query<Id, std::u16string>(
             "SELECT id, name FROM relations JOIN profiles ON id = owner WHERE other = ?1 AND kind = ?2 "
             "AND id NOT IN (SELECT other FROM relations WHERE owner = ?1) ORDER BY name LIMIT ?3",
             own, FriendsClient::RequestsSent, MaxRelations))
    {
        ids.push_back(id);
        names.push_back(name);
    }
}

void People::SetStatus(Session& session, const String& text)
{
    Require(text.GetText().size() <= MaxStatusSize, Result::InvalidArgument);
    session.status = text.GetText();
}

void People::GetStatus(Session&, Id other, String& text)
{
    const Session* found = mShared.sessions.Find(other);
    // Two friends who log in at once ask before they have set theirs, and must not miss each other.
    text = !found ? u"" : found->status.empty() ? u"Online" : found->status;
}

// Chat ------------------------------------------------------------------------------------------------------

People::Channel& People::GetChannel(Id id)
{
    Require(mChannels.contains(id), Result::InvalidGID);
    return mChannels[id];
}

void People::ListChannels(Session&, Ids& ids, Strings& names, Numbers& memberCounts)
{
    for (const auto& [id, channel] : mChannels)
    {
        ids.push_back(id);
        names.push_back(channel.name);
        memberCounts.push_back(uint32_t(channel.members.size()));
    }
}

void People::JoinChannel(Session& session, Id id, const String&)
{
    Ids& members = GetChannel(id).members;
    std::erase(members, session.id);
    Require(members.size() < MaxChannelMembers, Result::AccessDenied);
    members.push_back(session.id);
}

void People::LeaveChannel(Session& session, Id id, const String&)
{
    std::erase(GetChannel(id).members, session.id);
}

void People::ListMembers(Session&, Id id, std::vector<Quazal::ParticipantEntry>& members)
{
    for (const Id member : GetChannel(id).members)
    {
        Quazal::ParticipantEntry& entry = members.emplace_back();
        entry.PID = member;
        entry.Name = mShared.sessions.Find(member)->name;
        entry.Stats = mRatings.GetEntries(Ratings::Player, member, false);
    }
}

/// Programs tell all friends at once who comes and goes.
bool People::MayWrite(const Session& session, uint32_t kind, Id to, const std::u16string& subject)
{
    const bool isNotice = kind == MessageRecipient::Principal && !subject.empty();
    if (isNotice && mShared.AreFriends(session.id, to))
    {
        return true;
    }
    return isNotice && ToLower(subject).starts_with(u"r:") // programs don't look at the case either
               ? mShared.Allows(mShared.limits.approaches, session, "notices to strangers")
               : mShared.Allows(mShared.limits.lines, session, "lines of chat");
}

void People::Deliver(Session& session, uint32_t kind, Id to, const String& className, const String& subject,
                     const String& body)
{
    Require(className == Quazal::TextMessage::ClassName && subject.GetText().size() <= MaxSubjectSize &&
                body.GetText().size() <= MaxBodySize,
            Result::InvalidArgument);

    const bool isForPrograms =
        kind == MessageRecipient::Principal ? subject != u"" : subject == u"N:Jn" || subject == u"N:Lv";
    Require(isForPrograms || body.GetText().size() <= MaxLineSize, Result::InvalidArgument);
    Require(MayWrite(session, kind, to, subject.GetText()), Result::AccessDenied);

    const Quazal::TextMessage message = MakeMessage(session, {kind, to}, subject, body);
    if (kind == MessageRecipient::Principal)
    {
        return Require(mShared.sessions.Send(to, message), Result::InvalidPID);
    }

    // A program says goodbye to a channel only after it has left.
    Require(kind == MessageRecipient::Channel, Result::InvalidArgument);
    const Ids& members = GetChannel(to).members;
    Require(Contains(members, session.id) || subject == u"N:Lv", Result::AccessDenied);
    for (const Id member : members)
    {
        mShared.sessions.Send(member, message);
    }
}

}
