#include "terrain/paint/TerrainTexture.h"

#include <algorithm>
#include <cmath>

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/mesh/TChunkManager.h"
#include "terrain/paint/pages/ChunkSizer.h"

namespace Dirt::TT
{
namespace
{
/// The device draws flat images while this lives; then targets, view and matrices are as they were.
class FlatScene
{
public:
    FlatScene() : mDevice(*sp::Device::Instance()), mTargets(mDevice.SaveTargets())
    {
        mScene.SetProjectionMode(1);
        mScene.Begin();
        mDevice.PushTechnique(KeyOf("nodepth"));
    }
    ~FlatScene()
    {
        mDevice.PopTechnique();
        mScene.End();
        mDevice.RestoreTargets(mTargets);
    }
    FlatScene(const FlatScene&) = delete;
    FlatScene& operator=(const FlatScene&) = delete;

private:
    sp::Device& mDevice;
    sp::Device::TargetState mTargets;
    sp::Scene mScene;
};

CompositeSettings ReadSettings()
{
    CompositeSettings settings;
    settings.Init();
    return settings;
}

uint32_t CountCalls(sp::Device& device)
{
    sp::FrameStats stats;
    device.GetFrameStats(stats);
    return stats.calls;
}

/// The screen is 2 by 2, from its top left corner.
void DrawDebugQuad(sp::Texture* texture, float x, float y, float size)
{
    constexpr uint32_t white = 0xFFFFFFFF;
    const float left = x - 1, top = 1 - y;
    const sp::Vertex topLeft{left, top, 0, white, 0, 0}, lowRight{left + size, top - size, 0, white, 1, 1};
    const sp::Vertex corners[] = {topLeft,  {left + size, top, 0, white, 1, 0}, lowRight, topLeft,
                                  lowRight, {left, top - size, 0, white, 0, 1}};
    sp::Device::Instance()->Draw(texture, sp::DrawTriangles, corners, 6);
}
}

TerrainTexture::TerrainTexture(const SplatContext& context)
    : mSettings(ReadSettings()), mComposite(mSettings, context)
{
    const auto mark = [this](int column, int row) { MarkChunkDirty(column, row); };
    mComposite.GetTileCompositor().SetChangeCallback(mark);
    mComposite.GetSplatCompositor().SetChangeCallback(mark);
    mComposite.GetStripCompositor().SetChangeCallback(mark);

    sp::Device* device = sp::Device::Instance();
    mSets =
        std::vector<TargetSet>(size_t(std::max<int64_t>(device ? device->Query(sp::QueryTargetSets) : 1, 1)));
    if (!device)
    {
        return;
    }
    const std::vector<CompositorSizeEntry> sizes = LoadCompositorSizes();
    for (TargetSet& set : mSets)
    {
        set.targets.secondPass = mSettings.specular;
        if (!CreateTargets(set.targets, sizes, mSettings))
        {
            dbTimeStampedTracefAux("TERRAINTEXTURE -- Error: texture target could not be created");
        }
    }
    try
    {
        mCheckerboard.reset(ra::LoadTexture("data:checkerboard.tga"));
    }
    catch (const std::runtime_error& error)
    {
        dbWarningfAux(ArtChannel, "%s", error.what());
    }
}

TerrainTexture::~TerrainTexture() = default;

// Measures --------------------------------------------------------------------------------------------------

void TerrainTexture::SetTerrainSize(uint32_t vertsX, uint32_t vertsY, float spacing)
{
    mVertsX = vertsX;
    mVertsY = vertsY;
    mSpacing = spacing;
    const float x = float(vertsX - 1) * spacing * 0.5f, y = float(vertsY - 1) * spacing * 0.5f;
    mWorldBounds = {-x, x, -y, y};
    ComputeTextureSize();
    mComposite.SetWorldBounds(mWorldBounds);
}

void TerrainTexture::SetChunkCount(uint32_t columns, uint32_t rows)
{
    mColumns = columns;
    mRows = rows;
}

void TerrainTexture::ComputeTextureSize()
{
    const float density = mTexelsPerUnit / float(1 << mSettings.detailShift);
    const auto getSide = [&](uint32_t verts) { // never 0: it divides
        return verts > 0 ? std::max(uint32_t(density * (float(verts - 1) * mSpacing)), 1u) : 1;
    };
    mTextureWidth = getSide(mVertsX);
    mTextureHeight = getSide(mVertsY);
}

void TerrainTexture::SetTexelDensity(float texelsPerUnit)
{
    constexpr float fewest = 0.25f, most = 256;
    mTexelsPerUnit = texelsPerUnit > 0 ? std::clamp(texelsPerUnit, fewest, most) : mTexelsPerUnit;
    MarkRectDirty(mWorldBounds);
    ComputeTextureSize();
}

void TerrainTexture::MarkChunkDirty(int column, int row)
{
    for (TargetSet& set : mSets)
    {
        set.dirtyChunks.emplace(column, row);
    }
}

void TerrainTexture::MarkRectDirty(const MathPrim::Rect2f& rect)
{
    if (mColumns == 0 || mRows == 0 || mVertsX < 2 || mVertsY < 2)
    {
        return;
    }
    // one chunk beyond the ground stands for all that lie there
    const auto find = [](float place, float from, float to, uint32_t count) {
        const float chunk = std::floor((place - from) / ((to - from) / float(count)));
        return chunk > -1 ? int(std::min(chunk, float(count))) : -1;
    };
    const MathPrim::Rect2f& all = mWorldBounds;
    ForEachCell({find(rect.xmin, all.xmin, all.xmax, mColumns), find(rect.xmax, all.xmin, all.xmax, mColumns),
                 find(rect.ymin, all.ymin, all.ymax, mRows), find(rect.ymax, all.ymin, all.ymax, mRows)},
                [this](int column, int row) { MarkChunkDirty(column, row); });
}

// Each frame ------------------------------------------------------------------------------------------------

void TerrainTexture::Update(const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
                            float viewportHeight, const TChunkManager& chunks,
                            std::span<const VisibleArea> areas, bool advanceSet)
{
    sp::Device* device = sp::Device::Instance();
    mCounts = {};
    mRenderCalls = 0;
    if (!switches.enabled || !device)
    {
        return;
    }
    mCurrentSet = (mCurrentSet + (advanceSet ? 1 : 0)) % mSets.size();
    TargetSet& set = mSets[mCurrentSet];
    const uint32_t callsBefore = CountCalls(*device);
    mTimer.Start();

    AreaRequestList requests;
    ChunkSizer::ComputeSizes(
        camera, viewportHeight,
        {float(mVertsX - 1) * mSpacing, mTextureWidth, uint32_t(set.targets.GetWidth(0)), int(mColumns)},
        areas, requests);
    UpdateWaterBounds(chunks, requests, frustum);

    mToDraw.Clear();
    mKept.Clear();
    set.packer.Pack({requests.begin(), requests.end()}, set.targets, mToDraw, mKept);
    const bool isDeviceNew = device->Query(sp::QueryTargetsLost) != 0, isLost = set.targets.ContentsLost();
    if (switches.forceFullRecomposite || isDeviceNew || isLost || set.mustRedraw)
    {
        RedrawAllKept();
    }
    RedrawDirty(set);
    if (!mToDraw.IsEmpty() && HasTargets())
    {
        Composite(set);
    }

    mTimer.Stop();
    mRenderCalls = CountCalls(*device) - callsBefore;
    mLastRenderCalls = mRenderCalls > 0 ? mRenderCalls : mLastRenderCalls;
}

void TerrainTexture::RedrawAllKept()
{
    for (const CompositeJob& job : mKept)
    {
        mToDraw.PushBack(job);
    }
    mKept.Clear();
}

void TerrainTexture::RedrawDirty(TargetSet& set)
{
    for (const auto& [column, row] : set.dirtyChunks)
    {
        CompositeJob* job = std::ranges::find_if(
            mKept, [&](const CompositeJob& kept) { return kept.area->chunks.Contains(column, row); });
        if (job != mKept.end())
        {
            mToDraw.PushBack(*job);
            *job = mKept[mKept.GetSize() - 1];
            mKept.Resize(mKept.GetSize() - 1);
        }
    }
    set.dirtyChunks.clear();
}

void TerrainTexture::Composite(TargetSet& set)
{
    if (switches.recompositeAllOnChange)
    {
        RedrawAllKept();
    }
    const FlatScene scene;
    for (CompositeJobList* jobs : {&mToDraw, &mKept})
    {
        for (CompositeJob& job : *jobs)
        {
            MapJob(job, set.targets);
        }
    }
    if (switches.clearBeforeComposite)
    {
        ClearTargets();
    }
    std::ranges::sort(mToDraw, {}, &CompositeJob::target);

    // a vertex more than the ground is wide: the places of strips and splats in the files rely on it
    const RenderComposite::Measures measures{{float(mTextureWidth), float(mTextureHeight)},
                                             {float(mVertsX) * mSpacing, float(mVertsY) * mSpacing}};
    set.mustRedraw = !mComposite.Render(measures, {mToDraw.begin(), mToDraw.end()}, set.targets, mCounts);
    set.placed = mKept;
    for (const CompositeJob& job : mToDraw)
    {
        set.placed.PushBack(job);
    }
}

/// The mesh reaches from the middle of the job's first texel to that of its last, so that filtering finds no
/// neighbour; the job covers a texel more for that.
void TerrainTexture::MapJob(CompositeJob& job, const RenderTargetList& targets) const
{
    const float width = float(std::max(targets.GetWidth(job.target), 1));
    const float height = float(std::max(targets.GetHeight(job.target), 1));
    const float texelsX = std::max((job.placed.xmax - job.placed.xmin) * width, 1.0f);
    const float texelsY = std::max((job.placed.ymax - job.placed.ymin) * height, 1.0f);
    const MathPrim::Rect2i& chunks = job.area->chunks;
    const float columns = float(std::max(mColumns, 1u)), rows = float(std::max(mRows, 1u));
    job.covered = {float(chunks.xmin) / columns, (float(chunks.xmax + 1) + 1 / texelsX) / columns,
                   float(chunks.ymin) / rows, (float(chunks.ymax + 1) + 1 / texelsY) / rows};
    const float u = job.placed.xmin + 0.5f / width, v = job.placed.ymin + 0.5f / height;
    job.transform = {u, v, job.placed.xmax - 0.5f / width - u, job.placed.ymax - 0.5f / height - v};
}

void TerrainTexture::UpdateWaterBounds(const TChunkManager& chunks, const AreaRequestList& requests,
                                       const MathPrim::Frustum& frustum)
{
    const bool isTight = ViewSwitches::Get().tightWaterBounds;
    mWaterHeight = 0;
    mWaterBounds = MathPrim::BoundingBox::Empty();
    mWaterBoxes.clear();
    for (const AreaRequest& request : requests)
    {
        chunks.ForEachIn(request.area->chunks, [&](const ChunkRenderRecord& chunk) {
            const float level = isTight ? chunks.GetVisibleWaterLevel(chunk.column, chunk.row, frustum)
                                        : chunks.GetWaterLevel(chunk.column, chunk.row);
            mWaterHeight = mWaterHeight == 0 && level > 0 ? level : mWaterHeight;
            if (isTight && level > 0)
            {
                mWaterBounds.Merge(mWaterBoxes.emplace_back(*chunks.GetWaterBox(chunk.column, chunk.row)));
            }
        });
    }
}

const CompositeJob* TerrainTexture::FindJob(const ChunkQuadtreeNode& area) const
{
    const CompositeJobList& placed = mSets[mCurrentSet].placed;
    const CompositeJob* job = std::ranges::find(placed, &area, &CompositeJob::area);
    return job == placed.end() ? nullptr : job;
}

bool TerrainTexture::GetChunkUV(const ChunkQuadtreeNode& area, UVTransform& out) const
{
    const CompositeJob* job = FindJob(area);
    if (job)
    {
        out = job->transform;
    }
    return job != nullptr;
}

sp::Texture* TerrainTexture::GetChunkTexture(const ChunkQuadtreeNode& area, int layer) const
{
    const CompositeJob* job = FindJob(area);
    return job ? mSets[mCurrentSet].targets.GetTargetTexture(job->target, layer) : nullptr;
}

// For developers --------------------------------------------------------------------------------------------

void TerrainTexture::ClearTargets()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const RenderTargetList& targets = mSets[mCurrentSet].targets;
    const sp::Device::TargetState before = device->SaveTargets();
    for (int i = 0; i < targets.GetPairCount() * CompositeSettings::PassCount; ++i)
    {
        if (targets.Bind(i / CompositeSettings::PassCount, i % CompositeSettings::PassCount))
        {
            device->Clear(sp::ClearAll, switches.clearColour, 1, 0);
        }
    }
    device->RestoreTargets(before);
}

