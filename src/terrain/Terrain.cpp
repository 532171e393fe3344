#include "terrain/Terrain.h"

#include <algorithm>
#include <cfloat>
#include <map>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "scene/weather/RainSplashes.h"
#include "terrain/DebugSwitches.h"
#include "terrain/OverlayTextureInterface.h"
#include "terrain/TerrainActionManager.h"
#include "terrain/TerrainMeshBuilder.h"
#include "terrain/TerrainPainting.h"
#include "terrain/TerrainRenderer.h"
#include "terrain/TerrainTextureInterface.h"
#include "terrain/WaterRenderer.h"
#include "terrain/WaterSurfaceSettings.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/ShellManager.h"
#include "terrain/cover/TerrainLitterManager.h"
#include "terrain/mesh/TerrainLod.h"
#include "viz/View.h"

namespace Dirt
{
TerrainParts::TerrainParts() = default;
TerrainParts::~TerrainParts() = default;

Terrain::Terrain()
    : mDeformer(mParts,
                [this](const MathPrim::Rect2i& vertices) {
                    if (mWaterRenderer)
                    {
                        mWaterRenderer->Refresh(vertices);
                    }
                }),
      mActions(std::make_unique<TerrainActionManager>(*this))
{
    mDeformation.AddObserver(&mDeformer);
}

Terrain::~Terrain()
{
    if (TT::RenderCompositeSplats* splats = GetSplatCompositor(); splats && mStampListener)
    {
        splats->RemoveListener(*mStampListener);
    }
}

std::unique_ptr<Terrain> Terrain::Create(uint32_t vertsX, uint32_t vertsY, float spacing, uint32_t chunksX,
                                         uint32_t chunksY)
{
    auto terrain = std::make_unique<Terrain>();
    TerrainParts& parts = terrain->mParts;
    if (!parts.layout.Init(vertsX, vertsY, spacing, chunksX, chunksY))
    {
        return nullptr;
    }
    parts.mapSizeX = parts.layout.GetWorldSizeX();
    parts.mapSizeZ = parts.layout.GetWorldSizeZ();
    parts.chunkManager = std::make_unique<TChunkManager>(parts.layout);
    for (int row = 0; row < int(parts.layout.chunksY); ++row)
    {
        for (int column = 0; column < int(parts.layout.chunksX); ++column)
        {
            parts.chunkManager->Add(column, row);
        }
    }
    terrain->Init();
    return terrain;
}

void Terrain::Init()
{
    AssertMainThread();
    if (!mParts.heightManager)
    {
        mParts.heightManager = std::make_unique<HeightManager>(mParts.layout, mParts.chunkHeightBounds);
    }
    if (!mParts.terrainMaterial)
    {
        mParts.terrainMaterial = std::make_unique<TerrainMaterial>(mParts.mapSizeX, mParts.mapSizeZ);
    }
    if (!mParts.weatherManager)
    {
        mParts.weatherManager = std::make_unique<WeatherManager>(mParts.layout.vertsX, mParts.layout.vertsY);
    }
    if (!mParts.deformationMask)
    {
        mParts.deformationMask =
            std::make_unique<DeformationMask>(mParts.layout.vertsX, mParts.layout.vertsY);
        mParts.deformationMask->Compute(mParts.heightManager->grid, mParts.heightManager->water);
        mDeformation.ClearOffsets(); // else they came with the mask
    }
    MeasureChunks();
    InitOverlay();
    InitCover();
}

void Terrain::InitOverlay()
{
    const float width = GetWorldSizeX(), depth = GetWorldSizeZ();
    mOverlay.Build(width, depth, 1, 1, mParts.layout.chunksX, mParts.layout.chunksY);
    const auto toTexels = [](float units) { return int(std::min(units, 1e6f)); };
    const int left = toTexels((width - mParts.mapSizeX) / 2), top = toTexels((depth - mParts.mapSizeZ) / 2);
    mOverlay.SetVisibleRect(
        {left, left + toTexels(mParts.mapSizeX) - 1, top, top + toTexels(mParts.mapSizeZ) - 1});
}

void Terrain::InitCover()
{
    if (!mParts.decalManager)
    {
        mParts.decalManager = std::make_unique<DecalManager>(mParts);
    }
    mParts.shellManager = std::make_unique<ShellManager>(mParts);
    mParts.litterManager = std::make_unique<TerrainLitterManager>(mParts);
    const auto onMaterialsChanged = [this](const MathPrim::Rect2i& cells) {
        const MathPrim::Rect2i around{cells.xmin - 1, cells.xmax + 2, cells.ymin - 1, cells.ymax + 2};
        mParts.shellManager->UpdateMaterialIDTexture(around);
        mParts.litterManager->OnMaterialsChanged(around);
    };
    onMaterialsChanged(mParts.GetPlayableCells());
    if (TT::RenderCompositeSplats* splats = GetSplatCompositor())
    {
        mStampListener = splats->AddListener(onMaterialsChanged);
    }
}

TT::RenderCompositeTiles* Terrain::GetTileCompositor()
{
    return mParts.terrainTexture ? &mParts.terrainTexture->GetComposite().GetTileCompositor() : nullptr;
}

TT::RenderCompositeStrips* Terrain::GetStripCompositor()
{
    return mParts.terrainTexture ? &mParts.terrainTexture->GetComposite().GetStripCompositor() : nullptr;
}

TT::RenderCompositeSplats* Terrain::GetSplatCompositor()
{
    return mParts.terrainTexture ? &mParts.terrainTexture->GetComposite().GetSplatCompositor() : nullptr;
}

float Terrain::GetWaterLevel() const
{
    return mParts.terrainTexture ? mParts.terrainTexture->GetWaterHeight() : 0;
}

MathPrim::BoundingBox Terrain::GetWaterBounds() const
{
    return mParts.terrainTexture ? mParts.terrainTexture->GetWaterBounds() : MathPrim::BoundingBox::Empty();
}

std::span<const MathPrim::BoundingBox> Terrain::GetWaterBoxes() const
{
    return mParts.terrainTexture ? mParts.terrainTexture->GetWaterBoxes()
                                 : std::span<const MathPrim::BoundingBox>();
}

TerrainDecalInterface* Terrain::GetDecalManager()
{
    return mParts.decalManager.get();
}

TerrainGrassInterface* Terrain::GetGrassManager()
{
    return mParts.grassManager.get();
}

TerrainActionInterface* Terrain::GetTerrainActionManager()
{
    return mActions.get();
}

void Terrain::MeasureChunks()
{
    const TerrainLayout& layout = mParts.layout;
    const HeightManager& heights = *mParts.heightManager;
    mParts.chunkHeightBounds.Resize(layout.chunksX, layout.chunksY);
    for (int row = 0; row < int(layout.chunksY); ++row)
    {
        for (int column = 0; column < int(layout.chunksX); ++column)
        {
            ChunkHeightBounds::Chunk& bounds = *mParts.chunkHeightBounds.Find(column, row);
            bounds.ground = heights.grid.GetRange(layout.GetChunkRect(column, row));
            if (const HeightGrid* surface = heights.water.Find(column, row))
            {
                bounds.water = surface->GetRange({0, layout.GetChunkCells(), 0, layout.GetChunkCells()});
            }
        }
    }
}

void Terrain::Rebuild()
{
    MeasureChunks();
    *mParts.deformationMask = {mParts.layout.vertsX, mParts.layout.vertsY};
    mParts.deformationMask->Compute(mParts.heightManager->grid, mParts.heightManager->water);
    mParts.chunkBoundsReady = false;
    mParts.chunkMeshesReady = false;
    PrepareChunks();
}

/// Pieces get their light contexts when they are first drawn; these never will be.
void Terrain::ReportUnlitChunks() const
{
    const TChunkManager& chunks = *mParts.chunkManager;
    TT::ForEachCell(chunks.GetGridRect(), [&](int column, int row) {
        const ChunkRenderRecord* chunk = chunks.Find(column, row);
        if (!chunk || !chunk->mesh)
        {
            dbTimeStampedTracefAux(
                chunk ? "RENDERING -- No mesh to build light context for chunk[%i/%i][%i/%i]"
                      : "RENDERING -- No chunk to build light context for chunk[%i/%i][%i/%i]",
                row, chunks.GetHeight(), column, chunks.GetWidth());
        }
    });
}

void Terrain::PrepareChunks()
{
    HeightManager& heights = *mParts.heightManager;
    if (!mParts.chunkBoundsReady)
    {
        TerrainLod::Build(mParts.layout, heights.grid, heights.water, mParts.chunkManager->quadtree);
        mParts.chunkBoundsReady = true;
    }
    if (!mParts.chunkMeshesReady)
    {
        TerrainMeshBuilder::BuildAll(mParts);
        mParts.chunkMeshesReady = true;
        if (mWaterRenderer)
        {
            mWaterRenderer->Refresh();
        }
    }
    TerrainMeshBuilder::UpdateChunks(mParts);
    mParts.chunkManager->RefreshBounds();
    if (LightManager::Instance())
    {
        ReportUnlitChunks();
    }
    const sp::Device* device = sp::Device::Instance();
    if (mParts.terrainTexture && device && !device->IsNull())
    {
        mParts.terrainTexture->LoadMaterials();
    }
}

// Questions of the simulation -------------------------------------------------------------------------------

float Terrain::GetHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    return mParts.heightManager->GetHeightNormal(x, z, normal);
}

