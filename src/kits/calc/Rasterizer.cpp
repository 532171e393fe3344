#include "kits/calc/Rasterizer.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace MathAlgo
{
namespace
{
/// A quantity that changes evenly over the grid.
struct Slope
{
    double atOrigin, perX, perY;

    double At(double x, double y) const { return atOrigin + perX * x + perY * y; }
};

/// x of the edge between two vertices on a scanline.
double EdgeAt(const RasterVertex& top, const RasterVertex& bottom, double y)
{
    const double height = double(bottom.y) - top.y;
    return height > 0 ? top.x + (y - top.y) * (double(bottom.x) - top.x) / height : top.x;
}

/// The first whole number from a limit on, kept within [least, most].
int64_t FirstFrom(double limit, int64_t least, int64_t most)
{
    return int64_t(std::clamp(std::ceil(limit), double(least), double(most)));
}
}

void Rasterizer::RasterizeTriangle(const RasterVertex (&v)[3])
{
    const double x1 = double(v[1].x) - v[0].x, y1 = double(v[1].y) - v[0].y;
    const double x2 = double(v[2].x) - v[0].x, y2 = double(v[2].y) - v[0].y;
    const double area = x1 * y2 - x2 * y1;
    if (!(area > 0 && std::isfinite(area)) || xMin > xMax || yMin > yMax)
    {
        return;
    }
    const auto slope = [&](double q0, double q1, double q2) {
        const double perX = ((q1 - q0) * y2 - (q2 - q0) * y1) / area;
        const double perY = ((q2 - q0) * x1 - (q1 - q0) * x2) / area;
        return Slope{q0 - perX * v[0].x - perY * v[0].y, perX, perY};
    };
    // divided by w, everything changes evenly
    const double q0 = 1.0 / v[0].w, q1 = 1.0 / v[1].w, q2 = 1.0 / v[2].w;
    const Slope q = slope(q0, q1, q2);
    const Slope a = slope(v[0].a * q0, v[1].a * q1, v[2].a * q2);
    const Slope b = slope(v[0].b * q0, v[1].b * q1, v[2].b * q2);

    int order[] = {0, 1, 2};
    std::stable_sort(order, order + 3, [&v](int i, int j) { return v[i].y < v[j].y; });
    const RasterVertex &top = v[order[0]], &middle = v[order[1]], &bottom = v[order[2]];
    const bool middleIsRight = order[1] == (order[0] + 1) % 3;

    const int64_t lastRow = FirstFrom(bottom.y, yMin, int64_t(yMax) + 1);
    for (int64_t y = FirstFrom(top.y, yMin, int64_t(yMax) + 1); y < lastRow; ++y)
    {
        const double row = double(y);
        double left = EdgeAt(top, bottom, row);
        double right = row < middle.y ? EdgeAt(top, middle, row) : EdgeAt(middle, bottom, row);
        if (!middleIsRight)
        {
            std::swap(left, right);
        }
        const int64_t end = FirstFrom(right, xMin, int64_t(xMax) + 1);
        for (int64_t x = FirstFrom(left, xMin, int64_t(xMax) + 1); x < end; ++x)
        {
            const double column = double(x), w = 1 / q.At(column, row);
            Plot(int32_t(x), int32_t(y), float(a.At(column, row) * w), float(b.At(column, row) * w));
        }
    }
}

void BitGrid::Resize(uint32_t width, uint32_t height)
{
    mWidth = width;
    mHeight = height;
    mWords.assign(size_t(GetWordsPerRow()) * height, 0);
}
}
