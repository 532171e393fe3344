// What the network costs a program that is logged in and does nothing. It must stay below 0.1 ms a frame.

#include <benchmark/benchmark.h>

#include <ctime>

#include "kits/fault/Fault.h"
#include "tests/net/Online.h"

namespace
{
double GetThreadSeconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

/// Ten minutes at 60 frames a second, so that everything that is done now and then has its turn. The frames
/// do the work of the network's thread as well. The service is real, and its time is not counted.
void IdleLoggedIn(benchmark::State& state)
{
    dbSetStderr(false);
    Net::Online online;
    online.StartPlayer(0, u"Anna");
    online.Run(5);
    const auto losses = online.Listen<Net::LogoutEvent>(0);
    Net::NetworkManager& network = online.At(0);
    for (auto _ : state)
    {
        online.clock.now += 1'000'000 / 60;
        online.service->Run(0);
        const double start = GetThreadSeconds();
        network.Update();
        state.SetIterationTime(GetThreadSeconds() - start);
    }
    if (testing::Test::HasFailure() || !losses->empty())
    {
        state.SkipWithError("The program was not logged in all the time");
    }
}
BENCHMARK(IdleLoggedIn)->UseManualTime()->Iterations(36'000)->Unit(benchmark::kMicrosecond);
}
