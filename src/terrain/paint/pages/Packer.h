#pragma once

#include <span>

#include "terrain/paint/pages/CompositeJob.h"
#include "terrain/paint/pages/FastRectPacker.h"
#include "terrain/paint/pages/RenderTargets.h"

namespace Dirt::TT
{
/// Decides where the paint of all areas in sight lies. The first four take a quarter of the primary target
/// each and keep it as long as they are among the first. The others share the secondary target, all reduced
/// alike until they fit.
class Packer
{
public:
    static void GetQuadrantSize(const RenderTargetList& targets, int& width, int& height);

    /// Most important first. Appends to both lists: a job is kept when it lies where it lay the last time, so
    /// that what was painted there is still good. When the others don't fit at a hundredth of their size,
    /// none of them gets a job.
    void Pack(std::span<const AreaRequest> requests, const RenderTargetList& targets,
              CompositeJobList& toDraw, CompositeJobList& kept);

private:
    static constexpr size_t QuadrantCount = 4;

    void PlaceQuadrants(std::span<const AreaRequest> requests, const RenderTargetList& targets,
                        CompositeJobList& toDraw, CompositeJobList& kept);
    bool PackAt(float scale, std::span<const AreaRequest> requests, int width, int height);

    CompositeJob mQuadrants[QuadrantCount]; // row by row; free ones have no area
    FastRectPacker mRectPacker;
    CompositeJobList mPacked;
    uint32_t mLayoutChecksum = 0;
};
}
