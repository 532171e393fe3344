/*
 * Checks destructible buildings from the choice of damage pieces up to drawing, ray casts and
 * loading. The fixture keeps a building in source, which a test may alter until Load() writes it
 * and spawns the hut from the file. Run() then sends commands to the hut as an action would, and
 * the tests read the result from draw counts, ray depths and vertex data. Damage belongs to the
 * instance, while the model stays whole. The later tests spoil or mutate the file and expect the
 * loader to refuse it with a reason or to deliver a model that can be used.
 */
#include "TestStructures.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/RibbonMesh.h"
#include "tests/support/Mutator.h"

using namespace ra;

TEST(DamagePieces, FollowTheBrokenNeighbours)
{
    const struct
    {
        uint32_t state, directions, variation;
        // A piece is a shape and the way it is flipped. State 0 is one whole piece even with all
        // directions set, and state 3 is none. In state 2 the directions 0x0F leave four pieces of
        // shape 2, and 0xFF leaves nothing. North and west together give a long piece and {2, 2},
        // which goes as soon as north-west is broken too.
        std::vector<DamagePiece> pieces;
    } cases[] = {{0, 0xFF, 1, {{8, 0}}},
                 {1, North, 0, {{7, 0}}},
                 {2, 0, 0, {{4, 0}}},
                 {2, North, 2, {{1, 1}}},
                 {2, East, 0, {{0, 2}}},
                 {2, North | South, 0, {{6, 2}, {6, 0}}},
                 {2, East | West, 1, {{5, 1}, {5, 0}}},
                 {2, North | West, 1, {{3, 1}, {2, 2}}},
                 {2, North | West | NorthWest, 2, {{3, 0}}},
                 {2, South | East | West | SouthWest, 1, {{5, 1}, {2, 1}}},
                 {2, 0x0F, 0, {{2, 0}, {2, 2}, {2, 1}, {2, 3}}},
                 {2, 0x0F, 3, {{2, 0}, {2, 2}, {2, 1}, {2, 3}}},
                 {2, 0xFF, 0, {}},
                 {3, 0, 0, {}}};
    for (const auto& one : cases)
    {
        const DamagePieces pieces = DerivePieces(one.state, one.directions, one.variation);
        // The order of the pieces counts as well, since whole lists are compared.
        EXPECT_EQ(std::vector(pieces.begin(), pieces.end()), one.pieces)
            << one.state << " " << one.directions;
    }

    std::set<std::pair<float, float>> cells;
    // Three variations of eight shapes: 17, for instance, is variation 2 with shape 1. Each of the
    // 24 must have a place of its own in the atlas.
    for (uint32_t i = 0; i < 24; ++i)
    {
        const Math::Vector2f corner = MapIntoAtlas({0, 0}, i / 8, {i % 8, 0});
        cells.insert({corner.x, corner.y});
    }
    EXPECT_EQ(cells.size(), 24u);
}

class Building : public StructureTest
{
protected:
    // Later changes to source no longer reach the hut, which is made from the file.
    void Load() { hut = Spawn(SaveAndFetch("hut", *source)); }
    // Looked up on each call, so it follows the hut when that is spawned again. Load() has to come
    // first.
    DestructibleBuildingMeshInstance& Get() { return GetChild<DestructibleBuildingMeshInstance>(*hut); }

    // MakeCommand() fills up missing values with empty strings, so a test lists only as many as it
    // needs.
    void Run(const char* command, std::initializer_list<const char*> values)
    {
        const dca::Action action(dca::GetKey("test"), {MakeCommand(command, values)});
        hut->GetContext().StartAction(action, &hut->GetData());
        Get().Invalidate();
    }

    template<class T> static T Read(PieceGroupInstance& group, sp::VertexComponent component, size_t vertex)
    {
        return VertexView<const T>(group.GetVertexSet(), component)[vertex];
    }

    std::unique_ptr<RenderModel> source = MakeBuilding();
    std::unique_ptr<RenderModelInstance> hut;
};

