/*
 * Judges sounds by the samples that the mixer renders into memory. Each test writes its tones,
 * starts the memory output, changes something and calls Listen, which moves the clock on and
 * measures the last 0.2 seconds of the time it lets pass. Whatever comes before that window gives
 * a change time to settle. Loudness is mostly compared with an earlier measurement in the same
 * test, and where several sounds play at once their frequencies tell them apart.
 */
#include "SoundTest.h"

using namespace tonekit;

/// What comes out of the loudspeakers.
class SoundHearing : public SoundTest
{};

TEST_F(SoundHearing, VolumeIsTheProductOfAllThatHaveASay)
{
    WriteTone("engine.wav", 1, 441, 2);
    Write("engine.bsc",
          "files = {'engine.wav'} loop = true volume = 0.5 group = 'Ambient'"
          "channels = { {'Health', 'volume', {0,1, 100,0}}, {'combat', 'volume', {0,1, 1,0.5}} }");
    Start(Output::Memory);
    ContainerRef engine;
    ASSERT_TRUE(play("engine", engine));
    const double half = Listen(0.5).left;
    EXPECT_NEAR(half, 0.5, 0.02);

    // The share is relative to the first measurement, which already contains the script's volume
    // of 0.5.
    const auto expect = [&](double share, const char* what) {
        const Heard heard = Listen(0.5);
        EXPECT_NEAR(heard.left, half * share, 0.01) << what;
        EXPECT_NEAR(heard.right, half * share, 0.01) << what;
    };
    engine->setVolume(0.5f);
    expect(0.5, "its own volume");
    engine->setVolume(1);
    Singleton<VolumeManager>::instance()->set("Menu", "SFXMaster", 0.5f);
    expect(0.5, "the group above");
    // The fade from 0.5 to 1 takes a second. Listen measures from 0.3 to 0.5 seconds, where the
    // volume goes from 0.65 to 0.75, 0.7 on average.
    Singleton<VolumeManager>::instance()->setAll("Menu", 1, 1);
    expect(0.7, "a fade under way");
    Listen(0.5);
    expect(1, "its end");
    // The curve falls from 1 at 0 to 0 at 100, so 75 leaves a quarter.
    engine->controlSource().setData(0, 75);
    expect(0.25, "a channel");
    // Takes Health back to full volume, so that the next value comes from Combat alone. That one
    // stays set and explains the 0.5 after the pause.
    engine->controlSource().setData(0, 0);
    ControlSource::setGlobal("Combat", 1);
    expect(0.5, "a channel of all sounds");
    muteAll(true);
    expect(0, "mute");
    muteAll(false);
    pauseAllSounds();
    expect(0, "pause");
    resumeAllSounds();
    expect(0.5, "and back");
    engine->stop(Stop::Release);
    expect(0, "released");
}

TEST_F(SoundHearing, AtAnotherPitchTheRestOfTheFileIsPlayed)
{
    WriteTone("siren.wav", 2);
    Write("siren.bsc", "files = {'siren.wav'} channels = { {'Speed', 'pitch', {0,1, 1,2}} }");
    Start(Output::Memory);
    ContainerRef siren;
    ASSERT_TRUE(play("siren", siren));
    Listen(1);
    // One of two seconds is left, and at double pitch it lasts half a second. The sound is thus
    // still active after 0.4 seconds and over after 0.6.
    siren->controlSource().setData(0, 1);
    Listen(0.4);
    EXPECT_TRUE(siren->active());
    Listen(0.2);
    EXPECT_FALSE(siren->active());
}

TEST_F(SoundHearing, SoundsOfTheWorldComeFromTheirPlace)
{
    WriteTone("engine.wav", 1, 441, 2);
    Write("engine.bsc", "files = {'engine.wav'} loop = true near = 10 far = 110");
    Start(Output::Memory);
    Listener& ears = *Singleton<Listener>::instance();
    ears.setPosition({100, 0, 100});
    ears.setOrientation({0, 0, 1}, {0, 1, 0});
    ContainerRef engine;
    // Ten units from the ears, which is exactly near, so the sound has its full volume.
    ASSERT_TRUE(play("engine", {110, 0, 100}, engine));

    Heard heard = Listen(0.5);
    // Both ears taken together, so that the value depends on the distance and not on the
    // direction.
    const double near = std::hypot(heard.left, heard.right);
    EXPECT_GT(heard.right, heard.left * 2);
    EXPECT_TRUE(engine->move({90, 0, 100}, {0, 0, 0}));
    heard = Listen(0.5);
    EXPECT_GT(heard.left, heard.right * 2);
    // Nothing but the listener turns round, and the sound changes sides.
    ears.setOrientation({0, 0, -1}, {0, 1, 0});
    heard = Listen(0.5);
    EXPECT_GT(heard.right, heard.left * 2);

    // The distance is 60, and (110 - 60) / (110 - 10) gives 0.5.
    engine->setPosition({40, 0, 100}); // in the middle between near and far
    heard = Listen(0.5);
    EXPECT_NEAR(std::hypot(heard.left, heard.right), near * 0.5, 0.02);
    // At a distance of 200, beyond far, the sound is silent and also gives up its voice. It gets
    // one again when it returns.
    engine->setPosition({-100, 0, 100});
    EXPECT_EQ(Listen(0.5).left, 0);
    EXPECT_EQ(ChannelManager::m_instance->voices(), 0);
    engine->setPosition({NAN, 0, 0}); // stays where it was
    engine->setPosition({90, 0, 100});
    EXPECT_GT(Listen(0.5).right, 0.1);
}

