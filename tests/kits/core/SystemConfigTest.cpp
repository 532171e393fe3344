/*
 * Tests the store of named numeric settings: its starting values, its callbacks and its Lua files.
 * Recorder writes down each notification as text, so the tests can compare number, order and
 * values of the calls at once. Initialize must run before the starting values can be read, and the
 * fixture's Shutdown keeps one test's settings from reaching the next.
 */
#include "kits/core/SystemConfig.h"

#include "TempFolder.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

namespace
{
class SystemConfigTest : public testing::Test
{
protected:
    ~SystemConfigTest() override { SystemConfig::Shutdown(); }

    TempFolder mFolder{"userdata"};
};

Dictionary::Key Key(const char* name)
{
    return Dictionary::Instance().GetKey(name);
}

// Notes the call first and runs onCall second, so calls made from within a notification appear in
// the order they happen.
struct Recorder : SystemConfig::Callback
{
    void OnSettingChanged(Dictionary::Key key, uint32_t oldValue, uint32_t newValue) override
    {
        calls.push_back(std::string(Dictionary::Instance().GetString(key)) + " " + std::to_string(oldValue) +
                        " " + std::to_string(newValue));
        if (onCall)
        {
            onCall();
        }
    }

    std::vector<std::string> calls;
    std::function<void()> onCall;
};
}

TEST_F(SystemConfigTest, TellsOfEachChangeOnceAllAreStored)
{
    EXPECT_EQ(SystemConfig::GetSetting("MasterVolume"), SystemConfig::NoValue);
    EXPECT_EQ(SystemConfig::RegisterCallback(nullptr, {}), -1);
    SystemConfig::Initialize();
    EXPECT_EQ(SystemConfig::GetSetting("MasterVolume"), 255u);

    Recorder recorder;
    int handle =
        SystemConfig::RegisterCallback(&recorder, {Key("objectScarring"), Key("Shadows"), Key("Physics")});
    // Runs once, during the first notification, and expects the whole batch to be stored by then.
    // It clears itself before it sets Shadows, which notifies the recorder again.
    recorder.onCall = [&] {
        EXPECT_EQ(SystemConfig::GetSetting("Physics"), 3u);
        recorder.onCall = nullptr;
        SystemConfig::SetSetting(Key("Shadows"), 1);
    };
    SystemConfig::SetSetting({{Key("ObjectScarring"), 1}, {Key("MasterVolume"), 255}, {Key("Physics"), 3}});
    EXPECT_EQ(SystemConfig::GetSetting(Key("OBJECTSCARRING")), 1u);
    // One entry each for the two changes of the batch, with the nested one between them. The names
    // keep the spelling used at registration, though the batch writes "ObjectScarring".
    EXPECT_EQ(recorder.calls, (std::vector<std::string>{"objectScarring 4294967295 1", "Shadows 4294967295 1",
                                                        "Physics 4294967295 3"}));

    // The callback removes itself while the Shadows change is being told, so Physics adds no fifth
    // call.
    recorder.onCall = [&] { SystemConfig::UnregisterCallback(handle); };
    SystemConfig::SetSetting({{Key("Shadows"), 2}, {Key("Physics"), 2}});
    EXPECT_EQ(recorder.calls.size(), 4u);
}

TEST_F(SystemConfigTest, SurvivesBrokenFilesAndItsOwnSaving)
{
    SystemConfig::Initialize();
    SystemConfig::SetSetting({{Key("width"), 1024}, {Key("MusicVolume"), 10}});
    ASSERT_TRUE(SystemConfig::Save("userdata:configuration.lua"));

    SystemConfig::Shutdown();
    SystemConfig::Initialize();
    Recorder recorder;
    SystemConfig::RegisterCallback(&recorder, {Key("MusicVolume"), Key("SfxVolume")});
    mFolder.Write("broken.lua", "MusicVolume = 5\nwidth = = 3\n");
    EXPECT_FALSE(SystemConfig::Load("userdata:broken.lua", false));
    EXPECT_FALSE(SystemConfig::Load("userdata:missing.lua", true));
    // The syntax error in the second line keeps the valid first line from being applied.
    EXPECT_TRUE(recorder.calls.empty());

    EXPECT_TRUE(SystemConfig::Load("userdata:configuration.lua", false));
    EXPECT_EQ(SystemConfig::GetSetting("width"), 1024u);
    // Only real changes are told: MusicVolume goes from its starting 255 to the saved 10,
    // SfxVolume stays the same.
    EXPECT_EQ(recorder.calls, std::vector<std::string>{"MusicVolume 255 10"});

    mFolder.Write("odd.lua", "sfxvolume = 7.9  ScreenGamma = -1  SpeechVolume = "
                             "'loud'  height = 1e300\n");
    // With true, settings that the file does not name lose their values, as width does below.
    EXPECT_TRUE(SystemConfig::Load("userdata:odd.lua", true));
    EXPECT_EQ(SystemConfig::GetSetting("SfxVolume"), 7u);
    EXPECT_EQ(SystemConfig::GetSetting("ScreenGamma"), 3u);
    // set back to the start
    EXPECT_EQ(SystemConfig::GetSetting("width"), SystemConfig::NoValue);
    EXPECT_EQ(SystemConfig::GetSetting("height"), SystemConfig::NoValue);
}
