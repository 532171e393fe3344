#include "renderanim/mesh/TrianglePicking.h"

#include <cmath>
#include <vector>

#include "kits/calc/Vector.h"
#include "renderanim/mesh/Mesh.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
constexpr size_t PosedScratchSize = 65535; // positions

/// Below this a triangle is too small to tell its regions apart, and a corner stands for it.
constexpr float SmallestRegionDivisor = 0.001f;

std::vector<Math::Vector3f>& GetPosedScratch()
{
    static std::vector<Math::Vector3f> positions;
    return positions;
}

/// The t of the nearest hit that beats `best`.
template<class Positions>
std::optional<float> PickNearest(float& best, const sp::VertexSet& vertices, const Positions& positions,
                                 std::span<const uint16_t> indices, const MathPrim::Rayf& ray,
                                 TriangleFilter filter)
{
    std::optional<float> nearest;
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
    {
        const uint16_t corners[3] = {indices[i], indices[i + 1], indices[i + 2]};
        const Math::Vector3f points[3] = {positions[corners[0]], positions[corners[1]],
                                          positions[corners[2]]};
        const std::optional<TriangleHit> hit = IntersectRayTriangle(ray, points[0], points[1], points[2]);
        if (hit && hit->t * hit->t < best && (!filter || filter(vertices, corners, points)))
        {
            best = hit->t * hit->t;
            nearest = hit->t;
        }
    }
    return nearest;
}
}

std::optional<TriangleHit> IntersectRayTriangle(const MathPrim::Rayf& ray, const Math::Vector3f& p0,
                                                const Math::Vector3f& p1, const Math::Vector3f& p2)
{
    const Math::Vector3f edge1 = p1 - p0, edge2 = p2 - p0, normal = Math::Cross(edge1, edge2);
    const Math::Vector3f back = -ray.direction;
    const float determinant = Math::Dot(back, normal);
    if (!(determinant > 0))
    {
        return {};
    }
    const Math::Vector3f start = ray.origin - p0;
    const float t = Math::Dot(start, normal);
    const float u = Math::Dot(back, Math::Cross(start, edge2));
    if (t < 0 || u < 0 || u > determinant)
    {
        return {};
    }
    const float v = Math::Dot(back, Math::Cross(edge1, start));
    if (v < 0 || u + v > determinant)
    {
        return {};
    }
    return TriangleHit{t / determinant, u / determinant, v / determinant,
                       1 - u / determinant - v / determinant};
}

bool PickMeshTriangles(Math::Vector3f& hit, float& best, sp::VertexSet& vertices, sp::IndexSet& indices,
                       const MathPrim::Rayf& ray, TriangleFilter filter, const Math::Matrix43f& transform)
{
    const VertexView<const Math::Vector3f> positions(vertices, sp::ComponentPosition);
    if (!positions)
    {
        return false;
    }
    const Math::Matrix43f inverse = Matrix43::InvertAffine(transform);
    const MathPrim::Rayf carried{MathPrim::TransformPoint(ray.origin, inverse),
                                 MathPrim::RotateVector(ray.direction, inverse)};
    const TriangleView all(indices);
    const std::optional<float> t = PickNearest(best, vertices, positions, all.GetIndices(), carried, filter);
    if (t)
    {
        hit = ray.origin + *t * ray.direction;
    }
    return t.has_value();
}

bool PickPosedTriangles(Math::Vector3f& hit, float& best, Mesh& mesh, MeshInstance& instance,
                        sp::VertexSet& vertices, sp::IndexSet& indices, const MeshPoseContext& context,
                        const MathPrim::Rayf& ray, std::optional<std::span<const uint16_t>> triangles,
                        TriangleFilter filter)
{
    std::vector<Math::Vector3f>& positions = GetPosedScratch();
    if (vertices.GetVertexCount() <= 3 || indices.GetCount() <= 3 || (triangles && triangles->empty()) ||
        !mesh.GetPosedPositions(context, instance, positions, true))
    {
        return false;
    }
    const TriangleView all(indices);
    const std::optional<float> t =
        PickNearest(best, vertices, positions, triangles.value_or(all.GetIndices()), ray, filter);
    if (t)
    {
        hit = ray.origin + *t * ray.direction;
    }
    return t.has_value();
}

void ReservePosedPositionScratch()
{
    GetPosedScratch().reserve(PosedScratchSize);
}

void ReleasePosedPositionScratch()
{
    std::vector<Math::Vector3f>().swap(GetPosedScratch());
}

Math::Vector3f ClosestPointOnTriangle(const Math::Vector3f& p, const Math::Vector3f& a,
                                      const Math::Vector3f& b, const Math::Vector3f& c)
{
    const auto along = [](const Math::Vector3f& from, const Math::Vector3f& way, float part, float whole) {
        return std::abs(whole) < SmallestRegionDivisor ? from : from + way * (part / whole);
    };
    const Math::Vector3f ab = b - a, ac = c - a;

    const float d1 = Math::Dot(ab, p - a), d2 = Math::Dot(ac, p - a);
    if (d1 <= 0 && d2 <= 0)
    {
        return a;
    }
    const float d3 = Math::Dot(ab, p - b), d4 = Math::Dot(ac, p - b);
    if (d3 >= 0 && d4 <= d3)
    {
        return b;
    }
    const float weightC = d1 * d4 - d3 * d2;
    if (weightC <= 0 && d1 >= 0 && d3 <= 0)
    {
        return along(a, ab, d1, d1 - d3);
    }
    const float d5 = Math::Dot(ab, p - c), d6 = Math::Dot(ac, p - c);
    if (d6 >= 0 && d5 <= d6)
    {
        return c;
    }
    const float weightB = d5 * d2 - d1 * d6;
    if (weightB <= 0 && d2 >= 0 && d6 <= 0)
    {
        return along(a, ac, d2, d2 - d6);
    }
    const float weightA = d3 * d6 - d5 * d4;
    if (weightA <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0)
    {
        return along(b, c - b, d4 - d3, (d4 - d3) + (d5 - d6));
    }
    return along(a, ab * weightB + ac * weightC, 1, weightA + weightB + weightC);
}

bool SphereTouchesTriangle(const MathPrim::Spheref& sphere, const Math::Vector3f& a, const Math::Vector3f& b,
                           const Math::Vector3f& c)
{
    return Math::LengthSquared(sphere.centre - ClosestPointOnTriangle(sphere.centre, a, b, c)) <=
           sphere.radius * sphere.radius;
}
}
