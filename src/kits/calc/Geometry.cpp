#include "kits/calc/Geometry.h"

#include "kits/calc/Vector.h"

#include <algorithm>
#include <cfloat>
#include <utility>

using Math::Cross;
using Math::Dot;
using Math::Vector2f;
using Math::Vector3f;

namespace MathPrim
{
namespace
{
/// Below this a line counts as parallel to a plane or triangle.
constexpr float Parallel = 1e-6f;

/// The corner of a box that three selectors name.
Vector3f Corner(const BoundingBox& box, const int32_t (&selectors)[3])
{
    return {selectors[0] ? box.max.x : box.min.x, selectors[1] ? box.max.y : box.min.y,
            selectors[2] ? box.max.z : box.min.z};
}

/// How far a coordinate lies outside -half to half.
float Outside(float coordinate, float half)
{
    return std::max(std::fabs(coordinate) - half, 0.0f);
}

float Square(float x)
{
    return x * x;
}

/// Half the length of a box's shadow on an axis of any length.
float Reach(const OBBf& box, const Vector3f& axis)
{
    return box.half.x * std::fabs(Dot(box.axes.row[0], axis)) +
           box.half.y * std::fabs(Dot(box.axes.row[1], axis)) +
           box.half.z * std::fabs(Dot(box.axes.row[2], axis));
}
}

bool Rect2i::Contains(int32_t x, int32_t y) const
{
    return xmin <= x && x <= xmax && ymin <= y && y <= ymax;
}

bool Rect2i::Overlaps(const Rect2i& other) const
{
    return other.ymin <= ymax && other.ymax >= ymin && other.xmin <= xmax && other.xmax >= xmin;
}

void Rect2i::ExtendByPoint(int32_t x, int32_t y)
{
    *this = {std::min(xmin, x), std::max(xmax, x), std::min(ymin, y), std::max(ymax, y)};
}

namespace Rect
{
bool Contains(const Rect2f& rect, const Vector2f& p)
{
    return rect.xmin <= p.x && p.x <= rect.xmax && rect.ymin <= p.y && p.y <= rect.ymax;
}

bool Overlaps(const Rect2f& a, const Rect2f& b)
{
    return b.ymin <= a.ymax && b.ymax >= a.ymin && b.xmin <= a.xmax && b.xmax >= a.xmin;
}

void ExtendByPoint(const Vector2f& p, Rect2f& rect)
{
    rect.xmin = std::min(rect.xmin, p.x);
    rect.xmax = std::max(rect.xmax, p.x);
    rect.ymin = std::min(rect.ymin, p.y);
    rect.ymax = std::max(rect.ymax, p.y);
}

void UnionWith(const Rect2f& a, Rect2f& b)
{
    ExtendByPoint({a.xmin, a.ymin}, b);
    ExtendByPoint({a.xmax, a.ymax}, b);
}

void IntersectWith(Rect2f& a, const Rect2f& b)
{
    a.xmin = std::max(a.xmin, b.xmin);
    a.xmax = std::min(a.xmax, b.xmax);
    a.ymin = std::max(a.ymin, b.ymin);
    a.ymax = std::min(a.ymax, b.ymax);
}

float ScaleByAspect(const Rect2f& rect, float x)
{
    return x * (rect.ymax - rect.ymin) / (rect.xmax - rect.xmin);
}
}

BoundingBox BoundingBox::Empty()
{
    return {{FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX}};
}

BoundingBox BoundingBox::FromPointList(const Vector3f* points, uint32_t count)
{
    BoundingBox box = Empty();
    for (uint32_t i = 0; i < count; ++i)
    {
        box.Merge({points[i], points[i]});
    }
    return box;
}

BoundingBox BoundingBox::FromPoints(const Vector3f (&points)[16])
{
    return FromPointList(points, 16);
}

BoundingBox BoundingBox::FromObb(const OBBf& box)
{
    Vector3f corners[8];
    ComputeBoxCorners(box, corners);
    return FromPointList(corners, 8);
}

BoundingBox& BoundingBox::Merge(const BoundingBox& other)
{
    min = {std::min(min.x, other.min.x), std::min(min.y, other.min.y), std::min(min.z, other.min.z)};
    max = {std::max(max.x, other.max.x), std::max(max.y, other.max.y), std::max(max.z, other.max.z)};
    return *this;
}

void Planef::UpdateCornerSelectors()
{
    const float n[] = {normal.x, normal.y, normal.z};
    for (int i = 0; i < 3; ++i)
    {
        positive[i] = n[i] > 0 ? 1 : 0;
        negative[i] = 1 - positive[i];
    }
}

bool Planef::IsBehind(const Vector3f& point) const
{
    return std::signbit(Dot(normal, point) + d);
}

int Planef::ClassifySphere(const Spheref& sphere) const
{
    const float distance = Dot(normal, sphere.centre) + d;
    return std::signbit(distance + sphere.radius) ? 1 : std::signbit(sphere.radius - distance) ? -1 : 0;
}

bool Planef::ClassifyBox(const BoundingBox& box, bool& fullyInside) const
{
    if (!BoxNotOutside(box))
    {
        return false;
    }
    fullyInside = IsBehind(Corner(box, positive));
    return true;
}

bool Planef::BoxNotOutside(const BoundingBox& box) const
{
    return IsBehind(Corner(box, negative));
}

Spheref SphereFromBox(const Vector3f& min, const Vector3f& max)
{
    const Vector3f half = (max - min) / 2;
    return {min + half, Math::Length(half)};
}

float BoxPointDistanceSq(const Vector3f& p, const BoundingBox& box)
{
    const auto outside = [](float c, float min, float max) {
        return c < min ? c - min : c > max ? c - max : 0;
    };
    return Square(outside(p.x, box.min.x, box.max.x)) + Square(outside(p.y, box.min.y, box.max.y)) +
           Square(outside(p.z, box.min.z, box.max.z));
}

void ComputeBoxCorners(const OBBf& box, Vector3f (&corners)[8])
{
    const Vector3f x = box.axes.row[0] * box.half.x, y = box.axes.row[1] * box.half.y,
                   z = box.axes.row[2] * box.half.z;
    for (int side = 0; side < 2; ++side)
    {
        const Vector3f face = side == 0 ? box.centre + x : box.centre - x;
        Vector3f* corner = corners + 4 * side;
        corner[0] = face + y + z;
        corner[1] = face + y - z;
        corner[2] = face - y - z;
        corner[3] = face - y + z;
    }
}

Vector3f TriangleNormal(const Trianglef& triangle)
{
    return Math::Normalize(Cross(triangle.e1, triangle.e2));
}

float TriangleArea2D(const Triangle2f& triangle)
{
    return std::fabs(Cross(triangle.e1, triangle.e2)) / 2;
}

bool PointInTriangle2D(const Triangle2f& triangle, const Vector2f& p)
{
    const Vector2f a = triangle.p0 - p, b = a + triangle.e1, c = a + triangle.e2;
    const float parts = std::fabs(Cross(a, b)) + std::fabs(Cross(b, c)) + std::fabs(Cross(c, a));
    return parts / 2 < TriangleArea2D(triangle) + 0.001f;
}

bool ClipTest(float p, float q, float& t0, float& t1)
{
    if (p == 0)
    {
        return !(q > 0);
    }
    // a positive p sets a lower bound, a negative one an upper
    float& bound = p > 0 ? t0 : t1;
    const float opposite = p > 0 ? t1 : t0;
    if (opposite * p < q)
    {
        return false;
    }
    if (bound * p < q)
    {
        bound = q / p;
    }
    return true;
}

bool ClipSegment2D(const Vector2f& origin, const Vector2f& direction, const Vector2f& half, float& t0,
                   float& t1)
{
    const float old0 = t0, old1 = t1;
    return ClipTest(direction.x, -half.x - origin.x, t0, t1) &&
           ClipTest(-direction.x, origin.x - half.x, t0, t1) &&
           ClipTest(direction.y, -half.y - origin.y, t0, t1) &&
           ClipTest(-direction.y, origin.y - half.y, t0, t1) && (t0 != old0 || t1 != old1);
}

bool ClipSegment3D(const Vector3f& origin, const Vector3f& direction, const Vector3f& half, float& t0,
                   float& t1)
{
    return ClipTest(direction.x, -half.x - origin.x, t0, t1) &&
           ClipTest(-direction.x, origin.x - half.x, t0, t1) &&
           ClipTest(direction.y, -half.y - origin.y, t0, t1) &&
           ClipTest(-direction.y, origin.y - half.y, t0, t1) &&
           ClipTest(direction.z, -half.z - origin.z, t0, t1) &&
           ClipTest(-direction.z, origin.z - half.z, t0, t1);
}

bool IntersectSegmentObb2(const OBB2f& box, const Segment2f& segment, Vector2f& hit)
{
    const Vector2f offset = segment.origin - box.centre;
    float t0 = 0, t1 = 1;
    if (!ClipSegment2D({Dot(offset, box.axis0), Dot(offset, box.axis1)},
                       {Dot(segment.direction, box.axis0), Dot(segment.direction, box.axis1)}, box.half, t0,
                       t1))
    {
        return false;
    }
    hit = segment.origin + segment.direction * (t0 > 0 ? t0 : t1);
    return true;
}

bool IntersectRayRect(const Rect2f& rect, const Ray2f& ray, uint32_t& count, Vector2f (&points)[2])
{
    const Vector2f half{(rect.xmax - rect.xmin) / 2, (rect.ymax - rect.ymin) / 2};
    const Vector2f centre{rect.xmin + half.x, rect.ymin + half.y};
    float t0 = 0, t1 = FLT_MAX;
    count = 0;
    if (!ClipSegment2D(ray.origin - centre, ray.direction, half, t0, t1))
    {
        return false;
    }
    if (t0 > 0)
    {
        points[count++] = ray.origin + ray.direction * t0;
    }
    points[count++] = ray.origin + ray.direction * t1;
    return true;
}

bool IntersectSegmentBox(const BoundingBox& box, const Segmentf& segment, float& t)
{
    const Vector3f half = (box.max - box.min) / 2;
    float t1 = 1;
    t = 0;
    return ClipSegment3D(segment.origin - (box.min + half), segment.direction, half, t, t1);
}

bool IntersectRayPlane(const Segmentf& segment, const Planef& plane, Vector3f& hit)
{
    const float denominator = Dot(plane.normal, segment.direction);
    const float t = -(Dot(plane.normal, segment.origin) + plane.d) / denominator;
    if (std::fabs(denominator) < Parallel || !(t >= 0 && t <= 1))
    {
        return false;
    }
    hit = segment.origin + segment.direction * t;
    return true;
}

bool IntersectLinePlane(const Rayf& ray, const Planef& plane, Vector3f& hit)
{
    const float denominator = Dot(plane.normal, ray.direction);
    const float t = -(Dot(plane.normal, ray.origin) + plane.d) / denominator;
    if (std::fabs(denominator) < 5e-5f || !(t >= 0))
    {
        return false;
    }
    hit = ray.origin + ray.direction * t;
    return true;
}

bool IntersectRayBox(const OBBf& box, const Rayf& ray, Vector3f& hit)
{
    const Vector3f toCentre = box.centre - ray.origin;
    const float half[] = {box.half.x, box.half.y, box.half.z};
    float enter = -FLT_MAX, leave = FLT_MAX;
    for (int i = 0; i < 3; ++i)
    {
        const float distance = Dot(box.axes.row[i], toCentre);
        const float speed = Dot(box.axes.row[i], ray.direction);
        if (std::fabs(speed) < Parallel)
        {
            if (std::fabs(distance) > half[i])
            {
                return false;
            }
            continue;
        }
        const auto [first, second] =
            std::minmax({(distance - half[i]) / speed, (distance + half[i]) / speed});
        enter = std::max(enter, first);
        leave = std::min(leave, second);
        if (leave < enter || leave < 0)
        {
            return false;
        }
    }
    hit = ray.origin + ray.direction * (enter > 0 ? enter : leave);
    return true;
}

bool IntersectRayAabb(const Vector3f& min, const Vector3f& max, const Rayf& ray, Vector3f& hit)
{
    return IntersectRayBox(OBB::FromMinMax(min, max), ray, hit);
}

bool IntersectRayTriangle(const Trianglef& triangle, const Rayf& ray, Vector3f& hit)
{
    const Vector3f pvec = Cross(ray.direction, triangle.e2);
    const float determinant = Dot(triangle.e1, pvec);
    if (determinant > -Parallel && determinant < Parallel)
    {
        return false;
    }
    const Vector3f offset = ray.origin - triangle.p0;
    const float u = Dot(offset, pvec) / determinant;
    if (u < 0 || u > 1)
    {
        return false;
    }
    const Vector3f qvec = Cross(offset, triangle.e1);
    const float v = Dot(ray.direction, qvec) / determinant;
    const float t = Dot(triangle.e2, qvec) / determinant;
    if (v < 0 || u + v > 1 || t < 0)
    {
        return false;
    }
    hit = ray.origin + ray.direction * t;
    return true;
}

bool IntersectRayTriangleFront(const Trianglef& triangle, const Rayf& ray, Vector3f& hit)
{
    return Dot(TriangleNormal(triangle), ray.direction) < 0 && IntersectRayTriangle(triangle, ray, hit);
}

bool IntersectSphereBox(const Spheref& sphere, const BoundingBox& box)
{
    return BoxPointDistanceSq(sphere.centre, box) <= Square(sphere.radius);
}

bool IntersectObbSphere(const OBBf& box, const Spheref& sphere)
{
    const Vector3f offset = sphere.centre - box.centre;
    return Square(Outside(Dot(offset, box.axes.row[0]), box.half.x)) +
               Square(Outside(Dot(offset, box.axes.row[1]), box.half.y)) +
               Square(Outside(Dot(offset, box.axes.row[2]), box.half.z)) <=
           Square(sphere.radius);
}

bool IntersectObbObb(const OBBf& a, const OBBf& b)
{
    const Vector3f offset = b.centre - a.centre;
    // parallel edges give an axis of no length, which separates nothing
    const auto separates = [&](const Vector3f& axis) {
        return std::fabs(Dot(offset, axis)) > Reach(a, axis) + Reach(b, axis);
    };
    for (int i = 0; i < 3; ++i)
    {
        if (separates(a.axes.row[i]) || separates(b.axes.row[i]))
        {
            return false;
        }
    }
    for (const Vector3f& edgeOfA : a.axes.row)
    {
        for (const Vector3f& edgeOfB : b.axes.row)
        {
            if (separates(Cross(edgeOfA, edgeOfB)))
            {
                return false;
            }
        }
    }
    return true;
}

namespace OBB2
{
bool ContainsPoint(const OBB2f& box, const Vector2f& p)
{
    const Vector2f offset = p - box.centre;
    return std::fabs(Dot(offset, box.axis0)) <= box.half.x && std::fabs(Dot(offset, box.axis1)) <= box.half.y;
}
}
}

namespace OBB
{
MathPrim::OBBf FromMinMax(const Vector3f& min, const Vector3f& max)
{
    return {(min + max) / 2, (max - min) / 2, Math::Identity3};
}

void Transform(MathPrim::OBBf& box, const Math::Matrix43f& m)
{
    for (Vector3f& axis : box.axes.row)
    {
        axis = MathPrim::RotateVector(axis, m);
    }
    box.centre = MathPrim::TransformPoint(box.centre, m);
}
}
