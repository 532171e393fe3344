// What a drawn frame of a match costs on the software renderer: processor time of all threads. The player
// looks over the river.
#include <ctime>

#include <benchmark/benchmark.h>

#include "scene/GameView.h"
#include "scene/LocalAOManager.h"
#include "scene/RenderConfig.h"
#include "scene/weather/Atmosphere.h"
#include "tests/gamevis/SeenMatch.h"

namespace
{
// Made on the first call and shared by all the runs, since loading is far too slow to repeat.
// Neither object is ever deleted. The screen comes first, so it exists before the match starts.
SeenMatch& GetMatch()
{
    static const Screen* screen = [] {
        TestGame::Get();
        return new Screen;
    }();
    static SeenMatch* match = [] {
        auto* made = new SeenMatch;
        made->Start();
        made->Load();
        CameraMan& camera = MatchCamera::Get()->man;
        camera.GetFocus({30, 0, -25});
        camera.SetDistance(45);
        camera.SetDeclination(0.5f);
        camera.SetOrbit(2.35f);
        // Comes after the other camera settings, so that it jumps to all of them at once.
        camera.SnapToTarget();
        return made;
    }();
    (void)screen;
    return *match;
}

double GetProcessSeconds()
{
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// Bits that can be combined: All is 1 + 2 + 4.
enum Extra
{
    Reflections = 1,
    Shades = 2,
    Glow = 4,
    All = 7
};

/// The argument says which of the extras are drawn.
void MatchFrame(benchmark::State& state)
{
    SeenMatch& match = GetMatch();
    const int64_t extras = state.range(0);
    // The match outlives each run, so every extra is set or cleared here; otherwise a run would
    // inherit those of the one before.
    RenderConfig::Get().waterReflection = extras & Reflections;
    if (extras & Shades)
    {
        LocalAOManager::Initialize();
    }
    else
    {
        LocalAOManager::Destroy();
    }
    ra::Atmosphere& atmosphere = *match.game.GetVis()->GetView()->GetAtmosphere();
    atmosphere.SetExposureBlurThreshold(extras & Glow ? 0.8f : 1.0f);
    // Five frames go untimed, so that the work of changing the extras isn't counted.
    for (int i = 0; i < 5; ++i)
    {
        match.RunFrame();
    }
    for (auto _ : state)
    {
        const double start = GetProcessSeconds();
        match.RunFrame();
        // Reported by hand, because the library's own processor time would cover the main thread
        // alone.
        state.SetIterationTime(GetProcessSeconds() - start);
    }
}
BENCHMARK(MatchFrame)
    ->Arg(0)
    ->Arg(Reflections)
    ->Arg(Shades)
    ->Arg(Glow)
    ->Arg(All)
    ->UseManualTime()
    ->Iterations(60)
    ->Unit(benchmark::kMillisecond);
}
