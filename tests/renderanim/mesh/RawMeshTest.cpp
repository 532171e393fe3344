/*
 * Follows raw meshes from welding and influences through normals and tangents to the built mesh.
 * The steps depend on each other: tangents need normals, and a build needs both when the
 * material's shader reads them. Expected counts come from shapes simple enough to work out by
 * hand. Failures are told apart by the returned value, the error text or the lines in the log.
 */
#include "TestMeshes.h"

#include "renderanim/mesh/RawTriangleMeshUtil.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/mesh/WeldElements.h"

namespace
{
using Math::Vector3f;
using RawMeshTest = MeshTest;
namespace Util = ra::RawTriangleMeshUtil;

TEST(WeldElements, KeepsOneOfEachInTheOrderOfTheBytes)
{
    std::vector<uint32_t> words{0x0001, 0x0100, 0x0001}, remap;
    ra::WeldElements(words, remap);
    // Sorted by bytes as they lie in memory, low byte first, so 0x0100 (00 01) comes before 0x0001
    // (01 00). In remap, each old place has its new index: the two equal words both go to 1.
    EXPECT_EQ(words, (std::vector<uint32_t>{0x0100, 0x0001}));
    EXPECT_EQ(remap, (std::vector<uint32_t>{1, 0, 1}));

    std::vector<float> zeros{0.0f, -0.0f};
    ra::WeldElements(zeros, remap);
    // The two zeros compare equal as floats but differ in the sign bit, so neither is dropped.
    EXPECT_EQ(zeros.size(), 2u);
}

TEST(Influence, IsMergedScaledAndOrdered)
{
    // Bone 7 collects 1 + 2 = 3 and bone 2 has 1; the 5 belongs to no bone and is dropped. Over a
    // sum of 4, that makes 0.75 and 0.25.
    ra::Influence influence{{7, 2, 7, ra::Influence::Unused}, {1, 1, 2, 5}};
    ra::NormalizeInfluence(influence);
    EXPECT_EQ(std::pair(influence.bone[0], influence.weight[0]), std::pair(7u, 0.75f));
    EXPECT_EQ(std::pair(influence.bone[1], influence.weight[1]), std::pair(2u, 0.25f));
    EXPECT_EQ(influence.weight[2] + influence.weight[3], 0);

    ra::Influence none;
    ra::NormalizeInfluence(none);
    EXPECT_EQ(none.weight[0], 0);
}

TEST_F(RawMeshTest, SmoothingGroupsDecideWhereAnEdgeIsHard)
{
    // The edge is smooth when the two groups share a bit: 3 and 6 share 2, but 1 and 2 share none,
    // and neither do two zeros. A smooth roof has three normals, one for the ridge and one for
    // each outer corner; a hard one has just the two of its faces.
    const struct
    {
        uint32_t left, right;
        size_t normals;
    } cases[] = {{1, 1, 3}, {3, 6, 3}, {1, 2, 2}, {0, 0, 2}};
    for (const auto& [left, right, normals] : cases)
    {
        ra::RawTriangleMesh roof;
        roof.positions = {{0, 1, 0}, {0, 1, 1}, {-1, 0, 0}, {1, 0, 0}, {0, 1, 2}};
        roof.AddTriangle(0, 1, 4); // a line
        roof.AddTriangle(0, 2, 1, left);
        roof.AddTriangle(0, 1, 3, right);
        EXPECT_EQ(Util::ComputeNormals(roof), Util::NormalsComputed);
        ASSERT_EQ(roof.triangles.size(), 2u);
        EXPECT_EQ(roof.normals.size(), normals);
        EXPECT_EQ(bool(IsClose(roof.normals[roof.triangles[0].normal[0]], {0, 1, 0})), normals == 3);
        EXPECT_EQ(Util::ComputeNormals(roof), Util::NormalsKept);
    }

    ra::RawTriangleMesh leaf;
    leaf.positions = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}};
    leaf.AddTriangle(0, 1, 2);
    // The same three corners wound the other way, so the two face normals add up to zero and leave
    // no direction.
    leaf.AddTriangle(0, 2, 1);
    EXPECT_EQ(Util::ComputeNormals(leaf), Util::NormalsDoubtful);
}

TEST_F(RawMeshTest, TangentsFollowTheTextureAndNameWhatIsWrong)
{
    ra::RawTriangleMesh& wall = AddWall("wall");
    std::string error;
    EXPECT_FALSE(Util::ComputeTangentFrames(error, wall, 0, false));
    EXPECT_EQ(error, "no normals");
    Util::ComputeNormals(wall);
    EXPECT_FALSE(Util::ComputeTangentFrames(error, wall, 3, false));
    EXPECT_EQ(error, "no texture coordiantes on mapping channel [3]");

    for (Math::Vector2f& uv : wall.texCoords[0])
    {
        // The new u grows with y and the new v against x, at twice the rate. Hence the tangent +y
        // and the binormal -x, both of length 1 in spite of the scale.
        uv = {uv.y, -2 * uv.x};
    }
    ASSERT_TRUE(Util::ComputeTangentFrames(error, wall, 0, false));
    ASSERT_EQ(wall.tangents.size(), 4u);
    EXPECT_TRUE(IsClose(wall.tangents[1], {0, 1, 0}));
    EXPECT_TRUE(IsClose(wall.binormals[1], {-1, 0, 0}));

    std::ranges::fill(wall.texCoords[0], Math::Vector2f{});
    EXPECT_FALSE(Util::ComputeTangentFrames(error, wall, 0, false));
    EXPECT_EQ(error, "identical texture coordinates");
    // Even after a failure, the tangent is filled with a small vector that isn't zero.
    EXPECT_EQ(wall.tangents[0], (Vector3f{0.001f, 0, 0}));
    // The texture coordinates are still identical, so the next error shows that the check for
    // degenerate triangles comes first.
    wall.positions[2] = wall.positions[0];
    EXPECT_FALSE(Util::ComputeTangentFrames(error, wall, 0, false));
    EXPECT_EQ(error, "degenerate triangles");
}

