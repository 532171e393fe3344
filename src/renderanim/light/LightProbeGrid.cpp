/*
 * Blends the light at a place from the four probes at the corners of its ground cell. Each axis
 * first becomes a cell and a share across it, held within the grid, and the shares then weigh the
 * corners.
 */
#include "renderanim/light/LightProbeGrid.h"

#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"

namespace ra
{
namespace
{
struct PlaceInCell
{
    int cell;
    float share; // of the way across it
};

PlaceInCell FindProbeCell(float value, float low, float high, int cells)
{
    const float along = (value - low) / (high - low) * float(cells);
    const float inside = along > 0 ? std::min(along, float(cells)) : 0;
    // The far edge counts as the end of the last cell, so that a next probe exists: with 4 cells
    // from 0 to 8, a value of 8 gives cell 3, share 1.
    const int cell = std::min(int(inside), cells - 1);
    return {cell, inside - float(cell)};
}
}

LightProbeGrid::LightProbeGrid(const MathPrim::Rect2f& bounds, int cellsX, int cellsZ,
                               std::vector<Probe> probes)
    : mBounds(bounds), mCellsX(cellsX), mCellsZ(cellsZ), mProbes(std::move(probes))
{
    Assert(cellsX > 0 && cellsZ > 0 && mProbes.size() == size_t(cellsX + 1) * size_t(cellsZ + 1));
}

void LightProbeGrid::GetHarmonics(const Math::Vector3f& place, Math::Vector3f (&out)[9]) const
{
    const auto [x, u] = FindProbeCell(place.x, mBounds.xmin, mBounds.xmax, mCellsX);
    const auto [z, v] = FindProbeCell(place.z, mBounds.ymin, mBounds.ymax, mCellsZ);
    const Probe* near = &mProbes[size_t(z * (mCellsX + 1) + x)];
    const Probe* far = near + mCellsX + 1;
    for (size_t i = 0; i < std::size(out); ++i)
    {
        out[i] =
            (near[0][i] * (1 - u) + near[1][i] * u) * (1 - v) + (far[0][i] * (1 - u) + far[1][i] * u) * v;
    }
}
}
