/*
 * Checks triangle meshes, mesh groups and the picking maths on small shapes whose answers can be
 * worked out by hand. The mesh tests mostly build a raw mesh in the fixture's bag, wrap it in a
 * PosedMesh, change bones, morph values or part flags, and then pick, measure or count draws.
 * Changes made through the wrapper refresh the instance by themselves, while changed part flags
 * need a call to Update. The TrianglePicking tests call the free functions directly and need no
 * device.
 */
#include "TestMeshes.h"

#include <cfloat>

#include "kits/calc/Geometry.h"
#include "renderanim/mesh/CubeMapObject.h"
#include "renderanim/mesh/MeshGroupInstance.h"
#include "renderanim/mesh/TrianglePicking.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/mesh/VertexView.h"

namespace
{
using Math::Vector3f;

// The direction is deliberately not of unit length when `length` differs from 1; the place that is
// hit must stay the same.
MathPrim::Rayf AlongZ(float x, float y, float length = 1)
{
    return {{x, y, -10}, {0, 0, length}};
}

TEST_F(MeshTest, ARayFindsThePosedTrianglesAndTheirBone)
{
    PosedMesh arm(AddArm("arm"));
    ASSERT_TRUE(arm.Pick(AlongZ(0, 3.5f)));
    EXPECT_TRUE(IsClose(arm.hit, {0, 3.5f, -0.5f}));
    EXPECT_EQ(arm.bone, KeyOf("tip"));
    ASSERT_TRUE(arm.Pick(AlongZ(0, 0.6f, 50)));
    EXPECT_TRUE(IsClose(arm.hit, {0, 0.6f, -0.5f}));
    EXPECT_EQ(arm.bone, KeyOf("base"));

    arm.BendArm();
    // The upper half now lies at y 1.5 to 2.5 and x -2 to 0, so nothing is left at 3.5.
    EXPECT_FALSE(arm.Pick(AlongZ(0, 3.5f)));
    ASSERT_TRUE(arm.Pick(AlongZ(-1.4f, 2)));
    EXPECT_EQ(arm.bone, KeyOf("tip"));

    // past the round tube, through the corner of its box
    const MathPrim::Rayf corner{{-0.1f, 1, -1}, {1, 0, 1}};
    // The ray keeps x - z = 0.9, which passes the axis at 0.9 / sqrt(2) = 0.64 and so misses the
    // radius of 0.5, yet it enters the box at (0.4, 1, -0.5).
    EXPECT_TRUE(arm.Pick(corner, false));
    EXPECT_FALSE(arm.Pick(corner));

    // from inside the box
    ASSERT_TRUE(arm.Pick({{0.48f, 1.1f, -0.48f}, {-1, 0, 1}}));
    EXPECT_NEAR(arm.hit.x, 0.354f, 0.01f);
}

TEST_F(MeshTest, BoundsAndSpheresFollowThePose)
{
    PosedMesh arm(AddArm("arm"));
    arm.BendArm();
    MathPrim::OBBf box;
    ASSERT_TRUE(arm.mesh.GetPosedBounds(arm.context, nullptr, box));
    // Joins the base, with x within 0.5 and y 0 to 2, and the bent tip, with x -2 to 0 and y 1.5
    // to 2.5.
    EXPECT_TRUE(IsClose(box.centre - box.half, {-2, 0, -0.5f}));
    EXPECT_TRUE(IsClose(box.centre + box.half, {0.5f, 2.5f, 0.5f}));

    const auto touch = [&](const MathPrim::Spheref& sphere) {
        return arm.mesh.IntersectSphere(arm.context, Math::Identity43, *arm.instance, sphere, arm.hit,
                                        &arm.bone);
    };
    EXPECT_FALSE(touch({{0, 4, 0}, 1}));
    // The sphere reaches both bones, and the nearer one wins. The tube has no end caps, so the hit
    // at (-2, 2, 0) is a point of the tip's box and not of a triangle.
    ASSERT_TRUE(touch({{-2.5f, 2, 0}, 5}));
    EXPECT_EQ(arm.bone, KeyOf("tip"));
    EXPECT_TRUE(IsClose(arm.hit, {-2, 2, 0}));
}

TEST_F(MeshTest, AMorphComesAndGoesWithoutATrace)
{
    PosedMesh arm(AddArm("arm"));
    const auto getPositions = [&] {
        std::vector<Vector3f> positions;
        EXPECT_TRUE(arm.mesh.GetPosedPositions(arm.context, *arm.instance, positions, true));
        return positions;
    };
    const std::vector<Vector3f> before = getPositions();
    arm.Set(KeyOf("swell"), 0.5f);
    EXPECT_FLOAT_EQ(std::ranges::max(getPositions(), {}, &Vector3f::x).x, 0.75f);
    arm.Set(KeyOf("swell"), 0.0f);
    // The comparison is exact: a morph set back to 0 may not leave even a rounding error behind.
    EXPECT_EQ(getPositions(), before);
    // No vertex has a delta for this target, so it gets no member in the pose.
    EXPECT_EQ(arm.layout.FindMember(KeyOf("unused")), nullptr);
}

TEST_F(MeshTest, MorphsSkipTinyOffsetsAndVerticesThatAreNotThere)
{
    ra::MorphFrame frame{KeyOf("bulge"), {}, 1};
    frame.AddOffset({0.0005f, 0, 0}, 0);
    frame.AddOffset({0.0011f, 0, 0}, 4);
    frame.AddOffset({0, 0, 1}, -1);
    frame.AddOffset({0, 0, 1}, 3);
    // Only the offset of 0.0005 is dropped here. Indices 4 and -1 stay in the frame although the
    // wall has vertices 0 to 3, so they have to be skipped when the frame is applied.
    EXPECT_EQ(frame.offsets.size(), 3u);

    const std::unique_ptr<ra::TriangleMesh> wall = ra::BuildTriangleMesh(&AddWall("wall"));
    auto frames = std::make_unique<ra::VertexCache>();
    frames->AddFrame(frame);
    // The frames must be in place before PosedMesh prepares the mesh and builds its layout.
    wall->SetMorphFrames(std::move(frames));
    const PosedMesh posed(*wall);
    const ra::VertexView<const Vector3f> positions(*wall->GetVertexSet(), sp::ComponentPosition);
    EXPECT_EQ(positions[0].z, 0);
    EXPECT_EQ(positions[3].z, 1);
}

TEST(TrianglePicking, HitsOnlyTheFrontAndOnlyAhead)
{
    const Vector3f a{0, 0, 0}, b{0, 4, 0}, c{4, 0, 0};
    const std::optional<ra::TriangleHit> hit = ra::IntersectRayTriangle({{1, 2, -6}, {0, 0, 2}}, a, b, c);
    ASSERT_TRUE(hit);
    // t counts in lengths of the direction: 6 units at length 2 make 3. At (1, 2) the weight of b
    // is 2 / 4 = 0.5, and a and c share the rest equally.
    EXPECT_EQ(std::tuple(hit->t, hit->u, hit->v, hit->w), std::tuple(3.0f, 0.5f, 0.25f, 0.25f));
    EXPECT_TRUE(ra::IntersectRayTriangle({{1, 1, 0}, {0, 0, 1}}, a, b, c));
    EXPECT_FALSE(ra::IntersectRayTriangle({{1, 1, -6}, {0, 0, 1}}, a, c, b));
    EXPECT_FALSE(ra::IntersectRayTriangle({{1, 1, 6}, {0, 0, 1}}, a, b, c));
    EXPECT_FALSE(ra::IntersectRayTriangle({{3, 3, -6}, {0, 0, 1}}, a, b, c));
}

TEST(TrianglePicking, FindsTheClosestPointInEveryRegion)
{
    const Vector3f a{0, 0, 0}, b{0, 4, 0}, c{4, 0, 0};
    // Three corners, three edges, then the inside. From (4, 2) to the edge x + y = 4 the excess of
    // 2 is split evenly, which gives (3, 1).
    const std::pair<Vector3f, Vector3f> cases[] = {
        {{-1, -1, 1}, a},        {{-1, 6, 0}, b},        {{6, -1, 0}, c},       {{-1, 1, 0}, {0, 1, 0}},
        {{3, -2, 0}, {3, 0, 0}}, {{4, 2, 0}, {3, 1, 0}}, {{1, 2, 5}, {1, 2, 0}}};
    for (const auto& [point, closest] : cases)
    {
        EXPECT_TRUE(IsClose(ra::ClosestPointOnTriangle(point, a, b, c), closest));
    }
    EXPECT_EQ(ra::ClosestPointOnTriangle({1, 2, 3}, b, b, b), b);
    EXPECT_TRUE(ra::SphereTouchesTriangle({{1, 1, 2}, 2}, a, b, c));
    EXPECT_FALSE(ra::SphereTouchesTriangle({{1, 1, 2}, 1.9f}, a, b, c));
}

TEST_F(MeshTest, AFilterPassesTheNearestTriangleOver)
{
    ra::RawTriangleMesh& raw = AddWall("walls", 1, 3);
    AddSheet(raw, 1, 1, [](float u, float v) { return Vector3f{u, v, 1}; });
    const ra::TriangleMesh& mesh = *raw.GetBuiltMesh();
    const auto pick = [&](ra::TriangleFilter filter) {
        Vector3f hit{};
        float best = FLT_MAX;
        // With the mesh moved by 5, the ray at x 5.2 crosses it at 0.2, through both the small
        // sheet at z 1 and the wall at z 3. A filter that returns false passes a triangle over,
        // and the next one behind it is taken.
        ra::PickMeshTriangles(hit, best, *mesh.GetVertexSet(), *mesh.GetIndexSet(), AlongZ(5.2f, 0.2f),
                              filter, Matrix43::FromTranslation({5, 0, 0}));
        return hit.z;
    };
    EXPECT_FLOAT_EQ(pick(nullptr), 1);
    EXPECT_FLOAT_EQ(
        pick([](const sp::VertexSet&, const uint16_t(&)[3], const Vector3f(&p)[3]) { return p[0].z > 2; }),
        3);
}

TEST_F(MeshTest, RainFallsOnWhatFacesUpAndGoesWithItsBone)
{
    ra::RawTriangleMesh& roof = AddRaw("roof");
    // Here v grows along z and u along x, so the front is +y. The second sheet stands upright and
    // must add nothing to the area of 100.
    AddSheet(roof, 2, 2, [](float u, float v) { return Vector3f{10 * u, 3, 10 * v}; });
    AddSheet(roof, 1, 1, [](float u, float v) { return Vector3f{10 * u, 3 * v, 0}; });
    roof.bones = {{Math::Identity43, ra::BoneKeys::FromName("base")}};
    roof.influences.assign(roof.positions.size(), {{0, ra::Influence::Unused, 0, 0}, {1}});
    EXPECT_FALSE(roof.BuildSplashSeeds(0));
    EXPECT_FALSE(roof.IsBuilt());

    PosedMesh posed(roof);
    posed.SetBone("base", Matrix43::FromTranslation({0, 2, 0}));
    // Density times area limits the number: 0.5 * 100 = 50, while 100 * 100 = 10000 is capped at
    // 256.
    for (const auto& [density, most] : {std::pair(0.5f, 50u), std::pair(100.0f, 256u)})
    {
        ASSERT_TRUE(roof.BuildSplashSeeds(density));
        std::vector<ra::SplashSeed> seeds;
        EXPECT_FLOAT_EQ(roof.GetSplashSeeds(posed.context, posed.instance.get(),
                                            Matrix43::FromTranslation({20, 0, 0}), seeds),
                        100);
        EXPECT_TRUE(seeds.size() <= most && seeds.size() > most * 3 / 4) << seeds.size();
        for (const ra::SplashSeed& seed : seeds)
        {
            EXPECT_TRUE(seed.position.y == 5 && seed.position.x >= 20 && seed.position.x <= 30);
            EXPECT_TRUE(IsClose(seed.normal, {0, 1, 0}));
        }
    }
    EXPECT_FALSE(AddWall("wall").BuildSplashSeeds(10));
}

TEST_F(MeshTest, ARootGroupShowsAndHidesItsPartsOneByOne)
{
    ra::MeshGroup& pair = AddGroup("pair", false, {&AddArm("left"), &AddArm("right")});
    ra::MeshGroup& root = AddGroup("root", true, {&AddWall("wall", 1, -3), &pair});
    EXPECT_FALSE(root.AddSubMesh({"wall", &pair}));
    EXPECT_FALSE(root.AddSubMesh({"nothing", nullptr}));
    ASSERT_EQ(root.GetPartCount(), 2u);
    EXPECT_STREQ(root.GetPartName(1), "pair");
    EXPECT_THROW(root.GetPartName(2), dbFatalError);
    // The parts share one material, and the two arms share their three bones by name, so nothing
    // is counted twice.
    EXPECT_EQ(root.GetMaterialCount(), 1u);
    EXPECT_EQ(root.GetBoneCount(), 3u);
    EXPECT_EQ(root.GetBoneChannel(2), KeyOf("bone:tip"));

    PosedMesh posed(root);
    const auto countDraws = [&] {
        std::vector<sp::Device::DrawRecord> draws;
        device->SetRecorder(&draws);
        root.Render(*posed.instance);
        device->SetRecorder(nullptr);
        return draws.size();
    };
    EXPECT_EQ(countDraws(), 3u);
    ASSERT_TRUE(posed.Pick(AlongZ(0, 1.1f)));
    EXPECT_FLOAT_EQ(posed.hit.z, -3);

    posed.parts.Set(0, false);
    EXPECT_TRUE(posed.Update());
    EXPECT_EQ(countDraws(), 2u);
    EXPECT_FALSE(static_cast<ra::MeshGroupInstance&>(*posed.instance).GetChildren()[0].instance->HasBuffer());
    ASSERT_TRUE(posed.Pick(AlongZ(0, 1.1f)));
    EXPECT_NEAR(posed.hit.z, -0.5f, 0.001f);

    posed.parts.Set(1, false);
    EXPECT_FALSE(posed.Update());
    EXPECT_EQ(countDraws(), 0u);
    EXPECT_TRUE(ra::MeshGroupInstance(pair, 0, posed.instance.get()).GetChildren().empty());
}

TEST_F(MeshTest, AnAttachedMeshIsPickedWhereItsBoneHasTakenIt)
{
    ra::MeshGroup& root = AddGroup("root", true, {&AddWall("hull", 1, 5)});
    // The matrix is the bone's rest place. With the bone posed at y 1, equal to its rest, the
    // shield still spans y -2 to 2, which is why the box below ends at 2.
    root.AddSubMesh(
        {"shield", &AddWall("shield"), Matrix43::FromTranslation({0, 1, 0}), ra::BoneKeys::FromName("gun")});
    PosedMesh posed(root);
    posed.SetBone("gun", Matrix43::FromTranslation({3, 1, 2}));
    ASSERT_TRUE(posed.Pick(AlongZ(1.5f, 0.5f)));
    EXPECT_TRUE(IsClose(posed.hit, {1.5f, 0.5f, 2}));
    EXPECT_EQ(posed.bone, KeyOf("gun"));

    posed.SetBone("gun", Matrix43::FromTranslation({3, 1, 7})); // behind the hull
    ASSERT_TRUE(posed.Pick(AlongZ(1.5f, 0.5f)));
    EXPECT_FLOAT_EQ(posed.hit.z, 5);
    MathPrim::OBBf box;
    ASSERT_TRUE(root.GetPosedBounds(posed.context, posed.instance.get(), box));
    EXPECT_TRUE(IsClose(box.centre + box.half, {5, 2, 7}));
}

TEST_F(MeshTest, TheCubeIsClosedAndFacesOutwards)
{
    ASSERT_TRUE(ra::CubeMapObject::Create());
    ra::CubeMapObject& cube = *ra::CubeMapObject::Instance();
    for (const Vector3f& axis : Math::Identity3.row)
    {
        for (const Vector3f& side : {axis, -axis})
        {
            Vector3f hit{};
            float best = FLT_MAX;
            // Picking ignores back faces, so a face wound the wrong way would be missed and the
            // hit would not lie on this side.
            ra::PickMeshTriangles(hit, best, cube.vertices, cube.indices, {side * 3, -side}, nullptr,
                                  Math::Identity43);
            EXPECT_TRUE(IsClose(hit, side));
        }
    }
    ra::CubeMapObject::Destroy();
}
}
