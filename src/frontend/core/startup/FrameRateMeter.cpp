#include "frontend/core/startup/FrameRateMeter.h"

#include "match/GameObj.h"

void FrameRateMeter::Start()
{
    mMinimum = mMaximum = 0;
    mSum = 0;
    mCount = 0;
    if (!std::exchange(mIsRegistered, true))
    {
        StatGraph::Register(this);
    }
}

void FrameRateMeter::Stop()
{
    if (std::exchange(mIsRegistered, false))
    {
        StatGraph::Unregister(this);
    }
}

void FrameRateMeter::Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool)
{
    const auto rate =
        std::find_if(first, end, [](const StatGraph::Channel& channel) { return channel.name == "fps"; });
    const GameObj* match = GameObj::Get();
    // Loading screens and the picture that stands at the end are far faster.
    const bool isPlayed = match && match->IsRunning() && !match->IsLoading() && !match->IsMatchOver();
    if (!isPlayed || rate == end || rate->value <= 0)
    {
        return;
    }
    mMinimum = mCount == 0 ? rate->value : std::min(mMinimum, rate->value);
    mMaximum = std::max(mMaximum, rate->value);
    mSum += rate->value;
    ++mCount;
}
