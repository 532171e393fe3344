#include "terrain/paint/pages/Packer.h"

#include <algorithm>

namespace Dirt::TT
{
namespace
{
CompositeJob MakeJob(const AreaRequest& request, int target, const MathPrim::Rect2i& texels, int targetWidth,
                     int targetHeight)
{
    const float width = float(std::max(targetWidth, 1)), height = float(std::max(targetHeight, 1));
    CompositeJob job;
    job.area = request.area;
    job.target = target;
    job.placedSize = float(texels.xmax - texels.xmin) * float(texels.ymax - texels.ymin);
    job.distance = request.distance;
    job.placed = {float(texels.xmin) / width, float(texels.xmax) / width, float(texels.ymin) / height,
                  float(texels.ymax) / height};
    return job;
}
}

void Packer::GetQuadrantSize(const RenderTargetList& targets, int& width, int& height)
{
    width = targets.GetWidth(0) / 2;
    height = targets.GetHeight(0) / 2;
}

void Packer::Pack(std::span<const AreaRequest> requests, const RenderTargetList& targets,
                  CompositeJobList& toDraw, CompositeJobList& kept)
{
    const size_t leading = std::min(requests.size(), QuadrantCount);
    PlaceQuadrants(requests.first(leading), targets, toDraw, kept);

    uint32_t checksum = 0;
    for (float scale = 1; scale > 0.01f; scale *= 0.9f)
    {
        if (PackAt(scale, requests.subspan(leading), targets.GetWidth(1), targets.GetHeight(1)))
        {
            checksum = mRectPacker.GetChecksum();
            break;
        }
    }
    CompositeJobList& out = checksum == mLayoutChecksum ? kept : toDraw;
    mLayoutChecksum = checksum;
    for (const CompositeJob& job : mPacked)
    {
        out.PushBack(job);
    }
}

void Packer::PlaceQuadrants(std::span<const AreaRequest> requests, const RenderTargetList& targets,
                            CompositeJobList& toDraw, CompositeJobList& kept)
{
    for (CompositeJob& job : mQuadrants)
    {
        job.area = std::ranges::count(requests, job.area, &AreaRequest::area) > 0 ? job.area : nullptr;
    }
    int width, height;
    GetQuadrantSize(targets, width, height);
    for (const AreaRequest& request : requests)
    {
        CompositeJob* job = std::ranges::find(mQuadrants, request.area, &CompositeJob::area);
        if (job != std::end(mQuadrants))
        {
            kept.PushBack(*job);
            continue;
        }
        job = std::ranges::find(mQuadrants, nullptr, &CompositeJob::area);
        const int x = int(job - mQuadrants) % 2 * width, y = int(job - mQuadrants) / 2 * height;
        *job = MakeJob(request, 0, {x, x + width, y, y + height}, targets.GetWidth(0), targets.GetHeight(0));
        toDraw.PushBack(*job);
    }
}

bool Packer::PackAt(float scale, std::span<const AreaRequest> requests, int targetWidth, int targetHeight)
{
    mPacked.Clear();
    mRectPacker.Reset(targetWidth, targetHeight);
    for (const AreaRequest& request : requests)
    {
        const int width = std::max(int(scale * float(request.width)), 1);
        const int height = std::max(int(scale * float(request.height)), 1);
        const auto place = mRectPacker.Insert(width, height, request.area);
        if (!place)
        {
            mPacked.Clear();
            return false;
        }
        mPacked.PushBack(MakeJob(request, 1, {place->x, place->x + width, place->y, place->y + height},
                                 targetWidth, targetHeight));
    }
    return true;
}
}
