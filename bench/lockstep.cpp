#include <benchmark/benchmark.h>

#include "../tests/match/LocalMatch.h"

// The lock-step must take less than a tenth of the frame: compare "Orders" with "Battle".

namespace
{
/// 30 units on each side at war, without lock-step.
void Battle(benchmark::State& state)
{
    TestMatch::Match match;
    for (auto _ : state)
    {
        if (match.world->GetCurrentFrame() % 80 == 0)
        {
            state.PauseTiming();
            for (int i = 0; i < 60; ++i)
            {
                const float edge = i % 2 ? 80.0f : -80.0f;
                if (match.GetPlayer(i % 2)->GetEntities().empty())
                    match.AddEntity("ebps\\headquarters", i % 2, edge, edge);
                if (match.GetPlayer(i % 2)->GetEntities().size() < 30)
                    match.AddSquad("sbps\\rifles", i % 2, edge * 0.7f + float(i), edge * 0.6f);
            }
            state.ResumeTiming();
        }
        TestMatch::BattleFrame(match);
    }
}
BENCHMARK(Battle)->Unit(benchmark::kMicrosecond);

/// An empty world: what remains is giving, sending, checking and recording ten orders a frame, which is more
/// than eight players give.
void Orders(benchmark::State& state)
{
    GameRecorder recorder;
    LocalMatch match(MakeSkirmish(), &recorder, nullptr, false);
    recorder.StartRecording(match.info);
    Player* me = match.match.GetPlayer(0);
    for (auto _ : state)
    {
        for (int i = 0; i < 10; ++i)
            match.Give(MakeCommand(StandardCommand::Move, me, {me}, TestMatch::Bytes(float(i), 0.0f), true));
        match.controller.Update(World::FrameSeconds);
    }
}
BENCHMARK(Orders)->Unit(benchmark::kMicrosecond);
}