float Terrain::GetHeight(float x, float z) const
{
    return mParts.heightManager->GetHeight(x, z);
}

float Terrain::GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal, uint32_t& type) const
{
    const float ground = GetHeightNormal(x, z, normal), water = GetWaterHeight(x, z);
    const bool isWater = water > ground;
    type = isWater ? HeightManager::Water : HeightManager::Ground;
    normal = isWater ? Math::Vector3f{0, 1, 0} : normal;
    return isWater ? water : ground;
}

float Terrain::GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    uint32_t type;
    return GetSurfaceHeightNormal(x, z, normal, type);
}

float Terrain::GetSurfaceHeight(float x, float z, uint32_t& type) const
{
    const float ground = GetHeight(x, z), water = GetWaterHeight(x, z);
    type = water > ground ? HeightManager::Water : HeightManager::Ground;
    return std::max(ground, water);
}

float Terrain::GetSurfaceHeight(float x, float z) const
{
    uint32_t type;
    return GetSurfaceHeight(x, z, type);
}

float Terrain::GetCentreHeight() const
{
    return GetHeight(0, 0);
}

float Terrain::GetWaterHeight(float x, float z) const
{
    return mParts.heightManager->GetWaterHeight(x, z);
}

const void* Terrain::GetHeightField() const
{
    return &mParts.heightManager->grid;
}

