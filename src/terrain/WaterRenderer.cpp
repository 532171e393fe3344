#include "terrain/WaterRenderer.h"

#include "kits/draw/Technique.h"
#include "terrain/DebugSwitches.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
void WaterRenderer::SetDepths()
{
    mDepths.Paint(mParts);
    mShader.SetTexture("depthTexture", mDepths.GetTexture());
    mShader.Set("depthScaleOffset", mDepths.GetScaleOffset());
    mShader.Set("depthRange", Math::Vector2f{WaterDepths::Highest, WaterDepths::Deepest});
}

void WaterRenderer::Render(const std::vector<VisibleArea>& areas, const MathPrim::Frustum& frustum)
{
    sp::Device* device = sp::Device::Instance();
    if (!device || DebugSwitches::IsSwitchOn("nowater"))
    {
        return;
    }
    if (std::exchange(mAreDepthsOld, false))
    {
        SetDepths();
    }
    const sp::TechniqueScope wireframe(*device, KeyOf("wireframe"),
                                       DebugSwitches::IsSwitchOn("waterwireframe"));
    const auto draw = [&](ChunkRenderRecord& record) {
        if (record.water && frustum.IntersectsBox5(record.water->GetBounds()))
        {
            mShader.DrawWater(record);
        }
    };
    for (const VisibleArea& area : areas)
    {
        ChunkRenderRecord* record = mParts.chunkManager->GetRecord(*area.node);
        if (record && record->water)
        {
            draw(*record);
        }
        else if (!area.node->IsLeaf()) // dry, or too much water for one piece
        {
            mParts.chunkManager->ForEachIn(area.node->chunks, draw);
        }
    }
}
}
