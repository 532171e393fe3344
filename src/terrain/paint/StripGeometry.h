#pragma once

#include <string>
#include <vector>

#include "terrain/paint/LayerVertex.h"
#include "terrain/paint/StripSpline.h"

namespace Dirt::TT
{
struct ColourKey
{
    float position; // 0 at the start of the strip, 1 at its end
    MathPrim::PackedColour colour;
    bool operator==(const ColourKey&) const = default;
};
using ColourGradient = std::vector<ColourKey>;

/// Magenta without keys; beyond the first and the last key, theirs.
MathPrim::PackedColour ColourAt(const ColourGradient& gradient, float position);

/// What is saved and cloned of a strip.
struct StripDescription
{
    int32_t id;
    std::string texture; // below the texture folder
    StripSpline spline;
    float tiling = 1;   // texels of the texture a world unit, along the strip
    int32_t order = 0;  // higher ones lie on top
    uint32_t flags = 0; // MarkExcluded, MarkHidden
    ColourGradient colours{{0, 0xFFFFFFFF}, {1, 0xFFFFFFFF}};
    bool flipAcross = false, flipAlong = false;
};

/// The left and the right vertex of each sample along the strip; u runs across it and v along it. Where the
/// texture begins again there are two samples, and none on straight, evenly coloured stretches.
///
/// The texture's size is in pixels, 0 when there is none.
std::vector<LayerVertex> BuildStripVertices(const StripDescription& strip, uint32_t textureWidth,
                                            uint32_t textureHeight);
}
