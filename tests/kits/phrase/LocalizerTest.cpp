/*
 * Runs the Localizer on small text files in a temporary folder, and its formatting functions on
 * patterns given directly. The fixture writes the files but keeps them out of sight until a test
 * calls ShowFiles, so that lookups before and after can be compared. From there the tests follow a
 * text from the files through language, fallback and added folders to the filled and possibly cut
 * result. The last test sends mutated files through TextFile and formats what is left of them.
 */
#include "kits/phrase/Localizer.h"

#include <filesystem>
#include <fstream>

#include <unistd.h>

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/host/Time.h"
#include "kits/phrase/TextFile.h"
#include "kits/vault/FilePath.h"
#include "tests/support/Mutator.h"

namespace disk = std::filesystem;

namespace
{

constexpr uint32_t Channel = dbChannel("LOC");

/// A data folder with texts, that the alias "data" shows only when asked.
class LocalizerFiles : public testing::Test
{
protected:
    // The process id in the name keeps test processes that run at the same time out of each
    // other's folder.
    LocalizerFiles() : mFolder(disk::temp_directory_path() / ("phrase-test-" + std::to_string(getpid())))
    {
        // Holds a byte order mark, a remark, both kinds of line end, escapes and a blank line. "no
        // id" is the sixth line, remark and blank line included, hence the "a.txt(6)" expected in
        // the log.
        Write("english/a.txt", "\xEF\xBB\xBF# remark\n300 Ready\r\n301 Line\\nbreak \\\\ %1NAME%\n302 "
                               "Old\n\nno id\n1081 Start\n");
        Write("english/b.txt", "302 New\n303 English only\n");
        Write("german/a.txt", "300 Bereit\ndecimal ,\ndate %d.%m.%y\ntime %I:%M %p\n");
        // Drops what an earlier test in this process may have loaded, since the Localizer's state
        // is shared.
        Localizer::Shutdown();
    }

    ~LocalizerFiles() override
    {
        Localizer::Shutdown();
        FilePath::RemoveAlias("data", "test");
        disk::remove_all(mFolder);
    }

    void Write(const std::string& name, std::string_view text)
    {
        const disk::path path = mFolder / "Text" / name;
        disk::create_directories(path.parent_path());
        // Binary mode keeps the bytes as given, above all the "\r\n".
        std::ofstream(path, std::ios::binary) << text;
    }

    void ShowFiles()
    {
        FilePath::AddAlias("data", "test", 0, FilePathHD::Create(mFolder.string(), 0, false, false));
    }

    Fault::TestLog mLog;
    disk::path mFolder;
};

std::u16string Fill(std::u16string_view pattern, Localizer::Args args, bool expected = true)
{
    // Starts with a text of its own, so that a result which was appended instead of replaced would
    // show.
    std::u16string out = u"old";
    EXPECT_EQ(Localizer::VFormatText(out, pattern, args), expected);
    return out;
}

}

TEST_F(LocalizerFiles, ReadsOnceTheFilesAreThere)
{
    EXPECT_TRUE(Localizer::Setup("english"));
    // Kept across the reload to show that a LocString handed out earlier doesn't change: it still
    // reads "$300" when a new lookup gives "Ready".
    const LocString early = Localizer::GetString(300);
    EXPECT_EQ(early, u"$300");
    EXPECT_EQ(early.GetKey(), -1);
    ShowFiles();
    Localizer::ResReload();
    EXPECT_EQ(Localizer::GetString(300), u"Ready");
    EXPECT_EQ(Localizer::GetString(300).GetKey(), 300);
    EXPECT_EQ(early, u"$300");
    EXPECT_EQ(Localizer::GetString(302), u"New") << "the last line wins";
    EXPECT_TRUE(mLog.Contains("a.txt(6)")) << "the line without a number";
}

