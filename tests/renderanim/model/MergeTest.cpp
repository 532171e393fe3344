/*
 * Merges a rifle into a soldier and checks the joint model, its sources and the cases in which the
 * merge is refused. The fixture builds the rifle with the soldier's hand bone as its root. Tests
 * add to either side before they call Merge, because Merge saves both as they are at that moment.
 * A successful result is finished after the merging and then handed over to the warehouse.
 */
#include "ModelTest.h"

namespace
{
using namespace ra;

/// A rifle that knows the soldier's hand and nothing above it.
class ModelMerge : public ModelTest
{
protected:
    ModelMerge()
    {
        auto bones = std::make_unique<Skeleton>();
        bones->AddBone("Man_MetaRig_Hand", -1, Math::Identity43);
        bones->AddBone("barrel", 0, Matrix43::FromTranslation({0, 0, 3}));
        bones->FinishSkeleton();
        rifle.SetSkeleton(std::move(bones));
        AddSquares(rifle, "rifle", {1});
        rifle.AddMarker({KeyOf("muzzle"), KeyOf("barrel")});
    }

    /// Empty when it is refused.
    Inv::ResourceRef Merge()
    {
        auto merged = std::make_unique<RenderModel>(SaveAndFetch("soldier", *soldier));
        merged->SetName("rifleman");
        if (!merged->Merge(SaveAndFetch("rifle", rifle)))
        {
            // A refused merge must not have added the barrel bone, whatever the reason for the
            // refusal.
            EXPECT_EQ(merged->GetSkeleton()->GetBoneCount(), SoldierBoneCount);
            return {};
        }
        merged->FinishLoad();
        return Inv::Warehouse::AddHiddenResource(merged.release(), RenderModelTypeInfo());
    }

    RenderModel rifle;
};

TEST_F(ModelMerge, TheRifleMovesWithTheHandAndKeepsItsSourcesAlive)
{
    auto man = Spawn(Merge());
    Inv::Warehouse::Flush();
    SetPosture(*man, "aim");
    Play(*man, 1);
    man->Render();
    EXPECT_EQ(ListShownParts(*man), "rifle body ");
    // Aiming puts the hand at (1, 3, 0) and the barrel lies 3 further along z. One marker is left,
    // and this place shows that it is the one on the barrel.
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 3, 3}));
    EXPECT_EQ(man->GetModel().GetMarkerCount(), 1u);
    // These are the merged model and its two sources, which outlast the flush because the merged
    // model holds them.
    EXPECT_EQ(Inv::Warehouse::GetResourcesCount("Render Model"), 3u);
    man.reset();
    Inv::Warehouse::Flush();
    EXPECT_EQ(Inv::Warehouse::GetResourcesCount("Render Model"), 0u);
}

TEST_F(ModelMerge, WhatIsAddedWinsAndTheSourceStaysAsItWas)
{
    AddSquares(rifle, "cross", {0});
    rifle.GetData().AddState(dca::GetKey("Posture"), dca::GetKey("salute"));
    rifle.GetData().AddVariable({dca::GetKey("Speed"), 1});
    AddCounter(rifle, "salutes");
    rifle.GetActions().AddAction({dca::GetKey("steps"), {MakeCommand("addtovariable", {"steps", "100"})}});
    rifle.GetBehaviours().AddBehaviour({"greet", WhenIn("Posture", "salute"), dca::GetKey("salutes"), {}});
    rifle.GetMeshSelectors().AddSelector(dca::GetKey("grave"), {dca::GetKey("rifle")},
                                         WhenIn("Posture", "aim"));
    rifle.GetMarkerGroups()[KeyOf("ends")] = {KeyOf("muzzle"), KeyOf("barrel")};
    soldier->GetMarkerGroups()[KeyOf("ends")] = {KeyOf("muzzle"), KeyOf("foot")};
    rifle.GetBag().anims.Add(std::make_unique<KeyFramedAnim>("walk", 2.f));
    rifle.GetMotionTree().root.children = {MakeLeaf("walk", WhenIn("Posture", "dead"))};

    const auto man = Spawn(Merge()), plain = Spawn();
    EXPECT_EQ(log.Lines(ArtChannel)[0],
              "Warning : there is a mesh named [cross] in both [rifle] and [rifleman].");
    Play(*man, 1.9f, 19);
    // The added selector picks the rifle for aim, and this man is not aiming.
    EXPECT_EQ(ListShownParts(*man), "cross body ");
    // The test never sets the posture: salute came in with the rifle, and the man is in it from
    // the start.
    EXPECT_EQ(Get(*man, "salutes"), 1);
    // Two runs of the added action at 100 each. A walk of one second would have begun again within
    // the 1.9 seconds played.
    EXPECT_EQ(Get(*man, "steps"), 200) << "the added action, in one pass of the longer animation";
    // The groups are joined and muzzle, which is in both, counts once: muzzle, barrel and foot.
    EXPECT_EQ(man->GetModel().GetMarkerGroups().at(KeyOf("ends")).size(), 3u);
    EXPECT_EQ(man->GetModel().GetMotionTree().root.children.size(), 3u);
    EXPECT_EQ(plain->GetModel().GetMotionTree().root.children.size(), 2u);
    EXPECT_EQ(plain->GetModel().GetBag().anims.Find("walk")->GetDuration(), 1);
}

TEST_F(ModelMerge, IsRefusedForABoneWithAnotherParent)
{
    auto bones = std::make_unique<Skeleton>(*rifle.GetSkeleton());
    // Bone 1 is the barrel, whereas the soldier's foot hangs on the hip.
    bones->AddBone("foot", 1, Math::Identity43);
    rifle.SetSkeleton(std::move(bones));
    EXPECT_FALSE(Merge());
    EXPECT_TRUE(log.Contains("Merge-Skeleton: Can't merge bone [foot]. It is parented to [hip] in "
                             "[rifleman], and [barrel] in [rifle]."));
}

TEST_F(ModelMerge, IsRefusedForALightOfAnotherType)
{
    LightInfo lamp;
    lamp.name = KeyOf("lamp");
    soldier->AddLight(lamp);
    lamp.type = LightInfo::Point;
    rifle.AddLight(lamp);
    EXPECT_FALSE(Merge());
    EXPECT_TRUE(
        log.Contains("Can't merge light [lamp] in [rifle] and [rifleman] due to difference in type."));
}
}
