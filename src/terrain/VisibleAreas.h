#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/mesh/ChunkQuadtree.h"

namespace Dirt
{
struct TerrainParts;

/// Chooses the pieces that cover the ground in sight: large ones far away, single chunks near by. Their
/// number depends on the view, not on the size of the map. Builds meshes that are out of date.
///
/// viewportWidth: in pixels. fullDetail: chunks only.
void FindVisibleAreas(TerrainParts& parts, const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
                      float viewportWidth, bool fullDetail, std::vector<VisibleArea>& out);
}
