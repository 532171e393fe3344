// What it takes the processor to hand a merged mesh to the device, in one draw and part by part.

#include <benchmark/benchmark.h>

#include "renderanim/ViewSwitches.h"
#include "tests/renderanim/structures/TestStructures.h"

namespace
{
void DrawMerged(benchmark::State& state, bool splits)
{
    const ModelServices services;
    ra::RenderModelInstance heap(SaveAndFetch("heap", *MakeMerged(int(state.range(0)))));
    heap.Reset();
    ViewSwitches::Get().mergedMeshesSplit = splits;
    services.device->ResetFrameStats();
    for (auto _ : state)
    {
        heap.Render();
    }
    sp::FrameStats stats;
    services.device->GetFrameStats(stats);
    state.counters["draws"] = benchmark::Counter(stats.calls, benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(DrawMerged, AtOnce, false)->Arg(200)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawMerged, PartByPart, true)->Arg(200)->Unit(benchmark::kMicrosecond);
}
