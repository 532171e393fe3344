/*
 * Plays cinematics with actors, animated models, locators and triggers and checks what reaches the
 * visuals and the game. The fixture puts real executors into the stage's player and gives them
 * recording handlers. A test adds streams and events, calls Play on the stage, lets time run with
 * Run, and then reads the visuals or the recordings. Each frame run is also drawn, because many
 * results are read from the visual itself.
 */
#include "kits/pack/SimInterface.h"
#include "kits/script/LuaConfig.h"
#include "kits/world/vesk/Groups.h"
#include "nis/streams/ActorExecutor.h"
#include "nis/streams/AnimationStream.h"
#include "nis/streams/LocatorStream.h"
#include "nis/streams/SimTriggerStream.h"
#include "renderanim/anim/Clip.h"
#include "tests/nis/streams/Stage.h"
#include "tests/simvis/VisualTest.h"

namespace
{
using namespace NIS;
using dca::GetKey;

/// Takes the first of those that are offered.
struct Recruiter : RemainInterface
{
    void CreateRemainingActors(std::span<const EntityData> offered, std::span<const SquadData> named,
                               std::vector<VisualId>& adopted) override
    {
        // The spans only borrow their data, so it is copied for the test to read after the
        // cinematic has ended.
        entities.assign(offered.begin(), offered.end());
        squads.assign(named.begin(), named.end());
        // Takes the first actor alone, so that the tests can tell adopted visuals from those given
        // up. At least one must be offered.
        adopted.push_back(offered.front().visualId);
    }

    std::vector<EntityData> entities;
    std::vector<SquadData> squads;
};

struct TriggerLog : SimTriggerHandler
{
    void TriggerEntity(uint32_t, const CommandList&) override { ADD_FAILURE() << "there are no groups"; }
    void TriggerAt(const Math::Matrix43f& place, const CommandList&) override
    {
        // The x coordinate is enough, as the tests move locators along x only.
        places.push_back(place.row[3].x);
    }

    std::vector<float> places;
};

class CastTest : public VisualTest
{
protected:
    CastTest()
    {
        // The counter, the variable and the camera are added before the model's file is written
        // below.
        AddCounter(*soldier, "shots");
        soldier->GetData().AddVariable({GetKey("Death_Intensity")});
        soldier->AddCamera({"Eye"});
        Destroy(Make()); // writes the model's file
        Show();

        auto remain = std::make_unique<Recruiter>();
        // Taken before the executor becomes the owner. The pointer is good only while that
        // executor exists.
        recruiter = remain.get();
        AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
        NIS::Player& player = stage.player;
        player.SetExecutor(ActorStreamInfo::Kind(),
                           std::make_unique<ActorExecutor>(nullptr, dispatch, player, std::move(remain)));
        player.SetExecutor(AnimationStreamInfo::Kind(),
                           std::make_unique<AnimationExecutor>(dispatch, player));
        player.SetExecutor(SimTriggerStreamInfo::Kind(),
                           std::make_unique<SimTriggerExecutor>(&groups, &triggers, &script));
        // Draws after each frame, so that the visuals take on what the executors gave them.
        stage.afterFrame = [](float seconds) { Show(1, seconds); };
    }

    template<class Info = ActorStreamInfo>
    Info& AddModel(std::initializer_list<std::pair<float, float>> x = {{0, 0}})
    {
        Info& info = stage.Add<Info>();
        info.blueprint = Soldier;
        Stage::SetPath(info, x);
        return info;
    }

    static void Direct(StreamInfo& info, const raclip::CmdBase& command)
    {
        // The slot number of an actor stream is used for animated models too, so both kinds must
        // keep their commands in the same slot. The event takes its time from the command and owns
        // a copy of it.
        Stage::AddEvent<EventAnimCmd>(info, ActorStreamInfo::Commands, command.GetTime()).command =
            command.Clone();
    }

    template<class Instance = ActorInstance> AnimatorVisual& Actor(uint32_t streamId = 1)
    {
        // The stream must be playing, and as the given kind of instance; otherwise the cast
        // throws. Streams are numbered from 1 in the order they were added.
        const VisualId id = dynamic_cast<Instance&>(*stage.player.FindInstance(streamId)).visual;
        return dynamic_cast<AnimatorVisual&>(*AnimatorDispatch::Get()->GetVisual(id));
    }