float Terrain::GetWorldSizeX() const
{
    return mParts.layout.GetWorldSizeX();
}

float Terrain::GetWorldSizeZ() const
{
    return mParts.layout.GetWorldSizeZ();
}

uint32_t Terrain::GetMapSizeX() const
{
    return uint32_t(mParts.mapSizeX);
}

uint32_t Terrain::GetMapSizeZ() const
{
    return uint32_t(mParts.mapSizeZ);
}

float Terrain::QueryHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    return GetHeightNormal(x, z, normal);
}

void Terrain::GetBounds(SimTerrainBounds& out) const
{
    const MathPrim::BoundingBox& box = mParts.chunkManager->GetBounds();
    out = {box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z};
}

uint32_t Terrain::GetSurfaceType(float x, float z) const
{
    uint32_t type;
    GetSurfaceHeight(x, z, type);
    return type;
}

float Terrain::GetCellSize() const
{
    return mParts.layout.spacing;
}

bool Terrain::IntersectRay(const void*, Math::Vector3f& hit, float, uint32_t& type, float, float) const
{
    hit = {0, 0, 0};
    type = HeightManager::Nothing;
    return false;
}

SimTerrainHit Terrain::IntersectRayResult(const void*, float, float, float) const
{
    return {HeightManager::Ground, {0, 0, 0}, {0, 1, 0}};
}

bool Terrain::TraceRay(const Math::Vector3f& from, const Math::Vector3f& direction, Math::Vector3f& hit,
                       Math::Vector3f& normal, uint32_t& type, bool water, float maxDistSq) const
{
    const HeightManager::Hit found = mParts.heightManager->IntersectRayFrom({from, direction}, water);
    hit = found.point;
    normal = found.normal;
    type = found.surface;
    return found.surface && !(maxDistSq > 0 && Math::LengthSquared(found.point - from) > maxDistSq);
}

SimTerrainHit Terrain::TraceRayResult(const Math::Vector3f& from, const Math::Vector3f& direction, bool water,
                                      float maxDistSq) const
{
    SimTerrainHit result{};
    if (!TraceRay(from, direction, result.hit, result.normal, result.type, water, maxDistSq))
    {
        result.type = HeightManager::Nothing;
    }
    return result;
}

