/*
 * Exercises how a play list advances its states, ends them and reports to an observer. The fixture
 * is that observer: its callbacks append a word each to one log, so a test can compare the whole
 * order of events as a single string. A test may also set a reaction that runs inside the next
 * report, which changes the list in the middle of an update. States start through one helper that
 * leaves the newest handle in the fixture.
 */
#include <functional>

#include <gtest/gtest.h>

#include "TestAnims.h"
#include "dca/Data.h"
#include "renderanim/anim/VariableModifier.h"

namespace
{
using namespace ra;

/// An animation of two seconds, and a list that notes what happens to it.
class Playing : public testing::Test, public PlayList::PlayStateUpdate
{
protected:
    Playing()
    {
        list.AddObserver(this);
        list.SetModifierFactory(std::make_unique<VariableModifierFactory>(data));
    }

    static dca::DataBP MakeDefinition()
    {
        dca::DataBP definition;
        definition.AddVariable({dca::GetKey("v"), 1});
        return definition;
    }

    bool Note(const char* what)
    {
        log += what;
        if (react)
        {
            // Emptied before the call, because the reaction itself may play something and so come
            // back here; otherwise it would run again without end.
            std::exchange(react, nullptr)();
        }
        return true;
    }
    bool OnStart(PlayState&, PlayStateHandle) override { return Note("start "); }
    bool OnFinish(PlayState&) override { return Note("finish "); }
    bool OnRemove(PlayState&, PlayStateHandle) override { return Note("remove "); }
    bool OnStep(PlayState&, const PlayList::Step&) override { return Note("step "); }

    PlayState& Play(PlayParams params, int priority = PlayList::TopPriority)
    {
        // The result is dereferenced below, and a play without an animation gives null, so the
        // animation is set here for every case.
        params.anim = &anim;
        return *list.Play(params, 1, handle, priority);
    }

    KeyFramedAnim anim{"a", 2};
    // Members are built in this order, and the data needs its definition first.
    const dca::DataBP definition = MakeDefinition();
    dca::Data data{definition};
    RunTimeStruct::Layout layout;
    PlayList list{layout, nullptr};
    PlayStateHandle handle;
    std::string log;
    std::function<void()> react; // at the next report
};

TEST_F(Playing, PositionFollowsModeRangeAndVariable)
{
    struct Case
    {
        PlayParams params;
        float position, weight = 1; // after 2.5 seconds
    };
    const dca::Key v = dca::GetKey("v");
    // The variable v is 1. Time mode gives (1 + 2) * 0.25 = 0.75, and rate mode 0.1 * 3 * 2.5
    // seconds = 0.75. The reversed range runs from 1.5 down to 0.5 seconds at half speed: 1.5 -
    // 1.25 = 0.25, which wraps by one second to 1.25.
    for (const Case& test : {
             Case{{}, 0.5f},
             {{.mode = PlayClamp}, 2},
             {{.rate = -1}, 1.5f},
             {{.start = 0.75f, .end = 0.25f, .rate = 0.5f}, 1.25f},
             {{.start = 0.5f, .end = 0.5f}, 1},
             {{.variableMode = VariableTime, .variable = v, .offset = 2, .scale = 0.25f}, 0.75f},
             {{.rate = 0.1f, .variableMode = VariableRate, .variable = v, .scale = 3}, 0.75f},
             {{.variableMode = VariableRate, .variable = dca::GetKey("unknown")}, 0},
             {{.variableMode = VariableWeight, .variable = v, .scale = 0.25f}, 0.5f, 0.25f},
             {{.variableMode = VariableWeight, .variable = v, .offset = -3}, 0.5f, 0},
             {{.variableMode = VariableWeight, .variable = v, .offset = 4}, 0.5f, 1},
             {{.variableMode = 4, .variable = v, .scale = 7}, 0.5f},
         })
    {
        // The same time in small and in large steps must end at the same place.
        for (const int frames : {150, 17})
        {
            const PlayState& state = Play(test.params);
            for (int i = 0; i < frames; ++i)
            {
                list.Update(2.5f / float(frames));
            }
            EXPECT_NEAR(state.position, test.position, 0.001);
            EXPECT_EQ(state.weight, test.weight);
        }
    }
    // The range covers half of two seconds, played at double speed: 1 / 2 = 0.5. A rate of zero
    // answers 0 instead of dividing.
    EXPECT_EQ(GetPlayStateDuration(Play({.start = 0.75f, .end = 0.25f, .rate = 2})), 0.5f);
    EXPECT_EQ(GetPlayStateDuration(Play({.rate = 0})), 0);
}

TEST_F(Playing, OnlyAStateThatReachesItsEndFinishes)
{
    Play({.mode = PlayOnce});
    list.Update(1.5f);
    list.Update(1.5f);
    EXPECT_EQ(std::exchange(log, ""), "start step step finish remove ");

    const PlayStateHandle gone = handle;
    Play({.mode = PlayOnce});
    EXPECT_EQ(list.Find(gone), nullptr);
    list.StopPlayState(handle);
    EXPECT_TRUE(list.Update(5));
    // A stopped state is removed at the next update without a step or a finish, however long that
    // update is.
    EXPECT_EQ(log, "start remove ");
    // This call bypasses the helper, so it has no animation: nothing plays and the old handle is
    // cleared.
    EXPECT_EQ(list.Play({}, 1, handle), nullptr);
    EXPECT_FALSE(handle);
}

TEST_F(Playing, ReportsNoChangeOnceAllStandsStill)
{
    Play({.mode = PlayClamp});
    EXPECT_TRUE(list.Update(3));
    EXPECT_FALSE(list.Update(1));
    list.Find(handle)->FadeOut(2);
    EXPECT_TRUE(list.Update(1));
    // One of the two seconds of fading has passed; the next one takes the fade to zero and the
    // state out of the list.
    EXPECT_EQ(list.Find(handle)->fade, 0.5f);
    list.Update(1);
    EXPECT_EQ(list.GetCount(), 0u);
}

TEST_F(Playing, AModifierThatIsOverEndsItsStateOrLetsItRunOn)
{
    struct Over : PlayState::Modifier
    {
        explicit Over(bool ends) : endsState(ends) {}
        bool Update(PlayState& state, float) override
        {
            state.state = endsState ? PlayState::Done : state.state;
            return false;
        }
        bool endsState;
    };
    Play({}).AddModifier(std::make_unique<Over>(true));
    Play({}).AddModifier(std::make_unique<Over>(false));
    list.Update(0.5f);
    ASSERT_EQ(list.GetCount(), 1u);
    EXPECT_EQ(list.Find(handle)->position, 0.5f);
}

TEST_F(Playing, ObserversMayChangeTheListWhileItUpdates)
{
    const PlayState& low = Play({}, 0);
    Play({}, 1);
    // Kept aside, since the plays inside the reaction overwrite the handle.
    const PlayStateHandle first = handle;
    react = [&] {
        list.RemovePlayState(first);
        Play({}, 2);
        Play({}, 0);
        list.RemoveObserver(this);
    };
    list.Update(0.5f);
    ASSERT_EQ(list.GetCount(), 3u);
    EXPECT_EQ(&list.GetState(2), &low);
    EXPECT_EQ(low.position, 0.5f) << "moved once, though it was shifted";
    // Both states added during the update wait for the next one before they move.
    EXPECT_EQ(list.GetState(0).position + list.GetState(1).position, 0);
    EXPECT_EQ(log, "start start step start start ");
}
}