    static float Value(const AnimatorVisual& visual, const char* name)
    {
        return visual.GetData().GetVariable(GetKey(name));
    }

    static size_t CountVisuals()
    {
        // Draws first, so that the list is up to date when it is counted.
        Show();
        return Viz::Manager::Get()->GetObjects().size();
    }

    EGroupManager groups;
    TriggerLog triggers;
    LuaConfig script;
    Recruiter* recruiter;
    Stage stage{4};
};

TEST_F(CastTest, NoCommandIsLostOrRepeatedAtAnyFrameRate)
{
    constexpr int shots = 90;
    // Braces are evaluated from left to right, so the actor is stream 1 and the animated model
    // stream 2.
    for (StreamInfo* info : std::initializer_list<StreamInfo*>{&AddModel(), &AddModel<AnimationStreamInfo>()})
    {
        for (int frame = 0; frame < shots; ++frame)
        {
            // One shot per frame from 0 to 89, the last shortly before 3 s. The last argument
            // differs each time, so that no two commands are alike.
            Direct(*info, raclip::StartActionCmd(float(frame) / 30, GetKey("shots"), 0, frame));
        }
    }
    for (const int rate : {7, 30, 60, 144})
    {
        stage.Play();
        stage.Run(3.5f, rate);
        // The count must be 90 at each rate and not add up, so playing again has to start with
        // fresh visuals.
        EXPECT_EQ(Value(Actor(), "shots"), shots) << rate;
        EXPECT_EQ(Value(Actor<AnimationInstance>(2), "shots"), shots) << rate;
    }
}

TEST_F(CastTest, AnActorIsWhereItsPathSaysInEveryDrawnFrame)
{
    AddModel({{0, 0}, {4, 8}});
    stage.Play();
    for (int frame = 0; frame < 100; ++frame)
    {
        stage.Run(0.02f, 50);
        // The path covers 8 in 4 s, so x is twice the time. One frame moves the actor by 0.04, so
        // being a single frame late would exceed the tolerance.
        ASSERT_NEAR(Actor().GetTransform().row[3].x, 2 * stage.player.GetCurrentTime(), 0.002f) << frame;
    }
}

TEST_F(CastTest, AJumpReplaysWhatCameBeforeAndVariablesGlide)
{
    ActorStreamInfo& actor = AddModel();
    Direct(actor, raclip::SetVariableCmd(1, GetKey("Speed"), 0, true));
    Direct(actor, raclip::SetVariableCmd(3, GetKey("Speed"), 10, true));
    Direct(actor, raclip::SetStateCmd(1.5f, GetKey("Posture"), GetKey("aim")));
    Stage::AddEvent<EventBool>(actor, actor.Visibility, 2.5f).value = false;
    stage.Play();

    // Jumps past the first speed and the posture, both of which must still take effect.
    stage.player.SetTime(2);
    stage.player.Play();
    stage.Run(0.5f);
    // Now at 2.5 s, three quarters of the way from 0 at 1 s to 10 at 3 s: 7.5.
    EXPECT_NEAR(Value(Actor(), "Speed"), 7.5f, 0.4f);
    EXPECT_EQ(Actor().GetData().GetState(GetKey("Posture")), GetKey("aim"));
    stage.Run(0.1f);
    EXPECT_FALSE(Actor().IsInView());

    // Going back undoes the later events: the posture and the visibility return, and no second
    // visual is left over.
    stage.player.SetTime(0.5f);
    EXPECT_EQ(CountVisuals(), 1u);
    EXPECT_TRUE(Actor().IsInView());
    EXPECT_EQ(Actor().GetData().GetState(GetKey("Posture")), GetKey("idle"));
}

TEST_F(CastTest, ACustomAnimationBlendsInAndOutByTheCinematicsTime)
{
    ActorStreamInfo& actor = AddModel();
    for (const char* name : {"aim", "dance"})
    {
        EventAnimation& event = Stage::AddEvent<EventAnimation>(actor, actor.CustomAnimations, 1);
        event.animation = KeyOf(name);
        event.fileName = Soldier;
        event.blendIn = event.blendOut = 0.2f;
    }
    stage.Play();
    // Looked up anew for each check, since the play list changes while the cinematic runs.
    const auto getTop = [&] { return &Actor().GetInstance().GetPlayList().GetState(0); };
    // At 1.1 s half of the 0.2 s blend is done, at 1.5 s the weight is full. At 1.9 s it is half
    // again, since the animation ends at 2 s.
    for (const auto& [seconds, weight] : {std::pair{1.1f, 0.5f}, {0.4f, 1}, {0.4f, 0.5f}})
    {
        stage.Run(seconds);
        ASSERT_STREQ(getTop()->anim->GetName(), "aim");
        EXPECT_NEAR(getTop()->weight, weight, 0.02f);
        EXPECT_NEAR(getTop()->time, stage.player.GetCurrentTime() - 1, 0.001f);
    }
    stage.Run(0.3f);
    EXPECT_STRNE(getTop()->anim->GetName(), "aim");
    // The model has no "dance". This is logged and must not disturb the animation that was found.
    EXPECT_TRUE(log.Contains("NIS unable to find dance animation in"));
}

TEST_F(CastTest, WhereBothBlendsMeetTheWeightIsTheirMean)
{
    ActorStreamInfo& actor = AddModel();
    EventAnimation& event = Stage::AddEvent<EventAnimation>(actor, actor.CustomAnimations, 1);
    event.animation = KeyOf("aim");
    event.fileName = Soldier;
    event.blendIn = event.blendOut = 0.8f;
    stage.Play();
    stage.Run(1.5f);
    // The blends of 0.8 s overlap within the one second. At 1.5 s each gives 0.5 / 0.8 = 0.625,
    // and so does their mean.
    EXPECT_NEAR(Actor().GetInstance().GetPlayList().GetState(0).weight, 0.625f, 0.02f);
}

TEST_F(CastTest, TheSameActorsRemainHoweverItEnds)
{
    AddModel();
    for (const char* squad : {"First", "nobody's"})
    {
        ActorStreamInfo& actor = AddModel({{0, 0}, {4, 8}});
        EXPECT_TRUE(actor.SetParameter("Remain", "TRUE"));
        // "First" matches the record "first" despite its case. The other name has no record, so
        // that actor is offered without a squad.
        EXPECT_TRUE(actor.SetParameter("squadname", squad));
        Direct(actor, raclip::StartActionCmd(4, GetKey("shots"), 0, 1)); // with the last frame
    }
    AddModel<AnimationStreamInfo>();
    stage.cinematic.squadRecords = {{"unused", "rifles", "", 1}, {"first", "rifles", "", 1}};

    const auto endings = stage.GetEndings();
    // Ending 3 drops the cinematic: nobody is offered and no visual is left. The others offer the
    // two actors marked to remain, but neither the plain actor nor the animated model.
    for (size_t i = 0; i < endings.size(); ++i)
    {
        const bool isDropped = i == 3;
        // Emptied by hand, because a dropped cinematic does not call the recruiter and old entries
        // would remain.
        recruiter->entities.clear();
        stage.Play();
        stage.Run(1);
        endings[i]();
        ASSERT_EQ(recruiter->entities.size(), isDropped ? 0u : 2u) << i;
        EXPECT_EQ(CountVisuals(), isDropped ? 0u : 1u) << "only the one that was taken";
        if (!isDropped)
        {
            // Even when stopped after one second, an actor is handed over at the end of its path.
            EXPECT_FLOAT_EQ(recruiter->entities[0].transform.row[3].x, 8);
            const bool hasSeenAll = i < 2; // it was neither stopped on its way nor dropped
            EXPECT_EQ(std::ranges::count(recruiter->entities[0].variables, std::pair{GetKey("shots"), 1.0f}),
                      hasSeenAll)
                << i;
            ASSERT_EQ(recruiter->squads.size(), 1u);
            EXPECT_EQ(recruiter->squads[0].name, "first");
            // An adopted visual outlives the cinematic. Without this it would be counted again
            // after the next ending.
            AnimatorDispatch::Get()->DestroyVisual(recruiter->entities[0].visualId);
        }
    }
}

TEST_F(CastTest, NobodyOfADroppedCinematicRemainsWhenTheNextOneEnds)
{
    AddModel().remain = true;
    stage.Play();
    stage.Run(1);

    stage.player.SetCinematic(std::make_shared<Cinematic>()); // without actors
    stage.player.Play();
    stage.player.Skip();
    EXPECT_TRUE(recruiter->entities.empty());
}

TEST_F(CastTest, ASkipAtAnyMomentDoesEachTriggerAndCommandOnce)
{
    ActorStreamInfo& actor = AddModel();
    actor.remain = true;
    // The gate moves 30 a second, one unit per frame, so trigger n fires at x = n and the last at
    // 4.
    Stage::SetPath(stage.Add<LocatorStreamInfo>("Gate"), {{0, 0}, {4, 120}});
    SimTriggerStreamInfo& info = stage.Add<SimTriggerStreamInfo>();
    for (int frame = 0; frame < 5; ++frame)
    {
        const float time = float(frame) / 30;
        Direct(actor, raclip::StartActionCmd(time, GetKey("shots"), 0, frame));
        Stage::AddEvent<EventSimPointTrigger>(info, info.PointTriggers, time).locatorName = "gate";
        Stage::AddEvent<EventVesk>(info, info.Scripts, time).scriptName = "count = count + 1";
    }
    // Skips after 0 to 11 steps of half a frame, which covers moments before, between and after
    // the events at frames 0 to 4.
    for (int frames = 0; frames < 12; ++frames)
    {
        script.RunString("count = 0", false);
        triggers.places.clear();
        stage.Play();
        stage.Run(float(frames) / 60);
        stage.player.Skip();

        // A failed assert makes RunString return false, so this shows that the script ran exactly
        // five times.
        EXPECT_TRUE(script.RunString("assert(count == 5)", false)) << frames;
        ASSERT_EQ(triggers.places.size(), 5u) << frames;
        EXPECT_NEAR(triggers.places[4], 4, 0.001f);
        const auto& variables = recruiter->entities.at(0).variables;
        EXPECT_EQ(std::ranges::count(variables, std::pair{GetKey("shots"), 5.0f}), 1) << frames;
        AnimatorDispatch::Get()->DestroyVisual(recruiter->entities[0].visualId);
    }
}

TEST_F(CastTest, AnExplosionReachesTheActorsWithinItsRadius)
{
    AddModel({{0, 3}});
    // Just outside the radius of 3, while the first actor stands exactly on it and must still be
    // hit.
    AddModel({{0, 3.1f}});
    Stage::SetPath(stage.Add<LocatorStreamInfo>("mine"), {{0, 0}});
    SimTriggerStreamInfo& info = stage.Add<SimTriggerStreamInfo>();
    for (const char* name : {"lost", "mine"})
    {
        EventExplosion& explosion = Stage::AddEvent<EventExplosion>(info, info.Explosions, 0.5f);
        explosion.locatorName = name;
        explosion.radius = 3;
    }
    stage.Play();
    stage.Run(1);
    EXPECT_EQ(Value(Actor(1), "Death_Intensity"), 100);
    EXPECT_EQ(Value(Actor(2), "Death_Intensity"), 0);
    // The explosion at "lost" finds no locator, so only "mine" is passed on.
    EXPECT_EQ(triggers.places.size(), 1u);
    EXPECT_TRUE(log.Contains("could not find locator 'lost'"));
}

TEST_F(CastTest, AnAnimatedModelCarriesItsCameraAndRunsAtItsOwnPace)
{
    AnimationStreamInfo& model = AddModel<AnimationStreamInfo>({{0, 0}, {4, 8}});
    Direct(model, raclip::SetVariableCmd(0, GetKey("Speed"), 1, false));
    stage.Play();
    stage.Run(3.2f);
    EXPECT_EQ(Value(Actor<AnimationInstance>(), "steps"), 6);

    MathPrim::Camera camera;
    EXPECT_FALSE(stage.player.GetModelCameras()->FindModelCamera(1, "ear", camera));
    // Finds "Eye" whatever the case.
    ASSERT_TRUE(stage.player.GetModelCameras()->FindModelCamera(1, "eye", camera));
    // The camera is at 2, not at the 6.4 that the stream's path has reached after 3.2 s.
    EXPECT_FLOAT_EQ(camera.transform.row[3].x, 2);
}
}
