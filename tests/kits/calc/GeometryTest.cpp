/*
 * Pins down the geometry routines with cases worked out by hand. Many results are compared
 * exactly, so those inputs give values a float holds without rounding. Pairs just at and just past
 * a limit fix whether a border counts. Oriented box overlap is checked instead against a numeric
 * search for the closest points of random boxes.
 */
#include "kits/calc/Geometry.h"

#include "kits/calc/Vector.h"

#include <gtest/gtest.h>
#include <random>

using namespace MathPrim;
using Math::Vector2f;
using Math::Vector3f;

namespace
{
// Centre, half sizes, axes: it spans -1 to 1 on each axis, the same space as the corners given to
// IntersectRayAabb below.
constexpr OBBf Cube{{0, 0, 0}, {1, 1, 1}, Math::Identity3};

Planef MakePlane(const Vector3f& normal, float d)
{
    Planef plane{normal, d, {}, {}};
    plane.UpdateCornerSelectors();
    return plane;
}
}

TEST(Rect, ClosedAtItsBorders)
{
    const Rect2f rect(0, 2, 0, 1);
    EXPECT_TRUE(Rect::Contains(rect, {2, 1}));
    EXPECT_FALSE(Rect::Contains(rect, {2.001f, 1}));
    // The limits are x from, x to, y from, y to, so these two share just the corner (2, 1).
    EXPECT_TRUE(Rect::Overlaps(rect, Rect2f(2, 3, 1, 4)));
    EXPECT_FALSE(Rect::Overlaps(rect, Rect2f(2.1f, 3, 0, 1)));
    EXPECT_EQ(Rect::ScaleByAspect(rect, 4), 2);

    // The empty rectangle must add no extent of its own: the first point becomes both limits, with
    // no trace of the origin.
    Rect2f grown = Rect2f::Empty();
    Rect::ExtendByPoint({3, 4}, grown);
    EXPECT_EQ(grown, Rect2f(3, 3, 4, 4));
    Rect::UnionWith(rect, grown);
    EXPECT_EQ(grown, Rect2f(0, 3, 0, 4));
    Rect::IntersectWith(grown, Rect2f(1, 9, 2, 9));
    EXPECT_EQ(grown, Rect2f(1, 3, 2, 4));

    Rect2i cells{0, 4, 0, 4};
    EXPECT_TRUE(cells.Contains(4, 0));
    EXPECT_TRUE(cells.Overlaps({4, 9, 4, 9}));
    EXPECT_FALSE(cells.Overlaps({5, 9, 0, 4}));
    cells.ExtendByPoint(-2, 7);
    EXPECT_TRUE(cells.Contains(-2, 7));
}

TEST(Clip, ReportsOnlyLinesThatAreCut)
{
    float t0 = 0, t1 = 1;
    // The second argument is an offset, not an end point. This line ends at (0.3, 0.3), inside the
    // box, and gives false just as a miss does.
    EXPECT_FALSE(ClipSegment2D({0.2f, 0.2f}, {0.1f, 0.1f}, {1, 1}, t0, t1));
    t0 = 0, t1 = 1;
    // x = -3 + 4t reaches -1 at t = 0.5 and 1 at t = 1.
    EXPECT_TRUE(ClipSegment2D({-3, 0}, {4, 0}, {1, 1}, t0, t1));
    EXPECT_EQ(t0, 0.5f);
    EXPECT_EQ(t1, 1);
    t0 = 0, t1 = 1;
    EXPECT_FALSE(ClipSegment2D({-3, 2}, {4, 0}, {1, 1}, t0, t1));

    float t = -1;
    EXPECT_TRUE(IntersectSegmentBox({{0, 0, 0}, {2, 2, 2}}, {{1, 1, 1}, {0.1f, 0, 0}}, t));
    EXPECT_EQ(t, 0);
    EXPECT_TRUE(IntersectSegmentBox({{0, 0, 0}, {2, 2, 2}}, {{-1, 1, 1}, {4, 0, 0}}, t));
    EXPECT_EQ(t, 0.25f);
    EXPECT_FALSE(IntersectSegmentBox({{0, 0, 0}, {2, 2, 2}}, {{-1, 1, 1}, {0.5f, 0, 0}}, t));
}