TEST_F(Building, ABrokenPanelLetsRaysThroughAndShowsItsEdges)
{
    Load();
    EXPECT_EQ(CountDraws(*hut), 3u);
    EXPECT_EQ(GetDepthAt(*hut, 0.5f), 0);
    // The first two values are -1 as long as the panel is intact.
    EXPECT_EQ(Read<Math::Vector3f>(*Get().panelGroups[0], DamageComponent, 0), (Math::Vector3f{-1, -1, 1}));
    EXPECT_EQ(Read<Math::Vector3f>(*Get().ribbonGroups[0], DamageComponent, 0), (Math::Vector3f{-1, -1, -1}));

    // Panel 0 goes to state 2 in variation 1. The 1 in seventh place stands for the broken
    // neighbour.
    Run("damage_building", {"0", "0", "1", "2", "0", "0", "1"}); // open to the east: shape 0, mirrored

    // A depth of -1 means that the ray met nothing, while panel 1 still stops it at 0.
    EXPECT_EQ(GetDepthAt(*hut, 0.5f), -1);
    EXPECT_EQ(GetDepthAt(*hut, 1.5f), 0);
    EXPECT_TRUE(
        IsClose(Read<Math::Vector3f>(*Get().panelGroups[1], DamageComponent, 0), {0.25f, 2 / 6.f, -1}));
    RibbonMeshGroupInstance& ribbons = *Get().ribbonGroups[0];
    ASSERT_EQ(ribbons.GetVertexSet().GetVertexCount(), 12);
    EXPECT_TRUE(IsClose(Read<Math::Vector3f>(ribbons, sp::ComponentPosition, 4), {0, 0, 0}));
    EXPECT_EQ(Read<Math::Vector2f>(ribbons, CutComponent, 9), (Math::Vector2f{1.5f, 0})) << "as it was saved";

    // A clone takes the damage along, but a fresh instance of the same model starts whole.
    RenderModelInstance clone(*hut, RenderModelInstance::Frozen);
    EXPECT_EQ(GetDepthAt(clone, 0.5f), -1);
    EXPECT_EQ(GetDepthAt(*Spawn(hut->GetModelResource()), 0.5f), 0);

    Inv::Warehouse::Reload(hut->GetModelResource(), RenderModelTypeInfo());
    // These two calls let the hut take up the reloaded model, and the damage must be carried over
    // to it.
    hut->UpdatePose();
    hut->UpdateMeshInstance();
    EXPECT_EQ(GetDepthAt(*hut, 0.5f), -1) << "a new version of the model";
    EXPECT_EQ(GetDepthAt(*hut, 1.5f), 0);

    // State 3 leaves no pieces, so with both panels in it the ribbons disappear too.
    for (const char* panel : {"0", "1"})
    {
        Run("panel_set_destruction_state", {panel, "0", "0", "3"});
    }
    EXPECT_EQ(CountDraws(*hut), 0u);
    // Both commands are ignored without a message in the log of the art channel: variations end at
    // 2 and panels at 1.
    Run("panel_set_destruction_state", {"1", "0", "3", "0"});
    Run("panel_set_destruction_state", {"2", "0", "0", "0"});
    EXPECT_EQ(CountDraws(*hut), 0u) << "there is no such variation and no such panel";
    Run("panel_set_destruction_state", {"1", "0", "0", "0"});
    EXPECT_EQ(CountDraws(*hut), 3u);
    EXPECT_EQ(log.Count(ArtChannel), 0);
}

