#pragma once

#include <cstddef>
#include <cstdint>

namespace Net
{

/// Counts a transport's datagrams and reports them to the log about once a minute.
class TrafficStatistics
{
public:
    void CountSent(std::size_t size);
    void CountReceived(std::size_t size);

    /// A datagram of another version of the protocol.
    void CountVersionError() { ++mVersionErrors; }
    /// A message that shares a datagram with others.
    void CountMerge() { ++mMerges; }
    void CountUnsent(std::size_t datagrams);

    /// To be called often; does something once a second.
    void Update(std::int64_t nowSeconds);

private:
    struct Direction
    {
        std::uint32_t bytes = 0; // since the last second began
        std::uint32_t rate = 0;  // bytes per second, smoothed
        std::uint32_t highestRate = 0;
        std::uint32_t datagrams = 0; // since the last report
        std::size_t largest = 0;

        void EndSecond();
    };

    void Report();

    Direction mSent, mReceived;
    std::int64_t mLastSecond = -1;
    int mSeconds = 0; // since the last report
    std::uint32_t mVersionErrors = 0, mMerges = 0;
    std::size_t mMostUnsent = 0;
};

}
