#pragma once

#include <cstddef>
#include <cstdint>

namespace Net
{

/// Counts a transport's datagrams and reports them to the log about once a minute.
class TrafficStatistics
{
public:
    void CountSent(size_t size);
    void CountReceived(size_t size);

    /// A datagram of another version of the protocol.
    void CountVersionError() { ++mVersionErrors; }
    /// A message that shares a datagram with others.
    void CountMerge() { ++mMerges; }
    void CountUnsent(size_t datagrams);

    /// To be called often; does something once a second.
    void Update(int64_t nowSeconds);

private:
    struct Direction
    {
        uint32_t bytes = 0; // since the last second began
        uint32_t rate = 0;  // bytes per second, smoothed
        uint32_t highestRate = 0;
        uint32_t datagrams = 0; // since the last report
        size_t largest = 0;

        void EndSecond();
    };

    void Report();

    Direction mSent, mReceived;
    int64_t mLastSecond = -1;
    int mSeconds = 0; // since the last report
    uint32_t mVersionErrors = 0, mMerges = 0;
    size_t mMostUnsent = 0;
};

}