TEST_F(Building, CommandsReachAllThatHangsOnAPanel)
{
    const auto key = [](const char* prefix, const char* name) {
        return dca::GetKey(Fault::Format("<!--mangled:%s-->%s", prefix, name));
    };
    for (const char* door : {"doorA", "doorB"})
    {
        source->GetData().AddVariable({key(door, "CriticalState")});
        source->GetData().AddVariable({key(door, "Open")});
        source->GetData().AddState(key(door, "Lock"), dca::GetKey("shut"));
        source->GetData().AddState(key(door, "Lock"), dca::GetKey("forced"));
    }
    Load();
    Run("panel_set_destruction_state", {"0", "2", "0", "2", "2", "0", "0", "0", "0", "0", "0", "1"});
    Run("panel_set_accessory_variable", {"0", "Open", "0.5"});
    // Both doors hang on panel 0, so this 9 must not reach them and they keep 0.5.
    Run("panel_set_accessory_variable", {"1", "Open", "9"});
    Run("panel_set_accessory_state", {"0", "Lock", "forced"});
    for (const char* door : {"doorA", "doorB"})
    {
        EXPECT_EQ(hut->GetData().GetVariable(key(door, "CriticalState")), 2);
        EXPECT_EQ(hut->GetData().GetVariable(key(door, "Open")), 0.5f);
        EXPECT_EQ(hut->GetData().GetState(key(door, "Lock")), dca::GetKey("forced"));
    }
    // The neighbours in fifth and twelfth place count as broken with 2 as well as with 1.
    EXPECT_EQ(Get().panelGroups[0]->GetPanels()[0].GetDirections(), South | SouthEast);

    // A model without a building cannot carry out the command and says so in the log.
    const auto other = Spawn(SaveAndFetch("other", *MakeMerged(1)));
    const dca::Action action(dca::GetKey("test"), {MakeCommand("panel_accessory_event", {"0", "Hit"})});
    other->GetContext().StartAction(action, &other->GetData());
    EXPECT_TRUE(log.Contains("DESTRUCTIBLE BUILDINGS -- Could not set panel state"));
}

TEST_F(Building, WithoutRibbonsOnlyThePanelsAreLoaded)
{
    SystemConfig::Initialize();
    // Has to be set before Load(), as ribbons are left out while the model is loaded. Two draws
    // remain of the usual three.
    SystemConfig::SetSetting(KeyOf("ribbons"), 0);
    Load();
    Run("damage_building", {"0", "0", "0", "2"});
    SystemConfig::Shutdown();

    EXPECT_EQ(CountDraws(*hut), 2u);
    EXPECT_EQ(GetDepthAt(*hut, 0.5f), -1);
    EXPECT_TRUE(static_cast<DestructibleBuildingMesh&>(Get().GetMesh()).substanceModels.empty());
}

TEST_F(Building, PanelsKeepTheirBonesAndNeverOutgrowTheirIndices)
{
    auto& group = static_cast<PanelMeshGroup&>(*source->GetBag().meshes.Find("outside"));
    auto skeleton = std::make_unique<Skeleton>();
    skeleton->AddBone("hatch", -1, Matrix43::FromTranslation({0, 0, 0.25f}));
    skeleton->FinishSkeleton();
    source->SetSkeleton(std::move(skeleton));
    group.bones.push_back({.keys = BoneKeys::FromName("hatch")});
    // Panel 0 hangs on the hatch and panel 1 on the bone before it, so the ray finds panel 0 at
    // the 0.25 of the hatch.
    group.boneLists = {{1}, {0}};
    PanelMesh& big = *group.panels[1];
    for (auto* list :
         {&big.positions, &big.normals, &big.tangents, &big.binormals, &big.texCoords, &big.damageCoords})
    {
        list->resize(20000);
    }
    // Not in the loop above, because its elements are of another type.
    big.secondTexCoords.resize(20000);
    Load();
    EXPECT_EQ(GetDepthAt(*hut, 0.5f), 0.25f);

    // Four broken neighbours ask for four pieces of panel 1. At 20000 vertices each that makes
    // 80000, more than 16-bit indices can tell apart, so the panel is left out and only the 4
    // vertices of panel 0 remain.
    Run("damage_building", {"1", "0", "0", "2", "1", "1", "1", "1"});
    EXPECT_EQ(Get().panelGroups[0]->GetVertexSet().GetVertexCount(), 4);
    EXPECT_TRUE(log.Contains("too many vertices"));
}

