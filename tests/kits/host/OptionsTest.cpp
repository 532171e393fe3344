/*
 * Checks how options are read from a file and how they combine with the program's own command
 * line. Read writes the text to a file, has Options::Setup parse it and deletes it, after which
 * the tests ask for options by name. The options are shared by the whole process, so they are shut
 * down after each test and before each new round of mutation.
 */
#include "kits/host/Options.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/TestHost.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

using namespace Plat;

class OptionsFile : public testing::Test
{
protected:
    void SetUp() override { ResetForTest(); }
    void TearDown() override { Options::Shutdown(); }

    static void Read(const char* text)
    {
        const std::string path = Fault::ToNarrow(File::GetPathUserStorage()) + "options.cfg";
        std::ofstream(path) << text;
        // A switch named here takes no value, so "-Fast window" gives two options instead of fast
        // with the value "window".
        constexpr std::string_view switches[] = {"Fast"};
        ASSERT_TRUE(Options::Setup(path.c_str(), switches));
        // The answers have to come from memory, since the file is gone before the first question.
        std::remove(path.c_str());
    }
};

TEST_F(OptionsFile, KnowsEveryWayToWriteAnOption)
{
    // "-5" after "-offset" is a value although it starts with a dash, while "-name" after "-dev"
    // starts a new option. A # hides the rest of its line, except inside quotes, and words without
    // a dash are options too.
    Read("-Init shell.lua -offset -5 --width=1024 noappwindow # -hidden\n"
         "-dev -name \"Two words\" -text=\"a # b\"\r\n"
         "-Fast window -last");

    const std::pair<const char*, const char*> expected[] = {
        {"init", "shell.lua"}, {"OFFSET", "-5"},  {"width", "1024"}, {"noappwindow", ""}, {"dev", ""},
        {"name", "Two words"}, {"text", "a # b"}, {"last", ""},      {"fast", ""},        {"window", ""}};
    for (const auto& [name, value] : expected)
    {
        EXPECT_TRUE(Options::Exist(name)) << name;
        EXPECT_EQ(Options::Get(name), value) << name;
    }
    EXPECT_FALSE(Options::Exist("hidden"));
    EXPECT_FALSE(Options::Exist("-dev")) << "names are asked for without dashes";
}

TEST_F(OptionsFile, GivesNumbersOnlyForWholeNumbers)
{
    // Refused are text, digits with a letter behind them, a number too large for an int
    // (99999999999 against 2147483647), an empty value and an absent option. The variable keeps
    // its former -5 through all of these.
    Read("-a 12 -b -5 -c abc -d 12x -e 99999999999 -f=");
    int value = 7;
    EXPECT_TRUE(Options::Get("a", value));
    EXPECT_EQ(value, 12);
    EXPECT_TRUE(Options::Get("b", value));
    EXPECT_EQ(value, -5);
    for (const char* name : {"c", "d", "e", "f", "absent"})
    {
        EXPECT_FALSE(Options::Get(name, value)) << name;
    }
    EXPECT_EQ(value, -5);
}

TEST_F(OptionsFile, CutsTextAtAWholeCharacter)
{
    Read("-name Zo\u00eb");
    // In UTF-8 the name takes four bytes, two of them for the last letter, and the terminator
    // needs a fifth. Three bytes of room would split that letter, so it is left out whole. In
    // UTF-16 its three units and the terminator just fit.
    char narrow[4];
    EXPECT_TRUE(Options::Get("name", narrow, sizeof narrow));
    EXPECT_STREQ(narrow, "Zo");
    char16_t wide[4];
    EXPECT_TRUE(Options::Get("name", wide, 4));
    EXPECT_EQ(std::u16string(wide), u"Zo\u00eb");
}

TEST_F(OptionsFile, LosesAgainstTheCommandLine)
{
    // The test program's own command line: gtest_brief is given by whoever starts it, or by this test itself.
    if (!std::getenv("HVN_OPTIONS_CHILD"))
    {
        const std::string exe = std::filesystem::read_symlink("/proc/self/exe");
        const std::string command = "HVN_OPTIONS_CHILD=1 '" + exe +
                                    "' --gtest_filter=OptionsFile.LosesAgainstTheCommandLine --gtest_brief=1 "
                                    "-colour red > /dev/null";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return;
    }
    // The colour is given in both places and the command line wins; "other" stands only in the
    // file and is kept.
    Read("-colour blue -other green");
    EXPECT_EQ(Options::Get("colour"), "red");
    EXPECT_EQ(Options::Get("other"), "green");
}

TEST_F(OptionsFile, AMutatedOneLeavesItsFirstOptionAlone)
{
    const std::string first = "-first 1\n",
                      good = first + "-Init \"a b.lua\" -offset -5 --width=1024 fast # -hidden\n";
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(1000); ++round)
    {
        Options::Shutdown();
        // The size passed is the part to leave untouched, the nine bytes of "-first 1\n". Whatever
        // happens to the text behind it, that option has to read as 1.
        Read(mutator.Mutate(good, first.size()).c_str());
        int number = 0;
        char16_t text[4];
        Options::Get("width", number);
        // The results are ignored because mutated text may hold anything. The short buffer makes
        // long values go through the cutting code.
        Options::Get("init", text, std::size(text));
        EXPECT_EQ(Options::Get("first"), "1");
    }
}
