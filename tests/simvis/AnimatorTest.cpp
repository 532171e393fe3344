/*
 * Checks how calls on an EntityAnimator reach the visual that is drawn. Moves and interpolated
 * variables are gathered until Commit closes the frame, and Show then draws at a fraction of the
 * last closed one, with the seconds that pass as its second argument. Other tests follow delayed
 * states, hidden visuals, actions, targets, clones and listeners. The last ones write visuals and
 * animators to a stream and join them again, and set the system up twice.
 */
#include "VisualTest.h"
#include "kits/vault/Chunky.h"

namespace
{
using Animator = VisualTest;

TEST_F(Animator, TheVisualRunsThroughTheLastCommittedFrame)
{
    EntityAnimator* man = Make();
    Show();
    Move(man, {1, 0, 20});
    // With false the value holds at once, with true it is reached over the frame. Together they
    // say: from 0 to 8.
    man->SetVariable(dca::GetKey("Speed"), 0, false);
    man->SetVariable(dca::GetKey("Speed"), 8, true);
    Show();
    EXPECT_TRUE(IsClose(Place(man), {0, 0, 20})) << "the frame isn't complete";
    EXPECT_EQ(Get(man, "Speed"), 0);

    Commit();
    Move(man, {2, 0, 20}, 0.5f); // the next one is under way
    Show(0.25f);
    EXPECT_TRUE(IsClose(Place(man), {0.25f, 0, 20}));
    // A quarter of the way from 0 to 8. The move to x = 2 has no part in it yet, as its frame
    // isn't committed.
    EXPECT_FLOAT_EQ(Get(man, "Speed"), 2);

    Commit();
    Show(0.25f);
    // The move takes half of the frame, so at a quarter of the frame it is half done: from 1 to 2
    // that is 1.5.
    EXPECT_TRUE(IsClose(Place(man), {1.5f, 0, 20})) << "in half of the time";
    Show(1);
    EXPECT_TRUE(IsClose(Place(man), {2, 0, 20}));
    EXPECT_FLOAT_EQ(Get(man, "Velocity"), 8);

    // Nothing more is said. It must not run through its last frame again and again.
    for (int i = 0; i < 3; ++i)
    {
        Commit();
        Show(0);
        EXPECT_TRUE(IsClose(Place(man), {2, 0, 20}));
        EXPECT_FLOAT_EQ(Get(man, "Speed"), 8);
    }
    EXPECT_EQ(Get(man, "Velocity"), 0);

    const Math::Matrix43f far = At({5, 0, 30});
    // Without interpolation the place is taken at once, with no Commit or Show.
    man->SetTransform(&far, false, 0);
    EXPECT_TRUE(IsClose(Place(man), {5, 0, 30})) << "a jump doesn't wait";
}

TEST_F(Animator, AnglesTakeTheShorterWay)
{
    EntityAnimator* man = Make();
    Show();
    const struct
    {
        // Degrees. From 170 to -170 the short way is +20, three quarters of it are 15, and 185 is
        // written as -175. From -80 to 80 the way is 160, less than half a turn, so it goes
        // straight through zero to 40.
        float from, to, atThreeQuarters;
    } cases[] = {{0, 40, 30}, {170, -170, -175}, {-170, 170, 175}, {-80, 80, 40}};
    for (const auto& turn : cases)
    {
        man->SetVariable(dca::GetKey("Angle"), turn.from, false);
        man->SetVariable(dca::GetKey("Angle"), turn.to, true);
        Commit();
        Show(0.75f);
        EXPECT_NEAR(Get(man, "Angle"), turn.atThreeQuarters, 1e-3f) << turn.from;
    }
}

TEST_F(Animator, ADelayedStateComesInTimeOrWithTheSecondCommit)
{
    const dca::Key posture = dca::GetKey("Posture"), idle = dca::GetKey("idle"), aim = dca::GetKey("aim"),
                   dead = dca::GetKey("dead");
    EntityAnimator* man = Make();
    Show();
    const dca::Data& data = Of(man).GetData();
    // The delay is 0.05 seconds: after 0.03 the old state still holds, after 0.06 the new one has
    // come.
    man->SetState(posture, aim, 0.05f);
    Show(0, 0.03f);
    EXPECT_EQ(data.GetState(posture), idle);
    Show(0, 0.03f);
    EXPECT_EQ(data.GetState(posture), aim);

    // No time passes here, so it is the second commit that brings the state, long before its 100
    // seconds are over.
    man->SetState(posture, idle, 100);
    Commit();
    EXPECT_EQ(data.GetState(posture), aim);
    Commit();
    EXPECT_EQ(data.GetState(posture), idle);

    // This aim is still waiting when the man dies. The second commit would bring it, and must not
    // replace "dead".
    man->SetState(posture, aim, 100);
    Commit();
    man->SetState(posture, dead, 0);
    Commit();
    EXPECT_EQ(data.GetState(posture), dead) << "the dead don't rise";
}

TEST_F(Animator, WhatIsHiddenOrSwitchedOffIsLeftAlone)
{
    EntityAnimator* man = Make();
    Show();
    ASSERT_EQ(view->GetVisibleObjects().size(), 1u);
    man->SetVisible(false);
    Show();
    EXPECT_TRUE(view->GetVisibleObjects().empty());
    Math::Matrix43f place;
    // A hidden visual gives no place, and the caller has to look at the result before using the
    // matrix.
    EXPECT_FALSE(man->GetTransform(place));

    // From here on the calls are dropped, not kept for later: it stays hidden and its speed stays
    // 0.
    man->SetUpdatesEnabled(false);
    man->SetVisible(true);
    man->SetVariable(dca::GetKey("Speed"), 3, false);
    EXPECT_FALSE(man->IsVisible());
    EXPECT_EQ(Get(man, "Speed"), 0);
}

TEST_F(Animator, OneThatWalksIntoTheViewIsFoundThere)
{
    // Starts behind the camera, so it is missing from the visible objects until its move is
    // committed and shown.
    EntityAnimator* man = Make({0, 0, -50});
    Show();
    ASSERT_TRUE(view->GetVisibleObjects().empty());
    Move(man, {0, 0, 20});
    Commit();
    Show(1, Frame);
    Show(1, Frame);
    EXPECT_EQ(view->GetVisibleObjects().size(), 1u);
    EXPECT_TRUE(IsClose(Place(man), {0, 0, 20}));
}

TEST_F(Animator, ActionsOutOfSightAreLeftOutUnlessForcedAndThenRunToTheirEnd)
{
    AddCounter(*soldier, "count");
    dca::Command later = MakeCommand("addtovariable", {"count", "1"});
    // The command comes half a second into the action, so an action stopped before that counts
    // nothing.
    later.time = 0.5f;
    AddAction("later", {later});
    EntityAnimator *seen = Make(), *unseen = Make({0, 0, -50});
    AnimatorDispatch::Get()->SetCullView(&view->GetCamera());
    EXPECT_NE(Start(seen, "later"), 0);
    EXPECT_EQ(Start(unseen, "later"), 0);
    // The last argument forces the start although the view would leave it out.
    EXPECT_NE(unseen->StartAction(dca::GetKey("later"), 0, 0, nullptr, true), 0);
    seen->StopAction(Start(seen, "later"));
    // 0.8 seconds in all, enough to pass the command at 0.5. The one seen was started twice, but
    // the second action was stopped at once, so both counts end at 1.
    for (int i = 0; i < 8; ++i)
    {
        Show(1, 0.1f);
    }
    EXPECT_EQ(Get(seen, "count"), 1);
    EXPECT_EQ(Get(unseen, "count"), 1);
}

TEST_F(Animator, ATargetThatGoesLeavesItsLastPlace)
{
    EntityAnimator *man = Make(), *enemy = Make({4, 0, 20});
    Show();
    man->SetTargetVisual(dca::GetKey("target"), enemy);
    dca::Context& context = Of(man).GetContext();
    const int target = context.FindTargetIndex(dca::GetKey("target"));
    const int marker = context.GetTargetMarkerIndex(target, "muzzle");
    // Uses the indices found while the enemy was there; they must stay good after it has gone.
    const auto locate = [&] {
        Math::Matrix43f place = Math::Identity43;
        EXPECT_TRUE(context.GetTargetMarkerTransform(target, marker, place));
        return place.row[3];
    };
    // The enemy stands at (4, 0, 20) and its muzzle is (1, 1, 2) from there.
    EXPECT_TRUE(IsClose(locate(), {5, 1, 22}));
    Destroy(enemy);
    Show();
    EXPECT_TRUE(IsClose(locate(), {5, 1, 22}));

    const Math::Matrix43f spot = At({7, 7, 7});
    man->SetTargetTransform(dca::GetKey("target"), &spot);
    // A bare place has no markers, so the same marker index now gives the place itself, with no
    // offset.
    EXPECT_TRUE(IsClose(locate(), {7, 7, 7}));
}

TEST_F(Animator, AReleasedVisualStaysAndADestroyedOneGoes)
{
    EntityAnimator *released = Make(), *destroyed = Make();
    // Taken while the animator exists. The visual outlives it, so the reference can be used after
    // the release.
    AnimatorVisual& visual = Of(released);
    Move(released, {1, 0, 20}); // both wait for a commit that they won't see
    Move(destroyed, {1, 0, 20});
    std::erase(animators, released);
    Factory().ReleaseAnimator(released);
    Destroy(destroyed);
    Commit();
    Show();
    EXPECT_EQ(Viz::Manager::Get()->GetObjects(), std::vector<Viz::Object*>{&visual});
    EXPECT_EQ(visual.GetAnimator(), nullptr);
    // The move that was waiting is dropped with the animator, as no later commit would pick it up.
    EXPECT_FALSE(visual.saved);
}

TEST_F(Animator, ACloneLooksLikeItsSourceAndGoesItsOwnWay)
{
    EntityAnimator* man = Make({3, 0, 20});
    man->SetVariable(dca::GetKey("Speed"), 2, false);
    EntityAnimator* twin = animators.emplace_back(Factory().CloneAnimator(man));
    // Comes after the cloning, so it must not reach the twin, which keeps the 2 it was made with.
    man->SetVariable(dca::GetKey("Speed"), 5, false);
    Show();
    EXPECT_TRUE(IsClose(Place(twin), {3, 0, 20}));
    EXPECT_EQ(Get(twin, "Speed"), 2);
    EXPECT_EQ(Factory().CloneAnimator(nullptr), nullptr);
}

TEST_F(Animator, TheFirstListenerThatStartsAnActionAnswersAndAllHearOfIt)
{
    struct Recorder : AnimatorDispatchListener
    {
        using Matrix = const Math::Matrix43f*;
        // Offers an id for whatever is asked, so 77 shows that nobody before it could start the
        // action.
        int StartAction(VisualId, Visual*, dca::Key, uint8_t, float, Matrix) override { return 77; }
        void ActionStarted(VisualId, Visual*, dca::Key, uint8_t, int id) override { ids.push_back(id); }
        void Update(float) override {}
        void EndFrame() override {}
        void VisualAdded(VisualId, Visual*, const char*) override {}
        void VisualAdded(VisualId, Visual*) override {}
        void VisualDestroyed(VisualId, Visual*) override {}
        void VisualReleased(VisualId, Visual*) override {}
        void SetAnimator(VisualId, EntityAnimator*) override {}
        void AnimatorCreated(VisualId, AnimatorUpdateContext*) override {}
        void SetFloat(VisualId, float) override {}
        void SetVisible(VisualId, bool) override {}
        void SetMaterial(VisualId, Visual*, int) override {}
        void SetTransform(VisualId, Visual*, Matrix, bool, float) override {}
        void SetEvent(VisualId, Visual*, dca::Key) override {}
        void SetState(VisualId, Visual*, dca::Key, dca::Key, float) override {}
        void SetVariable(VisualId, Visual*, dca::Key, float, bool) override {}
        void StopAction(VisualId, Visual*, int) override {}
        void SetActionParameter(VisualId, Visual*, dca::Key, dca::Key) override {}
        void SetTargetVisual(VisualId, Visual*, dca::Key, VisualId, Visual*) override {}
        void SetTargetTransform(VisualId, Visual*, dca::Key, Matrix) override {}
        std::vector<int> ids;
    };
    AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
    dispatch.AddListener("NIS", std::make_unique<Recorder>());
    std::unique_ptr<AnimatorDispatchListener> second = std::make_unique<Recorder>();
    dispatch.AddListener("NIS", std::move(second));
    // The place "NIS" is taken. A refused listener isn't moved from, and the caller still owns it.
    EXPECT_NE(second, nullptr);

    EntityAnimator* man = Make();
    const int own = Start(man, "steps");
    EXPECT_NE(own, 77);
    EXPECT_EQ(Start(man, "unknown"), 77);
    // It hears of the action it didn't start, too. The parentheses keep the comma in the braces
    // from splitting the macro's arguments.
    EXPECT_EQ(static_cast<Recorder*>(dispatch.GetNISListener())->ids, (std::vector{own, 77}));
    EXPECT_TRUE(dispatch.RemoveNISListener());
    EXPECT_EQ(Start(man, "unknown"), 0);
}

TEST_F(Animator, SavedVisualsFindTheirAnimatorsAgain)
{
    RamStream file;
    {
        EntityAnimator *kept = Make({1, 0, 20}), *renamed = Make({2, 0, 20}), *skipped = Make({3, 0, 20});
        Chunky out(file);
        // The visuals are written before the animators that refer to them, and have to be read in
        // the same order.
        Viz::Manager::Get()->Save(out);
        for (EntityAnimator* animator : {kept, kept, renamed, skipped}) // the second one is damage
        {
            Factory().SaveAnimator(out, animator);
        }
        for (EntityAnimator* animator : {kept, renamed, skipped})
        {
            Destroy(animator);
        }
        Show();
    }
    // Gives the second animator a model under another name, so that its saved visual no longer
    // fits.
    ra::SaveModel("data:art\\models\\officer", *soldier);
    file.SetPosition(0);
    Chunky in(file);
    Viz::Manager::Get()->Load(in);
    const Math::Matrix43f elsewhere = At({9, 0, 20});

    // Case and slashes of the name don't matter. The saved visual is found, so the man stands
    // where he was saved and not elsewhere.
    animators.push_back(Factory().LoadAnimator(in, "Art/Models/Soldier", &elsewhere));
    EXPECT_TRUE(IsClose(Place(animators[0]), {1, 0, 20}));
    EXPECT_EQ(Of(animators[0]).GetAnimator(), animators[0]);
    EXPECT_EQ(log.Count(ArtChannel), 0);

    // The second record of the same animator: its visual already belongs to the first, so nothing
    // is made of it.
    EXPECT_EQ(Factory().LoadAnimator(in, nullptr, nullptr), nullptr);
    EXPECT_TRUE(log.Contains("can't be its visual"));

    animators.push_back(Factory().LoadAnimator(in, "art\\models\\officer", &elsewhere));
    EXPECT_STREQ(animators[1]->GetVisualName(), "art\\models\\officer");
    // No saved visual fits the new name, so a new one is made at the place that was passed in.
    EXPECT_TRUE(IsClose(Place(animators[1]), {9, 0, 20}));

    EXPECT_TRUE(Factory().SkipAnimator(in));
    // Four records were written and four are used up by now, so there is nothing left to skip.
    EXPECT_FALSE(Factory().SkipAnimator(in));
    Show();
    // The one that was kept and the officer. Saved visuals that no animator claimed are gone.
    EXPECT_EQ(Viz::Manager::Get()->GetObjects().size(), 2u);
}

TEST_F(Animator, ASecondSetUpChangesNothing)
{
    EntityAnimator* man = Make();
    // The fixture has set it up already. The call says so by its result and leaves the existing
    // visuals alone.
    EXPECT_FALSE(SimVis_Setup(false));
    EXPECT_TRUE(IsClose(Place(man), {0, 0, 20}));
}
}
