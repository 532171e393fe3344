#include "kits/core/Random.h"

#include "kits/host/Time.h"

#include <utility>

Random::Random(uint32_t seed) : mSeed(seed) {}

void Random::SetSeed(uint32_t seed)
{
    mSeed = seed;
    mIndex = 0;
}

void Random::SetRandomSeed()
{
    const uint64_t cycle = Plat::Time::GetCycle();
    SetSeed(uint32_t(cycle ^ (cycle >> 32)));
}

uint32_t Random::GetIndex() const
{
    return mIndex;
}

void Random::SetIndex(uint32_t index)
{
    mIndex = index;
}

float Random::GetUnitInclusive()
{
    return float(Next() / 4294967295.0);
}

int Random::GetMax(int n)
{
    const uint64_t drawn = Next();
    return n < 1 ? 0 : int(drawn * uint32_t(n) >> 32);
}

int Random::GetRange(int low, int high)
{
    if (low > high)
    {
        std::swap(low, high);
    }
    const uint64_t count = uint64_t(int64_t{high} - low) + 1;
    return int(low + int64_t(Next() * count >> 32));
}

uint32_t Random::Next()
{
    uint32_t x = mSeed * 0x9E3779B9u + mIndex.fetch_add(1, std::memory_order_relaxed);
    x ^= x >> 16;
    x *= 0x85EBCA6Bu;
    x ^= x >> 13;
    x *= 0xC2B2AE35u;
    x ^= x >> 16;
    return x;
}
