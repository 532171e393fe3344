#include "terrain/paint/Packer.h"

#include <algorithm>

namespace Dirt::TT
{
namespace
{
bool IsSamePlace(const CompositeJob& a, const CompositeJob& b)
{
    return IsSame(a.chunks, b.chunks) && a.x == b.x && a.y == b.y && a.width == b.width &&
           a.height == b.height;
}

/// Multiples of 4, so that targets of half the size have whole texels, too.
int Reduce(int side, float scale)
{
    const int reduced = int(scale * float(side));
    return reduced >= 4 ? reduced & ~3 : std::max(reduced, 1);
}
}

void Packer::Reset()
{
    mQuadrants.clear();
    mPacked.clear();
}

void Packer::Pack(const std::vector<AreaRequest>& requests, Size primary, Size secondary,
                  std::vector<CompositeJob>& toDraw, std::vector<CompositeJob>& kept)
{
    const auto first = requests.begin(), rest = first + ptrdiff_t(std::min(requests.size(), QuadrantCount));
    const int width = primary.width / 2, height = primary.height / 2;

    std::vector<CompositeJob> quadrants;
    std::vector<const AreaRequest*> newcomers;
    for (auto request = first; request != rest; ++request)
    {
        const auto known = std::find_if(mQuadrants.begin(), mQuadrants.end(), [&](const CompositeJob& job) {
            return IsSame(job.chunks, request->chunks);
        });
        if (known == mQuadrants.end())
        {
            newcomers.push_back(&*request);
            continue;
        }
        quadrants.push_back(*known);
        quadrants.back().wantedWidth = request->width;
        kept.push_back(quadrants.back());
    }
    for (const AreaRequest* request : newcomers)
    {
        for (int i = 0; i < int(QuadrantCount); ++i)
        {
            const CompositeJob job{request->chunks, 0,      i % 2 * width, i / 2 * height,
                                   width,           height, request->width};
            if (std::none_of(quadrants.begin(), quadrants.end(),
                             [&](const CompositeJob& taken) { return taken.x == job.x && taken.y == job.y; }))
            {
                quadrants.push_back(job);
                toDraw.push_back(job);
                break;
            }
        }
    }
    mQuadrants = std::move(quadrants);

    const std::vector<AreaRequest> others(rest, requests.end());
    mScale = 1;
    while (!PackAt(mScale, others, secondary) && mScale > 0.01f)
    {
        mScale *= 0.9f;
    }
    const bool isSame =
        std::equal(mAttempt.begin(), mAttempt.end(), mPacked.begin(), mPacked.end(), IsSamePlace);
    std::vector<CompositeJob>& out = isSame ? kept : toDraw;
    out.insert(out.end(), mAttempt.begin(), mAttempt.end());
    mPacked = mAttempt;
}

bool Packer::PackAt(float scale, const std::vector<AreaRequest>& requests, Size secondary)
{
    mAttempt.clear();
    mRectPacker.Reset(secondary.width, secondary.height);
    for (const AreaRequest& request : requests)
    {
        const int width = Reduce(request.width, scale), height = Reduce(request.height, scale);
        const auto place = mRectPacker.Insert(width, height);
        if (!place)
        {
            mAttempt.clear();
            return false;
        }
        mAttempt.push_back({request.chunks, 1, place->x, place->y, width, height, request.width});
    }
    return true;
}
}
