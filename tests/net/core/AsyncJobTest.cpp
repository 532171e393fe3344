/*
 * Checks that the driver steps its jobs once per update, and that jobs may start, remove or delete
 * others, or update the driver, in the middle of a step. Jobs passed as unique_ptr belong to the
 * driver and are deleted by it; jobs passed as plain pointers stay with the test.
 */
#include "net/core/AsyncJob.h"

#include <gtest/gtest.h>

#include <functional>

#include "kits/fault/TestLog.h"

using namespace Net;

/// Counts its steps and notes its end.
struct Job : AsyncJob
{
    // Returns true to go on. Without it the job never ends by itself.
    std::function<bool()> onStep;
    int steps = 0;
    bool* isGone;

    explicit Job(const char* name, std::function<bool()> step = {}, bool* gone = nullptr)
        : AsyncJob(name), onStep(std::move(step)), isGone(gone)
    {}
    ~Job() override
    {
        if (isGone)
        {
            *isGone = true;
        }
    }
    bool Step() override
    {
        ++steps;
        return !onStep || onStep();
    }
};

TEST(AsyncJobs, StepUntilDone)
{
    AsyncJobDriver driver;
    bool isGone = false;
    Job stays("stays");
    // The first step leaves 1 and goes on, the second leaves 0 and ends the job.
    int left = 2;
    const int number = driver.StartDynamicOwned(std::make_unique<Job>(
        "LoginAsync", [&] { return --left > 0; }, &isGone));
    EXPECT_EQ(driver.StartJob(&stays), number + 1);
    EXPECT_EQ(driver.StartJob(nullptr), -1);
    EXPECT_TRUE(driver.HasOtherJobNamed("LoginAsync"));
    EXPECT_FALSE(driver.HasOtherJobNamed("stays", &stays));
    EXPECT_EQ(driver.FindJobsByName("stays"), std::vector<AsyncJob*>{&stays});

    driver.Update();
    EXPECT_TRUE(driver.IsRunning(number));
    driver.Update();
    EXPECT_FALSE(driver.IsRunning(number));
    EXPECT_TRUE(isGone);
    EXPECT_EQ(stays.steps, 2);
}

TEST(AsyncJobs, StartAndRemoveOthersWhileTheyStep)
{
    AsyncJobDriver driver;
    Job later("later");
    auto removed = std::make_unique<Job>("removed");
    Job first("first", [&] {
        // The new job waits for the next update, and the deleted one must not be stepped although
        // its turn was still to come.
        driver.StartJob(&later);
        removed.reset(); // leaves the driver by itself
        return false;
    });
    driver.StartJob(&first);
    driver.StartJob(removed.get());

    driver.Update();
    EXPECT_EQ(later.steps, 0);
    driver.Update();
    EXPECT_EQ(later.steps, 1);
    EXPECT_EQ(first.steps, 1);
}

// A screen that waits for a login updates the network from inside a callback of that login's own step.
TEST(AsyncJobs, RunTheDriverFromInsideAStep)
{
    AsyncJobDriver driver;
    bool isGone = false, wasGoneTooEarly = false;
    Job other("other");
    auto waiting = std::make_unique<Job>("waiting", nullptr, &isGone);
    // The inner update must pass over this job, or it would recurse without end. Remove may not
    // delete it yet either, since this lambda lives in the job.
    waiting->onStep = [&, job = waiting.get()] {
        driver.Update();
        driver.Remove(job);
        wasGoneTooEarly = isGone;
        return true;
    };
    driver.StartDynamicOwned(std::move(waiting));
    driver.StartJob(&other);

    driver.Update();
    EXPECT_FALSE(wasGoneTooEarly);
    EXPECT_TRUE(isGone);
    // Stepped once by the inner update and once by the outer one.
    EXPECT_EQ(other.steps, 2);
}

TEST(AsyncJobs, OfADriverThatEndsAreDeletedAndNamed)
{
    Fault::TestLog log;
    bool isGone = false;
    Job stays("stays");
    {
        AsyncJobDriver driver;
        driver.StartDynamicOwned(std::make_unique<Job>("JoinAsync", nullptr, &isGone));
        driver.StartJob(&stays);
    }
    EXPECT_TRUE(isGone);
    EXPECT_TRUE(log.Contains("job JoinAsync is still running"));
    AsyncJobDriver next;
    // The old driver let go of the borrowed job without deleting it, so another can take it.
    EXPECT_GE(next.StartJob(&stays), 0);
}
