#include "renderanim/mesh/BuildSplashSeedsUtil.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Rand.h"

namespace ra::BuildSplashSeedsUtil
{
namespace
{
std::vector<Candidate>& GetCandidates()
{
    static std::vector<Candidate> candidates;
    return candidates;
}

float DrawFraction()
{
    return float(Crt::Rand()) / float(Crt::RandMax);
}
}

void Init()
{
    ResetCandidates();
    GetCandidates().reserve(MaxCandidates);
}

void ResetCandidates()
{
    GetCandidates().clear();
}

void AddCandidate(const Candidate& candidate)
{
    if (GetCandidateCount() < MaxCandidates)
    {
        GetCandidates().push_back(candidate);
    }
}

uint32_t GetCandidateCount()
{
    return uint32_t(GetCandidates().size());
}

const Candidate& GetCandidate(uint32_t index)
{
    Assert(index < GetCandidateCount());
    return GetCandidates()[index];
}

uint32_t CountSeeds(float area, float density)
{
    const float count = std::trunc(std::max(area, 1.0f)) * density;
    return count > 0 ? uint32_t(std::min(count, float(MaxSeeds))) : 0;
}

float Generate(float density, float totalArea, std::vector<SplashSeed>& seeds, BoneSplashIdxRemap& remap)
{
    std::vector<Candidate>& candidates = GetCandidates();
    if (candidates.empty() || !(totalArea > 1))
    {
        return 0;
    }
    remap.Begin();

    float seededArea = 0;
    uint32_t wanted = CountSeeds(totalArea, density);
    for (uint32_t tries = 2 * wanted; tries > 0 && wanted > 0; --tries)
    {
        const auto index = size_t(DrawFraction() * float(candidates.size()));
        if (index >= candidates.size() || candidates[index].seeds == 0)
        {
            continue;
        }
        Candidate& candidate = candidates[index];
        const Math::Vector3f first = DrawFraction() * candidate.edge1;
        const Math::Vector3f second = DrawFraction() * candidate.edge2;
        const Math::Vector3f position = candidate.corner + first + DrawFraction() * (second - first);
        remap.AddSeed(uint32_t(candidate.bone), uint16_t(seeds.size()));
        seeds.push_back({position, candidate.normal});
        --wanted;
        --candidate.seeds;
        seededArea += std::exchange(candidate.area, 0.0f); // each counts once
    }
    return seededArea;
}
}
