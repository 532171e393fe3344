#pragma once

#include "kits/calc/Camera.h"
#include "kits/world/SimTerrain.h"

/// The ground as views and game see it, beyond what the simulation asks.
class TerrainVis : public SimTerrain
{
public:
    /// Each frame before the ground is drawn: chooses the pieces that are in sight. Height in pixels.
    /// advance: false when the same frame is drawn again.
    virtual void BuildChunks(const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
                             float viewportHeight, bool advance) = 0;

    /// Of the ground inside the frustum; 0 when there is none.
    virtual float GetLowestVisibleHeight(const MathPrim::Frustum& frustum) const = 0;
};
