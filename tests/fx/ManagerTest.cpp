/*
 * Spawns effects from short text descriptions, moves time on by hand and checks what the effects
 * manager and its object manager make of it: which detail level is let in, when blocks are freed,
 * how long frames are split. A handle is the test's way to an effect and turns null once the
 * effect is gone. The first tests step the fixture's own object manager. Those on EffectsInView
 * put in the one that works with the views, so time reaches the effects through the views'
 * manager. The last two tests need no fixture and feed weather and ground to their code directly.
 */
#include "viz/Manager.h"
#include "fx/FXLog.h"
#include "fx/FXMatch.h"
#include "fx/FXVizObject.h"
#include "fx/FXVizObjectManager.h"
#include "fx/FXWeatherEffects.h"
#include "fx/types/FXSimpleEnvironment.h"
#include "kits/core/SystemConfig.h"
#include "kits/world/World.h"
#include "renderanim/ViewSwitches.h"
#include "tests/fx/EffectFixture.h"
#include "tests/kits/world/NullTerrainAnimator.h"
#include "viz/View.h"
#include "world/FlatGround.h"

namespace
{
using Effects = EffectTest;
// Over after one second, whereas Loop goes on until it is killed, destroyed or reset. Many waiting
// times below are chosen from this one second.
constexpr const char* Ring = "class = 'FXRingType', Duration = 1, Radius = 1";
constexpr const char* Loop = "class = 'FXRingType', Duration = 1, Radius = 1, Loop = true";

Math::Matrix43f At(float x, float y, float z)
{
    return Matrix43::FromTranslation({x, y, z});
}

/// Notes how it is moved on.
struct Probe : FXObject
{
    using Steps = std::vector<std::pair<int, bool>>; // hundredths of a second, is catching up

    Probe(FXType& type, Steps& noted) : FXObject(type, nullptr), steps(noted) {}
    void Start() override {}
    void Update(float seconds, bool isCatchUp) override
    {
        // Whole hundredths let the lists be compared exactly, without float noise: 0.1f becomes
        // 10.
        steps.emplace_back(std::lround(seconds * 100), isCatchUp);
    }
    void Render(const FXRenderContext&) override {}

    // Belongs to the test and must outlive the last update of the probe.
    Steps& steps;
};

// The type is taken from 'badfx_empty' because an FXObject can't be constructed without one. The
// probe is registered without an environment and is not started here; a test that needs a started
// probe does that itself.
FXObject& AddProbe(Probe::Steps& steps)
{
    FXManager& manager = *FXManager::Instance();
    FXObject* probe = FXObject::Create<Probe>(*static_cast<FXType*>(manager.TypeGet("badfx_empty")), steps);
    manager.GetObjectManager().Register(*probe, nullptr);
    return *probe;
}
}

TEST_F(Effects, DetailFallsWithDistanceLoadAndDensity)
{
    // The three effects differ in nothing but their LOD, so whichever spawns is chosen by detail
    // alone.
    for (const char* lod : {"Low", "Medium", "High"})
    {
        Write(lod, Fault::Format("%s, LOD = '%s'", Ring, lod));
    }
    // Joins the names of those that were let in, in the order Low, Medium, High. "High" alone thus
    // also says that the other two were refused.
    const auto spawnsAt = [](float distance) {
        std::string names;
        for (const char* lod : {"Low", "Medium", "High"})
        {
            names += Manager().Spawn(lod, At(distance, 0, 0)).IsNull() ? "" : lod;
        }
        return names;
    };
    EXPECT_EQ(spawnsAt(45), "High");
    EXPECT_EQ(spawnsAt(46), "Medium");
    EXPECT_EQ(spawnsAt(100), "Low");

    // The counted objects are the load. They weigh nothing until BeginFrame takes them over, which
    // is why the near spot still answers "High" just after the loop and one level less after the
    // next frame has begun.
    for (int i = 0; i < 2000; ++i)
    {
        FXRender::Instance()->CountObject();
    }
    EXPECT_EQ(spawnsAt(45), "High");
    Manager().BeginFrame();
    // One string for three places: 45 falls from High to Medium, 46 from Medium to Low, and 100
    // stays at Low, since there is nothing below it.
    EXPECT_EQ(spawnsAt(45) + spawnsAt(46) + spawnsAt(100), "MediumLowLow");
    Manager().BeginFrame();

    // The manager is started anew with the system configuration in place, so that the settings
    // below can reach it. The three effects were written before and are found again by name.
    FXManager::ShutDown();
    SystemConfig::Initialize();
    ASSERT_TRUE(FXManager::Initialize());
    SystemConfig::SetSetting(KeyOf("EffectsDensity"), 0);
    // Even at distance 1 the lowest density costs one level. The change back to 1 works at once,
    // without another start.
    EXPECT_EQ(spawnsAt(1), "Medium");
    SystemConfig::SetSetting(KeyOf("EffectsDensity"), 1);
    EXPECT_EQ(spawnsAt(1), "High");
    SystemConfig::SetSetting(KeyOf("EffectsFidelity"), 0);
    EXPECT_EQ(Manager().GetFidelity(), 0);
    SystemConfig::Shutdown();
}

