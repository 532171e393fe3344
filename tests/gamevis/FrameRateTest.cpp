// What lies between two simulated frames: drawn ones come far more often.

#include "SeenMatch.h"

#include "dca/Data.h"
#include "kits/world/ShotActions.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "tests/kits/world/NullTerrainAnimator.h"
#include "viz/Manager.h"

namespace
{
constexpr int Usual = 60, Fast = 144; // drawn frames a second

/// The first soldier of the local player on his way along x.
class March
{
public:
    // Starts and loads the match, so it must be given one that has not been started. After two
    // seconds of marching he is at full speed when the tests begin to measure.
    explicit March(SeenMatch& match) : mMatch(match)
    {
        match.Start();
        match.Load();
        Squad* squad = match.game.GetLocalPlayer()->GetSquads().at(0);
        mSoldier = squad->GetEntities().at(0);
        const Math::Vector3f from = mSoldier->GetPosition();
        // The goal is nearer to the middle on the x axis: from -80 he walks to -24, and the
        // direction is +1, so steps forward are positive on either side.
        squad->GetController()->GetOrders().Give({Order::Move, {from.x * 0.3f, from.z}, 0}, false);
        mDirection = from.x > 0 ? -1.0f : 1.0f;
        match.RunAt(Usual, 2);
        mSeen = GetSeenPlace();
    }

    /// How far his visual has come since it was asked last. Negative: he jumped back.
    float GetStep() { return (GetSeenPlace() - std::exchange(mSeen, GetSeenPlace())) * mDirection; }
    // How far the simulated soldier is ahead of the drawn one along the march. It is positive
    // while the visual lags behind.
    float GetDelay() const { return (mSoldier->GetPosition().x - GetSeenPlace()) * mDirection; }
    float GetSpeed() const { return GetVisual().GetData().GetVariable(dca::GetKey("Speed")); }
    AnimatorVisual& GetVisual() const
    {
        return dynamic_cast<AnimatorVisual&>(*AnimatorImp::GetVisual(mSoldier->GetAnimator()));
    }

private:
    float GetSeenPlace() const { return GetVisual().GetTransform().row[3].x; }

    SeenMatch& mMatch;
    const Entity* mSoldier = nullptr;
    float mDirection = 1, mSeen = 0;
};

/// How much time passes for what is seen.
struct Clock : Viz::Observer
{
    Clock() { Viz::Manager::Get()->AddObserver(this); }
    void OnObjectAdded(Viz::Object&) override {}
    void OnObjectRemoved(Viz::Object&) override {}
    // Adds up the steps handed to the visuals, which may go on while the simulation stands still.
    void Update(float step) override { seconds += step; }

    float seconds = 0;
};
}

TEST(FrameRate, ChangesNoWorld)
{
    TestGame::Get();
    const Screen screen;
    const auto play = [](int framesPerSecond) {
        SeenMatch match;
        match.Start();
        match.Load();
        EXPECT_TRUE(match.game.SwitchLocalPlayerToAI());
        std::vector<uint32_t> checksums;
        while (checksums.size() < 160)
        {
            // Most drawn frames at a high rate bring no simulated one, so a checksum is taken only
            // when the counter has moved. The rate must not be below World::FramesPerSecond, or
            // one call could pass several frames and leave gaps in the list.
            const uint32_t frame = match.game.GetCurrentFrame();
            match.RunAt(framesPerSecond, 1.0f / float(framesPerSecond));
            if (match.game.GetCurrentFrame() > frame)
            {
                checksums.push_back(match.game.GetWorld()->ComputeChecksum());
            }
        }
        return checksums;
    };
    // One drawn frame for each simulated one is the measure for the faster rates.
    const std::vector<uint32_t> expected = play(World::FramesPerSecond);
    EXPECT_EQ(play(Usual), expected);
    EXPECT_EQ(play(Fast), expected);
}

TEST(FrameRate, ASoldierOnHisWayGoesSmoothly)
{
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    March march(match);
    const float speed = march.GetSpeed();
    ASSERT_GT(speed, 1);
    for (int i = 0; i < 3 * Usual; ++i)
    {
        // True for frames 30, 90 and 150 of the 180, which last 0.2 seconds instead of a sixtieth.
        const bool isSlow = i % Usual == Usual / 2; // the machine was busy with something else
        const float seconds = isSlow ? 0.2f : 1.0f / Usual;
        match.Update(seconds);
        const float step = march.GetStep();
        EXPECT_GT(step, -0.001f) << "frame " << i;
        // At a speed of 4, a usual frame may bring him at most 0.1 further and a slow one 1.2, so
        // a hitch must not turn into a leap.
        EXPECT_LT(step, 1.5f * speed * seconds) << "frame " << i;
        // The visual may trail the simulation by about one simulated frame, with a tenth to spare.
        EXPECT_LT(march.GetDelay(), 1.1f * speed * World::FrameSeconds);
    }
}