TEST_F(LocalizerFiles, TakesFromEnglishWhatALanguageLacks)
{
    ShowFiles();
    Localizer::Setup("german");
    EXPECT_EQ(Localizer::GetString(300), u"Bereit");
    EXPECT_EQ(Localizer::GetString(303), u"English only");
    // The comma comes from the line "decimal ," in the German file.
    EXPECT_EQ(Localizer::Number(-2.345, 2), u"-2,35");
    EXPECT_EQ(mLog.Count(Channel), 1); // only the line without a number

    // A language without files is no failure: Setup returns true, the texts are English, and the
    // log names the language.
    EXPECT_TRUE(Localizer::Setup("../klingon"));
    EXPECT_EQ(Localizer::GetString(300), u"Ready");
    EXPECT_TRUE(mLog.Contains("klingon"));
}

TEST_F(LocalizerFiles, LaterFoldersWin)
{
    ShowFiles();
    Write("mod/english/mod.txt", "300 Modded\n5001 Campaign\n");
    Localizer::AddFolder("data:Text\\mod");
    // Setup was never called in this test, so the lookup itself has the texts read, in English.
    EXPECT_EQ(Localizer::GetString(300), u"Modded");
    EXPECT_TRUE(Localizer::HasString(5001));
    Localizer::RemoveFolder("data:Text\\mod");
    EXPECT_EQ(Localizer::GetString(300), u"Ready");
    EXPECT_FALSE(Localizer::HasString(5001));
}

TEST_F(LocalizerFiles, ShowsWhatIsMissing)
{
    ShowFiles();
    mLog.Clear();
    EXPECT_EQ(Localizer::GetString(-1), u"$-1");
    mLog.Clear();
    EXPECT_EQ(Localizer::GetString(77), u"$77");
    // A text that is missing shows its number and then the arguments, each after a space. The null
    // one is empty, which leaves two spaces before the 5.
    EXPECT_EQ(Localizer::FormatText(77, u"Anna", nullptr, u"5"), u"$77 Anna  5");
    // Two lookups of 77 make one message: a missing text is reported only the first time.
    EXPECT_EQ(mLog.Count(Channel), 1);
    EXPECT_EQ(Localizer::GetString(77, u"instead"), u"instead");
    Localizer::SetDebugMode(true);
    EXPECT_EQ(Localizer::GetString(300), u"[300] Ready");
}

TEST_F(LocalizerFiles, ConvertsKeys)
{
    ShowFiles();
    // Only a "$" followed by nothing but digits is a key. The last number with a "$" is too large
    // for an int and stays as it is.
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"$1081", u"Start"}, {u"$", u"$"}, {u"$12x", u"$12x"}, {u"$99999999999", u"$99999999999"},
        {u"plain", u"plain"}, {u"", u""},
    };
    for (const auto& [key, text] : cases)
    {
        EXPECT_EQ(Localizer::ConvertLocIDToString(key), text);
    }
}

