#include "net/cache/StatsCaches.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "net/cache/UserCaches.h"
#include "net/core/Listener.h"
#include "net/features/LeaderboardInterface.h"

namespace Net
{

namespace
{
bool IsKnownKind(StatsKind kind)
{
    return kind == StatsKind::Best || kind == StatsKind::Full;
}

auto IsLike(const StatsEntry& best)
{
    return
        [&best](const StatsEntry& one) { return one.matchType == best.matchType && one.army == best.army; };
}
}

void UserStatsCache::StoreStats(const UserStats& received)
{
    RememberUser({received.user, received.name});
    StoreClaim(received);
}

void UserStatsCache::StoreClaim(const UserStats& claimed)
{
    MergeStats(claimed, StoreStatsEntry(claimed.user, claimed.kind));
}

void UserStatsCache::MergeStats(const UserStats& received, Entry& entry)
{
    if (!IsKnownKind(received.kind))
    {
        dbTimeStampedTracefAux("UserStatsCache::MergeStats - attempt to populate stats with unknown type");
    }
    else if (entry.stats.kind != StatsKind::Full || received.kind == StatsKind::Full)
    {
        entry.stats = received;
    }
    else if (received.entries.size() == 1)
    {
        std::vector<StatsEntry>& held = entry.stats.entries;
        std::erase_if(held, IsLike(received.entries.front()));
        held.insert(held.begin(), received.entries.front());
    }
}

void UserStatsCache::MarkValid(CacheEntry& entry)
{
    StatsCache::MarkValid(entry);
    DispatchEvent(GetUserStatsEvent(static_cast<Entry&>(entry).stats));
}

void PartyStatsCache::StoreStats(const PartyStats& received)
{
    Entry& entry = FindOrInsert(received.party);
    MergeStats(received, entry);
    StoreStatsEntry(received.party, entry.stats.kind);
}

void PartyStatsCache::StoreClaim(const PartyStats& claimed)
{
    const Entry* known = Find(claimed.party);
    if (IsKnownKind(claimed.kind) && !(known && known->IsValid()))
    {
        StoreStatsEntry(claimed.party, claimed.kind).stats = claimed;
    }
}

void PartyStatsCache::MergeStats(const PartyStats& received, Entry& entry)
{
    std::ranges::for_each(received.members, RememberUser);
    if (!IsKnownKind(received.kind))
    {
        dbTimeStampedTracefAux(
            "PartyStatsCache::MergeStats - attempt to populate stats with unknown type for %s",
            FormatPartyKey(received));
    }
    else if (entry.stats.kind != StatsKind::Full || received.kind == StatsKind::Full)
    {
        entry.stats = received;
    }
    else if (received.entries.size() == 1)
    {
        std::vector<StatsEntry>& held = entry.stats.entries;
        if (const auto like = std::ranges::find_if(held, IsLike(received.entries.front()));
            like != held.end())
        {
            held.erase(like);
        }
        held.insert(held.begin(), received.entries.front());
    }
}

void PartyStatsCache::MarkValid(CacheEntry& entry)
{
    StatsCache::MarkValid(entry);
    DispatchEvent(GetPartyStatsEvent(static_cast<Entry&>(entry).stats));
}

void PartyByUserIDCache::StoreParties(Entry& entry, const std::vector<PartyStats>& parties)
{
    MarkValid(entry);
    entry.parties.clear();
    for (const PartyStats& party : parties)
    {
        entry.parties.push_back(party.party);
        mParties.StoreStats(party);
    }
    NamedUserID user{UserId(entry.key), {}};
    if (auto* names = FindCache<UserNameCache>())
    {
        user.name = names->Lookup(user.id).name;
    }
    DispatchEvent(GetPartyStatsByUserIDEvent(user, parties));
}

}
