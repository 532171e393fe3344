#include "simvis/blueprint/AnimatorBlueprint.h"

#include "physics/blueprints/BluePrint.h"
#include "simvis/blueprint/AnimatorBlueprintIO.h"
#include "simvis/blueprint/SkeletonBinding.h"
#include "tests/renderanim/model/ModelTest.h"

namespace
{
class Blueprint : public ModelTest
{
protected:
    Blueprint()
    {
        std::filesystem::create_directories(services.folder.Path("art/models/army"));
        ra::SaveModel("data:art\\models\\army\\soldier", *soldier);
        SaveGear("helmet");
    }
    ~Blueprint() override { SimVisAttributes::ForgetFolderDefaults(); }

    /// A model that brings nothing but a variable.
    static void SaveGear(const char* variable)
    {
        ra::RenderModel gear;
        gear.GetData().AddVariable({dca::GetKey(variable)});
        ra::SaveModel("data:art\\models\\army\\gear", gear);
    }

    void Write(const std::string& name, const char* text)
    {
        services.folder.Write(("art/models/" + name).c_str(), text);
    }

    const AnimatorBlueprint& Fetch(const std::string& name)
    {
        return *held.emplace_back(FetchAnimatorBlueprint(("art\\models\\army\\" + name).c_str()))
                    .Data<AnimatorBlueprint>();
    }

    static bool Knows(const AnimatorBlueprint& blueprint, const char* variable)
    {
        return blueprint.GetModel().Data<ra::RenderModel>()->GetData().FindVariableIndex(
                   dca::GetKey(variable)) >= 0;
    }

    std::vector<Inv::ResourceRef> held;
};

TEST_F(Blueprint, TheNearestAttributeCounts)
{
    Write("defaultsimvisattributes.lua", "simvis_attributes = { a = 1, b = 1, c = 1 }");
    Write("army/defaultsimvisattributes.lua", "simvis_attributes = { b = 2, c = 2 }");
    Write("army/guard.abp", "model = { 'soldier' } simvis_attributes = { c = 3 }");
    const KeyValueContainer& own = Fetch("guard").GetAttributes();
    EXPECT_EQ(own.Retrieve("a"), 1);
    EXPECT_EQ(own.Retrieve("b"), 2);
    EXPECT_EQ(own.Retrieve("c"), 3);
    EXPECT_EQ(Fetch("soldier").GetAttributes().Retrieve("c"), 2) << "a model without a file of its own";
}

TEST_F(Blueprint, PartsAreMergedIntoACopyAndAgainWhenOneChanges)
{
    Write("army/geared.abp", "model = { 'soldier', 'gear' }");
    Write("army/guard.abp", "model = { 'geared.abp' }");
    const AnimatorBlueprint& guard = Fetch("guard");
    EXPECT_TRUE(Knows(guard, "Speed") && Knows(guard, "helmet"));
    EXPECT_FALSE(Knows(Fetch("soldier"), "helmet"));

    const std::unique_ptr<Instance> man = Spawn(guard.GetModel());
    SaveGear("cap");
    Inv::Warehouse::Reload(Fetch("gear").GetModel(), ra::RenderModelTypeInfo());
    EXPECT_TRUE(Knows(guard, "cap"));
    EXPECT_FALSE(Knows(guard, "helmet"));
    Set(*man, "cap", 5);
    EXPECT_EQ(Get(*man, "cap"), 5);
}

TEST_F(Blueprint, WhatTheActionsOfItsPartsNeedIsLoadedAhead)
{
    static std::string loaded;
    struct Sound final : dca::CommandFunction
    {
        unsigned GetParameterCount() const override { return 2; }
        const char* GetParameterName(unsigned i) const override { return i == 0 ? "patch" : "marker"; }
        void Execute(const dca::CommandParameters&, float, dca::Context*, dca::Data*) override {}
        bool Precache(const dca::Command& command, const char*) override
        {
            loaded = dca::GetString(command.values.front().literal);
            return true;
        }
    };
    dca::CommandBPDatabase::Instance()->RegisterFunction("sound_attach", std::make_unique<Sound>());
    ra::RenderModel radio;
    radio.GetActions().AddAction({dca::GetKey("call"), {MakeCommand("sound_attach", {"crackle"})}});
    ra::SaveModel("data:art\\models\\army\\radio", radio);
    Write("army/guard.abp", "model = { 'soldier', 'radio' }");
    loaded.clear();
    Fetch("guard");
    EXPECT_EQ(loaded, "crackle");
}

TEST_F(Blueprint, ABadFileLeavesTheModelOfItsName)
{
    const struct
    {
        const char *text, *complaint;
    } cases[] = {{"model = {", "Failed to parse .abp file"},
                 {"model = { 7 }", "Non-string found"},
                 {"model = { 'soldier.abp' }", "is a part of itself"}};
    for (const auto& bad : cases)
    {
        Write("army/soldier.abp", bad.text);
        const std::unique_ptr<AnimatorBlueprint> blueprint =
            AnimatorBlueprintIO::Create("art\\models\\army\\soldier");
        blueprint->Merge();
        EXPECT_TRUE(log.Contains(bad.complaint)) << bad.text;
        EXPECT_TRUE(Knows(*blueprint, "Speed")) << bad.text;
    }
}

struct NoEngine final : Phy::BluePrintNodeSerializer
{
    using Body = Phy::RigidBodyNode;
    using Constraint = Phy::ConstraintNode;
    NoEngine() : BluePrintNodeSerializer(dbChannel("NONE")) {}
    void SaveNode(Chunky&, const Constraint&) override {}
    void SaveNode(Chunky&, const Body&) override {}
    std::unique_ptr<Constraint> LoadConstraintNode(Chunky&) override { return nullptr; }
    std::unique_ptr<Body> LoadRigidBodyNode(Chunky&, const Phy::GenericRBodyInfo&) override
    {
        return nullptr;
    }
    std::unique_ptr<Constraint> CloneNode(const Constraint&) override { return nullptr; }
    std::unique_ptr<Body> CloneNode(const Body&) override { return nullptr; }
};

TEST_F(Blueprint, BonesWithoutABodyFollowTheNextBodyAbove)
{
    NoEngine engine;
    Phy::BluePrint physics;
    const auto add = [&](const char* name, const char* bone) {
        physics.AddRigidBody(name,
                             std::make_unique<Phy::RigidBodyNode>(Phy::GenericRBodyInfo{bone, {}},
                                                                  Phy::RigidBodyNode::PoseRefs(), engine));
        return physics.FindRigidBody(name);
    };
    Phy::RigidBodyNode *trunk = add("trunk", "Man_MetaRig_Pelvis"), *leg = add("leg", "hip"),
                       *fist = add("fist", "Man_MetaRig_Hand");
    for (int again = 0; again < 2; ++again)
    {
        ASSERT_TRUE(Phy::BindBluePrintToRenderModel(physics, *soldier));
        EXPECT_EQ(fist->boneIndex, Hand);
        EXPECT_EQ(physics.dependencies.Get(leg->slot)->followingBones, std::vector<int>{Foot});
        const Phy::BluePrint::Dependency& ofTrunk = *physics.dependencies.Get(trunk->slot);
        EXPECT_EQ(ofTrunk.childBodies, (std::vector{leg->slot, fist->slot}));
        EXPECT_EQ(std::ranges::count(ofTrunk.followingBones, Shoulder), 1);
        EXPECT_EQ(ofTrunk.followingBones.size(), SoldierBoneCount - 4u);
    }
    add("wing", "no such bone");
    EXPECT_FALSE(Phy::BindBluePrintToRenderModel(physics, *soldier));
}
}
