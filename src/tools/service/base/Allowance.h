#pragma once

#include <cstdint>
#include <unordered_map>

namespace Ostra
{

/// So many times at once, then once in every interval: for each account or address by itself.
class Allowance
{
public:
    Allowance(int most, int64_t intervalMs) : mInterval(intervalMs), mWindow(most * intervalMs) {}

    /// False when it is used up.
    bool Take(uint32_t who);

private:
    const int64_t mInterval, mWindow;
    std::unordered_map<uint32_t, int64_t> mWholeAgain; // when; only of those who lack something
    size_t mSweepSize = 1000;
};

}
