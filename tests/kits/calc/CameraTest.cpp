/*
 * Checks the camera's projection, its frustum, picking and the share of the screen that a box
 * covers. Setters on the camera have to bring projection and frustum up to date by themselves, as
 * the tests read both right after a change. Most tests start from SquareCamera, whose numbers are
 * easy to follow: at depth z the view reaches from -z to z both ways. Screen rectangles are given
 * as left, right, top, bottom, with y growing downwards, while y in NDC grows upwards.
 */
#include "kits/calc/Camera.h"

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

using namespace MathPrim;
using Math::Vector2f;
using Math::Vector3f;

namespace
{
/// Looks along +z from the origin, as wide as it is high, 90 degrees.
Camera SquareCamera()
{
    Camera camera;
    camera.SetAspect(1);
    camera.SetFov(Math::HalfPi);
    camera.SetFarPlane(100);
    return camera;
}

// The normal is compared by the length of the difference, so one bound covers all three
// components.
void ExpectPlane(const Planef& plane, const Vector3f& normal, float d)
{
    EXPECT_NEAR(Math::Length(plane.normal - normal), 0, 1e-5f);
    EXPECT_NEAR(plane.d, d, 1e-4f);
}
}

TEST(Camera, StartsWithItsDefaults)
{
    const Camera camera;
    EXPECT_EQ(camera.aspect, 0.75f);
    EXPECT_FLOAT_EQ(camera.projection.row[0].x, 1.7320508f);
    // The y scale is the x scale divided by the aspect, 1.7320508 / 0.75, so aspect is height over
    // width.
    EXPECT_FLOAT_EQ(camera.projection.row[1].y, 2.3094011f);
    // These two come from a near plane at 1 and a far plane at 3600: far / (far - near), and the
    // same times -near.
    EXPECT_FLOAT_EQ(camera.projection.row[2].z, 3600.0f / 3599);
    EXPECT_FLOAT_EQ(camera.projection.row[3].z, -3600.0f / 3599);
    EXPECT_EQ(camera.projection.row[2].w, 1);
    EXPECT_EQ(camera.projection.row[3].w, 0);
    EXPECT_TRUE(camera.frustum.ContainsPoint({0, 0, 3599}));
    EXPECT_FALSE(camera.frustum.ContainsPoint({0, 0, 3601}));
}

TEST(Camera, ProjectsAPartOfTheScreen)
{
    const Math::Matrix4f half = Camera::BuildProjection(Rect2f(0, 0.5f, 0, 1), Math::HalfPi, 0.75f, 1, 100);
    EXPECT_NEAR(half.row[0].x, 2, 1e-5f);
    EXPECT_NEAR(half.row[1].y, 1.3333333f, 1e-5f);
    // The left half is stretched over the whole width: x scales by 2 and shifts by 1, so at depth
    // 1 an x of -1 stays at -1 and 0 lands on 1.
    EXPECT_NEAR(half.row[2].x, 1, 1e-5f);
    EXPECT_NEAR(half.row[2].y, 0, 1e-5f);
    EXPECT_NEAR(half.row[3].z, -1.010101f, 1e-5f);
}

TEST(Camera, KeepsItsFrustumUpToDate)
{
    Camera camera = SquareCamera();
    const float s = std::sqrt(0.5f);
    // Normals point outwards, and a point is inside where normal * point + d is not positive. The
    // order is top, right, bottom, left, far. The four sides pass through the origin, hence 0; at
    // z 101 the far plane gives 1, outside.
    ExpectPlane(camera.frustum.planes[0], {0, s, -s}, 0);
    ExpectPlane(camera.frustum.planes[1], {s, 0, -s}, 0);
    ExpectPlane(camera.frustum.planes[2], {0, -s, -s}, 0);
    ExpectPlane(camera.frustum.planes[3], {-s, 0, -s}, 0);
    ExpectPlane(camera.frustum.planes[4], {0, 0, 1}, -100);

    camera.SetProjectionRect(Rect2f(0, 0.5f, 0, 0.5f)); // top left
    EXPECT_TRUE(camera.frustum.ContainsPoint({-5, 5, 10}));
    EXPECT_FALSE(camera.frustum.ContainsPoint({5, 5, 10}));
    EXPECT_FALSE(camera.frustum.ContainsPoint({-5, -5, 10}));

    const Math::Matrix4f projection = camera.projection;
    camera.SetProjectionRect(Rect2f(0, 1, 0, 1));
    camera.SetOrthographic(true);
    // Full width and height, so the view reaches 2 to each side and 1 up and down.
    camera.SetOrthoSize({4, 2});
    EXPECT_TRUE(camera.frustum.ContainsPoint({1.9f, 0.9f, 99}));
    EXPECT_TRUE(camera.frustum.ContainsPoint({1.9f, 0.9f, -50})); // open behind
    EXPECT_FALSE(camera.frustum.ContainsPoint({0, 1.1f, 50}));
    EXPECT_FALSE(camera.frustum.ContainsPoint({2.1f, 0, 50}));
    EXPECT_NE(camera.projection, projection);
    // Orthographic mode changes the frustum but not the projection matrix, which stays the one in
    // perspective.
    EXPECT_EQ(camera.projection, SquareCamera().projection);
}

