#pragma once

#include <vector>

#include "kits/calc/Types.h"

/// A texture's place on its page.
struct LineTexture
{
    float u, v, width, height;
};

/// Widens a line of points on the ground, the plane of x and z, into triangles. Segments join without a gap;
/// points that repeat the one before are passed over. Nothing comes of a line whose first two points are the
/// same.
void AppendThickLine(const MathPrim::Vertex* points, int count, float width, const LineTexture& texture,
                     std::vector<MathPrim::Vertex>& triangles);
