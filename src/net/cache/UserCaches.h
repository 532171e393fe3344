#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "net/cache/Cache.h"
#include "net/features/RelationshipInterface.h"
#include "net/features/UserStats.h"

/// Names and ids of users, their presence, and the relationships of the local one.
namespace Net
{

/// The same for names that differ in the case of ASCII letters, and now and then for others.
uint64_t GetNameKey(std::u16string_view name);

/// Puts a name that came together with its id into both caches.
void RememberUser(const NamedUserID& user);

struct UserIDEntry : CacheEntry
{
    NamedUserID user;
};

class UserIDCache : public CacheOf<UserIDEntry>
{
public:
    static constexpr char Name[] = "UserIDCache";

    explicit UserIDCache(Fetch fetch) : CacheOf(Name, {7200, 60, 3}, std::move(fetch)) {}

    /// A lookup.
    Entry& FindByName(const std::u16string& name);
    void SetUserID(const std::u16string& name, UserId id);

    void MarkValid(CacheEntry& entry) override;
};

struct UserNameEntry : CacheEntry
{
    std::u16string name;
};

class UserNameCache : public CacheOf<UserNameEntry, UserId>
{
public:
    static constexpr char Name[] = "UserNameCache";

    explicit UserNameCache(Fetch fetch) : CacheOf(Name, {7200, 60, 3}, std::move(fetch)) {}

    void SetUserName(UserId id, const std::u16string& name) { Set(id).name = name; }

    void MarkValid(CacheEntry& entry) override;
};

struct UserStatusEntry : CacheEntry
{
    static constexpr int32_t Online = 0, Offline = 1;

    int32_t status = Offline;
};

class UserStatusCache : public CacheOf<UserStatusEntry, UserId>
{
public:
    static constexpr char Name[] = "UserStatusCache";

    explicit UserStatusCache(Fetch fetch) : CacheOf(Name, {60, 60, 3}, std::move(fetch)) {}

    void SetUserStatus(UserId id, int32_t status) { Set(id).status = status; }

    /// Announces a friend whose presence has changed.
    void MarkValid(CacheEntry& entry) override;
};

struct RelationshipEntry : CacheEntry
{
    /// Null when the user is in none of the lists.
    Relationship* FindUser(UserId other);

    RelationshipLists lists;
    bool isOutdated = false; // something has changed since the last fetch began
};

/// Under the id of the user whose relationships they are.
class RelationshipCache : public CacheOf<RelationshipEntry, UserId>
{
public:
    static constexpr char Name[] = "RelationshipCache";

    explicit RelationshipCache(Fetch fetch) : CacheOf(Name, {180, 60, 3}, std::move(fetch)) {}

    /// Listeners hear it when the owner's lists have been fetched again, so that they find them changed.
    void QueueNotification(UserId owner, std::unique_ptr<RelationshipNotificationReceivedEvent> notification);
    /// Marks the other one's records as changing, which the next step announces.
    void MarkUser(UserId owner, UserId other);
    void SetFriendStatus(UserId owner, UserId other, int32_t presence);

    bool Step() override;
    void MarkValid(CacheEntry& entry) override;

private:
    bool mIsDirty = false;
    std::map<UserId, std::vector<std::unique_ptr<RelationshipNotificationReceivedEvent>>> mDeferred;
};

}
