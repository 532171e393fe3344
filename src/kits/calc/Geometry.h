#pragma once

#include "kits/calc/Types.h"

/// Tests between the shapes of kits/calc/Types.h. What is written to an output counts only when the result is
/// true, and hit points are not touched otherwise. The frustum's tests stand in kits/calc/Camera.h.
namespace MathPrim
{
/// origin + t*direction for t from 0 to 1.
struct Segment2f
{
    Math::Vector2f origin, direction;
};

/// origin + t*direction for t >= 0.
struct Ray2f
{
    Math::Vector2f origin, direction;
};

/// Vertices p0, p0 + e1 and p0 + e2.
struct Triangle2f
{
    Math::Vector2f p0, e1, e2;
};

namespace Rect
{
bool Contains(const Rect2f& rect, const Math::Vector2f& p);

/// Touching counts.
bool Overlaps(const Rect2f& a, const Rect2f& b);

void ExtendByPoint(const Math::Vector2f& p, Rect2f& rect);

/// Grows b to cover a.
void UnionWith(const Rect2f& a, Rect2f& b);

/// a becomes what both share. Where they share nothing, a minimum ends up above its maximum.
void IntersectWith(Rect2f& a, const Rect2f& b);

/// x times height by width.
float ScaleByAspect(const Rect2f& rect, float x);
}

Spheref SphereFromBox(const Math::Vector3f& min, const Math::Vector3f& max);

/// 0 inside.
float BoxPointDistanceSq(const Math::Vector3f& p, const BoundingBox& box);

/// Signs along the three axes: +++ ++- +-- +-+ -++ -+- --- --+
void ComputeBoxCorners(const OBBf& box, Math::Vector3f (&corners)[8]);

/// A zero vector for a degenerate triangle.
Math::Vector3f TriangleNormal(const Trianglef& triangle);

float TriangleArea2D(const Triangle2f& triangle);

/// Takes points in that lie outside by up to 0.001 units of area.
bool PointInTriangle2D(const Triangle2f& triangle, const Math::Vector2f& p);

/// Narrows [t0, t1] to where p*t >= q. False when nothing is left.
bool ClipTest(float p, float q, float& t0, float& t1);

/// Clips a line against a rectangle around the origin. False also when the whole of [t0, t1] lies inside.
bool ClipSegment2D(const Math::Vector2f& origin, const Math::Vector2f& direction, const Math::Vector2f& half,
                   float& t0, float& t1);

/// Clips a line against a box around the origin. True when any of it lies inside.
bool ClipSegment3D(const Math::Vector3f& origin, const Math::Vector3f& direction, const Math::Vector3f& half,
                   float& t0, float& t1);

/// The first crossing of the border.
bool IntersectSegmentObb2(const OBB2f& box, const Segment2f& segment, Math::Vector2f& hit);

/// One or two crossings of the border, in the order of the ray.
bool IntersectRayRect(const Rect2f& rect, const Ray2f& ray, uint32_t& count, Math::Vector2f (&points)[2]);

/// t is where the segment enters, 0 when it starts inside.
bool IntersectSegmentBox(const BoundingBox& box, const Segmentf& segment, float& t);

bool IntersectRayPlane(const Segmentf& segment, const Planef& plane, Math::Vector3f& hit);
bool IntersectLinePlane(const Rayf& ray, const Planef& plane, Math::Vector3f& hit);

/// From inside, the hit is where the ray leaves.
bool IntersectRayBox(const OBBf& box, const Rayf& ray, Math::Vector3f& hit);
bool IntersectRayAabb(const Math::Vector3f& min, const Math::Vector3f& max, const Rayf& ray,
                      Math::Vector3f& hit);

/// From both sides, or only against the triangle's normal.
bool IntersectRayTriangle(const Trianglef& triangle, const Rayf& ray, Math::Vector3f& hit);
bool IntersectRayTriangleFront(const Trianglef& triangle, const Rayf& ray, Math::Vector3f& hit);

// Touching counts.
bool IntersectSphereBox(const Spheref& sphere, const BoundingBox& box);
bool IntersectObbSphere(const OBBf& box, const Spheref& sphere);
bool IntersectObbObb(const OBBf& a, const OBBf& b);

namespace OBB2
{
bool ContainsPoint(const OBB2f& box, const Math::Vector2f& p);
}
}

namespace OBB
{
[[nodiscard]] MathPrim::OBBf FromMinMax(const Math::Vector3f& min, const Math::Vector3f& max);

/// Moves the centre and turns the axes; the half extents stay.
void Transform(MathPrim::OBBf& box, const Math::Matrix43f& m);
}
