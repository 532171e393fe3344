#include "kits/calc/Camera.h"

#include "kits/calc/Exact.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

#include <algorithm>
#include <string_view>

using Math::Vector2f;
using Math::Vector3f;

namespace MathPrim
{
namespace
{
constexpr float DefaultFov = Math::Pi / 3;

/// Which corners (in the order of ComputeBoxCorners) make the outline of a box, by where it is seen from:
/// bits 0 and 1 say below and above it in x, bits 2 and 3 in y, bits 4 and 5 in z. None from inside.
constexpr std::string_view Silhouettes[] = {
    // clang-format off
    "", "6745", "2103", "", "6237", "623745", "621037", "",
    "1540", "740156", "154032", "", "", "", "", "",
    "6512", "674512", "651032", "", "651237", "123745", "651037", "",
    "654012", "674012", "654032", "", "", "", "", "",
    "7304", "730456", "210473", "", "623047", "623045", "621047", "",
    "154730", "673015", "215473",
    // clang-format on
};

Vector3f Xyz(const Math::Vector4f& v)
{
    return {v.x, v.y, v.z};
}

/// Height by width, 1 for a rectangle without either.
float Shape(const Rect2f& rect)
{
    const float width = rect.xmax - rect.xmin, height = rect.ymax - rect.ymin;
    return width > 0 && height > 0 ? height / width : 1;
}

/// A coordinate within a range as -1 to 1, the middle for a range of no length.
float Relative(float value, float from, float to)
{
    return to > from ? 2 * (value - from) / (to - from) - 1 : 0;
}
}

Camera::Camera()
    : transform(Math::Identity4), view(Math::Identity4), heading{0, 0, 1}, viewport(0, 1, 0, 1),
      projectionRect(0, 1, 0, 1), auxiliaryRect(0, 1, 0, 1), projection(Math::Identity4), fov(DefaultFov),
      tanHalfFov(Calc::Tanf(DefaultFov / 2)), aspect(0.75f), aspectBase(0.75f), nearDistance(1),
      farDistance(3600), orthoWidth(2), orthoHeight(2), orthographic(0)
{
    UpdateFrustum();
    UpdateView();
    RebuildProjection();
}

Camera::~Camera() = default;

void Camera::Update()
{
    UpdateView();
}

void Camera::SetFov(float newFov)
{
    fov = newFov;
    tanHalfFov = Calc::Tanf(fov / 2);
    UpdateFrustum();
    RebuildProjection();
}

void Camera::SetAspect(float base)
{
    aspectBase = base;
    SetViewport(viewport);
}

void Camera::SetViewport(const Rect2f& rect)
{
    viewport = rect;
    aspect = aspectBase * Shape(viewport);
    UpdateFrustum();
    RebuildProjection();
}

void Camera::SetProjectionRect(const Rect2f& rect)
{
    projectionRect = rect;
    UpdateFrustum();
    RebuildProjection();
}

void Camera::SetAuxiliaryRect(const Rect2f& rect)
{
    auxiliaryRect = rect;
}

void Camera::SetClipPlanes(float newNear, float newFar)
{
    nearDistance = newNear;
    farDistance = newFar;
    UpdateFrustum();
    RebuildProjection();
}

void Camera::SetNearPlane(float distance)
{
    SetClipPlanes(distance, farDistance);
}

void Camera::SetFarPlane(float distance)
{
    SetClipPlanes(nearDistance, distance);
}

void Camera::SetOrthographic(bool on)
{
    orthographic = on;
    UpdateFrustum();
}

void Camera::SetOrthoSize(const Vector2f& size)
{
    orthoWidth = size.x;
    orthoHeight = size.y;
    UpdateFrustum();
}

void Camera::SetWorldTransform(const Math::Matrix4f& m)
{
    transform = m;
    UpdateView();
}

void Camera::SetViewMatrix(const Math::Matrix4f& m)
{
    view = m;
    transform = Matrix4::InvertAffine(m);
    frustum.TransformPoints(transform);
}

void Camera::UpdateView()
{
    frustum.TransformPoints(transform);
    view = Matrix4::InvertAffine(transform);
    heading = Math::Normalize(Vector3f{transform.row[2].x, 0, transform.row[2].z});
}

void Camera::UpdateFrustum()
{
    if (orthographic)
    {
        frustum.SetOrthographicCorners(projectionRect, orthoWidth, orthoHeight, farDistance);
    }
    else
    {
        frustum.SetPerspectiveCorners(projectionRect, tanHalfFov, aspect, farDistance);
    }
    frustum.TransformPoints(transform);
}

void Camera::RebuildProjection()
{
    projection = BuildProjection(projectionRect, fov, aspect, nearDistance, farDistance);
}

Math::Matrix4f Camera::BuildProjection(const Rect2f& rect, float fov, float aspect, float nearDistance,
                                       float farDistance)
{
    const float width = nearDistance * Calc::Tanf(fov / 2), height = width * aspect;
    const float left = Lerpf(-width, width, rect.xmin), right = Lerpf(-width, width, rect.xmax);
    const float top = Lerpf(height, -height, rect.ymin), bottom = Lerpf(height, -height, rect.ymax);
    const float depth = farDistance / (farDistance - nearDistance);
    return {{{2 * nearDistance / (right - left), 0, 0, 0},
             {0, 2 * nearDistance / (top - bottom), 0, 0},
             {(left + right) / (left - right), (top + bottom) / (bottom - top), depth, 1},
             {0, 0, -nearDistance * depth, 0}}};
}

void Camera::WorldToNdc(const Vector3f& p, Vector3f& out) const
{
    const Vector3f seen = TransformPoint44(p, view);
    out = TransformPoint44(seen, projection) / std::max(seen.z, nearDistance);
}

void Camera::WorldToScreenDepth(const Vector3f& p, Vector3f& out) const
{
    const Vector3f seen = TransformPoint44(p, view);
    const Vector3f projected = TransformPoint44(seen, projection);
    const float depth = std::max(seen.z, nearDistance);
    out = {projected.x / depth, projected.y / depth, projected.z};
}

void Camera::ScreenToRay(const Rect2f& screen, const Vector2f& point, float base, Rayf& out) const
{
    const float right = Relative(point.x, screen.xmin, screen.xmax) * tanHalfFov;
    const float up = -Relative(point.y, screen.ymin, screen.ymax) * tanHalfFov * base * Shape(screen);
    out.origin = Xyz(transform.row[3]);
    out.direction =
        Math::Normalize(Xyz(transform.row[2]) + Xyz(transform.row[0]) * right + Xyz(transform.row[1]) * up);
}

void Camera::ScreenDirection(const Vector2f& point, Vector3f& out) const
{
    Rayf ray;
    ScreenToRay(viewport, point, aspectBase, ray);
    out = ray.direction;
}

void Camera::FrustumFromScreenRect(const Rect2f& screen, const Rect2f& selection, float base,
                                   Frustum& out) const
{
    const Vector2f corners[] = {{selection.xmin, selection.ymin},
                                {selection.xmax, selection.ymin},
                                {selection.xmax, selection.ymax},
                                {selection.xmin, selection.ymax}};
    Vector3f points[4];
    for (int i = 0; i < 4; ++i)
    {
        Rayf ray;
        ScreenToRay(screen, corners[i], base, ray);
        points[i] = ray.origin + ray.direction;
    }
    out = Frustum();
    out.SetFromPoints(Xyz(transform.row[3]), points, farDistance);
}

void Camera::SelectionFrustum(const Rect2f& selection, Frustum& out) const
{
    FrustumFromScreenRect(viewport, selection, aspectBase, out);
}

bool Camera::ProjectBoxOutline(const OBBf& box, BoxOutline& out) const
{
    const Vector3f offset = Xyz(transform.row[3]) - box.centre;
    const auto side = [&offset](const Vector3f& axis, float half) {
        const float distance = Math::Dot(offset, axis);
        if (distance < -half)
        {
            return 1;
        }
        if (distance > half)
        {
            return 2;
        }
        return 0;
    };
    const int code = side(box.axes.row[0], box.half.x) | side(box.axes.row[1], box.half.y) << 2 |
                     side(box.axes.row[2], box.half.z) << 4;
    const std::string_view silhouette = Silhouettes[code];
    if (silhouette.empty())
    {
        return false;
    }

    Vector3f corners[8];
    ComputeBoxCorners(box, corners);
    out.count = uint32_t(silhouette.size());
    for (uint32_t i = 0; i < out.count; ++i)
    {
        WorldToScreenDepth(corners[silhouette[i] - '0'], out.points[i]);
    }
    return true;
}

float Camera::ScreenCoverage(const Camera& camera, const OBBf& box)
{
    BoxOutline outline;
    if (!camera.ProjectBoxOutline(box, outline))
    {
        return 1;
    }

    // to the unit screen, remembering at which borders the outline was cut
    bool left = false, right = false, top = false, bottom = false;
    for (uint32_t i = 0; i < outline.count; ++i)
    {
        Vector3f& p = outline.points[i];
        p.x = (p.x + 1) / 2;
        p.y = (p.y + 1) / 2;
        left = left || p.x < 0;
        right = right || p.x > 1;
        bottom = bottom || p.y < 0;
        top = top || p.y > 1;
        p.x = std::clamp(p.x, 0.0f, 1.0f);
        p.y = std::clamp(p.y, 0.0f, 1.0f);
    }

    // from the first point, so that an outline pressed flat against a border has no area at all
    float area = 0;
    for (uint32_t i = 1; i + 1 < outline.count; ++i)
    {
        const Vector3f a = outline.points[i] - outline.points[0],
                       b = outline.points[i + 1] - outline.points[0];
        area += (a.y * b.x - a.x * b.y) / 2;
    }
    constexpr float nothing = 1e-7f;
    if (std::fabs(area) < nothing)
    {
        return (left && right) || (top && bottom) ? 1 : 0;
    }
    return area > 0 && area < 1 ? area : 1;
}

float Camera::ScreenCoverageAabb(const Camera& camera, const Vector3f& min, const Vector3f& max)
{
    return ScreenCoverage(camera, OBB::FromMinMax(min, max));
}
}
