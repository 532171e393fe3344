/*
 * Checks the path functions of fs against literal results: taking a path apart, putting one
 * together, changing one part and bringing different spellings to one. The functions change the
 * string they are given, so some tests carry one path through several calls, and the order of
 * those calls matters.
 */
#include "kits/vault/Path.h"

#include <gtest/gtest.h>

TEST(Path, SplitsSoThatThePartsAreThePath)
{
    struct
    {
        // Only the last dot of the last component starts an extension, so a.b.lua has the name
        // a.b. A leading dot belongs to the name, and a colon behind a slash makes no drive.
        const char *path, *drive, *directory, *name, *extension;
    } cases[] = {
        {"data:art\\fx\\smoke.bfx", "data:", "art\\fx\\", "smoke", ".bfx"},
        {"DATA:/art/a.b.lua", "DATA:", "/art/", "a.b", ".lua"},
        {"data:art/", "data:", "art/", "", ""},
        {"/home/a.b/file", "", "/home/a.b/", "file", ""},
        {"/tmp/x:y.txt", "", "/tmp/", "x:y", ".txt"},
        {".profile", "", "", ".profile", ""},
        {"save:..", "save:", "", "..", ""},
    };
    for (const auto& c : cases)
    {
        fs::PathParts parts;
        ASSERT_TRUE(fs::SplitPath(c.path, parts));
        EXPECT_EQ(parts.drive, c.drive) << c.path;
        EXPECT_EQ(parts.directory, c.directory) << c.path;
        EXPECT_EQ(parts.name, c.name) << c.path;
        EXPECT_EQ(parts.extension, c.extension) << c.path;
        // Colon, separators and dot stay with their parts, so joining needs no knowledge of what
        // stood between them.
        EXPECT_EQ(parts.drive + parts.directory + parts.name + parts.extension, c.path);
    }
    fs::PathParts parts;
    EXPECT_FALSE(fs::SplitPath("", parts));
}

TEST(Path, MakesPathsWithOneOfEachSeparator)
{
    std::string path;
    for (const char* alias : {"data", "data:"})
    {
        for (const char* folder : {"art\\ui", "art\\ui\\", "\\art\\ui\\"})
        {
            for (const char* ext : {"lua", ".lua"})
            {
                ASSERT_TRUE(fs::MakePath(path, alias, folder, "x", ext));
                EXPECT_EQ(path, "data:art\\ui\\x.lua");
            }
        }
    }
    ASSERT_TRUE(fs::MakePath(path, "", "", "x", ""));
    EXPECT_EQ(path, "x");
    // The result would have 5 + 250 + 1 + 4 + 4 = 264 characters; the refusal must leave the old
    // path in place.
    EXPECT_FALSE(fs::MakePath(path, "data", std::string(250, 'f'), "name", "lua"));
    EXPECT_EQ(path, "x");

    std::string folder = "data:";
    EXPECT_TRUE(fs::AppendPath(folder, "art"));
    EXPECT_TRUE(fs::AppendPath(folder, "/fx/"));
    EXPECT_TRUE(fs::AppendPath(folder, "\\x.bfx"));
    EXPECT_EQ(folder, "data:art\\fx/x.bfx");
}

TEST(Path, ChangesOnePart)
{
    std::string path = "data:art/a.b/smoke.bfx";
    EXPECT_TRUE(fs::SetExtension(path, "lua"));
    EXPECT_TRUE(fs::HasExtension(path, ".LUA"));
    EXPECT_TRUE(fs::SetExtension(path, ""));
    EXPECT_EQ(path, "data:art/a.b/smoke");
    EXPECT_TRUE(fs::HasExtension(path, ""));
    EXPECT_TRUE(fs::SetFileName(path, "fire.bfx"));
    EXPECT_TRUE(fs::SetAlias(path, "save"));
    EXPECT_EQ(path, "save:art/a.b/fire.bfx");
    EXPECT_TRUE(fs::SetAlias(path, ""));
    EXPECT_FALSE(fs::HasAlias(path));

    path = "DATA:Art\\UI\\x.tga";
    EXPECT_FALSE(fs::MakeRelative(path, "data:art\\u"));
    EXPECT_TRUE(fs::MakeRelative(path, "data:/art//ui/"));
    EXPECT_EQ(path, "x.tga");
}

TEST(Path, HasOneSpellingForKeys)
{
    struct
    {
        // A .. removes the folder before it. Behind an alias a surplus one stays, so a\..\..\b
        // becomes ..\b, while at a root it vanishes.
        const char *path, *key;
    } cases[] = {
        {"DATA:/Art//UI\\.\\X.tga", "data:art\\ui\\x.tga"},
        {"data:art\\fx\\..\\UI\\", "data:art\\ui\\"},
        {"data:a\\..\\..\\b", "data:..\\b"},
        {"/home/../../etc", "\\etc"},
        {"./x", "x"},
        {"", ""},
    };
    for (const auto& c : cases)
    {
        std::string path = c.path;
        fs::Canonicalize(path);
        EXPECT_EQ(path, c.key) << c.path;
    }
    std::string path = "Data:\\Art//fx/";
    fs::Normalize(path);
    EXPECT_EQ(path, "Data:Art\\fx\\");
}
