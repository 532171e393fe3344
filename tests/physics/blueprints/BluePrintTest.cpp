/*
 * Tests blueprints of bodies, constraints and rigs without a physics engine, by means of nodes
 * that can be cloned but neither saved nor loaded. The tests follow names through the blueprint: a
 * body gets a slot, a rig of names is resolved to nodes, and two blueprints are merged or kept
 * apart. The last test checks the slot container that such handles address.
 */
#include "physics/blueprints/BluePrint.h"

#include "kits/fault/TestLog.h"

using namespace Phy;

namespace
{
/// Nodes without an engine behind them.
struct BareNodes final : BluePrintNodeSerializer
{
    BareNodes() : BluePrintNodeSerializer(dbChannel("BARE")) {}
    void SaveNode(Chunky&, const ConstraintNode&) override {}
    void SaveNode(Chunky&, const RigidBodyNode&) override {}
    std::unique_ptr<ConstraintNode> LoadConstraintNode(Chunky&) override { return nullptr; }
    std::unique_ptr<RigidBodyNode> LoadRigidBodyNode(Chunky&, const GenericRBodyInfo&) override
    {
        return nullptr;
    }
    // Cloning has to work, unlike loading, because the merge test expects a copied blueprint to
    // have bodies of its own.
    std::unique_ptr<ConstraintNode> CloneNode(const ConstraintNode& node) override
    {
        return std::make_unique<ConstraintNode>(node);
    }
    std::unique_ptr<RigidBodyNode> CloneNode(const RigidBodyNode& node) override
    {
        return std::make_unique<RigidBodyNode>(node);
    }
} bareNodes;

// Returns false if the name is already taken. An empty bone leaves the body unbound.
bool AddBody(BluePrint& blueprint, const char* name, const char* bone = "")
{
    return blueprint.AddRigidBody(
        name,
        std::make_unique<RigidBodyNode>(GenericRBodyInfo{bone, {}}, RigidBodyNode::PoseRefs(), bareNodes));
}

Rig MakeRig(std::initializer_list<const char*> bodies)
{
    Rig rig(GetBlueprintDictionary(), GetBlueprintDictionary());
    for (const char* body : bodies)
    {
        rig.AddSelectedBody(body, MotionType::Dynamic, "");
    }
    return rig;
}

void MakeSingleBody(BluePrint& blueprint, const char* body, const char* bone)
{
    AddBody(blueprint, body, bone);
    blueprint.AddRig("whole", MakeRig({body}));
    // The rig has to be there first: a name without a rig cannot become the default.
    blueprint.SetDefaultRig("whole");
}
}

TEST(PhysicsBluePrint, NumbersItsBodiesByKeyAndLaysOutAnewForEach)
{
    BluePrint blueprint;
    for (const char* name : {"hull", "turret", "barrel"})
    {
        EXPECT_TRUE(AddBody(blueprint, name));
    }
    EXPECT_FALSE(AddBody(blueprint, "hull"));

    int slot = 0;
    for (const auto& [key, body] : blueprint.GetRigidBodies())
    {
        // A handle is an index and the address of its layout. Each new body changes the layout, so
        // the bodies added earlier must have been given new handles as well.
        EXPECT_EQ(body->slot, (SlotHandle{slot++, &blueprint.GetSlotLayout()}));
        EXPECT_TRUE(blueprint.dependencies.Get(body->slot));
    }
    EXPECT_EQ(slot, 3);
    EXPECT_STREQ(blueprint.FindRigidBody("turret")->name, "turret");
    EXPECT_FALSE(blueprint.HasBodyOfBone(-1)) << "unbound bodies belong to no bone";
}

