/*
 * Tests how an atmosphere is saved, changes over to a preset, is lent to a cinematic and lights
 * the world. Load starts a change, Update carries it on by the seconds given, and `current` holds
 * the values reached. A change that is still under way has to survive both saving and lending.
 * Expected values follow from straight interpolation over the time given to Load.
 */
#include "scene/weather/Atmosphere.h"

#include <gtest/gtest.h>

#include "kits/calc/Vector.h"
#include "kits/fault/TestLog.h"
#include "kits/vault/Chunky.h"
#include "renderanim/light/LightManager.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Mutator.h"

namespace
{
TEST(Atmosphere, SurvivesAFileAndAMutatedOneDoesNoHarm)
{
    ra::Atmosphere weather;
    weather.SetFirstFogGradient({{0, 0x10203040}, {1, 0xFFAABBCC}});
    weather.SetRainDensity(0.5f);
    // Emptied so that "birds" is sure to be entry 0 after reading.
    weather.current.ambientEntries.clear();
    weather.AddAmbientEntry("birds");
    // Read back at index 1, because a new atmosphere already has one preset.
    weather.presets.emplace_back().sunInclination = 12;
    weather.timeOfDay = 18.5f;

    RamStream file;
    {
        Chunky out(file);
        weather.Write(out);
    }
    std::vector<uint8_t> bytes = file.GetData();
    file.SetPosition(0);
    Chunky in(file);
    const std::unique_ptr<ra::Atmosphere> read = ra::Atmosphere::Read(in);
    EXPECT_EQ(read->current.fog1, weather.current.fog1);
    EXPECT_EQ(read->current.rainDensity, 0.5f);
    EXPECT_EQ(read->current.ambientEntries.at(0).name, "birds");
    EXPECT_EQ(read->presets.at(1).sunInclination, 12);
    EXPECT_EQ(read->StateB(), 3);

    // whatever a damaged file promises, it ends with an exception or an atmosphere
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        std::vector<uint8_t> damaged = mutator.Mutate(bytes);
        RamStream stream(damaged);
        Chunky damagedIn(stream);
        try
        {
            // The result is dropped and freed at once. Only standard exceptions are caught, so
            // anything else still fails the test.
            ra::Atmosphere::Read(damagedIn);
        }
        catch (const std::exception&)
        {}
    }
}

TEST(Atmosphere, GoesOverToAPresetWithinItsTime)
{
    Fault::TestLog log;
    TempFolder data;
    const TempAlias alias("data", "test", data.path);
    data.Write("rain.lua", "rainDensity = 1 sunInclination = 5 sunlightColour = 0xFF000000 "
                           "fog1 = { { 0, 0 }, { 'x' }, { 1, 0xFF112233 } }");
    ra::Atmosphere weather;
    const float inclination = weather.current.sunInclination;
    EXPECT_FALSE(weather.Load("data:nothing", 1));
    EXPECT_TRUE(weather.Load("data:rain", 4));
    // Load alone changes nothing yet. After 2 of 4 seconds the rain is at 0.5 and the sun halfway:
    // from 45, say, (45 + 5) / 2 = 25.
    EXPECT_EQ(weather.current.rainDensity, 0);
    weather.Update(2);
    EXPECT_FLOAT_EQ(weather.current.rainDensity, 0.5f);
    EXPECT_FLOAT_EQ(weather.current.sunInclination, (inclination + 5) / 2);
    RamStream file; // saved meanwhile, it is on its way when the world is loaded
    {
        Chunky out(file);
        weather.Write(out);
    }
    file.SetPosition(0);
    Chunky in(file);
    const std::unique_ptr<ra::Atmosphere> read = ra::Atmosphere::Read(in);
    // The copy read back keeps the target and the time left: 0.5 + 1 / 4 = 0.75, and a second
    // later it is done.
    read->Update(1);
    EXPECT_FLOAT_EQ(read->current.rainDensity, 0.75f);
    read->Update(1);
    EXPECT_EQ(read->current.rainDensity, 1);
    // Set with 2 seconds of the change still to go; the step of 3 completes the rain but must
    // leave this value alone.
    weather.SetShadowIntensity(0.1f); // must not be taken back by what still goes on
    weather.Update(3);
    EXPECT_EQ(weather.current.rainDensity, 1);
    EXPECT_EQ(weather.current.shadowIntensity, 0.1f);
    EXPECT_EQ(weather.current.fog1.size(), 2u);
    EXPECT_EQ(weather.StateA(), 3);
    EXPECT_GT(weather.StateC(), 0);

    weather.lightningTrigger = true;
    weather.Update(0.1f);
    weather.Update(0.1f);
    EXPECT_EQ(weather.weather.lightningCounter[0], 1u);
    EXPECT_EQ(weather.weather.lightningCounter[1], 0u) << "the thunder comes later";
    // Triggered again before the first thunder. After the long step both counters are at 2, so
    // neither thunder was lost.
    weather.lightningTrigger = true; // a storm doesn't wait for it
    weather.Update(0.1f);
    weather.Update(5);
    EXPECT_EQ(weather.weather.lightningCounter[0], 2u);
    EXPECT_EQ(weather.weather.lightningCounter[1], 2u);
}

