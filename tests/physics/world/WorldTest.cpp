/*
 * Puts small rigs into a physics world and checks where their bodies end up, what they weigh and
 * what is logged. All tests but the last share a fixture with a blueprint of two stacked cubes and
 * a world with a ground. Bodies are at first only queued, so a test has to step, flush or fill the
 * batch before the engine knows them. The fixture takes its world down before the engine. The last
 * test needs no world and reads settings from a Lua string.
 */
#include <gtest/gtest.h>

#include "kits/calc/Vector.h"
#include "kits/fault/TestLog.h"
#include "kits/physics/Error.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Chunky.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/world/CollisionFilter.h"
#include "physics/world/KitEntity.h"
#include "physics/world/KitSystem.h"
#include "physics/world/TerrainInit.h"
#include "physics/world/WorldImp.h"
#include "terrain/Terrain.h"
#include "terrain/ground/HeightManager.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/physics/world/TestBluePrints.h"
#include "tests/support/Mutator.h"

namespace
{
using enum Phy::MotionType;
using Counts = Phy::World::Counts;
using Math::Vector3f;

// The private base makes the fixture the context of its own contact callbacks: listeners get
// `this`, and the callback casts back to it.
class PhyWorld : public testing::Test, private Phy::AnimatorData::ColCBContextBase
{
protected:
    // The engine must be up before the world is made. The cubes sit at heights 0.5 and 1.5, so an
    // object made at height y has the centre of its top at y + 1.5, and many numbers below build
    // on that.
    PhyWorld()
    {
        HavokPhy::InitHavokSystem();
        blueprint.SetName("tower");
        AddCube(blueprint, "foot", {0, 0.5f, 0}, {"root", {"stone", "moss"}});
        AddCube(blueprint, "top", {0, 1.5f, 0});
        AddJoint(blueprint, "neck", {0, 1, 0});
        AddJoint(blueprint, "glue", {0, 1, 0}, PhysKit::BreakableConstraint);
        loose = AddRig(blueprint, "loose", {{"foot", Dynamic}, {"top", Dynamic}});
        joined = AddRig(blueprint, "joined", {{"foot", Keyframed}, {"top", Dynamic}}, "neck");
        top = AddRig(blueprint, "top", {{"top", Dynamic}});
        Create(false);
    }

    // The world must go before QuitHavokSystem; left to the member's own destructor, it would go
    // after. The log is searched last, since its line can still come during the shutdown.
    ~PhyWorld() override
    {
        Destroy();
        HavokPhy::QuitHavokSystem();
        EXPECT_FALSE(log.Contains("world quit with"));
    }

    void Create(bool isMultithreaded)
    {
        world = HavokPhy::CreateWorld(std::make_unique<Phy::GlobalDataStore>(), isMultithreaded);
        world->InstallCollisionFilter(world->GetCollisionGroups());
        world->ground = HavokPhy::FloorTerrainInitImp(0).CreateBody(*world);
        world->ground->SetFlag(Phy::Entity::TouchesAlways, true);
    }

    // Objects leave the world before they die, and the ground before the world does. Objects that
    // a test has removed already are removed again here, so RemoveAnimatorData has to bear a
    // second call.
    void Destroy()
    {
        for (Phy::AnimatorData& object : objects)
        {
            world->RemoveAnimatorData(object);
        }
        objects.clear();
        world->RemoveEntityNow(*world->ground);
        world.reset();
    }

    Phy::AnimatorData& Make(Dictionary::Key rig = {}, const Vector3f& at = {0, 0, 0})
    {
        // Captures nothing, so it reaches the fixture through self. The thread is noted for the
        // test of the workers.
        const auto onContact = [](Phy::Contact& contact, ColCBContextBase* self, ColCBContextBase*) {
            static_cast<PhyWorld*>(self)->heard.emplace_back(contact, std::this_thread::get_id());
        };
        Phy::AnimatorData& object =
            objects.emplace_back(resource, Phy::AnimatorData::Listener{this, onContact});
        if (rig)
        {
            world->AddRig(resource, rig, Matrix43::FromTranslation(at), object);
        }
        return object;
    }

    // Looks the name up in the object's present blueprint, so after a rebind it searches the new
    // one. Null when the object lacks that body.
    static Phy::Entity* Find(const Phy::AnimatorData& object, const char* body)
    {
        return object.GetEntityOfNode(object.GetBlueprint().Data<Phy::BluePrint>()->FindRigidBody(body));
    }

