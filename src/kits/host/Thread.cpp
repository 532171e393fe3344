#include "kits/host/Thread.h"

#include <string>
#include <system_error>

#include <pthread.h>
#include <sched.h>
#include <unistd.h>

namespace Plat
{

#ifndef NDEBUG
bool RecursiveMutex::IsHeldHere() const
{
    return mOwner == GetCurrentThreadId();
}

void RecursiveMutex::CountHold()
{
    ++mHolds;
    mOwner = GetCurrentThreadId();
}

void RecursiveMutex::CountRelease()
{
    if (--mHolds == 0)
    {
        mOwner = 0;
    }
}
#endif

int32_t AtomicIncrement(volatile int32_t* value)
{
    return __atomic_add_fetch(value, 1, __ATOMIC_SEQ_CST);
}

int32_t AtomicDecrement(volatile int32_t* value)
{
    return __atomic_sub_fetch(value, 1, __ATOMIC_SEQ_CST);
}

int32_t AtomicCompareExchange(volatile int32_t* target, int32_t value, int32_t expected)
{
    __atomic_compare_exchange_n(target, &expected, value, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST);
    return expected;
}

Semaphore::Semaphore(int initial, int maximum) : mCount(initial), mMaximum(maximum) {}

void Semaphore::Wait()
{
    std::unique_lock lock(mMutex);
    mChanged.wait(lock, [this] { return mCount > 0; });
    --mCount;
}

bool Semaphore::Release()
{
    std::lock_guard lock(mMutex);
    if (mCount >= mMaximum)
    {
        return false;
    }
    ++mCount;
    mChanged.notify_one(); // under the lock: a woken waiter may destroy the semaphore at once
    return true;
}

Thread::Thread() = default;

Thread::~Thread()
{
    Join();
    if (mThread.joinable()) // the body deletes its own thread
    {
        mThread.detach();
    }
}

bool Thread::Start(std::function<void()> body, const char* name)
{
    if (IsRunning())
    {
        return false;
    }
    Join();

    auto state = std::make_shared<State>();
    try
    {
        mThread = std::thread([state, body = std::move(body), label = std::string(name).substr(0, 15)] {
            if (!label.empty())
            {
                pthread_setname_np(pthread_self(), label.c_str());
            }
            state->id = GetCurrentThreadId();
            state->id.notify_all();
            body();
            state->running = false;
        });
    }
    catch (const std::system_error&)
    {
        return false;
    }
    state->id.wait(0);
    mState = std::move(state);
    return true;
}

bool Thread::IsRunning() const
{
    return mState && mState->running;
}

void Thread::Join()
{
    if (mThread.joinable() && mThread.get_id() != std::this_thread::get_id())
    {
        mThread.join();
    }
}

uint32_t Thread::GetId() const
{
    return mState ? mState->id.load() : 0;
}

uint32_t GetCurrentThreadId()
{
    static thread_local const auto id = uint32_t(gettid());
    return id;
}

void YieldThread()
{
    sched_yield();
}

}
