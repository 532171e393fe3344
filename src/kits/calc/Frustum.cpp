#include "kits/calc/Camera.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

#include <algorithm>
#include <iterator>

using Math::Vector3f;

namespace MathPrim
{
namespace
{
constexpr int Apex = 4, FarPlane = 4;

Planef MakePlane(const Vector3f& normal, const Vector3f& through)
{
    Planef plane{normal, -Math::Dot(normal, through), {}, {}};
    plane.UpdateCornerSelectors();
    return plane;
}

void SetSidesOfPyramid(Planef (&planes)[5], const Vector3f& apex, const Vector3f* corners)
{
    for (int i = 0; i < 4; ++i)
    {
        const Vector3f edge = Math::Normalize(corners[i] - apex);
        const Vector3f next = Math::Normalize(corners[(i + 1) % 4] - apex);
        planes[i] = MakePlane(Math::Normalize(Math::Cross(edge, next)), apex);
    }
}
}

void Frustum::SetPerspectiveCorners(const Rect2f& rect, float tanHalfFov, float aspect, float farDistance)
{
    const float width = farDistance * tanHalfFov, height = width * aspect;
    const float left = width * (2 * rect.xmin - 1), right = width * (2 * rect.xmax - 1);
    const float top = height * (1 - 2 * rect.ymin), bottom = height * (1 - 2 * rect.ymax);
    orthographic = false;
    local[0] = {left, top, farDistance};
    local[1] = {right, top, farDistance};
    local[2] = {right, bottom, farDistance};
    local[3] = {left, bottom, farDistance};
}

void Frustum::SetOrthographicCorners(const Rect2f& rect, float width, float height, float farDistance)
{
    const float left = width / 2 * (2 * rect.xmin - 1), right = width / 2 * (2 * rect.xmax - 1);
    const float top = height / 2 * (2 * rect.ymax - 1), bottom = height / 2 * (2 * rect.ymin - 1);
    orthographic = true;
    local[0] = {left, top, farDistance};
    local[1] = {right, top, farDistance};
    local[2] = {right, bottom, farDistance};
    local[3] = {left, bottom, farDistance};
}

void Frustum::TransformPoints(const Math::Matrix4f& transform)
{
    for (int i = 0; i < 5; ++i)
    {
        world[i] = TransformPoint44(local[i], transform);
    }
    BuildPlanes();
}

void Frustum::BuildPlanes()
{
    const Vector3f forward = Math::Normalize(Math::Cross(world[3] - world[0], world[1] - world[0]));
    planes[FarPlane] = MakePlane(forward, world[0]);
    if (!orthographic)
    {
        SetSidesOfPyramid(planes, world[Apex], world);
        return;
    }
    for (int i = 0; i < 4; ++i)
    {
        const Vector3f edge = world[(i + 1) % 4] - world[i];
        planes[i] = MakePlane(Math::Normalize(Math::Cross(forward, edge)), world[i]);
    }
}

void Frustum::SetFromPoints(const Vector3f& apex, const Vector3f (&points)[4], float farDistance)
{
    orthographic = false;
    std::copy(std::begin(points), std::end(points), world);
    world[Apex] = apex;
    SetSidesOfPyramid(planes, apex, points);

    Vector3f middle{0, 0, 0};
    for (const Vector3f& point : points)
    {
        middle += Math::Normalize(point - apex);
    }
    middle = Math::Normalize(middle);
    planes[FarPlane] = MakePlane(middle, apex + middle * farDistance);
}

bool Frustum::ContainsPoint(const Vector3f& p) const
{
    return std::all_of(std::begin(planes), std::end(planes),
                       [&p](const Planef& plane) { return plane.IsBehind(p); });
}

bool Frustum::IntersectsBox5(const BoundingBox& box) const
{
    return IntersectsBox(planes, 5, box);
}

bool Frustum::IntersectsBox5Inside(const BoundingBox& box, bool& fullyInside) const
{
    return IntersectsBoxInside(planes, 5, box, fullyInside);
}

bool Frustum::IntersectsSphere(const Spheref& sphere) const
{
    return std::none_of(std::begin(planes), std::end(planes),
                        [&sphere](const Planef& plane) { return plane.ClassifySphere(sphere) < 0; });
}

bool Frustum::IntersectsObb(const OBBf& box) const
{
    Vector3f corners[8];
    ComputeBoxCorners(box, corners);
    return ContainsCube(corners);
}

bool Frustum::IntersectsSegment(const Segmentf& segment) const
{
    for (const Planef& plane : planes)
    {
        const bool startsInside = plane.IsBehind(segment.origin);
        const bool endsInside = plane.IsBehind(segment.origin + segment.direction);
        Vector3f crossing;
        if (!(startsInside && endsInside) &&
            (startsInside == endsInside || !IntersectRayPlane(segment, plane, crossing)))
        {
            return false;
        }
    }
    return true;
}

bool Frustum::ContainsCube(const Vector3f (&corners)[8]) const
{
    return std::all_of(std::begin(planes), std::end(planes), [&corners](const Planef& plane) {
        return std::any_of(std::begin(corners), std::end(corners),
                           [&plane](const Vector3f& corner) { return plane.IsBehind(corner); });
    });
}

bool Frustum::IntersectsBox(const Planef* planes, uint32_t count, const BoundingBox& box)
{
    return std::all_of(planes, planes + count,
                       [&box](const Planef& plane) { return plane.BoxNotOutside(box); });
}

bool Frustum::IntersectsBoxInside(const Planef* planes, uint32_t count, const BoundingBox& box,
                                  bool& fullyInside)
{
    bool insideAll = true;
    for (uint32_t i = 0; i < count; ++i)
    {
        bool inside = false;
        if (!planes[i].ClassifyBox(box, inside))
        {
            return false;
        }
        insideAll = insideAll && inside;
    }
    fullyInside = insideAll;
    return true;
}
}