TEST_F(SoundHearing, TheMostImportantAndNearestGetTheVoices)
{
    const struct
    {
        const char *name, *priority;
        double frequency;
        float distance;
    } sounds[] = {{"near", "5", 400, 10}, {"far", "5", 600, 50}, {"horn", "6", 900, 60}};
    for (const auto& sound : sounds)
    {
        WriteTone(std::string(sound.name) + ".wav", 1, sound.frequency);
        Write(std::string(sound.name) + ".bsc",
              std::string("files = {'") + sound.name + ".wav'} loop = true priority = " + sound.priority);
    }
    // Two voices for three loops, so one of them has to go unheard.
    Start(Output::Memory, 2);
    ContainerRef playing[3];
    const auto expect = [&](bool near, bool far, bool horn) {
        Listen(0.4);
        // The 0.2 seconds kept by Listen hold 80, 120 and 180 whole waves of the three tones, so
        // none of them leaks into the measure of another.
        const bool heard[] = {GetStrength(400) > 0.05, GetStrength(600) > 0.05, GetStrength(900) > 0.05};
        EXPECT_EQ(heard[0], near);
        EXPECT_EQ(heard[1], far);
        EXPECT_EQ(heard[2], horn);
    };
    // The far sound starts first and has to yield later, which shows that age doesn't keep a
    // voice. The horn is the most distant but wins by its priority.
    for (int i : {1, 0, 2})
    {
        ASSERT_TRUE(play(sounds[i].name, {0, 0, sounds[i].distance}, playing[i]));
    }
    expect(true, false, true);
    EXPECT_GT(playing[1]->cursorTime(), 300u); // goes on unheard
    tonekit::free(playing[2]);
    expect(true, true, false);
    playing[0]->setPosition({0, 0, 500});
    expect(false, true, false);
}

TEST_F(SoundHearing, LongFilesAreReadWhileTheyPlay)
{
    // 11 s hold a whole number of waves, so that a seam that isn't clean shows as noise.
    WriteTone("long.ogg", 11, 441);
    Write("loop.bsc", "files = {'long.ogg'} loop = true stream = true");
    Start(Output::Memory);
    ContainerRef once, loop;
    ASSERT_TRUE(play("long", once));
    EXPECT_NEAR(once->blueprint()->length(), 11, 0.01);
    const double level = Listen(10.5).left;
    EXPECT_GT(level, 0.5);
    // The file ends after 11 seconds, and the last part of this second lies behind that.
    EXPECT_NEAR(Listen(1).left, 0, 0.01);

    ASSERT_TRUE(playStreamed("loop", loop));
    // 25 seconds take the loop past its end twice.
    for (int i = 0; i < 25; ++i)
    {
        EXPECT_NEAR(Listen(1).left, level, 0.02) << "second " << i;
    }
    loop->setPause(true);
    EXPECT_EQ(Listen(1).left, 0);
    loop->setPause(false);
    EXPECT_NEAR(Listen(1).left, level, 0.02);
}

TEST_F(SoundHearing, NothingClicks)
{
    WriteTone("hum.wav", 1, 100);
    Write("hum.bsc", "files = {'hum.wav'} loop = true volume = 0.5");
    Start(Output::Memory);
    ContainerRef hum;
    ASSERT_TRUE(play("hum", hum));
    Listen(0.2);
    // A click is a jump between neighbouring samples. At 100 Hz the wave itself moves by at most
    // 0.014 of its height per sample, while a cut at its peak would jump by the whole height.
    const auto getBiggestStep = [this] {
        float step = 0;
        for (size_t i = 1; i < mLast.size(); ++i)
        {
            step = std::max(step, std::abs(mLast[i] - mLast[i - 1]));
        }
        return step;
    };
    const float ofTheWave = getBiggestStep();
    hum->setPause(true);
    now += 0.0025; // where the wave is highest
    // Listen keeps just the last 0.2 seconds, so a longer call would lose the moment of the
    // change.
    Listen(0.2);
    EXPECT_LT(getBiggestStep(), ofTheWave * 2);
    hum->setPause(false);
    Listen(0.2);
    EXPECT_LT(getBiggestStep(), ofTheWave * 2);
    hum->stop();
    Listen(0.2);
    EXPECT_LT(getBiggestStep(), ofTheWave * 2);
    EXPECT_EQ(mLast.back(), 0);
}
