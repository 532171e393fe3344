// The English texts that the game comes with: every number it asks for, and a place for every argument it
// gives.
#include <filesystem>
#include <map>
#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "tests/support/Folders.h"

namespace
{

// What the program looks up by number, wherever it does so.
constexpr const char* Asked = R"(
280 300 303-304 1081 1254 1272 1300 1304 1309-1312 1400-1401 1410-1431 1450 1500 1607 1609-1610 1690-1693
1700-1704 1750-1757 1760-1764 2750-2751 2810 2850 2852-2857 2900-2905 2913-2915 2918 2920 2922-2923
2926-2933 2937 2939-2942 2962-2964 2966-2972 2975-2979 43301-43303 43306-43307 60832 60835-60837 60852-60853
61100-61103 61121 61150-61153 61155 550001-550003 550010 550012-550013 550029 550031-550034 550037-550040
550042-550043 550046-550047 550100-550116 550118-550119 551000-551009 551012-551028 551030 551040
555003-555006 555010-555011 555013-555016 555020-555024 555026-555031 555035-555038 555040-555045
555047-555051 555053-555057 555059-555063 555120-555123 555130-555131 555150-555151 555153-555155
555159-555161 555163 555170-555177 555300 555400-555407 555410-555425 555430-555435 555440-555447
556000-556006 556008-556009 556100-556108 556110-556113 557000-557004 557006 557008-557011 557018-557021
557025-557029 557031-557033 558000-558010 559000-559003 559007-559017 559022-559023 559028-559030
559032-559033 559036-559041 559044-559055 559058 559060-559061 559063-559065 559071-559076 559078-559080
559082-559085 559087-559129 559132-559135 559140 559142-559144 559212-559224 561000-561013 561250-561254
561256 561259-561261 561500-561509 561755 561757 561774-561777 561780-561782 561784 561790 561797
561800-561804 561851 561900 562040-562048 562051 562053 562060-562061 562070-562071 562110-562111
562120-562123 562130-562133 562150 563100-563102 563110-563115 563120-563121 563130 563140-563142
563150-563156 563160 563162-563164 563170 563180-563183 563190-563195 563201 563210-563214 600839 600847
701034 701037
)";

// How many arguments the program gives; all others get none.
constexpr std::pair<int, const char*> Arguments[] = {
    {1, "1300 1401 1500 1760-1763 2979 550032 550104 555016 555023 555031 555040-555045 555047 555048 "
        "555050 555051 555053-555057 555059-555061 555063 555120 555121 555123 555130 555131 555435 "
        "556000-556004 556006 556008 557003 557006 557009 557019 557028 557029 559002 559003 "
        "559007-559011 559033 559072 559074 559079 559084 559087 559093 559099-559101 559105 559107 559124 "
        "559125 559129 559140 559144 559213 561505 561755 561774-561777 561797 563113-563115 "
        "563150-563152 563160 563181 563183 563210 563212"},
    {2, "1272 1609 2810 2930 2931 61121 551030 551040 555122 559080 559111 561503 561780 561781 561784 "
        "561790 563112 563140 563154 563162 563164"},
    {3, "1254 563141"},
};

// Splits the list at white space, line breaks included, and takes each word as one number or as a
// range that includes both ends. The set merges numbers listed twice. A word that doesn't begin
// with a number makes std::stoi throw, and a range written backwards adds nothing.
std::set<int> ReadNumbers(const char* text)
{
    std::set<int> numbers;
    std::istringstream stream(text);
    for (std::string word; stream >> word;)
    {
        const size_t dash = word.find('-');
        // std::stoi stops at the dash, so "303-304" gives 303 here and 304 from what follows index
        // 3. Without a dash, last equals first and the loop runs once.
        const int first = std::stoi(word);
        const int last = dash == word.npos ? first : std::stoi(word.substr(dash + 1));
        for (int id = first; id <= last; ++id)
        {
            numbers.insert(id);
        }
    }
    return numbers;
}

// The alias must be in place before Setup looks for the texts, and it goes only after Shutdown. As
// a member, the log exists before the constructor's body runs.
class EnglishTexts : public testing::Test
{
protected:
    EnglishTexts()
    {
        const std::filesystem::path data = WrittenDataFolder();
        FilePath::AddAlias("data", "shipped", 0,
                           FilePathHD::Create(data.lexically_normal().string(), 1, false, false));
        Localizer::Setup("english");
    }
    ~EnglishTexts() override
    {
        Localizer::Shutdown();
        FilePath::RemoveAlias("data", "shipped");
    }
    Fault::TestLog mLog;
};

}

TEST_F(EnglishTexts, AreComplete)
{
    for (const int id : ReadNumbers(Asked))
    {
        EXPECT_TRUE(Localizer::HasString(id)) << id;
    }
    // The log is older than Setup, so a complaint made while the files are read counts here too,
    // not just one from the lookups above.
    EXPECT_EQ(mLog.Count(dbChannel("LOC")), 0);
}

TEST_F(EnglishTexts, ShowEveryArgument)
{
    std::map<int, int> counts;
    for (const auto& [count, ids] : Arguments)
    {
        for (const int id : ReadNumbers(ids))
        {
            // An id listed in two rows would keep the count of the later one. Ids in no row get 0
            // below, when counts[id] creates their entry.
            counts[id] = count;
        }
    }
    // No text has more than three arguments, yet four marks are passed, so that a text asking for
    // one too many shows it. The marks differ, which tells the places apart.
    const std::u16string marks[] = {u"<1>", u"<2>", u"<3>", u"<4>"};
    for (const int id : ReadNumbers(Asked))
    {
        std::u16string text;
        EXPECT_TRUE(Localizer::VFormatText(text, id, {marks[0], marks[1], marks[2], marks[3]})) << id;
        for (int i = 0; i < 4; ++i)
        {
            // Checks both directions: text 1254 has three arguments, so it must contain <1>, <2>
            // and <3> but not <4>. A forgotten place fails just as a surplus one does.
            EXPECT_EQ(text.find(marks[i]) != text.npos, i < counts[id]) << id << " and argument " << i + 1;
        }
    }
}

TEST_F(EnglishTexts, SuitTheCodeThatReadsThem)
{
    EXPECT_NE(Localizer::GetString(280), u"disable") << "the input method stays on";
    std::set<std::u16string> commands;
    for (int id = 556100; id <= 556113; ++id)
    {
        // The range has a gap: 556109 is not among the numbers asked for, so it may be absent.
        if (Localizer::HasString(id))
        {
            const std::u16string word = Localizer::GetString(id);
            EXPECT_EQ(word.find(u' '), word.npos) << id;
            // The comparison is exact, so two words that differ only in letter case count as
            // different here.
            EXPECT_TRUE(commands.insert(word).second) << id << " stands for another command already";
        }
    }
    // 32 units hold 31 and the closing zero. The combined text has to fit into the same size as
    // each of its parts, and FormatText returns false if it had to cut.
    char16_t date[32], time[32], both[32];
    EXPECT_TRUE(Localizer::GetLocalizedDate(date, 32) && Localizer::GetLocalizedTime(time, 32));
    EXPECT_TRUE(Localizer::FormatText(both, 32, 61121, date, time)) << "saved games have room for 31 letters";
}
