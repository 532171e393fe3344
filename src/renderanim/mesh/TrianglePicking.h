#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "kits/calc/Types.h"

namespace sp
{
class IndexSet;
class VertexSet;
}

namespace ra
{
class Mesh;
class MeshInstance;
struct MeshPoseContext;

struct TriangleHit
{
    float t;       // along the ray
    float u, v, w; // the weights of the corners 1, 2 and 0
};

/// Only from the front, where (p1 - p0) x (p2 - p0) points.
std::optional<TriangleHit> IntersectRayTriangle(const MathPrim::Rayf& ray, const Math::Vector3f& p0,
                                                const Math::Vector3f& p1, const Math::Vector3f& p2);

/// False passes a triangle over.
using TriangleFilter = bool (*)(const sp::VertexSet& vertices, const uint16_t (&indices)[3],
                                const Math::Vector3f (&positions)[3]);

// `best` is the square of t of the nearest hit so far. Both answer true, and write `hit` and `best`, only for
// a nearer one. The filter may be null.

/// The triangles as they are stored, standing at `transform`.
bool PickMeshTriangles(Math::Vector3f& hit, float& best, sp::VertexSet& vertices, sp::IndexSet& indices,
                       const MathPrim::Rayf& ray, TriangleFilter filter, const Math::Matrix43f& transform);

/// The given triangles, or without a list all, as the pose has moved them. Never a mesh of one triangle.
bool PickPosedTriangles(Math::Vector3f& hit, float& best, Mesh& mesh, MeshInstance& instance,
                        sp::VertexSet& vertices, sp::IndexSet& indices, const MeshPoseContext& context,
                        const MathPrim::Rayf& ray, std::optional<std::span<const uint16_t>> triangles,
                        TriangleFilter filter);

/// Room for the posed positions of the largest mesh, so that picking never allocates; and its end.
void ReservePosedPositionScratch();
void ReleasePosedPositionScratch();

Math::Vector3f ClosestPointOnTriangle(const Math::Vector3f& p, const Math::Vector3f& a,
                                      const Math::Vector3f& b, const Math::Vector3f& c);
bool SphereTouchesTriangle(const MathPrim::Spheref& sphere, const Math::Vector3f& a, const Math::Vector3f& b,
                           const Math::Vector3f& c);
}