    void Run(float seconds)
    {
        // Whole steps only: Run(0.1f) takes 3 and Run(0.5f) takes 15.
        for (int i = 0; i < int(seconds * 30); ++i)
        {
            world->Advance(1.0f / 30);
        }
    }

    // The 1 is the ground. Changes that still wait in a batch do not show in this number.
    int CountBodies() const { return world->GetKitWorld().CountBodies() - 1; }

    Fault::TestLog log;
    const Inv::ResourceRef resource =
        Inv::Warehouse::AddHiddenResource(new Phy::BluePrint, Phy::BluePrintTypeInfo());
    Phy::BluePrint& blueprint = *resource.Data<Phy::BluePrint>();
    Dictionary::Key loose, joined, top;
    std::unique_ptr<HavokPhy::WorldImp> world;
    // A list, because Make hands out references that must stay valid while more objects are added.
    std::list<Phy::AnimatorData> objects;
    std::vector<std::pair<Phy::Contact, std::thread::id>> heard;
};
}

TEST_F(PhyWorld, BodiesComeAndGoInBatches)
{
    Phy::AnimatorData& never = Make(top);
    EXPECT_FALSE(Find(never, "top")->HasBody());
    // Its body was still queued, so removal cancels it and it is missing from the sums below.
    world->RemoveAnimatorData(never);
    EXPECT_TRUE(world->IsBatchEmpty());

    for (size_t i = 0; i < world->LargestBatch; ++i)
    {
        Make(top, {float(i), 0, 0});
    }
    // A step of no time does not flush, not even a full batch.
    world->Advance(0);
    EXPECT_EQ(CountBodies(), 0);
    // 384 bodies fill the batch, so one more sends all of them in: 384 + 1 = 385.
    Make(top);
    EXPECT_EQ(CountBodies(), 385);

    world->RemoveAnimatorData(objects.back());
    EXPECT_EQ(CountBodies(), 385);
    // Removals are queued too. This carries them out, and from here on a new body exists at once.
    world->BeginImmediate();
    EXPECT_EQ(CountBodies(), 384);
    EXPECT_TRUE(Find(Make(top), "top")->HasBody());
    EXPECT_EQ(log.Count(Phy::WarningChannel), 0);
}

TEST_F(PhyWorld, RigsAddWhatIsMissingAndHandBodiesOn)
{
    Phy::AnimatorData &source = Make(top), &target = Make(), &copy = Make();
    Phy::Entity* const moved = Find(source, "top");
    // The object has the top already, so 1 of the rig's 2 bodies is found. The second call finds
    // both and adds nothing, not even a second joint.
    EXPECT_EQ(world->AddRig(resource, joined, Math::Identity43, source), (Counts{1, 2}));
    EXPECT_EQ(world->AddRig(resource, joined, Math::Identity43, source), (Counts{2, 2}));
    EXPECT_EQ(source.GetConstraints().size(), 1u);
    EXPECT_EQ(Find(source, "foot")->GetMass(), 0);
    // The foot was keyframed by the joined rig and so had no mass. Adding a rig that wants it
    // dynamic changes the body that is there.
    world->AddRig(resource, loose, Math::Identity43, source);
    EXPECT_FLOAT_EQ(Find(source, "foot")->GetMass(), 10);

    world->CloneAnimatorData(source, Matrix43::FromTranslation({9, 0, 0}), copy);
    Run(0.1f);
    EXPECT_NEAR(Find(copy, "top")->GetPosition().x, 9, 0.01f);
    EXPECT_EQ(HavokPhy::Entity::GetBody(*Find(copy, "top")).GetConstraints().size(), 1u);

    // The entity itself changes hands, with the same pointer and a new owner. The neck would then
    // span two objects, so it is dropped on both sides.
    world->TransferRig(resource, top, source, target);
    EXPECT_EQ(Find(target, "top"), moved);
    EXPECT_EQ(moved->GetAnimatorData(), &target);
    EXPECT_TRUE(source.GetConstraints().empty());
    EXPECT_TRUE(HavokPhy::Entity::GetBody(*moved).GetConstraints().empty());

    world->RemoveRig(resource, top, copy);
    EXPECT_TRUE(Find(copy, "foot") && !Find(copy, "top") && copy.GetConstraints().empty());
    world->RemoveRig(resource, KeyOf("none such"), copy);
    EXPECT_TRUE(log.Contains("Invalid Blueprint and rig key combination"));
}

