#include "kits/core/Dictionary.h"

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

namespace
{
constexpr int NameCount = 20000; // as many as a match with all its models knows

const std::vector<std::string>& Names()
{
    static const std::vector<std::string> names = [] {
        std::vector<std::string> made;
        for (int i = 0; i < NameCount; ++i)
        {
            made.push_back("bone_upper_arm_" + std::to_string(i));
            Dictionary::Instance().GetKey(made.back());
        }
        return made;
    }();
    return names;
}
}

// Items per second must grow with the threads: the workers that update objects look names up all the time.
static void KeyOfKnownText(benchmark::State& state)
{
    const std::vector<std::string>& names = Names();
    size_t i = size_t(state.thread_index()) * 997;
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(Dictionary::Instance().GetKey(names[i++ % NameCount]));
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(KeyOfKnownText)->ThreadRange(1, 8)->UseRealTime();

static void TextOfKey(benchmark::State& state)
{
    const std::vector<std::string>& names = Names();
    const Dictionary::Key key = Dictionary::Instance().GetKey(names[0]);
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(Dictionary::Instance().GetString(key));
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(TextOfKey)->ThreadRange(1, 8)->UseRealTime();
