/*
 * Checks what the loaders do with structure files that are wrong or old. Two tests spoil a sound
 * model, save it, and expect RMLoad to return nothing and the log to name the mesh and the reason;
 * saving has to let the damage through for this to work. The third writes a version 1 ribbon group
 * chunk by hand and compares the fields that the loader fills in or converts.
 */
#include "TestStructures.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/structures/ChunkLists.h"

using namespace ra;

using StructureFiles = StructureTest;

TEST_F(StructureFiles, AGroupOutsideABuildingIsRefused)
{
    for (const std::string name : {"outside", "seams"})
    {
        const std::unique_ptr<RenderModel> model = MakeBuilding();
        // MakeBuilding has already put the panel group "outside" and the ribbon group "seams" in
        // the bag. Hanging one of them on the root as well is the whole error.
        model->GetRootMesh()->AddSubMesh({"stray", model->GetBag().meshes.Find(name)});
        SaveModel("bad", *model);
        EXPECT_FALSE(RMLoad("bad"));
        // The message holds the mesh name, so the second turn cannot pass on the line logged by
        // the first.
        EXPECT_TRUE(log.Contains("RENDER ANIM -- bad: Mesh [" + name + "] stands outside a building"));
    }
}

TEST_F(StructureFiles, AMergedMeshThatNamesWhatItLacksIsRefused)
{
    using Spoil = void (*)(MergedMesh&);
    // Two parts have the indices 0 and 1, so an influence on part 2 is one too far. Their two
    // squares use the vertices 0 to 7, so index 8 is one too far as well.
    const std::pair<Spoil, const char*> cases[] = {
        {[](auto& m) { m.parts[1].indices[0] = 8; }, "has an index beyond"},
        {[](auto& m) {
             m.boneTriangles = {{0, 1, 8}};
         },
         "has an index beyond"},
        {[](auto& m) {
             m.bones[0].influences = {{2, m.bounds}};
         },
         "has a bone that moves a part"},
        {[](auto& m) {
             m.parts[1].bones = {0, 1};
         },
         "has a part that hangs on a bone"},
        {[](auto& m) { m.indexSetKind = 99; }, "has indices of an unknown kind"}};
    for (const auto& [spoil, reason] : cases)
    {
        const std::unique_ptr<RenderModel> model = MakeMerged(2);
        auto& mesh = static_cast<MergedMesh&>(*model->GetBag().meshes.Find("merged"));
        // Leaves just bone 0: the third case needs it to exist, and the fourth needs bone 1 to be
        // missing.
        mesh.bones.resize(1);
        spoil(mesh);
        SaveModel("bad", *model);
        // The first two cases expect the same text, so a line left over from the first would let
        // the second pass.
        log.Clear();
        EXPECT_FALSE(RMLoad("bad"));
        EXPECT_TRUE(log.Contains(std::string("RENDER ANIM -- bad: Mesh [merged] ") + reason)) << reason;
    }
}

TEST_F(StructureFiles, TheOldestRibbonGroupIsFilledIn)
{
    const std::unique_ptr<RenderModel> model = MakeBareModel();
    PieceGeometry square;
    FillSquare(square, {0, 0, 0});
    RamStream bytes;
    {
        Chunky out(bytes);
        out.WriteFolderChunkName(RibbonMeshGroupLoad::ChunkId, 1, "old");
        out.WriteDataChunk(DataChunkId, 1);
        out.WriteString("plaster");
        out.WriteString("Seams");
        out.WriteU32(1);
        out.WriteString("seam");
        out.WriteString("Brick");
        WriteList(out, square.indices);
        // Four lists of three floats per corner are followed by three lists of two. The same data
        // can serve for several lists, as the checks below look at few of the values.
        for (int list = 0; list < 4; ++list)
        {
            WriteList(out, square.positions);
        }
        for (int list = 0; list < 3; ++list)
        {
            WriteList(out, square.secondTexCoords);
        }
        out.WriteU32(0);
        WriteList(out, std::vector<Math::Vector4f>{{1, 2, 3, 4}});
        out.WriteU32(2);
        WriteBone(out, {});
        WriteBone(out, {.keys = BoneKeys::FromName("hatch")});
        out.WriteU32(1); // the ribbon's bone
        CustomAttributes::Write(out, {});
        out.PopChunk();
        for (int volume = 0; volume < 3; ++volume)
        {
            BoundVolumeIO::Save(out, {});
        }
        out.PopChunk();
    }
    std::vector<uint8_t> data = bytes.GetData();
    Chunky in(std::make_unique<RamStream>(data));
    const std::unique_ptr<RibbonMeshGroup> group = RibbonMeshGroupLoad::Load(in, model->GetBag());
    const Ribbon& ribbon = group->ribbons.at(0);
    EXPECT_EQ(ribbon.substance, KeyOf("brick"));
    // The file has two numbers for each corner, {1, 0} for corner 1, and the loader adds -1 as the
    // third.
    EXPECT_EQ(ribbon.damageCoords[1], (Math::Vector3f{1, 0, -1}));
    // Written as {1, 2, 3, 4}; x comes back with its sign turned.
    EXPECT_EQ(ribbon.cutPlanes[0], (Math::Vector4f{-1, 2, 3, 4}));
    // The single bone index in the file becomes a list of one.
    EXPECT_EQ(group->boneLists[0], std::vector<uint32_t>{1});
}