TEST(Atmosphere, GoesOnChangingWhileACinematicHasAnother)
{
    TempFolder data;
    const TempAlias alias("data", "test", data.path);
    data.Write("rain.lua", "rainDensity = 1");
    data.Write("drizzle.lua", "rainDensity = 0.2");
    ra::Atmosphere weather;
    weather.Load("data:rain", 4);
    weather.Update(1);
    // The change stands at 0.25 here. While lent, the setter works on what is shown, and the
    // change goes on unseen to 0.5, which TakeBack brings out.
    weather.Lend();
    weather.SetRainDensity(0);
    weather.Update(1);
    EXPECT_EQ(weather.current.rainDensity, 0);
    weather.TakeBack();
    EXPECT_FLOAT_EQ(weather.current.rainDensity, 0.5f);
    weather.Update(9);
    EXPECT_EQ(weather.current.rainDensity, 1);

    weather.Lend();
    // Loaded while lent, this goes to the atmosphere underneath. Its 2 seconds are over before
    // TakeBack, so 0.2 is reached exactly.
    weather.Load("data:drizzle", 2);
    weather.Update(3);
    weather.TakeBack();
    EXPECT_EQ(weather.current.rainDensity, 0.2f) << "a mission may change it meanwhile";
}

TEST(Atmosphere, LightsTheWorldFromTheSun)
{
    LightManager::Create();
    LightManager& lights = *LightManager::Instance();
    {
        ra::Atmosphere weather;
        weather.SetSunDirection(90, 0);
        weather.Update(0);
        const ra::LightInfo* sun = lights.GetLight(weather.GetSunLight());
        ASSERT_NE(sun, nullptr);
        // A light shines along its own z axis. An inclination of 90 puts the sun overhead, so the
        // turned axis points straight down.
        const Math::Vector3f direction = MathPrim::RotateByQuaternion({0, 0, 1}, sun->orientation);
        EXPECT_LT(Math::Length(direction - Math::Vector3f{0, -1, 0}), 0.001f);

        weather.sunFollowsTimeOfDay = true;
        weather.timeOfDay = 0;
        // No time passes, but the sun is worked out anew from the time of day, here midnight.
        weather.Update(0);
        EXPECT_LT(lights.GetLight(weather.GetSunLight())->colour.x, 0.3f) << "it is night";
    }
    // The removal takes effect only when pending lights are processed; after that no main light is
    // left and the handle is the empty one.
    lights.ProcessPendingLights();
    EXPECT_EQ(lights.FindMainDirectionalLight(), ra::LightHandle());
    LightManager::Destroy();
}
}
