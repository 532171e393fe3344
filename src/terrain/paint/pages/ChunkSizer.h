#pragma once

#include <span>

#include "kits/calc/Camera.h"
#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/paint/pages/CompositeJob.h"

namespace Dirt::TT::ChunkSizer
{
struct Measures
{
    float worldWidth;          // of the ground
    uint32_t textureWidth;     // texels of all the ground at full detail
    uint32_t firstTargetWidth; // no area wants more
    int columns;               // of chunks
};

/// Gives each area the power of two of texels that comes nearest to one a pixel, and puts the most important
/// areas first.
void ComputeSizes(const MathPrim::Camera& camera, float viewportHeight, const Measures& measures,
                  std::span<const VisibleArea> areas, AreaRequestList& out);
}