TEST(FrameRate, LimbsMoveInEveryFrameAtAnyDistance)
{
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    March march(match);
    // Counts the frames in which the bytes of the pose differ from those of the frame before. As
    // `before` starts empty, the first one always counts, so 30 means 29 real changes.
    const auto countPoses = [&](float distance, int framesPerSecond) {
        CameraMan& camera = MatchCamera::Get()->man;
        const RunTimeStruct::Buffer& pose = march.GetVisual().GetInstance().GetPose();
        int count = 0;
        std::vector<uint8_t> before;
        for (int i = 0; i < 30; ++i)
        {
            // The camera follows him in each frame, so that the distance stays the one under test.
            camera.GetFocus(march.GetVisual().GetTransform().row[3]);
            camera.SetDistance(distance);
            camera.SnapToTarget();
            match.Update(1 / float(framesPerSecond));
            const auto* first = static_cast<const uint8_t*>(pose.GetMemberPtr(0));
            const std::vector<uint8_t> now(first, first + pose.GetSize());
            count += std::exchange(before, now) != now;
        }
        return count;
    };
    // Its result is not used; it only lets the view settle on him before counting begins.
    countPoses(20, Usual); // he comes into sight
    for (const int framesPerSecond : {Usual / 2, Usual, Fast})
    {
        EXPECT_EQ(countPoses(20, framesPerSecond), 30);
        EXPECT_EQ(countPoses(85, framesPerSecond), 30);
    }
}

TEST(FrameRate, TheWorldCanStopBetweenTwoFrames)
{
    enum Halt
    {
        Pause,
        Cinematic,
        End
    };
    TestGame::Get();
    const Screen screen;
    for (const Halt halt : {Pause, Cinematic, End})
    {
        SeenMatch match;
        March march(match);
        const auto expectSmoothSteps = [&](float seconds) {
            for (int i = 0; i < int(seconds * Usual); ++i)
            {
                match.RunAt(Usual, 1.0f / Usual);
                const float step = march.GetStep();
                EXPECT_TRUE(step > -0.001f && step < 0.15f) << step << " in frame " << i << " of " << halt;
            }
        };
        // Three drawn frames on the move before the world is halted.
        expectSmoothSteps(0.05f);
        switch (halt)
        {
        case Pause:
            match.game.RequestPause(true, true);
            break;
        case Cinematic:
            match.game.SetSimulationEnabled(false);
            break;
        case End:
            match.game.GetWorld()->GetSimManager().SetGameOver();
            break;
        }
        // Made after the halt, so it counts only the time that passes from then on.
        Clock clock;
        expectSmoothSteps(2);
        // The visual must walk on to the simulated place and stop there, without a jump.
        EXPECT_NEAR(march.GetDelay(), 0, 0.001f) << halt;
        if (halt == Pause)
        {
            // In a pause the visuals get no more time than it takes to catch up with the last
            // simulated frame.
            EXPECT_LE(clock.seconds, World::FrameSeconds);
        }
        else
        {
            EXPECT_NEAR(clock.seconds, 2, 0.05f) << "fires burn on";
        }
        if (halt == End)
        {
            EXPECT_EQ(march.GetSpeed(), 0) << "he runs on the spot";
            EXPECT_TRUE(match.game.IsMatchOver());
            // A match that is over does not go on, so the part about resuming is left out.
            continue;
        }
        // Lifts both kinds of halt, so that one path serves the pause and the cinematic.
        match.game.RequestPause(false, true);
        match.game.SetSimulationEnabled(true);
        // On going on, he may neither jump ahead by the time that was lost nor fall back.
        expectSmoothSteps(1);
        EXPECT_GT(march.GetSpeed(), 1);
    }
}

/// Sounds that begin in a pause are never heard.
TEST(FrameRate, WhatShotsStartWaitsForTheEndOfAPause)
{
    // Stands in for the terrain's animator and counts the actions that reach it.
    struct Ground : NullTerrainAnimator
    {
        int StartAction(dca::Key, const Math::Matrix43f*, uint8_t, float) override { return ++hits; }
        int hits = 0;
    };
    TestGame::Get();
    const Screen screen;
    Ground ground;
    SeenMatch match;
    match.Start();
    match.Load();
    match.RunAt(Usual, 1);
    World& world = *match.game.GetWorld();
    // Kept so that it can be put back at the end, since `ground` is only a local object.
    TerrainAnimatorInterface* before = world.GetTerrainAnimator();
    world.SetTerrainAnimator(&ground);
    constexpr int shots = 6;
    // Started before the pause but with no frame run in between, so they are still waiting when it
    // begins.
    for (int i = 0; i < shots; ++i)
    {
        world.GetShotActions().Start(nullptr, dca::GetKey("impact_rifle"), &Math::Identity43);
    }
    match.game.RequestPause(true, true);
    match.RunAt(Usual, 1);
    EXPECT_EQ(ground.hits, 0);
    match.game.RequestPause(false, true);
    // The time of one simulated frame has to be enough to bring out all six, none lost and none
    // doubled.
    match.RunAt(Usual, World::FrameSeconds);
    EXPECT_EQ(ground.hits, shots);
    world.SetTerrainAnimator(before);
}