TEST_F(Building, RainFallsOnTheHighestIntactPanel)
{
    auto& group = AddNamed<PanelMeshGroup>(*source, "floors");
    group.panels = {&AddPanel(*source, "floor", {0, 1, 0}, true),
                    &AddPanel(*source, "roof", {0, 3, 0}, true)};
    auto& building = static_cast<DestructibleBuildingMesh&>(*source->GetBag().meshes.Find("hut"));
    building.panelGroups.push_back(&group);
    // Group 2, panel 1: the roof. This is the third node, so commands call it panel 2.
    building.nodes.push_back({.panelA = {2, 1}});
    Load();
    ASSERT_TRUE(Get().GetMesh().BuildSplashSeeds(1));
    const auto getHeights = [&] {
        std::vector<SplashSeed> seeds;
        Get().GetMesh().GetSplashSeeds(hut->GetPoseContext(), &Get(), Matrix43::FromTranslation({0, 10, 0}),
                                       seeds);
        std::set<float> heights;
        std::ranges::for_each(seeds, [&](const SplashSeed& seed) { heights.insert(seed.position.y); });
        return heights;
    };
    // The roof at 3, raised by the 10 of the transform. Once it is damaged, even in state 1, the
    // rain falls through to the floor at 1.
    EXPECT_EQ(getHeights(), std::set{13.f});
    Run("damage_building", {"2", "0", "0", "1"});
    EXPECT_EQ(getHeights(), std::set{11.f});
}

TEST_F(Building, WhatIsWrongIsRefusedWithFileAndReason)
{
    using Spoil = void (*)(DestructibleBuildingMesh&);
    // Each case is one change to a sound building and the message it must lead to. The panel has
    // vertices 0 to 3, so an index of 4 is the first that is out of range.
    const std::pair<Spoil, const char*> cases[] = {
        {[](auto& b) { b.folderName = "barn"; }, "Unable to load substance Ribbons."},
        {[](auto& b) { b.substances[0].entries[9].mesh = nullptr; }, "Unable to load substance Ribbons."},
        {[](auto& b) { b.substances[0].entries[9].mesh = b.panelGroups[0]; },
         "Unable to load substance Ribbons."},
        {[](auto& b) { b.panelGroups[0]->SetName("panel00"); }, "Could not find panel mesh group"},
        {[](auto& b) { b.ribbonGroups[0]->SetName("inside"); }, "Could not find ribbon mesh group"},
        {[](auto& b) { b.ribbonGroups[0]->material = nullptr; }, "unable to find material."},
        {[](auto& b) { b.panelGroups[0]->material = nullptr; }, "unable to load material."},
        {[](auto& b) { b.panelGroups[0]->panels[0]->indices[0] = 4; }, "Mesh [panel00] has an index beyond"},
        {[](auto& b) { b.panelGroups[0]->panels[0]->normals.pop_back(); },
         "Mesh [panel00] has lists of vertices"},
        {[](auto& b) { b.ribbonGroups[0]->ribbons[0].boneRemap = {1}; },
         "Mesh [seams] has a part that hangs"}};
    for (const auto& [spoil, reason] : cases)
    {
        // Built anew for each case, so that the changes do not add up.
        source = MakeBuilding();
        spoil(static_cast<DestructibleBuildingMesh&>(*source->GetBag().meshes.Find("hut")));
        SaveModel("bad", *source);
        // Cleared after saving, so that the message found below comes from this load.
        log.Clear();
        EXPECT_FALSE(RMLoad("bad"));
        EXPECT_TRUE(log.Contains(std::string("RENDER ANIM -- bad: ") + reason)) << reason;
    }
}

TEST_F(Building, AMutatedFileIsRefusedWithItsNameOrCanBeUsed)
{
    const std::unique_ptr<RenderModel> clutter = MakeMerged(3);
    source->GetRootMesh()->AddSubMesh({"merged", clutter->GetRootMesh()->GetSubMesh(0).mesh});
    source->GetRootMesh()->AddSubMesh({"strip", &AddNamed<RibbonMesh>(*source, "strip")});
    SaveModel("good", *source);
    const std::string good = services.folder.Read("good.mdq");
    // Only the bytes from the building's chunk up to the last "NODE" are overwritten. The start of
    // the file stays whole, so that the loader gets as far as the meshes.
    const size_t first = good.find("DBM "), end = good.rfind("NODE");
    Mutator mutator;
    int refused = 0, used = 0;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        services.folder.Write("bad.mdq", mutator.Overwrite(good, first, end));
        log.Clear();
        std::unique_ptr<RenderModel> model = RMLoad("bad");
        if (!model)
        {
            ASSERT_TRUE(log.Contains("RENDER ANIM -- bad: ")) << round;
            ++refused;
            continue;
        }
        // A model that loads is taken through seeds, spawning, damage, drawing and a ray cast. The
        // results do not matter, only that it gets through them.
        model->BuildSplashSeeds(1);
        // Hands the model over to the warehouse, hence the release().
        hut = Spawn(Inv::Warehouse::AddHiddenResource(model.release(), RenderModelTypeInfo()));
        const dca::Action action(dca::GetKey("test"),
                                 {MakeCommand("damage_building", {"0", "0", "1", "2", "1", "1"})});
        hut->GetContext().StartAction(action, &hut->GetData());
        CountDraws(*hut);
        GetDepthAt(*hut, 1.5f);
        ++used;
    }
    // Both outcomes have to be frequent, or the mutations would exercise only one of the two
    // paths.
    EXPECT_GT(refused, 200);
    EXPECT_GT(used, 200);
}

