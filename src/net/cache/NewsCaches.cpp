#include "net/cache/NewsCaches.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "net/core/Datastore.h"
#include "net/core/Listener.h"

namespace Net
{

namespace
{

constexpr uint32_t NewsKind = dbChannel("News"), TipsKind = dbChannel("Tips");
constexpr uint32_t NewsVersion = 1; // of both

struct StoredTip
{
    std::u16string text;

    bool Write(ByteWriter& writer) const { return writer.WriteWideString(text); }
    bool Read(ByteReader& reader) { return reader.ReadWideString(text); }
};

template<class T>
bool LoadStoredList(const Datastore& datastore, uint32_t kind, const char* cache, std::vector<T>& list)
{
    const Datastore::Block* block = datastore.GetBlock(Datastore::Store::Global, 0, kind);
    if (!block || block->version != NewsVersion)
    {
        return false;
    }
    if (!ByteReader(block->bytes).ReadList(list))
    {
        dbTimeStampedTracefAux("%s::%s - skipping corrupt data", cache, cache);
        return false;
    }
    return true;
}

/// A list that is too long leaves the stored one as it is.
template<class T> void SaveStoredList(Datastore& datastore, uint32_t kind, const std::vector<T>& list)
{
    Datastore::Block block{0, kind, NewsVersion, {}};
    if (ByteWriter(block.bytes).WriteList(list))
    {
        datastore.PutBlock(Datastore::Store::Global, std::move(block));
    }
}

}

NewsCache::NewsCache(Datastore& datastore, Fetch fetch)
    : CacheOf(Name, {3600, 60, 3}, std::move(fetch)), mDatastore(datastore)
{
    if (std::vector<NewsItem> items; LoadStoredList(datastore, NewsKind, Name, items))
    {
        Entry& entry = Set();
        entry.items = std::move(items);
        entry.stamp = 0;
    }
}

NewsCache::~NewsCache()
{
    SaveStoredList(mDatastore, NewsKind, FindOrInsert().items);
}

void NewsCache::SetNews(Entry& entry, std::vector<NewsItem> items)
{
    for (NewsItem& item : items)
    {
        item.isNew = std::ranges::none_of(entry.items, [&](const NewsItem& held) {
            return held.title == item.title && held.body == item.body && held.date == item.date;
        });
    }
    entry.items = std::move(items);
    MarkValid(entry);
}

void NewsCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    DispatchEvent(GetNewsEvent(static_cast<Entry&>(entry).items));
}

TipsCache::TipsCache(Datastore& datastore, Fetch fetch)
    : CacheOf(Name, {7200, 60, 3}, std::move(fetch)), mDatastore(datastore)
{
    if (std::vector<StoredTip> stored; LoadStoredList(datastore, TipsKind, Name, stored))
    {
        Entry& entry = Set();
        entry.stamp = 0;
        for (StoredTip& tip : stored)
        {
            entry.tips.push_back(std::move(tip.text));
        }
    }
}

TipsCache::~TipsCache()
{
    std::vector<StoredTip> stored;
    for (const std::u16string& tip : FindOrInsert().tips)
    {
        stored.push_back({tip});
    }
    SaveStoredList(mDatastore, TipsKind, stored);
}

void TipsCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    DispatchEvent(GetTipsEvent(static_cast<Entry&>(entry).tips));
}

void OnlineStatsCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    DispatchEvent(GetOnlineStatsEvent(static_cast<Entry&>(entry).stats));
}

}
