#pragma once

#include "net/online/session/QuazalAsyncJob.h"

/// The shapes that most jobs of the online service have. Each of them ends in its report, with a session or
/// without.
namespace Net
{

/// What a job can't work without.
enum class Needs
{
    Profile,      // the one that was logged in when the job was made
    Connection,   // the guest's will do
    ConnectionNow // and it doesn't wait for a login or logout to end
};

/// Makes one call after the other.
template<class Base = AsyncJob> class CallJob : public Base, protected QuazalAsyncJob
{
public:
    bool Step() final
    {
        bool waits = true;
        if (mNeeds == Needs::Profile ? IsLoggedIn(waits) : CanCallServer(waits))
        {
            if (mProfile == 0 || mProfile == Session().GetPrincipalId())
            {
                return mCall.IsInProgress() || Advance();
            }
        }
        else if (waits && mNeeds != Needs::ConnectionNow)
        {
            return true;
        }
        GiveUp();
        return false;
    }

protected:
    /// `arguments` are the base's.
    explicit CallJob(Needs needs, auto... arguments)
        : Base(arguments...), QuazalAsyncJob(this->GetName()), mNeeds(needs)
    {
        const RendezvousManager* session = RendezvousManager::Instance();
        if (needs == Needs::Profile && session && session->IsLoggedIn())
        {
            mProfile = session->GetPrincipalId();
        }
    }

    /// Whether the last call has succeeded. If not, its result is traced.
    bool CheckCall(std::string_view label) const
    {
        if (!mCall.HasSucceeded())
        {
            mCall.LogResult(label);
        }
        return mCall.HasSucceeded();
    }

private:
    /// There is a session, and no call in progress. False when the job has reported and ends.
    virtual bool Advance() = 0;
    /// The job ends for want of a session.
    virtual void GiveUp() = 0;

    const Needs mNeeds;
    uint32_t mProfile = 0; // principal id; 0: any
};

/// Makes a single call.
class OneCallJob : public CallJob<>
{
protected:
    enum class Readiness
    {
        Ready,
        Wait,
        Refused // the job fails without a call
    };

    /// A call that fails is traced with `failureText`, or else with the name.
    explicit OneCallJob(const char* name, Needs needs = Needs::Profile, const char* failureText = nullptr)
        : CallJob(needs, name), mFailureText(failureText ? failureText : name)
    {}

    void TraceStart() const;
    /// Traces that the connection is lost, and finishes.
    void GiveUp() override;

private:
    virtual Readiness Prepare() { return Readiness::Ready; }
    virtual void StartCall() = 0;
    /// Holds the end back when the answer has come.
    virtual bool IsWaiting() { return false; }
    /// The last thing that the job does.
    virtual void Finish(bool /*succeeded*/) {}

    bool Advance() final;

    const char* const mFailureText;
    bool mIsStarted = false;
};

/// Fills all entries of a batch by one call. Those without an answer keep what they had.
class BatchJob : public QuazalCacheAsyncJob
{
public:
    bool Step() final;

protected:
    BatchJob(const char* name, const char* failureText, Cache& cache, Cache::Batch batch)
        : QuazalCacheAsyncJob(name, cache, std::move(batch)), mFailureText(failureText)
    {}

    /// Out of the batch, to be completed. Null when the key is not in it.
    template<class Entry> Entry* Take(uint64_t key)
    {
        const auto node = mBatch.extract(key);
        return node ? static_cast<Entry*>(node.mapped()) : nullptr;
    }
    template<class Entry> Entry& TakeFirst() { return *Take<Entry>(mBatch.begin()->first); }

    void Complete(CacheEntry& entry, bool isValid)
    {
        if (isValid)
        {
            mCache.MarkValid(entry);
        }
        else
        {
            mCache.MarkFailed(entry);
        }
    }

private:
    virtual void StartCall() = 0;
    virtual void StoreResults() = 0;

    const char* const mFailureText;
    bool mIsStarted = false;
};

}