TEST_F(RawMeshTest, ABillboardGetsItsTangentsAsTheEyeSeesThem)
{
    ra::RawTriangleMesh& card = AddRaw("card");
    AddSheet(card, 1, 1, [](float u, float v) { return Vector3f{0, v, u}; });
    card.material = AddMaterial("sprite", "model_billboard");
    card.GetCustomAttributes().SetBool("billboard", true);
    Util::ComputeNormals(card);
    std::string error;
    for (const bool honour : {false, true})
    {
        ASSERT_TRUE(Util::ComputeTangentFrames(error, card, 0, honour));
        // The card stands in the plane of y and z with u along z. The attribute is set in both
        // rounds; the argument decides if it counts.
        EXPECT_NEAR(std::abs(card.tangents[0].z), honour ? 0 : 1, 0.001f);
    }
}

TEST_F(RawMeshTest, BuildsOnFirstUseWithOnlyWhatIsUsed)
{
    ra::RawTriangleMesh& raw = AddArm("arm");
    raw.AddTriangle(0, 16, 1); // the seam's two ends lie in one place
    raw.GetCustomAttributes().SetBool("NoScarring", true);
    EXPECT_EQ(raw.GetBoneName(3), Dictionary::Key::INVALID);
    EXPECT_FALSE(raw.IsBuilt());

    const ra::TriangleMesh* built = raw.GetBuiltMesh();
    ASSERT_TRUE(built);
    EXPECT_EQ(built->GetTriangleCount(), 512u);
    EXPECT_EQ(built->GetVertexSet()->GetVertexCount(), 17 * 17);
    ASSERT_EQ(built->GetBoneCount(), 2u);
    EXPECT_EQ(built->GetBoneName(1), KeyOf("tip"));
    // These are index counts, three to a triangle: each triangle belongs to one bone, and the
    // degenerate one is gone.
    EXPECT_EQ(built->GetBoneTriangles(0).size() + built->GetBoneTriangles(1).size(), 512u * 3);
    EXPECT_EQ(built->GetCustomAttributes(), raw.GetCustomAttributes());
    EXPECT_EQ(raw.bones.size(), 3u);
    EXPECT_EQ(raw.GetBuiltMesh(), built);
    EXPECT_FALSE(ra::RawTriangleMesh(raw).IsBuilt());
    EXPECT_EQ(log.Count(ArtChannel), 0);

    raw.material = AddMaterial("leaf", "model_alpha");
    const sp::VertexSet::ComponentList list = ra::BuildTriangleMesh(&raw)->GetVertexSet()->GetComponentList();
    EXPECT_TRUE(list.IsUsed(sp::ComponentNormal));
    EXPECT_FALSE(list.IsUsed(sp::ComponentTangent));
}

TEST_F(RawMeshTest, WarnsOfWhatTheShaderWillMiss)
{
    ra::RawTriangleMesh& raw = AddWall("wall");
    // Outside 1 to 4, so index 1 is used instead, which the wall lacks: it has coordinates at
    // index 0. Both faults are warnings, and the mesh is built all the same.
    raw.GetCustomAttributes().SetInteger("tangentBasisChannel", 5);
    ASSERT_TRUE(ra::BuildTriangleMesh(&raw));
    EXPECT_TRUE(log.Contains("on [wall] must be between 1 and 4."));
    EXPECT_TRUE(
        log.Contains("Tangent space error [no texture coordiantes on mapping channel [1]] with [wall]."));

    log.Clear();
    raw.GetCustomAttributes().SetName("filename", "wall.obj");
    ASSERT_TRUE(ra::BuildTriangleMesh(&raw));
    EXPECT_FALSE(log.Contains("angent space") || log.Contains("between"));
    EXPECT_TRUE(log.Contains("Error: Mesh is missing vertex component [tangent]."));
}

TEST_F(RawMeshTest, AMeshThatCannotBeBuiltShowsNothing)
{
    ra::RawTriangleMesh& raw = AddRaw("field");
    raw.material = AddMaterial("flat", "rendersimple");
    AddSheet(raw, 255, 255, [](float u, float v) { return Vector3f{u, v, 0}; });
    // 256 x 256 vertices, with indices up to 65535: the most that 16 bits can name. The vertex
    // added next has to be in a triangle, since a build leaves out what isn't used.
    EXPECT_TRUE(ra::BuildTriangleMesh(&raw)); // 65536 vertices

    raw.positions.push_back({5, 5, 5});
    raw.texCoords[0].push_back({});
    raw.AddTriangle(0, 1, 65536);
    log.Clear();
    EXPECT_FALSE(raw.Prepare());
    const std::unique_ptr<ra::MeshInstance> instance = raw.CreateInstance(0, nullptr);
    raw.Render(*instance);
    // Preparing, creating an instance and rendering all go without a built mesh, yet the failure
    // is reported once.
    EXPECT_EQ(log.Lines(ArtChannel),
              std::vector<std::string>{"Mesh [field] can't be built: it has too many vertices."});
}
}
