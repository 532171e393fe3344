/*
 * Checks that many small meshes merged into one draw still act as separate parts, which can be
 * hidden, hit by a ray, sorted by depth and moved by bones. A test builds a model with MakeMerged,
 * may alter its MergedMesh, sends it through SaveAndFetch and compares the draws, hits and index
 * sets of the instances it spawns. Changes to the source mesh must come before SaveAndFetch, as
 * the instances are made from what was saved. The last test instead writes a version 1 chunk by
 * hand and feeds it to the loader.
 */
#include "TestStructures.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/structures/ChunkLists.h"

using namespace ra;

class Merged : public StructureTest
{
protected:
    ~Merged() override
    {
        // The switches are shared by the tests, so they are cleared here, which also happens when
        // an ASSERT leaves a test early. Left on, they could change the draw counts of later
        // tests.
        ViewSwitches::Get().mergedMeshesMaySplit = ViewSwitches::Get().mergedMeshesSplit = false;
    }

    static MergedMesh& GetMesh(const RenderModel& model)
    {
        return dynamic_cast<MergedMesh&>(*model.GetRootMesh()->GetSubMesh(0).mesh);
    }

    /// Part i follows bone i + 1, and the last bone stands 3 higher than it was modelled.
    static void AddBones(RenderModel& model)
    {
        MergedMesh& mesh = GetMesh(model);
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentBlendIndices, sp::TypeByte4);
        list.Add(sp::ComponentBlendWeights, sp::TypeByte4);
        auto vertices = std::make_unique<sp::VertexSet>();
        vertices->Initialise(list, mesh.vertices->GetVertexCount());
        auto skeleton = std::make_unique<Skeleton>();
        // Bone 0 is left empty and no part follows it. From here on mesh bone i + 1 is skeleton
        // bone i, so part 4 hangs on mesh bone 5, which is named "bone4".
        mesh.bones.resize(1);
        for (uint32_t i = 0; i < mesh.parts.size(); ++i)
        {
            const std::string name = "bone" + std::to_string(i);
            mesh.bones.push_back({{.keys = BoneKeys::FromName(name)}});
            skeleton->AddBone(name, -1,
                              Matrix43::FromTranslation({0, i + 1 == mesh.parts.size() ? 3.f : 0.f, 0}));
            // Vertices are reached through the indices, so a corner shared by two triangles is
            // written twice with the same values. Positions still come from mesh.vertices, which
            // is why the new set replaces it after the loop.
            for (const uint16_t vertex : mesh.parts[i].indices)
            {
                VertexView<Math::Vector3f>(*vertices, sp::ComponentPosition)[vertex] =
                    VertexView<Math::Vector3f>(*mesh.vertices, sp::ComponentPosition)[vertex];
                VertexView<uint32_t>(*vertices, sp::ComponentBlendIndices)[vertex] = i + 1;
                VertexView<uint32_t>(*vertices, sp::ComponentBlendWeights)[vertex] = 0x00FF0000;
            }
        }
        mesh.vertices = std::move(vertices);
        skeleton->FinishSkeleton();
        model.SetSkeleton(std::move(skeleton));
        // These work on the mesh as it stands, so the vertices with their bone indices have to be
        // in place first.
        MergedMeshBuilder::ComputeBounds(mesh);
        MergedMeshBuilder::ComputePartBones(mesh);
        MergedMeshBuilder::ComputeBoneTriangles(mesh);
    }
};

TEST_F(Merged, TwoHundredPartsAreOneDrawWithoutThoseThatAreHidden)
{
    const Inv::ResourceRef model = SaveAndFetch("heap", *MakeMerged(200));
    const auto first = Spawn(model), second = Spawn(model);
    ASSERT_EQ(CountDraws(*first), 1u);
    // 200 squares of two triangles give 200 * 6 = 1200 indices.
    EXPECT_EQ(draws[0].indices, 1200);
    EXPECT_EQ(GetChild<MergedMeshInstance>(*first).GetIndexSet(),
              GetChild<MergedMeshInstance>(*second).GetIndexSet());
    // Part 7 spans x 14 to 15 at z 7.
    EXPECT_EQ(GetDepthAt(*first, 14.5f), 7);

    first->GetMeshSelectors().SetPartMode("part7", MeshSelectorInstance::ForceHidden);
    first->GetMeshSelectors().SetPartMode("part199", MeshSelectorInstance::ForceHidden);
    ASSERT_EQ(CountDraws(*first), 1u);
    // Two squares less: 1200 - 12 = 1188. The second instance must still hit part 7 below, so
    // hiding may not alter the index set that both shared.
    EXPECT_EQ(draws[0].indices, 1188);
    EXPECT_EQ(GetDepthAt(*first, 14.5f), -1);
    EXPECT_EQ(GetDepthAt(*second, 14.5f), 7);
    // Part 199 was the far end, so the box now runs from z 0 to 198, half of which is 99. With
    // that part it would be 99.5.
    EXPECT_EQ(first->GetBoundVolume().GetOBB().half.z, 99);

    ViewSwitches::Get().mergedMeshesMaySplit = true;
    EXPECT_EQ(CountDraws(*first), 1u) << "small parts are not worth it";
    // This switch forces the split that the other one merely permits: 200 parts less 2 hidden ones
    // give 198 draws.
    ViewSwitches::Get().mergedMeshesSplit = true;
    EXPECT_EQ(CountDraws(*first), 198u);
    first->GetMeshSelectors().HideAllParts();
    EXPECT_EQ(CountDraws(*first), 0u);
}

