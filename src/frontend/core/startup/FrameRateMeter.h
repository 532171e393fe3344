#pragma once

#include "kits/core/StatGraph.h"

/// Frames per second of a match, for the performance test: the slowest, the fastest and the average of all
/// frames played since it was started.
class FrameRateMeter final : public StatGraph::Sink
{
public:
    ~FrameRateMeter() override { Stop(); }

    void Start();
    void Stop();

    float GetMinimum() const { return mMinimum; }
    float GetMaximum() const { return mMaximum; }
    float GetAverage() const { return mCount == 0 ? 0 : float(mSum / mCount); }

    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool visible) override;

private:
    bool mIsRegistered = false;
    float mMinimum = 0, mMaximum = 0;
    double mSum = 0;
    int mCount = 0;
};
