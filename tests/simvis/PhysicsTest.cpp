/*
 * Plays whole frames with a model that has physics bodies, and compares bodies, bones, visible
 * meshes, event counters and the log. The fixture describes the model's bodies in a blueprint and
 * saves it to a file, which the models made by the tests then load. Tests act on a model through
 * events or commands, let frames pass with Run, and read the outcome back through Body and Bone.
 * World, managers and settings are global, so Restart takes them down and sets them up in a fixed
 * order. Changes to the blueprint or the model's attributes must come before MakeScenery, or be
 * followed by a reload.
 */
#include "VisualTest.h"
#include "kits/pool/MemStats.h"
#include "kits/task/Scheduler.h"
#include "kits/vault/Chunky.h"
#include "kits/world/SimTerrain.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/game/Animator.h"
#include "physics/game/GameWorld.h"
#include "physics/game/OrphanManager.h"
#include "physics/game/PhysicsCommands.h"
#include "physics/world/KitEntity.h"
#include "physics/world/KitSystem.h"
#include "physics/world/WorldImp.h"
#include "renderanim/ViewSwitches.h"
#include "simvis/MaterialManager.h"
#include "simvis/VisualPhysics.h"
#include "terrain/Terrain.h"
#include "terrain/ground/HeightManager.h"
#include "terrain/ground/TerrainMaterial.h"
#include "tests/physics/world/TestBluePrints.h"

namespace
{
using enum Phy::MotionType;
using GamePhy::OrphanManager;
using Math::Vector3f;

/// The soldier, with a cube at his pelvis and one at his shoulder, over level sand at the height of -2.
class VisualPhysics : public VisualTest
{
protected:
    VisualPhysics()
    {
        view.reset();
        SimVis_Shutdown(); // no world may be running while its memory is changed
        HavokPhy::InitHavokSystem();
        GamePhy::RegisterPhysicsCommands();
        // The heights are written straight into the grid, so the terrain has to be rebuilt from
        // them.
        std::ranges::fill(terrain->GetParts().heightManager->grid.GetHeights(), -2.0f);
        terrain->Rebuild();
        sand.SetGridSize(1, 1);
        sand.SetMaterialAtCell(0, 0, sand.AddMaterial("sand"));
        Restart(2);

        AddSquares(*soldier, "arm", {Shoulder, Hand});
        soldier->GetCustomAttributes().SetName("material", "flesh");
        soldier->GetData().AddState(dca::GetKey("PhysicsSystemSpec"), dca::GetKey("Off"));
        soldier->GetData().AddState(dca::GetKey("PhysicsSystemSpec"), dca::GetKey("On"));
        // The counters show how often an event reached a model. The second name is composed of the
        // contact kind, the model's material and the ground's, so it counts only landings on sand.
        AddCounter(*soldier, "broke");
        AddCounter(*soldier, "collision\\TerCol_flesh_sand");
        AddAction("fall", {MakeCommand("physics_rig_transition", {"doll"})});
        AddAction("lose_arm", {MakeCommand("physics_orphan", {"arm", "broke"})});

        // The cubes have edges of one unit: one at rest on the ground at -2 has its centre at
        // -1.5. They touch at a height of 1.5, where the joint sits on their common edge.
        AddCube(bodies, "pelvis", {0, 1, 0}, {"Man_MetaRig_Pelvis", {}});
        AddCube(bodies, "shoulder", {0, 2, 0}, {"shoulder", {"arm"}});
        AddJoint(bodies, "spine", {0.5f, 1.5f, 0});
        // Keyframed bodies are led by the bones, dynamic ones lead them. A model starts out with
        // both bodies keyframed; the other rigs are brought in by commands.
        AddRig(bodies, "standing", {{"pelvis", Keyframed}, {"shoulder", Keyframed}});
        AddRig(bodies, "doll", {{"pelvis", Dynamic}, {"shoulder", Dynamic}}, "spine");
        AddRig(bodies, "arm", {{"shoulder", Dynamic}});
        // Panels are addressed by number, counted from 0 while the names count from 1: panel 0 is
        // "Panel_001". The pelvis has no mesh assigned, which the test of breaking parts relies
        // on.
        AddRig(bodies, "Panel_001", {{"pelvis", Dynamic}});
        SaveBodies();
    }

    ~VisualPhysics() override
    {
        // The manager must let go of the ground here, as sand and terrain are destroyed right
        // after this body.
        MaterialManager::Get()->SetTerrain(nullptr, nullptr);
        HavokPhy::QuitHavokSystem();
    }

