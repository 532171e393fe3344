/*
 * Loads the owner's text files into the lists and settings that the service hands out. ReadRows
 * does the common work: it writes a missing file from its example, splits each line into fields
 * and passes them to a callback, whose errors it marks with file and line. The constructor reads
 * everything, while Refresh later reads only the files that GetStamps watches. Channels and
 * settings therefore keep their values until a new Content is made.
 */
#include "tools/service/Content.h"

#include <charconv>
#include <cstring>
#include <fstream>
#include <sstream>

#include "kits/fault/Utf.h"
#include "kits/host/System.h"

namespace Ostra
{

namespace
{
using Row = std::vector<std::string>;

constexpr const char* ExampleTerms =
    "# The terms that a new user agrees to. A line is a paragraph.\n"
    "This service is run by whoever started it, not by the makers of the game.\n"
    "It keeps your account's name, your e-mail address, your friends and the results of your matches. Your "
    "password "
    "and your secret answer are kept only as hashes.\n"
    "The connection is not encrypted, so use a password that you use nowhere else. Other players can see "
    "your "
    "network address.\n"
    "Play fair and be polite.\n";

constexpr const char* ExampleQuestions =
    "# Secret questions. Accounts remember the number of theirs: add new ones at the end.\n"
    "What was the name of your first pet?\n"
    "In which town did your parents meet?\n"
    "What was the first game that you finished?\n"
    "Which street did you grow up in?\n";

constexpr const char* ExampleChannels =
    "# Chat channels. Newcomers are spread over them: add more when this one is crowded\nHeadquarters\n";

constexpr const char* ExampleTips = "# Tips\n"
                                    "Supply points pay for your army. Take the near ones first.\n"
                                    "Soldiers can wade through the ford; deep water stops everybody.\n"
                                    "A wreck blocks the road for both sides.\n"
                                    "Every match is recorded. Watch the ones that you lost.\n"
                                    "You may veto two maps before you search for a match.\n";

constexpr const char* ExampleNews =
    "# News: title, text, date\n"
    "Welcome\tThe service is running. Host a game, or let it find you an opponent.\t\n"
    "For the owner\tWrite your own news into news.txt in the service's folder.\t\n";

// A line joins one type to one map, so a map that suits several types is listed again for each, as
// 8p_demo is for 3, 4, 6 and 7.
constexpr const char* ExampleMaps =
    "# Maps of automatches: type of match, name\n"
    "# 1 to 4: so many players a side. 5 to 7: teams of 2, 3 and 4.\n"
    "# 8 to 10 and 11 to 13: two operations, for 2 players a side, teams of 2, teams of 3\n"
    "1\t2p_demo\n1\t2p_tarn\n1\t2p_town\n2\t4p_demo\n3\t8p_demo\n4\t8p_demo\n"
    "5\t4p_demo\n6\t8p_demo\n7\t8p_demo\n"
    "8\t8p_road\n9\t8p_road\n10\t8p_road\n"
    "11\t8p_armour\n12\t8p_armour\n13\t8p_armour\n";

// The lines that begin with # are only hints, so a fresh file sets nothing but the version.
constexpr const char* ExampleSettings =
    "# The version that programs must have\n"
    "major\t600\nminor\t0\n"
    "# What others are offered: a file in the folder patches\n"
    "#patch\thalvorn-601.tar\n"
    "# Behind a router: the name under which players reach the patches\n"
    "#host\tplay.example.org\n"
    "# What programs must give as -guestpassword, in place of the one that they know\n"
    "#guestpassword\tswordfish\n";

Row SplitFields(const std::string& line)
{
    // There is at least one field even for an empty line, so callers may look at row[0].
    Row fields(1);
    for (size_t i = 0; i < line.size(); ++i)
    {
        if (line[i] == '\t')
        {
            fields.emplace_back();
        }
        else if (line.compare(i, 2, "\\n") == 0)
        {
            // A backslash and an n make one line break, and the second character is skipped. Any
            // other backslash stays as it is.
            fields.back() += '\n', ++i;
        }
        else if (line[i] != '\r')
        {
            // Carriage returns are dropped, so files with Windows line ends read the same.
            fields.back() += line[i];
        }
    }
    return fields;
}

/// `take` throws for a line that it can't use.
void ReadRows(const std::filesystem::path& file, const char* example, size_t fields, const auto& take)
{
    if (!exists(file))
    {
        // The temporary stream is closed at the end of this statement, so the example is on disk
        // before it is read below.
        std::ofstream(file) << example;
    }
    std::ifstream stream(file);
    if (!stream)
    {
        throw std::runtime_error(file.string() + " can't be read");
    }
    int number = 0;
    // The number goes up before each read, so it starts at 1 and counts comments and empty lines
    // too, as an editor does.
    for (std::string line; ++number, std::getline(stream, line);)
    {
        Row row = SplitFields(line);
        if (row[0].empty() || row[0][0] == '#')
        {
            continue;
        }
        // Missing fields become empty and surplus ones are cut off, so `take` can index up to
        // `fields` without a check.
        row.resize(fields);
        try
        {
            take(row);
        }
        catch (const std::runtime_error& error)
        {
            // Errors of the file system are runtime errors too, so those that `take` meets also
            // get the file and line.
            throw std::runtime_error(file.string() + ":" + std::to_string(number) + ": " + error.what());
        }
    }
}

uint32_t ParseNumber(const std::string& text)
{
    uint32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // `end` is where the digits stop, and must be the string's closing zero. "600x", an empty
    // text, "-1" and 4294967296 are all refused.
    if (error != std::errc() || *end)
    {
        throw std::runtime_error("'" + text + "' is no number");
    }
    return number;
}

/// The checksum is what a download works out piece by piece.
void MeasurePatch(const std::filesystem::path& file, uint32_t& size, uint32_t& checksum)
{
    if (is_symlink(file))
    {
        throw std::runtime_error(file.string() + " is a link, and links are not served");
    }
    std::ifstream stream(file, std::ios::binary);
    // The size has to fit into 32 bits, so the largest file is one byte short of 4 GiB.
    if (!stream || file_size(file) > 0xFFFFFFFF)
    {
        throw std::runtime_error(file.string() + " can't be read, or is larger than 4 GiB");
    }
    size = checksum = 0;
    // The last read is usually short and sets the stream's fail state, so the loop goes by the
    // bytes it got. 300000 bytes come as 131072, 131072 and 37856.
    for (std::vector<char> piece(131072); stream.read(piece.data(), std::ssize(piece)).gcount() > 0;)
    {
        uint32_t word = 0;
        // Each piece gives the first four bytes of its MD5, and these are joined by XOR. Another
        // piece size would give another checksum.
        std::memcpy(&word, Plat::Md5(piece.data(), stream.gcount()).data(), sizeof word);
        checksum ^= word;
        size += uint32_t(stream.gcount());
    }
}

void ReadList(const std::filesystem::path& file, const char* example, std::vector<Quazal::String>& list)
{
    list.clear();
    ReadRows(file, example, 1, [&](const Row& row) { list.push_back(Fault::ToWide(row[0])); });
}
}

Content::Content(const std::filesystem::path& folder) : mFolder(folder)
{
    // This writes the files that are missing, so it must come before GetStamps, which returns
    // nothing while one of them is absent.
    ReadTexts();
    mStamps = GetStamps();
    ReadList(folder / "channels.txt", ExampleChannels, channels);
    // A setting that is given twice takes its last value, and an unknown name stops the loading.
    ReadRows(folder / "settings.txt", ExampleSettings, 2, [&](const Row& row) {
        if (row[0] == "major" || row[0] == "minor")
        {
            (row[0] == "major" ? versionMajor : versionMinor) = ParseNumber(row[1]);
        }
        else if (row[0] == "guestpassword")
        {
            guestPassword = row[1];
        }
        else if (row[0] == "patch")
        {
            // The patch is measured before its name is set; one that can't be read makes the
            // constructor throw.
            MeasurePatch(folder / "patches" / row[1], patchSize, patchChecksum), patchName = row[1];
        }
        else if (row[0] == "host")
        {
            patchHost = row[1];
        }
        else
        {
            throw std::runtime_error("there is no setting '" + row[0] + "'");
        }
    });
}

// It empties and refills the members one after another, and an error can stop it halfway. Refresh
// therefore calls it on a copy.
void Content::ReadTexts()
{
    using Fault::ToWide;
    ReadList(mFolder / "questions.txt", ExampleQuestions, questions);
    ReadList(mFolder / "tips.txt", ExampleTips, tips);

    std::string paragraphs;
    // Each line becomes a paragraph, with an empty line between two.
    ReadRows(mFolder / "terms.txt", ExampleTerms, 1,
             [&](const Row& row) { paragraphs += (paragraphs.empty() ? "" : "\n\n") + row[0]; });
    terms = ToWide(paragraphs);

    news.clear();
    ReadRows(mFolder / "news.txt", ExampleNews, 3, [&](const Row& row) {
        Quazal::OstraNewsItem& item = news.emplace_back();
        item.Text1 = ToWide(row[0]);
        item.Text2 = ToWide(row[1]);
        item.Text3 = ToWide(row[2]);
    });
    maps.clear();
    ReadRows(mFolder / "maps.txt", ExampleMaps, 2, [&](const Row& row) {
        Quazal::AutoMatchMap& map = maps.emplace_back();
        // The new map is already counted, so ids run from 1 in the order of the file.
        map.MapID = uint32_t(maps.size());
        map.TeamSize = uint16_t(ParseNumber(row[0]));
        map.MapName = ToWide(row[1]);
    });
}

Content::Stamps Content::GetStamps() const
{
    Stamps stamps;
    // Only files that ReadTexts reads belong here. Their order is fixed, so two lists of stamps
    // can be compared as a whole.
    for (const char* name : {"questions.txt", "tips.txt", "terms.txt", "news.txt", "maps.txt"})
    {
        std::error_code error;
        stamps.push_back(last_write_time(mFolder / name, error));
        if (error)
        {
            return {};
        }
    }
    return stamps;
}

bool Content::Refresh()
{
    const Stamps stamps = GetStamps();
    // Any difference counts, not just a later time, so an older file that is put back is noticed
    // too.
    if (stamps.empty() || stamps == mStamps)
    {
        return false;
    }
    // The stamps are kept before the reading, so a file with an error is reported once and not
    // tried again until it changes. The copy below takes them along.
    mStamps = stamps;
    Content fresh = *this;
    // If this throws, only the copy is spoilt.
    fresh.ReadTexts();
    *this = std::move(fresh);
    return true;
}

}
