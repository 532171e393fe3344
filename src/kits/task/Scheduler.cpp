#include "kits/task/Scheduler.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "kits/fault/Fault.h"

namespace XThread
{

namespace
{

constexpr int MaxWorkers = 7;

std::atomic<Scheduler*> gInstance = nullptr;
std::atomic<bool> gIsForkEnabled = true;

thread_local bool tIsWorker = false;
thread_local bool tIsInJob = false;

/// Held by the running fork, and to start and end the scheduler. Never destroyed: a program may end in the
/// middle of a fork.
std::mutex& ForkMutex()
{
    static std::mutex& mutex = *new std::mutex;
    return mutex;
}

struct JobScope
{
    JobScope() : mWasInJob(std::exchange(tIsInJob, true)) {}
    ~JobScope() { tIsInJob = mWasInJob; }
    const bool mWasInJob;
};

}

/// One call of XThread_Fork; lives on the caller's stack.
struct Scheduler::Fork
{
    const int count;
    void (*const job)(int, void*);
    void* const user;
    const int grain;
    std::atomic<int> next = 0;
    std::atomic<bool> hasFailed = false;
    std::exception_ptr error = nullptr; // written by the thread that set hasFailed

    /// Takes indices until none are left.
    void Work()
    {
        const JobScope scope;
        try
        {
            while (!hasFailed)
            {
                int index = next.load();
                do
                {
                    if (index >= count)
                    {
                        return;
                    }
                } while (!next.compare_exchange_weak(index, index + std::min(grain, count - index)));
                const int end = index + std::min(grain, count - index);
                for (; index < end && !hasFailed; ++index)
                {
                    job(index, user);
                }
            }
        }
        catch (...)
        {
            if (!hasFailed.exchange(true))
            {
                error = std::current_exception();
            }
        }
    }
};

struct Scheduler::State
{
    std::mutex mutex;
    std::condition_variable wake; // a fork began, or the end
    std::condition_variable idle; // the last worker left a fork
    Fork* fork = nullptr;
    unsigned forkNumber = 0;
    int busy = 0;
    bool isEnding = false;
    std::vector<std::thread> workers;

    void RunWorker()
    {
        tIsWorker = true;
        unsigned lastFork = 0;
        std::unique_lock lock(mutex);
        for (;;)
        {
            wake.wait(lock, [&] { return isEnding || (fork && forkNumber != lastFork); });
            if (isEnding)
            {
                return;
            }
            lastFork = forkNumber;
            Fork& current = *fork;
            ++busy;
            lock.unlock();
            current.Work();
            lock.lock();
            if (--busy == 0)
            {
                idle.notify_one();
            }
        }
    }
};

Scheduler::Scheduler(int workers) : mState(std::make_unique<State>())
{
    try
    {
        for (int i = 0; i < workers; ++i)
        {
            mState->workers.emplace_back(&State::RunWorker, mState.get());
        }
    }
    catch (const std::system_error& error)
    {
        dbTimeStampedTracefAux("SCHEDULER -- %d of %d threads: %s", mState->workers.size(), workers,
                               error.what());
    }
}

Scheduler::~Scheduler()
{
    {
        const std::lock_guard lock(mState->mutex);
        mState->isEnding = true;
    }
    mState->wake.notify_all();
    for (std::thread& worker : mState->workers)
    {
        worker.join();
    }
}

void Scheduler::Initialize(int workers)
{
    const std::lock_guard lock(ForkMutex());
    if (!gInstance)
    {
        const int processors = int(std::thread::hardware_concurrency());
        gInstance = new Scheduler(workers > 0 ? workers : std::clamp(processors - 1, 1, MaxWorkers));
    }
}

void Scheduler::Shutdown()
{
    const std::lock_guard lock(ForkMutex());
    delete gInstance.exchange(nullptr);
}

Scheduler* Scheduler::GetInstance()
{
    return gInstance;
}

int Scheduler::GetWorkerCount() const
{
    return int(mState->workers.size());
}

void Scheduler::Run(Fork& fork)
{
    {
        const std::lock_guard lock(mState->mutex);
        mState->fork = &fork;
        ++mState->forkNumber;
    }
    mState->wake.notify_all();
    fork.Work();
    std::unique_lock lock(mState->mutex);
    mState->fork = nullptr; // a worker that wakes only now has missed it
    mState->idle.wait(lock, [&] { return mState->busy == 0; });
}

void SetEnableFork(bool enable)
{
    gIsForkEnabled = enable;
}

bool IsForkEnabled()
{
    return gIsForkEnabled;
}

bool IsWorkerThread()
{
    return tIsWorker;
}

}

void XThread_Fork(int count, void (*job)(int index, void* user), void* user, int grain)
{
    using namespace XThread;
    if (count > 1 && gIsForkEnabled && !tIsInJob && gInstance)
    {
        const std::lock_guard lock(ForkMutex());
        if (Scheduler* const scheduler = gInstance)
        {
            Scheduler::Fork fork{count, job, user, std::max(grain, 1)};
            scheduler->Run(fork);
            if (fork.error)
            {
                std::rethrow_exception(fork.error);
            }
            return;
        }
    }
    const JobScope scope;
    for (int index = 0; index < count; ++index)
    {
        job(index, user);
    }
}
