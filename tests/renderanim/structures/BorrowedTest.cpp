/*
 * Checks how one model borrows meshes and animations from another under changed names. The fixture
 * saves a door model, and MakeHost() builds a house that shows the door's leaf twice and plays its
 * animation on one of them. Bones, channels and meshes find each other by the mangled names, so
 * the prefix of a rule must agree with the one in the skeleton. The tests follow this through
 * saving, loading, posing and measuring, and end with lenders that must be refused.
 */
#include "TestStructures.h"
#include "renderanim/structures/MangledAnim.h"
#include "renderanim/structures/MangledMesh.h"

using namespace ra;

TEST(MangledName, WrapsOrReplacesAndIsStored)
{
    const struct
    {
        MangledName rule;
        // "WALL_Left" becomes "roof_left": the match ignores case and the result is in lower case,
        // while a name that does not match keeps its capitals. Results are cut off at 511
        // characters.
        std::string name, mangled;
    } cases[] = {{MangledName("doorA"), "hinge", "<!--mangled:doorA-->hinge"},
                 {{"Wall_", "roof_"}, "WALL_Left", "roof_left"},
                 {{"Wall_", "roof_"}, "Door", "Door"},
                 {{"a", std::string(600, 'b')}, "a", std::string(511, 'b')}};
    for (auto [rule, name, mangled] : cases)
    {
        RamStream bytes;
        ByteStreamAdapter out(bytes);
        rule.Save(out);
        std::vector<uint8_t> data = bytes.GetData();
        // The checks below use the rule as read back, so they cover the stored form as well.
        RamStream stored(data);
        ByteStreamAdapter in(stored);
        MangledName read;
        ASSERT_TRUE(read.Load(in));

        // Taken before ApplyToString() changes the name, so that the key and the string go through
        // the rule separately and must agree.
        Dictionary::Key key = KeyOf(name);
        read.ApplyToKey(key);
        read.ApplyToString(name);
        EXPECT_EQ(name, mangled);
        EXPECT_EQ(key, KeyOf(mangled));
    }
    EXPECT_TRUE(MangledName::IsMangled("<!--x-->y"));
    // The two dashes cannot serve as the end of "<!--" and the start of "-->" at once.
    EXPECT_FALSE(MangledName::IsMangled("<!-->"));
}

/// A door whose leaf, a unit square, rises by 5 in the animation "lift".
class Borrowed : public StructureTest
{
protected:
    Borrowed()
    {
        const std::unique_ptr<RenderModel> model = MakeBareModel();
        auto& leaf = AddNamed<RawTriangleMesh>(*model, "leaf");
        AddSheet(leaf, 1, 1, [](float u, float v) { return Math::Vector3f{u, v, 0}; });
        model->GetRootMesh()->AddSubMesh({"leaf", &leaf});
        auto lift = std::make_unique<KeyFramedAnim>("lift", 1.f);
        // A single key at time 0 holds for the whole second, so the leaf is up at whatever time a
        // test looks.
        lift->AddChannel(KeyOf("BONE:hinge"), std::vector{0.f},
                         std::vector{TransformSample{Math::IdentityQuaternion, {0, 0, 5}}});
        // A channel that belongs to no bone, to show that it gets no bone key when it is borrowed.
        lift->AddChannel(KeyOf("glow"), std::vector{0.f}, std::vector{1.f});
        model->GetBag().anims.Add(std::move(lift));
        door = SaveAndFetch("door", *model);
    }

    /// Two doors, at x 0 and 2, of which the second plays its animation.
    std::unique_ptr<RenderModel> MakeHost(const char* lender, bool isEmbedded = false)
    {
        std::unique_ptr<RenderModel> host = MakeBareModel();
        const ObjectBag& lent = door.Data<RenderModel>()->GetBag();
        auto skeleton = std::make_unique<Skeleton>();
        for (const int i : {0, 1})
        {
            const std::string prefix = i ? "doorB" : "doorA", hinge = "<!--mangled:" + prefix + "-->hinge";
            skeleton->AddBone(prefix, -1, Matrix43::FromTranslation({float(2 * i), 0, 0}));
            // The bones come in pairs, so the door just added has index 2 * i: 0 for doorA and 2
            // for doorB.
            skeleton->AddBone(hinge, 2 * i, Math::Identity43);
            Mesh* mesh = host->GetBag().meshes.Add(std::make_unique<MangledMesh>(
                door, *lent.meshes.Find("leaf"), prefix, lender, MangledName(prefix)));
            mesh->SetName(prefix.c_str());
            host->GetRootMesh()->AddSubMesh({prefix, mesh, Math::Identity43, BoneKeys::FromName(hinge)});
        }
        skeleton->FinishSkeleton();
        host->SetSkeleton(std::move(skeleton));
        host->GetBag()
            .anims
            .Add(std::make_unique<MangledAnim>(*lent.anims.Get(0), door, "doorB", lender, isEmbedded,
                                               MangledName("doorB")))
            ->SetName("open");
        host->GetMotionTree().root.children = {MakeLeaf("open")};
        return host;
    }