TEST_F(Effects, HandleNoticesThatItsBlockHasAnotherEffect)
{
    const FXHandle first = Spawn(Ring);
    first.Destroy(Objects());
    const FXHandle second = Spawn(Ring, At(1, 2, 3));
    // The rest proves something only if the block was really used again: both handles now point to
    // the same object and differ in their guard alone.
    ASSERT_EQ(first.object, second.object);

    // Calls through the outdated handle must do nothing. If they went by the pointer, they would
    // move or destroy the second effect.
    first.SetTransform(At(9, 9, 9));
    first.Destroy(Objects());
    EXPECT_TRUE(first.IsNull());
    EXPECT_NEAR3(second.GetPosition(), 1, 2, 3);

    // An outdated guard merely makes a handle null, but this one makes IsNull throw.
    FXHandle forged = second;
    forged.guard = 221;
    EXPECT_ANY_THROW(forged.IsNull());
}

TEST_F(Effects, FullPoolDropsNewEffectsAndRecovers)
{
    // Spawned before the flood so that it has its block already. It must come through unharmed.
    const FXHandle old = Spawn(Loop);
    // The rate asks for far more rings in 0.2 seconds than there are blocks, so the pool is full
    // whatever its size.
    Spawn("class = 'FXSprayType', Emitter_Duration = 0.2, Emitter_Rate = 1e12, Particle_Fx = {" +
          std::string(Ring) + "}");
    Run(0.2f);
    EXPECT_EQ(FXObject::GetLiveCount(), int(FXMemory::MostBlocks));
    EXPECT_TRUE(Spawn(Ring).IsNull());
    // A great many effects were refused by now, yet the log has a single line about it.
    EXPECT_EQ(log.Count(ArtChannel), 1);

    // The rings last one second and the spray 0.2, so two seconds give back every block but that
    // of the loop.
    Run(2);
    EXPECT_EQ(FXObject::GetLiveCount(), 1);
    EXPECT_FALSE(old.IsNull() || Spawn(Ring).IsNull());
}

TEST_F(Effects, LongFramesBecomeStepsAndHiddenEffectsWait)
{
    Probe::Steps shown, hidden;
    AddProbe(shown);
    FXObject& waiting = AddProbe(hidden);
    // Hidden before it is started, so it has not been seen for a single frame.
    waiting.SetVisibleRecursive(false);
    Objects().Start(waiting);

    // Logged and otherwise dropped: no step of -1 shows up in the lists, and the sum at the end is
    // 105, not 104.
    Objects().Update(-0.01f);
    EXPECT_TRUE(log.Contains("negative elapsed time"));
    Objects().Update(0.25f);
    // 0.25 seconds are cut into 0.1, 0.1 and 0.05. The first step counts as the ordinary one, the
    // others as catching up.
    EXPECT_EQ(shown, (Probe::Steps{{10, false}, {10, true}, {5, true}}));
    EXPECT_TRUE(hidden.empty());
    // The hidden probe got nothing from the first 0.25 seconds. They were saved up and now arrive
    // together with the 0.8 as one step of 1.05.
    Objects().Update(0.8f);
    EXPECT_EQ(hidden, (Probe::Steps{{105, true}}));
}

