/*
 * Checks which script gives a scenario its ambient sounds, and that damaged scripts can be loaded
 * and started. Both tests write scripts into a temporary folder, reach it through the data alias,
 * call Load with a scenario path and then Start.
 */
#include "tests/kits/vault/TempFolder.h"

#include "match/AmbientAudio.h"

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "tests/support/Mutator.h"

TEST(AmbientAudio, IsLookedForFromTheScenarioUpwards)
{
    TempFolder files;
    files.Write("scenarios/sp/storm_AmbientAudio.vesk", "AmbientAudio = { 'ambient/wind', 7 }");
    files.Write("scenarios/sp/broken_AmbientAudio.vesk", "AmbientAudio = {");
    files.Write("scenarios/AmbientAudioDefaultPresets.vesk", "AmbientAudio = { 'ambient/wind' }");
    files.Write("AmbientAudioDefaultPresets.vesk", "too far up");
    const TempAlias data("data", "test", files.path);

    // The file of broken doesn't parse and calm in mp has none, so both end at the presets in
    // scenarios. For elsewhere nothing is found, because the presets at the top of the alias don't
    // count.
    const std::pair<const char*, AmbientAudio::Source> cases[] = {
        {"data:scenarios\\sp\\storm", AmbientAudio::OfScenario},
        {"data:Scenarios\\SP\\broken", AmbientAudio::Default},
        {"data:scenarios\\mp\\calm", AmbientAudio::Default},
        {"data:elsewhere\\calm", AmbientAudio::None},
        {"calm", AmbientAudio::None},
        {"", AmbientAudio::None},
    };
    AmbientAudio audio;
    for (const auto& [scenario, source] : cases)
    {
        EXPECT_EQ(audio.Load(scenario), source) << scenario;
        audio.Start(); // nothing is heard yet
    }
}

TEST(AmbientAudio, MutatedFilesNameSoundsOrNone)
{
    TempFolder files;
    const TempAlias data("data", "test", files.path);
    const Fault::TestLog log;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        files.Write("scenarios/storm_AmbientAudio.vesk",
                    mutator.MutateText("AmbientAudio = { 'ambient/wind', 'ambient/rain' }"));
        AmbientAudio audio;
        // The source isn't checked, since a mutation may leave the text whole.
        audio.Load("data:scenarios\\storm");
        audio.Start();
    }
}
