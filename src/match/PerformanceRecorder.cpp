#include "match/PerformanceRecorder.h"

#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "match/setup/AppServices.h"

namespace
{
constexpr float WindowSeconds = 20;
constexpr const char* HistoryTable = "Performance"; // in the player's profile

int RoundUpToEven(int players)
{
    return players + (players & 1);
}

std::string MakeKey(const char* kind, int players, size_t index)
{
    return Fault::Format("%s_%d_%d", kind, players, int(index));
}

float ReadNumber(LuaConfig& profile, const std::string& key)
{
    float value = 0;
    if (!LCGetFloat(profile, key, value))
    {
        LCSetFloat(profile, key, value);
    }
    return value;
}

std::string Join(std::span<const float> values)
{
    std::string text;
    for (const float value : values)
    {
        text += Fault::Format(" %3.2f", value);
    }
    return text;
}

float Reciprocal(float value)
{
    return value > 0 ? 1 / value : 0;
}
}

void PerformanceRecorder::StartRecording(int players)
{
    *this = PerformanceRecorder();
    mPlayers = RoundUpToEven(players);
    mIsRecording = true;
    dbTimeStampedTracefAux("PerformanceRecorder::StartRecording for game size %d", mPlayers);
}

void PerformanceRecorder::AddFrame(uint32_t simFrames, float frameSeconds, float simSeconds)
{
    if (!mIsRecording)
    {
        return;
    }
    mSimFrames += simFrames;
    mSimTime += simSeconds;
    ++mRenderFrames;
    mRenderTime += frameSeconds;
    if (mIsTest)
    {
        ++mTestFrames;
        if (mSecondTimer.PeekDeltaTime() >= 1)
        {
            FinishTestSecond();
        }
    }
    if (mWindowTimer.PeekDeltaTime() >= WindowSeconds)
    {
        FinishWindow();
    }
}

void PerformanceRecorder::FinishTestSecond()
{
    const float seconds = mSecondTimer.GetDeltaTime();
    const float fps = float(mTestFrames) / seconds;
    mMaxFps = std::max(mMaxFps, fps);
    if (fps > 1)
    {
        mMinFps = std::min(mMinFps, fps);
    }
    mTestTotalFrames += mTestFrames;
    mTestTotalTime += seconds;
    mTestFrames = 0;
}

void PerformanceRecorder::FinishWindow()
{
    const float seconds = mWindowTimer.GetDeltaTime();
    if (mSimFrames != 0 && mRenderFrames != 0)
    {
        ++mWindows;
        if (mWindows > 1)
        {
            const float average = seconds / float(mRenderFrames);
            mMaxAverage = std::max(mMaxAverage, average);
            mSumAverage += average;
        }
    }
    mRecentFps = float(mRenderFrames) / seconds;
    mRenderTime = mSimTime = 0;
    mRenderFrames = mSimFrames = 0;
}

void PerformanceRecorder::EndRecording()
{
    if (!std::exchange(mIsRecording, false))
    {
        return;
    }
    mAverageFps = mTestTotalTime > 0 ? float(mTestTotalFrames) / mTestTotalTime : 0;
    LuaConfig* profile = AppServices::Get().GetProfileConfig();
    if (!profile)
    {
        return;
    }
    if (mWindows > 1 && mMaxAverage > 0)
    {
        dbTimeStampedTracefAux("PerformanceRecorder: Updating profile history");
        const History old = GetDataFromProfile(mPlayers);
        profile->PushTable(HistoryTable);
        for (size_t i = 0; i < old.max.size(); ++i)
        {
            LCSetFloat(*profile, MakeKey("Max", mPlayers, i), i == 0 ? mMaxAverage : old.max[i - 1]);
            LCSetFloat(*profile, MakeKey("Avg", mPlayers, i),
                       i == 0 ? mSumAverage / float(mWindows) : old.average[i - 1]);
        }
        profile->PopTable();
    }
    else
    {
        dbTimeStampedTracefAux("PerformanceRecorder: Not enough game time to update profile history");
    }

    const float expected = GetMaxFrameTimeFromProfile(mPlayers);
    dbTimeStampedTracefAux("PerformanceRecorder::EndRecording - game size=%d, max average=%f, worst frame=%f",
                           mPlayers, mMaxAverage, expected);
    const std::string summary = GetSummary();
    for (size_t at = 0, end; (end = summary.find('\n', at)) != std::string::npos; at = end + 1)
    {
        dbTimeStampedTracefAux(" %s", summary.substr(at, end - at));
    }
    const History history = GetDataFromProfile(mPlayers);
    dbTimeStampedTracefAux("Profile Max Performance[%d players] = %s", mPlayers, Join(history.max));
    dbTimeStampedTracefAux("Profile Avg Performance[%d players] = %s", mPlayers, Join(history.average));
}

