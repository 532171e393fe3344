#pragma once

#include <cstdint>
#include <vector>

#include "renderanim/mesh/SplashSeed.h"

/// Spreads places for rain drops over the triangles of a mesh that face up. One build at a time, on the main
/// thread: ResetCandidates, AddCandidate for each triangle, Generate.
namespace ra::BuildSplashSeedsUtil
{
inline constexpr uint32_t MaxCandidates = 32768;
inline constexpr uint32_t MaxSeeds = 256;  // of one build
inline constexpr float UpThreshold = 0.1f; // the least y of a normal that rain falls on

struct Candidate
{
    Math::Vector3f corner, edge1, edge2;
    uint32_t seeds; // that it may still get
    Math::Vector3f normal;
    float area;
    int32_t bone; // -1: none
};

/// Learns which bone each seed follows.
class BoneSplashIdxRemap
{
public:
    virtual ~BoneSplashIdxRemap() = default;
    virtual void Begin() {}
    virtual void AddSeed(uint32_t /*bone*/, uint16_t /*seed*/) {}
};

/// Takes the memory of all builds at once. Without it that happens bit by bit.
void Init();

void ResetCandidates();
void AddCandidate(const Candidate& candidate); // dropped beyond MaxCandidates
uint32_t GetCandidateCount();
const Candidate& GetCandidate(uint32_t index);

/// How many seeds an area deserves.
uint32_t CountSeeds(float area, float density);

/// Appends seeds on random candidates, and gives the area of those that got one. None for a total area of 1
/// or less.
float Generate(float density, float totalArea, std::vector<SplashSeed>& seeds, BoneSplashIdxRemap& remap);
}
