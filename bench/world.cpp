#include <benchmark/benchmark.h>

#include "tests/kits/world/TestMatch.h"

// Speed of matches; "x" is how many times faster than real time they run.

using namespace TestMatch;

namespace
{
void Report(benchmark::State& state)
{
    state.counters["x"] =
        benchmark::Counter(double(state.iterations()) * World::FrameSeconds, benchmark::Counter::kIsRate);
}

/// Two players with 30 units each, who attack each other's ground again and again.
void Skirmish(benchmark::State& state)
{
    const int perSide = int(state.range(0)) / 2;
    auto match = std::make_unique<Match>();
    const auto fill = [&] {
        for (int side = 0; side < 2; ++side)
        {
            const float edge = side ? 100.0f : -100.0f;
            Player* player = match->GetPlayer(side);
            if (player->GetSquads().empty())
            {
                match->AddEntity("ebps\\headquarters", side, edge, edge);
            }
            for (int i = 0; int(player->GetEntities().size()) < perSide; ++i)
            {
                match->AddSquad(i % 5 == 4 ? "sbps\\tank" : "sbps\\rifles", side,
                                edge * 0.7f + float(i % 16) * 8 - 60, edge * 0.6f + float(i / 16) * 8);
            }
        }
    };
    for (int i = 0; i < 40; ++i)
    {
        match->AddEntity("ebps\\rock", -1, float((i * 37) % 120 - 60), float((i * 53) % 130 - 65));
    }
    for (auto _ : state)
    {
        if (match->world->GetCurrentFrame() % 80 == 0)
        {
            fill();
        }
        if (match->world->GetCurrentFrame() % 8 == 0)
        {
            Think(*match, 0);
            Think(*match, 1);
        }
        match->world->SimulateFrame();
        benchmark::DoNotOptimize(match->GetChecksum());
    }
    Report(state);
}

/// The frame after one click that sends so many squads over the map, round rocks.
void OneClick(benchmark::State& state)
{
    Match match;
    for (int i = 0; i < 150; ++i)
    {
        match.AddEntity("ebps\\rock", -1, float((i * 97) % 400 - 200), float((i * 53) % 170 + 10));
    }
    std::vector<WorldCommandReceiver*> squads;
    for (int i = 0; i < int(state.range(0)); ++i)
    {
        squads.push_back(match.AddSquad(i % 5 ? "sbps\\rifles" : "sbps\\tank", 0, float(i % 10) * 9 - 40,
                                        float(i / 10) * -9 - 40));
    }
    match.Run(1);
    int click = 0;
    for (auto _ : state)
    {
        ++click; // never twice the same goal, which would be remembered
        match.Command(StandardCommand::AttackMove, match.GetPlayer(0), squads,
                      Bytes(float(click * 37 % 200) - 100, 190.0f));
        match.world->SimulateFrame();
    }
}
}

BENCHMARK(OneClick)->Arg(30)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(Skirmish)->Arg(60)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMicrosecond);
