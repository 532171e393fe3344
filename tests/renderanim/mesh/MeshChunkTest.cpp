/*
 * Saves meshes to bytes in memory, loads them into a new bag and checks that they come back alike
 * and can be posed, or are refused with the expected message. SaveMesh and Load are the two halves
 * of that path; tests damage either the mesh before it is saved or the bytes afterwards. Older
 * layouts are put together word by word. The last tests call the helpers that pack weights and
 * vertices directly. The loaders are registered globally, so nothing can be saved or loaded once a
 * test has cleared them.
 */
#include "TestMeshes.h"

#include "renderanim/mesh/AutoLod.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/VertexView.h"
#include "tests/support/Mutator.h"

namespace
{
using Bytes = std::vector<uint8_t>;
using Math::Vector3f;

template<class F> Bytes WriteBytes(F write)
{
    Bytes bytes;
    RamStream stream(bytes);
    Chunky file(stream);
    write(file);
    return bytes;
}

Bytes SaveMesh(const ra::Mesh& mesh)
{
    return WriteBytes([&](Chunky& file) { ra::MeshLoaders::Save(mesh, file); });
}

void WriteWords(ByteStreamAdapter& stream, std::initializer_list<uint32_t> words)
{
    stream.WriteArray(words.begin(), words.size());
}

class MeshChunkTest : public MeshTest
{
protected:
    /// Into a bag of its own, which has the fixture's material. Null, with the reason in `error`, when it
    /// throws.
    ra::Mesh* Load(Bytes bytes)
    {
        // The old bag goes, and the meshes of the previous Load with it, so no pointer may be kept
        // across two calls.
        loaded = std::make_unique<ra::ObjectBag>();
        loaded->materials.AddShared(paint);
        RamStream stream(bytes);
        Chunky file(stream);
        try
        {
            return loaded->meshes.Add(ra::MeshLoaders::Load(file, *loaded));
        }
        catch (const std::runtime_error& refusal)
        {
            // A later success doesn't clear this, so it has a meaning only when Load has just
            // returned null.
            error = refusal.what();
            return nullptr;
        }
    }

    /// A built arm, a raw one, and a wall that is used twice.
    ra::MeshGroup& AddEverything()
    {
        ra::RawTriangleMesh& raw = AddArm("built");
        raw.GetCustomAttributes().SetName("material", "Steel");
        ra::Mesh* built = bag.meshes.Add(ra::BuildTriangleMesh(&raw));
        ra::Mesh* wall = &AddWall("wall", 1, 4);
        ra::MeshGroup& group =
            AddGroup("root", false, {built, &AddGroup("inner", false, {&AddArm("raw"), wall})});
        group.AddSubMesh(
            {"door", wall, Matrix43::FromTranslation({9, 0, 0}), ra::BoneKeys::FromName("hinge")});
        return group;
    }

