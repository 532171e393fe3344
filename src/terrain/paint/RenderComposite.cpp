#include "terrain/paint/RenderComposite.h"

#include <algorithm>
#include <cmath>

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t CompositeChunk = dbChannel("COMP"), PackSizesChunk = dbChannel("RCNG");
constexpr PageSize DefaultPage{2048, 2048};
constexpr uint32_t MostPages = 64;

/// Binds a target only when another one is wanted.
class TargetBinder
{
public:
    TargetBinder(const RenderTargetList& targets, int pass) : mTargets(targets), mPass(pass) {}

    /// Calls draw(jobs, size of their target) for each run of jobs with the same target, and counts what the
    /// device drew.
    template<class Draw>
    bool ForEachTarget(std::span<const CompositeJob> jobs, uint32_t& calls, uint32_t& triangles,
                       const Draw& draw)
    {
        sp::FrameStats before, after;
        sp::Device::Instance()->GetFrameStats(before);
        for (size_t first = 0, end = 0; first < jobs.size(); first = end)
        {
            const int target = jobs[first].target;
            while (end < jobs.size() && jobs[end].target == target)
            {
                ++end;
            }
            if (target != mBound && !mTargets.Bind(target, mPass))
            {
                return false;
            }
            mBound = target;
            const sp::Texture& texture = *mTargets.GetTargetTexture(target, mPass);
            draw(jobs.subspan(first, end - first),
                 Math::Vector2f{float(texture.GetWidth()), float(texture.GetHeight())});
        }
        sp::Device::Instance()->GetFrameStats(after);
        calls += after.calls - before.calls;
        triangles += after.triangles - before.triangles;
        return true;
    }

private:
    const RenderTargetList& mTargets;
    int mPass;
    int mBound = -1;
};
}

RenderComposite::RenderComposite(const CompositeSettings& settings, const SplatContext& context)
    : mSettings(settings), mTiles(settings), mSplats(context, settings), mStrips(settings)
{}

void RenderComposite::ResetPackSizes()
{
    mPackSizes.fill({DefaultPage});
}

void RenderComposite::ApplyPackSizes()
{
    mSplats.BuildPacks(&mPackSizes[0]);
    mStrips.ApplyPackSizes(&mPackSizes[MaterialPackSet::ChannelCount]);
}

void RenderComposite::Reset(std::string defaultTileName)
{
    ResetPackSizes();
    ApplyPackSizes();
    mTiles.SetDefaultTileName(std::move(defaultTileName));
}

void RenderComposite::Resize(int columns, int rows)
{
    mTiles.Resize(columns, rows);
    mSplats.Resize(columns, rows);
    mStrips.Resize(columns, rows);
}

void RenderComposite::FillCell(int column, int row)
{
    mTiles.FillCell(column, row);
    mSplats.FillCell(column, row);
    mStrips.FillCell(column, row);
}

void RenderComposite::SetWorldBounds(const MathPrim::Rect2f& bounds)
{
    mTiles.SetWorldBounds(bounds);
    mSplats.SetWorldBounds(bounds);
    mStrips.SetWorldBounds(bounds);
}

// Painting --------------------------------------------------------------------------------------------------

bool RenderComposite::Render(const Measures& measures, std::span<const CompositeJob> jobs,
                             const RenderTargetList& targets, PaintCounts& counts)
{
    PaintCounts drawn;
    for (int pass = 0; pass < (mSettings.specular ? 2 : 1); ++pass)
    {
        if (!(targets.passScale[pass] > 0))
        {
            continue;
        }
        using Batch = std::span<const CompositeJob>;
        const auto drawTiles = [&](Batch batch, const Math::Vector2f& targetSize) {
            for (const CompositeJob& job : batch)
            {
                DrawTiles(job, measures.textureSize, targetSize, pass);
            }
        };
        const auto drawStrips = [&](Batch batch, const Math::Vector2f& targetSize) {
            mStrips.DrawBatch(batch, measures.worldSize, targetSize, pass, drawn.strips);
        };
        const auto drawSplats = [&](Batch batch, const Math::Vector2f&) {
            mSplats.DrawBatch(batch, measures.worldSize, pass, drawn.splats);
        };
        TargetBinder binder(targets, pass);
        uint32_t tileTriangles = 0;
        if (!binder.ForEachTarget(jobs, drawn.tileCalls, tileTriangles, drawTiles) ||
            !binder.ForEachTarget(jobs, drawn.strips.calls, drawn.strips.triangles, drawStrips) ||
            !binder.ForEachTarget(jobs, drawn.splats.calls, drawn.splats.triangles, drawSplats))
        {
            return false;
        }
    }
    counts = drawn;
    return true;
}