TEST_F(PhyWorld, ARigWithABodyOfAnotherEngineIsNotAddedAtAll)
{
    blueprint.AddRigidBody("ghost", std::make_unique<HavokPhy::RigidBodyNode>(
                                        Phy::GenericRBodyInfo(), Phy::RigidBodyNode::PoseRefs(),
                                        HavokPhy::BluePrintIO::DummySerializer::Get()));
    // The top alone could be added. The ghost spoils the whole rig, and by then nothing may have
    // been queued.
    EXPECT_TRUE(Make(AddRig(blueprint, "haunted", {{"top", Dynamic}, {"ghost", Dynamic}})).IsEmpty());
    EXPECT_TRUE(world->IsBatchEmpty());
}

TEST_F(PhyWorld, RebindingKeepsTheBodiesThatKeptTheirNames)
{
    // This blueprint has a top and a neck but no foot. So the top keeps its entity, the foot goes,
    // and the neck goes with it for want of its other end.
    const Inv::ResourceRef next =
        Inv::Warehouse::AddHiddenResource(new Phy::BluePrint, Phy::BluePrintTypeInfo());
    AddCube(*next.Data<Phy::BluePrint>(), "top", {0, 0, 0});
    AddJoint(*next.Data<Phy::BluePrint>(), "neck", {0, 0, 0});
    Phy::AnimatorData& object = Make(joined);
    const Phy::Entity* kept = Find(object, "top");
    Run(0.1f);
    world->RebindAnimatorData(object, next);
    Run(0.1f);
    EXPECT_EQ(Find(object, "top"), kept);
    EXPECT_EQ(CountBodies(), 1);
    EXPECT_TRUE(object.GetConstraints().empty());
}

TEST_F(PhyWorld, TheFilterKnowsGroupsJointsTagsAndFlags)
{
    const auto mayCollide = [this](const Phy::Entity* a, const Phy::Entity* b) {
        // The filter is asked about engine bodies, which queued entities do not have yet.
        world->FlushBatches();
        return HavokPhy::CollisionFilter(world->GetCollisionGroups())
            .MayCollide(HavokPhy::Entity::GetBody(*a), HavokPhy::Entity::GetBody(*b));
    };
    const auto within = [&](const Phy::AnimatorData& object) {
        return mayCollide(Find(object, "foot"), Find(object, "top"));
    };
    // Only the link between the two cubes differs: loose ones collide, those on the neck do not,
    // those on the breakable glue do, those sharing a tag do not, and neither do a fixed and a
    // keyframed one.
    EXPECT_TRUE(within(Make(loose)));
    EXPECT_FALSE(within(Make(joined)));
    EXPECT_TRUE(within(Make(AddRig(blueprint, "glued", {{"foot", Dynamic}, {"top", Dynamic}}, "glue"))));
    EXPECT_FALSE(
        within(Make(AddRig(blueprint, "tagged", {{"foot", Dynamic}, {"top", Dynamic}}, nullptr, "one"))));
    EXPECT_FALSE(within(Make(AddRig(blueprint, "still", {{"foot", Fixed}, {"top", Keyframed}}))));

    Phy::AnimatorData& unseen = Make(loose);
    Find(unseen, "top")->SetFlag(Phy::Entity::PassesThrough, true);
    EXPECT_FALSE(within(unseen));
    // The flag parts the body from the other cube but not from the ground, on which Create set
    // TouchesAlways.
    EXPECT_TRUE(mayCollide(Find(unseen, "top"), world->ground.get()));
    EXPECT_TRUE(world->GetCollisionGroups().ShouldCollide(7, Phy::FixedGroup));
}

