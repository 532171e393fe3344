/*
 * Plays cinematics whose streams act on things outside them, such as lights, sepia, the
 * atmosphere, effects, movies and sounds, and checks these in the middle of the play and after its
 * end. A playing test sets the executor for its kind of stream, fills the Stage, plays, runs to a
 * chosen time and compares with values worked out from the keys. Managers that a test creates are
 * shut down at its end. The sound tests have their own fixture, whose clock moves with the
 * player's steps.
 */
#include "kits/movie/MovieWriter.h"
#include "nis/streams/AtmosphereStream.h"
#include "nis/streams/EffectStream.h"
#include "nis/streams/LightStream.h"
#include "nis/streams/MovieStream.h"
#include "nis/streams/PostProcessStream.h"
#include "nis/streams/SoundStream.h"
#include "renderanim/light/LightManager.h"
#include "scene/RenderConfig.h"
#include "scene/ScreenFade.h"
#include "tests/fx/EffectFixture.h"
#include "tests/kits/tone/SoundTest.h"
#include "tests/nis/streams/Stage.h"
#include "ui/Movie.h"

namespace
{
using namespace NIS;

/// "movies:clip.lua" is a clip of 1 second.
void WriteMovie(const TempFolder& movies, const std::string& description)
{
    // Ten frames at 10 a second give the one second. Each frame has 64 * 48 pixels of 4 bytes,
    // 12288 bytes.
    MovieWriter writer(64, 48, 10);
    // A failed ASSERT leaves just this function; the calling test is marked as failed but goes on.
    ASSERT_TRUE(writer.Open(movies.Path("clip.avi")));
    for (int frame = 0; frame < 10; ++frame)
    {
        ASSERT_TRUE(writer.Add(std::vector<uint8_t>(64 * 48 * 4, 200)));
    }
    ASSERT_TRUE(writer.Finish());
    movies.Write("clip.lua", "movie = 'clip.avi' " + description);
}

class SurroundingsTest : public EffectTest, public ScreenFadeHolder
{
protected:
    // The fixture is itself the holder that the movie test passes to its executor.
    ScreenFade* GetScreenFade() override { return &screen; }

