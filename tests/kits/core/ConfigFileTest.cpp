/*
 * Checks reading, changing and saving of settings files in a temporary folder. A file is loaded by
 * path, a section is chosen, and the getters and setters then work on that section until another
 * is chosen; Save writes to the path last given to Load. The later tests are about damage: one
 * kills a process in the middle of saving, another feeds mutated text. Both ask that whatever is
 * on disk afterwards can be loaded and is consistent.
 */
#include "kits/core/ConfigFile.h"

#include "TempFolder.h"
#include "kits/fault/Utf.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

#include <string>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
class ConfigFileTest : public testing::Test
{
protected:
    // gtest builds a new fixture for each test, so no test sees the files of another.
    TempFolder mFolder{"userdata"};
};
}

TEST_F(ConfigFileTest, ReadsWhatPeopleWrite)
{
    // The byte order mark stands directly before the first key and must not become part of its
    // name.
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
    // The file was written as a.ini; the name is found regardless of case.
    ASSERT_TRUE(file.Load(mFolder.Path("A.INI")));
    std::string text;
    EXPECT_TRUE(file.GetString("userdir", text));
    EXPECT_EQ(text, "/home/a b");
    // Until a section is chosen, lookups see only the keys above the first header.
    EXPECT_FALSE(file.GetString("late", text));

    file.SetSection("global");
    // Of two equal keys the first wins, quotes keep the outer blanks, and ; or # inside a value
    // starts no comment. The key "late" is found because sections that differ only in case are
    // joined.
    const std::pair<const char*, const char*> cases[] = {
        {"consoleKEY", "`"}, {"padded", "  x  "}, {"url", "http://h/?a=b;c#d"}, {"late", "yes"}};
    for (const auto& [key, value] : cases)
    {
        EXPECT_TRUE(file.GetString(key, text)) << key;
        EXPECT_EQ(text, value);
    }
    int32_t number = 7;
    EXPECT_FALSE(file.GetInt("word", number));
    EXPECT_FALSE(file.GetInt("missing", number));
    // A failed read leaves the caller's variable alone, so a default can be put there beforehand.
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(file.GetInt("number", number));
    EXPECT_EQ(number, -12);
}

TEST_F(ConfigFileTest, SavingKeepsWhatItDoesNotChange)
{
    mFolder.Write("a.ini", "# mine\nfirst = 1\n\n[sound]\nvolume = 3 ; loud\nnonsense\n\n[last]\n");
    ConfigFile file;
    ASSERT_TRUE(file.Load(mFolder.Path("a.ini")));
    // The existing line is found regardless of case and rewritten with the caller's spelling.
    file.SetInt("FIRST", 2);
    // A line break in a value would let "[evil]" open a section on the next load, so it is saved
    // as a space. The outer blanks make the quotes necessary.
    file.SetString("name", " J\xC3\xBCrgen\n[evil] ");
    file.SetSection("Sound");
    file.SetInt("voices", 64);
    file.SetSection("new");
    file.SetString("empty", "");
    ASSERT_TRUE(file.Save());
    EXPECT_EQ(mFolder.Read("a.ini"),
              "# mine\nFIRST = 2\nname = \" J\xC3\xBCrgen [evil] \"\n\n[sound]\nvolume = 3 ; loud\n"
              "nonsense\nvoices = 64\n\n[last]\n[new]\nempty = \n");

    ASSERT_TRUE(file.Load(mFolder.Path("a.ini")));
    file.SetSection("");
    char shortName[4];
    ASSERT_TRUE(file.GetString("name", shortName, sizeof shortName));
    // Three bytes fit before the terminator: the space, J and half of the two-byte ü, which is
    // therefore left out.
    EXPECT_STREQ(shortName, " J"); // no half character
}

TEST_F(ConfigFileTest, AMissingFileIsMadeBySaving)
{
    ConfigFile file;
    // Load reports the missing file but keeps its path, which Save then uses, making the folder on
    // the way.
    EXPECT_FALSE(file.Load(mFolder.Path("new/local.ini")));
    file.SetString("PlayerProfile", "Ann");
    EXPECT_TRUE(file.Save());
    EXPECT_EQ(mFolder.Read("new/local.ini"), "PlayerProfile = Ann\n");
    // A regular file stands where a folder would be needed, so this cannot succeed.
    EXPECT_FALSE(file.Save(Fault::ToWide(mFolder.Path("new/local.ini/below")).c_str()));
}

TEST_F(ConfigFileTest, IsWholeWheneverTheProgramIsKilled)
{
    const std::string path = mFolder.Path("local.ini");
    ConfigFile file;
    file.Load(path);
    // Every key gets the same number in a round, so a file mixed from two rounds shows itself by
    // unequal values.
    const auto save = [&](int round) {
        for (int key = 0; key < 300; ++key)
        {
            file.SetInt(std::to_string(key), round);
        }
        return file.Save();
    };
    ASSERT_TRUE(save(0));
    for (int kill = 0; kill < 20; ++kill)
    {
        int saved[2];
        ASSERT_EQ(pipe(saved), 0);
        const pid_t child = fork();
        if (child == 0)
        {
            for (int round = 1;; ++round)
            {
                // The byte sent after each save tells the parent that a complete round is on disk.
                save(round);
                (void)!write(saved[1], "", 1);
            }
        }
        char mark;
        // Waiting for the first byte guarantees that round 1 was saved, which is why the value
        // below must be above 0.
        ASSERT_EQ(read(saved[0], &mark, 1), 1);
        usleep(static_cast<useconds_t>(531 * kill)); // somewhere in a later round
        ::kill(child, SIGKILL);
        // The child must be gone before the file is read, or it could still be writing.
        waitpid(child, nullptr, 0);

        ASSERT_TRUE(file.Load(path));
        int32_t first = -1;
        // The two defaults differ, so two missing keys cannot pass as equal.
        int32_t last = -2;
        EXPECT_TRUE(file.GetInt("0", first));
        EXPECT_TRUE(file.GetInt("299", last));
        EXPECT_GT(first, 0);
        ASSERT_EQ(first, last);
        close(saved[0]);
        close(saved[1]);
    }
}

TEST_F(ConfigFileTest, AMutatedFileTakesNewValuesAndKeepsThem)
{
    const std::string good =
        "\xEF\xBB\xBFuserdir = /home/a b \r\n; remark\n[global]\nkey=`\n  padded = \"  x  \"\n"
        "[sound]\nvolume = 100\n";
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        mFolder.Write("a.ini", round % 2 ? mutator.Mutate(good) : mutator.MutateText(good));
        ConfigFile file, again;
        // The result is ignored because mutated text may be refused; setting and saving a value
        // has to work either way.
        file.Load(mFolder.Path("a.ini"));
        // Deliberately short, so that mutated values are also cut to fit.
        char text[4];
        file.SetSection("global");
        file.GetString("padded", text, sizeof text);
        file.SetSection("sound");
        int32_t volume = 0;
        file.GetInt("volume", volume);
        file.SetInt("volume", 7);
        ASSERT_TRUE(file.Save() && again.Load(mFolder.Path("a.ini")));
        again.SetSection("sound");
        EXPECT_TRUE(again.GetInt("volume", volume) && volume == 7) << mFolder.Read("a.ini");
    }
}