TEST_F(PhyWorld, AnImpulseActsOnceOnDynamicBodiesByTheirDistance)
{
    Phy::Entity *near = Find(Make(top, {3, 10, 0}), "top"), *far = Find(Make(top, {-30.5f, 10, 0}), "top");
    Phy::Entity *boxed = Find(Make(top, {0, 10, 55}), "top"), *held = Find(Make(joined, {0, 11, 9}), "foot");
    // The push falls from 100 to 70 over 15 metres, so by 2 per metre, counted to the cube's
    // nearest face. For near that is 3 - 0.5 = 2.5 metres and 100 - 5 = 95, which gives a mass of
    // 10 a speed of 9.5. For far it is 30 metres and 100 - 60 = 40, so 4.
    world->QueueImpulse(std::make_unique<Phy::SphereImpulse>(Vector3f{0, 11.5f, 0}, 40, 100, 70));
    // The push is blended axis by axis. Along z the face at 54.5 lies 4.5 / 8 of the way from 50
    // to 58, and 80 * 0.5625 = 45 gives 4.5. Along x the box has no width, and the middle of 20
    // and 40 gives 3.
    world->QueueImpulse(std::make_unique<Phy::AabbImpulse>(Vector3f{0, 9, 50}, Vector3f{0, 14, 58},
                                                           Vector3f{20, 0, 0}, Vector3f{40, 0, 80}));
    // Six steps: a push repeated in each of them would show as a multiple of the speeds below.
    Run(0.2f);
    EXPECT_NEAR(near->GetLinearVelocity().x, 9.5f, 0.01f);
    EXPECT_NEAR(far->GetLinearVelocity().x, -4, 0.01f); // the line goes on beyond 15 metres
    EXPECT_NEAR(boxed->GetLinearVelocity().x, 3, 0.01f);
    EXPECT_NEAR(boxed->GetLinearVelocity().z, 4.5f, 0.01f);
    EXPECT_EQ(held->GetLinearVelocity(), (Vector3f{0, 0, 0}));
    EXPECT_TRUE(world->GetPhantoms().empty());
}

TEST_F(PhyWorld, PhantomsBeyondTheLimitAreDropped)
{
    for (const float x : {1, 2, 3, 4})
    {
        world->QueueImpulse(std::make_unique<Phy::SphereImpulse>(Vector3f{x, 0, 0}, 1, 1, 1));
    }
    world->SetMaxPhantoms(2);
    world->QueueImpulse(std::make_unique<Phy::SphereImpulse>(Vector3f{5, 0, 0}, 1, 1, 1));
    ASSERT_EQ(world->GetPhantoms().size(), 2u);
    // The survivors are neither the newest nor in order. They fit dropping the first and moving
    // the last into its place: 1 2 3 4 5, then 5 2 3 4, then 4 2 3, then 3 2.
    EXPECT_EQ(world->GetPhantoms()[0]->centre.x, 3);
    EXPECT_EQ(world->GetPhantoms()[1]->centre.x, 2);
}

TEST_F(PhyWorld, AKeyframedBodySleepsAtItsTargetHoweverItIsTurned)
{
    Phy::Entity& body = *Find(Make(AddRig(blueprint, "moved", {{"top", Keyframed}})), "top");
    // In radians: from 3 to 4 the turn passes pi, and 6 is almost a full circle. A turn taken with
    // the wrong sign there would keep the body awake.
    for (const float angle : {1.0f, 3.0f, 4.0f, 6.0f})
    {
        const Math::Matrix43f target = Matrix43::RotationY(angle) * Matrix43::FromTranslation({angle, 0, 0});
        for (int i = 0; i < 30; ++i)
        {
            body.SetTransformFromMatrix(target, 1.0f / 30 + world->GetLag());
            world->Advance(1.0f / 30);
        }
        EXPECT_LT(Math::Length(body.GetTransform().row[0] - target.row[0]) +
                      Math::Length(body.GetTransform().row[3] - target.row[3]),
                  0.01f);
        EXPECT_FALSE(HavokPhy::Entity::GetBody(body).IsActive()) << angle;
    }
}

TEST_F(PhyWorld, WhatFallsOffTheWorldLosesItsBody)
{
    // There is no floor below x = 70, and 6 seconds at 9.8 make a fall of about 176 metres. The
    // entity outlives its body, so the reference stays valid.
    const Phy::Entity& body = *Find(Make(top, {70, 0, 0}), "top");
    Run(6);
    EXPECT_FALSE(body.HasBody());
    EXPECT_TRUE(log.Contains("Rigid body [top] has fallen outside of the broadphase. [Physics BP: tower]"));
}

