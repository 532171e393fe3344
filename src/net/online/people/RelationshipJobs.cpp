#include "net/online/people/RelationshipJobs.h"

#include <algorithm>
#include <array>

#include "kits/fault/Format.h"
#include "kits/host/Crt.h"
#include "net/cache/UserCaches.h"
#include "net/core/Listener.h"
#include "net/features/Queries.h"
#include "net/features/account/AccountInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"
#include "net/online/people/Accounts.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

/// By their codes.
constexpr std::array<std::u16string_view, 8> RelationshipSubjects = {
    u"R:AddFr",    u"R:AcceptFr", u"R:DeclineFr", u"R:Ignore",
    u"R:ClearRel", u"R:FriendOn", u"R:FriendOff", u"R:FriendSetPr"};

RelationshipCode FindRelationshipCode(std::u16string_view subject)
{
    const auto found = std::ranges::find_if(
        RelationshipSubjects, [&](std::u16string_view known) { return Crt::WcsICmp(known, subject) == 0; });
    return RelationshipCode(found - RelationshipSubjects.begin());
}

void SendRelationshipNotification(RelationshipCode code, UserId user, const std::u16string& text)
{
    const auto index = size_t(code);
    const std::u16string subject(index < RelationshipSubjects.size() ? RelationshipSubjects[index] : u"");
    StartRequest(ServiceLayer::Get().chat->CreateSendWhisperAsync({user, {}, text, NoChatChannel, subject}));
}

RelationshipCache& GetRelationshipCache()
{
    return *FindCache<RelationshipCache>();
}

void RefreshRelationships(UserId owner)
{
    GetRelationshipCache().QueueRefresh(owner).isOutdated = true;
}

std::vector<Relationship>& GetList(RelationshipLists& lists, Relationship::Type type)
{
    return lists[size_t(type)];
}

/// One call for each of the four lists, then one for the presence of each friend.
class QuazalGetRelationshipAsync : public CallJob<>
{
public:
    /// Of one user. Others stay queued for the next batches.
    QuazalGetRelationshipAsync(RelationshipCache& cache, const Cache::Batch& batch)
        : CallJob(Needs::Profile, "GetRelationshipAsync"), mCache(cache),
          mEntry(static_cast<RelationshipEntry&>(*batch.begin()->second)), mOwner(UserId(mEntry.key))
    {
        mEntry.isOutdated = false;
    }

private:
    using Type = Relationship::Type;

    bool Advance() override
    {
        if (mType != Type::None && !(mAsked == 0 ? StoreList() : StorePresence()))
        {
            GiveUp();
            return false;
        }
        if (mType != Type::Ignored)
        {
            mType = Type(uint32_t(mType) + 1);
            CallForList();
            return true;
        }
        if (const std::vector<Relationship>& friends = GetList(mLists, Type::Friend); mAsked < friends.size())
        {
            mStatus = u""; // a call that fails must not leave the last friend's
            Session().GetAccountManagementClient()->GetStatusText(
                Begin(), ToPrincipalId(friends[mAsked++].other), &mStatus);
            return true;
        }
        mEntry.lists = std::move(mLists);
        mCache.MarkValid(mEntry);
        if (mEntry.isOutdated)
        {
            mCache.QueueRefresh(mOwner);
        }
        return false;
    }

    void GiveUp() override { mCache.MarkDone(mEntry); }

    void CallForList()
    {
        using Quazal::FriendsClient;
        if (mType == Type::RequestReceived)
        {
            Quazal::CallGetRelationships(Begin(), Session().GetFriendsProtocol(), ToPrincipalId(mOwner),
                                         &mAskerNames, &mAskerIds);
            return;
        }
        const uint8_t kind = mType == Type::RequestSent ? FriendsClient::RequestsSent
                             : mType == Type::Friend    ? FriendsClient::Friends
                                                        : FriendsClient::Ignored;
        Session().GetFriendsClient()->ListRelationships(Begin(), kind, &mUsers);
    }

    bool StoreList()
    {
        if (!CheckCall(Fault::Format(
                "Net::QuazalGetRelationshipAsync - The call has failed retrieving relationship type '%d'.",
                int(mType))))
        {
            return false;
        }
        for (size_t i = 0;
             mType == Type::RequestReceived && i < std::min(mAskerIds.size(), mAskerNames.size()); ++i)
        {
            mUsers.push_back({mAskerIds[i], mAskerNames[i]});
        }
        for (const OnlineKit::Friend& user : std::exchange(mUsers, {}))
        {
            GetList(mLists, mType).push_back({mOwner, UserId(user.principalId), mType});
            RememberUser({UserId(user.principalId), user.name.GetText()});
        }
        return true;
    }