TEST_F(Effects, TexturesSurviveANewPackAndResetLoadsAnew)
{
    SaveTexture("other", [](int, int) { return 0xFF0000FF; });
    const FXHandle effect = Spawn(std::string(Loop) + ", Shader = {name = 'fxshader_alpha', tex0 = 'white'}");
    // Makes the pack anew while the effect is alive. What it draws afterwards must use the place
    // of 'white' in the new pack, not the one it was spawned with.
    Manager().CreateTextures();
    const int other = Manager().GetTextures().AddTexture(fx::MakePath("other"), 9);
    const Math::Vector4f drawn = Draw(effect)[0].rect;
    FXFragment white;
    Manager().GetTextures().GetTextureUV(Manager().GetTextures().AddTexture(fx::MakePath("white"), 0), white);
    EXPECT_EQ(other, 1);
    EXPECT_EQ(drawn, white.rect);

    // The fixture names spawned descriptions by number, so this is the looping ring from above.
    FXManager::Preload("effect1");
    Manager().Reset();
    EXPECT_TRUE(effect.IsNull());
    // The file still exists, as the next Preload shows, so with true TypeGet merely looks among
    // the loaded types. Otherwise this check would load the type itself.
    EXPECT_FALSE(Manager().TypeGet("effect1", true));
    FXManager::Preload("effect1");
    EXPECT_TRUE(Manager().TypeGet("effect1", true));
}

/// With the views' manager, as in a match.
class EffectsInView : public EffectTest
{
protected:
    // The order matters: the views' manager has to exist before the object manager that works with
    // it and before the view. The destructor goes the other way round.
    EffectsInView()
    {
        Viz::Manager::Create();
        Manager().SetObjectManager(std::make_unique<FXVizObjectManager>());
        view.emplace();
        view->SetCamera(camera);
    }
    ~EffectsInView() override
    {
        view.reset();
        // Dropping the object manager has to take its effects out of the views' manager too, which
        // is checked while that still exists.
        Manager().SetObjectManager(nullptr);
        EXPECT_TRUE(Viz::Manager::Get()->GetObjects().empty());
        Viz::Manager::Destroy();
    }

    // Hides the fixture's Run, as time must come from the views here. The number of frames is
    // rounded so that a quotient just below a whole number loses none: 1.5 seconds are 30 frames.
    static void Run(float seconds)
    {
        for (int i = int(std::lround(seconds / 0.05f)); i > 0; --i)
        {
            Viz::Manager::Get()->Traverse(0.05f);
        }
    }

    // Optional, so that it can be made after the views' manager and be gone before it.
    std::optional<Viz::View> view;
};

TEST_F(EffectsInView, AreSeenUntilHiddenAndEndSeenOrUnseen)
{
    const FXHandle near = Spawn(Ring), far = Spawn(Ring, At(0, 0, 20)), behind = Spawn(Ring, At(0, 0, -90));
    const FXHandle loop = Spawn(Loop, At(0, 0, -90));
    Run(0.1f);
    // Near and far are in sight. The two at z = -90 live on without being listed.
    ASSERT_EQ(view->GetVisibleObjects().size(), 2u);
    EXPECT_EQ(view->GetVisibleObjects()[0]->GetTransform().row[3].z, 20); // the farthest first

    near.SetVisible(false);
    // Hands the change made through the handle to the object manager before the next frame, which
    // then lists the far ring alone.
    near.Refresh(Objects());
    Run(0.1f);
    EXPECT_EQ(view->GetVisibleObjects().size(), 1u);

    for (int i = 0; i < 100; ++i)
    {
        // Frames without elapsed time must not age anything. All four are still there, the hidden
        // one included.
        Viz::Manager::Get()->Traverse(0); // the game is paused
    }
    EXPECT_EQ(Objects().Count(), 4);
    // With the 0.2 seconds from before this makes 1.7, past the rings' one second, whether in
    // view, hidden or behind the camera.
    Run(1.5f);
    EXPECT_TRUE(near.IsNull() && far.IsNull() && behind.IsNull());
    // A killed loop finishes the cycle it is in. At 1.7 seconds 0.3 are left of the second one, so
    // 0.5 are enough.
    loop.Kill(Objects());
    Run(0.5f);
    EXPECT_EQ(Objects().Count(), 0);
}