TEST_F(PhyWorld, GroundThatIsAskedPlaceByPlaceCarriesToo)
{
    const std::unique_ptr<Dirt::Terrain> terrain = Dirt::Terrain::Create(65, 65, 2, 2, 2);
    for (int i = 0; i < 65 * 65; ++i)
    {
        // Columns up to 32 are 1 high and the others 3. The cubes come to rest on the flat to
        // either side of the rise, with their centres half a metre above it: 1.5 and 3.5.
        terrain->GetParts().heightManager->grid.SetHeightAt(i % 65, i / 65, i % 65 > 32 ? 3.0f : 1.0f);
    }
    world->RemoveEntityNow(*world->ground);
    world->ground = HavokPhy::TerrainInitImp(*terrain, nullptr).CreateBody(*world);
    const Phy::Entity *low = Find(Make(top, {-3, 4, 50}), "top"), *high = Find(Make(top, {5, 4, -50}), "top");
    Run(4);
    EXPECT_NEAR(low->GetPosition().y, 1.5f, 0.03f);
    EXPECT_NEAR(high->GetPosition().y, 3.5f, 0.03f);
}

TEST_F(PhyWorld, WorkersChangeNothingAndContactsAreToldOnTheCallersThread)
{
    std::vector<Vector3f> ends;
    // With -1 the world is made without multithreading. The later change to workers / 2 + 1 gives
    // 1, 1, 4 and 5.
    for (const int workers : {-1, 1, 6, 8})
    {
        Destroy();
        Create(workers > 0);
        world->SetNumThreads(workers);
        heard.clear();
        const Phy::Entity& body = *Find(Make(top, {0, 2, 0}), "top");
        Run(0.5f);
        // The body is still in the air, as its fall of 3 metres takes about 0.78 seconds. So the
        // first contact comes after the number has changed.
        world->SetNumThreads(workers / 2 + 1);
        Run(2);
        ends.push_back(body.GetPosition());
        ASSERT_FALSE(heard.empty());
        EXPECT_EQ(heard[0].first.a, &body);
        EXPECT_EQ(heard[0].first.b, world->ground.get());
        // The centre falls from 3.5 to 0.5, and the root of 2 * 9.8 * 3 is about 7.67.
        EXPECT_NEAR(heard[0].first.speed, 7.7f, 0.5f);
        EXPECT_EQ(heard[0].second, std::this_thread::get_id());
    }
    EXPECT_NEAR(ends[0].y, 0.5f, 0.03f);
    // Compared without tolerance: the number of threads must not alter even the last digit.
    EXPECT_EQ(ends, std::vector(4, ends[0]));
}

TEST_F(PhyWorld, ABlueprintComesBackFromItsFileAndNoMutatedOneDoesHarm)
{
    RamStream stream;
    Chunky out(stream);
    Phy::BluePrintIO::Save(out, blueprint);
    const std::string bytes(stream.GetData().begin(), stream.GetData().end());
    const TempFolder folder("data");
    const auto load = [&folder](const std::string& file) {
        folder.Write("tower.phq", file);
        auto loaded = std::unique_ptr<Phy::BluePrint>(
            static_cast<Phy::BluePrint*>(Phy::BluePrintTypeInfo().Load("data:tower.phq")));
        return loaded;
    };

    const std::unique_ptr<Phy::BluePrint> loaded = load(bytes);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->FindRigKey(), loose);
    EXPECT_EQ(loaded->FindRigidBody("foot")->info.meshNames, (std::vector<std::string>{"stone", "moss"}));
    EXPECT_EQ(loaded->FindRig("joined")->bodies.at(0).motion, Keyframed);
    EXPECT_EQ(loaded->FindRig("joined")->constraints.size(), 1u);

    // Overwrites as many bytes as the text has and shifts nothing, so the lengths stored in the
    // file stay true and each case has only its own fault.
    const auto changed = [&bytes](size_t at, std::string_view text) {
        return std::string(bytes).replace(at, text.size(), text);
    };
    // Which mention is hit decides the fault. The first "glue" is a joint's own name, the last
    // "neck" a rig's reference to one, and "foot" after SERB a rig's reference to a body, with the
    // motion type in the byte behind it.
    const std::pair<std::string, const char*> faults[] = {
        {changed(bytes.find("RBND") + 4, "\x19"), "Invalid chunky version encountered!"},
        {changed(bytes.find("HKRB") + 4, "\x17"), "Invalid chunky version encountered!"},
        {changed(bytes.find("HKRB") + 80, "?"), "packfile refused"},
        {changed(bytes.find("glue"), "neck"), "Loaded constraint has duplicate name [neck]"},
        {changed(bytes.rfind("neck"), "nack"), "Unable to add constraint info to BluePrint [nack]"},
        {changed(bytes.find("foot", bytes.find("SERB")) + 4, "\3"), "invalid motion type [foot: 3]"},
        {changed(bytes.find("foot", bytes.find("SERB")), "boot"), "does not exist in BluePrint [boot]"},
        {changed(bytes.rfind("loose"), "goose"), "Failed to read or set default rig"}};
    for (const auto& [file, message] : faults)
    {
        log.Clear();
        EXPECT_FALSE(load(file)) << message;
        EXPECT_TRUE(log.Contains(message) && log.Contains("LOAD ERROR")) << message;
    }
    EXPECT_TRUE(load(changed(bytes.find("GRBI") + 4, "\x63"))) << "its version does not count";
    // Each cut is refused, from no bytes at all to all but the last one.
    for (size_t i = 0; i < bytes.size(); ++i)
    {
        EXPECT_FALSE(load(bytes.substr(0, i))) << i;
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        load(mutator.Mutate(bytes));
    }
}