TEST(Camera, FollowsItsTransform)
{
    Camera camera = SquareCamera();
    camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt({5, 5, 5}, {5, 0, 10}, {0, 1, 0})));
    // The view goes down at 45 degrees, yet z is 1 and not 0.707: the heading is flattened to the
    // ground and brought back to length 1.
    EXPECT_NEAR(camera.heading.z, 1, 1e-5f);
    EXPECT_TRUE(camera.frustum.ContainsPoint({5, 0, 10}));

    Vector3f ndc;
    camera.WorldToNdc({5, 0, 10}, ndc);
    EXPECT_NEAR(ndc.x, 0, 1e-5f);
    EXPECT_NEAR(ndc.y, 0, 1e-5f);

    // picking is the way back
    Rayf ray;
    const Rect2f screen(0, 800, 0, 600);
    camera.SetAspect(1);
    camera.SetViewport(screen);
    // 200 of 800 is a quarter from the left, so -0.5; 450 of 600 is three quarters down, so -0.5
    // as well.
    camera.ScreenToRay(screen, {200, 450}, 1, ray);
    camera.WorldToNdc(ray.origin + ray.direction * 20, ndc);
    EXPECT_NEAR(ndc.x, -0.5f, 1e-4f);
    // This needs the aspect of 600 / 800 in the projection by now. With the 1 set above, y would
    // be -0.375.
    EXPECT_NEAR(ndc.y, -0.5f, 1e-4f);

    const Vector3f heading = camera.heading;
    // The view matrix is the inverse of the transform, so a shift by -1, -2, -3 puts the camera at
    // 1, 2, 3.
    camera.SetViewMatrix(Matrix4::FromTranslation({-1, -2, -3}));
    EXPECT_EQ(camera.transform.row[3], (Math::Vector4f{1, 2, 3, 1}));
    EXPECT_EQ(camera.heading, heading);
    EXPECT_TRUE(camera.frustum.ContainsPoint({1, 2, 50}));
}

TEST(Camera, PointsBehindDoNotFlip)
{
    const Camera camera = SquareCamera();
    Vector3f ndc;
    camera.WorldToNdc({3, 0, -10}, ndc);
    // Dividing by the depth of -10 would give -0.3 and move the point to the other side of the
    // screen.
    EXPECT_NEAR(ndc.x, 3, 1e-5f);
    camera.WorldToScreenDepth({3, 0, 10}, ndc);
    EXPECT_NEAR(ndc.x, 0.3f, 1e-5f);
    // x is divided by depth, but z is not: it grows evenly from 0 at the near plane to 100 at the
    // far one.
    EXPECT_NEAR(ndc.z, 100 * 9 / 99.0f, 1e-4f);
}

TEST(Camera, PicksThroughTheScreen)
{
    Camera camera = SquareCamera();
    Rayf ray;
    camera.ScreenToRay(Rect2f(0, 800, 0, 600), {400, 0}, 1, ray);
    // The slope of 0.6 / 0.8 is that of the 800 by 600 window; the camera's own aspect of 1 would
    // give 45 degrees.
    EXPECT_NEAR(Math::Length(ray.direction - Vector3f{0, 0.6f, 0.8f}), 0, 1e-6f);
    camera.ScreenToRay(Rect2f(0, 0, 0, 0), {0, 0}, 1, ray); // a window without size
    EXPECT_EQ(ray.direction, (Vector3f{0, 0, 1}));

    camera.SetViewport(Rect2f(0, 100, 0, 100));
    Frustum selection;
    camera.SelectionFrustum(Rect2f(50, 100, 0, 50), selection); // top right
    EXPECT_TRUE(selection.ContainsPoint({5, 5, 10}));
    EXPECT_FALSE(selection.ContainsPoint({-1, 5, 10}));
    EXPECT_FALSE(selection.ContainsPoint({5, -1, 10}));
    // The sides would let it in, as 40 / 99 lies between 0 and 1, but the selection ends there
    // before the camera's far plane at 100.
    EXPECT_FALSE(selection.ContainsPoint({40, 40, 99}));
}

