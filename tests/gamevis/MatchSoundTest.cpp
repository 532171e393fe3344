/*
 * Checks what a running match tells the sound system: the weather, the hour and the fighting as
 * global values, and the volumes and music at its end. The sound runs on a clock that the test
 * moves by hand, while the match is run frame by frame.
 */
#include "SeenMatch.h"
#include "kits/tone/Tone.h"
#include "scene/weather/Atmosphere.h"
#include "world/GEWorld.h"

TEST(MatchSound, GoesByWeatherAndFightAndTheMusicOutlastsTheEnd)
{
    using tonekit::ControlSource;
    TestGame::Get();
    const Screen screen;
    double now = 0;
    // The clock reads the local variable by reference, so it has to be taken back before this
    // function ends.
    tonekit::setClock([&now] { return now; });
    tonekit::Setup setup;
    setup.globals = {"Combat", "TimeOfDay", "RainIntensity"};
    ASSERT_TRUE(tonekit::init(setup));
    {
        // The inner block closes the match before the sound system is shut down below.
        SeenMatch match;
        match.Start();
        match.Load();
        match.RunFrame();
        EXPECT_EQ(ControlSource::getGlobal("RainIntensity"), 0);
        EXPECT_EQ(ControlSource::getGlobal("TimeOfDay"), 12);
        EXPECT_EQ(ControlSource::getGlobal("Combat"), 0);

        ASSERT_TRUE(match.game.GetGameWorld()->GetAtmosphere()->Load(
            "Data:Art/Scenarios/Presets/Atmosphere/rain", 0));
        Entity* hurt = match.game.GetLocalPlayer()->GetEntities().front();
        // The loss of a tenth of the health is enough to count as fighting; nobody has to shoot.
        hurt->SetHealth(hurt->GetHealth() * 0.9f);
        match.RunSeconds(3);
        EXPECT_GT(ControlSource::getGlobal("RainIntensity"), 0.5f);
        EXPECT_GT(ControlSource::getGlobal("Combat"), 0.5f);
        // Long enough without harm for the fight to fade to exactly 0.
        match.RunSeconds(20);
        EXPECT_EQ(ControlSource::getGlobal("Combat"), 0);

        const auto* volumes = tonekit::Singleton<tonekit::VolumeManager>::instance();
        match.game.HaltMatch(); // as who gives up against others: the battle's sounds stand still
        match.game.GetWorld()->GetSimManager().SetGameOver();
        // The match is halted, yet frames must still go on, for in them the battle falls silent
        // and the music starts.
        match.RunSeconds(0.5f);
        ASSERT_TRUE(match.game.IsMatchOver());
        EXPECT_EQ(volumes->effective("SFXMaster"), 0);
        EXPECT_EQ(volumes->effective("UI"), 1);

        const auto* music = tonekit::Singleton<tonekit::MusicManager>::instance();
        EXPECT_STREQ(music->track(), "music/defeat");
        // The clock moves here for the first time; it stood at 0 through the whole match. By now
        // the track must have run out, which needs it to have begun.
        now += 60;
        EXPECT_FALSE(music->isPlaying()) << "the music of the end has never begun";
    }
    tonekit::shutdown();
    tonekit::setClock({});
}
