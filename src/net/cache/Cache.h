#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "net/core/AsyncJob.h"

namespace Net
{

struct CacheEntry : NetworkMemoryPool
{
    enum class State
    {
        Pending, // never completed
        Valid,
        Failed
    };

    virtual ~CacheEntry() = default;

    bool IsValid() const { return state == State::Valid; }

    uint64_t key = 0;
    int64_t stamp = 0; // of the last completion; seconds since 1970
    State state = State::Pending;
    bool isQueued = false;
};

/// What the online service has told, under 64-bit keys. A lookup answers at once and queues what is missing
/// or old; all that is queued goes to the service as one batch, one batch at a time. Entries live as long as
/// the cache. Main thread.
///
/// A cache is a job of the network manager's cache driver, and the driver of its own fetch jobs.
class Cache : public AsyncJob, public AsyncJobDriver
{
public:
    using Batch = std::map<uint64_t, CacheEntry*>;
    /// Makes the job that fills and completes the entries. Null: not now.
    using Fetch = std::function<std::unique_ptr<AsyncJob>(Batch batch)>;

    /// Seconds.
    struct Windows
    {
        int64_t fresh; // a valid entry that is older is fetched again
        int64_t retry; // the same for a failed one
        int64_t batch; // between two fetches
    };

    ~Cache() override;

    bool Step() override;

    // How a fetch job completes an entry. Caches announce what is valid.
    virtual void MarkValid(CacheEntry& entry);
    virtual void MarkFailed(CacheEntry& entry);
    /// No answer: an entry keeps what it had.
    virtual void MarkDone(CacheEntry& entry);
    void MarkAllDone(Batch& batch);

    bool HasQueued() const { return !mQueue.empty(); }
    /// Lowest first.
    std::vector<uint64_t> CollectKeys() const;

protected:
    Cache(std::string name, const Windows& windows, Fetch fetch);

    virtual std::unique_ptr<CacheEntry> CreateEntry() const = 0;
    virtual std::unique_ptr<AsyncJob> CreateFetchJob(Batch batch) { return mFetch(std::move(batch)); }

    CacheEntry* FindEntry(uint64_t key) const;
    /// A new entry is pending and not queued.
    CacheEntry& FindOrInsertEntry(uint64_t key);
    CacheEntry& GetEntry(uint64_t key);
    void Enqueue(CacheEntry& entry);
    /// For what is learnt without a fetch: valid from now on. Neither announced nor taken out of the queue.
    CacheEntry& SetEntry(uint64_t key);

private:
    void Complete(CacheEntry& entry, CacheEntry::State state);

    const Windows mWindows;
    const Fetch mFetch;
    int64_t mLastBatch = 0;
    std::map<uint64_t, std::unique_ptr<CacheEntry>> mEntries;
    Batch mQueue; // keys stay here while their batch is under way
};

/// A cache whose entries are of one type. Keys are numbers or ids.
template<class EntryType, class Key = uint64_t> class CacheOf : public Cache
{
public:
    using Entry = EntryType;

    /// Null when there is none. Queues nothing.
    Entry* Find(Key key = {}) const { return static_cast<Entry*>(FindEntry(uint64_t(key))); }

    /// Queues what is missing, old, or failed a while ago.
    Entry& Lookup(Key key = {}) { return static_cast<Entry&>(GetEntry(uint64_t(key))); }

    /// Queues it however fresh it is.
    Entry& QueueRefresh(Key key = {})
    {
        Entry& entry = FindOrInsert(key);
        Enqueue(entry);
        return entry;
    }

protected:
    using Cache::Cache;

    Entry& FindOrInsert(Key key = {}) { return static_cast<Entry&>(FindOrInsertEntry(uint64_t(key))); }
    Entry& Set(Key key = {}) { return static_cast<Entry&>(SetEntry(uint64_t(key))); }

private:
    std::unique_ptr<CacheEntry> CreateEntry() const final { return std::make_unique<Entry>(); }
};

/// Null without a network manager, and before or after the feature that owns the cache.
Cache* FindCacheNamed(std::string_view name);

template<class T> T* FindCache()
{
    return static_cast<T*>(FindCacheNamed(T::Name));
}

/// Base of the fetch jobs.
class CacheAsync : public AsyncJob
{
protected:
    CacheAsync(std::string name, Cache& cache, Cache::Batch batch)
        : AsyncJob(std::move(name)), mCache(cache), mBatch(std::move(batch))
    {}

    Cache& mCache;
    Cache::Batch mBatch;
};

/// The fetch of a service that has nothing to tell.
class RefreshCacheAsync : public CacheAsync
{
public:
    RefreshCacheAsync(std::string name, Cache& cache, Cache::Batch batch)
        : CacheAsync(std::move(name), cache, std::move(batch))
    {}

    bool Step() override
    {
        mCache.MarkAllDone(mBatch);
        return false;
    }
};

}
