#include "net/cache/UserCaches.h"

#include <utility>

#include "kits/calc/Hash.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "net/core/Listener.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/Queries.h"

namespace Net
{

uint64_t GetNameKey(std::u16string_view name)
{
    std::string text = Fault::ToNarrow(name);
    Crt::StrLower(text);
    return HashDjb2(text);
}

void RememberUser(const NamedUserID& user)
{
    auto* names = FindCache<UserNameCache>();
    auto* ids = FindCache<UserIDCache>();
    if (names && ids)
    {
        names->SetUserName(user.id, user.name);
        ids->SetUserID(user.name, user.id);
    }
}

UserIDEntry& UserIDCache::FindByName(const std::u16string& name)
{
    Entry& entry = Lookup(GetNameKey(name));
    if (Crt::WcsICmp(entry.user.name, name) != 0)
    {
        if (!entry.user.name.empty())
        {
            // The id belongs to another user: whispers and requests would go to the wrong one.
            dbTimeStampedTracefAux("Collision on %s and %s.", entry.user.name, name);
            entry.state = CacheEntry::State::Pending;
            Enqueue(entry);
        }
        entry.user = {UserId::None, name};
    }
    return entry;
}

void UserIDCache::SetUserID(const std::u16string& name, UserId id)
{
    Set(GetNameKey(name)).user = {id, name};
}

void UserIDCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    const NamedUserID user = static_cast<Entry&>(entry).user;
    RememberUser(user);
    DispatchEvent(GetUserIDEvent(user));
}

void UserNameCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    const NamedUserID user{UserId(entry.key), static_cast<Entry&>(entry).name};
    RememberUser(user);
    DispatchEvent(GetUserNameEvent(user));
}

void UserStatusCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    const auto user = UserId(entry.key);
    const int32_t status = static_cast<Entry&>(entry).status;
    auto* relationships = FindCache<RelationshipCache>();
    Relationship known;
    if (!relationships || !GetRelationshipWith(user, known) || known.type != Relationship::Type::Friend)
    {
        return;
    }
    if (known.presence == Relationship::Offline && status == Entry::Online)
    {
        relationships->SetFriendStatus(known.owner, user, Relationship::Online);
        DispatchEvent(FriendOnlineReceivedEvent(user));
    }
    else if (known.presence != Relationship::Offline && status == Entry::Offline)
    {
        relationships->SetFriendStatus(known.owner, user, Relationship::Offline);
        DispatchEvent(FriendOfflineReceivedEvent(user));
    }
}

Relationship* RelationshipEntry::FindUser(UserId other)
{
    for (auto& list : lists)
    {
        for (Relationship& relationship : list)
        {
            if (relationship.other == other)
            {
                return &relationship;
            }
        }
    }
    return nullptr;
}

void RelationshipCache::QueueNotification(UserId owner,
                                          std::unique_ptr<RelationshipNotificationReceivedEvent> notification)
{
    mDeferred[owner].push_back(std::move(notification));
}

void RelationshipCache::MarkUser(UserId owner, UserId other)
{
    Entry* entry = Find(owner);
    if (!entry)
    {
        return;
    }
    for (auto& list : entry->lists)
    {
        for (Relationship& relationship : list)
        {
            if (relationship.other == other)
            {
                relationship.isChanging = mIsDirty = true;
            }
        }
    }
}

void RelationshipCache::SetFriendStatus(UserId owner, UserId other, int32_t presence)
{
    const AccountInterface* account = NetworkManager::Get()->GetAccountInterface();
    if (!account || !account->IsLoggedIn(LocalController))
    {
        return;
    }
    if (Relationship* relationship = Lookup(owner).FindUser(other))
    {
        relationship->presence = presence;
    }
}

bool RelationshipCache::Step()
{
    Cache::Step();
    if (std::exchange(mIsDirty, false))
    {
        DispatchEvent(RelationshipsMarkedEvent());
    }
    return true;
}

void RelationshipCache::MarkValid(CacheEntry& entry)
{
    const GetRelationshipEvent fetched(UserId(entry.key), static_cast<Entry&>(entry).lists);
    Cache::MarkValid(entry);
    if (const auto deferred = mDeferred.extract(fetched.user))
    {
        for (const auto& notification : deferred.mapped())
        {
            DispatchEvent(*notification);
        }
    }
    DispatchEvent(fetched);
}

}