    // Begins a new match. The quality has to be set between shutdown and setup, because a match
    // that begins at 0 stays without physics whatever is set later. The terrain is handed over
    // again after each setup, and the log is cleared last so that a test sees only its own
    // messages.
    void Restart(uint32_t quality)
    {
        view.reset();
        SimVis_Shutdown();
        SetQuality(quality);
        SimVis_Setup(false);
        view.emplace();
        MaterialManager::Get()->SetTerrain(&sand, terrain.get());
        SyncOrphans();
        log.Clear();
    }

    void SaveBodies()
    {
        Chunky out(FilePath::OpenStream(BodyFile, StreamWrite));
        Phy::BluePrintIO::Save(out, bodies);
    }

    static void SetQuality(uint32_t quality) { SystemConfig::SetSetting(KeyOf("Physics"), quality); }

    // Shows frames of a thirtieth of a second. A remainder shorter than a frame is dropped: 0.25
    // seconds make 7 frames, not 7.5.
    static void Run(float seconds)
    {
        for (int i = 0; i < int(seconds * 30); ++i)
        {
            Show(1, 1.0f / 30);
        }
    }

    // Starts an action by its event, with no place given for it.
    static void Do(AnimatorVisual& visual, const char* action)
    {
        visual.GetContext().TriggerEvent(dca::GetKey(action), false, 0, nullptr);
    }

    // Carries out a single command at once on the model's context and data, without any action
    // around it.
    static void Do(AnimatorVisual& visual, const char* command, std::initializer_list<const char*> values)
    {
        dca::CommandBPDatabase::Instance()->ExecuteFunction(MakeCommand(command, values), 0,
                                                            &visual.GetContext(), &visual.GetData());
    }

    // Gives null if the body is not in play at the moment. The model must have a physics animator,
    // which it lacks when its blueprint could not be loaded.
    static Phy::Entity* Body(const AnimatorVisual& visual, const char* name)
    {
        const GamePhy::Animator& animator = *visual.GetPhysicsAnimator();
        return animator.GetBodies().GetEntityOfNode(animator.GetBlueprint().FindRigidBody(name));
    }

    // Position of a bone in the world: the bone's matrix within the model comes first, then the
    // model's transform, and the last row holds the translation.
    static Vector3f Bone(const AnimatorVisual& visual, int bone)
    {
        const ra::RenderModelInstance& instance = visual.GetInstance();
        return (*instance.GetModel().GetBoneMatrix(bone, instance.GetPose()) * visual.GetTransform()).row[3];
    }

    static bool ShowsArm(const AnimatorVisual& visual)
    {
        const ra::RenderModelInstance& instance = visual.GetInstance();
        return instance.GetVisibleParts().Get(
            uint32_t(ra::FindSubMeshByName(instance.GetModel().GetRootMesh(), "arm")));
    }

    // New objects are appended to the manager's list, so a part that has just broken off is the
    // last one. The list must not be empty.
    static AnimatorVisual& Newest()
    {
        return dynamic_cast<AnimatorVisual&>(*Viz::Manager::Get()->GetObjects().back());
    }
    // Leaves out the body of the ground, so only those of the models are counted.
    static int CountBodies()
    {
        return static_cast<HavokPhy::WorldImp*>(GamePhy::GetWorld())->GetKitWorld().CountBodies() - 1;
    }

    static constexpr const char* BodyFile = "data:art\\models\\soldier.phq";

    // 129 points at a distance of one unit span 128 units, the size given to the sand.
    std::unique_ptr<Dirt::Terrain> terrain = Dirt::Terrain::Create(129, 129, 1, 4, 4);
    Dirt::TerrainMaterial sand{128, 128};
    Phy::BluePrint bodies;
};

void ExpectNear(const Vector3f& a, const Vector3f& b, float slack = 0.05f)
{
    EXPECT_LT(Math::Length(a - b), slack)
        << a.x << " " << a.y << " " << a.z << " against " << b.x << " " << b.y << " " << b.z;
}
}

