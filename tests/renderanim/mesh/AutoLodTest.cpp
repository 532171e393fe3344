/*
 * Reduces small meshes that are built in code and checks the result against numbers that follow
 * from their shapes. Some tests call MeshDecimator directly on a built mesh; another writes level
 * records to a stream and loads them onto a group. Measure sums area, volume and normals, so that
 * a hole or a collapsed side shows as a number. The options belong to the process and not to a
 * test, so the fixture shuts AutoLod down after each one.
 */
#include "TestMeshes.h"

#include "renderanim/mesh/AutoLod.h"
#include "renderanim/mesh/VertexView.h"
#include "tests/kits/core/TempFolder.h"

namespace
{
using Math::Vector3f;

class AutoLodTest : public MeshTest
{
protected:
    ~AutoLodTest() override { ra::AutoLod::Shutdown(); }

    /// Of radius 2, closed, with a seam in its texture.
    ra::RawTriangleMesh& AddBall(const char* name)
    {
        ra::RawTriangleMesh& raw = AddRaw(name);
        AddSheet(raw, 32, 16, [](float u, float v) {
            // The ends are set by hand because sin and cos don't come back to exact zeros there: u
            // = 1 must give the very bytes of u = 0, and a whole ring must shrink to one point at
            // each pole. Adding 0 turns -0 into +0, which has other bytes and would count as
            // another position when welded.
            const float angle = u < 1 ? u * Math::TwoPi : 0,
                        ring = v > 0 && v < 1 ? 2 * std::sin(v * Math::Pi) : 0;
            return Vector3f{ring * std::cos(angle) + 0, -2 * std::cos(v * Math::Pi),
                            ring * std::sin(angle) + 0};
        });
        return raw;
    }

    struct Measures
    {
        float area = 0, volume = 0;
        Vector3f normalSum{}; // 0 for a closed surface
    };

