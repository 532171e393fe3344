#include "terrain/TerrainRenderer.h"

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "terrain/DebugSwitches.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
namespace
{

/// Techniques of the same names as the switches that are on, as long as it lives.
class SwitchedTechniques
{
public:
    SwitchedTechniques(sp::Device& device, std::initializer_list<const char*> switches) : mDevice(device)
    {
        for (const char* name : switches)
        {
            if (DebugSwitches::IsSwitchOn(name))
            {
                Push(name);
            }
        }
    }
    ~SwitchedTechniques()
    {
        for (; mCount > 0; --mCount)
        {
            mDevice.PopTechnique();
        }
    }
    SwitchedTechniques(const SwitchedTechniques&) = delete;
    SwitchedTechniques& operator=(const SwitchedTechniques&) = delete;

    void Push(const char* technique)
    {
        mDevice.PushTechnique(KeyOf(technique));
        ++mCount;
    }

private:
    sp::Device& mDevice;
    int mCount = 0;
};

void SetTexture(sp::SimpleShader& shader, const RunTimeStruct::Ref& parameter, const sp::Texture* texture)
{
    if (void* place = shader.GetDataBuffer().GetVoidPtr(parameter))
    {
        *static_cast<uint64_t*>(place) = texture ? texture->GetHandle() : 0;
    }
}
}

TerrainRenderer::GroundShader::GroundShader()
    : shader("terrainbasemesh"), diffuse(KeyOf("diffuseTexture"), 1, RunTimeStruct::GetTypeInfo_sp_Texture()),
      specular(KeyOf("specularTexture"), 1, RunTimeStruct::GetTypeInfo_sp_Texture()),
      offsetScale(KeyOf("diffuseOffsetScale"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f())
{}

bool TerrainRenderer::GroundShader::SetPicture(const TextureInterface& textures,
                                               const ChunkQuadtreeNode& area)
{
    const sp::Texture* picture = textures.GetAreaTexture(area, TextureInterface::Diffuse);
    TextureInterface::UVTransform uv;
    if (!picture || !textures.GetAreaUV(area, uv))
    {
        return false;
    }
    SetTexture(shader, diffuse, picture);
    SetTexture(shader, specular,
               textures.HasSpecular() ? textures.GetAreaTexture(area, TextureInterface::Specular) : nullptr);
    RunTimeStruct::Write(offsetScale, shader.GetDataBuffer(),
                         Math::Vector4f{uv.offsetU, uv.offsetV, uv.scaleU, uv.scaleV});
    return true;
}

TerrainRenderer::TerrainRenderer(TerrainParts& parts) : mParts(parts)
{
    if (LightManager* lights = LightManager::Instance())
    {
        mLights = lights->AllocateLightRequirements();
        lights->BeginLightRequirements(mLights);
        lights->PrepareShaderLights(mGround.shader.GetShader());
        lights->EndLightRequirements();
    }
}

TerrainRenderer::~TerrainRenderer()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->ReleaseLightRequirements(mLights);
    }
}

void TerrainRenderer::Draw(const TerrainMesh& mesh, ChunkRenderRecord& record, sp::SimpleShader& shader)
{
    if (!mesh.GetVertexSet())
    {
        return;
    }
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(mesh.GetVertexSet(), mesh.GetIndexSet(), &shader.GetShader(), shader.GetDataBuffer(), 0, 0,
               sp::DrawTriangles);
    if (LightManager* lights = LightManager::Instance())
    {
        record.lightContext.Use(*lights, mLights, mesh.GetBounds());
        lights->BindLightsToShader(item);
        lights->ClearCurrentLitObject();
    }
    device.SubmitDrawItem(item);
}

void TerrainRenderer::Render(const std::vector<VisibleArea>& areas, const TextureInterface* textures)
{
    sp::Device* device = sp::Device::Instance();
    if (!device || DebugSwitches::IsSwitchOn("norender") || DebugSwitches::IsSwitchOn("nochunks"))
    {
        return;
    }
    SwitchedTechniques techniques(
        *device, {"wireframe", "wireframeoverlay", "overdraw", "greenscreen", "blackscreen"});
    if (!textures)
    {
        techniques.Push("plainground");
    }
    else if (!textures->HasSpecular())
    {
        techniques.Push("nospecular");
    }
    sp::FrameStats before, after;
    device->GetFrameStats(before);
    for (const VisibleArea& area : areas)
    {
        ChunkRenderRecord* record = mParts.chunkManager->GetRecord(*area.node);
        if (record && record->mesh && (!textures || mGround.SetPicture(*textures, *area.node)))
        {
            Draw(*record->mesh, *record, mGround.shader);
        }
    }
    device->GetFrameStats(after);
    mParts.statistics[TerrainStatistics::GeometryRenderCalls] += float(after.calls - before.calls);
    mParts.statistics[TerrainStatistics::GeometryTriangles] += float(after.triangles - before.triangles);
}
}