TEST_F(EffectsInView, BurnWhileNobodyLooksAsIfSomebodyDid)
{
    const auto spray = [](const char* emission, const char* air, const char* particle) {
        return Fault::Format("{class = 'FXSprayType', Emitter_Loop = true, Emitter_Duration = 2, %s,"
                             " Emitter_Direction = 'World Up', Particle_Environment = {"
                             "  class = 'FXSimpleEnvironment', CollisionResponse = 'IGNORE', %s},"
                             " Particle_Fx = {class = 'FXRingType', Radius = 0.5, %s}}",
                             emission, air, particle);
    };
    const std::string flames = spray("Emitter_Rate = 40, Particle_Speed = 1.3", "Gravity = -0.07, Drag = 0.1",
                                     "Duration = 0.7"),
                      smoke = spray("Emitter_Rate = 10, Particle_Speed = 2.4", "Gravity = -0.02, Drag = 0.05",
                                    "Duration = 3.8");
    const std::string fire = "class = 'FXComboType', Fx1 = " + flames + ", Fx2 = " + smoke;
    struct Cloud
    {
        int particles = 0;
        float middle = 0, top = 0;
    };

    // From here the fire is out of sight, and its effects are no longer updated frame by frame.
    MathPrim::Camera away = camera;
    away.SetWorldTransform(Matrix4::FromTranslation({0, 0, 500}));
    Manager().EnableLog(true);
    for (const float framesPerSecond : {8.0f, 60.0f})
    {
        // Burns for 12 seconds in view, longer than the 3.8 that smoke lasts, so the number of
        // particles has settled. Then it may leave the camera away for a while, and it measures
        // both clouds one frame after the camera is back. That single frame has to make up for the
        // whole absence.
        const auto burn = [&](float secondsAway) {
            const auto run = [framesPerSecond](float seconds) {
                for (int i = int(std::lround(seconds * framesPerSecond)); i > 0; --i)
                {
                    Viz::Manager::Get()->Traverse(1 / framesPerSecond);
                }
            };
            const FXHandle effect = Spawn(fire);
            run(12);
            if (secondsAway > 0)
            {
                view->SetCamera(away);
                run(secondsAway);
                // Begins new totals, so that they cover just the half second that follows, in
                // which nothing may be updated.
                Manager().BeginFrame();
                run(0.5f);
                EXPECT_EQ(Manager().GetLog()->GetTotals().updated, 0) << "it is cheap";
                view->SetCamera(camera);
                run(1 / framesPerSecond);
            }
            std::array<Cloud, 2> clouds;
            for (size_t i = 0; i < clouds.size(); ++i)
            {
                // Child 0 is Fx1, the flames, and child 1 is Fx2, the smoke. Their own children
                // are the particles.
                FXObject& source = *GetChildren(effect).at(i);
                for (FXObject* child = source.GetFirstChild(); child; child = source.GetNextChild(*child))
                {
                    const float height = child->GetPosition().y;
                    ++clouds[i].particles;
                    // A sum at first; it becomes the mean height after the loop.
                    clouds[i].middle += height;
                    clouds[i].top = std::max(clouds[i].top, height);
                }
                clouds[i].middle /= float(clouds[i].particles);
            }
            effect.Destroy(Objects());
            return clouds;
        };
        const std::array<Cloud, 2> watched = burn(0);
        // Rate times lifetime: 40 * 0.7 = 28 flames and 10 * 3.8 = 38 puffs of smoke.
        EXPECT_NEAR(watched[0].particles, 28, 6);
        EXPECT_NEAR(watched[1].particles, 38, 4);
        // Both absences are longer than any particle lasts, so all that are measured afterwards
        // were emitted unseen.
        for (const float secondsAway : {5.0f, 60.0f})
        {
            const std::array<Cloud, 2> unseen = burn(secondsAway);
            for (size_t i = 0; i < unseen.size(); ++i)
            {
                const std::string where =
                    Fault::Format("%zu after %g s at %g", i, secondsAway, framesPerSecond);
                EXPECT_NEAR(unseen[i].particles, watched[i].particles, 4) << where;
                EXPECT_NEAR(unseen[i].middle, watched[i].middle, 0.15f * watched[i].middle) << where;
                EXPECT_NEAR(unseen[i].top, watched[i].top, 0.2f * watched[i].top) << where;
            }
        }
    }
}