bool Terrain::IsAboveGround(const Math::Vector3f& point) const
{
    return mParts.heightManager->IsAbove(point);
}

// Drawing ---------------------------------------------------------------------------------------------------

void Terrain::BuildChunks(const Viz::View& view, float viewportHeight)
{
    if (view.GetViewClassification() == Viz::View::Water)
    {
        return; // the water mirrors the pieces that the world's view has chosen: no others are painted
    }
    if (!areShapesLate)
    {
        TerrainMeshBuilder::UpdateChunks(mParts);
    }

    const MathPrim::Camera& camera = view.GetCamera();
    FindVisibleAreas(mParts, camera, view.GetFrustum(), viewportHeight / camera.aspect, forceFullDetail,
                     mVisibleAreas);
    TerrainPainting::Update(mParts, camera, view.GetFrustum(), viewportHeight, mVisibleAreas);
}

void Terrain::LiftSurfaceClients() const
{
    static const Dictionary::Key water = KeyOf("water"), unknown = KeyOf("default");
    const uint32_t count = mSurfaceClients && mSurfaceClients->IsActive() ? mSurfaceClients->GetCount() : 0;
    for (uint32_t i = 0; i < count; ++i)
    {
        Math::Vector3f& place = mSurfaceClients->Position(i);
        if (place.y > 0)
        {
            continue;
        }
        Math::Vector3f normal;
        uint32_t surface = 0;
        const float height = GetSurfaceHeightNormal(place.x, place.z, normal, surface);
        if (place.y > height)
        {
            continue;
        }
        place.y = height;
        mSurfaceClients->Normal(i) = normal;
        if (surface == HeightManager::Water)
        {
            mSurfaceClients->SetMaterialKey(i, water);
            continue;
        }
        const TerrainMaterial* materials = mParts.terrainMaterial.get();
        const uint8_t material =
            materials ? materials->GetMaterialAt(place.x, place.z) : TerrainMaterial::None;
        const bool isKnown = material != TerrainMaterial::None;
        mSurfaceClients->SetMaterialKey(i, isKnown ? KeyOf(materials->GetMaterialName(material)) : unknown);
    }
}

namespace
{
template<class Handle, class Marks>
void ShowPending(Marks& marks, const std::function<bool(const MathPrim::Rect2f&)>& isVisible)
{
    if (!marks.HasAnyWith(TT::MarkPendingVisible)) // as in nearly every frame, among thousands of tracks
    {
        return;
    }
    std::vector<Handle> pending;
    marks.Enumerate(pending, [&](const Handle& mark) {
        uint32_t flags = 0;
        return marks.GetFlags(mark, flags) && flags & TT::MarkPendingVisible;
    });
    for (const Handle& mark : pending)
    {
        if (TT::SplatInfo info; marks.GetInfo(mark, info) &&
                                isVisible(TT::ComputeRotatedExtent(info.position, info.size, info.angle)))
        {
            marks.RemoveFlags(mark, TT::MarkHidden | TT::MarkPendingVisible);
        }
    }
}
}

void Terrain::UpdatePendingVisible(const std::function<bool(const MathPrim::Rect2f&)>& isVisible)
{
    if (TT::RenderCompositeSplats* splats = GetSplatCompositor())
    {
        ShowPending<TT::SplatHandle>(*splats, isVisible);
    }
    ShowPending<DecalHandle>(*mParts.decalManager, isVisible);
}

/// Null while the ground is not painted.
const TextureInterface* Terrain::GetPaint()
{
    if (!mPaint && mParts.terrainTexture)
    {
        mPaint = std::make_unique<TerrainTextureInterface>(*mParts.terrainTexture);
    }
    return mPaint && mParts.terrainTexture->HasTargets() ? mPaint.get() : nullptr;
}

void Terrain::Render(const Viz::View& view)
{
    AssertMainThread();
    LiftSurfaceClients();
    if (!sp::Device::Instance())
    {
        return;
    }
    if (!mRenderer)
    {
        mRenderer = std::make_unique<TerrainRenderer>(mParts);
    }
    const bool isWorld = view.GetViewClassification() == Viz::View::World;
    mRenderer->Render({view.GetCamera(), view.GetFrustum(), mVisibleAreas, GetPaint()}, isWorld);
    if (!isWorld || !mRenderer->DrawsShells())
    {
        RenderMarks(view);
    }
}

