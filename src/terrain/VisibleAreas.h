#pragma once

#include <vector>

#include "kits/calc/Camera.h"

namespace Dirt
{
struct ChunkQuadtreeNode;
struct TerrainParts;

/// A square of chunks that is drawn as one piece.
struct VisibleArea
{
    ChunkQuadtreeNode* node;
    float distance; // from the camera to its box, 0 inside
    float weight;   // share of the screen, 0 to 1
};

/// Chooses the pieces that cover the ground in sight: large ones far away, single chunks near by. Their
/// number depends on the picture, not on the size of the map. Builds meshes that are out of date.
///
/// viewportWidth: in pixels. fullDetail: chunks only.
void FindVisibleAreas(TerrainParts& parts, const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
                      float viewportWidth, bool fullDetail, std::vector<VisibleArea>& out);
}
