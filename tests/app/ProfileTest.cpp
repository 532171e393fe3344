/*
 * Creates, selects, renames and reloads player profiles through real files in the user storage
 * folder. The tests write or damage some of those files themselves and then see what the manager
 * makes of them. Selecting a profile gives access to its settings and saved games, and selecting
 * the empty name lets go of it and saves it. What has to survive is therefore read back through a
 * second manager or from the disk.
 */
#include "app/config/PlayerProfileMan.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/core/ConfigFile.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/TestHost.h"
#include "kits/vault/FilePath.h"
#include "tests/net/Lan.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{
class ProfileTest : public testing::Test
{
protected:
    ProfileTest() { Plat::ResetForTest(); }

    // Puts no separator between folder and file, so the storage path has to end with one.
    static std::string Path(const char* file)
    {
        return Fault::ToNarrow(Plat::File::GetPathUserStorage()) + file;
    }

    Fault::TestLog mLog;
};
}

TEST_F(ProfileTest, KeepsNameSettingsAndSavedGames)
{
    const std::u16string name = u"Ænne Müller";
    ConfigFile config;
    {
        PlayerProfileMan profiles;
        EXPECT_TRUE(profiles.CreateProfile(name));
        // Differs from the first name only in case, and also in Æ and Ü, so comparing ASCII
        // letters alone would let it through.
        EXPECT_FALSE(profiles.CreateProfile(u"ænne MÜLLER"));
        EXPECT_FALSE(profiles.SelectProfile(u"somebody", "Halvorn"));
        // The second argument becomes a folder below Savegames, so one that leads out of it has to
        // be refused.
        EXPECT_FALSE(profiles.SelectProfile(name, "../elsewhere"));
        ASSERT_TRUE(profiles.SelectProfile(name, "Halvorn"));
        profiles.GetCurrent()->config.SetNumber("missions", 3);
        std::ofstream(Path("Savegames/Halvorn/a.hvnsav")) << "x";
        EXPECT_EQ(FilePath::GetFileType("Save:a.hvnsav"), FilePlain);
        // Has to come before the empty selection, after which there is no current name to store.
        profiles.StoreProfileName(config);
        EXPECT_TRUE(profiles.SelectProfile(u"", ""));
        EXPECT_EQ(FilePath::GetFileType("Save:a.hvnsav"), FileNone);
    }
    // The first manager is gone, so the 3 can only come from the name in config and the files on
    // disk.
    PlayerProfileMan profiles;
    profiles.LoadCurrentName(config, "Halvorn");
    ASSERT_TRUE(profiles.GetCurrent());
    double missions = 0;
    EXPECT_TRUE(profiles.GetCurrent()->config.GetNumber("missions", missions));
    EXPECT_EQ(missions, 3);
}

TEST_F(ProfileTest, ANewNameTakesUnsavedProgressAlong)
{
    PlayerProfileMan profiles;
    EXPECT_FALSE(profiles.RenameProfile(u"b", "Halvorn"));
    profiles.CreateProfile(u"a");
    profiles.SelectProfile(u"a", "Halvorn");
    profiles.GetCurrent()->config.SetString("rank", "major");
    EXPECT_FALSE(profiles.RenameProfile(u"   ", "Halvorn"));
    // Names are cut to 20 characters, here right after "than" and its space, which stays. The rank
    // was never saved, so it has to be carried over from memory.
    EXPECT_TRUE(profiles.RenameProfile(u"a name of more than twenty letters", "Halvorn"));
    EXPECT_EQ(profiles.GetCurrent()->name, u"a name of more than ");
    EXPECT_FALSE(profiles.IsKnown(u"a"));
    std::string rank;
    EXPECT_TRUE(profiles.GetCurrent()->config.GetString("rank", rank));

    // The file has to go first, since a directory can't be created in its place while it exists.
    // The failed rename must leave the old name current.
    std::filesystem::remove(Path("playername-UTF16.txt"));
    std::filesystem::create_directory(Path("playername-UTF16.txt")); // can't be replaced
    EXPECT_FALSE(profiles.RenameProfile(u"c", "Halvorn"));
    EXPECT_EQ(profiles.GetCurrent()->name, u"a name of more than ");
}

TEST_F(ProfileTest, ReadsOnlyNameFilesInItsOwnForm)
{
    // Only the second case is a name: a little-endian mark, then "ab" in two whole units. The
    // first ends in half a unit and the third is big-endian. The literals are split because the
    // hex escape would swallow the "a", and lengths are given because a zero byte would end the
    // string.
    const std::pair<std::string, int> cases[] = {{"\xFF\xFE"
                                                  "a",
                                                  0},
                                                 {std::string("\xFF\xFE"
                                                              "a\0b\0",
                                                              6),
                                                  1},
                                                 {std::string("\xFE\xFF\0a", 4), 0},
                                                 {"", 0}};
    for (const auto& [bytes, count] : cases)
    {
        // The temporary stream closes at the end of the statement, so the bytes are on disk before
        // the manager reads them.
        std::ofstream(Path("playername-UTF16.txt")) << bytes;
        EXPECT_EQ(PlayerProfileMan().GetProfileCount(), count) << bytes;
    }
}

TEST_F(ProfileTest, RewardsTravelAsTwoLists)
{
    PlayerProfileMan profiles;
    profiles.CreateProfile(u"a");
    profiles.SelectProfile(u"a", "Halvorn");
    Net::Lan lan;
    lan.Start(0);
    EXPECT_TRUE(profiles.GetRewards().empty());
    lan.LogIn(0);
    // The 5 is no string and "gun" belongs to another user's entry, so only "tank" and "hat" may
    // arrive.
    profiles.GetCurrent()->config.RunString(
        Fault::Format(R"(Rewards = { ["%u"] = { "tank", "hat", 5 }, ["1"] = { "gun" } })", lan.User(0)),
        false);
    const std::vector<uint8_t> payload = profiles.GetRewards();
    ByteReader reader(payload);
    std::vector<std::string> rewards, packs;
    EXPECT_TRUE(reader.ReadStringList(rewards) && reader.ReadStringList(packs));
    EXPECT_EQ(rewards, (std::vector<std::string>{"tank", "hat"}));
}

TEST_F(ProfileTest, AFileThatCannotBeReadIsSetAside)
{
    PlayerProfileMan profiles;
    ASSERT_TRUE(profiles.CreateProfile(u"Anton"));
    // The second round finds the first copy still there and has to take the next free name instead
    // of overwriting it.
    for (const char* aside : {"playercfg.lua.damaged", "playercfg.lua.damaged2"})
    {
        // The open brace makes this invalid Lua. Its size is compared after saving, which shows
        // that the player's text was kept and not replaced by fresh settings.
        const std::string damaged = "missions = 3 medals = {";
        std::ofstream(Path("playercfg.lua")) << damaged;
        ASSERT_TRUE(profiles.SelectProfile(u"Anton", "Halvorn"));
        EXPECT_TRUE(profiles.SelectProfile(u"", "")); // saves
        EXPECT_EQ(std::filesystem::file_size(Path(aside)), damaged.size());
        EXPECT_TRUE(mLog.Contains(aside));
    }
}
