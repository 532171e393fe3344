/*
 * Reads relationships from a cache kept by owner and turns changes into jobs of the service. The
 * getters go through FindEntry, which needs an owner and a connection. The changes, apart from
 * SetPresence, end in Request, which starts the job or dispatches the failure itself; Change also
 * marks the cached relationship first. The methods that take a name try to find its id, so that a
 * known user goes the same way as in a call by id.
 */
#include "net/features/account/RelationshipInternal.h"

#include "net/features/AccountInterface.h"
#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

RelationshipInternal::RelationshipInternal(RelationshipService& service, AccountInterface& account)
    : mService(service), mAccount(account), mCache([this](Cache::Batch batch) {
          return mService.CreateGetRelationshipAsync(mCache, std::move(batch));
      })
{}

UserId RelationshipInternal::GetOwner(int controller) const
{
    UserInfo user;
    mAccount.GetLocalUser(controller, user);
    return user.id;
}

RelationshipEntry* RelationshipInternal::FindEntry(UserId owner)
{
    return owner != UserId::None && mAccount.IsConnected() ? &mCache.Lookup(owner) : nullptr;
}

bool RelationshipInternal::GetRelationships(int controller, std::vector<Relationship>& list)
{
    list.clear();
    const RelationshipEntry* entry = FindEntry(GetOwner(controller));
    if (!entry)
    {
        return false;
    }
    // The lists are indexed by type, so the result is grouped by type in the order of the
    // enumeration.
    for (const auto& ofType : entry->lists)
    {
        list.insert(list.end(), ofType.begin(), ofType.end());
    }
    return true;
}

bool RelationshipInternal::GetRelationshipsOfType(int controller, Relationship::Type type,
                                                  std::vector<Relationship>& list)
{
    return GetRelationshipsOfTypeFor(GetOwner(controller), type, list);
}

bool RelationshipInternal::GetRelationshipsOfTypeFor(UserId owner, Relationship::Type type,
                                                     std::vector<Relationship>& list)
{
    list.clear();
    // The type becomes an index below, so values without a list have to be stopped here.
    if (type == Relationship::Type::None || type > Relationship::Type::Ignored)
    {
        return false;
    }
    if (const RelationshipEntry* entry = FindEntry(owner))
    {
        list = entry->lists[size_t(type)];
    }
    // True without an entry as well: the list is then empty, and only a bad type gives false.
    return true;
}

bool RelationshipInternal::GetRelationship(UserId owner, UserId other, Relationship& relationship)
{
    RelationshipEntry* entry = other == UserId::None ? nullptr : FindEntry(owner);
    const Relationship* found = entry ? entry->FindUser(other) : nullptr;
    // On a miss both ids are still filled in and the rest has its defaults; GetPresence hands on
    // the default presence that way.
    relationship = found ? *found : Relationship{owner, other};
    return found;
}

bool RelationshipInternal::GetPresence(UserId owner, UserId other, int32_t& presence)
{
    Relationship relationship;
    const bool isKnown = GetRelationship(owner, other, relationship);
    presence = relationship.presence;
    return isKnown;
}

template<class Outcome, class MakeJob>
void RelationshipInternal::Request(int controller, NamedUserID other, MakeJob makeJob)
{
    // Such a call ends without any event, so a listener hears neither success nor failure.
    if (controller != LocalController || (other.id == UserId::None && other.name.empty()))
    {
        return;
    }
    // Looked up before the failure is built, so that the event can carry the name.
    if (other.name.empty())
    {
        mAccount.GetUserName(other.id, other.name);
    }
    const UserId owner = GetOwner(controller);
    const Outcome failure(false, {owner, other.id, other.name});
    if (mAccount.IsConnected())
    {
        StartRequest(makeJob(owner), failure);
    }
    else
    {
        DispatchEvent(failure);
    }
}

template<class Outcome, class MakeJob>
void RelationshipInternal::Change(int controller, UserId other, MakeJob makeJob)
{
    Request<Outcome>(controller, {other, {}}, [&](UserId owner) {
        // Being inside the function, this runs only once Request has accepted the call and found a
        // connection; a refused change leaves the cache unmarked.
        mCache.MarkUser(owner, other);
        return makeJob(owner);
    });
}

void RelationshipInternal::AddFriendByName(int controller, const std::u16string& name)
{
    NamedUserID other{UserId::None, name};
    if (!name.empty())
    {
        mAccount.GetUserID(name, other.id);
    }
    // Without an id the request goes out with the name alone, and finding the user is left to the
    // service.
    if (other.id != UserId::None)
    {
        AddFriend(controller, other.id);
        return;
    }
    Request<AddFriendEvent>(controller, other,
                            [&](UserId owner) { return mService.CreateAddFriendAsync(owner, other); });
}

void RelationshipInternal::AddFriend(int controller, UserId user)
{
    Relationship known;
    // Adding someone who has already asked is an acceptance, so the outcome is then told by
    // AcceptFriendEvent and not by AddFriendEvent.
    if (GetRelationship(GetOwner(controller), user, known) &&
        known.type == Relationship::Type::RequestReceived)
    {
        AcceptFriend(controller, user);
        return;
    }
    // The job gets this copy with its empty name; the name that Request looks up goes into the
    // failure event only.
    const NamedUserID other{user, {}};
    Request<AddFriendEvent>(controller, other,
                            [&](UserId owner) { return mService.CreateAddFriendAsync(owner, other); });
}

void RelationshipInternal::AcceptFriend(int controller, UserId user)
{
    // Accepting and declining share one kind of job, and the last argument tells them apart.
    Change<AcceptFriendEvent>(
        controller, user, [&](UserId owner) { return mService.CreateAcceptFriendAsync(owner, user, true); });
}

void RelationshipInternal::DeclineFriend(int controller, UserId user)
{
    Change<DeclineFriendEvent>(
        controller, user, [&](UserId owner) { return mService.CreateAcceptFriendAsync(owner, user, false); });
}

void RelationshipInternal::Ignore(int controller, UserId user)
{
    Change<IgnoreEvent>(controller, user, [&](UserId owner) {
        return mService.CreateIgnoreAsync(owner, {user, {}});
    });
}

void RelationshipInternal::IgnoreByName(int controller, const std::u16string& name)
{
    NamedUserID other{UserId::None, name};
    if (!name.empty())
    {
        mAccount.GetUserID(name, other.id);
    }
    if (other.id != UserId::None)
    {
        Ignore(controller, other.id);
        return;
    }
    Request<IgnoreEvent>(controller, other,
                         [&](UserId owner) { return mService.CreateIgnoreAsync(owner, other); });
}

void RelationshipInternal::ClearRelationship(int controller, UserId user)
{
    Change<ClearRelationshipEvent>(
        controller, user, [&](UserId owner) { return mService.CreateClearRelationshipAsync(owner, user); });
}

bool RelationshipInternal::SetPresence(int controller, int32_t presence)
{
    UserInfo user;
    // GetLocalUser has to stand before the test of isOffline, which reads what it has filled in.
    if (presence == Relationship::Unknown || !mAccount.GetLocalUser(controller, user) || user.isOffline ||
        !mAccount.IsConnected())
    {
        return false;
    }
    // No failure event is passed along; a negative number from StartRequest is what the caller
    // sees as false.
    return StartRequest(mService.CreateSetPresenceAsync(user.id, presence)) >= 0;
}

}
