#include "terrain/paint/TerrainTexture.h"

#include <algorithm>
#include <cmath>

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/paint/ChunkSizer.h"

namespace Dirt::TT
{
namespace
{
constexpr int64_t TexelsPerUpdate = 1 << 19; // a millisecond or two on a small graphics card
constexpr int64_t TexelsPerDraw = 1 << 14;   // a chunk costs at least as much as these
constexpr int OverviewSide = 1024;           // texels of the longer side

int GetWidth(const MathPrim::Rect2i& chunks)
{
    return chunks.xmax - chunks.xmin + 1;
}

int GetHeight(const MathPrim::Rect2i& chunks)
{
    return chunks.ymax - chunks.ymin + 1;
}
}

TerrainTexture::TerrainTexture(const GroundGrid& grid)
    : mGrid(grid), mSettings(CompositeSettings::Read()), mComposite(grid, mSettings)
{
    GetTileCompositor().SetChangeCallback([this](int column, int row) { MarkChunkDirty(column, row); });
}

TerrainTexture::~TerrainTexture() = default;

void TerrainTexture::SetTexelDensity(float texelsPerUnit)
{
    constexpr float fewest = 0.25f, most = 256;
    mTexelsPerUnit = texelsPerUnit > 0 ? std::clamp(texelsPerUnit, fewest, most) : mTexelsPerUnit;
    ForgetPictures();
}

void TerrainTexture::LoadMaterials()
{
    GetTileCompositor().LoadMaterials();
}

// What has to be painted ------------------------------------------------------------------------------------

TerrainTexture::Area TerrainTexture::MakeArea(const CompositeJob& job) const
{
    Area area;
    area.job = job;
    area.chunks = {std::max(job.chunks.xmin, 0), std::min(job.chunks.xmax, mGrid.columns - 1),
                   std::max(job.chunks.ymin, 0), std::min(job.chunks.ymax, mGrid.rows - 1)};
    area.gapCount = size_t(GetWidth(area.chunks)) * size_t(GetHeight(area.chunks));
    area.gaps.assign(area.gapCount, true);
    return area;
}

void TerrainTexture::MarkChunkDirty(Area& area, int column, int row) const
{
    if (area.chunks.Contains(column, row))
    {
        std::vector<bool>::reference gap = area.gaps[area.GetIndex(column, row)];
        area.gapCount += gap ? 0 : 1;
        gap = true;
    }
}

void TerrainTexture::MarkChunkDirty(int column, int row)
{
    MarkChunkDirty(mOverviewArea, column, row);
    for (TargetSet& set : mSets)
    {
        for (Area& area : set.areas)
        {
            MarkChunkDirty(area, column, row);
        }
    }
}

void TerrainTexture::MarkRectDirty(const MathPrim::Rect2f& rect)
{
    const auto find = [&](float place, float origin, int count) {
        return int(std::clamp(std::floor((place - origin) / mGrid.chunkSize), 0.0f, float(count - 1)));
    };
    for (int row = find(rect.ymin, mGrid.origin.y, mGrid.rows);
         row <= find(rect.ymax, mGrid.origin.y, mGrid.rows); ++row)
    {
        for (int column = find(rect.xmin, mGrid.origin.x, mGrid.columns);
             column <= find(rect.xmax, mGrid.origin.x, mGrid.columns); ++column)
        {
            MarkChunkDirty(column, row);
        }
    }
}

void TerrainTexture::ForgetPictures()
{
    for (TargetSet& set : mSets)
    {
        set.packer.Reset();
        set.areas.clear();
    }
    CompositeJob whole{{0, mGrid.columns - 1, 0, mGrid.rows - 1}};
    whole.width = mOverview.GetWidth();
    whole.height = mOverview.GetHeight();
    mOverviewArea = MakeArea(whole);
}

bool TerrainTexture::IsComplete() const
{
    return mOverviewArea.gapCount == 0 &&
           std::all_of(mSets[mCurrent].areas.begin(), mSets[mCurrent].areas.end(),
                       [](const Area& area) { return area.gapCount == 0; });
}

// Layouts ---------------------------------------------------------------------------------------------------

bool TerrainTexture::MakeTargets()
{
    if (mHasTargets || mHasFailed || !sp::Device::Instance())
    {
        return mHasTargets;
    }
    const std::vector<CompositorSizeEntry> sizes = LoadCompositorSizes();
    mHasTargets = true;
    for (TargetSet& set : mSets)
    {
        mHasTargets &= CreateTargets(set.targets, sizes, mSettings);
    }
    const float unit = float(OverviewSide) / float(std::max(mGrid.columns, mGrid.rows));
    const auto getSide = [&](int chunks) { return std::max(int(float(chunks) * unit) & ~3, 4); };
    mHasTargets &= mOverview.Create(getSide(mGrid.columns), getSide(mGrid.rows), mSettings);
    if (!mHasTargets)
    {
        mHasFailed = true;
        dbTracef("TERRAINTEXTURE -- Error: texture target could not be created");
    }
    return mHasTargets;
}

const TerrainTexture::Area* TerrainTexture::Find(int set, const MathPrim::Rect2i& chunks) const
{
    const std::vector<Area>& areas = mSets[set].areas;
    const auto found = std::find_if(areas.begin(), areas.end(),
                                    [&](const Area& area) { return IsSame(area.job.chunks, chunks); });
    return found == areas.end() ? nullptr : &*found;
}

/// Areas that have come nearer need more texels; for those that went away there may be too many.
bool TerrainTexture::IsServed(const std::vector<AreaRequest>& areas) const
{
    int64_t wanted = 0, given = 0;
    for (const AreaRequest& request : areas)
    {
        const Area* area = Find(mCurrent, request.chunks);
        if (!area || area->job.wantedWidth < request.width)
        {
            return false;
        }
        wanted += int64_t(request.width) * request.width;
    }
    for (const Area& area : mSets[mCurrent].areas)
    {
        given += int64_t(area.job.wantedWidth) * area.job.wantedWidth;
    }
    const bool isReduced = mSets[mCurrent].packer.GetScale() < 1;
    return !isReduced || wanted > given / 2;
}

void TerrainTexture::ChangeLayout(const std::vector<AreaRequest>& areas)
{
    mCurrent = 1 - mCurrent;
    TargetSet& set = mSets[mCurrent];
    const auto getSize = [](const RenderTargetPair& pair) {
        return Packer::Size{pair.GetWidth(), pair.GetHeight()};
    };
    std::vector<CompositeJob> toDraw, kept;
    set.packer.Pack(areas, getSize(set.targets[0]), getSize(set.targets[1]), toDraw, kept);

    std::vector<Area> newAreas;
    newAreas.reserve(areas.size());
    for (const CompositeJob& job : kept)
    {
        const Area* old = Find(mCurrent, job.chunks);
        newAreas.push_back(old ? *old : MakeArea(job));
        newAreas.back().job = job;
    }
    for (const CompositeJob& job : toDraw)
    {
        newAreas.push_back(MakeArea(job));
    }
    set.areas = std::move(newAreas);
}

// Painting --------------------------------------------------------------------------------------------------

void TerrainTexture::Update(const MathPrim::Camera& camera, float viewportWidth,
                            std::vector<AreaRequest> areas)
{
    if (!MakeTargets())
    {
        return;
    }
    bool isLost = mOverview.ContentsLost();
    for (const TargetSet& set : mSets)
    {
        isLost |= set.targets[0].ContentsLost();
        isLost |= set.targets[1].ContentsLost();
    }
    if (isLost) // new targets say so, too
    {
        ForgetPictures();
    }
    const bool isFirst = !mOverviewArea.isReady;

    sp::FrameStats before, after;
    sp::Device::Instance()->GetFrameStats(before);
    ComputeSizes(camera, viewportWidth, mGrid, mTexelsPerUnit / float(1 << mSettings.detailShift),
                 mSets[0].targets[0].GetWidth(), areas);
    const bool isAtWork = !IsComplete();
    const bool isElsewhere = std::none_of(areas.begin(), areas.end(), [&](const AreaRequest& area) {
        return Find(mCurrent, area.chunks) != nullptr;
    });
    if ((!isAtWork || isElsewhere) && !IsServed(areas))
    {
        ChangeLayout(areas);
    }
    Paint(isFirst ? INT64_MAX : TexelsPerUpdate);
    sp::Device::Instance()->GetFrameStats(after);
    mCounts.drawCalls = after.calls - before.calls;
}

void TerrainTexture::Paint(int64_t texels)
{
    TargetSet& set = mSets[mCurrent];
    Collect(mOverview, mOverviewArea, texels);

    // first what shows something wrong or nothing of its own
    const auto isUrgent = [&](const Area& area) {
        const Area* old = Find(1 - mCurrent, area.job.chunks);
        return area.isReady || !old || !old->isReady;
    };
    for (const bool urgent : {true, false})
    {
        for (Area& area : set.areas)
        {
            if (area.gapCount == 0 || texels <= 0 || isUrgent(area) != urgent)
            {
                continue;
            }
            if (!area.isReady && CopyFromLastSet(area))
            {
                texels -= int64_t(area.job.width) * area.job.height / 8; // far cheaper than painting
            }
            else
            {
                Collect(set.targets[area.job.target], area, texels);
            }
        }
    }
    PaintCollected();
}

bool TerrainTexture::CopyFromLastSet(Area& area)
{
    const Area* old = Find(1 - mCurrent, area.job.chunks);
    if (!old || !old->isReady || old->gapCount > 0 || old->job.width != area.job.width ||
        old->job.height != area.job.height ||
        !mComposite.Copy(mSets[1 - mCurrent].targets[old->job.target], old->job,
                         mSets[mCurrent].targets[area.job.target], area.job))
    {
        return false;
    }
    area.gaps.assign(area.gaps.size(), false);
    area.gapCount = 0;
    area.isReady = true;
    ++mCounts.copies;
    return true;
}

void TerrainTexture::Collect(const RenderTargetPair& target, Area& area, int64_t& texels)
{
    for (int row = area.chunks.ymin; row <= area.chunks.ymax; ++row)
    {
        for (int column = area.chunks.xmin; column <= area.chunks.xmax; ++column)
        {
            if (texels > 0 && area.gaps[area.GetIndex(column, row)])
            {
                mWork.push_back({&target, area.job, column, row});
                mWorkAreas.push_back(&area);
                const int64_t cost = int64_t(area.job.width) * area.job.height /
                                     (int64_t(GetWidth(area.job.chunks)) * GetHeight(area.job.chunks));
                texels -= cost + TexelsPerDraw;
                mCounts.texels += uint64_t(cost);
            }
        }
    }
}

void TerrainTexture::PaintCollected()
{
    if (!mWork.empty() && mComposite.Render(mWork, mTexelsPerUnit))
    {
        for (size_t i = 0; i < mWork.size(); ++i)
        {
            Area& area = *mWorkAreas[i];
            area.gaps[area.GetIndex(mWork[i].column, mWork[i].row)] = false;
            --area.gapCount;
            area.isReady |= area.gapCount == 0;
        }
        mCounts.chunks += mWork.size();
    }
    mWork.clear();
    mWorkAreas.clear();
}

// ---------------------------------------------------------------------------------------------------------

bool TerrainTexture::HasOwnPicture(const MathPrim::Rect2i& chunks) const
{
    const Area *area = Find(mCurrent, chunks), *old = Find(1 - mCurrent, chunks);
    return (area && area->isReady) || (old && old->isReady);
}

bool TerrainTexture::FindPicture(const MathPrim::Rect2i& chunks, Picture& out) const
{
    const Area* best = nullptr;
    const RenderTargetPair* target = nullptr;
    float density = 0; // texels a chunk
    const auto consider = [&](const Area& area, const RenderTargetPair& pair, float advantage) {
        const float own = float(area.job.width) / float(GetWidth(area.job.chunks)) * advantage;
        if (area.isReady && own > density && area.job.Covers(chunks, mGrid))
        {
            best = &area;
            target = &pair;
            density = own;
        }
    };
    consider(mOverviewArea, mOverview, 0.9f);
    for (int i = 0; i < 2; ++i)
    {
        for (const Area& area : mSets[i].areas)
        {
            // the newest picture that was made for just this area wins
            const bool isOwn = IsSame(area.job.chunks, chunks);
            consider(area, mSets[i].targets[area.job.target], isOwn ? (i == mCurrent ? 1e8f : 1e4f) : 1);
        }
    }
    if (!best)
    {
        return false;
    }
    const MathPrim::Rect2i& whole = best->job.chunks;
    const CompositeJob::Transform transform =
        best->job.GetTransform(target->GetWidth(), target->GetHeight(), mComposite.GetMargin());
    const float columns = float(GetWidth(whole)), rows = float(GetHeight(whole));
    out.diffuse = target->GetTexture(0);
    out.specular = target->GetTexture(1);
    out.scaleU = transform.scaleU * float(GetWidth(chunks)) / columns;
    out.scaleV = transform.scaleV * float(GetHeight(chunks)) / rows;
    out.offsetU = transform.offsetU + transform.scaleU * float(chunks.xmin - whole.xmin) / columns;
    out.offsetV = transform.offsetV + transform.scaleV * float(chunks.ymin - whole.ymin) / rows;
    return true;
}

void TerrainTexture::Load(Chunky& in)
{
    mComposite.Load(in);
    ForgetPictures();
}

void TerrainTexture::Save(Chunky& out) const
{
    mComposite.Save(out);
}

void TerrainTexture::DrawTargets() const
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    sp::Scene scene;
    scene.SetProjectionMode(1);
    scene.Begin();
    device->PushTechnique(Dictionary::Instance().GetKey("nodepth"));
    for (int i = 0; i < 4; ++i)
    {
        constexpr float size = 0.5f; // the screen goes from -1 to 1
        constexpr uint32_t white = 0xFFFFFFFF;
        const float left = -1 + size * float(i / 2), top = 1 - size * float(i % 2);
        const sp::Vertex topLeft{left, top, 0, white, 0, 0},
            lowRight{left + size, top - size, 0, white, 1, 1};
        const sp::Vertex corners[] = {topLeft,  {left + size, top, 0, white, 1, 0}, lowRight, topLeft,
                                      lowRight, {left, top - size, 0, white, 0, 1}};
        device->Draw(mSets[i / 2].targets[i % 2].GetTexture(0), sp::DrawTriangles, corners, 6);
    }
    device->PopTechnique();
    scene.End();
}

void TerrainTexture::SaveTargets() const
{
    for (int i = 0; i < 8; ++i)
    {
        const int set = i / 4, target = i / 2 % 2, pass = i % 2;
        sp::Texture* texture = mSets[set].targets[target].GetTexture(pass);
        if (const std::unique_ptr<ColourImage> image =
                texture ? TextureBuilder::ReadMipLevel(texture, 0) : nullptr)
        {
            Image::Save(
                Fault::Format("log:%sTarget[%d][%d].tga", pass ? "SpecBump" : "Diffuse", set, target).c_str(),
                *image);
        }
    }
}
}
