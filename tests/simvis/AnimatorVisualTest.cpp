/*
 * Tests what a visual does in the scene: riding on another one, borrowing a skeleton, being hit by
 * rays, being drawn differently, and taking scars and damage. Most of it is set off by actions
 * whose commands name a target or marker, so the target has to be set before the action starts.
 * The ground has an animator of its own, which plays actions from a database at a given place. The
 * last test plays a crowd twice, on one thread and on several, and compares the results.
 */
#include "VisualTest.h"
#include "dca/ActionDatabase.h"
#include "kits/task/Scheduler.h"
#include "kits/vault/Chunky.h"
#include "renderanim/ViewSwitches.h"
#include "simvis/DisplayOverrides.h"
#include "simvis/VisualServices.h"
#include "simvis/dispatch/TerrainAnimatorImp.h"
#include "world/FlatGround.h"

namespace
{
class Visuals : public VisualTest
{
protected:
    Visuals()
    {
        // The muzzle is at (1, 1, 2), so a rider stands at (1, 0, 2) of its carrier.
        soldier->AddMarker({KeyOf("seat"), KeyOf("Man_MetaRig_Pelvis"), Math::Identity43});
        AddAction("ride", {MakeCommand("animator_attach", {"seat", "carrier", "muzzle"})});
    }

