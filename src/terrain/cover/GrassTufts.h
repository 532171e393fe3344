#pragma once

#include <array>

#include "kits/calc/Types.h"

class Random;

namespace Dirt
{
/// Three crossing quads, one unit wide, that stand on the origin.
struct GrassTuft
{
    struct Quad
    {
        Math::Vector3f left, right; // the lower corners
        Math::Vector3f up, normal;  // of unit length
    };

    std::array<Quad, 3> quads;
    Math::Vector3f offset; // from its cell
};

/// Template 0 leans and template 1 stands upright; each comes turned in eight ways.
class GrassTufts
{
public:
    static constexpr int Templates = 2, Orientations = 8;

    explicit GrassTufts(Random& random);

    const GrassTuft& Get(int mesh, int orientation) const
    {
        return mTufts[size_t(mesh)][size_t(orientation)];
    }

private:
    std::array<std::array<GrassTuft, Orientations>, Templates> mTufts;
};
}