std::string PerformanceRecorder::GetSummary() const
{
    const float average = mWindows > 0 ? mSumAverage / float(mWindows) : 0;
    std::string text = Fault::Format("Recording: %s [%d players]\n", mIsRecording ? "Yes" : "No", mPlayers);
    if (mIsTest)
    {
        text += "Performance Test Mode\n";
    }
    text += Fault::Format("Total render, sim time: %.2f, %.2f sec\n", mRenderTime, mSimTime);
    text += Fault::Format("Total render, sim frames: %d, %d\n", mRenderFrames, mSimFrames);
    text += Fault::Format("Max/Avg: %.2f, %.2f sec (fps=%.2f, %.2f) (%d samples)\n", mMaxAverage, average,
                          Reciprocal(mMaxAverage), Reciprocal(average), mWindows);
    text += Fault::Format("Bars: %d\n", GetPerformanceBars(mMaxAverage));
    return text;
}

PerformanceRecorder::History PerformanceRecorder::GetDataFromProfile(int players)
{
    History history;
    LuaConfig* profile = AppServices::Get().GetProfileConfig();
    if (!profile)
    {
        dbTimeStampedTracefAux("GetDataFromProfile: No profile to retrieve data from, defaulting to nothing");
        return history;
    }
    profile->PushTable(HistoryTable);
    for (size_t i = 0; i < history.max.size(); ++i)
    {
        history.max[i] = ReadNumber(*profile, MakeKey("Max", RoundUpToEven(players), i));
        history.average[i] = ReadNumber(*profile, MakeKey("Avg", RoundUpToEven(players), i));
    }
    profile->PopTable();
    return history;
}

std::vector<float> PerformanceRecorder::GetProfileHistory(int players)
{
    const History history = GetDataFromProfile(players);
    return {history.max.begin(), std::find(history.max.begin(), history.max.end(), 0.0f)};
}

float GetMaxFrameTimeFromProfile(int players)
{
    constexpr float unknown = 0.01f; // seconds
    const std::vector<float> values = PerformanceRecorder::GetProfileHistory(players);
    float mean = 0, deviation = 0;
    for (const float value : values)
    {
        mean += value / float(values.size());
    }
    for (const float value : values)
    {
        deviation += (value - mean) * (value - mean) / float(values.size());
    }
    deviation = std::sqrt(deviation);
    const float result = values.empty() ? unknown : mean + deviation;
    dbTimeStampedTracefAux("GetMaxFrameTimeFromProfile: players=%d expected FPS=%f, bars=%d, max avg=%3.3f, "
                           "sd=%3.3f, %d samples = %s",
                           players, 1 / result, GetPerformanceBars(result), mean, deviation,
                           int(values.size()), Join(values));
    return result;
}

int GetPerformanceBars(float frameSeconds)
{
    if (!(frameSeconds > 0))
    {
        return 0;
    }
    int bars = 0;
    for (const float limit : {100000.0f, 100.0f, 84.0f, 72.0f, 62.0f}) // milliseconds
    {
        bars += std::floor(frameSeconds * 1000) < limit;
    }
    return bars;
}
