// The list of 500 saved skirmishes, as the history of games makes it.

#include <benchmark/benchmark.h>

#include "kits/fault/Fault.h"
#include "tests/match/DemoMatch.h"

namespace
{
constexpr int SaveCount = 500;

/// The argument is 1 to read each file whole, as the start of a saved game does.
void ListSavedSkirmishes(benchmark::State& state)
{
    dbSetStderr(false);
    DemoMatch demo;
    static const bool areSaved = [&] {
        demo.Start();
        demo.Load();
        demo.Play(200);
        ScenarioDesc save;
        demo.Save(save);
        std::string path = WorldManager::GetScenarioFilePath(save);
        FilePath::ConvertFromAlias(path);
        for (int i = 1; i < SaveCount; ++i)
        {
            std::filesystem::create_hard_link(path, path + std::to_string(i) + ".hvnsav");
        }
        return true;
    }();
    const auto purpose = state.range(0) ? AppData::Purpose::Starting : AppData::Purpose::Listing;
    for (auto _ : state)
    {
        WorldManager::DescList saves;
        WorldManager::Get()->ListSaveGames("Save:", saves, true);
        WorldManager::SortByFileTime(saves);
        const auto isValid = [&](const ScenarioDesc& save) {
            GameInfo setup;
            return AppData::LoadScenarioRecord(save, setup, purpose) == AppData::Loaded;
        };
        if (!areSaved || std::ranges::count_if(saves, isValid) != SaveCount)
        {
            state.SkipWithError("Saved games are missing");
        }
    }
}
BENCHMARK(ListSavedSkirmishes)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
}