    // The commands look for their carrier by the name of the target, so it is set before the
    // action starts.
    static void Mount(EntityAnimator* rider, EntityAnimator* carrier, const char* action = "ride")
    {
        rider->SetTargetVisual(dca::GetKey("carrier"), carrier);
        Start(rider, action);
    }
};

TEST_F(Visuals, RidersFollowInTheSameFrameWhicheverWasMadeFirst)
{
    AddAction("dismount", {MakeCommand("animator_detach", {})});
    // The riders are made before what carries them. An update in the order of making would leave
    // them a frame behind.
    EntityAnimator *top = Make(), *middle = Make(), *carrier = Make();
    Show();
    Mount(top, middle);
    Mount(middle, carrier);
    // This would close a ring of riders. It is refused with a message, and the carrier stays free.
    Mount(carrier, top);
    EXPECT_TRUE(log.Contains("which follows it"));

    Move(carrier, {4, 0, 20});
    Commit();
    Show(0.5f);
    // Halfway from 0 to 4 the carrier is at 2, and each rider stands (1, 0, 2) further than the
    // one below it.
    EXPECT_TRUE(IsClose(Place(carrier), {2, 0, 20}));
    EXPECT_TRUE(IsClose(Place(middle), {3, 0, 22}));
    EXPECT_TRUE(IsClose(Place(top), {4, 0, 24}));

    Destroy(carrier);
    Start(top, "dismount");
    Show();
    Show();
    EXPECT_TRUE(IsClose(Place(middle), {3, 0, 22})) << "it stays where its carrier was";
    EXPECT_TRUE(IsClose(Place(top), {0, 0, 20})) << "where the simulation has it";
}

TEST_F(Visuals, OneThatComesFromAMarkerArrivesInItsTime)
{
    AddAction("jump", {MakeCommand("animator_interpolatefrom", {"1", "seat", "carrier", "muzzle"})});
    EntityAnimator *man = Make(), *carrier = Make({3, 0, 22});
    Show();
    Mount(man, carrier, "jump");
    Show(1, 0.25f);
    // The way begins at the seat on the carrier's muzzle, (4, 0, 24), and ends at his own place,
    // (0, 0, 20), after one second. After 0.25 seconds three quarters are left, after 0.75 one
    // quarter, and the last step goes past the end and must stop there.
    EXPECT_TRUE(IsClose(Place(man), {3, 0, 23}));
    Show(1, 0.5f);
    EXPECT_TRUE(IsClose(Place(man), {1, 0, 21}));
    Show(1, 0.5f);
    EXPECT_TRUE(IsClose(Place(man), {0, 0, 20}));
    EXPECT_FALSE(Of(man).IsCarried());
}

/// Its action "wear" borrows the hand of its carrier.
void SaveGlove()
{
    ra::RenderModel model;
    auto bones = std::make_unique<ra::Skeleton>();
    bones->AddBone("MetaRig_Hand", -1, Math::Identity43);
    model.SetSkeleton(std::move(bones));
    AddSquares(model, "glove", {0});
    // The soldier's bones have "Man_" in front of their names and the glove's have not, so the
    // command is given that beginning to match them.
    model.GetActions().AddAction(
        {dca::GetKey("wear"), {MakeCommand("skeleton_attach", {"carrier", "", "Man_"})}});
    ra::SaveModel("data:art\\models\\glove", model);
}

TEST_F(Visuals, ABorrowedSkeletonMovesTheBorrowerUntilItsOwnerGoes)
{
    EntityAnimator* man = Make({3, 0, 20});
    SaveGlove();
    EntityAnimator* glove =
        animators.emplace_back(Factory().CreateAnimator("art\\models\\glove", At({0, 0, 20}), 0));
    Show();
    Mount(glove, man, "wear");
    ASSERT_EQ(Of(glove).GetSkeletonSource(), &Of(man));

    man->SetState(dca::GetKey("Posture"), dca::GetKey("aim"), 0);
    Move(man, {4, 0, 20});
    Commit();
    Show(1, 0.5f);
    Show(1, 0.5f);
    Math::Matrix43f hand;
    Of(glove).GetMarkerTransform(Of(glove).GetMarkerIndex("MetaRig_Hand"), hand);
    // The glove itself was put at (0, 0, 20). That its hand is beside the man at x = 4 shows that
    // it follows his skeleton, with his pose and his move.
    EXPECT_TRUE(IsClose(hand.row[3], {5, 3, 20}));

    Destroy(man);
    Show();
    // The borrower must let go of the skeleton in time, or it would keep a pointer to a visual
    // that is gone.
    EXPECT_EQ(Of(glove).GetSkeletonSource(), nullptr);
}

TEST_F(Visuals, RaysHitTrianglesAndPassBetweenThem)
{
    const AnimatorVisual& man = Of(Make({5, 0, 8}));
    Show();
    float distance = 0;
    EXPECT_TRUE(man.IntersectRayDistance({{4, 0, 0}, {0, 0, 100}}, distance, false)) << "the foot";
    // In units of the world, not as a part of the ray, which is 100 long.
    EXPECT_NEAR(distance, 8, 0.01f);
    EXPECT_FALSE(man.IntersectRayDistance({{5, 0, 0}, {0, 0, 100}}, distance, false)) << "beside it";
    // A ball of radius 0.2 whose centre is 0.1 in front of the foot. The one below sits between
    // the feet and touches nothing.
    EXPECT_TRUE(man.TestPoint({{4, 0, 7.9f}, 0.2f}));
    EXPECT_FALSE(man.TestPoint({{5, 0, 8}, 0.2f}));
}

TEST_F(Visuals, CommandsChangeHowItIsDrawnAndBack)
{
    const struct
    {
        dca::Command on, off;
        int32_t id;
    } cases[] = {{MakeCommand("animator_highlight", {"on", "1", "2", "3", "4", "5", "6"}),
                  MakeCommand("animator_highlight", {"off"}), HighlightOverrideId},
                 {MakeCommand("animator_camouflage", {"true"}), MakeCommand("animator_camouflage", {"false"}),
                  CamouflageOverrideId},
                 {MakeCommand("set_unit_occlusion", {"enemy"}), MakeCommand("remove_unit_occlusion", {}),
                  UnitOcclusionOverrideId}};
    AddAction("reveal", {MakeCommand("HVN_FOW_Reveal", {})});
    EntityAnimator* man = Make();
    const ra::RenderModelInstance& instance = Of(man).GetInstance();
    for (const auto& change : cases)
    {
        Of(man).GetContext().StartAction({dca::GetKey("on"), {change.on}}, nullptr);
        EXPECT_NE(instance.GetDisplayOverride(change.id), nullptr);
        // Highlight and camouflage take the visual out of the world's layer, while occlusion
        // leaves it there.
        EXPECT_EQ(Of(man).GetLayer(Viz::View::World) != 0, change.id == UnitOcclusionOverrideId);
        Of(man).GetContext().StartAction({dca::GetKey("off"), {change.off}}, nullptr);
        EXPECT_EQ(instance.GetDisplayOverride(change.id), nullptr);
    }

    const int reveal = Start(man, "reveal");
    Show();
    EXPECT_NE(instance.GetDisplayOverride(FogRevealOverrideId), nullptr);
    // Unlike the pairs above, this one has no command to end it: the override lasts as long as its
    // action.
    man->StopAction(reveal);
    EXPECT_EQ(instance.GetDisplayOverride(FogRevealOverrideId), nullptr);
}

TEST_F(Visuals, ABlastScarsEverythingAround)
{
    AddAction("blast", {MakeCommand("OS_CreateAreaScar", {"seat", "2", "bullet", "", "", "", "", "", "2"})});
    // The near one is about 1.4 from the bomb, the far one 6.
    EntityAnimator *bomb = Make(), *near = Make({1, 0, 21}), *far = Make({6, 0, 20});
    Show();
    Start(bomb, "blast");
    EXPECT_TRUE(Of(near).GetInstance().HasScars());
    EXPECT_FALSE(Of(far).GetInstance().HasScars());
}

TEST_F(Visuals, OnlySceneryTakesVisualDamageAndDiesOnce)
{
    const dca::Key death = dca::GetKey("Death"), health = dca::GetKey("Health");
    // The model is shared, so its event, counter and behaviour are set up before visuals are made
    // of it.
    soldier->GetData().AddEvent(death);
    AddCounter(*soldier, "deaths");
    soldier->GetBehaviours().AddBehaviour({"die", WhenFired("Death"), dca::GetKey("deaths"), {}});
    EntityAnimator* man = Make();
    const AnimatorVisual &near = MakeScenery({2, 0, 20}), &far = MakeScenery({20, 0, 20});
    // The second blow finds the scenery dead already, and the count of deaths must stay at 1.
    for (int i = 0; i < 2; ++i)
    {
        GetVisualDamageInterface().ApplyDamage({0, 1, 20}, 3, VisualDamageManager::WhileHealthy);
        Show();
    }
    EXPECT_EQ(near.GetData().GetVariable(dca::GetKey("deaths")), 1);
    EXPECT_EQ(near.GetData().GetVariable(health), 0);
    EXPECT_EQ(far.GetData().GetVariable(health), 1);
    // He stands 1 from the blow, nearer than the scenery that died, but he has an animator and
    // visual damage passes him by.
    EXPECT_EQ(Get(man, "Health"), 1);
}

TEST_F(Visuals, ActionsOfTheGroundRunAtTheirPlace)
{
    std::filesystem::create_directories(services.folder.Path("actions"));
    {
        dca::Command later = MakeCommand("action_call", {"nothing"});
        // The late command does nothing but keep the action running for a second.
        later.time = 1;
        const std::unique_ptr<ByteStream> file =
            FilePath::OpenStream("data:actions\\dust.action", StreamWrite);
        // Goes before the file it writes to, and both are closed by the end of the scope, before
        // the database is set up from the folder.
        Chunky out(*file);
        dca::Action(dca::GetKey("dust"), {later}).Save(out);
    }
    dca::ActionDatabase::Setup("data:actions\\");
    const FlatGround ground(100, 100);
    TerrainAnimatorImp::Create(ground);
    TerrainAnimatorImp& animator = *TerrainAnimatorImp::Get();

    const Math::Matrix43f place = At({1, 2, 3});
    EXPECT_EQ(animator.StartAction(dca::GetKey("unknown"), &place, 0, 0), 0);
    const int first = animator.StartAction(dca::GetKey("dust"), &place, 0, 0),
              second = animator.StartAction(dca::GetKey("dust"), &place, 0, 0);
    // Both run the same action at the same place, so this shows that a stop goes by the id.
    animator.StopAction(first);
    animator.GetContext().Update(0.5f);
    EXPECT_FALSE(animator.IsActionRunning(first));
    EXPECT_TRUE(animator.IsActionRunning(second));
    // 1.1 seconds in all, past the command at 1, so the second action has ended by itself.
    animator.GetContext().Update(0.6f);
    EXPECT_FALSE(animator.IsActionRunning(second));

    Math::Vector3f hit;
    // The length of the direction limits the ray: from height 5 it ends at 1. With 6 it gets
    // through the ground at 0.
    EXPECT_FALSE(animator.GetContext().IntersectRay({{1, 5, 3}, {0, -4, 0}}, hit)) << "too short";
    ASSERT_TRUE(animator.GetContext().IntersectRay({{1, 5, 3}, {0, -6, 0}}, hit));
    EXPECT_TRUE(IsClose(hit, {1, 0, 3}));
    // The animator was made with the ground, so it is destroyed while the ground still exists.
    TerrainAnimatorImp::Destroy();
    dca::ActionDatabase::Destroy();
}

TEST_F(Visuals, WorkersComeToTheSameResultAsTheMainThread)
{
    SaveGlove();
    // Plays the whole scene and removes it again, so that the second call begins with an empty
    // list and the indices below mean the same.
    const auto play = [this] {
        for (int i = 0; i < 60; ++i)
        {
            EntityAnimator* man = Make({float(i % 10 - 5), 0, float(20 + i / 10)});
            man->SetVariable(dca::GetKey("Speed"), float(i % 7), false);
            if (i % 3 > 0) // several ride on one
            {
                // Integer division: 1, 2, 4 and 5 all ride on 0, and 7, 8, 10 and 11 on 6.
                // Multiples of three stay free.
                Mount(man, animators[size_t(i / 6 * 6)]);
            }
        }
        Show();
        for (size_t i = 0; i < 20; ++i) // two on one hand
        {
            animators.push_back(Factory().CreateAnimator("art\\models\\glove", At({0, 0, 20}), 0));
            // Gloves 0 and 1 go to man 0, 2 and 3 to man 3, and so on up to man 27, none of whom
            // rides on another.
            Mount(animators.back(), animators[i / 2 * 3], "wear");
        }
        for (int frame = 0; frame < 12; ++frame)
        {
            // Moves the free ones alone; the riders have to follow. Depth changes between 20 + i
            // and 5 every two frames.
            for (size_t i = 0; i < 60; i += 3) // in and out of the nearest level of detail
            {
                Move(animators[i], {float(frame) / 4, 0, float(frame % 4 < 2 ? 20 + i : 5)});
                animators[i]->SetState(dca::GetKey("Posture"), dca::GetKey(frame % 3 ? "aim" : "dead"), 0);
            }
            Commit();
            Show(0.5f, Frame / 2);
            Show(1, Frame / 2);
        }
        std::vector<float> result;
        while (!animators.empty())
        {
            const EntityAnimator* man = animators.back();
            result.insert(result.end(), {Place(man).x, Place(man).y, Place(man).z, Get(man, "steps")});
            // Destroy also takes the animator out of the list, and the loop relies on that to end.
            Destroy(animators.back());
        }
        Show();
        return result;
    };
    // Has to be played before the workers exist, as it is what their result is measured by.
    const std::vector<float> alone = play();
    XThread::Scheduler::Initialize(4);
    ViewSwitches::Get().parallelUpdate = true;
    // Compares the floats exactly: the split of the work must not change even the last bit.
    EXPECT_EQ(play(), alone);
    // Switched off before the scheduler goes, so that no later update counts on workers that have
    // ended.
    ViewSwitches::Get().parallelUpdate = false;
    XThread::Scheduler::Shutdown();
}
}
