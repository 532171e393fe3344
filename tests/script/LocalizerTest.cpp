/*
 * Formats times, numbers and texts through the Lua library "localizer", using a small text file
 * written for the test. The alias must be in place before Setup reads the file.
 */
#include "ScriptState.h"

#include "kits/fault/TestLog.h"
#include "kits/phrase/Localizer.h"
#include "tests/kits/vault/TempFolder.h"

#include <gtest/gtest.h>

TEST(LuaLocalizer, WritesTimesNumbersAndTexts)
{
    Fault::TestLog log;
    TempFolder files;
    // 1254 is the pattern with hours and 1272 the one without: 3725 seconds give 1:02:05, or 02:05
    // when hours are left out.
    files.Write("text/english/all.txt",
                "1254 %1H%:%2M%:%3S%\n1272 %1M%:%2S%\n7 %1A%, %2B% and %3C% of %4D%\n8 Only %1A%\n");
    const TempAlias data("data", "test", files.path);
    Localizer::Setup("english");
    ScriptState script({"localizer"});

    const std::pair<const char*, const char*> answers[] = {
        {"Loc_FormatTime(3725, true, false)", "1:02:05"},
        {"Loc_FormatTime(3725, true, true)", "01:02:05"},
        {"Loc_FormatTime(3725, false, true)", "02:05"},
        {"Loc_FormatTime(65, false, false)", "1:05"},
        {"Loc_FormatText4(7, 'a', 'b', 'c', 5)", "a, b and c of $5"},
        {"Loc_FormatText1(8, LOC('%1A%'))", "Only LOC: %1A%"},
        {"Loc_ConvertNumber(-1500)", "-1500"},
        {"Loc_Empty()", ""},
    };
    for (const auto& [call, text] : answers)
    {
        EXPECT_EQ(script.Ask(std::string("Loc_ToAnsi2(") + call + ")"), text) << call;
    }
    EXPECT_EQ(script.Ask("Loc_ToAnsi(8)"), "Only %1A%");
    // Patterns inside an inserted text are left as they are and are no error. The next call lacks
    // three arguments, which stay blank and cost one line in the log.
    EXPECT_EQ(log.Count(dbChannel("VESK")), 0);

    EXPECT_EQ(script.Ask("Loc_ToAnsi2(Loc_FormatText1(7, 'a'))"), "a,  and  of ");
    EXPECT_EQ(log.Lines(dbChannel("VESK")), std::vector<std::string>{"Error formatting text"});
    Localizer::Shutdown();
}
