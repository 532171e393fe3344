/*
 * Checks how names are found regardless of case on a file system that tells cases apart, and how
 * the user's folder is chosen, moved and used. Each test starts after a reset with the one file
 * Data/ART/ui/Button.TGA below mRoot, and expected paths are built on that root. The environment
 * and the current folder belong to the whole process, so tests that change them put them back.
 */
#include "kits/host/File.h"
#include "kits/fault/Utf.h"
#include "kits/host/TestHost.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace Plat;

class Disk : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetForTest();
        // The path ends in a slash, which the tests rely on when they append names directly.
        mRoot = Fault::ToNarrow(File::GetPathUserStorage());
        std::filesystem::create_directories(mRoot + "Data/ART/ui");
        std::ofstream(mRoot + "Data/ART/ui/Button.TGA") << "x";
    }

    std::string mRoot;
};

TEST_F(Disk, FindsNamesInAnyCase)
{
    // Parts that exist take their spelling from the disk, and from the first missing part on the
    // rest stays as asked: "data/Missing/art/x" keeps its small "art". Backslashes become slashes,
    // while doubled and trailing slashes survive.
    const std::pair<const char*, const char*> cases[] = {
        {"Data/ART/ui/Button.TGA", "Data/ART/ui/Button.TGA"}, {"DATA\\Art/ui", "Data/ART/ui"},
        {"data/art/UI/button.tga", "Data/ART/ui/Button.TGA"}, {"data\\art\\New.tga", "Data/ART/New.tga"},
        {"data/Missing/art/x", "Data/Missing/art/x"},         {"data//art/", "Data//ART/"}};
    for (const auto& [asked, found] : cases)
    {
        EXPECT_EQ(File::ResolvePath(mRoot + asked), mRoot + found);
    }
    EXPECT_EQ(File::ResolvePath(Fault::ToWide(mRoot) + u"data"), mRoot + "Data");
}

TEST_F(Disk, PrefersTheNameAsWritten)
{
    std::ofstream(mRoot + "readme") << "small";
    std::ofstream(mRoot + "README") << "LARGE";
    EXPECT_EQ(File::ResolvePath(mRoot + "readme"), mRoot + "readme");
    // "ReadMe" fits both files and equals neither. The answer is README, which comes first in byte
    // order, and must not depend on the order in which the folder lists them.
    EXPECT_EQ(File::ResolvePath(mRoot + "ReadMe"), mRoot + "README") << "then always the same one";
}

TEST_F(Disk, GivesEachUserAPrivateFolder)
{
    // Needed only during Setup: the path is still in force after the variable is gone.
    setenv("XDG_DATA_HOME", (mRoot + "share").c_str(), 1);
    EXPECT_TRUE(File::Setup("Halvorn"));
    unsetenv("XDG_DATA_HOME");
    EXPECT_EQ(File::GetPathUserStorage(), Fault::ToWide(mRoot) + u"share/Halvorn/");
    EXPECT_EQ(std::filesystem::status(mRoot + "share/Halvorn").permissions(),
              std::filesystem::perms::owner_all);
}

TEST_F(Disk, SeesNamesThatCameOrWentThisMoment)
{
    // Changes in such quick succession can leave a folder's time stamp as it was, so a listing
    // remembered by time alone would give stale answers here.
    for (int i = 0; i < 50; ++i)
    {
        const std::string name = "New" + std::to_string(i), asked = "new" + std::to_string(i);
        EXPECT_EQ(File::ResolvePath(mRoot + asked), mRoot + asked);
        std::ofstream(mRoot + name) << "x";
        EXPECT_EQ(File::ResolvePath(mRoot + asked), mRoot + name);
        std::filesystem::rename(mRoot + name, mRoot + "gone");
        EXPECT_EQ(File::ResolvePath(mRoot + asked), mRoot + asked);
    }
}

TEST_F(Disk, MovesTheUsersFolder)
{
    const std::u16string moved = Fault::ToWide(mRoot) + u"else/where";
    ASSERT_TRUE(File::SetPathUserStorage(moved));
    EXPECT_EQ(File::GetPathUserStorage(), moved + u"/");
    EXPECT_TRUE(std::filesystem::is_directory(mRoot + "else/where"));

    char16_t small[8] = u"before";
    // The path does not fit into eight characters, which is reported as failure.
    EXPECT_FALSE(File::GetPathUserStorage(small, 8));

    // A folder cannot be made below a regular file. The failed call has to leave the former path
    // in force.
    EXPECT_FALSE(File::SetPathUserStorage(Fault::ToWide(mRoot) + u"Data/ART/ui/Button.TGA/folder"));
    EXPECT_EQ(File::GetPathUserStorage(), moved + u"/");
}

TEST_F(Disk, RemovesFilesButNoFolders)
{
    EXPECT_TRUE(File::RemoveFile(Fault::ToWide(mRoot) + u"data\\art\\ui\\button.tga"));
    EXPECT_FALSE(std::filesystem::exists(mRoot + "Data/ART/ui/Button.TGA"));
    EXPECT_FALSE(File::RemoveFile(Fault::ToWide(mRoot) + u"data\\art\\ui"));
}

TEST_F(Disk, EntersTheFolderWithTheGamesFiles)
{
    const std::string before = File::GetCurrentFolder();
    std::filesystem::current_path(mRoot);
    // The file is empty, so its name has to be enough for the folder to be accepted, whatever its
    // case.
    std::ofstream(mRoot + "ostrahvn.INI") << "";
    File::EnterFilesRoot();
    EXPECT_EQ(File::GetCurrentFolder(), mRoot);
    std::filesystem::current_path(before);
}
