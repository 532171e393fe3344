/*
 * Tells whether a ray from a point meets one of a model's triangles within a given reach. The
 * constructor gathers the triangles that cast shade, and Split sorts them in place into a tree of
 * boxes whose leaves each hold a run of mTriangles. IsBlocked walks that tree with a stack of its
 * own and stops at the first hit, in whatever order it comes.
 */
#include "tools/makedata/modeller/Occluders.h"

namespace Modeller
{
namespace
{
Vector3f GetLower(const Vector3f& a, const Vector3f& b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}

Vector3f GetUpper(const Vector3f& a, const Vector3f& b)
{
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}

struct Extent
{
    // Starts inside out, so that the first point added sets both corners.
    Vector3f min{1e9f, 1e9f, 1e9f}, max{-1e9f, -1e9f, -1e9f};

    void Add(const MathPrim::Trianglef& triangle)
    {
        for (const Vector3f& point : {triangle.p0, triangle.p0 + triangle.e1, triangle.p0 + triangle.e2})
        {
            min = GetLower(min, point);
            max = GetUpper(max, point);
        }
    }

    float GetSurface() const
    {
        const Vector3f size = max - min;
        return size.x * size.y + size.y * size.z + size.z * size.x;
    }
};

bool IsHit(const MathPrim::Trianglef& triangle, const Vector3f& from, const Vector3f& direction, float reach)
{
    const Vector3f across = Math::Cross(direction, triangle.e2), offset = from - triangle.p0;
    // For a ray parallel to the triangle this is infinite, and u becomes infinite or not a number;
    // the negated test below turns away both.
    const float scale = 1 / Math::Dot(triangle.e1, across), u = Math::Dot(offset, across) * scale;
    if (!(u >= 0 && u <= 1))
    {
        return false;
    }
    const Vector3f other = Math::Cross(offset, triangle.e1);
    const float v = Math::Dot(direction, other) * scale, distance = Math::Dot(triangle.e2, other) * scale;
    return v >= 0 && u + v <= 1 && distance > 0 && distance < reach;
}

/// Sorts the triangles along the axis where a cut leaves the smallest boxes; gives the place of the cut.
size_t SortForCut(std::span<MathPrim::Trianglef> triangles)
{
    const auto sortAlong = [&](const Vector3f& axis) {
        std::stable_sort(triangles.begin(), triangles.end(), [&](const auto& a, const auto& b) {
            // Three times the centroid, which gives the same order as the centroid itself.
            return Math::Dot(a.p0 * 3 + a.e1 + a.e2, axis) < Math::Dot(b.p0 * 3 + b.e1 + b.e2, axis);
        });
    };
    float least = 1e30f;
    size_t cut = triangles.size() / 2;
    Vector3f bestAxis{1, 0, 0};
    // A cut costs each side's surface times its number of triangles. The sides behind are summed
    // from the end first, so that one pass forward can compare the cuts.
    std::vector<float> costBehind(triangles.size());
    for (const Vector3f& axis : Math::Identity3.row)
    {
        sortAlong(axis);
        Extent before, behind;
        for (size_t i = triangles.size(); i-- > 0;)
        {
            behind.Add(triangles[i]);
            costBehind[i] = behind.GetSurface() * float(triangles.size() - i);
        }
        for (size_t i = 1; i < triangles.size(); ++i)
        {
            before.Add(triangles[i - 1]);
            const float cost = before.GetSurface() * float(i) + costBehind[i];
            // bounds the depth
            const bool isLopsided = std::min(i, triangles.size() - i) * 8 < triangles.size();
            // Each side keeps at least an eighth: of 40 triangles, cuts from 5 to 35 qualify.
            if (cost < least && !isLopsided)
            {
                std::tie(least, cut, bestAxis) = std::tuple(cost, i, axis);
            }
        }
    }
    // The loop leaves the triangles sorted along the last axis, which needn't be the best.
    sortAlong(bestAxis);
    return cut;
}
}

Occluders::Occluders(std::span<const Shape> shapes, bool standsOnGround) : mStandsOnGround(standsOnGround)
{
    for (const Shape& shape : shapes)
    {
        const Solid& solid = shape.levels[0];
        const bool isCard = !shape.picture.empty() && solid.triangles[0].isRolled;
        if (shape.fate == Shape::Rubble || shape.look > 1 || isCard)
        {
            continue;
        }
        for (const Solid::Triangle& triangle : solid.triangles)
        {
            const Vector3f& first = solid.points[triangle.corners[0].point];
            mTriangles.push_back({first, solid.points[triangle.corners[1].point] - first,
                                  solid.points[triangle.corners[2].point] - first});
        }
    }
    if (!mTriangles.empty())
    {
        Split(0, uint32_t(mTriangles.size()));
    }
}

void Occluders::Split(uint32_t first, uint32_t count)
{
    const std::span triangles(&mTriangles[first], count);
    Extent extent;
    for (const MathPrim::Trianglef& triangle : triangles)
    {
        extent.Add(triangle);
    }
    // An index, not a reference, because the calls below add nodes and may move the array.
    const size_t node = mNodes.size();
    mNodes.push_back({extent.min, extent.max, first, count});
    // A cut leaves triangles on both sides, so no leaf has a count of 0. The second child's index
    // is known only once the first child's whole branch is stored.
    if (count > 3)
    {
        const uint32_t cut = uint32_t(SortForCut(triangles));
        Split(first, cut);
        mNodes[node].first = uint32_t(mNodes.size());
        mNodes[node].count = 0;
        Split(first + cut, count - cut);
    }
}

bool Occluders::IsBlocked(const Vector3f& from, const Vector3f& direction, float reach) const
{
    // the ground sends some light back
    if (mStandsOnGround && !IsBuried(from) && std::max(from.y, 0.0f) + direction.y * reach * 0.6f < 0)
    {
        // The height is taken at 0.6 of the reach: from a height of 1 with a reach of 5,
        // directions with y below -1/3 end here.
        return true;
    }
    // A component of 0 gives infinity, so a ray that runs beside a box gets two equal infinities
    // on that axis and misses it.
    const Vector3f inverse{1 / direction.x, 1 / direction.y, 1 / direction.z};
    const auto toDistances = [&](const Vector3f& p) {
        return Vector3f{(p.x - from.x) * inverse.x, (p.y - from.y) * inverse.y, (p.z - from.z) * inverse.z};
    };
    uint32_t waiting[128] = {0};
    for (int count = mNodes.empty() ? 0 : 1; count > 0;)
    {
        const uint32_t index = waiting[--count];
        const Node& node = mNodes[index];
        const Vector3f a = toDistances(node.min), b = toDistances(node.max);
        const Vector3f enter = GetLower(a, b), leave = GetUpper(a, b);
        if (std::max({enter.x, enter.y, enter.z, 0.0f}) > std::min({leave.x, leave.y, leave.z, reach}))
        {
            continue;
        }
        if (node.count == 0)
        {
            // The child pushed last is visited first. Each level leaves at most one node waiting,
            // so the limit on depth in SortForCut also limits how full the array gets.
            waiting[count++] = node.first;
            waiting[count++] = index + 1;
        }
        for (uint32_t i = 0; i < node.count; ++i)
        {
            if (IsHit(mTriangles[node.first + i], from, direction, reach))
            {
                return true;
            }
        }
    }
    return false;
}

Vector3f Occluders::GetRay(const Vector3f& normal, int number, int count)
{
    constexpr float goldenAngle = 2.3999632f;
    // none grazes the surface
    const float outwards = std::sqrt((float(number) + 0.5f) / float(count) * 0.94f);
    const Vector3f side = Math::Normalize(
        Math::Cross(normal, std::abs(normal.y) < 0.9f ? Vector3f{0, 1, 0} : Vector3f{1, 0, 0}));
    const float angle = goldenAngle * float(number) + 0.3f;
    // The root in `outwards` spreads the rays evenly over a disc, which favours directions near
    // the normal. Of 16 rays the last goes 0.954 outwards and still 0.299 along the normal.
    return (side * std::cos(angle) + Math::Cross(normal, side) * std::sin(angle)) * outwards +
           normal * std::sqrt(1 - outwards * outwards);
}
}