TEST_F(EffectsInView, EmptyComboGoesAtOnceAndIsReportedOnce)
{
    for (int i = 0; i < 3; ++i)
    {
        Manager().Spawn("badfx_empty", Math::Identity43).Start(Objects());
    }
    // No time passes between Start and the count. The flush has to be enough for all three to be
    // gone.
    Viz::Manager::Get()->Flush();
    EXPECT_EQ(Objects().Count(), 0);
    EXPECT_EQ(log.Lines(dbChannel("FX")),
              std::vector<std::string>{"FX 'badfx_empty' died on creation, maybe it's an empty combo?"});
}

TEST_F(EffectsInView, JumpInTimeTakesFiveStepsAtMost)
{
    Probe::Steps steps;
    FXObject& probe = AddProbe(steps);
    // Here the steps are up to one second long, so 2.5 becomes 1, 1 and 0.5. For 20 seconds that
    // would be twenty steps; instead the time is shared out among five of 4 seconds. Each call
    // begins with an ordinary step.
    Objects().StepObject(probe, 2.5f);
    Objects().StepObject(probe, 20);
    EXPECT_EQ(steps, (Probe::Steps{{100, false},
                                   {100, true},
                                   {50, true},
                                   {400, false},
                                   {400, true},
                                   {400, true},
                                   {400, true},
                                   {400, true}}));
}

TEST_F(EffectsInView, EnvironmentThatIsDoneStopsItsEffect)
{
    Write("loop", Loop);
    const FXPtr<FXSimpleEnvironment> environment = new FXSimpleEnvironment;
    environment->response = FXSimpleEnvironment::Response::Die;
    // Made by hand instead of by Spawn, because the environment has to be passed when the object
    // is registered, before its start.
    FXObject* object =
        static_cast<FXType*>(Manager().TypeGetPrepared("loop"))->CreateObject(nullptr, FXLodAll);
    Objects().Register(*object, environment.Get());
    Objects().Start(*object);
    Run(1);
    // The effect loops, so it is the environment that has ended it.
    EXPECT_EQ(Objects().Count(), 0);
    // The one reference left is the test's own; the object has given back the one it took.
    EXPECT_EQ(environment->GetRefCount(), 1);
}

TEST_F(EffectsInView, AmbientOnesCanBeSwitchedOffAndTheLogCountsTheRest)
{
    const TempFolder logs("log");
    Manager().EnableLog(true);
    Spawn(Loop);
    // Effects spawned from now on count as ambient, here effect2 but not effect1.
    Manager().SetTerrainActionsRunning(true);
    Spawn(Loop);
    Run(0.1f);
    // Starts the totals again, so that the dump tells of the one frame that follows.
    Manager().BeginFrame();
    Run(0.05f);
    ViewSwitches::Get().ambientEffects = false;
    for (Viz::Object* object : view->GetVisibleObjects())
    {
        object->Render(*view);
    }
    // The switches are shared by the whole process, so later tests need this one back on.
    ViewSwitches::Get().ambientEffects = true;
    Manager().DumpLog();
    // The fourth number after the name tells the two apart: effect1 was drawn, effect2 was updated
    // but not drawn while the switch was off.
    EXPECT_NE(logs.Read("fxdump.csv").find("effect1,1,1,1,1,0,1.732"), std::string::npos)
        << logs.Read("fxdump.csv");
    EXPECT_NE(logs.Read("fxdump.csv").find("effect2,1,1,1,0,0,"), std::string::npos);
}

