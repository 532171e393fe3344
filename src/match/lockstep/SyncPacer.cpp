#include "match/lockstep/SyncPacer.h"

namespace
{
constexpr int WindowSamples = 40, FewestSamples = 6;
constexpr std::int32_t LowestTarget = 2, HighestTarget = 12;

constexpr float StandardPeriod = 0.125f;
constexpr float ShortestPeriod = 0.8f * StandardPeriod, LongestPeriod = 1.25f * StandardPeriod;

// Share of the period for each frame that is missing or too many.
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

void SyncPacer::BeginWindow(std::int32_t remote)
{
    mMinimum = remote;
    mSamples = 1;
}

void SyncPacer::UpdateTargetQueue(std::int32_t remote)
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

float SyncPacer::ComputePeriod(float nominal, std::int32_t remote, std::int32_t local, std::uint32_t peers)
{
    if (peers <= 1)
    {
        mTarget = 1;
    }
    else
    {
        UpdateTargetQueue(remote);
    }
    const std::int32_t queue = std::max(std::min(remote, local), 0);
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