TEST_F(Building, TheOldestPanelChunkIsFilledIn)
{
    RamStream bytes;
    {
        const PanelMesh& panel = AddPanel(*source, "old", {0, 0, 0});
        Chunky out(bytes);
        out.WriteFolderChunkName(PanelMeshLoad::ChunkId, 2, "old");
        out.WriteDataChunk(DataChunkId, 1);
        // a vertex set with positions, but none of them
        out.WriteArray(std::array{1u, 0u, 4u, 4u, 0u}.data(), 5);
        MeshLoadUtil::WriteIndexSet(out, *panel.indexSet);
        out.WriteString("plaster");
        WriteList(out, panel.indices);
        WriteList(out, panel.positions);
        WriteList(out, panel.normals);
        // Three lists of coordinate pairs, all with the same content here.
        for (int list = 0; list < 3; ++list)
        {
            WriteList(out, panel.secondTexCoords);
        }
        CustomAttributes::Write(out, {});
        out.PopChunk();
        BoundVolumeIO::Save(out, panel.bounds);
        out.PopChunk();
    }
    std::vector<uint8_t> data = bytes.GetData();
    Chunky in(std::make_unique<RamStream>(data));
    const std::unique_ptr<PanelMesh> panel = PanelMeshLoad::Load(in, source->GetBag());
    // The old chunk holds no tangents, so the loader takes the normals. The pairs get a third
    // value, 1 for the texture and -1 for the damage: (1, 0) becomes (1, 0, 1) and (1, 0, -1).
    EXPECT_EQ(panel->tangents, panel->normals);
    EXPECT_EQ(panel->texCoords[1], (Math::Vector3f{1, 0, 1}));
    EXPECT_EQ(panel->damageCoords[1], (Math::Vector3f{1, 0, -1}));
}

TEST_F(Building, ALoneRibbonIsAlwaysIntact)
{
    source = MakeBareModel("model_building");
    auto& ribbon = AddNamed<RibbonMesh>(*source, "strip");
    auto vertices = std::make_unique<sp::VertexSet>();
    auto indices = std::make_unique<sp::IndexSet>();
    // Three vertices, of which the test sets and checks the position of the last.
    vertices->Initialise(ribbon.GetVertexSet().GetComponentList(), 3);
    VertexView<Math::Vector3f>(*vertices, sp::ComponentPosition)[2] = {1, 2, 3};
    indices->Create(sp::UsageStatic, 3);
    ribbon.SetGeometry(std::move(vertices), std::move(indices));
    ribbon.SetSubstanceName("wood");
    source->GetRootMesh()->AddSubMesh({"strip", &ribbon});
    // A ribbon without geometry must survive saving and loading, and it adds no draw to the one
    // below.
    source->GetRootMesh()->AddSubMesh({"empty", &AddNamed<RibbonMesh>(*source, "empty")});
    Load();

    auto& instance = GetChild<RibbonMeshInstance>(*hut);
    EXPECT_EQ(static_cast<RibbonMesh&>(instance.GetMesh()).GetSubstanceName(), "wood");
    EXPECT_EQ(VertexView<const Math::Vector3f>(instance.vertices, sp::ComponentPosition)[2],
              (Math::Vector3f{1, 2, 3}));
    // No building tells this ribbon about damage, so it gets the values of an intact one.
    EXPECT_EQ(VertexView<const Math::Vector3f>(instance.vertices, DamageComponent)[2],
              (Math::Vector3f{-1, -1, 1}));
    EXPECT_EQ(CountDraws(*hut), 1u);
}