namespace
{
/// Level at 2, with water at 3 west of the middle.
class Shore : public FlatGround
{
public:
    Shore() : FlatGround(256, 256) {}

    float GetSurfaceHeight(float x, float, uint32_t& type) const override
    {
        // The type tells water (2) from land (1) and decides whether a drop starts the action for
        // water.
        type = x < 0 ? 2 : 1;
        return x < 0 ? 3 : 2;
    }
};

struct NotedGround : NullTerrainAnimator
{
    // Notes the action with its height and refuses whatever ends in "_sand", as if there were no
    // such action. The caller then has to fall back on a general one.
    int StartAction(dca::Key action, const Math::Matrix43f* place, uint8_t, float) override
    {
        const std::string name = dca::GetString(action);
        started.insert(Fault::Format("%s at %d", name, int(place->row[3].y)));
        return !name.ends_with("_sand");
    }

    // A set, since many drops start the same action and their number is left to chance.
    std::set<std::string> started;
};
}

TEST(WeatherEffects, DropsChooseTheirActionByWeatherAndGround)
{
    NotedGround ground;
    FXHitEffectList record;
    // Fifty drops an update, so that water, mud and sand are all hit.
    ra::Atmosphere::Weather weather{.index = 2, .hitsPerUpdate = 50, .raining = true};
    const auto update = [&] {
        ground.started.clear();
        FXWeatherEffects::Update(ground, record, weather, Shore(),
                                 [](float, float z) { return dca::GetKey(z < 0 ? "mud" : "sand"); });
    };
    update();
    // Sand appears twice over: its own action was tried and refused, then hit_rain_grass was
    // started in its place. Water is noted at 3, its surface, and the land at 2.
    EXPECT_EQ(ground.started, (std::set<std::string>{"terrain\\weather\\hit_mediumrain_mud at 2",
                                                     "terrain\\weather\\hit_mediumrain_sand at 2",
                                                     "terrain\\weather\\hit_mediumrain_water at 3",
                                                     "terrain\\weather\\hit_rain_grass at 2"}))
        << "and no thunder without a flash";
    weather.index = 3;
    update();
    EXPECT_TRUE(ground.started.contains("terrain\\weather\\hit_heavyrain_mud at 2"));
    EXPECT_EQ(ground.started.size(), 4u);

    weather.raining = false;
    // The first counter alone starts nothing. The second one brings the lightning action, named
    // after the weather, even without rain. The record kept between the updates is what a counter
    // is compared with.
    ++weather.lightningCounter[0];
    update();
    EXPECT_TRUE(ground.started.empty());
    ++weather.lightningCounter[1];
    update();
    EXPECT_EQ(ground.started, std::set<std::string>{"weather\\lightning_heavyrain at 0"});
}

TEST(TerrainSurface, AnswersWithTheSimulationsGround)
{
    const FlatGround ground(256, 256);
    const CollisionSystem collisions(&ground);
    const FXTerrainSurface surface(ground, collisions);
    FXCollisionSurface::Hit hit;
    // The ray falls by 4 from height 1, so it meets the ground at 0 after a quarter of its way: x
    // = 5 + 4 / 4 = 6.
    ASSERT_TRUE(surface.RayHit({{5, 1, 5}, {4, -4, 0}}, hit, FXCollisionSurface::LandAndWater));
    EXPECT_NEAR3(hit.point, 6, 0, 5);
    EXPECT_FLOAT_EQ(hit.fraction, 0.25f);
    // Ends at height 1 and so never reaches the ground. The next one crosses it from below, which
    // is no hit.
    EXPECT_FALSE(surface.RayHit({{5, 5, 5}, {4, -4, 0}}, hit, FXCollisionSurface::Land));
    EXPECT_FALSE(surface.RayHit({{5, -1, 5}, {0, 4, 0}}, hit, FXCollisionSurface::Land));
    // The end of the way decides: -13.9 is still above the floor and -14.1 is not.
    EXPECT_TRUE(surface.IsAboveFloor({{0, -9, 0}, {0, -4.9f, 0}}));
    EXPECT_FALSE(surface.IsAboveFloor({{0, -9, 0}, {0, -5.1f, 0}}));
}
