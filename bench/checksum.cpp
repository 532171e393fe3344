/*
 * Times the program's own Crc32Update against zlib's crc32 over the same megabyte of equal bytes,
 * both started at zero, so that the two speeds in bytes per second compare directly.
 */
#include "kits/calc/Hash.h"

#include <benchmark/benchmark.h>
#include <zlib.h>

namespace
{
const std::vector<unsigned char> Bytes(1 << 20, 0x5A);

void OurCrc32(benchmark::State& state)
{
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(Crc32Update(0, Bytes.data(), Bytes.size()));
    }
    state.SetBytesProcessed(int64_t(state.iterations() * Bytes.size()));
}

void ZlibCrc32(benchmark::State& state)
{
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(crc32(0, Bytes.data(), static_cast<uInt>(Bytes.size())));
    }
    state.SetBytesProcessed(int64_t(state.iterations() * Bytes.size()));
}
}

BENCHMARK(OurCrc32);
BENCHMARK(ZlibCrc32);