    static Measures Measure(const ra::TriangleMesh& mesh)
    {
        const ra::VertexView<const Vector3f> positions(*mesh.GetVertexSet(), sp::ComponentPosition);
        const ra::TriangleView view(*mesh.GetIndexSet());
        Measures sum;
        for (size_t i = 0; i < view.GetIndices().size(); i += 3)
        {
            const auto p = [&](size_t k) { return positions[view.GetIndices()[i + k]]; };
            const Vector3f normal = Math::Cross(p(1) - p(0), p(2) - p(0));
            sum.area += Math::Length(normal) / 2;
            // The signed volume of a tetrahedron from the origin to this triangle; over a closed
            // surface, what lies outside cancels.
            sum.volume += Math::Dot(p(0), normal) / 6;
            sum.normalSum += normal;
        }
        return sum;
    }
};

TEST_F(AutoLodTest, ABallStaysClosedAndRound)
{
    for (const bool reuse : {true, false})
    {
        const std::unique_ptr<ra::TriangleMesh> ball = ra::BuildTriangleMesh(&AddBall("ball"));
        const Measures before = Measure(*ball);
        ra::MeshDecimator{.reuse = reuse}.DecimateToCount(*ball, 200);
        EXPECT_EQ(ball->GetTriangleCount(), 200u);
        // A closed ball of 200 triangles has 200 / 2 + 2 = 102 corners. The rest of the bound
        // leaves room for vertices doubled along the seam.
        EXPECT_LT(ball->GetVertexSet()->GetVertexCount(), 160);
        EXPECT_TRUE(IsClose(Measure(*ball).normalSum, {0, 0, 0}));
        EXPECT_GT(Measure(*ball).volume, 0.88f * before.volume);
    }
}

TEST_F(AutoLodTest, AFlatSheetLosesAllButItsCornersAndKeepsItsTexture)
{
    const std::unique_ptr<ra::TriangleMesh> wall = ra::BuildTriangleMesh(&AddWall("wall", 12));
    ra::MeshDecimator().DecimateWithError(*wall, 1, 0.01f);
    // Inner vertices of a flat sheet go at no error, while losing a corner would cost more than
    // 0.01. So two triangles remain, though 1 was asked for.
    EXPECT_EQ(wall->GetTriangleCount(), 2u);
    EXPECT_NEAR(Measure(*wall).area, 16, 0.001f);
    const ra::VertexView<const Vector3f> positions(*wall->GetVertexSet(), sp::ComponentPosition);
    const ra::VertexView<const Math::Vector2f> texCoords(*wall->GetVertexSet(), sp::ComponentTexCoord0);
    for (uint32_t i = 0; i < positions.size(); ++i)
    {
        EXPECT_TRUE(IsClose(positions[i], {4 * texCoords[i].x - 2, 4 * texCoords[i].y - 2, 0}));
    }
}

TEST_F(AutoLodTest, TheErrorBoundEndsTheReduction)
{
    uint32_t last = 0;
    for (const float bound : {0.15f, 0.02f, 0.005f})
    {
        const std::unique_ptr<ra::TriangleMesh> ball = ra::BuildTriangleMesh(&AddBall("ball"));
        ra::MeshDecimator().DecimateWithError(*ball, 10, bound);
        EXPECT_GT(ball->GetTriangleCount(), last);
        last = ball->GetTriangleCount();
    }
}

TEST_F(AutoLodTest, AFileAsksForLevelsThatStillBendAndMorph)
{
    ra::MeshGroup& root =
        AddGroup("root", true, {&AddArm("arm"), &AddGroup("rocks", false, {&AddBall("ball")})});
    root.AddSubMesh({"done", bag.meshes.Add(ra::BuildTriangleMesh(&AddWall("done")))});
    // The second arm_far is passed over: 102 triangles, checked below, are 0.2 of the arm's 512,
    // not 0.1. No mesh is called nobody, and done_far fails. That leaves two records, and 3 + 2
    // parts in the root.
    const ra::AutoLodLevel levels[] = {{"arm_far", "arm", 0.2f},
                                       {"arm_far", "arm", 0.1f},
                                       {"rocks_far", "rocks", 0.25f},
                                       {"nothing", "nobody", 0.5f},
                                       {"done_far", "done", 0.5f}};
    RamStream stream;
    Chunky file(stream);
    ra::WriteAutoLodLevels(file, levels);
    stream.SetPosition(0);
    ra::AutoLodList records;
    ASSERT_TRUE(ra::AutoLODMeshLoad(file, &root, bag, records));

    ASSERT_EQ(records.size(), 2u);
    ASSERT_EQ(root.GetPartCount(), 5u);
    EXPECT_STREQ(root.GetPartName(3), "arm_far");
    EXPECT_TRUE(log.Contains("AutoLODMeshLoad: Can't generate mesh: done_far"));
    const ra::Mesh* ball = static_cast<ra::MeshGroup*>(records[1].generated)->GetSubMesh(0).mesh;
    // 32 x 16 quads make 1024 triangles, of which 64 at the poles have no area and drop out; a
    // quarter of 960 is 240.
    EXPECT_NEAR(static_cast<const ra::TriangleMesh*>(ball)->GetTriangleCount(), 240, 2);
    EXPECT_NEAR(static_cast<ra::TriangleMesh*>(records[0].generated)->GetTriangleCount(), 102, 2);

    PosedMesh arm(*records[0].generated);
    arm.BendArm();
    ASSERT_TRUE(arm.Pick({{-1.95f, 2, -9}, {0, 0, 1}}));
    EXPECT_EQ(arm.bone, KeyOf("tip"));
    EXPECT_NEAR(arm.hit.z, -0.5f, 0.06f);
    arm.Set(KeyOf("swell"), 1.0f);
    ASSERT_TRUE(arm.Pick({{-1.95f, 2, -9}, {0, 0, 1}}));
    EXPECT_LT(arm.hit.z, -0.8f);
}

TEST_F(AutoLodTest, TheOptionsFileChangesOnlyWhatItNames)
{
    const TempFolder tools("toolsdata");
    tools.Write("autoloddecimator.lua",
                "AutoLodDecimatorOptions = {mergeDist = 0.01, boundaryPenalty = 'much'}");
    ASSERT_TRUE(ra::AutoLod::Setup());
    // Given as a distance but kept squared: 0.01 * 0.01. The penalty is a string where a number
    // belongs, so it stays at 100.
    EXPECT_FLOAT_EQ(ra::AutoLod::GetDecimator().mergeDistSq, 0.0001f);
    EXPECT_EQ(ra::AutoLod::GetDecimator().boundary, 100);
}
}
