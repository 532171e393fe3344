#pragma once

#include <algorithm>

struct RombergState
{
    static constexpr int MaxLevels = 8;

    int levels;
    float previous[MaxLevels]{}, current[MaxLevels]{}; // scratch; the last rows afterwards
};

/// The integral of f(float) from a to b, by trapezoid sums of ever finer steps that are extrapolated. Calls f
/// 2^(levels - 1) + 1 times.
template<class F> float RombergIntegrate(RombergState& state, float a, float b, const F& f)
{
    const int levels = std::clamp(state.levels, 1, RombergState::MaxLevels);
    double step = double(b) - a;
    state.previous[0] = float((double(f(a)) + f(b)) * step / 2);
    for (int level = 1; level < levels; ++level, step /= 2)
    {
        double sum = 0;
        for (int point = 0; point < 1 << (level - 1); ++point)
        {
            sum += f(float(a + (point + 0.5) * step));
        }
        state.current[0] = float((state.previous[0] + step * sum) / 2);
        double weight = 4;
        for (int k = 1; k <= level; ++k, weight *= 4)
        {
            state.current[k] = float((weight * state.current[k - 1] - state.previous[k - 1]) / (weight - 1));
        }
        std::copy_n(state.current, level + 1, state.previous);
    }
    return state.previous[levels - 1];
}
