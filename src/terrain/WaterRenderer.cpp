#include "terrain/WaterRenderer.h"

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "terrain/DebugSwitches.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{

WaterRenderer::WaterRenderer(TerrainParts& parts) : mParts(parts), mShader("terrainwater")
{
    if (LightManager* lights = LightManager::Instance())
    {
        mLights = lights->AllocateLightRequirements();
        lights->BeginLightRequirements(mLights);
        lights->PrepareShaderLights(mShader.GetShader());
        lights->EndLightRequirements();
    }
}

WaterRenderer::~WaterRenderer()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->ReleaseLightRequirements(mLights);
    }
}

void WaterRenderer::SetDepths()
{
    mDepths.Paint(mParts);
    RunTimeStruct::Buffer& parameters = mShader.GetDataBuffer();
    const RunTimeStruct::Ref texture(KeyOf("depthTexture"), 1, RunTimeStruct::GetTypeInfo_sp_Texture());
    if (void* place = parameters.GetVoidPtr(texture))
    {
        *static_cast<uint64_t*>(place) = mDepths.GetTexture()->GetHandle();
    }
    RunTimeStruct::Write({KeyOf("depthScaleOffset"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f()},
                         parameters, mDepths.GetScaleOffset());
    RunTimeStruct::Write({KeyOf("depthRange"), 1, RunTimeStruct::GetTypeInfo_Math_Vector2f()}, parameters,
                         Math::Vector2f{WaterDepths::Highest, WaterDepths::Deepest});
}

void WaterRenderer::Draw(ChunkRenderRecord& record)
{
    const TerrainMesh& mesh = *record.water;
    if (!mesh.GetVertexSet())
    {
        return;
    }
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(mesh.GetVertexSet(), mesh.GetIndexSet(), &mShader.GetShader(), mShader.GetDataBuffer(), 0, 0,
               sp::DrawTriangles);
    if (LightManager* lights = LightManager::Instance())
    {
        record.waterLightContext.Use(*lights, mLights, mesh.GetBounds());
        lights->BindLightsToShader(item);
        lights->ClearCurrentLitObject();
    }
    device.SubmitDrawItem(item);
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
    const bool isWireframe = DebugSwitches::IsSwitchOn("waterwireframe");
    if (isWireframe)
    {
        device->PushTechnique(KeyOf("wireframe"));
    }
    const auto draw = [&](ChunkRenderRecord& record) {
        if (record.water && frustum.IntersectsBox5(record.water->GetBounds()))
        {
            Draw(record);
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
    if (isWireframe)
    {
        device->PopTechnique();
    }
}
}
