#include "terrain/cover/LitShader.h"

#include "kits/draw/Device.h"
#include "terrain/mesh/ChunkRenderRecord.h"

namespace Dirt
{
void WriteTexture(RunTimeStruct::Buffer& buffer, const char* name, const sp::Texture* texture)
{
    if (void* place = buffer.GetVoidPtr({KeyOf(name), 1, RunTimeStruct::GetTypeInfo_sp_Texture()}))
    {
        *static_cast<uint64_t*>(place) = texture ? texture->GetHandle() : 0;
    }
}

void SubmitLit(sp::DrawItem& item, LightContext& context, const TerrainMesh& mesh,
               LightManager::RequirementsHandle requirements)
{
    if (LightManager* lights = LightManager::Instance())
    {
        context.Use(*lights, requirements, mesh.GetBounds());
        lights->BindLightsToShader(item);
        lights->ClearCurrentLitObject();
    }
    sp::Device::Instance()->SubmitDrawItem(item);
}

LitShader::LitShader(const char* name) : mShader(name)
{
    if (LightManager* lights = LightManager::Instance())
    {
        mLights = lights->AllocateLightRequirements();
        lights->BeginLightRequirements(mLights);
        lights->PrepareShaderLights(mShader.GetShader());
        lights->EndLightRequirements();
    }
}

LitShader::~LitShader()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->ReleaseLightRequirements(mLights);
    }
}

void LitShader::Draw(LightContext& context, const TerrainMesh& mesh, sp::VertexSet* vertices,
                     sp::IndexSet* indices, sp::VertexSet* instances)
{
    if (!vertices)
    {
        return;
    }
    sp::DrawItem& item = sp::Device::Instance()->AcquireDrawItem();
    item.Setup(vertices, indices, &mShader.GetShader(), mShader.GetDataBuffer(), 0, 0, sp::DrawTriangles);
    item.SetInstanceStream(instances);
    SubmitLit(item, context, mesh, mLights);
}

void LitShader::Draw(ChunkRenderRecord& ground, sp::VertexSet* vertices, sp::IndexSet* indices,
                     sp::VertexSet* instances)
{
    Draw(ground.lightContext, *ground.mesh, vertices, indices, instances);
}

void LitShader::DrawWater(ChunkRenderRecord& ground)
{
    const TerrainMesh& water = *ground.water;
    Draw(ground.waterLightContext, water, water.GetVertexSet(), water.GetIndexSet(), nullptr);
}

void LitShader::DrawSurface(ChunkRenderRecord& ground, sp::VertexSet* instances)
{
    if (sp::IndexSet* indices = ground.mesh ? ground.mesh->GetIndexSet() : nullptr)
    {
        indices->SetRange(0, ground.mesh->GetSurfaceIndexCount());
        Draw(ground, ground.mesh->GetVertexSet(), indices, instances);
        indices->ResetRange();
    }
}
}