void TerrainTexture::SetCompositorSize(uint32_t index, uint32_t width, uint32_t height)
{
    for (TargetSet& set : mSets)
    {
        set.targets.RecreateTargetPair(int(index), int(width), int(height));
        set.packer = {}; // its places are in texels of the old size
    }
}

void TerrainTexture::DebugAfterRender(bool showTargets)
{
    if (std::exchange(ViewSwitches::Get().wantsGroundTextures, false))
    {
        SaveTargets();
    }
    if (showTargets && sp::Device::Instance())
    {
        DrawTargets();
    }
}

void TerrainTexture::SaveTargets() const
{
    static constexpr const char* names[] = {"log:DiffuseTarget[%d][%d].tga",
                                            "log:SpecBumpTarget[%d][%d].tga"};
    for (size_t set = 0; set < mSets.size(); ++set)
    {
        for (int i = 0; i < mSets[set].targets.GetPairCount() * CompositeSettings::PassCount; ++i)
        {
            const int pair = i / CompositeSettings::PassCount, pass = i % CompositeSettings::PassCount;
            sp::Texture* texture = mSets[set].targets.GetTargetTexture(pair, pass);
            if (const auto image = texture ? TextureBuilder::ReadMipLevel(texture, 0) : nullptr)
            {
                Image::Save(Fault::Format(names[pass], set, pair).c_str(), *image);
            }
        }
    }
}

void TerrainTexture::DrawTargets()
{
    constexpr float targetSize = 0.5f;
    const FlatScene scene;
    for (size_t set = 0; set < mSets.size(); ++set)
    {
        for (int pair = 0; pair < mSets[set].targets.GetPairCount(); ++pair)
        {
            sp::Texture* texture = mSets[set].targets.GetTargetTexture(pair, 0);
            DrawDebugQuad(texture ? texture : mCheckerboard.get(), targetSize * float(set),
                          targetSize * float(pair), targetSize);
        }
    }
    RenderCompositeTiles& tiles = mComposite.GetTileCompositor();
    const float size = 1 / float(std::max(tiles.GetColumnCount(), 1));
    const int lastRow = tiles.GetRowCount() - 1;
    std::vector<sp::Texture*> masks;
    ForEachCell({0, tiles.GetColumnCount() - 1, 0, lastRow}, [&](int column, int row) {
        tiles.GetCellMasks(column, row, masks);
        if (!masks.empty())
        {
            DrawDebugQuad(masks[0], float(column) * size, 1 + float(lastRow - row) * size, size);
        }
    });
}
}
