#pragma once

#include <array>
#include <vector>

#include "kits/calc/Types.h"

namespace ra
{
/// Light from all around, measured at the corners of equal cells over the ground. The program installs none;
/// see LightManager::SetHarmonicsSource.
class LightProbeGrid
{
public:
    using Probe = std::array<Math::Vector3f, 9>; // red, green and blue of each spherical harmonic

    /// bounds: x and z of the ground. probes: (cellsX + 1) * (cellsZ + 1), x running fastest.
    LightProbeGrid(const MathPrim::Rect2f& bounds, int cellsX, int cellsZ, std::vector<Probe> probes);

    /// Blended from the four probes around the place; beyond the bounds as at their edge.
    void GetHarmonics(const Math::Vector3f& place, Math::Vector3f (&out)[9]) const;

private:
    MathPrim::Rect2f mBounds;
    int mCellsX, mCellsZ;
    std::vector<Probe> mProbes;
};
}
