#include "match/lockstep/SyncPacer.h"

namespace
{
// The figures below are of three machines at 60 frames a second, on a line of 100 to 140 ms that holds up
// every twentieth message for 250 ms more: 2.5 stalls a minute, and an order takes 0.46 s.

// A sample is taken in each frame of the application. A window of 10 forgets a stall before the next one: 10
// stalls a minute. With 160 there are none, but an order takes 0.54 s.
constexpr int WindowSamples = 40;

// One stall lasts for some samples. Without this it would count as several, and an order take 0.52 s.
constexpr int FewestSamples = 6;

// With 1 in store, good lines stall as well. More than 12 are never there: no station is further ahead, see
// SynchronizationInterface::ChecksumDelay.
constexpr int32_t LowestTarget = 2, HighestTarget = 12;

constexpr float StandardPeriod = 0.125f;
constexpr float ShortestPeriod = 0.8f * StandardPeriod, LongestPeriod = 1.25f * StandardPeriod;

// Share of the period for each frame that is missing or too many. Who uses up his store in a hurry stands
// still when the next order is late, and then has to save again: with a SpeedUp of 0.2 that are 7 stalls a
// minute.
constexpr float SlowDown = 0.03f, SpeedUp = 0.05f;
}

SyncPacer::SyncPacer()
{
    constexpr const char* names[ChannelCount] = {"netTargetQueue",   "netRemoteQueue",  "netLocalQueue",
                                                 "netPerfectPeriod", "netTargetPeriod", "netCurrentPeriod",
                                                 "simRate"};
    for (int i = 0; i < ChannelCount; ++i)
    {
        mChannels[i] = StatGraph::ChannelCreate(names[i]);
    }
}

SyncPacer::~SyncPacer()
{
    for (StatGraph::Handle& channel : mChannels)
    {
        StatGraph::ChannelDestroy(channel);
    }
}

void SyncPacer::BeginWindow(int32_t remote)
{
    mMinimum = remote;
    mSamples = 1;
}

void SyncPacer::UpdateTargetQueue(int32_t remote)
{
    if (remote == 0) // a stall
    {
        if (mSamples >= FewestSamples)
        {
            mTarget = std::min(mTarget + 1, HighestTarget);
            BeginWindow(0);
        }
        return;
    }
    mMinimum = std::min(mMinimum, remote);
    if (++mSamples < WindowSamples)
    {
        return;
    }
    if (mMinimum >= LowestTarget && mTarget > LowestTarget)
    {
        --mTarget;
    }
    BeginWindow(remote);
}

float SyncPacer::ComputePeriod(float nominal, int32_t remote, int32_t local, uint32_t peers)
{
    if (peers <= 1)
    {
        mTarget = 1;
    }
    else
    {
        UpdateTargetQueue(remote);
    }
    const int32_t queue = std::max(std::min(remote, local), 0);
    float wanted = StandardPeriod;
    if (queue < mTarget)
    {
        wanted = nominal * (1 + SlowDown * float(mTarget - queue));
    }
    else if (queue > mTarget)
    {
        wanted = nominal * (1 + SpeedUp * (float(mTarget) - float(queue) - 1));
    }
    const float share = wanted > nominal ? 0.25f : 0.5f;
    const float period = std::clamp((1 - share) * nominal + share * wanted, ShortestPeriod, LongestPeriod);

    constexpr float milliseconds = 1000;
    StatGraph::ChannelSubmit(mChannels[CurrentPeriod], period * milliseconds);
    StatGraph::ChannelSubmit(mChannels[TargetPeriod], wanted * milliseconds);
    StatGraph::ChannelSubmit(mChannels[PerfectPeriod], nominal * milliseconds);
    StatGraph::ChannelSubmit(mChannels[SimRate], 1 / period);
    StatGraph::ChannelSubmit(mChannels[TargetQueue], float(mTarget));
    StatGraph::ChannelSubmit(mChannels[RemoteQueue], float(remote));
    StatGraph::ChannelSubmit(mChannels[LocalQueue], float(local));
    return period;
}
