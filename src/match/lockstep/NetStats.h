#pragma once

#include <array>
#include <cstdint>

#include "kits/core/StatGraph.h"

/// Network traffic of a match as channels of the statistics graph, per second.
class NetStats
{
public:
    /// Since the program started; they may wrap.
    struct Counters
    {
        uint32_t bytesSent = 0, bytesReceived = 0, messagesSent = 0, messagesReceived = 0;
    };

    NetStats();
    ~NetStats();
    NetStats(const NetStats&) = delete;
    NetStats& operator=(const NetStats&) = delete;

    /// Once per frame of the application.
    void Update(float seconds, const Counters& counters);

private:
    std::array<StatGraph::Handle, 4> mChannels;
    Counters mPrevious;
    float mElapsed = 0;
};