TEST_F(VisualPhysics, KeyframedBodiesFollowTheModelSeenOrNot)
{
    // One place is in view and the other is not; the bodies must follow in both.
    for (const float z : {20.0f, -20.0f})
    {
        AnimatorVisual& visual = MakeScenery({0, 0, z});
        Run(0.2f);
        visual.SetTransform(Matrix43::RotationZ(Math::HalfPi) * At({3, 0, z}));
        Run(2);
        ExpectNear(Body(visual, "shoulder")->GetPosition(), Bone(visual, Shoulder));
        // The shoulder stands at (0, 2) in the model. A quarter turn takes it to (-2, 0), and the
        // shift by 3 to (1, 0).
        ExpectNear(Body(visual, "shoulder")->GetPosition(), {1, 0, z});
    }
}

// A body may trail its model by at most 0.15 seconds of travel, which is 0.75 units at this speed,
// and may practically never run ahead. The second rhythm has a frame of no length after each
// normal one, as if the game were paused again and again.
TEST_F(VisualPhysics, KeyframedBodiesKeepPaceThroughUnevenFramesAndPauses)
{
    constexpr float speed = 5;
    const std::vector<float> rhythms[] = {{0.004f, 0.06f}, {0.0167f, 0}, {0.002f, 0.03f, 0.011f, 0.065f}};
    for (const std::vector<float>& frames : rhythms)
    {
        AnimatorVisual& visual = MakeScenery({-5, 0, 30});
        Run(0.2f);
        float x = -5, furthestAhead = 0, furthestBehind = 0;
        for (size_t frame = 0; x < 5; ++frame)
        {
            const float seconds = frames[frame % frames.size()];
            // The position is advanced before the frame is shown, so the body is compared with
            // where the model is in that same frame.
            visual.SetTransform(At({x += speed * seconds, 0, 30}));
            Show(1, seconds);
            furthestAhead = std::max(furthestAhead, Body(visual, "pelvis")->GetPosition().x - x);
            furthestBehind = std::max(furthestBehind, x - Body(visual, "pelvis")->GetPosition().x);
        }
        EXPECT_LT(furthestAhead, 0.001f) << frames[0];
        EXPECT_LT(furthestBehind, speed * 0.15f) << frames[0];
    }
}

TEST_F(VisualPhysics, ADollDrivesItsBonesAndIsHeardToLand)
{
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    Run(0.2f);
    // Kept to show that the change from keyframed to dynamic uses the same body and does not make
    // a new one.
    const Phy::Entity* pelvis = Body(visual, "pelvis");
    Do(visual, "fall");
    // Coordinates may be parted by commas or tabs and are relative to the model. The blast sits at
    // x = -3 and so pushes the doll towards positive x.
    Do(visual, "physics_sphere_explosion", {"-3, 1.5\t0", "5", "40", "40"});
    EXPECT_EQ(Body(visual, "pelvis"), pelvis);
    Run(5);

    EXPECT_LT(pelvis->GetPosition().y, -0.4f);
    EXPECT_GT(pelvis->GetPosition().x, 2);
    ExpectNear(Bone(visual, Pelvis), pelvis->GetPosition());
    ExpectNear(Bone(visual, Shoulder), Body(visual, "shoulder")->GetPosition());
    // Hand and foot have no bodies. They must keep their distance to the bone above them while
    // that one is driven by its body.
    EXPECT_NEAR(Math::Length(Bone(visual, Hand) - Bone(visual, Shoulder)), std::sqrt(2.0f), 0.01f);
    EXPECT_NEAR(Math::Length(Bone(visual, Foot) - Bone(visual, Pelvis)), std::sqrt(2.0f), 0.01f);
    // The box has to go down with the doll, although the model's own transform has not moved.
    EXPECT_LT(visual.box.min.y, -1);

    const float impacts = visual.GetData().GetVariable(dca::GetKey("collision\\TerCol_flesh_sand"));
    EXPECT_GE(impacts, 1);
    EXPECT_LE(impacts, 6) << "one for a body at a time, not one for each corner";
}

// The collapse removes the bodies the model started with, so the shoulder is new when the rig is
// added. No frame passes between that and the blast, which must reach the body all the same.
TEST_F(VisualPhysics, ABlastThrowsABodyThatHasJustComeIntoPlay)
{
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    Do(visual, "physics_building_collapse", {});
    Run(0.2f);
    Do(visual, "physics_rig_add", {"arm"});
    Do(visual, "physics_cube_explosion_marker", {"foot", "shoulder", "60", "0", "0", "60", "0", "0"});
    Run(0.3f);
    EXPECT_GT(Body(visual, "shoulder")->GetLinearVelocity().x, 1);
}