/// The area's mesh spreads its paint over all its chunks, also those beyond the ground. The first of those
/// repeat the border, as filtering looks there.
void RenderComposite::DrawTiles(const CompositeJob& job, const Math::Vector2f& textureSize,
                                const Math::Vector2f& targetSize, int pass)
{
    const MathPrim::Rect2i& area = job.area->chunks;
    const int lastColumn = mTiles.GetColumnCount() - 1, lastRow = mTiles.GetRowCount() - 1;
    const MathPrim::Rect2i cells{std::max(area.xmin, -1), std::min(area.xmax, lastColumn + 1),
                                 std::max(area.ymin, -1), std::min(area.ymax, lastRow + 1)};
    ForEachCell(cells, [&](int column, int row) {
        const MathPrim::Rect2f part = GetChunkPart(job.placed, area, column, row);
        const auto snap = [](float fraction, float side) { return std::round(fraction * side) / side; };
        sp::Device::Instance()->SetViewport({snap(part.xmin, targetSize.x), snap(part.xmax, targetSize.x),
                                             snap(part.ymin, targetSize.y), snap(part.ymax, targetSize.y)});
        mTiles.DrawCell(std::max(std::min(column, lastColumn), 0), std::max(std::min(row, lastRow), 0),
                        textureSize, GetChunkPart(job.covered, area, column, row), pass);
    });
}

// Files -----------------------------------------------------------------------------------------------------

void RenderComposite::LoadPackSizes(Chunky& in)
{
    PackSizes sizes;
    in.ReadFolderChunk(PackSizesChunk, 1000);
    in.ReadDataChunk(DataChunkId, 1000);
    for (PageSizeList& list : sizes)
    {
        list.resize(in.ReadCount(sizeof(PageSize)));
        for (PageSize& page : list)
        {
            page.width = in.ReadI32();
            page.height = in.ReadI32();
            if (list.size() > MostPages || std::min(page.width, page.height) < 1 ||
                std::max(page.width, page.height) > sp::Texture::MaxSide)
            {
                throw Chunky::Exception("texture pages of impossible measures", Chunky::Exception::BadData);
            }
        }
    }
    in.PopChunk();
    in.PopChunk();
    mPackSizes = std::move(sizes);
}

void RenderComposite::Load(Chunky& in)
{
    Chunky::ChunkHeader next;
    if (!in.PeekNextChunk(next))
    {
        return;
    }
    // the oldest files have tiles and splats side by side, without a folder around them
    const bool hasFolder = next.GetID() == CompositeChunk;
    if (hasFolder && in.ReadFolderChunk(CompositeChunk, 2001).GetVersion() > 2000)
    {
        LoadPackSizes(in);
    }
    else
    {
        ResetPackSizes();
    }
    ApplyPackSizes();
    mTiles.Load(in);
    mSplats.Load(in);
    if (!hasFolder)
    {
        mStrips.ClearAllCells();
        return;
    }
    mStrips.Load(in);
    in.PopChunk();
}

void RenderComposite::Save(Chunky& out) const
{
    out.WriteFolderChunkName(CompositeChunk, 2001, "RenderComposite");
    out.WriteFolderChunk(PackSizesChunk, 1000);
    out.WriteDataChunk(DataChunkId, 1000);
    for (const PageSizeList& list : mPackSizes)
    {
        out.WriteU32(uint32_t(list.size()));
        for (const PageSize& page : list)
        {
            out.WriteI32(page.width);
            out.WriteI32(page.height);
        }
    }
    out.PopChunk();
    out.PopChunk();
    mTiles.Save(out);
    mSplats.Save(out);
    mStrips.Save(out);
    out.PopChunk();
}
}
