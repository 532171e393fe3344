/*
 * Runs Fork and RWLock on real threads. Fork calls a job for the indices 0 to count - 1 and shares
 * them between the caller and the workers of one global Scheduler; with no scheduler, or with
 * forking switched off, it goes through them in order. Some jobs wait in a loop for each other, so
 * a test hangs instead of failing when too few of them run at once.
 */
#include <atomic>
#include <numeric>
#include <stdexcept>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "kits/task/RWLock.h"
#include "kits/task/Scheduler.h"

using XThread::Fork;
using XThread::Scheduler;

namespace
{

// The scheduler is global, so it is shut down even when a failed ASSERT leaves the test early.
struct SchedulerScope
{
    explicit SchedulerScope(int workers) { Scheduler::Initialize(workers); }
    ~SchedulerScope() { Scheduler::Shutdown(); }
};

// Appends without a lock, so it may only be used where Fork stays on the calling thread.
std::vector<int> OrderOfFork(int count)
{
    std::vector<int> order;
    Fork(count, [&](int index) { order.push_back(index); });
    return order;
}

}

TEST(Fork, CallsEachIndexOnce)
{
    const SchedulerScope scheduler(4);
    EXPECT_EQ(Scheduler::GetInstance()->GetWorkerCount(), 4);
    const auto run = [](int grain) {
        std::vector<int> calls(100000); // plain numbers: each index belongs to one thread
        Fork(
            int(calls.size()), [&](int index) { ++calls[index]; }, grain);
        // One count finds both faults: an index left out stays 0 and one called twice becomes 2.
        EXPECT_EQ(std::count(calls.begin(), calls.end(), 1), 100000);
    };
    // Two threads fork on the same scheduler at once, with different grains. The last run has a
    // grain larger than the whole count.
    std::thread other([&] { run(1); });
    run(64);
    other.join();
    run(200000);
}

TEST(Fork, SpreadsButNotInsideAJob)
{
    const SchedulerScope scheduler(3);
    std::atomic<int> arrived = 0;
    std::atomic<int> onWorkers = 0;
    std::atomic<int> inner = 0;
    Fork(4, [&](int) {
        ++arrived;
        while (arrived < 4) // only ends when all four run at the same time
        {
            std::this_thread::yield();
        }
        onWorkers += XThread::IsWorkerThread();
        inner += int(OrderOfFork(10).size());
    });
    // Three workers and the caller take one index each, so three of the four calls are on workers.
    // The inner forks add 4 * 10 = 40.
    EXPECT_EQ(onWorkers, 3);
    EXPECT_EQ(inner, 40);
    EXPECT_FALSE(XThread::IsWorkerThread());
}

TEST(Fork, HandsTheFirstExceptionToTheCaller)
{
    const SchedulerScope scheduler(3);
    std::atomic<int> calls = 0;
    const auto job = [&](int index) {
        ++calls;
        if (index == 500)
        {
            throw std::runtime_error("at 500");
        }
    };
    EXPECT_THROW(Fork(1000000, job), std::runtime_error);
    // After the exception the remaining indices are given up.
    EXPECT_LT(calls, 1000000);
    Fork(10, [&](int) {}); // the scheduler still works
}

TEST(Fork, BringsOneOfManyExceptionsAtOnce)
{
    const SchedulerScope scheduler(3);
    for (int round = 0; round < 200; ++round)
    {
        // Belongs to one round and is used by the jobs, so Fork must not return while one of them
        // still runs.
        std::atomic<int> arrived = 0;
        const auto job = [&](int index) {
            ++arrived;
            while (arrived < 4) // all four are in their jobs
            {
                std::this_thread::yield();
            }
            throw std::runtime_error(std::to_string(index));
        };
        // All four jobs throw; one exception reaches the caller and the other three must vanish
        // without ending the program.
        EXPECT_THROW(Fork(4, job), std::runtime_error);
    }
}

/// A worker that wakes when the work is done must not touch it any more.
TEST(Fork, EndsBeforeAllWorkersHaveWoken)
{
    // Seven workers for two indices: many wake up with nothing left to do.
    const SchedulerScope scheduler(7);
    std::atomic<int> calls = 0;
    for (int round = 0; round < 5000; ++round)
    {
        Fork(2, [&](int) { ++calls; });
    }
    EXPECT_EQ(calls, 10000);
}

TEST(Fork, RunsInOrderWithoutThreads)
{
    const std::vector<int> ordered = {0, 1, 2, 3, 4};
    // There is no scheduler at this point, and shutting down must be allowed all the same.
    Scheduler::Shutdown();
    EXPECT_EQ(Scheduler::GetInstance(), nullptr);
    EXPECT_EQ(OrderOfFork(5), ordered);
    const SchedulerScope scheduler(2);
    EXPECT_TRUE(OrderOfFork(0).empty());
    EXPECT_EQ(OrderOfFork(1), std::vector<int>{0});
    XThread::SetEnableFork(false);
    EXPECT_EQ(OrderOfFork(5), ordered);
    // The switch is global, so later tests would run without threads if it stayed off.
    XThread::SetEnableFork(true);
}

TEST(RWLock, KeepsReadersAndWritersApart)
{
    static XThread::RWLock lock;
    int first = 0, second = 0;
    std::atomic<int> readers = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 2; ++i)
    {
        threads.emplace_back([&] {
            {
                // The inner block ends this scope before the writing starts; a thread that still
                // held its read lock would block the writers for ever.
                const XThread::ReadScope scope(lock);
                ++readers;
                while (readers < 2) // both read at once
                {
                    std::this_thread::yield();
                }
            }
            for (int round = 0; round < 2000; ++round)
            {
                {
                    const XThread::WriteScope scope(lock);
                    ++first;
                    ++second;
                }
                const XThread::ReadScope scope(lock);
                // A reader let in between the two increments would see different numbers.
                ASSERT_EQ(first, second);
            }
        });
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    EXPECT_EQ(first, 4000);
}
