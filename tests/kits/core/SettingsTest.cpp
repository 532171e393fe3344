/*
 * Tests ConfigFile, which reads and writes ini text, and SystemConfig, which keeps named numbers
 * and tells callbacks of changes. Both work on real files in a temporary folder, which
 * SystemConfig reaches through the "userdata" alias. The settings are shared by the whole program,
 * so the fixture shuts them down after each test.
 */
#include "kits/core/ConfigFile.h"
#include "kits/core/SystemConfig.h"

#include "TempFolder.h"
#include "kits/fault/Utf.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

namespace
{
// The destructor body runs before mFolder is destroyed, so the settings are shut down while their
// folder still exists. The two aliases below give each half its own suite name.
class SettingsTest : public testing::Test
{
protected:
    ~SettingsTest() override { SystemConfig::Shutdown(); }

    TempFolder mFolder{"userdata"};
};

using ConfigFileTest = SettingsTest;
using SystemConfigTest = SettingsTest;

Dictionary::Key Key(const char* name)
{
    return Dictionary::Instance().GetKey(name);
}

// Notes each change as "name old new" and then runs onCall, so a test can change settings or
// callbacks in the middle of a notification.
struct Recorder : SystemConfig::Callback
{
    void OnSettingChanged(Dictionary::Key key, std::uint32_t oldValue, std::uint32_t newValue) override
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

TEST_F(ConfigFileTest, ReadsWhatPeopleWrite)
{
    // The byte order mark, the carriage return and the outer spaces must not end up in a key or
    // value. Quotes keep the spaces inside them, the first of two equal keys wins, and ; or #
    // inside a value belongs to it. The second [global] continues the first.
    mFolder.Write("a.ini", "\xEF\xBB\xBFuserdir = /home/a b \r\n"
                       "; consoleKey = comment\n"
                       "[Global]\n"
                       "consoleKey=`\n"
                       "consoleKey=second\n"
                       "  padded = \"  x  \"\n"
                       "url = http://h/?a=b;c#d\n"
                       "number = -12\n"
                       "word = 12 units\n"
                       "no key here\n"
                       "[other]\n"
                       "[global]\n"
                       "late = yes\n");
    ConfigFile file;
    ASSERT_TRUE(file.Load(mFolder.Path("A.INI")));
    std::string text;
    EXPECT_TRUE(file.GetString("userdir", text));
    EXPECT_EQ(text, "/home/a b");
    // Reading starts in the nameless section before the first heading, and "late" is not there.
    EXPECT_FALSE(file.GetString("late", text));

    file.SetSection("global");
    const std::pair<const char*, const char*> cases[] = {
        {"consoleKEY", "`"}, {"padded", "  x  "}, {"url", "http://h/?a=b;c#d"}, {"late", "yes"}};
    for (const auto& [key, value] : cases)
    {
        EXPECT_TRUE(file.GetString(key, text)) << key;
        EXPECT_EQ(text, value);
    }
    std::int32_t number = 7;
    // A value must be a number as a whole: "12 units" is refused, and the caller's 7 stays.
    EXPECT_FALSE(file.GetInt("word", number));
    EXPECT_FALSE(file.GetInt("missing", number));
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(file.GetInt("number", number));
    EXPECT_EQ(number, -12);
}

TEST_F(ConfigFileTest, SavingKeepsWhatItDoesNotChange)
{
    mFolder.Write("a.ini", "# mine\nfirst = 1\n\n[sound]\nvolume = 3 ; loud\nnonsense\n\n[last]\n");
    ConfigFile file;
    ASSERT_TRUE(file.Load(mFolder.Path("a.ini")));
    file.SetInt("FIRST", 2);
    // The line break is saved as a space, so the value cannot start a section of its own, and
    // quotes are added to keep the outer spaces.
    file.SetString("name", " J\xC3\xBCrgen\n[evil] ");
    file.SetSection("Sound");
    file.SetInt("voices", 64);
    file.SetSection("new");
    file.SetString("empty", "");
    ASSERT_TRUE(file.Save());
    // Changed keys stay in their line but take the new spelling. New keys go to the end of their
    // section, before its blank line, and new sections to the end of the file.
    EXPECT_EQ(mFolder.Read("a.ini"),
              "# mine\nFIRST = 2\nname = \" J\xC3\xBCrgen [evil] \"\n\n[sound]\nvolume = 3 ; loud\n"
              "nonsense\nvoices = 64\n\n[last]\n[new]\nempty = \n");

    ASSERT_TRUE(file.Load(mFolder.Path("a.ini")));
    file.SetSection("");
    // The ü takes two bytes, so " Jü" and its final zero would need five. With four the text is
    // cut before the ü.
    char shortName[4];
    ASSERT_TRUE(file.GetString("name", shortName, sizeof shortName));
    EXPECT_STREQ(shortName, " J"); // no half character
}

TEST_F(ConfigFileTest, AMissingFileIsMadeBySaving)
{
    ConfigFile file;
    // Load fails but keeps the path, so Save can make the file and its folder.
    EXPECT_FALSE(file.Load(mFolder.Path("new/local.ini")));
    file.SetString("PlayerProfile", "Ann");
    EXPECT_TRUE(file.Save());
    EXPECT_EQ(mFolder.Read("new/local.ini"), "PlayerProfile = Ann\n");
    // local.ini is a file by now, so nothing can be made below it.
    EXPECT_FALSE(file.Save(Fault::ToWide(mFolder.Path("new/local.ini/below")).c_str()));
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
    recorder.onCall = [&] {
        // Physics comes last in the list but is already stored when the first callback runs.
        EXPECT_EQ(SystemConfig::GetSetting("Physics"), 3u);
        // Cleared before the nested SetSetting, whose own notification would otherwise run this
        // again.
        recorder.onCall = nullptr;
        SystemConfig::SetSetting(Key("Shadows"), 1);
    };
    SystemConfig::SetSetting({{Key("ObjectScarring"), 1}, {Key("MasterVolume"), 255}, {Key("Physics"), 3}});
    EXPECT_EQ(SystemConfig::GetSetting(Key("OBJECTSCARRING")), 1u);
    // The nested change to Shadows is told before Physics gets its turn. MasterVolume was 255
    // already and is not listened to. 4294967295 is reported as the old value of a setting that
    // had none.
    EXPECT_EQ(recorder.calls, (std::vector<std::string>{"objectScarring 4294967295 1", "Shadows 4294967295 1",
                                                        "Physics 4294967295 3"}));

    recorder.onCall = [&] { SystemConfig::UnregisterCallback(handle); };
    SystemConfig::SetSetting({{Key("Shadows"), 2}, {Key("Physics"), 2}});
    // Three calls from before and one for Shadows: after the callback removes itself, the Physics
    // change of the same batch no longer reaches it.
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
    // The error is in the second line, yet the first must not take effect either: a broken file
    // changes nothing.
    EXPECT_TRUE(recorder.calls.empty());

    EXPECT_TRUE(SystemConfig::Load("userdata:configuration.lua", false));
    EXPECT_EQ(SystemConfig::GetSetting("width"), 1024u);
    // SfxVolume is listened to as well but did not change, so it is not reported.
    EXPECT_EQ(recorder.calls, std::vector<std::string>{"MusicVolume 255 10"});

    mFolder.Write("odd.lua", "sfxvolume = 7.9  ScreenGamma = -1  SpeechVolume = 'loud'  height = 1e300\n");
    EXPECT_TRUE(SystemConfig::Load("userdata:odd.lua", true));
    // 7.9 is cut to 7, -1 does not get into ScreenGamma, and 1e300 is too large for the 32-bit
    // value and leaves height unset.
    EXPECT_EQ(SystemConfig::GetSetting("SfxVolume"), 7u);
    EXPECT_EQ(SystemConfig::GetSetting("ScreenGamma"), 3u);
    EXPECT_EQ(SystemConfig::GetSetting("width"), SystemConfig::NoValue); // set back to the start
    EXPECT_EQ(SystemConfig::GetSetting("height"), SystemConfig::NoValue);
}
