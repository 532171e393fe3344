#pragma once

#include <array>
#include <cstdint>

#include "kits/core/StatGraph.h"

/// Sets the pace of a networked match: frames take longer when the orders of the others come late, and
/// shorter when there are plenty in store. How many should be in store grows with every stall and shrinks
/// again in quiet times.
class SyncPacer
{
public:
    SyncPacer();
    ~SyncPacer();
    SyncPacer(const SyncPacer&) = delete;
    SyncPacer& operator=(const SyncPacer&) = delete;

    /// Seconds for the next frame. remote, local: frames in store, of the others the smallest number.
    float ComputePeriod(float nominal, int32_t remote, int32_t local, uint32_t peers);

    int32_t GetTargetQueue() const { return mTarget; }

private:
    void UpdateTargetQueue(int32_t remote);
    void BeginWindow(int32_t remote);

    int32_t mTarget = 3;

    // Since the window began.
    int mSamples = 0;
    int32_t mMinimum = INT32_MAX;

    enum Channel
    {
        TargetQueue,
        RemoteQueue,
        LocalQueue,
        PerfectPeriod,
        TargetPeriod,
        CurrentPeriod,
        SimRate,
        ChannelCount
    };
    std::array<StatGraph::Handle, ChannelCount> mChannels;
};
