/*
 * Runs the mixer on a real output device and in real time, while the game's side changes nearly
 * everything on every frame. Three rounds of start and shutdown also cover the beginning and the
 * end of the feeding thread. The loudness isn't checked, only that sounds get voices and that the
 * streamed one moves on.
 */
#include "SoundTest.h"

using namespace tonekit;

/// Its atomic operations can't be seen.
extern "C" const char* __tsan_default_suppressions()
{
    return "called_from_lib:libopenal.so.1";
}

namespace
{
/// Plays into the void in real time. Read when the first device is opened.
const int sNullDriver = setenv("ALSOFT_DRIVERS", "null", 0);
}

/// The sound card's way, with the thread that feeds long sounds.
TEST_F(SoundTest, TheFeedingThreadAndTheGameGetAlong)
{
    ASSERT_EQ(sNullDriver, 0);
    // Drops the hand-moved clock of the fixture, as here time has to pass by itself.
    setClock({});
    WriteTone("music/march.ogg", 2);
    WriteTone("shot.wav", 0.05);
    for (int round = 0; round < 3; ++round)
    {
        Start(Output::Card, 8);
        MusicManager& music = *Singleton<MusicManager>::instance();
        ASSERT_TRUE(music.play("music/march", 0.1f));
        ContainerRef shot, march;
        ASSERT_TRUE(playStreamed("music/march", march));
        int heard = 0;
        for (int i = 0; i < 60; ++i)
        {
            setThreadFPS(20 + i * 3);
            play("shot", {float(i), 0, 0}, shot);
            shot->setVelocity({1, 0, 0});
            Singleton<Listener>::instance()->setPosition({float(i), 0, 5});
            Singleton<VolumeManager>::instance()->set("Menu", "Music", float(i % 2), 0.01f);
            march->setPause(i % 8 == 0);
            if (i % 20 == 10)
            {
                pauseAllSounds();
            }
            if (i % 20 == 15)
            {
                resumeAllSounds();
            }
            update(0.005f);
            heard = std::max(heard, info().voices);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        EXPECT_GE(heard, 2);
        EXPECT_GT(march->cursorTime(), 100u);
        // Only the second round stops the music first, the others shut down while it may still be
        // playing.
        if (round == 1)
        {
            music.stop(0.1f);
        }
        shutdown();
    }
}
