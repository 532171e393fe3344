#include "net/core/Clock.h"

#include <mutex>
#include <optional>

#include "kits/host/Time.h"

namespace Net
{

namespace
{
std::mutex sClockMutex;
std::optional<uint32_t> sFirstReading;
}

uint32_t GetElapsedMilliseconds()
{
    std::lock_guard lock(sClockMutex);
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    if (!sFirstReading)
    {
        sFirstReading = now;
    }
    return now - *sFirstReading;
}

int64_t GetSteadySeconds()
{
    return Plat::Time::GetClock().MonotonicMicroseconds() / 1'000'000;
}

void RestartNetworkClock()
{
    std::lock_guard lock(sClockMutex);
    sFirstReading.reset();
}

}
