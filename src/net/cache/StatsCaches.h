#pragma once

#include <set>
#include <vector>

#include "net/cache/Cache.h"
#include "net/features/UserStats.h"

namespace Net
{

template<class Stats> struct StatsCacheEntry : CacheEntry
{
    Stats stats;
    StatsKind requested = StatsKind::None; // what the fetch job is to ask for
};

/// Statistics come as the best entry alone, which is cheap, or in full. A request for the full form
/// is served by the next batch, and by further ones until it has come.
template<class Stats, class Key> class StatsCache : public CacheOf<StatsCacheEntry<Stats>, Key>
{
public:
    using Entry = StatsCacheEntry<Stats>;

    /// A lookup.
    Entry& FindStats(Key key, bool full)
    {
        Entry& entry = this->Lookup(key);
        if (full && entry.stats.kind != StatsKind::Full)
        {
            this->Enqueue(entry);
        }
        if (full && entry.isQueued)
        {
            mFullStatsKeys.insert(entry.key);
        }
        return entry;
    }

    bool IsFullStatsKey(uint64_t key) const { return mFullStatsKeys.contains(key); }

    void MarkValid(CacheEntry& entry) override
    {
        Cache::MarkValid(entry);
        if (static_cast<Entry&>(entry).stats.kind == StatsKind::Full)
        {
            mFullStatsKeys.erase(entry.key);
        }
        else if (IsFullStatsKey(entry.key))
        {
            this->Enqueue(entry);
        }
    }

    void MarkFailed(CacheEntry& entry) override
    {
        mFullStatsKeys.erase(entry.key);
        Cache::MarkFailed(entry);
    }

    void MarkDone(CacheEntry& entry) override
    {
        mFullStatsKeys.erase(entry.key);
        Cache::MarkDone(entry);
    }

protected:
    StatsCache(std::string name, Cache::Fetch fetch)
        : CacheOf<Entry, Key>(std::move(name), {3600, 180, 5}, std::move(fetch))
    {}

    /// Makes it valid without a fetch. An entry that waits for its full form doesn't get younger by less.
    Entry& StoreStatsEntry(Key key, StatsKind kind)
    {
        if (kind == StatsKind::Full || !IsFullStatsKey(uint64_t(key)))
        {
            return this->Set(key);
        }
        Entry& entry = this->FindOrInsert(key);
        entry.state = CacheEntry::State::Valid;
        return entry;
    }

private:
    /// Apart from those that were just asked for in full.
    virtual bool WantsFull(const Entry& entry) const = 0;

    std::unique_ptr<AsyncJob> CreateFetchJob(Cache::Batch batch) override
    {
        for (const auto& [key, base] : batch)
        {
            auto& entry = static_cast<Entry&>(*base);
            entry.requested = IsFullStatsKey(key) || WantsFull(entry) ? StatsKind::Full : StatsKind::Best;
        }
        return Cache::CreateFetchJob(std::move(batch));
    }

    std::set<uint64_t> mFullStatsKeys;
};

class UserStatsCache : public StatsCache<UserStats, UserId>
{
public:
    static constexpr char Name[] = "UserStatsCache";

    explicit UserStatsCache(Fetch fetch) : StatsCache(Name, std::move(fetch)) {}

    /// What has come without a fetch. Not announced.
    void StoreStats(const UserStats& received);
    /// The same from the machine of the player himself, who may call himself what he likes.
    void StoreClaim(const UserStats& claimed);
    /// A best entry takes the place of its like among full statistics; anything else replaces all.
    static void MergeStats(const UserStats& received, Entry& entry);

    void MarkValid(CacheEntry& entry) override;

private:
    bool WantsFull(const Entry& entry) const override { return entry.stats.kind == StatsKind::Full; }
};

class PartyStatsCache : public StatsCache<PartyStats, uint64_t>
{
public:
    static constexpr char Name[] = "PartyStatsCache";

    explicit PartyStatsCache(Fetch fetch) : StatsCache(Name, std::move(fetch)) {}

    void StoreStats(const PartyStats& received);
    /// From a player's machine: counts until somebody knows better, and tells nothing about the members.
    void StoreClaim(const PartyStats& claimed);
    static void MergeStats(const PartyStats& received, Entry& entry);

    void MarkValid(CacheEntry& entry) override;

private:
    bool WantsFull(const Entry& entry) const override { return entry.requested == StatsKind::Full; }
};

struct PartyByUserIDEntry : CacheEntry
{
    std::vector<uint64_t> parties;
};

/// The teams that a user has played in.
class PartyByUserIDCache : public CacheOf<PartyByUserIDEntry, UserId>
{
public:
    static constexpr char Name[] = "PartyByUserIDCache";

    PartyByUserIDCache(PartyStatsCache& parties, Fetch fetch)
        : CacheOf(Name, {180, 60, 3}, std::move(fetch)), mParties(parties)
    {}

    /// Completes the entry and announces it.
    void StoreParties(Entry& entry, const std::vector<PartyStats>& parties);

private:
    PartyStatsCache& mParties;
};

}
