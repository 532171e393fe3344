#pragma once

#include <span>

#include "kits/calc/Types.h"
#include "terrain/paint/pages/MaterialPackSet.h"
#include "terrain/paint/pages/VertexRangePool.h"

namespace Dirt::TT
{
/// A corner of a splat or a strip.
struct LayerVertex
{
    /// Without gloss and bumps there are no second coordinates and no axes.
    static sp::VertexSet::ComponentList GetComponents(bool specular);

    /// Into the first vertex set of a range of that size, with the coordinates carried onto the pages.
    static void Write(std::span<const LayerVertex> vertices, const MaterialPackSet::Placement& placement,
                      const VertexRangePool& pool, int range);

    Math::Vector2f position; // the world's x and z
    Math::Vector2f uv;       // 0 to 1 on its own texture
    MathPrim::PackedColour colour;
    Math::Vector2f axisA, axisB; // turn the texture's bumps into the world's directions
};
}
