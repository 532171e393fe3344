// What "hvn_makedata FOLDER check" tells an author of mistakes in hand-written files.
#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <fstream>

#include "tests/support/Folders.h"

namespace
{
namespace disk = std::filesystem;

// Gives each test its own folder that looks like the demo data, lets it spoil files there, and
// runs the real tool on it. A test calls Write as often as needed and then Check once, which
// leaves the tool's words in told and its exit status in failed.
class CheckedData : public testing::Test
{
protected:
    void SetUp() override
    {
        mFolder = disk::temp_directory_path() / "halvornXXXXXX";
        // mkdtemp replaces the six X in place, so mFolder holds the real name from here on.
        ASSERT_TRUE(mkdtemp(mFolder.data()));
        for (const auto& entry : disk::recursive_directory_iterator(DemoDataFolder()))
        {
            const disk::path copy = mFolder / entry.path().lexically_relative(DemoDataFolder());
            // The iterator names a folder before its contents, so the parent exists when a link is
            // made. Files are only linked, which is why Write mustn't write through them.
            entry.is_directory() ? disk::create_directory(copy), void() : disk::create_symlink(entry, copy);
        }
    }
    // Removes the links themselves and doesn't follow them, so the demo data stays.
    void TearDown() override { disk::remove_all(mFolder); }

    /// Behind what the file holds, if there is one.
    void Write(const std::string& file, const std::string& text) const
    {
        const disk::path path = disk::path(mFolder) / file;
        std::ifstream before(path);
        const std::string content(std::istreambuf_iterator<char>(before), {});
        // The old content has been read by now. Without removing the link first, the stream would
        // open its target and change the demo data itself.
        disk::remove(path);
        std::ofstream(path) << content << (content.empty() ? "" : "\n") << text << '\n';
    }

    void Check()
    {
        // Errors are sent into the same pipe, so told has both streams. Lines longer than the
        // buffer arrive in pieces and are joined again by appending.
        const std::string tool = DemoDataFolder() + "/../src/tools/makedata/hvn_makedata";
        FILE* output = popen((tool + " " + mFolder + " check 2>&1").c_str(), "r");
        ASSERT_TRUE(output);
        std::array<char, 1000> line;
        while (std::fgets(line.data(), line.size(), output))
        {
            told += line.data();
        }
        // Anything but a plain exit with 0 counts as failure, also when the shell can't start the
        // tool.
        failed = pclose(output) != 0;
    }

    std::string told;
    bool failed = false;

private:
    std::string mFolder;
};
}

TEST_F(CheckedData, IsWhole)
{
    // The literal is split because a hex escape takes all hex digits that follow, and the f of
    // "function" would be one.
    Write("Scenarios/SP/marked.vesk", "\xEF\xBB\xBF"
                                      "function Marked() end"); // as some editors save it
    Check();
    EXPECT_FALSE(failed);
    EXPECT_EQ(told, "nothing is missing\n");
}

TEST_F(CheckedData, SyntaxErrorsAreToldFirst)
{
    const char* files[] = {"camera.lua",
                           "terrain.lua",
                           "teamColours.lua",
                           "sysconfig.lua",
                           "Art/Scenarios/Presets/Atmosphere/day.lua",
                           "Sound/VoiceGroups/groups.lua",
                           "Game/physics_globals.lua",
                           "Art/Models/halvorn/tank.abp",
                           "Mods/OstraHvn.module",
                           "Scenarios/SP/m1.vesk"};
    for (const char* file : files)
    {
        // Appended behind valid content, this breaks the syntax of each file, whatever it held.
        Write(file, "size = = 3");
    }
    Check();
    EXPECT_TRUE(failed);
    for (std::string file : files)
    {
        // The tool tells paths with backslashes. The loop variable is a copy, so the table stays
        // as it is.
        std::ranges::replace(file, '/', '\\');
        EXPECT_NE(told.find(file + ":"), told.npos) << file << " in " << told;
    }
    EXPECT_EQ(std::ranges::count(told, '\n'), ptrdiff_t(std::size(files)) + 1) << "nothing follows from them";
}

// All mistakes are made before a single run, so none may hide another. Syntax errors would, as the
// test above shows; hence each script line here can be parsed, and "nil + 1" fails only when it is
// run. Lines for the same file add up, as with hvn.CAMP.
TEST_F(CheckedData, EachMistakeIsNamed)
{
    const struct
    {
        const char *file, *text, *told;
    } mistakes[] = {
        {"camera.lua", "DistMni = 3", "DistMni is unknown, is it 'DistMin'?"},
        {"teamColours.lua", "team_colours = nil + 1", "teamColours.lua:"},
        {"Scenarios/SP/hvn.CAMP", "Missions[2].counteratack = \"m1\"",
         "counteratack is unknown, is it 'counterattack'?"},
        {"Scenarios/SP/hvn.CAMP", "Missions[3].counterattack = \"m7\"",
         "can't find counterattack mission (m7)"},
        {"Scenarios/SP/m2.vesk", "import(\"helpers.vesk\")", "helpers.vesk is missing"},
        {"Scenarios/SP/m3.vesk", "-- import(\"remark.vesk\")", nullptr},
        {"Sound/UI/click.bsc", "group = \"UY\"", "volume group UY is missing"},
        {"Sound/UI/noise.wav", "no sound", "noise.wav"},
        {"Art/UI/textures/badge.tga", "no picture", "badge.tga"},
        {"Text/english/mine.txt", "9001 My tank\n5101 My gun",
         "mine.txt:2: the number 5101 belongs to the text of"},
    };
    for (const auto& mistake : mistakes)
    {
        Write(mistake.file, mistake.text);
    }
    Check();
    EXPECT_TRUE(failed);
    for (const auto& mistake : mistakes)
    {
        // An entry without a message must not be reported: an import in a remark isn't one. The
        // check behind the loop looks for its name.
        if (mistake.told)
        {
            EXPECT_NE(told.find(mistake.told), told.npos) << mistake.told << " in " << told;
        }
    }
    EXPECT_EQ(told.find("remark.vesk"), told.npos);
}
