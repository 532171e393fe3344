#pragma once

#include <string>
#include <vector>

#include "net/cache/Cache.h"
#include "net/features/NewsInterface.h"

/// Caches of one entry each. News and tips last from run to run: what an earlier one left is served at once,
/// and counts as old.
namespace Net
{

class Datastore;

struct NewsEntry : CacheEntry
{
    std::vector<NewsItem> items;
};

class NewsCache : public CacheOf<NewsEntry>
{
public:
    static constexpr char Name[] = "NewsCache";

    NewsCache(Datastore& datastore, Fetch fetch);
    ~NewsCache() override;

    /// Completes the entry. Items that it didn't hold are marked as new.
    void SetNews(Entry& entry, std::vector<NewsItem> items);

    void MarkValid(CacheEntry& entry) override;

private:
    Datastore& mDatastore;
};

struct TipsEntry : CacheEntry
{
    std::vector<std::u16string> tips;
};

class TipsCache : public CacheOf<TipsEntry>
{
public:
    static constexpr char Name[] = "TipsCache";

    TipsCache(Datastore& datastore, Fetch fetch);
    ~TipsCache() override;

    void MarkValid(CacheEntry& entry) override;

private:
    Datastore& mDatastore;
};

struct OnlineStatsEntry : CacheEntry
{
    OnlineStats stats;
};

class OnlineStatsCache : public CacheOf<OnlineStatsEntry>
{
public:
    static constexpr char Name[] = "OnlineStatsCache";

    explicit OnlineStatsCache(Fetch fetch) : CacheOf(Name, {180, 60, 3}, std::move(fetch)) {}

    void MarkValid(CacheEntry& entry) override;
};

}
