#include "kits/host/Logger.h"
#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/TestHost.h"

#include <gtest/gtest.h>

#include <fstream>
#include <regex>
#include <sstream>

using namespace Plat;

static std::string Read(const char* name)
{
    std::ostringstream text;
    text << std::ifstream(Fault::ToNarrow(File::GetPathUserStorage()) + name).rdbuf();
    return text.str();
}

TEST(LogFile, HasEveryMessageAndMostlyItsTime)
{
    ResetForTest();
    Fault::TestLog quiet;
    ASSERT_TRUE(Logger::LogFileCreate(u"session.txt"));
    dbTimeStampedTracefAux("GAME -- %d players\n", 2);
    dbTracef("plain");
    dbWarningfAux(dbChannel("ART"), "missing");
    EXPECT_TRUE(
        std::regex_match(Read("session.txt"), std::regex("\\d\\d:\\d\\d:\\d\\d\\.\\d{3} GAME -- 2 players\n"
                                                         "plain\n"
                                                         "\\d\\d:\\d\\d:\\d\\d\\.\\d{3} missing\n")))
        << Read("session.txt");
    Logger::LogFileClose(0);
    dbTracef("after the end");
    EXPECT_EQ(Read("session.txt").find("after"), std::string::npos);

    EXPECT_FALSE(Logger::LogFileCreate(u"no/such/folder/log.txt"));
}
