#include "terrain/paint/CompositeJob.h"

#include <algorithm>
#include <cmath>

namespace Dirt::TT
{
namespace
{
struct Line
{
    int from, to;     // texels
    float start, end; // of the chunk
};

/// Along one side. Texels belong to the chunk in which their centres lie.
Line FindLine(int chunk, int first, int last, int chunksOnGround, int size, float passScale, float margin)
{
    const float count = float(last - first + 1), inner = float(size) - 2 * margin;
    const auto findEdge = [&](int c) {
        return int(std::lround((margin + float(c - first) / count * inner) * passScale));
    };
    constexpr int overhang = 2; // beyond the ground nobody paints, but filtering looks there
    const int end = int(float(size) * passScale);
    int from = chunk == first ? 0 : findEdge(chunk), to = chunk == last ? end : findEdge(chunk + 1);
    from = chunk == 0 ? std::max(from - overhang, 0) : from;
    to = chunk == chunksOnGround - 1 ? std::min(to + overhang, end) : to;

    const auto toChunk = [&](int texel) {
        return (float(texel) / passScale - margin) / inner * count - float(chunk - first);
    };
    return {from, to, toChunk(from), toChunk(to)};
}
}

CompositeJob::Transform CompositeJob::GetTransform(int targetWidth, int targetHeight, float margin) const
{
    return {(float(x) + margin) / float(targetWidth), (float(y) + margin) / float(targetHeight),
            (float(width) - 2 * margin) / float(targetWidth),
            (float(height) - 2 * margin) / float(targetHeight)};
}

bool CompositeJob::Covers(const MathPrim::Rect2i& other, const GroundGrid& grid) const
{
    return chunks.xmin <= std::max(other.xmin, 0) && chunks.xmax >= std::min(other.xmax, grid.columns - 1) &&
           chunks.ymin <= std::max(other.ymin, 0) && chunks.ymax >= std::min(other.ymax, grid.rows - 1);
}

CompositePatch FindPatch(const CompositeJob& job, int column, int row, const GroundGrid& grid,
                         float passScale, float margin)
{
    const Line u =
        FindLine(column, job.chunks.xmin, job.chunks.xmax, grid.columns, job.width, passScale, margin);
    const Line v = FindLine(row, job.chunks.ymin, job.chunks.ymax, grid.rows, job.height, passScale, margin);
    const int left = int(float(job.x) * passScale), top = int(float(job.y) * passScale);
    return {{left + u.from, left + u.to, top + v.from, top + v.to}, u.start, u.end, v.start, v.end};
}
}