void Terrain::RenderShells(const Viz::View& view)
{
    if (mRenderer && mRenderer->DrawsShells())
    {
        mRenderer->RenderShells({view.GetCamera(), view.GetFrustum(), mVisibleAreas, GetPaint()});
        RenderMarks(view);
    }
}

/// Once, over all layers of the ground.
void Terrain::RenderMarks(const Viz::View& view)
{
    const TerrainRenderer::Pass pass{view.GetCamera(), view.GetFrustum(), mVisibleAreas, GetPaint()};
    if (renderMode != 1)
    {
        if (mOverlay.IsShown() && renderMode == 0)
        {
            mRenderer->RenderOverlay(pass, OverlayTextureInterface(mOverlay));
        }
        mRenderer->RenderDecals(pass);
        if (pass.textures)
        {
            mParts.terrainTexture->DebugAfterRender(DebugSwitches::IsSwitchOn("texture"));
        }
    }
    mParts.statistics.Submit();
}

void Terrain::RenderSecondPass(const Viz::View& view)
{
    if (!mWaterRenderer)
    {
        mWaterRenderer = std::make_unique<WaterRenderer>(mParts);
    }
    mWaterRenderer->Render(mVisibleAreas, view.GetFrustum());
}

float Terrain::GetLowestVisibleHeight(const MathPrim::Frustum& frustum) const
{
    float lowest = FLT_MAX;
    const TChunkManager& chunks = *mParts.chunkManager;
    chunks.ForEachIn(chunks.GetGridRect(), [&](const ChunkRenderRecord& chunk) {
        if (chunk.mesh && frustum.IntersectsBox5(chunk.mesh->GetBounds()))
        {
            lowest = std::min(lowest, chunk.mesh->GetBounds().min.y);
        }
    });
    return lowest < FLT_MAX ? lowest : 0;
}

namespace
{
/// Where a box is seen: x and y from 0 to 1, from the top left, as far as it is on the screen.
MathPrim::BoundingBox GetScreenBox(const MathPrim::Camera& camera, const MathPrim::BoundingBox& box)
{
    MathPrim::BoundingBox result = MathPrim::BoundingBox::Empty();
    for (int i = 0; i < 8; ++i)
    {
        Math::Vector3f seen;
        camera.WorldToNdc(
            {i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z},
            seen);
        const Math::Vector3f place{std::clamp(0.5f + 0.5f * seen.x, 0.0f, 1.0f),
                                   std::clamp(0.5f - 0.5f * seen.y, 0.0f, 1.0f), 0};
        result.Merge({place, place});
    }
    return result;
}
}

bool Terrain::FindWater(const MathPrim::Camera& camera, WaterInSight& out) const
{
    struct Level
    {
        float coverage = 0;
        MathPrim::BoundingBox onScreen = MathPrim::BoundingBox::Empty();
    };
    std::map<float, Level> levels;
    const WaterSurfaceSettings* settings = WaterSurfaceSettings::Get();
    const float margin = settings ? settings->GetLook().reflectionMargin : 0;
    const TChunkManager& chunks = *mParts.chunkManager;
    chunks.ForEachIn(chunks.GetGridRect(), [&](const ChunkRenderRecord& chunk) {
        if (!chunk.water || !camera.frustum.IntersectsBox5(chunk.water->GetBounds()))
        {
            return;
        }
        MathPrim::BoundingBox box = chunk.water->GetBounds();
        box.min = box.min - Math::Vector3f{margin, 0, margin};
        box.max = box.max + Math::Vector3f{margin, 0, margin};
        Level& level = levels[chunk.waterLevel];
        level.coverage += MathPrim::Camera::ScreenCoverageAabb(camera, box.min, box.max);
        level.onScreen.Merge(GetScreenBox(camera, box));
    });
    const auto most = std::max_element(levels.begin(), levels.end(), [](const auto& a, const auto& b) {
        return a.second.coverage < b.second.coverage;
    });
    if (most == levels.end())
    {
        return false;
    }
    const auto& [from, to] = most->second.onScreen;
    out = {most->first, {from.x, to.x, from.y, to.y}};
    return true;
}
}
