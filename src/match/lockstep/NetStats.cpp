#include "match/lockstep/NetStats.h"

NetStats::NetStats()
    : mChannels{StatGraph::ChannelCreate("net_bytes_sent"), StatGraph::ChannelCreate("net_bytes_received"),
                StatGraph::ChannelCreate("net_messages_sent"),
                StatGraph::ChannelCreate("net_messages_received")}
{}

NetStats::~NetStats()
{
    for (StatGraph::Handle& channel : mChannels)
    {
        StatGraph::ChannelDestroy(channel);
    }
}

void NetStats::Update(float seconds, const Counters& counters)
{
    constexpr float Interval = 1; // second
    if (mElapsed <= Interval)
    {
        mElapsed += seconds;
        return;
    }
    const std::array<uint32_t, 4> changes = {counters.bytesSent - mPrevious.bytesSent,
                                             counters.bytesReceived - mPrevious.bytesReceived,
                                             counters.messagesSent - mPrevious.messagesSent,
                                             counters.messagesReceived - mPrevious.messagesReceived};
    for (size_t i = 0; i < changes.size(); ++i)
    {
        StatGraph::ChannelSubmit(mChannels[i], float(changes[i]) / mElapsed);
    }
    mPrevious = counters;
    mElapsed = 0;
}
