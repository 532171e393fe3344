#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/paint/CompositeJob.h"

namespace Dirt::TT
{
/// Gives each area as many texels as it needs to look sharp at its distance, always a power of two, and puts
/// the most important areas first.
///
/// fullDetail: texels a world unit that are never exceeded; largest: side of the largest picture.
void ComputeSizes(const MathPrim::Camera& camera, float viewportWidth, const GroundGrid& grid,
                  float fullDetail, int largest, std::vector<AreaRequest>& areas);
}