    /// A friend whose call fails counts as offline. Only the last call decides about the whole fetch.
    bool StorePresence()
    {
        std::vector<Relationship>& friends = GetList(mLists, Type::Friend);
        friends[mAsked - 1].presence = ReadPresence(mStatus.GetText());
        return mAsked < friends.size() ||
               CheckCall("Net::QuazalGetRelationshipAsync - The call has failed retrieving presence.");
    }

    RelationshipCache& mCache;
    RelationshipEntry& mEntry;
    const UserId mOwner;
    RelationshipLists mLists;

    Type mType = Type::None; // of the last list that was asked for
    size_t mAsked = 0;       // friends whose presence was asked for

    std::vector<OnlineKit::Friend> mUsers;
    std::vector<uint32_t> mAskerIds;
    std::vector<Quazal::String> mAskerNames;
    Quazal::String mStatus;
};

/// Changes a relationship, and tells the other user so.
class RelationshipJob : public OneCallJob
{
protected:
    RelationshipJob(const char* name, RelationshipCode code, UserId owner, NamedUserID other)
        : OneCallJob(name), mOther(std::move(other)), mCode(code), mOwner(owner)
    {}

    virtual void Announce(bool succeeded, RelationshipNotification outcome) = 0;

    static Readiness GetReadiness(const CacheEntry& entry)
    {
        if (entry.IsValid())
        {
            return Readiness::Ready;
        }
        if (entry.state == CacheEntry::State::Pending)
        {
            return Readiness::Wait;
        }
        return Readiness::Refused;
    }

    /// Of a user of whom only the name is known.
    Readiness FindId()
    {
        const UserIDEntry& entry = FindCache<UserIDCache>()->FindByName(mOther.name);
        mOther.id = entry.user.id;
        return GetReadiness(entry);
    }

    NamedUserID mOther;

private:
    void Finish(bool succeeded) final
    {
        if (mOther.name.empty() && mOther.id != UserId::None)
        {
            mOther.name = AccountInternal::Get().LookupUserName(mOther.id);
        }
        Announce(succeeded, {mOwner, mOther.id, mOther.name});

        // After a failure too: only a fetch takes the mark off a record, which shows as changing meanwhile.
        if (succeeded || IsMarked())
        {
            RefreshRelationships(mOwner);
        }
        if (succeeded)
        {
            SendRelationshipNotification(mCode, mOther.id, {});
        }
    }

    bool IsMarked() const
    {
        RelationshipEntry* entry = GetRelationshipCache().Find(mOwner);
        const Relationship* record = entry ? entry->FindUser(mOther.id) : nullptr;
        return record && record->isChanging;
    }

    const RelationshipCode mCode;
    const UserId mOwner;
};

class QuazalAddFriendAsync : public RelationshipJob
{
public:
    QuazalAddFriendAsync(UserId owner, NamedUserID other)
        : RelationshipJob("AddFriendAsync", RelationshipCode::AddFriend, owner, std::move(other))
    {}

private:
    /// The call takes the name and the whisper the id.
    Readiness Prepare() override
    {
        const bool hasId = mOther.id != UserId::None, hasName = !mOther.name.empty();
        if (hasId == hasName)
        {
            return hasId ? Readiness::Ready : Readiness::Refused;
        }
        if (hasId)
        {
            const UserNameEntry& entry = FindCache<UserNameCache>()->Lookup(mOther.id);
            mOther.name = entry.name;
            return GetReadiness(entry);
        }
        return FindId();
    }

    void StartCall() override { Session().GetFriendsClient()->RequestFriendship(Begin(), mOther.name); }

    void Announce(bool succeeded, RelationshipNotification outcome) override
    {
        DispatchEvent(AddFriendEvent(succeeded, std::move(outcome)));
    }
};

class QuazalAcceptFriendAsync : public RelationshipJob
{
public:
    QuazalAcceptFriendAsync(UserId owner, UserId other, bool accept)
        : RelationshipJob("AcceptFriendAsync",
                          accept ? RelationshipCode::AcceptFriend : RelationshipCode::DeclineFriend, owner,
                          {other, {}}),
          mAccepts(accept)
    {}

private:
    void StartCall() override
    {
        Quazal::FriendsClient& client = *Session().GetFriendsClient();
        const uint32_t other = ToPrincipalId(mOther.id);
        if (mAccepts)
        {
            client.AcceptFriendship(Begin(), other);
        }
        else
        {
            client.DeclineFriendship(Begin(), other);
        }
    }

