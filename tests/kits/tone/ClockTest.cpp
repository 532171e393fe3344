/*
 * Runs the sound kit without an output, so time moves only when a test changes the variable now.
 * Containers tell their cursor, in milliseconds, and whether they are active straight from that
 * clock, with no update needed in between. Pausing, volumes and music are global and live from
 * Start to shutdown, while a ContainerRef may outlive them.
 */
#include "SoundTest.h"

using namespace tonekit;

/// What holds without any sound card: cinematics and movies live on it.
class SoundClock : public SoundTest
{
protected:
    // The tests count on these lengths: shot plays once for 2 seconds, and engine is just as long
    // but its description makes it a loop in the group Ambient.
    void SetUp() override
    {
        WriteTone("shot.wav", 2);
        WriteTone("engine.wav", 2);
        Write("engine.bsc", "files = { 'engine.wav' }  loop = true  group = 'Ambient'");
        WriteTone("music/march.wav", 3);
        Start(Output::None);
    }
};

TEST_F(SoundClock, TheCursorFollowsTheClockAloneAndEndsAtNought)
{
    ContainerRef shot, engine;
    ASSERT_TRUE(play("Shot", shot));
    // Sounds are found whatever the case of the name, with or without the extension.
    ASSERT_TRUE(play("ENGINE.bsc", {1, 2, 3}, engine));
    EXPECT_EQ(shot->cursorTime(), 0u);

    now += 1.5;
    EXPECT_EQ(shot->cursorTime(), 1500u);
    shot->setPause(true);
    now += 60;
    // The 60 seconds of the pause do not count for shot, so it goes on from 1500.
    EXPECT_EQ(shot->cursorTime(), 1500u);
    EXPECT_TRUE(shot->active());
    shot->setPause(false);
    now += 0.25;
    EXPECT_EQ(shot->cursorTime(), 1750u);

    now += 0.25;
    // 1.5 + 0.25 + 0.25 reaches the length of 2 seconds, so the sound is over and its cursor back
    // at 0.
    EXPECT_FALSE(shot->active());
    EXPECT_EQ(shot->cursorTime(), 0u);
    // Was not paused: 1.5 + 60 + 0.25 + 0.25 = 62 seconds.
    EXPECT_EQ(engine->cursorTime(), 62000u); // a loop passes its length
    // An update after the end must not bring the sound back.
    update(0.1f);
    EXPECT_FALSE(shot->active());

    EXPECT_TRUE(shot->play());
    now += 0.5;
    EXPECT_EQ(shot->cursorTime(), 500u);
}

TEST_F(SoundClock, EveryWayToEnd)
{
    // A released shot plays out the second it has left of its two. A loop has no end to wait for
    // and is gone after 0.3 seconds.
    const struct
    {
        const char* sound;
        int method;
        double activeFor; // seconds from the call on
    } cases[] = {{"shot", Stop::Now, 0},
                 {"engine", Stop::Now, 0},
                 {"shot", Stop::Release, 1},
                 {"engine", Stop::Release, 0.3}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(std::string(c.sound) + " by " + std::to_string(c.method));
        ContainerRef sound, released;
        ASSERT_TRUE(play(c.sound, sound));
        now += 1;
        // free empties the reference it is given, so a second one is needed to watch the sound.
        released = sound;
        tonekit::free(released, c.method);
        EXPECT_FALSE(released);
        // Looks 0.01 seconds before and after the expected end. For 0 the clock even steps back a
        // little, and the sound must be over regardless.
        now += c.activeFor - 0.01;
        EXPECT_EQ(sound->active(), c.activeFor > 0);
        now += 0.02;
        EXPECT_FALSE(sound->active());
    }
    ContainerRef none;
    // An empty reference is allowed.
    tonekit::free(none);
}

TEST_F(SoundClock, EndingAllSparesLoops)
{
    ContainerRef shot, engine;
    play("shot", shot);
    play("engine", engine);
    endAllSounds();
    EXPECT_FALSE(shot->active());
    EXPECT_TRUE(engine->active());
}

TEST_F(SoundClock, PausingAllSparesOneGroupAndIsNotCounted)
{
    ContainerRef shot, engine, late;
    play("shot", shot);
    play("engine", engine);
    pauseAllSounds(Singleton<VolumeManager>::instance()->groupIndex("ambient"));
    // Pausing twice needs only one resume later, and the group's name may be written in any case.
    pauseAllSounds(Singleton<VolumeManager>::instance()->groupIndex("AMBIENT"));
    EXPECT_TRUE(soundsPaused());
    // A sound started during the pause waits at 0 like the others.
    play("shot", late);
    now += 1;
    EXPECT_EQ(shot->cursorTime(), 0u);
    EXPECT_EQ(late->cursorTime(), 0u);
    EXPECT_EQ(engine->cursorTime(), 1000u);

    late->setPause(true);
    resumeAllSounds();
    EXPECT_FALSE(soundsPaused());
    now += 1;
    EXPECT_EQ(shot->cursorTime(), 1000u);
    EXPECT_EQ(late->cursorTime(), 0u); // its own pause stays
}

