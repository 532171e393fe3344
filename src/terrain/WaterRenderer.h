#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "kits/draw/Shader.h"
#include "renderanim/light/LightManager.h"
#include "terrain/VisibleAreas.h"
#include "terrain/WaterDepths.h"

namespace Dirt
{
struct ChunkRenderRecord;
struct TerrainParts;

/// Draws the water that lies on pieces of ground. WaterSurfaceSettings says how it looks.
class WaterRenderer
{
public:
    explicit WaterRenderer(TerrainParts& parts);
    ~WaterRenderer();
    WaterRenderer(const WaterRenderer&) = delete;
    WaterRenderer& operator=(const WaterRenderer&) = delete;

    void Render(const std::vector<VisibleArea>& areas, const MathPrim::Frustum& frustum);

    /// Heights of ground or water have changed.
    void Refresh() { mAreDepthsOld = true; }
    void Refresh(const MathPrim::Rect2i& vertices) { mDepths.Repaint(mParts, vertices); }

private:
    void SetDepths();
    void Draw(ChunkRenderRecord& record);

    TerrainParts& mParts;
    sp::SimpleShader mShader;
    LightManager::RequirementsHandle mLights;
    WaterDepths mDepths;
    bool mAreDepthsOld = true;
};
}
