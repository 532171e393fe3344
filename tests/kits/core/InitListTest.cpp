/*
 * Checks a list of loading steps that is worked off a piece at a time. Each call of Load gives the
 * current step one turn and reports whether the list is unfinished, done or failed; LoadAll does
 * the same to the end. Unload takes back finished steps in reverse order and aborts one that was
 * begun. SlowStep records those calls in a list owned by the test, which shows their order.
 */
#include "kits/core/InitList.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace
{
using Events = std::vector<std::string>;

/// Loads in the given number of calls; 0 = fails.
class SlowStep : public InitList::Entry
{
public:
    SlowStep(Events& events, std::string name, int calls)
        : mEvents(events), mName(std::move(name)), mCalls(calls)
    {}

    InitList::LoadResult Load() override
    {
        if (mCalls == 0)
        {
            return InitList::Failed;
        }
        // With three calls this answers NotFinished twice and then Done.
        return ++mDone < mCalls ? InitList::NotFinished : InitList::Done;
    }
    void Unload() override { mEvents.push_back("unload " + mName); }
    float Progress() override { return float(mDone) / float(mCalls); }
    void Abort() override { mEvents.push_back("abort " + mName); }

private:
    Events& mEvents;
    std::string mName;
    int mCalls;
    int mDone = 0;
};
}

TEST(InitList, AFailedStepLeavesExactlyTheLoadedOnesToUnload)
{
    // Declared before the list, so it outlives the steps that hold a reference to it.
    Events events;
    InitList::Manager list("Test");
    const int calls[] = {1, 1, 3, 0, 1};
    for (int i = 0; i < 5; ++i)
    {
        const std::string name = std::to_string(i + 1);
        list.Register(new SlowStep(events, name, calls[i]), name.c_str(), i == 2 ? 10.0f : 1.0f);
    }

    float progress = 0;
    InitList::LoadResult result;
    int frames = 0;
    while ((result = list.Load()) == InitList::NotFinished)
    {
        ++frames;
        EXPECT_GT(list.LoadProgress(), progress);
        progress = list.LoadProgress();
    }
    EXPECT_EQ(result, InitList::Failed);
    // Steps 1 and 2 take a frame each and step 3 takes three; the sixth call reaches step 4 and
    // fails.
    EXPECT_EQ(frames, 5);
    // The weights are 1, 1, 10, 1 and 1, and the first three steps are complete: 12 of 14.
    EXPECT_FLOAT_EQ(progress, 12.0f / 14.0f);
    EXPECT_STREQ(list.GetCurrentName(), "4");
    // A failure lasts until Unload; asking again does not retry the step.
    EXPECT_EQ(list.Load(), InitList::Failed);
    EXPECT_FALSE(list.LoadAll());

    list.Unload();
    // The failed step is neither unloaded nor aborted, and step 5 was never begun.
    EXPECT_EQ(events, (Events{"unload 3", "unload 2", "unload 1"}));
    EXPECT_EQ(list.GetState(), InitList::Manager::Empty);
}

TEST(InitList, AStepInWorkIsAbortedAndTheListLoadsAgain)
{
    Events events;
    InitList::Manager list("Test");
    list.Register(new SlowStep(events, "quick", 1), "quick");
    list.Register(new SlowStep(events, "slow", 3), "slow");
    list.Load();
    // The first call finished "quick"; this one begins "slow", which needs more turns and is
    // therefore aborted below.
    list.Load();
    list.Unload();
    EXPECT_EQ(events, (Events{"abort slow", "unload quick"}));

    EXPECT_TRUE(list.LoadAll());
    EXPECT_EQ(list.GetState(), InitList::Manager::Loaded);
    EXPECT_EQ(list.LoadProgress(), 1);
    EXPECT_EQ(list.Load(), InitList::Done);
}

TEST(InitList, CallablesAnswerWithABoolAResultOrNothing)
{
    int loaded = 0;
    InitList::Manager list("Test");
    const auto add = [&](auto load) {
        list.Register(new InitList::EntryTemplate(load, InitList::NoUnload), "step");
    };
    // A bool of true counts as Done and false as Failed.
    add([&] { return ++loaded == 1; });
    // The wrapper is for callables that return nothing; they count as done once they have run.
    add(InitList::EntryLoadVoid([&] { ++loaded; }));
    add([&] {
        add([&] { return ++loaded > 100; }); // registered while loading: runs last, and fails
        return InitList::Done;
    });
    EXPECT_FALSE(list.LoadAll());
    // The first, the second and the late step each counted once; the late one failed since 3 is
    // not above 100.
    EXPECT_EQ(loaded, 3);
    EXPECT_EQ(list.GetState(), InitList::Manager::Broken);
}
