/*
 * Declares the feature for friends, ignored users and presence. Reads are answered at once from
 * the cache, while changes return nothing and report through events. Calls by controller are first
 * turned into the id of the local user, the owner under which the cache is kept.
 */
#pragma once

#include "net/cache/UserCaches.h"
#include "net/features/RelationshipInterface.h"

namespace Net
{

class AccountInterface;
class RelationshipService;

class RelationshipInternal : public RelationshipInterface
{
public:
    RelationshipInternal(RelationshipService& service, AccountInterface& account);

    // False means that there is no owner or no connection, and the list is then empty.
    bool GetRelationships(int controller, std::vector<Relationship>& list) override;
    bool GetRelationshipsOfType(int controller, Relationship::Type type,
                                std::vector<Relationship>& list) override;
    bool GetRelationshipsOfTypeFor(UserId owner, Relationship::Type type,
                                   std::vector<Relationship>& list) override;
    // False when nothing is known of the pair.
    bool GetRelationship(UserId owner, UserId other, Relationship& relationship) override;
    bool GetPresence(UserId owner, UserId other, int32_t& presence) override;

    void AddFriendByName(int controller, const std::u16string& name) override;
    void AddFriend(int controller, UserId user) override;
    void AcceptFriend(int controller, UserId user) override;
    void DeclineFriend(int controller, UserId user) override;
    void Ignore(int controller, UserId user) override;
    void IgnoreByName(int controller, const std::u16string& name) override;
    void ClearRelationship(int controller, UserId user) override;
    // False for the Unknown presence, a missing or offline local user, a lost connection or a
    // request that did not start.
    bool SetPresence(int controller, int32_t presence) override;

private:
    /// None without a profile.
    UserId GetOwner(int controller) const;
    /// Null without a connection.
    RelationshipEntry* FindEntry(UserId owner);

    /// `makeJob(owner)` is called while there is a connection. `Outcome` is the event that tells a failure.
    template<class Outcome, class MakeJob> void Request(int controller, NamedUserID other, MakeJob makeJob);
    /// A request that changes a relationship which is there.
    template<class Outcome, class MakeJob> void Change(int controller, UserId other, MakeJob makeJob);

    RelationshipService& mService;
    AccountInterface& mAccount;
    // Its fetch function captures this, so the object has to stay where it was built.
    RelationshipCache mCache;
};

}
