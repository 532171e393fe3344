#include "net/cache/Cache.h"

#include <utility>

#include "kits/fault/Assert.h"
#include "kits/host/Time.h"
#include "net/core/NetworkManager.h"

namespace Net
{

Cache::Cache(std::string name, const Windows& windows, Fetch fetch)
    : AsyncJob(std::move(name)), mWindows(windows), mFetch(std::move(fetch))
{
    NetworkManager::Get()->GetCacheDriver().StartJob(this);
}

Cache::~Cache()
{
    RemoveAll(); // fetch jobs point at the entries
}

Cache* FindCacheNamed(std::string_view name)
{
    NetworkManager* manager = NetworkManager::Get();
    const auto found = manager ? manager->GetCacheDriver().FindJobsByName(name) : std::vector<AsyncJob*>();
    return found.empty() ? nullptr : static_cast<Cache*>(found.front());
}

bool Cache::Step()
{
    AssertMainThread();
    Update();
    const int64_t now = Plat::Time::GetSeconds();
    if (mQueue.empty() || now - mLastBatch < mWindows.batch || !GetJobs().empty())
    {
        return true;
    }
    if (std::unique_ptr<AsyncJob> job = CreateFetchJob(mQueue))
    {
        mLastBatch = now;
        StartDynamicOwned(std::move(job));
    }
    return true;
}

CacheEntry* Cache::FindEntry(uint64_t key) const
{
    const auto found = mEntries.find(key);
    return found == mEntries.end() ? nullptr : found->second.get();
}

CacheEntry& Cache::FindOrInsertEntry(uint64_t key)
{
    std::unique_ptr<CacheEntry>& entry = mEntries[key];
    if (!entry)
    {
        entry = CreateEntry();
        entry->key = key;
        entry->stamp = Plat::Time::GetSeconds();
    }
    return *entry;
}

CacheEntry& Cache::GetEntry(uint64_t key)
{
    CacheEntry& entry = FindOrInsertEntry(key);
    const int64_t age = Plat::Time::GetSeconds() - entry.stamp;
    if (entry.state == CacheEntry::State::Pending ||
        age > (entry.IsValid() ? mWindows.fresh : mWindows.retry))
    {
        Enqueue(entry);
    }
    return entry;
}

CacheEntry& Cache::SetEntry(uint64_t key)
{
    CacheEntry& entry = FindOrInsertEntry(key);
    entry.state = CacheEntry::State::Valid;
    entry.stamp = Plat::Time::GetSeconds();
    return entry;
}

void Cache::Enqueue(CacheEntry& entry)
{
    AssertMainThread();
    mQueue[entry.key] = &entry;
    entry.isQueued = true;
}

void Cache::Complete(CacheEntry& entry, CacheEntry::State state)
{
    mQueue.erase(entry.key);
    entry.isQueued = false;
    entry.stamp = Plat::Time::GetSeconds();
    entry.state = state;
}

void Cache::MarkValid(CacheEntry& entry)
{
    Complete(entry, CacheEntry::State::Valid);
}

void Cache::MarkFailed(CacheEntry& entry)
{
    Complete(entry, CacheEntry::State::Failed);
}

void Cache::MarkDone(CacheEntry& entry)
{
    Complete(entry, entry.IsValid() ? CacheEntry::State::Valid : CacheEntry::State::Failed);
}

void Cache::MarkAllDone(Batch& batch)
{
    for (const auto& [key, entry] : std::exchange(batch, {}))
    {
        MarkDone(*entry);
    }
}

std::vector<uint64_t> Cache::CollectKeys() const
{
    std::vector<uint64_t> keys;
    for (const auto& [key, entry] : mEntries)
    {
        keys.push_back(key);
    }
    return keys;
}

}
