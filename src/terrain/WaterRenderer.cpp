#include "terrain/WaterRenderer.h"

#include "kits/draw/Scopes.h"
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
    const TChunkManager& chunks = *mParts.chunkManager;
    std::vector<bool> isDone(size_t(chunks.GetWidth()) * chunks.GetHeight());
    const auto getMark = [&](const ChunkRenderRecord& chunk) {
        return isDone[size_t(chunk.row) * chunks.GetWidth() + size_t(chunk.column)];
    };
    for (const VisibleArea& area : areas)
    {
        if (ChunkRenderRecord* record = chunks.GetRecord(*area.node); record && record->water)
        {
            draw(*record);
            chunks.ForEachIn(area.node->chunks, [&](ChunkRenderRecord& chunk) { getMark(chunk) = true; });
        }
    }
    // Too much for one piece; or the ground lies so deep that it is out of sight, unlike the surface.
    chunks.ForEachIn(chunks.GetGridRect(), [&](ChunkRenderRecord& chunk) {
        if (!getMark(chunk))
        {
            draw(chunk);
        }
    });
}
}