TEST(Clip, RaysAndSegmentsMeetRectangles)
{
    Vector2f points[2];
    uint32_t count = 9;
    // From inside there is just the exit point, and the direction's length of 0.5 does not limit
    // the ray. From outside both crossings come back, the nearer first.
    EXPECT_TRUE(IntersectRayRect(Rect2f(-1, 1, -1, 1), {{0, 0}, {0.5f, 0}}, count, points));
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(points[0], (Vector2f{1, 0}));
    EXPECT_TRUE(IntersectRayRect(Rect2f(-1, 1, -1, 1), {{-3, 0}, {1, 0}}, count, points));
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(points[0], (Vector2f{-1, 0}));
    EXPECT_FALSE(IntersectRayRect(Rect2f(-1, 1, -1, 1), {{-3, 0}, {-1, 0}}, count, points));
    EXPECT_EQ(count, 0u);

    // turned by a quarter: long in y
    const OBB2f box{{5, 0}, {3, 1}, {0, 1}, {-1, 0}};
    // The box covers x 4 to 6 and y -3 to 3. With its half sizes unturned it would reach x = 8 and
    // contain (7, 0).
    Vector2f hit;
    EXPECT_TRUE(IntersectSegmentObb2(box, {{0, 2}, {10, 0}}, hit));
    EXPECT_EQ(hit, (Vector2f{4, 2}));
    EXPECT_TRUE(OBB2::ContainsPoint(box, {5, 3}));
    EXPECT_FALSE(OBB2::ContainsPoint(box, {7, 0}));
}

TEST(Ray, HitsBoxes)
{
    struct Case
    {
        Rayf ray;
        bool hits;
        Vector3f at;
    };
    for (const Case& c :
         {Case{{{-5, 0, 0}, {1, 0, 0}}, true, {-1, 0, 0}}, Case{{{0, 0, 0}, {1, 0, 0}}, true, {1, 0, 0}},
          Case{{{-5, 0, 0}, {-1, 0, 0}}, false, {}}, Case{{{-5, 1, 0}, {1, 0, 0}}, true, {-1, 1, 0}},
          Case{{{1, 0, 0}, {1, 0, 0}}, true, {1, 0, 0}}, Case{{{-5, 1.1f, 0}, {1, 0, 0}}, false, {}}})
    {
        // A miss of IntersectRayBox has to leave this value alone. A ray from inside reports where
        // it leaves.
        Vector3f hit{9, 9, 9};
        EXPECT_EQ(IntersectRayBox(Cube, c.ray, hit), c.hits) << c.ray.origin.x << c.ray.origin.y;
        EXPECT_EQ(hit, c.hits ? c.at : (Vector3f{9, 9, 9}));
        EXPECT_EQ(IntersectRayAabb({-1, -1, -1}, {1, 1, 1}, c.ray, hit), c.hits);
    }
}

TEST(Ray, HitsPlanesAndTriangles)
{
    const Planef ground = MakePlane({0, 1, 0}, 0);
    Vector3f hit;
    // The ray form ends at origin plus direction: a step of -2 from y = 2 just lands, a step of -1
    // stops at y = 1. The line form goes on past that, but not backwards.
    EXPECT_TRUE(IntersectRayPlane({{1, 2, 3}, {0, -2, 0}}, ground, hit));
    EXPECT_EQ(hit, (Vector3f{1, 0, 3}));
    EXPECT_FALSE(IntersectRayPlane({{1, 2, 3}, {0, -1, 0}}, ground, hit));
    EXPECT_TRUE(IntersectLinePlane({{1, 2, 3}, {0, -1, 0}}, ground, hit));
    EXPECT_FALSE(IntersectLinePlane({{1, 2, 3}, {0, 1, 0}}, ground, hit));
    EXPECT_FALSE(IntersectLinePlane({{1, 2, 3}, {1, 0, 0}}, ground, hit));

    const Trianglef triangle{{0, 0, 0}, {0, 0, 4}, {4, 0, 0}}; // faces up
    // The edges give (0, 0, 4) x (4, 0, 0) = (0, 16, 0), so their order decides which side is the
    // front.
    EXPECT_EQ(TriangleNormal(triangle), (Vector3f{0, 1, 0}));
    EXPECT_TRUE(IntersectRayTriangleFront(triangle, {{1, 5, 1}, {0, -1, 0}}, hit));
    EXPECT_EQ(hit, (Vector3f{1, 0, 1}));
    EXPECT_FALSE(IntersectRayTriangleFront(triangle, {{1, -5, 1}, {0, 1, 0}}, hit));
    EXPECT_TRUE(IntersectRayTriangle(triangle, {{1, -5, 1}, {0, 1, 0}}, hit));
    EXPECT_FALSE(IntersectRayTriangle(triangle, {{3, 5, 3}, {0, -1, 0}}, hit));
    EXPECT_FALSE(IntersectRayTriangle(triangle, {{1, 5, 1}, {0, 1, 0}}, hit));

    const Triangle2f flat{{0, 0}, {4, 0}, {0, 4}};
    EXPECT_TRUE(PointInTriangle2D(flat, {2.0002f, 2}));
    EXPECT_FALSE(PointInTriangle2D(flat, {3, 3}));
}

