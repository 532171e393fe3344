#pragma once

#include <cstdint>

namespace ra
{
/// The bones that a vertex follows, and how much.
struct Influence
{
    static constexpr uint32_t Unused = 0xFFFFFFFF;

    uint32_t bone[4] = {Unused, Unused, Unused, Unused};
    float weight[4] = {};
};

/// Each bone once, the heaviest first, with weights that sum to 1 unless they sum to nothing. Places that
/// fall free hold bone 0 with weight 0.
void NormalizeInfluence(Influence& influence);
}