    ScreenFade screen;
    Stage stage;
};

TEST_F(SurroundingsTest, LightSepiaAndAtmosphereAreAsBeforeHoweverItEnds)
{
    LightManager::Create();
    LightManager& lights = *LightManager::Instance();
    ra::Atmosphere atmosphere;
    atmosphere.timeOfDayRuns = true;
    stage.player.SetExecutor(LightStreamInfo::Kind(), std::make_unique<LightExecutor>());
    stage.player.SetExecutor(PostProcessStreamInfo::Kind(), std::make_unique<PostProcessExecutor>());
    stage.player.SetExecutor(AtmosphereStreamInfo::Kind(), std::make_unique<AtmosphereExecutor>(&atmosphere));
    // Lights are queued first and take effect here, so without this call the test could not find
    // the lamp by its handle.
    stage.afterFrame = [&](float) { lights.ProcessPendingLights(); };

    LightStreamInfo& lamp = stage.Add<LightStreamInfo>("lamp");
    Stage::SetPath(lamp, {{0, 0}, {2, 4}});
    lamp.GetSlot<ColourController>(lamp.Colour)->SetValue(0xFFFF0000);
    Stage::SetCurve(lamp.GetSlot(lamp.Intensity), {{0, 2}});
    Stage::SetCurve(lamp.GetSlot(lamp.AttenuationEnd), {{0, 50}});
    Stage::SetCurve(stage.Add<PostProcessStreamInfo>().GetSlot(0), {{0, 0}, {2, 0.6f}});
    AtmosphereStreamInfo& air = stage.Add<AtmosphereStreamInfo>();
    // The slots below exist only once their channels have been created. The sun gets an
    // inclination but no second angle, on purpose.
    for (const int channel : {air.SunlightIntensity, air.SunlightInclination, air.RainDensity,
                              air.FogGradient, air.WaterReflection, air.AmbientLight})
    {
        air.CreateController(channel, 0);
    }
    Stage::SetCurve(air.GetSlot(air.SunlightIntensity), {{0, 3}});
    Stage::SetCurve(air.GetSlot(air.SunlightInclination), {{0, 5}});
    Stage::SetCurve(air.GetSlot(air.RainDensity), {{0, 0.5f}});
    Stage::AddEvent<EventFog>(air, air.FogGradient, 0.5f).firstGradient = {{0, 0xFF102030}};
    Stage::AddEvent<EventBool>(air, air.WaterReflection, 0.5f).value = false;
    Stage::AddEvent<EventAmbientLight>(air, air.AmbientLight, 0.5f).entries = {{"moon", 7, 1, 2}};

    // Each round plays the same cinematic anew, so whatever one ending left behind would also show
    // in the next round.
    for (const auto& end : stage.GetEndings())
    {
        stage.Play();
        stage.Run(1);
        // The lamp was added first and has the id 1. Its handle is copied to show after the end
        // that it no longer leads to a light.
        const ra::LightHandle handle = dynamic_cast<LightInstance&>(*stage.player.FindInstance(1)).light;
        const ra::LightInfo* light = lights.GetLight(handle);
        ASSERT_TRUE(light);
        // Half of the way from 0 to 4, after 1 of 2 seconds.
        EXPECT_NEAR(light->position.x, 2, 0.01f);
        // The colour 0xFFFF0000 is (1, 0, 0, 1), and the intensity of 2 multiplies all four parts,
        // alpha too.
        EXPECT_EQ(light->colour, (Math::Vector4f{2, 0, 0, 2}));
        EXPECT_EQ(light->attenuationEnd, 50);
        // 0.6 is reached after 2 seconds, so half of it after 1.
        EXPECT_NEAR(device->GetGlobalFloat(KeyOf("postprocess_sepia")), 0.3f, 0.01f);
        EXPECT_EQ(atmosphere.current.sunlightIntensity, 3);
        // The key says 5, but without the other angle it is not applied and the sun keeps its 45.
        EXPECT_EQ(atmosphere.current.sunInclination, 45) << "half a direction is none";
        EXPECT_EQ(atmosphere.current.rainDensity, 0.5f);
        EXPECT_EQ(atmosphere.current.fog1.size(), 1u);
        EXPECT_EQ(atmosphere.current.ambientEntries.at(0).value, 7u);
        // The event at 0.5 seconds has switched the reflection off, and the time of day stands
        // still while the atmosphere is played.
        EXPECT_FALSE(RenderConfig::Get().waterReflection || atmosphere.timeOfDayRuns);

        // Saving in the middle must write the atmosphere from before the cinematic: the time of
        // day runs and there is no rain, although the current rain is 0.5. Both chunk objects
        // share one stream, hence the step back to its start before reading.
        RamStream savedGame;
        Chunky out(savedGame), in(savedGame);
        atmosphere.Write(out);
        savedGame.SetPosition(0);
        const std::unique_ptr<ra::Atmosphere> loaded = ra::Atmosphere::Read(in);
        EXPECT_TRUE(loaded->timeOfDayRuns && loaded->current.rainDensity == 0) << "saved as it really is";

        end();
        // The removal of the light waits in the queue as well; stage.afterFrame does not run for
        // the endings that take no step.
        lights.ProcessPendingLights();
        EXPECT_FALSE(lights.GetLight(handle));
        EXPECT_EQ(device->GetGlobalFloat(KeyOf("postprocess_sepia")), 0);
        EXPECT_EQ(atmosphere.current.sunlightIntensity, 1);
        EXPECT_EQ(atmosphere.current.rainDensity, 0);
        EXPECT_EQ(atmosphere.current.ambient.size(), 9u);
        EXPECT_TRUE(atmosphere.current.fog1.empty() && atmosphere.current.ambientEntries.empty());
        EXPECT_TRUE(RenderConfig::Get().waterReflection && atmosphere.timeOfDayRuns);
    }
    LightManager::Destroy();
}

TEST_F(SurroundingsTest, AnAtmosphereCountsOnlyTheChannelsThatItHas)
{
    AtmosphereStreamInfo air;
    // With 0 the stream picks an id itself, while 77 in the next line is kept as given.
    const int id = air.CreateController(air.FogTowardsStart, 0);
    EXPECT_EQ(air.CreateController(air.SkyRotation, 77), 77);
    // Refused with 0, because the channel already has a controller; the next call is refused
    // because ChannelCount is one past the last channel.
    EXPECT_EQ(air.CreateController(air.SkyRotation, 0), 0);
    EXPECT_EQ(air.CreateController(air.ChannelCount, 0), 0);
    ASSERT_EQ(air.GetControllerCount(), 2u);
    // Controllers are counted in the order of the channels, not of creation: the fog was created
    // first but comes second.
    EXPECT_STREQ(air.GetController(1)->GetName(), "Fog Towards Start");
    EXPECT_EQ(air.DetachController(air.FogTowardsStart), id);
    EXPECT_EQ(air.DetachController(air.FogTowardsStart), 0);
    // With the sky rotation alone left, index 1 is past the end and gives null.
    EXPECT_FALSE(air.GetController(1));
}

TEST_F(SurroundingsTest, EffectsKeepTheirSlotsFollowAndEndWithTheCinematic)
{
    // It loops, so it does not run out by itself after its 1 second while the test is still
    // looking.
    Write("glow", "class = 'FXRingType', Duration = 1, Loop = true");
    stage.player.SetExecutor(EffectStreamInfo::Kind(), std::make_unique<EffectExecutor>(true));
    EffectStreamInfo& info = stage.Add<EffectStreamInfo>();
    // Parameter names are matched without regard to case; elsewhere this one is written fxname.
    info.SetParameter("FXName", "glow");
    Stage::SetPath(info, {{0, 0}, {2, 4}});
    Stage::AddEvent<EventTrigger>(info, info.Triggers, 0.2f);
    // It goes into the same slot as the trigger before and replaces that effect, which is why
    // three triggers leave two objects.
    Stage::AddEvent<EventTrigger>(info, info.Triggers, 0.4f).scale = 3;
    EventTrigger& still = Stage::AddEvent<EventTrigger>(info, info.Triggers, 0.5f);
    still.effectSlot = 1;
    still.follow = false;
    Stage::AddEvent<EventBool>(info, info.Visibility, 1.2f).value = false;

    // Skipping comes first because it leaves no objects behind. After Stop, effects may still be
    // fading and would upset the count of the next round.
    for (const bool isSkipped : {true, false})
    {
        stage.Play();
        stage.Run(1);
        // A copy, so that the effects can still be asked about after the end.
        const auto slots = dynamic_cast<EffectInstance&>(*stage.player.FindInstance(1)).slots;
        ASSERT_EQ(Objects().Count(), 2);
        EXPECT_EQ(slots[0].effect.GetObject()->GetScale(), 3);
        // This one follows the path and is at 2 after 1 second. The other does not follow and
        // stays where it began: at 0.5 seconds the path was at x = 1.
        EXPECT_NEAR(slots[0].effect.GetPosition().x, 2, 0.01f);
        EXPECT_NEAR(slots[1].effect.GetPosition().x, 1, 0.01f);
        EXPECT_TRUE(slots[1].effect.GetObject()->IsVisible());
        // Goes on to 1.3 seconds, past the event at 1.2 that hides the effects.
        stage.Run(0.3f);
        EXPECT_FALSE(slots[1].effect.GetObject()->IsVisible());

        isSkipped ? stage.player.Skip() : stage.player.Stop();
        const FXObject* left = slots[0].effect.GetObject();
        // Skip removes the object at once, whereas Stop leaves it there with a request to stop.
        EXPECT_TRUE(isSkipped ? !left : left && left->IsStopRequested());
    }
}

TEST_F(SurroundingsTest, AMoviePlaysFromEachStartAndIsClosedAtTheEnd)
{
    const TempFolder movies("movies");
    WriteMovie(movies, "");
    ASSERT_TRUE(ra::MovieManager::Initialize());
    stage.cinematic.endTime = 4;
    stage.player.SetExecutor(MovieStreamInfo::Kind(), std::make_unique<MovieExecutor>(*this));
    // The second stream names a file that does not exist, and must neither disturb the first nor
    // fill the log.
    for (const char* name : {"movies:clip.lua", "movies:lost.lua"})
    {
        MovieStreamInfo& info = stage.Add<MovieStreamInfo>();
        info.movie = name;
        Stage::SetCurve(info.GetSlot(info.Opacity), {{0, 0}, {4, 1}});
        Stage::AddEvent<EventMovie>(info, info.Switches, 0.51f).movieValue = info.StartMovie;
        Stage::AddEvent<EventMovie>(info, info.Switches, 1.2f).movieValue = info.StopMovie;
        Stage::AddEvent<EventMovie>(info, info.Switches, 2).movieValue = info.StartMovie;
    }
    stage.Play();
    const auto& instance = dynamic_cast<MovieInstance&>(*stage.player.FindInstance(1));

    // The seconds add up, so the looks are at 0.4, 1.0, 1.5 and 2.5: before the first start, after
    // it, after the stop and after the second start.
    for (const auto& [seconds, isShown] : {std::pair{0.4f, false}, {0.6f, true}, {0.5f, false}, {1, true}})
    {
        stage.Run(seconds);
        ASSERT_EQ(instance.isShown, isShown) << stage.player.GetCurrentTime();
        if (isShown)
        {
            instance.FindMovie()->Render();
            // The clip has run 0.49 seconds since 0.51, or 0.5 since 2. Its frames are 0.1 seconds
            // apart, hence the tolerance.
            EXPECT_NEAR(instance.FindMovie()->GetTime(), 0.5f, 0.11f);
            EXPECT_NEAR(instance.FindMovie()->GetAlpha(), stage.player.GetCurrentTime() / 4, 0.01f);
        }
    }
    // Now at 3.2 seconds; the clip of 1 second that began at 2 ended at 3 without a stop event.
    stage.Run(0.7f);
    EXPECT_FALSE(instance.isShown) << "it has run out";
    // The id is noted while the movie exists, to ask the manager for it afterwards.
    const uint32_t id = instance.FindMovie()->GetId();
    stage.player.Skip();
    EXPECT_FALSE(ra::MovieManager::Instance()->GetMovie(id));
    // The count covers 192 steps, so even one line for each step would break it.
    EXPECT_LT(log.Lines().size(), 10u) << "the lost one is not tried at every step";
    ra::MovieManager::Shutdown();
}

class SoundStreamTest : public SoundTest
{
protected:
    SoundStreamTest()
    {
        Write("groups.lua", "");
        // Five seconds of tone against a cinematic of four: a sound begun within it cannot run out
        // before the end.
        WriteTone("long.wav", 5);
        Start(tonekit::Output::None);
        stage.player.SetExecutor(SoundStreamInfo::Kind(), std::make_unique<SoundExecutor>(true));
        // The sound clock moves by the same step as the player, which keeps both together without
        // any waiting.
        stage.afterFrame = [this](float seconds) { now += seconds; };
    }