TEST_F(LocalizerFiles, WritesDateAndTime)
{
    struct Evening : Plat::Time::Clock
    {
        int64_t MonotonicMicroseconds() override { return 0; }
        // 1,234,567,890 seconds after the start of 1970 is 13 February 2009, 23:31:30 UTC. The
        // time zone is set below because the result is local time.
        int64_t UnixMicroseconds() override { return 1'234'567'890'000'000; }
        void Sleep(unsigned) override {}
    } clock;
    setenv("TZ", "UTC", 1);
    tzset();
    Plat::Time::SetClock(&clock);
    char16_t date[16], time[16];
    EXPECT_TRUE(Localizer::GetLocalizedDate(date, 16) && Localizer::GetLocalizedTime(time, 16));
    EXPECT_EQ(LocString(date), u"13.02.2009");
    EXPECT_EQ(LocString(time), u"23:31");
    ShowFiles();
    Localizer::Setup("german");
    EXPECT_TRUE(Localizer::GetLocalizedDate(date, 16) && Localizer::GetLocalizedTime(time, 16));
    EXPECT_EQ(LocString(date), u"13.02.09");
    EXPECT_EQ(LocString(time), u"11:31 PM");
    // Five units leave room for four letters and the closing zero, so "13.02.09" becomes "13.0".
    EXPECT_FALSE(Localizer::GetLocalizedDate(date, 5));
    EXPECT_EQ(LocString(date), u"13.0");
    // The clock is a local variable, so it must be taken out before the test returns.
    Plat::Time::SetClock(nullptr);
}

TEST(Localizer, FillsPlaceholdersOnce)
{
    // What was filled in is not searched again, so the first argument's "%2%" stays.
    EXPECT_EQ(Fill(u"%1% (%2%)", {u"%2%", u"b"}), u"%2% (b)");
    EXPECT_EQ(Fill(u"%2NAME%, %1%%1%", {u"a", u"b", u"surplus"}), u"b, aa");
    EXPECT_EQ(Fill(u"a%N%b %10% %0% 100% %1", {u"x"}), u"a%N%b %10% %0% 100% %1");
    // A null argument leaves a gap and makes the result false, but the places after it are still
    // filled.
    EXPECT_EQ(Fill(u"[%1%%2%]", {nullptr, LocString(u"b")}, false), u"[b]");
    EXPECT_EQ(Fill(u"[%3%]", {u"a"}, false), u"[]");
}

TEST(Localizer, CutsWhatDoesNotFit)
{
    char16_t buffer[4];
    EXPECT_TRUE(Localizer::ConvertNumber2Localized(buffer, 4, int64_t(7), "%02d"));
    EXPECT_EQ(LocString(buffer), u"07");
    EXPECT_FALSE(Localizer::ConvertNumber2Localized(buffer, 4, int64_t(1234)));
    EXPECT_EQ(LocString(buffer), u"123");
    // "a:" leaves one free unit and the emoji needs two, so it is dropped whole rather than cut in
    // half.
    EXPECT_FALSE(Localizer::FormatText(buffer, 4, u"%1%:%2%", u"a", u"😀"));
    EXPECT_EQ(LocString(buffer), u"a:");
}

TEST(Localizer, ComparesWithoutLetterCase)
{
    EXPECT_TRUE(Localizer::CompareEqual(u"Ärger", u"äRGER"));
    EXPECT_TRUE(Localizer::CompareEqual(u"ŁÓDŹ ΆΘΉΝΑ Ёлка", "łódź άθήνα ёЛКА"));
    EXPECT_FALSE(Localizer::CompareEqual(u"Anna", u"Annas"));
    // These two differ by 0x20, as "A" and "a" do, but they aren't letters.
    EXPECT_FALSE(Localizer::CompareEqual(u"[", u"{"));
}

TEST(LocString, ComparesAndConverts)
{
    const LocString text(u"text");
    const std::u16string same = u"text";
    EXPECT_TRUE(text == same && text == std::u16string_view(same) && text == LocString(same) &&
                text != u"other");
    EXPECT_EQ(Fault::Format("%s", text), "text");
    EXPECT_EQ(LocString::EmptyString.GetKey(), 0);
    EXPECT_EQ(LocString(static_cast<const char16_t*>(nullptr)).c_str()[0], 0);
}

TEST(TextFile, MutatedTextsAreReadAndFormattedAsFarAsTheyGo)
{
    const std::string good =
        "\xEF\xBB\xBF# remark\n300 Gr\xC3\xBC\xC3\x9F \xF0\x9F\x98\x80\r\n"
        "301 Line\\nbreak \\\\ %1NAME% has %2COUNT% of 100%%\ndecimal ,\ndate %d.%m.%y\n";
    const Fault::TestLog log;
    Mutator mutator;
    size_t texts = 0;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        TextFile file;
        file.Read(round % 2 ? mutator.Mutate(good) : mutator.MutateText(good), "a.txt");
        texts += file.texts.size();
        for (const auto& [id, text] : file.texts)
        {
            char16_t line[24];
            // The results don't matter, as 24 units are too few for many of these lines.
            // Formatting only has to get through them.
            Localizer::FormatText(line, std::size(line), std::u16string_view(text), u"Anna", u"7");
        }
    }
    // Shows that the mutated files weren't simply refused. The unchanged text has two ids, so a
    // good part of them must survive.
    EXPECT_GT(texts, 3000u);
}