TEST(Frustum, TakesInWhatItTouches)
{
    const Frustum frustum = SquareCamera().frustum;
    bool inside = false;
    EXPECT_TRUE(frustum.IntersectsBox5Inside({{-1, -1, 10}, {1, 1, 12}}, inside));
    EXPECT_TRUE(inside);
    // A box that reaches behind the camera is still hit, only no longer wholly inside.
    EXPECT_TRUE(frustum.IntersectsBox5Inside({{-1, -1, -10}, {1, 1, 12}}, inside));
    EXPECT_FALSE(inside);
    EXPECT_FALSE(frustum.IntersectsBox5({{20, -1, 10}, {22, 1, 12}}));
    // Without planes nothing can rule the box out.
    EXPECT_TRUE(Frustum::IntersectsBox(nullptr, 0, {{20, -1, 10}, {22, 1, 12}}));

    // The centre is behind the camera, but only 0.707 beyond the side planes, less than the
    // radius.
    EXPECT_TRUE(frustum.IntersectsSphere({{0, 0, -1}, 2}));
    EXPECT_FALSE(frustum.IntersectsSphere({{0, 0, 103}, 2}));

    EXPECT_TRUE(frustum.IntersectsObb({{0, 0, 0}, {500, 500, 500}, Math::Identity3})); // all around it
    EXPECT_FALSE(frustum.IntersectsObb({{0, 0, -20}, {1, 1, 1}, Math::Identity3}));

    // Given as start and direction: it runs from x -50 to 50, with both ends outside and the
    // middle in view.
    EXPECT_TRUE(frustum.IntersectsSegment({{-50, 0, 10}, {100, 0, 0}}));
    EXPECT_TRUE(frustum.IntersectsSegment({{0, 0, 10}, {1, 0, 0}}));
    EXPECT_FALSE(frustum.IntersectsSegment({{-50, 0, -10}, {100, 0, 0}}));
}

TEST(Coverage, EqualsTheAreaOfTheProjectedBox)
{
    const Camera camera = SquareCamera();
    // The front face at z 9 decides: 1 / 9 of the screen each way, and its square is 0.0123457.
    EXPECT_NEAR(Camera::ScreenCoverageAabb(camera, {-1, -1, 9}, {1, 1, 11}), 0.0123457f, 1e-6f);

    // against the convex hull of the corners, from all sides
    std::mt19937 random(1);
    std::uniform_real_distribution<float> unit(-1, 1);
    for (int i = 0; i < 300; ++i)
    {
        const Vector3f axis = Math::Normalize(Vector3f{unit(random), unit(random), unit(random)});
        // No corner is more than 3.64 from the centre at z 12, so each box lies wholly in view and
        // its hull needs no clipping.
        const OBBf box{{2 * unit(random), 2 * unit(random), 12},
                       {1.1f + unit(random), 1.1f + unit(random), 1.1f + unit(random)},
                       Matrix3::FromAxisAngle(axis, 3 * unit(random))};
        Vector3f corners[8];
        ComputeBoxCorners(box, corners);
        std::vector<Vector2f> points;
        for (const Vector3f& corner : corners)
        {
            Vector3f p;
            camera.WorldToNdc(corner, p);
            // Halved, the screen from -1 to 1 has an area of 1, and the hull's area is the
            // coverage itself.
            points.push_back({p.x / 2, p.y / 2});
        }
        std::sort(points.begin(), points.end(), [](auto& a, auto& b) { return a.x < b.x; });
        float area = 0;
        // From left to right, side 1 builds the upper edge of the hull and side -1 the lower one.
        // A point goes when the path through it does not bend the right way. The trapezoids under
        // the upper edge minus those under the lower one give the area.
        for (const float side : {1.0f, -1.0f})
        {
            std::vector<Vector2f> chain;
            for (const Vector2f& p : points)
            {
                while (chain.size() > 1 &&
                       side * Math::Cross(chain.back() - chain[chain.size() - 2], p - chain.back()) >= 0)
                {
                    chain.pop_back();
                }
                chain.push_back(p);
            }
            for (size_t k = 1; k < chain.size(); ++k)
            {
                area += side * (chain[k].x - chain[k - 1].x) * (chain[k].y + chain[k - 1].y) / 2;
            }
        }
        ASSERT_NEAR(Camera::ScreenCoverage(camera, box), area, 1e-5f) << i;
    }
}

TEST(Coverage, OfExtremes)
{
    const Camera camera = SquareCamera();
    EXPECT_EQ(Camera::ScreenCoverageAabb(camera, {-1, -1, -1}, {1, 1, 1}), 1);
    EXPECT_EQ(Camera::ScreenCoverageAabb(camera, {-500, -500, 10}, {500, 500, 11}), 1);
    EXPECT_EQ(Camera::ScreenCoverageAabb(camera, {50, -1, 9}, {52, 1, 11}), 0);
    EXPECT_EQ(Camera::ScreenCoverageAabb(camera, {-1.37f, 50, 9}, {1.13f, 52, 11}), 0);
    // a wall along the view that goes on behind the camera widens up to the border of the screen
    EXPECT_NEAR(Camera::ScreenCoverageAabb(camera, {2, -1, -5}, {4, 1, 5}), 0.18f, 1e-5f);
}
