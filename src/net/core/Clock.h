#pragma once

#include <cstdint>

namespace Net
{

/// Milliseconds since the first call; wraps after 49 days. Any thread. It follows Plat::Time, so tests move
/// it with a Plat::FakeClock.
uint32_t GetElapsedMilliseconds();

/// Seconds that neither jump nor wrap, for time-outs. Any thread.
int64_t GetSteadySeconds();

/// The next call of GetElapsedMilliseconds is the first one again: for tests, which change clocks.
void RestartNetworkClock();

}