TEST(PhysicsBluePrint, ResolvesARigWithoutTheConstraintsWhoseBodiesAreMissing)
{
    BluePrint blueprint;
    AddBody(blueprint, "post");
    AddBody(blueprint, "gate");
    blueprint.AddConstraint("hinge", std::make_unique<ConstraintNode>(bareNodes));
    // The post is named twice, but the resolved rig is expected to have two bodies, not three.
    Rig rig = MakeRig({"post", "gate", "post"});
    EXPECT_TRUE(rig.AddConstraintInfo("post", "gate", "hinge"));
    // Refused as a repetition, and the next one because no constraint has that name.
    EXPECT_FALSE(rig.AddConstraintInfo("post", "gate", "hinge"));
    EXPECT_FALSE(rig.AddConstraintInfo("post", "gate", "never named"));
    // A missing body is no obstacle yet; AddRig leaves this constraint out when it looks up the
    // bodies.
    EXPECT_TRUE(rig.AddConstraintInfo("post", "second gate", "hinge"));

    // Created after the rig is filled, so the one warning counted below comes from the calls that
    // follow.
    const Fault::TestLog log;
    ASSERT_TRUE(blueprint.AddRig("open", rig));
    EXPECT_FALSE(blueprint.AddRig("open", MakeRig({})));

    EXPECT_EQ(log.Count(WarningChannel), 1);
    const RigNode& node = *blueprint.FindRig("open");
    EXPECT_EQ(node.bodies.size(), 2u);
    ASSERT_EQ(node.constraints.size(), 1u);
    EXPECT_EQ(node.constraints[0].node, blueprint.FindConstraint("hinge"));
    EXPECT_EQ(node.constraints[0].bodyB, blueprint.FindRigidBody("gate"));
    // Adding a rig does not make it the default, and post is the name of a body, not of a rig.
    EXPECT_FALSE(blueprint.FindRigKey());
    EXPECT_FALSE(blueprint.SetDefaultRig("post"));
}

TEST(PhysicsBluePrint, MergesRigsOfOneNameUnlessABodyOrABoneIsInBoth)
{
    // Against a hull on the bone root: both differ, the same body, the same bone, and no bone at
    // all, which clashes with nothing.
    const struct
    {
        const char *body, *bone;
        bool merges;
    } cases[] = {
        {"turret", "top", true}, {"hull", "top", false}, {"skirt", "root", false}, {"crate", "", true}};
    for (const auto& [body, bone, merges] : cases)
    {
        BluePrint base, part, merged;
        MakeSingleBody(base, "hull", "root");
        MakeSingleBody(part, body, bone);
        ASSERT_TRUE(merged.CopyFrom(base));
        EXPECT_NE(merged.FindRigidBody("hull"), base.FindRigidBody("hull"));

        EXPECT_EQ(merged.Merge(part), merges) << body;

        const RigNode& rig = *merged.FindRig(merged.FindRigKey());
        // A refused merge must leave the rig as it was, with the hull alone.
        ASSERT_EQ(rig.bodies.size(), merges ? 2u : 1u) << body;
        // The rig must point to the merged blueprint's own body, not to the one in part.
        EXPECT_EQ(rig.bodies.back().node, merged.FindRigidBody(merges ? body : "hull"));
    }
}

TEST(SlotContainer, KeepsItemsWithoutGapsAndRefusesForeignHandles)
{
    // Both have three slots, so a handle of the other can be told apart by the layout's address
    // alone.
    const SlotIndexLayout layout(3), other(3);
    SlotContainer<char>::FixedVector items;
    items.LayOut(layout);
    EXPECT_TRUE(items.Insert('c', {2, &layout}));
    EXPECT_TRUE(items.Insert('a', {0, &layout}));
    // The three refusals are a slot in use, a foreign layout and an index past the last slot, 2.
    EXPECT_FALSE(items.Insert('x', {2, &layout}));
    EXPECT_FALSE(items.Insert('x', {1, &other}));
    EXPECT_FALSE(items.Insert('x', {3, &layout}));

    EXPECT_EQ(items.Remove({2, &layout}), 'c');
    EXPECT_FALSE(items.Remove({2, &layout}));
    EXPECT_EQ(*items.Get({0, &layout}), 'a');
    EXPECT_EQ(items.GetHandleAt(0).index, 0);
    EXPECT_EQ(items.Remove({0, &layout}), 'a');
    EXPECT_EQ(items.size(), 0u);
}
