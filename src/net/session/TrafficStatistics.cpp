#include "net/session/TrafficStatistics.h"

#include <algorithm>

#include "kits/fault/Fault.h"

namespace Net
{

namespace
{
constexpr int ReportSeconds = 60;
}

void TrafficStatistics::CountSent(size_t size)
{
    mSent.bytes += uint32_t(size);
    ++mSent.datagrams;
    if (size > mSent.largest)
    {
        mSent.largest = size;
        dbTimeStampedTracefAux("Transport - Largest sent is now %d", size);
    }
}

void TrafficStatistics::CountReceived(size_t size)
{
    mReceived.bytes += uint32_t(size);
    ++mReceived.datagrams;
    if (size > mReceived.largest)
    {
        mReceived.largest = size;
        dbTimeStampedTracefAux("Transport - Largest received is now %d", size);
    }
}

void TrafficStatistics::CountUnsent(size_t datagrams)
{
    mMostUnsent = std::max(mMostUnsent, datagrams);
}

void TrafficStatistics::Direction::EndSecond()
{
    rate = rate == 0 ? bytes : (rate + bytes) / 2;
    highestRate = std::max(highestRate, rate);
    bytes = 0;
}

void TrafficStatistics::Update(int64_t nowSeconds)
{
    if (mLastSecond < 0)
    {
        mLastSecond = nowSeconds;
    }
    // After a long pause the rates are 0 anyway.
    for (auto left = std::min<int64_t>(nowSeconds - mLastSecond, ReportSeconds); left > 0; --left)
    {
        mSent.EndSecond();
        mReceived.EndSecond();
        if (++mSeconds > ReportSeconds)
        {
            Report();
        }
    }
    mLastSecond = nowSeconds;
}

void TrafficStatistics::Report()
{
    dbTimeStampedTracefAux("Transport - median kBPS [hi/cur] sent = %.1f/%.1f, recvd = %.1f/%.1f, "
                           "#p/sec[s/r] = %.1f/%.1f, max unsent %d, version err %d, merge %d",
                           mSent.highestRate / 1024.0, mSent.rate / 1024.0, mReceived.highestRate / 1024.0,
                           mReceived.rate / 1024.0, mSent.datagrams / double(ReportSeconds),
                           mReceived.datagrams / double(ReportSeconds), mMostUnsent, mVersionErrors, mMerges);
    mSeconds = 0;
    mSent.datagrams = mReceived.datagrams = 0;
    mMostUnsent = 0;
    mVersionErrors = mMerges = 0;
}

}