    std::unique_ptr<ra::ObjectBag> loaded;
    std::string error;
};

TEST_F(MeshChunkTest, WhatIsWrittenComesBackAndWorks)
{
    const Bytes bytes = SaveMesh(AddEverything());
    auto* group = dynamic_cast<ra::MeshGroup*>(Load(bytes));
    ASSERT_TRUE(group) << error;
    EXPECT_EQ(SaveMesh(*group), bytes);
    // Root, inner, built, raw and wall. The wall hangs in two places but comes back as one mesh
    // that both share.
    EXPECT_EQ(loaded->meshes.GetCount(), 5u);
    EXPECT_EQ(group->FindSubMesh("door")->mesh, loaded->meshes.Find("wall"));
    EXPECT_EQ(group->FindSubMesh("door")->bone.channel, KeyOf("bone:hinge"));
    EXPECT_FALSE(group->FindSubMesh("built")->IsAttached());

    for (const char* name : {"built", "raw"})
    {
        PosedMesh arm(*loaded->meshes.Find(name));
        arm.BendArm();
        arm.Set(KeyOf("swell"), 1.0f);
        ASSERT_TRUE(arm.Pick({{-1.875f, 2, -9}, {0, 0, 1}})) << name;
        EXPECT_EQ(arm.bone, KeyOf("tip"));
        EXPECT_NEAR(arm.hit.z, -0.75f, 0.01f);
    }
}

TEST_F(MeshChunkTest, WritingAMorphedMeshKeepsItsShapeAtRest)
{
    const std::unique_ptr<ra::TriangleMesh> mesh = ra::BuildTriangleMesh(&AddArm("arm"));
    const Bytes atRest = SaveMesh(*mesh);
    // The posed object is gone at the end of this statement, so a difference in the bytes could
    // come only from something it left in the mesh.
    PosedMesh(*mesh).Set(KeyOf("swell"), 1.0f);
    EXPECT_TRUE(SaveMesh(*mesh) == atRest);
}

TEST_F(MeshChunkTest, RefusesWhatWouldReachOutside)
{
    const auto refusal = [&](const ra::Mesh& mesh) { return Load(SaveMesh(mesh)) ? "loaded" : error; };
    const auto build = [&] { return ra::BuildTriangleMesh(&AddArm("arm")); };

    std::unique_ptr<ra::TriangleMesh> mesh = build();
    // The arm has 289 vertices, numbered 0 to 288, so this is the first index too far.
    const uint16_t index = 17 * 17;
    mesh->GetIndexSet()->SetIndecies(5, 1, &index);
    EXPECT_EQ(refusal(*mesh), "Mesh [arm] has an index beyond its vertices.");

    mesh = build();
    // As bytes, this is one 2 and three zeros. The built arm has bones 0 and 1, so 2 is the first
    // that it lacks.
    const uint32_t bones = 2;
    mesh->GetVertexSet()->WriteArray(sp::ComponentBlendIndices, &bones, 0, 1);
    EXPECT_EQ(refusal(*mesh), "Mesh [arm] has a vertex that follows a bone that it doesn't have.");

    mesh = build();
    mesh->SetMaterial(0, AddMaterial("Paint", "model"));
    EXPECT_EQ(refusal(*mesh), "unable to load material.");

    // One fault for each mesh, which is why the loop makes a new arm every time. The raw arm has
    // three bones, so 3 is the first wrong number. NAN is no index at all and needs a check of its
    // own.
    const std::function<void(ra::RawGeometry&)> faults[] = {
        [](ra::RawGeometry& raw) { raw.triangles[9].texCoord[0][2] = 17 * 17; },
        [](ra::RawGeometry& raw) { raw.influences[0].bone[3] = 3; },
        [](ra::RawGeometry& raw) { raw.morphDeltas.back()[0].target = 2; },
        [](ra::RawGeometry& raw) { raw.positions[1].y = NAN; }};
    for (const auto& fault : faults)
    {
        ra::RawTriangleMesh& raw = AddArm("raw");
        fault(raw);
        EXPECT_EQ(refusal(raw), "Mesh [raw] has an index outside its array, or a value that is no number.");
    }
}

TEST_F(MeshChunkTest, RefusesGroupsWithoutEnd)
{
    ra::Mesh* deep = &AddWall("wall");
    ra::Mesh* wide = deep;
    for (int i = 0; i < 40; ++i)
    {
        deep = &AddGroup(std::to_string(i).c_str(), false, {deep});
    }
    EXPECT_FALSE(Load(SaveMesh(*deep)));
    EXPECT_EQ(error, "Chunks of the generic loader are nested too deeply.");

    // Each group holds the one before it twice, so 30 levels stand for 2^30 walls, while the file
    // grows by one group a level. The nesting limit that stops 40 levels doesn't stop these, so
    // the count of sub-meshes must.
    for (int i = 0; i < 30; ++i) // a billion walls in a few kilobytes
    {
        ra::MeshGroup& twice = AddGroup(std::to_string(i).c_str(), false, {wide});
        twice.AddSubMesh({"again", wide});
        wide = &twice;
    }
    EXPECT_FALSE(Load(SaveMesh(*wide)));
    EXPECT_TRUE(error.ends_with("has too many sub-meshes.")) << error;
}

TEST_F(MeshChunkTest, AnEnvelopeNeedsAChildThatSomeLoaderKnows)
{
    for (const auto& [child, refusal] : {std::pair("", "Ill formated mesh chunk!"),
                                         std::pair("CMPS", "Unable to find chunk in generic loader!")})
    {
        EXPECT_FALSE(Load(WriteBytes([&](Chunky& file) {
            file.WriteFolderChunk(dbChannel("MESH"), 3);
            if (*child)
            {
                file.WriteDataChunk(dbChannel(child), 1);
                file.PopChunk();
            }
            file.PopChunk();
        })));
        EXPECT_EQ(error, refusal);
    }
    // The other tests save and load without this call, so the loaders are registered by now. Doing
    // it again has to leave three of them, not six.
    ra::RegisterMeshLoaders();
    EXPECT_EQ(ra::MeshLoaders::GetLoaders().size(), 3u);
    ra::MeshLoaders::ClearLoaders();
    EXPECT_THROW(SaveMesh(AddWall("wall")), dbFatalError);
}

TEST_F(MeshChunkTest, MutatedFilesAreRefusedOrHarmless)
{
    ra::RawTriangleMesh& raw = AddArm("raw");
    // Few triangles keep the file short, so more of the mutations land on counts and names. The
    // last triangle of an equal arm then brings back the far end, which this cut removes.
    raw.triangles.resize(6);
    raw.triangles.push_back(AddArm("other").triangles.back());
    std::unique_ptr<ra::TriangleMesh> built = ra::BuildTriangleMesh(&raw);
    built->SetName("built");
    ra::RawTriangleMesh& small = AddWall("small", 2);
    small.bones = raw.bones;
    small.influences.assign(9, raw.influences.back());
    small.morphTargets = raw.morphTargets;
    small.morphDeltas.assign(9, raw.morphDeltas.back());
    const Bytes sound = SaveMesh(AddGroup("root", false, {built.get(), &small}));

    Mutator mutator;
    int refused = 0;
    const int rounds = Mutator::Rounds(4000);
    for (int round = 0; round < rounds; ++round)
    {
        ra::Mesh* mesh = Load(mutator.Mutate(sound));
        refused += !mesh;
        if (!mesh || !mesh->Prepare())
        {
            continue;
        }
        RunTimeStruct::Layout layout;
        // The order matters: the layout gives the buffer its size, the mesh fills in its defaults,
        // and after that swell can be written without being overwritten.
        mesh->BuildPoseLayout(0, layout);
        RunTimeStruct::Buffer pose;
        pose.Setup(layout);
        mesh->InitPoseBuffer(0, pose);
        RunTimeStructWriteFloat({KeyOf("swell"), 1, RunTimeStruct::TypeOf<float>()}, pose, 1);
        BitArray parts;
        parts.Resize(1, true);
        const ra::MeshPoseContext context{layout, pose, parts};
        const std::unique_ptr<ra::MeshInstance> instance = mesh->CreateInstance(0, nullptr);
        bool visible = false;
        Vector3f hit;
        mesh->UpdateVisibility(context, *instance, visible);
        mesh->UpdateInstance(context, *instance);
        mesh->Render(*instance);
        mesh->IntersectRay(context, Math::Identity43, *instance, {{0, 0, -9}, {0, 0, 1}}, hit, nullptr, true);
        mesh->BuildSplashSeeds(5);
        // The new level goes into the bag that the next Load replaces. Nothing in this loop
        // compares results: the test is that the calls come back, whatever the mutated mesh holds.
        ra::AutoLod::GenerateLevel({"far", "", 0.3f}, *mesh, ra::AutoLod::Mode::ToCount, *loaded);
    }
    // Of 4000 rounds, more than 800 must be refused, or the mutations hardly reach the loader's
    // checks. If all were refused, the calls above would never run.
    EXPECT_GT(refused, rounds / 5);
    EXPECT_LT(refused, rounds);

    for (size_t size = 0; size < sound.size(); size += 13)
    {
        EXPECT_FALSE(Load({sound.begin(), sound.begin() + ptrdiff_t(size)}));
    }
}

TEST_F(MeshChunkTest, ReadsTheOldestTriangleMeshes)
{
    const Bytes bytes = WriteBytes([](Chunky& file) {
        file.WriteFolderChunk(dbChannel("MESH"), 1);
        file.WriteFolderChunkName(dbChannel("TRIM"), 1, "old");
        file.WriteDataChunk(DataChunkId, 1);
        // Three components of three words each, then the number of vertices. No stride follows:
        // each component is an array of its own for all three vertices, not interleaved as in the
        // later form.
        WriteWords(file, {3, 2, 3, sp::TypeFloat4, 0, 3, sp::TypeFloat3, 1, 3, sp::TypeByte4, 3});
        const float weights[] = {1, 0, 0, 0, 0.5f, 0.5f, 0, 0, 1, 0, 0, 0},
                    positions[] = {0, 0, 0, 0, 1, 0, 1, 0, 0};
        file.WriteArray(weights, std::size(weights));
        file.WriteArray(positions, std::size(positions));
        WriteWords(file, {0xFFFFFF00, 0xFFFF0000, 0});
        WriteWords(file, {0, 3, 3, 3});
        const uint16_t indices[] = {0, 1, 2};
        file.WriteArray(indices, 3);
        file.WriteString("paint");
        WriteWords(file, {0, 0});
        file.PopChunk();
        BoundVolumeIO::Save(file, {});
        file.PopChunk();
        file.PopChunk();
    });
    auto* mesh = dynamic_cast<ra::TriangleMesh*>(Load(bytes));
    ASSERT_TRUE(mesh) << error;
    EXPECT_EQ(log.Lines(ArtChannel), std::vector<std::string>{"Invalid blend indices"});
    EXPECT_EQ((ra::VertexView<const Vector3f>(*mesh->GetVertexSet(), sp::ComponentPosition)[2]),
              (Vector3f{1, 0, 0}));
    // Weights of 0.5 and 0.5 become 128 and 127. The first lies in bits 16 to 23 and the second in
    // bits 8 to 15, which gives 0x00807F00.
    EXPECT_EQ(ra::VertexView<const uint32_t>(*mesh->GetVertexSet(), sp::ComponentBlendWeights)[1],
              0x00807F00u);
}

TEST_F(MeshChunkTest, ReadsRawMeshesWithFourSetsOfTextureCoordinates)
{
    const Bytes bytes = WriteBytes([](Chunky& file) {
        file.WriteFolderChunk(dbChannel("MESH"), 3);
        file.WriteFolderChunkName(dbChannel("RAWT"), 2, "old");
        file.WriteDataChunk(DataChunkId, 2);
        WriteWords(file, {0, 0});
        file.WriteString("paint");
        const uint32_t triangle[37] = {0, 1, 2};
        file.WriteU32(1);
        // These 36 words and the 5 after them, the smoothing groups, make up one triangle. The 3
        // that follows counts the positions.
        file.WriteArray(triangle, 36);
        WriteWords(file, {5, 3});
        const float positions[] = {0, 0, 0, 0, 1, 0, 1, 0, 0};
        file.WriteArray(positions, std::size(positions));
        WriteWords(file, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1});
        file.WriteString("NoScarring");
        // The value's word is neither 0 nor 1, yet it must read as true.
        WriteWords(file, {ra::CustomAttributes::Boolean, 0xCDCDCD01, 9, 9, 9});
        file.PopChunk();
        BoundVolumeIO::Save(file, {});
        file.PopChunk();
        file.PopChunk();
    });
    auto* mesh = dynamic_cast<ra::RawTriangleMesh*>(Load(bytes));
    ASSERT_TRUE(mesh) << error;
    EXPECT_EQ(mesh->triangles.at(0),
              (ra::RawGeometry::Triangle{.position = {0, 1, 2}, .smoothingGroups = 5}));
    bool refusesScars = false;
    EXPECT_TRUE(mesh->GetCustomAttributes().GetBool(KeyOf("noscarring"), refusesScars) && refusesScars);
}

