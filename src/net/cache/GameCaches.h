#pragma once

#include <vector>

#include "net/cache/Cache.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/MatchInfo.h"

/// The games and automatch maps that the online service lists. One entry each.
namespace Net
{

struct AdvertisementEntry : CacheEntry
{
    /// In place of the one with the same match id, or behind all.
    void StoreAdvertisement(AdvertisementInfo game);
    /// Removes all others.
    void KeepListed(const std::vector<uint64_t>& matchIds);
    /// Null when there is none.
    const AdvertisementInfo* FindAdvertisement(uint64_t matchId) const;

    std::vector<AdvertisementInfo> games;
};

class AdvertisementCache : public CacheOf<AdvertisementEntry>
{
public:
    static constexpr char Name[] = "AdvertisementCache";

    /// Adds to a game what this machine knows of it, such as pings.
    using Completion = std::function<void(AdvertisementInfo&)>;

    AdvertisementCache(Completion completion, Fetch fetch)
        : CacheOf(Name, {90, 90, 5}, std::move(fetch)), mCompletion(std::move(completion))
    {}

    /// A game that was heard of without a fetch. Not announced.
    void UpdateAdvertisement(const AdvertisementInfo& game);
    /// Announced, when there was a list.
    void Clear();
    std::vector<AdvertisementInfo> GetPublicList(const Entry& entry) const;

    /// Records every user with a seat in one of the games as online.
    void MarkValid(CacheEntry& entry) override;

private:
    Completion mCompletion;
};

struct AutomatchMapEntry : CacheEntry
{
    std::vector<AutomatchMap> maps;
};

class AutomatchMapCache : public CacheOf<AutomatchMapEntry>
{
public:
    static constexpr char Name[] = "AutomatchMapCache";

    explicit AutomatchMapCache(Fetch fetch) : CacheOf(Name, {7200, 60, 3}, std::move(fetch)) {}

    void MarkValid(CacheEntry& entry) override;
};

}