TEST(Plane, SidesAreDecidedByTheSign)
{
    const Planef plane = MakePlane({1, 0, 0}, -0.0f);
    // Each product and d are -0, and so is the sum. A comparison with zero would not call that
    // behind; the sign bit does.
    EXPECT_TRUE(plane.IsBehind({-0.0f, -1, -1}));
    EXPECT_FALSE(plane.IsBehind({0, 0, 0}));
    EXPECT_EQ(plane.ClassifySphere({{-2, 0, 0}, 1}), 1);
    EXPECT_EQ(plane.ClassifySphere({{0.5f, 0, 0}, 1}), 0);
    EXPECT_EQ(plane.ClassifySphere({{2, 0, 0}, 1}), -1);

    bool inside = false;
    // The return value says whether some part is behind, the flag whether the whole box is.
    EXPECT_TRUE(plane.ClassifyBox({{-3, 0, 0}, {-1, 1, 1}}, inside));
    EXPECT_TRUE(inside);
    EXPECT_TRUE(plane.ClassifyBox({{-3, 0, 0}, {1, 1, 1}}, inside));
    EXPECT_FALSE(inside);
    EXPECT_FALSE(plane.ClassifyBox({{1, 0, 0}, {2, 1, 1}}, inside));
}

TEST(Box, BoundsAndDistances)
{
    BoundingBox box = BoundingBox::Empty();
    box.Merge({{1, 2, 3}, {4, 5, 6}});
    EXPECT_EQ(box.min, (Vector3f{1, 2, 3}));
    EXPECT_EQ(box.max, (Vector3f{4, 5, 6}));
    // 1 short in x, level in y, 2 past in z: 1 + 4 = 5.
    EXPECT_EQ(BoxPointDistanceSq({0, 3, 8}, box), 5);
    EXPECT_EQ(BoxPointDistanceSq({2, 3, 4}, box), 0);
    EXPECT_TRUE(IntersectSphereBox({{0, 3, 4}, 1}, box));
    EXPECT_FALSE(IntersectSphereBox({{0, 3, 4}, 0.99f}, box));

    OBBf turned = OBB::FromMinMax({-1, -2, -3}, {1, 2, 3});
    OBB::Transform(turned, Matrix43::Make(Matrix3::RotationY(Math::HalfPi), {10, 0, 0}));
    // The quarter turn swaps the half sizes 1 and 3, so the box spans x 7 to 13 and z -1 to 1.
    const BoundingBox around = BoundingBox::FromObb(turned);
    EXPECT_NEAR(around.min.x, 7, 1e-5f);
    EXPECT_NEAR(around.max.z, 1, 1e-5f);
    EXPECT_TRUE(IntersectObbSphere(turned, {{14, 0, 0}, 1.001f}));
    EXPECT_FALSE(IntersectObbSphere(turned, {{10, 0, 3}, 1}));
}

TEST(Box, OrientedBoxesOverlapAsTheirPointsDo)
{
    std::mt19937 random(3);
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto randomBox = [&] {
        const Vector3f axis = Math::Normalize(Vector3f{unit(random), unit(random), unit(random)});
        return OBBf{{3 * unit(random), 3 * unit(random), 3 * unit(random)},
                    {1.1f + unit(random), 1.1f + unit(random), 1.1f + unit(random)},
                    Matrix3::FromAxisAngle(axis, 3 * unit(random))};
    };
    int overlapping = 0, apart = 0;
    for (int i = 0; i < 400; ++i)
    {
        const OBBf a = randomBox(), b = randomBox();
        // alternating projections walk to the closest points of two convex shapes
        const auto nearest = [](const OBBf& box, const Vector3f& p) {
            Vector3f result = box.centre;
            const float half[] = {box.half.x, box.half.y, box.half.z};
            for (int axis = 0; axis < 3; ++axis)
            {
                // Clamping the offset along each axis to the half size gives the closest point:
                // with a half size of 1, an offset of 2.5 becomes 1. This needs unit axes at right
                // angles.
                const float along = Math::Dot(p - box.centre, box.axes.row[axis]);
                result += box.axes.row[axis] * std::clamp(along, -half[axis], half[axis]);
            }
            return result;
        };
        Vector3f p = a.centre, q = b.centre;
        for (int step = 0; step < 2000; ++step)
        {
            q = nearest(b, p);
            p = nearest(a, q);
        }
        const float distance = Math::Length(p - q);
        // The walk can converge slowly, so a gap between 1e-5 and 0.01 is undecided and the pair
        // is left out.
        if (distance > 0.01f || distance < 1e-5f)
        {
            const bool overlap = distance < 1e-5f;
            ++(overlap ? overlapping : apart);
            ASSERT_EQ(IntersectObbObb(a, b), overlap) << i << " distance " << distance;
        }
    }
    // Guards against a run in which nearly all pairs fall on one side or are skipped, which would
    // prove little.
    EXPECT_GT(std::min(overlapping, apart), 50);

    OBBf beside = Cube;
    beside.centre = {2, 0, 0};
    // The centres are 2 apart, exactly the sum of the half sizes, and touching counts as overlap.
    EXPECT_TRUE(IntersectObbObb(Cube, beside));
    beside.centre.x = 2.001f;
    EXPECT_FALSE(IntersectObbObb(Cube, beside));
}