TEST(MeshLoadUtil, WeightsAlwaysSumTo255)
{
    // A weight becomes whole 255ths, rounded down, and gets no more than is left of 255. What
    // remains at the end goes to a weight in use, or to the first when there is none. Four times
    // 0.25 gives 63 each, 252 together, so the first gets 3 more. Of four times 0.6, the first
    // takes 153, the second the last 102, and the others nothing.
    const struct
    {
        float weights[4];
        int bytes[4];
    } cases[] = {{{0.5f, 0.5f, 0, 0}, {128, 127, 0, 0}}, {{0.25f, 0.25f, 0.25f, 0.25f}, {66, 63, 63, 63}},
                 {{1, 1, 0, 0}, {255, 0, 0, 0}},         {{0.6f, 0.6f, 0.6f, 0.6f}, {153, 102, 0, 0}},
                 {{0, 0, 0, 0}, {255, 0, 0, 0}},         {{0, 0, 0, 0.5f}, {0, 0, 0, 255}},
                 {{NAN, -1, 9, 0}, {0, 0, 255, 0}}};
    for (const auto& [weights, bytes] : cases)
    {
        for (int k = 0; k < 4; ++k)
        {
            EXPECT_EQ(sp::BlendWeight(ra::MeshLoadUtil::QuantizeBlendWeights(weights), k), bytes[k]);
        }
    }
}