TEST_F(SoundClock, MusicCrossFadesAndLoops)
{
    MusicManager& music = *Singleton<MusicManager>::instance();
    WriteTone("music/waltz.wav", 3);
    EXPECT_FALSE(music.play("music/nothing"));
    // Without a name, play takes the track that was precached.
    EXPECT_FALSE(music.play(0.0f, 0.0f)); // nothing was precached
    precache("data:sound/music/waltz.bsc");
    // Precaching an ordinary sound afterwards must not displace the waltz.
    precache("shot");
    EXPECT_TRUE(music.play(0.0f, 0.0f));
    EXPECT_STREQ(music.track(), "data:sound/music/waltz.bsc");
    // Far beyond the track's 3 seconds, so it can only be playing because it loops.
    now += 100;
    EXPECT_TRUE(music.isPlaying());

    EXPECT_TRUE(music.play("Music\\March", 1));
    // A track that is not found leaves the current one playing.
    EXPECT_FALSE(music.play("music/nothing"));
    EXPECT_STREQ(music.track(), "Music\\March");
    music.stop(1, 0.5f);
    // Counts as stopped at once, though the clock has not moved since the call.
    EXPECT_FALSE(music.isPlaying());
    EXPECT_STREQ(music.track(), "");
}

TEST_F(SoundClock, ManySoundsComeAndGoWithoutPilingUp)
{
    // Nobody keeps a reference. With 2 seconds each and a start every 0.1 seconds, about 20 of the
    // 1000 sounds overlap at a time.
    for (int i = 0; i < 1000; ++i)
    {
        EXPECT_TRUE(play("shot"));
        now += 0.1;
    }
    debug().containers = true;
    update(0.1f);
    debug().containers = false;
    EXPECT_EQ(info().voices, 0);
}

TEST_F(SoundClock, WithoutAStartEverythingIsHarmless)
{
    ContainerRef old;
    ASSERT_TRUE(play("engine", old));
    shutdown();
    // A second shutdown must do nothing.
    shutdown();
    // The reference has outlived the sound system; calls on it have to return quietly with false
    // or 0.
    EXPECT_FALSE(old->active());
    EXPECT_EQ(old->cursorTime(), 0u);
    EXPECT_FALSE(old->play());
    old->setVolume(0.5f);
    old->controlSource().setData(0, 1);
    old->stop();

    ContainerRef sound;
    EXPECT_FALSE(initialized());
    EXPECT_FALSE(play("shot") || play("shot", sound) || play("shot", {}, sound) ||
                 playStreamed("shot", sound));
    EXPECT_FALSE(ContainerPool().get("shot"));
    precache("shot");
    precache(dca::Key::INVALID);
    update(1);
    pauseAllSounds();
    EXPECT_FALSE(soundsPaused());
    resumeAllSounds();
    muteAll(false);
    setThreadFPS(60);
    VolumeManager::setMasterVolume(0.5f);
    ControlSource::setGlobal("Combat", 1);
    // The value set without a sound system was dropped, not kept for later.
    EXPECT_EQ(ControlSource::getGlobal("Combat"), 0);
    EXPECT_EQ(Driver::Instance(), nullptr);
    EXPECT_EQ(ChannelManager::m_instance, nullptr);
    EXPECT_FALSE(Singleton<VolumeManager>::valid() || Singleton<MusicManager>::valid() ||
                 Singleton<Listener>::valid());

    Start(Output::None);
    // A reference that failed to get a sound before the restart can be filled now.
    EXPECT_TRUE(play("shot", sound));
    EXPECT_NE(Driver::Instance(), nullptr);
}

TEST_F(SoundClock, LevelsOfAllSourcesMultiply)
{
    VolumeManager& volumes = *Singleton<VolumeManager>::instance();
    const auto expect = [&](float music, float loadScreen, float ambient, float late) {
        EXPECT_FLOAT_EQ(volumes.effective("Music"), music);
        EXPECT_FLOAT_EQ(volumes.effective("loadscreen"), loadScreen);
        EXPECT_FLOAT_EQ(volumes.effective("Ambient"), ambient);
        EXPECT_FLOAT_EQ(volumes.effective("Late"), late);
    };
    // The last argument turns the choice around: this source silences every group except
    // LoadScreen. Menu then halves two groups, so Music is 0 * 0.5 = 0 and LoadScreen 1 * 0.5.
    volumes.set("LoadScreen", "LoadScreen", 0, 0, true);
    volumes.set("Menu", std::vector<std::string>{"Music", "LoadScreen"}, 0.5f);
    volumes.set("LUA", "Late", 1); // a group that nobody knew before
    expect(0, 0.5f, 0, 0);
    // Raises the source's levels to 1 over 2 seconds. Halfway it stands at 0.5, so Music has 0.5 *
    // 0.5 = 0.25; LoadScreen was at 1 already and does not change.
    volumes.setAll("LoadScreen", 1, 2);
    now += 1;
    expect(0.25f, 0.5f, 0.5f, 0.5f);
    now += 1;
    expect(0.5f, 0.5f, 1, 1);

    volumes.set("LUA", "SFXMaster", 0.5f);
    volumes.set("NIS", "Ambient", 0, 0, true);
    VolumeManager::setMasterVolume(0.5f);
    // NIS leaves only Ambient, which also lies under SFXMaster: 0.5 * 0.5 from the master volume =
    // 0.25.
    expect(0, 0, 0.25f, 0);
    EXPECT_EQ(volumes.effective("SFXMaster"), 0);
    // NaN counts as full volume: once NIS is back at 1, Music has just Menu's 0.5, Ambient just
    // SFXMaster's 0.5, and Late 1.
    VolumeManager::setMasterVolume(NAN);
    volumes.setAll("NIS", 1);
    expect(0.5f, 0.5f, 0.5f, 1);
}
