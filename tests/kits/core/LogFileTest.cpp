/*
 * Tests a log file written line by line and a logger that lists opened paths, reading both back
 * from a temporary "log" folder.
 */
#include "kits/core/LogFile.h"

#include "TempFolder.h"

#include <gtest/gtest.h>

TEST(LogFile, LinesAreOnTheDiskAtOnce)
{
    const TempFolder logs("log");
    LogFile file;
    file.puts("nowhere");
    ASSERT_TRUE(file.Create("Warnings", ".txt"));
    file.puts("-- first --\n");
    file.Write("%s: %d", "count", 3);
    // Read while the file is still open, so nothing may wait in a buffer. The line put before
    // Create is dropped.
    EXPECT_EQ(logs.Read("Warnings.txt"), "-- first --\ncount: 3\n");

    ASSERT_TRUE(file.CreateWithName("Warnings.txt")); // starts anew
    file.puts("again");
    file.Close();
    file.puts("after the end");
    EXPECT_EQ(logs.Read("Warnings.txt"), "again\n");
    EXPECT_FALSE(file.CreateWithName("../outside.txt"));
    EXPECT_EQ(LogFile::MakeFilename("Sound", "txt"), "log:Sound.txt");
}

TEST(FilePathLogger, ListsWhatItsFiltersLetThrough)
{
    const TempFolder logs("log");
    const TempFolder data("data");
    data.Write("a.txt", "a");
    FilePathLogger logger;
    FilePath::AddListener("logger", &logger);
    // With false a path is listed once, with true at each opening. The filters ignore case: "TEST"
    // matches the "test" under which TempFolder adds its alias.
    logger.LogFiles("Data", "TEST", "data.txt", false);
    logger.LogFiles("Data", "other", "other.txt", false);
    logger.LogFiles(nullptr, nullptr, "all.txt", true);
    logger.AddComment("[APP START]");
    for (const char* path : {"data:a.txt", "data:a.txt", "data:missing.txt"})
    {
        FilePath::OpenStream(path, StreamRead);
    }
    FilePath::RemoveListener("logger");

    EXPECT_EQ(logs.Read("data.txt"), "data:a.txt\n");
    EXPECT_EQ(logs.Read("other.txt"), "");
    EXPECT_EQ(logs.Read("all.txt"), "[APP START]\ndata:a.txt\ndata:a.txt\n");
}
