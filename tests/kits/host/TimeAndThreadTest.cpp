/*
 * Exercises the clock, the shared list, the locks, the threads and the atomic operations. The
 * clock test puts in a fake clock and moves it by hand, so its results don't depend on real time.
 * The thread tests order their steps with joins and semaphores instead of delays, so a broken wait
 * shows as a hang rather than as a failed comparison.
 */
#include "kits/host/TestHost.h"
#include "kits/host/Thread.h"
#include "kits/host/Time.h"

#include <gtest/gtest.h>

using namespace Plat;

TEST(Clocks, MeasureAcrossTheWrapOfTheMilliseconds)
{
    FakeClock clock;
    Time::SetClock(&clock);
    // One step before the 32-bit milliseconds wrap: 250 ms later the counter reads 249, and 249 -
    // 0xFFFFFFFF is 250 in unsigned arithmetic.
    clock.now = 0xFFFFFFFFLL * 1000;
    const uint32_t before = Time::GetTimeMilliseconds();
    Timer timer;
    clock.Sleep(250);
    EXPECT_LT(Time::GetTimeMilliseconds(), before);
    EXPECT_EQ(Time::GetTimeMilliseconds() - before, 250u);

    // Peeking leaves the timer's start alone, while GetDeltaTime moves it to now, so the third
    // reading is 0.
    EXPECT_FLOAT_EQ(timer.PeekDeltaTime(), 0.25f);
    EXPECT_FLOAT_EQ(timer.GetDeltaTime(), 0.25f);
    EXPECT_FLOAT_EQ(timer.GetDeltaTime(), 0.0f);
    // The fake clock lives on this stack, so it must be taken out before the test returns.
    Time::SetClock(nullptr);
}

TEST(SharedList, GivesEachElementOutOnce)
{
    InterlockedList<int> list;
    std::vector<std::atomic<int>> seen(4000);
    volatile int32_t remaining = 4000;
    std::atomic<int> zeros = 0;

    const auto work = [&](int first) {
        for (int i = 0; i < 1000; ++i)
        {
            list.Push(first + i);
        }
        for (int i = 0, item; i < 1000; ++i)
        {
            // The list may be empty for a moment while other threads still have to push. As many
            // elements go in as are taken out, so the wait ends.
            while (!list.Pop(item))
            {
                YieldThread();
            }
            ++seen[item];
            if (AtomicDecrement(&remaining) == 0)
            {
                ++zeros;
            }
        }
    };
    Thread threads[4];
    for (int i = 0; i < 4; ++i)
    {
        // i is captured by value because the loop changes it while the threads run. The long name
        // must not keep a thread from starting.
        ASSERT_TRUE(threads[i].Start([&work, i] { work(i * 1000); }, "a name longer than the system takes"));
    }
    for (Thread& thread : threads)
    {
        thread.Join();
    }

    EXPECT_EQ(std::count(seen.begin(), seen.end(), 1), 4000);
    // Only one of the 4000 decrements may see the counter reach zero.
    EXPECT_EQ(zeros, 1);
    EXPECT_EQ(list.Count(), 0);
}

#ifndef NDEBUG
TEST(RecursiveLock, KnowsWhoHoldsIt)
{
    RecursiveMutex mutex;
    // Asks from a second thread and joins it, so the answer is written before it is read.
    const auto isHeldElsewhere = [&] {
        bool isHeld = false;
        std::thread([&] { isHeld = mutex.IsHeldHere(); }).join();
        return isHeld;
    };
    mutex.Lock();
    ASSERT_TRUE(mutex.TryLock());
    // Two locks need two unlocks, so the mutex is still held after this one.
    mutex.Unlock();
    EXPECT_TRUE(mutex.IsHeldHere());
    EXPECT_FALSE(isHeldElsewhere());
    mutex.Unlock();
    EXPECT_FALSE(mutex.IsHeldHere());
}
#endif

TEST(SemaphoreLimit, RefusesToGoBeyondItsMaximum)
{
    Semaphore semaphore(1, 2);
    EXPECT_TRUE(semaphore.Release());
    // The count is already at its maximum of 2. The refused call must not add to it, so the two
    // waits below bring it to 0 and the thread's wait blocks.
    EXPECT_FALSE(semaphore.Release());
    semaphore.Wait();
    semaphore.Wait();

    Thread waiting;
    waiting.Start([&] { semaphore.Wait(); });
    EXPECT_FALSE(waiting.Start([] {})) << "one body at a time";
    EXPECT_TRUE(semaphore.Release());
    waiting.Join();
    EXPECT_FALSE(waiting.IsRunning());
}

TEST(ThreadOwner, MayBeDeletedByItsOwnBody)
{
    Semaphore done(0, 1);
    uint32_t inside = 0;
    auto* thread = new Thread;
    Semaphore go(0, 1);
    thread->Start([&, thread] {
        // Holds the body back until Start has returned, so the object isn't deleted while Start
        // may still use it.
        go.Wait();
        inside = GetCurrentThreadId();
        EXPECT_EQ(inside, thread->GetId());
        delete thread;
        done.Release();
    });
    go.Release();
    done.Wait();
    EXPECT_NE(inside, GetCurrentThreadId());
}

TEST(Atomics, AnswerTheOldValueOfAnExchange)
{
    // The new value comes before the expected one: 4 doesn't match and leaves 5, then 5 matches
    // and stores 9. AtomicIncrement answers the new value instead.
    volatile int32_t value = 5;
    EXPECT_EQ(AtomicCompareExchange(&value, 9, 4), 5);
    EXPECT_EQ(value, 5);
    EXPECT_EQ(AtomicCompareExchange(&value, 9, 5), 5);
    EXPECT_EQ(value, 9);
    EXPECT_EQ(AtomicIncrement(&value), 10);
}
