// Formatting a trace line must not cost more than snprintf.
#include <cstdio>
#include <string>

#include <benchmark/benchmark.h>

#include "kits/fault/Fault.h"

namespace
{

// Both formatters get the same values. FormatTo takes the string itself, where snprintf needs
// c_str().
const std::string gName = "Captain Anna";
// Printed both as a decimal and with %08X, which pads it to 0012D687.
int gNumber = 1234567;
double gSeconds = 12.3456;

void TextsSnprintf(benchmark::State& state)
{
    char line[1024];
    for (auto _ : state)
    {
        std::snprintf(line, sizeof line, "NET -- peer %d (%s) sent %u bytes, id %08X", 3, gName.c_str(),
                      gNumber, gNumber);
        // Nobody reads the line, so without this the compiler could drop the work that fills it.
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(TextsSnprintf);

void TextsFormatTo(benchmark::State& state)
{
    char line[1024];
    for (auto _ : state)
    {
        Fault::FormatTo(line, sizeof line, "NET -- peer %d (%s) sent %u bytes, id %08X", 3, gName, gNumber,
                        gNumber);
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(TextsFormatTo);

void FloatsSnprintf(benchmark::State& state)
{
    char line[1024];
    for (auto _ : state)
    {
        std::snprintf(line, sizeof line, "frame %d took %.3f s at %f, %g", gNumber, gSeconds, gSeconds, 0.25);
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(FloatsSnprintf);

void FloatsFormatTo(benchmark::State& state)
{
    char line[1024];
    for (auto _ : state)
    {
        // Three kinds of conversion: 12.3456 becomes 12.346 with %.3f and 12.345600 with %f, while
        // %g leaves 0.25 short.
        Fault::FormatTo(line, sizeof line, "frame %d took %.3f s at %f, %g", gNumber, gSeconds, gSeconds,
                        0.25);
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(FloatsFormatTo);

/// The whole way to a sink, with time and thread.
void Trace(benchmark::State& state)
{
    // Otherwise the cost of writing to stderr could be measured too.
    dbSetStderr(false);
    // Kept in a variable, as the same sink must be named again to remove it. Left in place, it
    // would go on receiving the records of later benchmarks.
    const dbSink sink = [](const dbRecord& record, void*) { benchmark::DoNotOptimize(record.text.data()); };
    dbSinkAdd(sink);
    for (auto _ : state)
    {
        dbTimeStampedTracefAux("NET -- peer %d (%s) sent %u bytes, id %08X", 3, gName, gNumber, gNumber);
    }
    dbSinkRmv(sink);
}
BENCHMARK(Trace);

}