TEST_F(VisualPhysics, ABodyIsHeardToHitAnotherUnlessItIsRunOver)
{
    constexpr const char* event = "collision\\ObjCol_flesh_flesh";
    AddCounter(*soldier, event);
    // The falling pelvis starts with its lower face at 3.5, one unit above the shoulder cube below
    // it. The lying one has its centre at -1.5 and so rests on the ground from the start.
    AnimatorVisual &below = MakeScenery({-4, 0, 30}), &falling = MakeScenery({-4, 3, 30}),
                   &lying = MakeScenery({4, -2.5f, 30}), &pressing = MakeScenery({4, 0, 30});
    // Both counters are added up, so it does not matter which of the two models gets the event.
    const auto count = [](AnimatorVisual& a, AnimatorVisual& b) {
        return a.GetData().GetVariable(dca::GetKey(event)) + b.GetData().GetVariable(dca::GetKey(event));
    };
    Do(falling, "physics_rig_transition", {"Panel_001"});
    Do(lying, "physics_rig_transition", {"Panel_001"});
    Run(1);
    // Brings the keyframed pelvis to -0.55 and its lower face to -1.05, just into the lying cube,
    // whose top is at -1. Being pressed by a led body must stay silent.
    pressing.SetTransform(At({4, -1.55f, 30}));
    Run(0.5f);
    EXPECT_GE(count(below, falling), 1);
    EXPECT_EQ(count(lying, pressing), 0);
}

// With physics disabled for a model, losing the arm only hides the mesh and makes no part. A
// dynamic body that is already in play is moved along with its model instead of being left behind.
TEST_F(VisualPhysics, InTheFogNothingBreaksOffAndWhatDanglesIsCarriedAlong)
{
    AnimatorVisual &broken = MakeScenery({-4, 0, 30}), &carrier = MakeScenery({4, 0, 30});
    Do(carrier, "physics_rig_add", {"arm"});
    broken.SetPhysicsEnabled(false);
    carrier.SetPhysicsEnabled(false);
    Do(broken, "lose_arm");
    carrier.SetTransform(At({9, 0, 30}));
    Run(0.5f);
    EXPECT_EQ(OrphanManager::GetGeneral().GetCount(), 0u);
    EXPECT_FALSE(ShowsArm(broken));
    ExpectNear(Body(carrier, "shoulder")->GetPosition(), {9, 2, 30});
}

TEST_F(VisualPhysics, APartBreaksOffWithItsBodyAndItsMesh)
{
    AnimatorVisual& source = MakeScenery({0, 0, 20});
    Run(0.2f);
    const Phy::Entity* shoulder = Body(source, "shoulder");
    Do(source, "lose_arm");
    AnimatorVisual& part = Newest();
    ASSERT_TRUE(part.IsPhysicsOrphan());
    // The body itself passes from the source to the part, so the pointer stays valid and the
    // source no longer finds it.
    EXPECT_EQ(Body(part, "shoulder"), shoulder);
    EXPECT_EQ(Body(source, "shoulder"), nullptr);
    EXPECT_TRUE(ShowsArm(part) && !ShowsArm(source));
    // The part shows the arm alone; the first mesh of the model stays hidden on it.
    EXPECT_FALSE(part.GetInstance().GetVisibleParts().Get(0));
    // The event named in the command is raised on the new part.
    EXPECT_EQ(part.GetData().GetVariable(dca::GetKey("broke")), 1);

    GetVisualPhysicsInterface().ApplyImpulse({-2, 0, 20}, 5, 60, 60);
    Run(5);
    EXPECT_NEAR(shoulder->GetPosition().y, -1.5f, 0.05f);
    ExpectNear(Bone(part, Shoulder), shoulder->GetPosition());
    // The blast reaches the source too, but its pelvis is keyframed and stays at its place.
    ExpectNear(Bone(source, Pelvis), {0, 1, 20});

    // This rig holds only the pelvis, which has no mesh. Nothing could be shown for such a part,
    // so the command is refused and the body stays with the source.
    Do(source, "physics_orphan", {"Panel_001"});
    EXPECT_TRUE(log.Contains("orphan had no assigned meshes"));
    EXPECT_NE(Body(source, "pelvis"), nullptr);

    // Destroying the visual must also take it off the list of orphans and its body out of the
    // world. The one body left is the pelvis of the source.
    Viz::Manager::Get()->DestroyObject(&part);
    Run(0.1f);
    EXPECT_EQ(OrphanManager::GetGeneral().GetCount(), 0u);
    EXPECT_EQ(CountBodies(), 1);
}

