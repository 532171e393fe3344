/*
 * Takes the sound volumes through load, mission and game over, twice in a row, so that the second
 * load shows that the first match left nothing behind.
 */
#include "match/MatchSound.h"

#include <gtest/gtest.h>

#include "kits/tone/Tone.h"

TEST(MatchSound, OnlyTheLoadScreenIsHeardDuringALoad)
{
    double now = 0;
    tonekit::setClock([&now] { return now; });
    ASSERT_TRUE(tonekit::init({}));
    const auto* volumes = tonekit::Singleton<tonekit::VolumeManager>::instance();
    for (const char* match : {"the first match", "one after another"})
    {
        MatchSound::OnLoadBegins();
        EXPECT_EQ(volumes->effective("LoadScreen"), 1) << match;
        for (const char* group : {"Music", "SFXMaster", "UI"})
        {
            EXPECT_EQ(volumes->effective(group), 0) << group << " in " << match;
        }

        MatchSound::OnMissionBegins();
        for (const char* group : {"Music", "SFXMaster", "UI", "LoadScreen"})
        {
            EXPECT_EQ(volumes->effective(group), 1) << group << " in " << match;
        }

        MatchSound::OnGameOver();
        // Time moves only here, so the volumes above must be right at once.
        now += 10;
    }
    tonekit::shutdown();
    // The clock refers to the local now, so it is replaced before that ends.
    tonekit::setClock({});
}