    Inv::ResourceRef door;
};

TEST_F(Borrowed, EachDoorPlaysItsOwnAnimation)
{
    for (const bool isEmbedded : {false, true})
    {
        const auto house = Spawn(SaveAndFetch(isEmbedded ? "inn" : "house", *MakeHost("door", isEmbedded)));
        house->Update(0.5f);
        EXPECT_EQ(CountDraws(*house), 2u);
        auto& root = dynamic_cast<MeshGroupInstance&>(*house->GetMeshInstance());
        EXPECT_TRUE(IsClose(root.GetChildren()[0].transform.row[3], {0, 0, 0}));
        // The offset of doorB, 2 in x, plus the 5 of the animation. doorA stays down, as the
        // channels were renamed for doorB only.
        EXPECT_TRUE(IsClose(root.GetChildren()[1].transform.row[3], {2, 0, 5}));

        const ObjectBag& bag = house->GetModel().GetBag();
        EXPECT_FALSE(bag.anims.Find("open")->GetChannelKey(1)) << "no bone";
        // Only an embedded animation brings the lender's own one into the bag of the house.
        EXPECT_EQ(bag.anims.Find("<!--mangled:door-->lift") != nullptr, isEmbedded);
        EXPECT_STREQ(door.Data<RenderModel>()->GetBag().anims.Get(0)->GetName(), "lift");
    }
}

TEST_F(Borrowed, TheBonesOfASkinnedMeshAreMeasuredUnderTheirNewNames)
{
    const Inv::ResourceRef soldier = SaveAndFetch("soldier", *MakeSoldier());
    Mesh& source = *soldier.Data<RenderModel>()->GetBag().meshes.Find("cross");
    MangledMesh mesh(soldier, source, "guard", "soldier", MangledName("guard"));
    RunTimeStruct::Layout layout;
    for (uint32_t bone = 0; bone < mesh.GetBoneCount(); ++bone)
    {
        EXPECT_TRUE(std::string(Dictionary::Instance().GetString(mesh.GetBoneChannel(bone)))
                        .starts_with("bone:<!--mangled:guard-->"));
        RunTimeStructAddMatrix43f(layout, mesh.GetBoneChannel(bone), 1);
    }
    RunTimeStruct::Buffer pose;
    pose.Setup(layout);
    // Moves all bones to x 40. The box can only follow if the mesh looks up its bones under the
    // mangled names.
    for (int i = 0; i < layout.GetMemberCount(); ++i)
    {
        *static_cast<Math::Matrix43f*>(pose.GetMemberPtr(i)) = Matrix43::FromTranslation({40, 0, 0});
    }
    MathPrim::OBBf box;
    ASSERT_TRUE(mesh.GetPosedBounds({layout, pose, BitArray(1)}, nullptr, box));
    EXPECT_NEAR(box.centre.x, 40, 0.01f);
}

TEST_F(Borrowed, AMissingLenderAndAModelThatBorrowsFromItselfAreRefused)
{
    SaveModel("other", *MakeMerged(1));
    // In turn a lender without a file, one that lacks the mesh, and the house itself. Saving
    // accepts all three, and the refusal comes on loading.
    for (const std::string lender : {"nothing", "other", "house"})
    {
        SaveModel("house", *MakeHost(lender.c_str()));
        log.Clear();
        EXPECT_FALSE(RMLoad("house"));
        EXPECT_TRUE(log.Contains("RENDER ANIM -- house: Unable to load replacement mesh!")) << lender;
    }
}
