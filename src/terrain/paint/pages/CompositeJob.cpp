#include "terrain/paint/pages/CompositeJob.h"

namespace Dirt::TT
{
MathPrim::Rect2f GetWorldWindow(const CompositeJob& job, const Math::Vector2f& worldSize)
{
    const auto [width, depth] = worldSize;
    return {job.covered.xmin * width - width / 2, job.covered.xmax * width - width / 2,
            job.covered.ymin * depth - depth / 2, job.covered.ymax * depth - depth / 2};
}

Math::Vector4f GetWindowOffsetScale(const MathPrim::Rect2f& window)
{
    return {-(window.xmin + window.xmax) / 2, -(window.ymin + window.ymax) / 2,
            2 / (window.xmax - window.xmin), -2 / (window.ymax - window.ymin)};
}

MathPrim::Rect2f GetChunkPart(const MathPrim::Rect2f& whole, const MathPrim::Rect2i& area, int column,
                              int row)
{
    const float width = (whole.xmax - whole.xmin) / float(area.xmax - area.xmin + 1);
    const float height = (whole.ymax - whole.ymin) / float(area.ymax - area.ymin + 1);
    const float x = float(column - area.xmin), y = float(row - area.ymin);
    return {whole.xmin + x * width, whole.xmin + (x + 1) * width, whole.ymin + y * height,
            whole.ymin + (y + 1) * height};
}
}
