#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/VisibleAreas.h"
#include "terrain/WaterDepths.h"
#include "terrain/cover/LitShader.h"

namespace Dirt
{
struct TerrainParts;

/// Draws the water that lies on pieces of ground. WaterSurfaceSettings says how it looks.
class WaterRenderer
{
public:
    explicit WaterRenderer(TerrainParts& parts) : mParts(parts) {}

    void Render(const std::vector<VisibleArea>& areas, const MathPrim::Frustum& frustum);

    /// Heights of ground or water have changed.
    void Refresh() { mAreDepthsOld = true; }
    void Refresh(const MathPrim::Rect2i& vertices) { mDepths.Repaint(mParts, vertices); }

private:
    void SetDepths();

    TerrainParts& mParts;
    LitShader mShader{"terrainwater"};
    WaterDepths mDepths;
    bool mAreDepthsOld = true;
};
}
