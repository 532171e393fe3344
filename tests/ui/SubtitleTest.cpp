/*
 * Loads subtitle tracks from small Lua files in a temporary folder and checks which text is shown
 * at a given time and how many entries survive a faulty file. Entry builds the Lua text of one
 * subtitle that lasts two seconds.
 */
#include "ui/SubtitleTrack.h"

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "tests/kits/core/TempFolder.h"

static std::string Entry(const char* text, float start)
{
    return "{ LocID = '" + std::string(text) + "', StartTime = " + std::to_string(start) +
           ", Length = 2, PositionX = 0, PositionY = 0 }, ";
}

TEST(Subtitles, ComeInTheOrderOfTime)
{
    const TempFolder folder("movies");
    folder.Write("film.lua", "Subtitles = { " + Entry("later", 4) + Entry("first", 1) + "}");
    SubtitleTrack track;
    track.Load("film.lua");
    // A subtitle includes its start and excludes its end: "first" covers 1 up to but not including
    // 3. The file names "later" first, so the order must come from the times.
    const std::pair<float, const char16_t*> expected[] = {{0.9f, u""},   {1, u"first"},    {3, u""},
                                                          {4, u"later"}, {5.9f, u"later"}, {6, u""}};
    for (const auto& [time, text] : expected)
    {
        EXPECT_EQ(track.GetText(time).str(), text) << time;
    }
}

TEST(Subtitles, BrokenFilesGiveWhatStandsBeforeTheFault)
{
    const TempFolder folder("movies");
    // The second entry lacks its times. Loading stops there and keeps the one before it, so
    // "never" is lost although it is well formed.
    folder.Write("half.lua",
                 "Subtitles = { " + Entry("first", 1) + "{ LocID = 'x' }, " + Entry("never", 4) + "}");
    folder.Write("none.lua", "Titles = {}");
    const Fault::TestLog log;
    const std::pair<const char*, size_t> expected[] = {
        {"half.lua", 1}, {"none.lua", 0}, {"missing.lua", 0}, {"", 0}};
    for (const auto& [file, count] : expected)
    {
        SubtitleTrack track;
        track.Load(file);
        EXPECT_EQ(track.GetEntries().size(), count) << file;
    }
    EXPECT_TRUE(log.Contains("Unable to load data in timing file half.lua"));
    EXPECT_TRUE(log.Contains("Unable to load data in timing file none.lua"));
}