TEST_F(Merged, SortedPartsGoFromFarToNear)
{
    const std::unique_ptr<RenderModel> source = MakeMerged(3);
    GetMesh(*source).sortsParts = true;
    // Nothing is rendered before the order is read, so the sorting happens in Spawn and the
    // transforms have to be set before it. With identity matrices depth is z, and part 2 at z 2 is
    // the farthest.
    for (int stack = 0; stack < 3; ++stack)
    {
        services.device->SetTransform(stack, Math::Identity4);
    }
    const auto heap = Spawn(SaveAndFetch("heap", *source));
    const std::span<const uint32_t> order = GetChild<MergedMeshInstance>(*heap).GetVisibleParts();
    EXPECT_EQ(std::vector(order.begin(), order.end()), (std::vector<uint32_t>{2, 1, 0}));
}

TEST_F(Merged, PartsFollowTheirBones)
{
    const std::unique_ptr<RenderModel> source = MakeMerged(5);
    AddBones(*source);
    // The box reaches 20 each way and so takes in the raised part; the bounds cannot be what makes
    // a ray miss.
    GetMesh(*source).bounds.SetOBB({{0, 0, 0}, {20, 20, 20}, Math::Identity3});
    const auto heap = Spawn(SaveAndFetch("heap", *source));
    const auto& instance = GetChild<MergedMeshInstance>(*heap);
    Math::Vector3f hit;
    Dictionary::Key bone;
    // Part 4 was modelled at y 0 to 1 and its bone lifts it to 3 to 4. A ray at y 0.4 passes below
    // it, one at 3 + 0.4 hits.
    EXPECT_EQ(GetDepthAt(*heap, 8.5f), -1);
    ASSERT_TRUE(heap->IntersectRay({{8.5f, 3.4f, -5}, {0, 0, 1}}, hit, &bone));
    EXPECT_EQ(bone, KeyOf("bone4"));
    // The five visible parts use five bones, more than the four slots can hold, and the last slot
    // is -1.
    EXPECT_EQ(instance.GetIndexSet()->boneRemap, (Math::Vector4f{1, 2, 3, -1}));

    for (const char* part : {"part0", "part2", "part3"})
    {
        heap->GetMeshSelectors().SetPartMode(part, MeshSelectorInstance::ForceHidden);
    }
    // Called for its pose update and render, which bring the index set up to date; the count is
    // dropped. Parts 1 and 4 remain, on bones 2 and 5, and the last bone fills the slots left
    // over.
    CountDraws(*heap);
    EXPECT_EQ(instance.GetIndexSet()->boneRemap, (Math::Vector4f{2, 5, 5, 5}));
}

TEST_F(Merged, WhatAnOldFileLacksIsComputed)
{
    const std::unique_ptr<RenderModel> source = MakeMerged(2);
    AddBones(*source);
    const MergedMesh& mesh = GetMesh(*source);
    RamStream bytes;
    {
        Chunky out(bytes);
        // Version 1 sends the loader down its path for outdated files, so the writes below have to
        // keep the order and sizes of that layout.
        out.WriteFolderChunkName(MergedMeshLoad::ChunkId, 1, "old");
        out.WriteDataChunk(DataChunkId, 5);
        out.WriteBool(false);
        out.WriteU32(2);
        for (const MergedMeshPart& part : mesh.parts)
        {
            WriteList(out, part.indices);
            // Thirteen bytes are the text without its terminator.
            out.WriteGenericStruct("unused centre", 13);
            out.WriteString(part.name);
        }
        MeshLoadUtil::WriteVertexSet(out, *mesh.vertices);
        MeshLoadUtil::WriteIndexSet(out, sp::IndexSet());
        out.WriteString("plaster");
        // The bone count: the empty bone 0 and one for each of the two parts.
        out.WriteU32(3);
        std::ranges::for_each(mesh.bones, [&](const MergedMeshBone& bone) { WriteBone(out, bone); });
        // Four written zeros and the literal's own terminator make up the 5 bytes.
        out.WriteGenericStruct("\0\0\0\0", 5);
        out.PopChunk();
        for (int volume = 0; volume < 4; ++volume)
        {
            // The mesh's own volume comes first and volume v belongs to bone v - 1, so the empty
            // one at 2 is that of bone 1, which the log has to name.
            BoundVolumeIO::Save(out, volume == 2 ? BoundVolume() : mesh.bounds);
        }
        out.WriteDataChunk(DataChunkId, 5);
        out.WriteArray(std::vector<uint32_t>(5).data(), 5); // two ranges, and three bones without influences
        out.PopChunk();
        BoundVolumeIO::Save(out, mesh.bounds);
        BoundVolumeIO::Save(out, mesh.bounds);
        out.PopChunk();
    }
    std::vector<uint8_t> data = bytes.GetData();
    Chunky in(std::make_unique<RamStream>(data));
    const std::unique_ptr<MergedMesh> old = MergedMeshLoad::Load(in, source->GetBag());
    // The file stores neither of these lists, so the loader has to work them out. Part 1 follows
    // bone 2, and that bone therefore moves the triangles of part 1.
    EXPECT_EQ(old->parts[1].bones, std::vector<uint32_t>{2});
    EXPECT_EQ(old->boneTriangles[2], mesh.parts[1].indices);
    EXPECT_TRUE(log.Contains("MergedMesh 'old' has an outdated format"));
    EXPECT_TRUE(log.Contains("INVALID BVOL -- Bone 1 (bone0) of mesh old"));
}