// The part has to be moved on while it is out of view. If its bounds stayed where it was last
// seen, it would not be found in view again after coming down.
TEST_F(VisualPhysics, APartThatIsThrownOutOfViewIsSeenToComeDown)
{
    AnimatorVisual& source = MakeScenery({0, 0, 10});
    Run(0.2f);
    Do(source, "lose_arm");
    Body(Newest(), "shoulder")->ApplyLinearImpulse({0, 250, 0});
    Run(2);
    ASSERT_FALSE(Newest().IsInView());
    Run(6);
    EXPECT_TRUE(Newest().IsInView());
    EXPECT_LT(Bone(Newest(), Shoulder).y, 3);
}

TEST_F(VisualPhysics, WorkersLetThingsFallAsTheMainThreadDoes)
{
    // Plays the same scene with a given number of threads and returns the shoulder heights of all
    // objects in the order of the manager's list. The threads are set after Restart, which makes a
    // new world.
    const auto play = [this](int workers) {
        Restart(2);
        GamePhy::GetWorld()->SetNumThreads(workers);
        for (int i = 0; i < 24; ++i)
        {
            // Six columns and four rows, 6 units apart. Every third model loses its arm, the
            // others fall.
            Do(MakeScenery({float(i % 6 * 6 - 15), 0, float(30 + i / 6 * 6)}), i % 3 ? "fall" : "lose_arm");
        }
        Run(1.2f);
        std::vector<float> heights;
        for (const Viz::Object* object : Viz::Manager::Get()->GetObjects())
        {
            heights.push_back(Bone(dynamic_cast<const AnimatorVisual&>(*object), Shoulder).y);
        }
        return heights;
    };
    const std::vector<float> alone = play(1);
    // Makes sure that something did fall, or equal heights would prove nothing.
    EXPECT_LT(std::ranges::min(alone), -1);
    // The scheduler must be running before the parallel update is switched on, and the switch goes
    // off before it is shut down.
    XThread::Scheduler::Initialize(4);
    ViewSwitches::Get().parallelUpdate = true;
    // Compared without any tolerance: the result may not depend on how the work is shared out.
    EXPECT_EQ(play(6), alone);
    ViewSwitches::Get().parallelUpdate = false;
    XThread::Scheduler::Shutdown();
}

TEST_F(VisualPhysics, PartsKeepToTheirLimits)
{
    OrphanManager& orphans = OrphanManager::GetGeneral();
    orphans.SetMaxOrphans(10);
    std::vector<AnimatorVisual*> sources;
    for (int i = 0; i < 16; ++i)
    {
        sources.push_back(&MakeScenery({float(i) * 1.5f - 12, 0, 50}));
    }
    // With a limit of 10, one part may be made per frame. The second model asks in the same frame
    // and gets none, but its arm vanishes anyway.
    Do(*sources[0], "lose_arm");
    Do(*sources[1], "lose_arm");
    EXPECT_EQ(orphans.GetCount(), 1u) << "a tenth in one frame";
    EXPECT_FALSE(ShowsArm(*sources[1]));
    for (AnimatorVisual* source : std::span(sources).subspan(2))
    {
        Run(0.1f);
        Do(*source, "lose_arm");
    }
    // The count may pass the limit for a while; it is back at 10 after two more seconds.
    EXPECT_EQ(orphans.GetCount(), 12u);
    const AnimatorVisual* youngest = &Newest();
    Run(2);
    EXPECT_EQ(orphans.GetCount(), 10u);
    // The pointer is only compared and not followed, as its object might be gone. The youngest
    // part must survive the thinning out.
    EXPECT_EQ(std::ranges::count(Viz::Manager::Get()->GetObjects(), youngest), 1);

    // Switching orphans off removes those that exist, so only the sixteen sources remain.
    GetVisualPhysicsInterface().SetOrphansEnabled(false);
    Run(0.1f);
    EXPECT_EQ(Viz::Manager::Get()->GetObjects().size(), sources.size());
    EXPECT_FALSE(GetVisualPhysicsInterface().IsEnabled());
}