TEST(MeshLoadUtil, ConvertsInterleavedVerticesAndRefusesOddOnes)
{
    const auto read = [](std::initializer_list<uint32_t> words) {
        RamStream stream;
        ByteStreamAdapter adapter(stream);
        WriteWords(adapter, words);
        stream.SetPosition(0);
        return ra::MeshLoadUtil::ReadVertexSet(adapter, true);
    };
    const uint32_t one = std::bit_cast<uint32_t>(1.0f);
    // Two components of three words each, one vertex, and a stride of 20: four floats and four
    // bytes. The weights 0, 1, 0, 0 put 255 into bits 8 to 15.
    const std::unique_ptr<sp::VertexSet> set =
        read({2, 2, 3, sp::TypeFloat4, 8, 3, sp::TypeByte4, 1, 20, 0, one, 0, 0, 0x11223344});
    EXPECT_EQ(ra::VertexView<const uint32_t>(*set, sp::ComponentBlendWeights)[0], 0x0000FF00u);
    // The first and third bytes change places: 44 33 22 11 in memory becomes 22 33 44 11. Writing
    // has to change them back.
    EXPECT_EQ(ra::VertexView<const uint32_t>(*set, sp::ComponentTexCoord0)[0], 0x11443322u);

    RamStream stream;
    ByteStreamAdapter adapter(stream);
    ra::MeshLoadUtil::WriteVertexSet(adapter, *set);
    EXPECT_EQ(stream.GetData().end()[-4], 0x44); // as it was in the file

    EXPECT_EQ(read({0, 5, 0})->GetVertexCount(), 5);
    EXPECT_THROW(read({1, 0, 3, 7, 0, 0}), std::runtime_error);                      // no such type
    EXPECT_THROW(read({1, 0, 3, sp::TypeFloat, 1, 8, 0, 0}), std::runtime_error);    // another stride
    EXPECT_THROW(read({1, 0, 3, sp::TypeFloat, 1000000, 4, 0}), std::runtime_error); // too few bytes
}
}
