#pragma once

#include "kits/calc/Types.h"

#include <cstdint>

/// A grid of heights around the origin, by its measures alone.
struct HeightFieldLayout
{
    uint32_t width, height; // in grid points
    float cellSize;

    /// Ground position (x, z) of a grid point.
    Math::Vector2f GridToWorld(float gridX, float gridZ) const;
};

namespace TerrainTriangle
{
struct Vertex
{
    int32_t gridX, gridZ;
    float height;
};

MathPrim::Trianglef FromGrid(const Vertex (&vertices)[3], const HeightFieldLayout& field);

/// Height of the triangle's plane at a ground position (x, z), 0 for an upright one, and its normal of any
/// length.
float HeightAt(const MathPrim::Trianglef& triangle, const Math::Vector2f& ground, Math::Vector3f& normal);
}

/// The ground as it is drawn: a quadtree of square patches, each a fan of triangles around its centre.
namespace PatchTree
{
struct Patch
{
    int32_t centreX, centreZ; // in grid points
    uint8_t level;            // 0 at the root, larger in every child
    uint8_t splitEdges;       // bits 0 to 3: the edge towards +z, +x, -z, -x has a vertex in its middle
    float heights[9];         // at centre + half size * (dx, dz): element 3 * (dx + 1) + dz + 1
    MathPrim::Rect2f bounds;  // on the ground, x and z
    const Patch* children[4]; // null where there is none
};

// Quarters of a patch, by their corner: (+x, -z), (+x, +z), (-x, +z), (-x, -z).
inline constexpr uint32_t AllQuadrants = 15;

/// The result is the number of triangles. Halves of split edges outside the quadrants are left out.
int BuildFan(const Patch& patch, const HeightFieldLayout& field, uint32_t quadrants,
             MathPrim::Trianglef (&triangles)[8]);

/// Border included, whichever way round the triangle is given.
bool PointInTriangle(const MathPrim::Trianglef& triangle, const Math::Vector2f& ground);

/// Height of the drawn ground, and its normal, upwards and of any length. False outside the patch.
bool QueryHeight(const Patch* patch, const HeightFieldLayout& field, const Math::Vector2f& ground,
                 float& height, Math::Vector3f* normal = nullptr);
}