TEST_F(VisualPhysics, PartsOfTheOtherKindLastOnlyAWhile)
{
    // The flag is read from the model's attributes and sends its parts to the alternate manager,
    // where they have a limited life: still there after 11.9 seconds, gone by 20.2.
    soldier->GetCustomAttributes().SetFloat("phy_orphan_flags", Phy::BluePrint::AlternateOrphans);
    Do(MakeScenery({0, 0, 20}), "lose_arm");
    Run(11.9f);
    EXPECT_EQ(OrphanManager::GetAlternate().GetCount(), 1u);
    Run(8.3f);
    EXPECT_EQ(Viz::Manager::Get()->GetObjects().size(), 1u);
}

// The event carries a place of its own, as one raised by a hit does. The marker must win over it,
// so the blast is centred on the shoulder bone.
TEST_F(VisualPhysics, ABlastAtAMarkerIsThereWhereverItsActionWasStarted)
{
    AddAction("push", {MakeCommand("physics_sphere_explosion_marker", {"shoulder", "5", "1", "1"})});
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    const Math::Matrix43f hit = At({0, 1, 3});
    visual.GetContext().TriggerEvent(dca::GetKey("push"), false, 0, &hit);
    ASSERT_EQ(GamePhy::GetWorld()->GetPhantoms().size(), 1u);
    ExpectNear(GamePhy::GetWorld()->GetPhantoms().at(0)->centre, Bone(visual, Shoulder));
}

TEST_F(VisualPhysics, CommandsRefuseWhatIsWrong)
{
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    // Too few coordinates, an empty number and an empty name are all dropped without a blast and
    // without a warning.
    Do(visual, "physics_sphere_explosion", {"1, 2", "5", "1", "1"});
    Do(visual, "physics_sphere_explosion", {"1, 2, 3", "5", "1", ""});
    Do(visual, "physics_cube_explosion_marker", {"shoulder", "", "1", "1", "1", "1", "1", "1"});
    Do(visual, "physics_orphan", {""});
    EXPECT_TRUE(GamePhy::GetWorld()->GetPhantoms().empty());
    EXPECT_EQ(log.Count(Phy::WarningChannel), 0);
    Do(visual, "physics_sphere_explosion_marker", {"shoulder", "5", "1", "1"});
    ExpectNear(GamePhy::GetWorld()->GetPhantoms().at(0)->centre, Bone(visual, Shoulder));

    // These are refused with a message. "spine" is a joint and no rig, and panel 1 stands for
    // "Panel_002", which the blueprint does not have.
    const std::tuple<const char*, const char*, const char*> refused[] = {
        {"physics_rig_add", "spine", "Invalid rig name [spine]"},
        {"physics_orphan", "leg", "Can't find rig [leg]"},
        {"physics_set_building_panel_state", "-2", "Invalid panel ID"},
        {"physics_set_building_panel_state", "1", "panel 'Panel_002'"}};
    for (const auto& [command, value, message] : refused)
    {
        Do(visual, command, {value});
        EXPECT_TRUE(log.Contains(message)) << message;
    }
    // Panel 0 is the rig with the pelvis alone, so the shoulder stays in play.
    Do(visual, "physics_set_building_panel_state", {"0"});
    EXPECT_TRUE(!Body(visual, "pelvis") && Body(visual, "shoulder"));
    Do(visual, "physics_building_collapse", {});
    EXPECT_TRUE(visual.GetPhysicsAnimator()->GetBodies().IsEmpty());
    // The default rig brings both bodies back, then the arm's rig takes the shoulder away again.
    Do(visual, "physics_rig_add", {"<DEFAULT RIG>"});
    Do(visual, "physics_rig_subtract", {"arm"});
    EXPECT_TRUE(Body(visual, "pelvis") && !Body(visual, "shoulder"));
}

// The action on landing asks for the bodies to be removed while the world is still in the middle
// of its step. The command must be refused with a message, so both bodies are still there at the
// end.
TEST_F(VisualPhysics, AnImpactMayNotChangeTheWorldThatReportsIt)
{
    sand.SetMaterialAtCell(0, 0, sand.AddMaterial("lava"));
    AddAction("collision\\TerCol_flesh_lava", {MakeCommand("physics_building_collapse", {})});
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    Do(visual, "fall");
    Run(2);
    EXPECT_TRUE(log.Contains("triggered while the world is being stepped"));
    EXPECT_EQ(CountBodies(), 2);
}

