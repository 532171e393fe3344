#pragma once

#include "net/cache/Cache.h"
#include "net/online/session/RendezvousManager.h"

namespace Net
{

/// What every job that calls the online service derives from, beside its AsyncJob. A step goes like this:
///
///     if (bool keepRunning = true; !IsLoggedIn(keepRunning))
///         return keepRunning;                      // having reported the failure, if it ends
///     if (!std::exchange(mIsStarted, true))
///         Quazal::CallGetTips(Begin(), Session().GetNewsProtocol(), locale, &mTips);
///     if (mCall.IsInProgress())
///         return true;
///     ...                                          // mCall.HasSucceeded(), mCall.LogResult(name), report
///     return false;
class QuazalAsyncJob
{
protected:
    explicit QuazalAsyncJob(std::string_view name) : mCall(name) {}
    ~QuazalAsyncJob() = default;

    /// Whether the guest's calls can be made. If not, `keepRunning` tells whether that is worth waiting for.
    bool CanCallServer(bool& keepRunning) const;
    /// The same for the calls that need a profile.
    bool IsLoggedIn(bool& keepRunning) const;

    /// Only after one of the two has answered true in this step, and before any event was dispatched.
    static RendezvousManager& Session();
    Quazal::ProtocolCallContext* Begin() { return mCall.BeginNamed(); }

    RendezvousManager::Context mCall;
};

/// Fills a batch of a cache's entries.
class QuazalCacheAsyncJob : public CacheAsync, protected QuazalAsyncJob
{
protected:
    QuazalCacheAsyncJob(const char* name, Cache& cache, Cache::Batch batch)
        : CacheAsync(name, cache, std::move(batch)), QuazalAsyncJob(name)
    {}
};

}
