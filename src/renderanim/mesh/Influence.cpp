#include "renderanim/mesh/Influence.h"

#include <algorithm>
#include <array>

namespace ra
{
void NormalizeInfluence(Influence& influence)
{
    struct Share
    {
        uint32_t bone;
        float weight;
    };
    std::array<Share, 4> shares;
    for (size_t k = 0; k < 4; ++k)
    {
        shares[k] = {influence.bone[k], influence.bone[k] == Influence::Unused ? 0 : influence.weight[k]};
    }

    std::ranges::stable_sort(shares, {}, &Share::bone);
    float sum = shares[0].weight;
    for (size_t k = 1, kept = 0; k < 4; ++k)
    {
        sum += shares[k].weight;
        if (shares[k].bone != shares[kept].bone)
        {
            kept = k;
            continue;
        }
        shares[kept].weight += shares[k].weight;
        shares[k] = {0, 0};
    }

    std::ranges::stable_sort(shares, std::greater(), &Share::weight);
    for (size_t k = 0; k < 4; ++k)
    {
        influence.bone[k] = shares[k].bone;
        influence.weight[k] = sum != 0 ? shares[k].weight / sum : shares[k].weight;
    }
}
}
