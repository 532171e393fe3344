/*
 * Feeds a PerformanceRecorder made-up frame times under a fake clock and checks what each match
 * leaves in the profile's history. Slow frames at the beginning of a match must not count, and a
 * match that ends too soon must leave nothing. A separate test fixes how many bars a frame time
 * gives.
 */
#include "match/PerformanceRecorder.h"

#include "kits/host/TestHost.h"
#include "kits/script/LuaConfig.h"
#include "tests/support/NullAppServices.h"

#include <gtest/gtest.h>

namespace
{
class PerformanceTest : public testing::Test, public NullAppServices
{
protected:
    PerformanceTest() { Plat::Time::SetClock(&mClock); }
    // The clock is a member, so the pointer to it has to go before the member does.
    ~PerformanceTest() override { Plat::Time::SetClock(nullptr); }
    LuaConfig* GetProfileConfig() override { return &mProfile; }

    void Play(PerformanceRecorder& recorder, float seconds, float frameSeconds)
    {
        for (float time = 0; time < seconds; time += frameSeconds)
        {
            mClock.now += int64_t(frameSeconds * 1e6f);
            recorder.AddFrame(1, frameSeconds, frameSeconds);
        }
    }

private:
    Plat::FakeClock mClock;
    LuaConfig mProfile;
};
}

TEST_F(PerformanceTest, RemembersTheWorstOfEachMatchButNotItsBeginning)
{
    EXPECT_FLOAT_EQ(GetMaxFrameTimeFromProfile(4), 0.01f); // nobody knows yet
    for (const float frameSeconds : {0.0625f, 0.125f})
    {
        PerformanceRecorder recorder;
        recorder.StartRecording(3);
        Play(recorder, 21, 0.5f); // hitches
        Play(recorder, 22, frameSeconds);
        recorder.EndRecording();
        recorder.EndRecording();
    }
    const std::vector<float> history = PerformanceRecorder::GetProfileHistory(4);
    ASSERT_EQ(history.size(), 2u); // the newest first
    EXPECT_GT(history[0], 0.12f);
    EXPECT_LT(history[1], 0.08f);
    // 0.0625 and 0.125 have the mean 0.09375 and the deviation 0.03125, which add up to 0.125:
    // with two values the sum is the larger one.
    EXPECT_NEAR(GetMaxFrameTimeFromProfile(3), history[0], 0.001f); // mean and deviation of two
    EXPECT_TRUE(PerformanceRecorder::GetProfileHistory(2).empty());

    PerformanceRecorder tooShort;
    tooShort.StartRecording(4);
    // Thirty seconds leave no entry, while the 43 seconds of the matches above did.
    Play(tooShort, 30, 0.5f);
    tooShort.EndRecording();
    EXPECT_EQ(PerformanceRecorder::GetProfileHistory(4), history);
}

TEST(PerformanceBars, MoreForShorterFrames)
{
    for (const auto& [seconds, bars] : {std::pair(0.0f, 0), std::pair(0.2f, 1), std::pair(0.09f, 2),
                                        std::pair(0.08f, 3), std::pair(0.0625f, 4), std::pair(0.01f, 5)})
    {
        EXPECT_EQ(GetPerformanceBars(seconds), bars) << seconds;
    }
}
