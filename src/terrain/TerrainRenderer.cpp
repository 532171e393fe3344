#include "terrain/TerrainRenderer.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/draw/Scopes.h"
#include "terrain/DebugSwitches.h"
#include "terrain/TerrainParts.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/ShellManager.h"
#include "terrain/cover/TerrainLitterManager.h"

namespace Dirt
{
namespace
{
/// Techniques of the same names as the switches that are on, as long as it lives.
class SwitchedTechniques
{
public:
    explicit SwitchedTechniques(sp::Device& device) : mDevice(device)
    {
        for (const char* name : {"wireframe", "wireframeoverlay", "overdraw", "greenscreen", "blackscreen"})
        {
            if (DebugSwitches::IsSwitchOn(name))
            {
                mDevice.PushTechnique(KeyOf(name));
                ++mCount;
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

private:
    sp::Device& mDevice;
    int mCount = 0;
};

/// Adds what is drawn while it lives to counters, each of which may be null.
class DrawCounter
{
public:
    DrawCounter(float* calls, float* triangles) : mCalls(calls), mTriangles(triangles)
    {
        sp::Device::Instance()->GetFrameStats(mBefore);
    }
    ~DrawCounter()
    {
        sp::FrameStats after;
        sp::Device::Instance()->GetFrameStats(after);
        if (mCalls)
        {
            *mCalls += float(after.calls - mBefore.calls);
        }
        if (mTriangles)
        {
            *mTriangles += float(after.triangles - mBefore.triangles);
        }
    }

private:
    float *mCalls, *mTriangles;
    sp::FrameStats mBefore;
};

Math::Vector4f ToVector(const TextureInterface::UVTransform& uv)
{
    return {uv.offsetU, uv.offsetV, uv.scaleU, uv.scaleV};
}
}

TerrainRenderer::TerrainRenderer(TerrainParts& parts)
    : mParts(parts), mGround("terrainbasemesh"), mAreShellsEnabled(CoverSettings::GetTerrainDetail() == 0)
{}

void TerrainRenderer::CollectGrass(const Pass& pass)
{
    const float reach = mGrass.GetReach();
    const Math::Vector4f& place = pass.camera.transform.row[3];
    const auto getWay = [&](const ChunkRenderRecord& chunk) {
        const MathPrim::BoundingBox& box = chunk.mesh->GetBounds();
        return (box.min + box.max) / 2 - Math::Vector3f{place.x, place.y, place.z};
    };
    mGrassyChunks.clear();
    mParts.chunkManager->ForEachIn(mParts.chunkManager->GetGridRect(), [&](ChunkRenderRecord& chunk) {
        if (chunk.mesh && chunk.grass && Math::LengthSquared(getWay(chunk)) < reach * reach &&
            pass.frustum.IntersectsBox5(chunk.mesh->GetBounds()))
        {
            mGrassyChunks.push_back(&chunk);
        }
    });
    std::ranges::sort(mGrassyChunks, {}, [&](const ChunkRenderRecord* chunk) {
        const Math::Vector3f way = getWay(*chunk);
        return way.x * way.x + way.z * way.z;
    });
}

void TerrainRenderer::DrawGrass(const Pass& pass)
{
    if (mParts.grassManager && CoverSettings::HasGrass() && !DebugSwitches::IsSwitchOn("nograss"))
    {
        const DrawCounter counter(nullptr, &mParts.statistics[TerrainStatistics::GrassTriangles]);
        CollectGrass(pass);
        mGrass.Draw(mParts, *mParts.grassManager, pass.camera, mGrassyChunks);
    }
}

/// Gives the shader the textures of the area. Null when it can't be drawn.
ChunkRenderRecord* TerrainRenderer::BeginArea(const Pass& pass, const VisibleArea& area)
{
    ChunkRenderRecord* record = mParts.chunkManager->GetRecord(*area.node);
    if (!record || !record->mesh || !pass.textures)
    {
        return record && record->mesh ? record : nullptr;
    }
    const TextureInterface& textures = *pass.textures;
    const sp::Texture* diffuse = textures.GetAreaTexture(*area.node, TextureInterface::Diffuse);
    TextureInterface::UVTransform uv;
    if (!diffuse || !textures.GetAreaUV(*area.node, uv))
    {
        return nullptr;
    }
    mGround.SetTexture("diffuseTexture", diffuse);
    mGround.SetTexture(
        "specularTexture",
        textures.HasSpecular() ? textures.GetAreaTexture(*area.node, TextureInterface::Specular) : nullptr);
    mGround.Set("diffuseOffsetScale", ToVector(uv));
    return record;
}

void TerrainRenderer::MarkLitter(const Pass& pass, const VisibleArea& area)
{
    TextureInterface::UVTransform uv;
    if (const TextureInterface* textures = pass.textures; textures && textures->GetAreaUV(*area.node, uv))
    {
        mParts.litterManager->UpdateVisibleCells(
            {area.node->bounds, ToVector(uv), textures->GetAreaTexture(*area.node, TextureInterface::Diffuse),
             textures->HasSpecular() ? textures->GetAreaTexture(*area.node, TextureInterface::Specular)
                                     : nullptr},
            pass.camera);
    }
}

void TerrainRenderer::DrawAreas(const Pass& pass)
{
    sp::Device& device = *sp::Device::Instance();
    const sp::TechniqueScope plain(device, KeyOf("plainground"), !pass.textures);
    const sp::TechniqueScope dull(device, KeyOf("nospecular"),
                                  pass.textures && !pass.textures->HasSpecular());
    const DrawCounter counter(&mParts.statistics[TerrainStatistics::GeometryRenderCalls],
                              &mParts.statistics[TerrainStatistics::GeometryTriangles]);
    for (const VisibleArea& area : pass.areas)
    {
        if (ChunkRenderRecord* record = BeginArea(pass, area))
        {
            MarkLitter(pass, area);
            mGround.Draw(*record, record->mesh->GetVertexSet(), record->mesh->GetIndexSet());
        }
    }
}

void TerrainRenderer::Render(const Pass& pass, bool drawGrass)
{
    if (DebugSwitches::IsSwitchOn("norender"))
    {
        return;
    }
    const SwitchedTechniques techniques(*sp::Device::Instance());
    if (drawGrass)
    {
        DrawGrass(pass); // first: the ground behind it then costs nothing
    }
    if (!DebugSwitches::IsSwitchOn("nochunks"))
    {
        DrawAreas(pass);
        mParts.litterManager->BuildVisibleList();
        mParts.litterManager->Render(pass.camera, mGround.GetLightRequirements());
        mParts.litterManager->ResetVisibility();
    }
}

bool TerrainRenderer::DrawsShells() const
{
    return mAreShellsEnabled && mParts.shellManager->IsUsable() && !DebugSwitches::IsSwitchOn("noshells") &&
           !DebugSwitches::IsSwitchOn("nochunks") && !DebugSwitches::IsSwitchOn("norender");
}

void TerrainRenderer::RenderShells(const Pass& pass)
{
    if (!DrawsShells() || !pass.textures)
    {
        return;
    }
    const SwitchedTechniques techniques(*sp::Device::Instance());
    const DrawCounter counter(&mParts.statistics[TerrainStatistics::GeometryRenderCalls],
                              &mParts.statistics[TerrainStatistics::GeometryTriangles]);
    // marks are drawn below the layers
    const sp::TechniqueScope layered(*sp::Device::Instance(), KeyOf("decal"));
    const ShellManager& shells = *mParts.shellManager;
    shells.SetShellParameters(mGround);
    for (const VisibleArea& area : pass.areas)
    {
        sp::VertexSet* layers = shells.GetLayers(area.distance);
        if (ChunkRenderRecord* record = layers ? BeginArea(pass, area) : nullptr)
        {
            mGround.DrawSurface(*record, layers);
        }
    }
    shells.ClearShellParameters();
}

void TerrainRenderer::RenderOverlay(const Pass& pass, const TextureInterface& overlay)
{
    const sp::TechniqueScope technique(*sp::Device::Instance(), KeyOf("overlay"));
    for (const VisibleArea& area : pass.areas)
    {
        // Where a coarse mesh was drawn, that of a chunk dips below it by up to so much.
        constexpr float leastError = 0.3f;
        const int coarseness = mParts.chunkManager->quadtree.GetLeafDepth() - area.node->depth;
        mGround.Set("overlayLift", coarseness > 0 ? leastError * float(1 << coarseness) : 0.0f);
        mParts.chunkManager->ForEachIn(area.node->chunks, [&](ChunkRenderRecord& chunk) {
            const sp::Texture* texture =
                overlay.GetCellTexture(chunk.column, chunk.row, TextureInterface::Diffuse);
            TextureInterface::UVTransform uv;
            if (texture && overlay.GetCellUV(chunk.column, chunk.row, uv) &&
                mParts.chunkManager->IsVisible(chunk.column, chunk.row, pass.frustum))
            {
                mGround.SetTexture("diffuseTexture", texture);
                mGround.Set("diffuseOffsetScale", ToVector(uv));
                mGround.DrawSurface(chunk);
            }
        });
    }
}

void TerrainRenderer::RenderDecals(const Pass& pass)
{
    if (DebugSwitches::IsSwitchOn("nodecals"))
    {
        return;
    }
    std::vector<ChunkRenderRecord*> ground;
    for (const VisibleArea& area : pass.areas)
    {
        if (ChunkRenderRecord* record = mParts.chunkManager->GetRecord(*area.node); record && record->mesh)
        {
            ground.push_back(record);
        }
    }
    const DrawCounter counter(&mParts.statistics[TerrainStatistics::DecalRenderCalls], nullptr);
    mDecals.Render(*mParts.decalManager, pass.frustum, ground);
}
}