TEST_F(PhyWorld, TheLayersMessagesGoToThePhysicsChannel)
{
    constexpr int disabled = 0x2A9ED18A;
    // A null line means that the warning channel must stay empty. The disabled id silences kind 1,
    // while kind 2 still speaks up.
    const std::tuple<int, int, const char*> cases[] = {
        {0, -1, nullptr},       {0, 5, "REPORT (5): text"}, {1, 5, "WARNING (5): text"},
        {1, disabled, nullptr}, {3, 5, "ASSERT (5): text"}, {2, disabled, "Hitting a disabled"},
        {4, 5, "OCCURED: text"}};
    for (const auto& [kind, id, line] : cases)
    {
        log.Clear();
        hkError::Instance().message(kind, id, "text", "", 0);
        EXPECT_TRUE(line ? log.Contains(line) : log.Count(Phy::WarningChannel) == 0) << kind << " " << id;
    }
}

TEST(PhysicsGlobals, TakeWhatIsSoundAndKeepTheRest)
{
    const Fault::TestLog log;
    LuaConfig config;
    ASSERT_TRUE(config.RunString(R"(
        gravityVector = { 0, -5 }  maxWorldSize = 0 / 0  impactTimeout = 2  maxNumImpacts = 7.9
        SystemSpecs = { midspec = { numAllowedOrphans = 2500.7, numAllowedPhyFX = -3, numAllowedPhantoms = 12.9 }, Ultra = {} }
        terrainMaterials = { { name = "<default>", restitution = 0.1, friction = 0.2 }, { name = "ice", restitution = 0.3, friction = 0 },
                             { name = "glue", restitution = 0, friction = 1.5 }, { name = "mud", restitution = 0, friction = 1 } })",
                                 false));
    Phy::GlobalDataStore store;
    Phy::GlobalDataStoreIO::Load(config, store);

    // Two numbers are no vector and 0 / 0 is no number, so the defaults stay. 7.9 is usable and
    // loses its fraction.
    EXPECT_EQ(store.gravity.y, -9.8f);
    EXPECT_EQ(store.maxWorldSize, 1000);
    EXPECT_EQ(store.impacts.impactTimeout, 2);
    EXPECT_EQ(store.impacts.maxNumImpacts, 7);
    const Phy::SystemSpecLimits& spec = store.specs[store.MidSpec];
    // 2500.7 comes out as 2000, -3 as 0 and 12.9 as 12. The second value is not given, so it stays
    // 15 and is warned about.
    EXPECT_EQ(std::tuple(spec.numAllowedOrphans, spec.numAllowedOrphansAlt1, spec.numAllowedPhyFX,
                         spec.numAllowedPhantoms),
              std::tuple(2000, 15, 0, 12));
    EXPECT_EQ(store.FindMaterial("ice").restitution, 0.3f);
    // The friction of 1.5 ends the list at glue, so mud is never taken in and gets the default
    // material's 0.2 instead of its own 1.
    EXPECT_EQ(store.FindMaterial("mud").friction, 0.2f) << "the list ends at the first that is wrong";
    for (const char* warning :
         {"'gravityVector'", "'maxWorldSize'", "'numAllowedOrphansAlt1'", "not recognized: Ultra"})
    {
        EXPECT_TRUE(log.Contains(warning)) << warning;
    }
}