TEST_F(VisualPhysics, TheQualityFollowsTheSettingUnlessTheMatchBeganWithout)
{
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    const auto isOn = [&visual] {
        return visual.GetData().GetState(dca::GetKey("PhysicsSystemSpec")) == dca::GetKey("On");
    };
    EXPECT_TRUE(isOn());
    Do(visual, "fall");
    // Turning the quality down during a fall puts the bodies back under the model's lead: the
    // pelvis returns to its height of 1.
    SetQuality(0);
    Run(1);
    EXPECT_FALSE(isOn());
    EXPECT_NEAR(Body(visual, "pelvis")->GetPosition().y, 1, 0.01f);

    visual.SetTransform(At({1, 0, 20}));
    Run(0.1f);
    ExpectNear(Bone(visual, Shoulder), {1, 2, 20}); // the bodies have no say

    // Neither value is a level in itself; the level is 3 afterwards. A frame without time may not
    // move the bodies yet, and they fall once time goes on.
    SetQuality(9);
    SetQuality(SystemConfig::NoValue);
    Show(1, 0); // paused
    EXPECT_NEAR(Body(visual, "pelvis")->GetPosition().y, 1, 0.01f);
    Run(1);
    EXPECT_LT(Body(visual, "pelvis")->GetPosition().y, 0);
    EXPECT_EQ(GetPhysicsSpecLevel(), 3u);
    EXPECT_EQ(GamePhy::GetWorld()->GetMaxPhantoms(),
              size_t(GamePhy::GetWorld()->GetGlobals().specs[3].numAllowedPhantoms));

    // This match begins without physics, so raising the setting later changes nothing and no
    // ground is made.
    Restart(0);
    SetQuality(3);
    EXPECT_TRUE(IsPhysicsOffBySpec());
    EXPECT_EQ(GetPhysicsSpecLevel(), 0u);
    EXPECT_EQ(GamePhy::GetWorld()->ground, nullptr);
}

// Bodies in play must outlive the reload of the blueprint they came from, and the rig added to the
// file must be usable on the model at once. Pelvis, shoulder and foot make three.
TEST_F(VisualPhysics, ABlueprintThatIsLoadedAnewKeepsTheBodiesInPlay)
{
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    const Phy::Entity* pelvis = Body(visual, "pelvis");
    AddCube(bodies, "foot", {-1, 0, 0}, {"foot", {}});
    AddRig(bodies, "kick", {{"foot", Keyframed}});
    SaveBodies();
    Inv::Warehouse::Reload(Inv::Warehouse::FindNamedResource(BodyFile, Phy::BluePrintTypeInfo()),
                           Phy::BluePrintTypeInfo());
    Do(visual, "physics_rig_add", {"kick"});
    Run(0.2f);
    EXPECT_EQ(Body(visual, "pelvis"), pelvis);
    EXPECT_EQ(CountBodies(), 3);
}

TEST_F(VisualPhysics, AModelWithADamagedBlueprintIsShownWithoutBodies)
{
    // Replaces the saved blueprint before any model has loaded it.
    services.folder.Write("art/models/soldier.phq", "FOLDRBAR");
    AnimatorVisual& visual = MakeScenery({0, 0, 20});
    EXPECT_TRUE(log.Contains("LOAD ERROR"));
    Do(visual, "fall");
    // A blast needs no bodies on the model that starts it, and its place is still relative to that
    // model: (0, 1, 0) becomes (0, 1, 20).
    Do(visual, "physics_sphere_explosion", {"0, 1, 0", "5", "1", "1"});
    ExpectNear(GamePhy::GetWorld()->GetPhantoms().at(0)->centre, {0, 1, 20});
    Run(0.2f);
    EXPECT_TRUE(visual.IsInView());
    EXPECT_EQ(visual.GetPhysicsAnimator(), nullptr);
}

