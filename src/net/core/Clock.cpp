#include "net/core/Clock.h"

#include <mutex>
#include <optional>

#include "kits/host/Time.h"

namespace Net
{

static std::mutex sClockMutex;
static std::optional<std::uint32_t> sFirstReading;

std::uint32_t GetElapsedMilliseconds()
{
    std::lock_guard lock(sClockMutex);
    const std::uint32_t now = Plat::Time::GetTimeMilliseconds();
    if (!sFirstReading)
    {
        sFirstReading = now;
    }
    return now - *sFirstReading;
}

std::int64_t GetSteadySeconds()
{
    return Plat::Time::GetClock().MonotonicMicroseconds() / 1'000'000;
}

void RestartNetworkClock()
{
    std::lock_guard lock(sClockMutex);
    sFirstReading.reset();
}

}