    void Announce(bool succeeded, RelationshipNotification outcome) override
    {
        if (mAccepts)
        {
            DispatchEvent(AcceptFriendEvent(succeeded, std::move(outcome)));
        }
        else
        {
            DispatchEvent(DeclineFriendEvent(succeeded, std::move(outcome)));
        }
    }

    const bool mAccepts;
};

class QuazalIgnoreAsync : public RelationshipJob
{
public:
    QuazalIgnoreAsync(UserId owner, NamedUserID other)
        : RelationshipJob("IgnoreAsync", RelationshipCode::Ignore, owner, std::move(other))
    {}

private:
    Readiness Prepare() override
    {
        if (mOther.id == UserId::None)
        {
            return FindId();
        }
        const UserNameEntry& entry = FindCache<UserNameCache>()->Lookup(mOther.id);
        mOther.name = entry.name;
        return entry.isQueued ? Readiness::Wait : Readiness::Ready;
    }

    void StartCall() override { Session().GetFriendsClient()->Ignore(Begin(), mOther.name); }

    void Announce(bool succeeded, RelationshipNotification outcome) override
    {
        DispatchEvent(IgnoreEvent(succeeded, std::move(outcome)));
    }
};

class QuazalClearRelationshipAsync : public RelationshipJob
{
public:
    QuazalClearRelationshipAsync(UserId owner, UserId other)
        : RelationshipJob("ClearRelationshipAsync", RelationshipCode::ClearRelationship, owner, {other, {}})
    {}

private:
    void StartCall() override
    {
        Session().GetFriendsClient()->ClearRelationship(Begin(), ToPrincipalId(mOther.id));
    }

    void Announce(bool succeeded, RelationshipNotification outcome) override
    {
        DispatchEvent(ClearRelationshipEvent(succeeded, std::move(outcome)));
    }
};

/// Whispers to all friends who are online, as soon as their list is up to date.
class QuazalPostRelationshipNotification : public CallJob<>
{
public:
    QuazalPostRelationshipNotification(UserId user, RelationshipCode code, std::u16string text)
        : CallJob(Needs::Profile, "QuazalPostRelationshipNotification"), mUser(user), mCode(code),
          mText(std::move(text))
    {}

private:
    bool Advance() override
    {
        RelationshipEntry& entry = GetRelationshipCache().Lookup(mUser);
        if (entry.isQueued)
        {
            return true;
        }
        for (const Relationship& each : GetList(entry.lists, Relationship::Type::Friend))
        {
            if (each.presence != Relationship::Offline)
            {
                SendRelationshipNotification(mCode, each.other, mText);
            }
        }
        return false;
    }

    void GiveUp() override {}

    const UserId mUser;
    const RelationshipCode mCode;
    const std::u16string mText;
};

class QuazalSetPresenceAsync : public OneCallJob
{
public:
    QuazalSetPresenceAsync(UserId owner, int32_t presence)
        : OneCallJob("SetPresenceAsync"), mOwner(owner), mPresence(presence)
    {}

private:
    void StartCall() override
    {
        Session().GetAccountManagementClient()->SetStatusText(Begin(), WritePresence(mPresence));
    }

    void Finish(bool succeeded) override
    {
        DispatchEvent(SetPresenceEvent(mPresence, succeeded));
        if (succeeded)
        {
            StartRequest(std::make_unique<QuazalPostRelationshipNotification>(
                mOwner, RelationshipCode::SetPresence, WritePresence(mPresence)));
        }
    }

    const UserId mOwner;
    const int32_t mPresence;
};

// What others tell

/// The listeners hear it when the lists show it. Nothing that an ignored user does changes them.
template<class Received> void OnRelationshipChanged(UserId sender, UserId receiver)
{
    if (IsRelationshipType(sender, Relationship::Type::Ignored))
    {
        return;
    }
    GetRelationshipCache().QueueNotification(receiver, std::make_unique<Received>(sender));
    RefreshRelationships(receiver);
    GetRelationshipCache().MarkUser(receiver, sender);
}