TEST_F(VisualPhysics, TheGroundHasTheSlopeAndTheGripOfTheTerrain)
{
    // The file is written before Restart, so that the new world starts with these values.
    std::filesystem::create_directories(services.folder.Path("game"));
    services.folder.Write("game/physics_globals.lua", R"(terrainMaterials = {
        { name = "sand", restitution = 0, friction = 1 }, { name = "ice", restitution = 0, friction = 0.01 } })");
    // Two cells side by side: negative x is sand, positive x is ice. The model at -5 should hold,
    // the one at 5 slide.
    sand.SetGridSize(2, 1);
    sand.SetMaterialAtCell(0, 0, sand.AddMaterial("sand"));
    sand.SetMaterialAtCell(1, 0, sand.AddMaterial("ice"));
    for (const float spacing : {1.0f, 2.0f, 0.5f})
    {
        // The old terrain is destroyed by the assignment below, so the manager has to release it
        // first.
        MaterialManager::Get()->SetTerrain(nullptr, nullptr);
        terrain = Dirt::Terrain::Create(257, 257, spacing, 8, 8);
        for (int i = 0; i < 257 * 257; ++i)
        {
            // Rows run along z, and the height is -0.3 times z at any spacing. At z = 20 that is
            // -6, the height at which both models are placed.
            terrain->GetParts().heightManager->grid.SetHeightAt(i % 257, i / 257,
                                                                -0.3f * float(i / 257 - 128) * spacing);
        }
        Restart(2);
        AnimatorVisual &held = MakeScenery({-5, -6, 20}), &sliding = MakeScenery({5, -6, 20});
        Do(held, "physics_rig_transition", {"Panel_001"});
        Do(sliding, "physics_rig_transition", {"Panel_001"});
        Run(3);

        const Vector3f place = Body(held, "pelvis")->GetPosition();
        EXPECT_NEAR(place.z, 20, 0.6f) << spacing;
        // A cube lying flat on the slope has its centre half a unit away at right angles, which is
        // 0.5 * sqrt(1 + 0.3 * 0.3) = 0.52 straight up.
        EXPECT_NEAR(place.y - terrain->GetHeight(place.x, place.z), 0.52f, 0.04f) << spacing;
        EXPECT_FALSE(HavokPhy::Entity::GetBody(*Body(held, "pelvis")).IsActive()) << spacing;
        EXPECT_GT(Body(sliding, "pelvis")->GetPosition().z, 26) << spacing;
    }
}

TEST_F(VisualPhysics, ACraterWakesWhatSleepsAboveIt)
{
    // Lowers every height it covers by one unit in a single pass.
    struct Pit final : SimDeformationBrush
    {
        uint32_t GetWidth() const override { return 4; }
        uint32_t GetHeight() const override { return 4; }
        uint32_t GetPassCount() const override { return 1; }
        bool IsClamped() const override { return false; }
        bool Marks(uint32_t, uint32_t) const override { return false; }
        float NewHeight(uint32_t, uint32_t, uint32_t, float current, float, float, float) const override
        {
            return current - 1;
        }
    };
    AnimatorVisual &above = MakeScenery({-8, -2, 30}), &beside = MakeScenery({8, -2, 30});
    Do(above, "physics_rig_transition", {"Panel_001"});
    Do(beside, "physics_rig_transition", {"Panel_001"});
    Run(3);
    // Both must have come to rest first, or the crater would have nothing to wake.
    ASSERT_FALSE(HavokPhy::Entity::GetBody(*Body(above, "pelvis")).IsActive());

    // The result of Deform belongs to the caller and is deleted at once. Only the body above the
    // pit may wake; the other one is 16 units away.
    delete terrain->GetDeformationInterface()->Deform({-8, 30}, {6, 6}, 0, Pit(), false);
    EXPECT_FALSE(HavokPhy::Entity::GetBody(*Body(beside, "pelvis")).IsActive());
    Run(2);
    // The ground there is now at -3, and half an edge more gives -2.5.
    EXPECT_NEAR(Body(above, "pelvis")->GetPosition().y, -2.5f, 0.05f);
}

TEST_F(VisualPhysics, FiftyMatchesLeaveNothingBehind)
{
    std::vector<uint32_t> bytes;
    for (int match = 0; match < 50; ++match)
    {
        Do(MakeScenery({0, 0, 20}), "fall");
        Do(MakeScenery({1, 0, 20}), "lose_arm");
        Run(0.7f);
        // Left pending on purpose, so that the shutdown also has to clear away a blast that was
        // never carried out.
        GetVisualPhysicsInterface().ApplyImpulse({0, 0, 20}, 5, 1, 1); // still waiting at the end

        view.reset();
        SimVis_Shutdown();
        EXPECT_FALSE(log.Contains("world quit with"));
        uint32_t most;
        // Measured between shutdown and restart, when no world is running. The log is checked
        // before this too, as Restart clears it.
        MemPoolSize(MemPoolShared("HavokMemPool"), bytes.emplace_back(), most);
        Restart(2);
    }
    // A first value of zero would mean that the pool was not measured, and the comparison would
    // say nothing.
    EXPECT_GT(bytes.front(), 0u);
    EXPECT_EQ(bytes.back(), bytes.front());
}
