#include "tests/kits/vault/TempFolder.h"

#include "match/AmbientAudio.h"

#include <gtest/gtest.h>

TEST(AmbientAudio, IsLookedForFromTheScenarioUpwards)
{
    TempFolder files;
    files.Write("scenarios/sp/storm_AmbientAudio.vesk", "AmbientAudio = { 'ambient/wind', 7 }");
    files.Write("scenarios/sp/broken_AmbientAudio.vesk", "AmbientAudio = {");
    files.Write("scenarios/AmbientAudioDefaultPresets.vesk", "AmbientAudio = { 'ambient/wind' }");
    files.Write("AmbientAudioDefaultPresets.vesk", "too far up");
    const TempAlias data("data", "test", files.path);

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
