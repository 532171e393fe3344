/*
 * Tests named channels of numbers that are sampled and drawn. ChannelSubmit only stores a
 * channel's current value; Update takes it as a sample and hands the channels to the registered
 * sinks through Render. The fixture's sink copies what it gets, so the tests look at it after
 * Update. Channels and sinks are shared state, which the fixture resets while its sink still
 * exists.
 */
#include "kits/core/StatGraph.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
struct CopyingSink : StatGraph::Sink
{
    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool isVisible) override
    {
        channels.assign(first, end);
        visible = isVisible;
        // Changing the channel list during Render must be possible without disturbing the drawing
        // in progress.
        StatGraph::Handle own = StatGraph::ChannelCreate("made while drawing");
        StatGraph::ChannelSubmit(own, 1);
        StatGraph::ChannelDestroy(own);
    }

    std::vector<StatGraph::Channel> channels;
    bool visible = false;
};

class StatGraphTest : public testing::Test
{
protected:
    StatGraphTest() { StatGraph::Register(&mSink); }
    ~StatGraphTest() override { StatGraph::ResetForTest(); }

    CopyingSink mSink;
};
}

TEST_F(StatGraphTest, KeepsTheLastFiftySamples)
{
    const StatGraph::Handle fps = StatGraph::ChannelCreate("fps");
    StatGraph::ChannelSubmit(fps, 1000);
    for (int i = 0; i < 60; ++i)
    {
        StatGraph::Update();
        StatGraph::ChannelSubmit(fps, -1); // overwritten before the next sample
        StatGraph::ChannelSubmit(fps, float(i));
    }
    const StatGraph::Channel& channel = mSink.channels.at(0);
    EXPECT_EQ(channel.samples.size(), 50u);
    // Each Update samples the value of the round before, so the 60 samples are 1000 and then 0 to
    // 58. The last 50 are 9 to 58: the 1000 is gone from the maximum, and 59 is not sampled yet.
    // The samples form a ring that starts at oldest.
    EXPECT_EQ(channel.samples[channel.oldest], 9);
    EXPECT_EQ(channel.value, 58);
    EXPECT_EQ(channel.maximum, 58);
}

TEST_F(StatGraphTest, ChoicesOutliveChannelsAndDecideWhetherTheGraphShows)
{
    StatGraph::Handle first = StatGraph::ChannelCreate("tris");
    StatGraph::Handle second = StatGraph::ChannelCreate("tris");
    EXPECT_EQ(first.id, second.id);
    StatGraph::Update();
    EXPECT_FALSE(mSink.visible);

    StatGraph::SetEnabled("tris", true);
    StatGraph::Update();
    EXPECT_TRUE(mSink.visible);

    StatGraph::ChannelDestroy(first);
    // Both handles share one channel, which lives until the second is destroyed.
    EXPECT_TRUE(StatGraph::ChannelEnabled(second));
    StatGraph::ChannelDestroy(second);
    StatGraph::ChannelDestroy(second);
    EXPECT_TRUE(StatGraph::GetChannelNames().empty());
    // The choice is kept by name, so a new channel called "tris" starts enabled.
    EXPECT_TRUE(StatGraph::ChannelEnabled(StatGraph::ChannelCreate("tris")));

    StatGraph::SetVisible(false);
    EXPECT_FALSE(StatGraph::IsVisible());
}

TEST_F(StatGraphTest, ASinkMayRemoveALaterOneThatIsNotCalledAnyMore)
{
    struct Remover : StatGraph::Sink
    {
        explicit Remover(StatGraph::Sink& other) : other(other) {}
        void Render(const StatGraph::Channel*, const StatGraph::Channel*, bool) override
        {
            // Called during Update, before mSink has its turn, so mSink must be skipped in this
            // same round.
            StatGraph::Unregister(&other);
        }
        StatGraph::Sink& other;
    } remover(mSink);
    StatGraph::Register(&remover);
    StatGraph::Register(&mSink); // behind it now
    StatGraph::ChannelCreate("fps");
    StatGraph::Update();
    EXPECT_TRUE(mSink.channels.empty());
}

TEST_F(StatGraphTest, TakesValuesFromOtherThreads)
{
    const StatGraph::Handle handle = StatGraph::ChannelCreate("worker");
    std::thread worker([handle] {
        for (int i = 1; i <= 1000; ++i)
        {
            StatGraph::ChannelSubmit(handle, float(i));
        }
    });
    for (int i = 0; i < 100; ++i)
    {
        StatGraph::Update();
    }
    worker.join();
    // The updates in the loop may see any value so far. Only one after the join is sure to sample
    // the last, 1000.
    StatGraph::Update();
    EXPECT_EQ(mSink.channels.at(0).value, 1000);
}

TEST_F(StatGraphTest, ANamedBlockIsAChannelInMilliseconds)
{
    PerfBlock block("frameTotal");
    EXPECT_EQ(block.GetLastTime(), 0);
    block.Start();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    block.Stop();
    StatGraph::Update();
    // GetLastTime gives seconds, and the sleep lasts at least 2 ms; the channel gets the same time
    // multiplied by 1000.
    EXPECT_GE(block.GetLastTime(), 0.002);
    EXPECT_FLOAT_EQ(mSink.channels.at(0).value, float(block.GetLastTime() * 1000));
}
