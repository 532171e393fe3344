#include "kits/host/Time.h"

#include <atomic>
#include <cerrno>
#include <ctime>

namespace Plat
{
namespace Time
{

namespace
{
int64_t ReadMicroseconds(clockid_t id)
{
    timespec now{};
    clock_gettime(id, &now);
    return now.tv_sec * 1'000'000LL + now.tv_nsec / 1000;
}

struct SystemClock final : Clock
{
    int64_t MonotonicMicroseconds() override { return ReadMicroseconds(CLOCK_MONOTONIC); }
    int64_t BootMicroseconds() override { return ReadMicroseconds(CLOCK_BOOTTIME); }
    int64_t UnixMicroseconds() override { return ReadMicroseconds(CLOCK_REALTIME); }

    void Sleep(unsigned milliseconds) override
    {
        timespec left{time_t(milliseconds / 1000), long(milliseconds % 1000) * 1'000'000};
        while (nanosleep(&left, &left) != 0 && errno == EINTR)
        {
        }
    }
};

std::atomic<Clock*> gClock = nullptr;
}

Clock& GetClock()
{
    // Never destroyed: threads and static destructors still ask for the time while the program ends.
    static SystemClock& system = *new SystemClock;
    Clock* replaced = gClock.load(std::memory_order_acquire);
    return replaced ? *replaced : system;
}

void SetClock(Clock* clock)
{
    gClock.store(clock, std::memory_order_release);
}

uint32_t GetTimeMilliseconds()
{
    return uint32_t(GetClock().MonotonicMicroseconds() / 1000);
}

uint64_t GetCycle()
{
    static std::atomic<uint64_t> calls = 0;
    return uint64_t(GetClock().MonotonicMicroseconds()) * 1000 + calls++;
}

int64_t GetSeconds()
{
    return GetClock().UnixMicroseconds() / 1'000'000;
}

void GetUnixTime(int64_t& seconds, int32_t& microseconds)
{
    const int64_t now = GetClock().UnixMicroseconds();
    seconds = now / 1'000'000;
    microseconds = int32_t(now % 1'000'000);
}

LocalTime TimeNow()
{
    return ToLocal(GetSeconds());
}

LocalTime ToLocal(int64_t seconds)
{
    const std::time_t time = seconds;
    std::tm parts{};
    if (!localtime_r(&time, &parts)) // a year beyond int
    {
        return {1970, 1, 1, 0, 0, 0};
    }
    return {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec};
}

}

Timer::Timer() : mStart(Time::GetClock().MonotonicMicroseconds()) {}

void Timer::Reset()
{
    mStart = Time::GetClock().MonotonicMicroseconds();
}

float Timer::GetDeltaTime()
{
    const int64_t now = Time::GetClock().MonotonicMicroseconds();
    const int64_t passed = now - mStart;
    mStart = now;
    return float(passed * 1e-6);
}

float Timer::PeekDeltaTime() const
{
    return float((Time::GetClock().MonotonicMicroseconds() - mStart) * 1e-6);
}

}
