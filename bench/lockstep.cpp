#include <benchmark/benchmark.h>

#include "tests/match/LocalMatch.h"

// The lock-step must take less than a tenth of a frame: what an order adds to "Orders", against "Battle".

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
                {
                    match.AddEntity("ebps\\headquarters", i % 2, edge, edge);
                }
                if (match.GetPlayer(i % 2)->GetEntities().size() < 30)
                {
                    match.AddSquad("sbps\\rifles", i % 2, edge * 0.7f + float(i), edge * 0.6f);
                }
            }
            state.ResumeTiming();
        }
        TestMatch::BattleFrame(match);
    }
}
BENCHMARK(Battle)->Unit(benchmark::kMicrosecond);

/// What a frame costs in an empty world when so many orders are given, sent, checked and recorded. Players in
/// the heat of a battle give one or two a frame between them; ten is a whole army told one by one.
void Orders(benchmark::State& state)
{
    GameRecorder recorder;
    LocalMatch match(MakeSkirmish(), &recorder, nullptr, false);
    recorder.StartRecording(match.info);
    Player* me = match.match.GetPlayer(0);
    for (auto _ : state)
    {
        for (int i = 0; i < state.range(0); ++i)
        {
            match.Give(MakeCommand(StandardCommand::Move, me, {me}, TestMatch::Bytes(float(i), 0.0f), true));
        }
        match.controller.Update(World::FrameSeconds);
    }
}
BENCHMARK(Orders)->Arg(0)->Arg(1)->Arg(10)->Unit(benchmark::kMicrosecond);
}
