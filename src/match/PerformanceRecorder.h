#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "kits/host/Time.h"

/// Measures how smoothly this machine runs a match, and keeps the last five results for each size of match in
/// the player's profile. From them follows how it will run the next one.
class PerformanceRecorder
{
public:
    /// Sizes are rounded up to even numbers of players.
    void StartRecording(int players);

    /// With the option "perftest" frame rates are measured second by second, too.
    void SetPerformanceTest(bool on) { mIsTest = on; }

    /// Once per frame of the application while a match is played.
    void AddFrame(uint32_t simFrames, float frameSeconds, float simSeconds);

    /// Writes the profile's history. Harmless when nothing is recorded.
    void EndRecording();
    bool IsRecording() const { return mIsRecording; }

    /// Frames a second in the last 20 seconds that are complete.
    float GetRecentFps() const { return mRecentFps; }

    // Of the performance test.
    float GetAverageFps() const { return mAverageFps; }
    float GetMinFps() const { return mMinFps; }
    float GetMaxFps() const { return mMaxFps; }

    /// Several lines.
    std::string GetSummary() const;

    /// Seconds, the newest match first; 0 where there was none.
    struct History
    {
        std::array<float, 5> max{}, average{};
    };
    static History GetDataFromProfile(int players);

    /// The measured ones only.
    static std::vector<float> GetProfileHistory(int players);

private:
    void FinishWindow();
    void FinishTestSecond();

    // The window of 20 seconds that is being measured.
    float mRenderTime = 0, mSimTime = 0; // seconds
    uint32_t mRenderFrames = 0, mSimFrames = 0;
    Plat::Timer mWindowTimer;

    // Of all windows; the first one only counts, for a match begins with hitches.
    float mMaxAverage = 0, mSumAverage = 0; // seconds a frame
    uint32_t mWindows = 0;

    int mPlayers = 0;
    bool mIsRecording = false;

    bool mIsTest = false;
    Plat::Timer mSecondTimer;
    uint32_t mTestFrames = 0, mTestTotalFrames = 0;
    float mTestTotalTime = 0; // seconds
    float mMinFps = 9999.9f, mMaxFps = 0, mAverageFps = 0;
    float mRecentFps = 0;
};

/// Seconds that a frame is expected to take in the worst phase of a match of that size.
float GetMaxFrameTimeFromProfile(int players);

/// 0 to 5 bars for the seconds that a frame takes on average; 5 is best.
int GetPerformanceBars(float frameSeconds);
