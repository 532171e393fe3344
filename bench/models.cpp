// A frame of update and pose for soldiers of 18 bones, who walk, every other one aiming, and count their
// steps.

#include <cstdlib>

#include <benchmark/benchmark.h>

#include "tests/renderanim/model/TestModels.h"

namespace
{
// Times frames of many model instances that share one model, and counts how often a frame calls
// malloc. The replaced malloc serves the whole program, so what operator new takes from it is
// counted too. Walk sets the soldiers up, runs them warm and then takes the difference of this
// counter around each RunFrame. Being thread_local, it needs no lock and leaves out what other
// threads allocate.
thread_local size_t allocations = 0;
}

// Below both operator new and the pools.
extern "C" void* __libc_malloc(size_t bytes);
extern "C" void* malloc(size_t bytes)
{
    ++allocations;
    // glibc's own entry point; a call of malloc here would recurse.
    return __libc_malloc(bytes);
}

namespace
{
using Soldiers = std::vector<std::unique_ptr<ra::RenderModelInstance>>;

void RunFrame(const Soldiers& soldiers, bool areSeen)
{
    constexpr float seconds = 1.f / 60;
    for (const auto& soldier : soldiers)
    {
        soldier->Update(seconds);
        if (areSeen)
        {
            soldier->SetLODValue(5);
            soldier->UpdatePose();
        }
        soldier->GetContext().Update(seconds);
    }
}

void Walk(benchmark::State& state, bool areSeen)
{
    const ModelServices services;
    const Inv::ResourceRef model = SaveAndFetch("soldier", *MakeSoldier());
    Soldiers soldiers;
    for (int i = 0; i < state.range(0); ++i)
    {
        ra::RenderModelInstance& soldier =
            *soldiers.emplace_back(std::make_unique<ra::RenderModelInstance>(model));
        soldier.Reset();
        // Speeds go from 1.00 to 1.96 and repeat after 97 soldiers: soldier 100 gets 1.03, as
        // soldier 3 does.
        soldier.GetData().SetVariable(dca::GetKey("Speed"), 1 + float(i % 97) / 100);
        soldier.GetData().SetState(dca::GetKey("Posture"), dca::GetKey(i % 2 ? "aim" : "idle"));
    }
    // Two simulated seconds before the clock starts, so that what is allocated once at the
    // beginning stays out of the count.
    for (int frame = 0; frame < 120; ++frame)
    {
        RunFrame(soldiers, areSeen);
    }

    size_t allocated = 0;
    for (auto _ : state)
    {
        const size_t before = allocations;
        RunFrame(soldiers, areSeen);
        allocated += allocations - before;
    }
    state.counters["allocations"] = benchmark::Counter(double(allocated), benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(Walk, Seen, true)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Walk, OutOfSight, false)->Arg(500)->Unit(benchmark::kMillisecond);
}
