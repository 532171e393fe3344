/*
 * Checks the text and the size limit of the log file that Logger keeps in the user's folder.
 * Messages sent through the db functions reach the file between LogFileCreate and LogFileClose,
 * and the tests read it back from disk. Read turns digits into zeros because the times differ from
 * run to run.
 */
#include "kits/host/Logger.h"
#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/TestHost.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

using namespace Plat;

/// A file of the user's folder, with 0 for every digit.
static std::string Read(const char* name)
{
    std::ostringstream stream;
    stream << std::ifstream(Fault::ToNarrow(File::GetPathUserStorage()) + name).rdbuf();
    std::string text = stream.str();
    std::replace_if(
        text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; }, '0');
    return text;
}

TEST(LogFile, HasEveryMessageAndMostlyItsTime)
{
    ResetForTest();
    Fault::TestLog quiet;
    ASSERT_TRUE(Logger::LogFileCreate(u"session.txt"));
    dbTimeStampedTracefAux("GAME -- %d players\n", 2);
    dbTracef("plain");
    dbWarningfAux(dbChannel("ART"), "missing");
    // The file is read while the log is still open, so messages must already have been written
    // out. "2 players" shows as 0 because of the masking, and the message that brought its own
    // "\n" gets no second one.
    EXPECT_EQ(Read("session.txt"), "00:00:00.000 GAME -- 0 players\n"
                                   "plain\n"
                                   "00:00:00.000 missing\n");
    Logger::LogFileClose(0);
    dbTracef("after the end");
    EXPECT_EQ(Read("session.txt").find("after"), std::string::npos);

    EXPECT_FALSE(Logger::LogFileCreate(u"no/such/folder/log.txt"));
}

TEST(LogFile, DoesNotFillTheDisk)
{
    ResetForTest();
    Fault::TestLog quiet;
    ASSERT_TRUE(Logger::LogFileCreate(u"long.txt"));
    const std::string line(1 << 20, 'x');
    for (int i = 0; i < 70; ++i)
    {
        dbTracef("%s", line);
    }
    Logger::LogFileClose(0);
    std::ifstream file(Fault::ToNarrow(File::GetPathUserStorage()) + "long.txt", std::ios::ate);
    // 70 MiB are offered, and less than 66 MiB may reach the disk.
    EXPECT_LT(file.tellg(), 66 << 20);
    // The leading "x\n" proves that the notice follows a completed line, and reading up to the
    // very end proves that nothing comes after it.
    constexpr std::string_view lastLine = "x\nThe log is full.\n";
    std::string end(lastLine.size(), 0);
    file.seekg(-int(end.size()), std::ios::end);
    file.read(end.data(), std::streamsize(end.size()));
    EXPECT_EQ(end, lastLine);
}