/// True when the friend's presence has changed. Any user can whisper these codes, and a friend's logout is
/// reported twice, by his program and by the service.
bool OnPresenceChanged(UserId sender, UserId receiver, int32_t presence)
{
    RelationshipEntry* entry = GetRelationshipCache().Find(receiver);
    if (!entry)
    {
        return false;
    }
    entry->isOutdated = true;
    const Relationship* record = entry->FindUser(sender);
    if (!record || record->type != Relationship::Type::Friend ||
        (presence == Relationship::Offline && record->presence == presence))
    {
        return false;
    }
    GetRelationshipCache().SetFriendStatus(receiver, sender, presence);
    return true;
}

}

std::u16string WritePresence(int32_t presence)
{
    return {char16_t(u'0' + presence)};
}

int32_t ReadPresence(std::u16string_view text)
{
    if (text.empty() || text == u"Offline")
    {
        return Relationship::Offline;
    }
    return text == u"Online" || text.front() <= u'0' ? Relationship::Online : text.front() - u'0';
}

FeatureService::Job QuazalRelationshipService::CreateGetRelationshipAsync(RelationshipCache& cache,
                                                                          Cache::Batch batch)
{
    return std::make_unique<QuazalGetRelationshipAsync>(cache, batch);
}

FeatureService::Job QuazalRelationshipService::CreateAddFriendAsync(UserId owner, const NamedUserID& other)
{
    return std::make_unique<QuazalAddFriendAsync>(owner, other);
}

FeatureService::Job QuazalRelationshipService::CreateAcceptFriendAsync(UserId owner, UserId other,
                                                                       bool accept)
{
    return std::make_unique<QuazalAcceptFriendAsync>(owner, other, accept);
}

FeatureService::Job QuazalRelationshipService::CreateIgnoreAsync(UserId owner, const NamedUserID& other)
{
    return std::make_unique<QuazalIgnoreAsync>(owner, other);
}

FeatureService::Job QuazalRelationshipService::CreateClearRelationshipAsync(UserId owner, UserId other)
{
    return std::make_unique<QuazalClearRelationshipAsync>(owner, other);
}

FeatureService::Job QuazalRelationshipService::CreateSetPresenceAsync(UserId owner, int32_t presence)
{
    return std::make_unique<QuazalSetPresenceAsync>(owner, presence);
}

void QuazalRelationshipService::PostRelationshipNotification(UserId user, RelationshipCode code,
                                                             const std::u16string& text)
{
    StartRequest(std::make_unique<QuazalPostRelationshipNotification>(user, code, text));
}

bool QuazalRelationshipService::HandleRelationshipNotification(const std::u16string& subject, UserId sender,
                                                               UserId receiver, const std::u16string& text)
{
    switch (FindRelationshipCode(subject))
    {
    case RelationshipCode::AddFriend:
        OnRelationshipChanged<AddFriendReceivedEvent>(sender, receiver);
        break;
    case RelationshipCode::AcceptFriend:
        OnRelationshipChanged<AcceptFriendReceivedEvent>(sender, receiver);
        break;
    case RelationshipCode::DeclineFriend:
        OnRelationshipChanged<DeclineFriendReceivedEvent>(sender, receiver);
        break;
    case RelationshipCode::Ignore:
        OnRelationshipChanged<IgnoreReceivedEvent>(sender, receiver);
        break;
    case RelationshipCode::ClearRelationship:
        OnRelationshipChanged<ClearRelationshipReceivedEvent>(sender, receiver);
        break;
    case RelationshipCode::FriendOnline:
        FindCache<UserStatusCache>()->SetUserStatus(sender, UserStatusEntry::Online);
        if (OnPresenceChanged(sender, receiver, Relationship::Online))
        {
            DispatchEvent(FriendOnlineReceivedEvent(sender));
        }
        break;
    case RelationshipCode::FriendOffline:
        FindCache<UserStatusCache>()->SetUserStatus(sender, UserStatusEntry::Offline);
        if (OnPresenceChanged(sender, receiver, Relationship::Offline))
        {
            DispatchEvent(FriendOfflineReceivedEvent(sender));
        }
        break;
    case RelationshipCode::SetPresence:
        if (OnPresenceChanged(sender, receiver, ReadPresence(text)))
        {
            DispatchEvent(SetPresenceReceivedEvent(ReadPresence(text)));
        }
        break;
    case RelationshipCode::Unknown:
        return false;
    }
    return true;
}

}