    SoundStreamInfo& AddSounds(const char* group)
    {
        SoundStreamInfo& info = stage.Add<SoundStreamInfo>();
        info.groupName = group;
        Stage::SetCurve(info.GetSlot(info.Volume), {{0, 0.25f}});
        return info;
    }

    static EventSound& AddSound(SoundStreamInfo& info, float time)
    {
        EventSound& event = Stage::AddEvent<EventSound>(info, info.Sounds, time);
        event.soundName = "long";
        return event;
    }

    // Goes from the event's index to its id and from there to the container, which must exist by
    // then, as the result is used unchecked. The returned reference keeps the container alive, so
    // a test can still ask it after the end.
    tonekit::ContainerRef FindSound(size_t index)
    {
        const auto& instance = dynamic_cast<SoundInstance&>(*stage.player.FindInstance(1));
        const uint32_t id = instance.GetInfo().GetEvents(0, EventKind::Sound)[index]->id;
        return instance.FindSoundContainer(id)->shared_from_this();
    }

    Stage stage{4};
};

TEST_F(SoundStreamTest, TheMasterSoundStartsOnceAndOnlyOrphansOutliveAnEnd)
{
    SoundStreamInfo& info = AddSounds("nis");
    AddSound(info, 0);
    AddSound(info, 0.5f).orphanFlag = true;
    for (const bool isSkipped : {false, true})
    {
        stage.Play();
        // The container is already there before the first step; finding the same one a second
        // later shows that the sound was not started again.
        const tonekit::ContainerRef master = FindSound(0);
        stage.Run(1);
        EXPECT_EQ(FindSound(0), master);
        // The sound begun at 0 gives 1 here; the one begun at 0.5 would give half of that.
        EXPECT_NEAR(stage.player.GetMasterSoundTime().value(), 1, 0.01f);

        const tonekit::ContainerRef orphan = FindSound(1);
        isSkipped ? stage.player.Skip() : stage.player.Stop();
        EXPECT_FALSE(master->active());
        // An orphan plays on after Stop, but Skip silences it too.
        EXPECT_EQ(orphan->active(), !isSkipped);
    }
}

TEST_F(SoundStreamTest, TheLevelFadesFromFullToTheCurveAndBack)
{
    SoundStreamInfo& info = AddSounds("Music");
    info.SetParameter("FadeIn", "2");
    info.SetParameter("fadeout", "1");
    AddSound(info, 0.5f);
    const auto getLevel = [] {
        return tonekit::Singleton<tonekit::VolumeManager>::instance()->effective("Music");
    };
    stage.Play();
    // Looks at 1, 2.5 and 3.5 seconds. Halfway through the fade of 2 seconds the level is 1 - 0.75
    // / 2 = 0.625, then it is the curve's 0.25, and halfway through the last second it is 0.625
    // again.
    for (const auto& [seconds, level] : {std::pair{1.0f, 0.625f}, {1.5f, 0.25f}, {1, 0.625f}})
    {
        stage.Run(seconds);
        EXPECT_NEAR(getLevel(), level, 0.01f);
    }
    stage.player.Skip();
    // The skip came in the middle of fading out, and the level must still return to full. The
    // track itself is kept.
    EXPECT_EQ(getLevel(), 1);
    EXPECT_STREQ(tonekit::Singleton<tonekit::MusicManager>::instance()->track(), "long");
}

TEST_F(SoundStreamTest, AMovieIsHeardOnlyFromItsStart)
{
    const TempFolder movies("movies");
    WriteMovie(movies, "audio = 'long'");
    // This fixture brings no device, so the test starts one before the movie manager and shuts it
    // down after it.
    StartTestDevice(false, 64, 64);
    ASSERT_TRUE(ra::MovieManager::Initialize());
    struct : ScreenFadeHolder
    {
        ScreenFade* GetScreenFade() override { return nullptr; }
    } noScreen;
    stage.player.SetExecutor(MovieStreamInfo::Kind(), std::make_unique<MovieExecutor>(noScreen));
    MovieStreamInfo& info = stage.Add<MovieStreamInfo>();
    info.movie = "movies:clip.lua";
    Stage::AddEvent<EventMovie>(info, info.Switches, 1).movieValue = info.StartMovie;
    stage.Play();
    // Runs from 0.5 to 1.3 and from 1 to 1.3 meet the start at 1 and are heard. A run from 1.4
    // joins a movie already under way, which is there but has no sound.
    for (const auto& [seconds, isHeard] : {std::pair{0.5f, true}, {1, true}, {1.4f, false}})
    {
        stage.player.SetTime(seconds);
        stage.player.Play();
        stage.Run(seconds < 1 ? 0.8f : 0.3f);
        const ra::Movie* movie = dynamic_cast<MovieInstance&>(*stage.player.FindInstance(1)).FindMovie();
        ASSERT_TRUE(movie);
        EXPECT_EQ(movie->GetSoundContainer() != nullptr, isHeard) << seconds;
    }
    stage.player.Stop();
    ra::MovieManager::Shutdown();
    sp::Device::Shutdown();
}
}
