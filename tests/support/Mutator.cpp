#include "tests/support/Mutator.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <vector>

#include <gtest/gtest.h>
#include <map>

#include "kits/fault/Fault.h"

namespace
{

constexpr uint32_t OddCounts[] = {0,       1,          2,          0xFF,       0x100,      0xFFFF,
                                  0x10000, 0x01000000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFE, 0xFFFFFFFF};
constexpr float OddFloats[] = {0, -1, 1e-30f, 1e6f, 1e30f, -1e30f, 3e38f, INFINITY, NAN};
constexpr std::string_view OddNumbers[] = {
    "0",           "-1",   "0.0001", "255",   "65536", "2147483647",          "4294967295",
    "-2147483648", "1e30", "-1e30",  "1e999", "(0/0)", "99999999999999999999"};
constexpr std::string_view OddValues[] = {"nil",         "true",         "{}",       "{ {} }",
                                          "7",           "\"\"",         "\"$\"",    "\"%s%n%1%\"",
                                          "\"../../x\"", "\"\xFF\xC0\"", "{ 1, 2 }", "{ \"a\" }"};

long GetSetting(const char* name)
{
    const char* text = std::getenv(name);
    return text ? std::atol(text) : 1;
}

void FailOnFatal(const dbRecord& record, void*)
{
    if (record.kind == dbRecord::Fatal)
    {
        ADD_FAILURE() << "mutated input must be refused, not end the program: " << record.text;
    }
}

bool LooksLikeFloat(const uint8_t* bytes)
{
    float number;
    std::memcpy(&number, bytes, sizeof number);
    return std::abs(number) > 0.005f && std::abs(number) < 5000;
}

bool LooksLikeCount(const uint8_t* bytes)
{
    return bytes[0] != 0 && bytes[2] == 0 && bytes[3] == 0;
}

/// The numbers, words and quoted strings of a text.
std::vector<std::string_view> FindValues(std::string_view text)
{
    const auto isInWord = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '.'; };
    std::vector<std::string_view> values;
    for (size_t at = 0; at < text.size();)
    {
        size_t end = at + 1;
        if (text[at] == '"')
        {
            end = std::min(text.find_first_of("\"\n", end), text.size() - 1) + 1;
        }
        while (isInWord(text[at]) && end < text.size() && isInWord(text[end]))
        {
            ++end;
        }
        if (text[at] == '"' || isInWord(text[at]))
        {
            values.push_back(text.substr(at, end - at));
        }
        at = end;
    }
    return values;
}

}

Mutator::Mutator() : mState(uint64_t(GetSetting("HVN_SEED")) << 32)
{
    dbSinkAdd(FailOnFatal, this);
}

Mutator::~Mutator()
{
    dbSinkRmv(FailOnFatal, this);
}

int Mutator::Rounds(int usual)
{
    return usual * int(std::max(GetSetting("HVN_ROUNDS"), 1L));
}

size_t Mutator::Pick(size_t count)
{
    mState = mState * 6364136223846793005u + 1442695040888963407u;
    return count ? (mState >> 33) % count : 0;
}

void Mutator::OverwriteInPlace(uint8_t* bytes, size_t from, size_t to)
{
    for (size_t changes = Pick(2) ? 1 : 1 + Pick(4); changes > 0 && from < to; --changes)
    {
        size_t at = from + Pick(to - from);
        const auto seek = [&](bool (*fits)(const uint8_t*)) {
            size_t found = at;
            while (found + 4 <= to && !fits(bytes + found))
            {
                ++found;
            }
            at = found + 4 <= to ? found : at;
        };
        const auto put = [&](const void* word) {
            std::memmove(bytes + at, word, std::min<size_t>(4, to - at));
        };
        switch (Pick(8))
        {
        case 0:
            bytes[at] ^= uint8_t(1 << Pick(8));
            break;
        case 1:
            bytes[at] = uint8_t(Pick(256));
            break;
        case 2:
            bytes[at] = uint8_t(Pick(2) ? 0xFF : Pick(4));
            break;
        case 3:
            put(&OddCounts[Pick(std::size(OddCounts))]);
            break;
        case 4:
            seek(LooksLikeCount);
            put(&OddCounts[Pick(std::size(OddCounts))]);
            break;
        case 5:
            seek(LooksLikeCount);
            bytes[at] += uint8_t(Pick(2) ? 1 : -1);
            break;
        case 6:
            seek(LooksLikeFloat);
            put(&OddFloats[Pick(std::size(OddFloats))]);
            break;
        default:
            bytes[at] = bytes[from + Pick(to - from)];
            break;
        }
    }
}

std::string Mutator::MutateBytes(std::string bytes, size_t from, size_t to)
{
    to = std::min(to, bytes.size());
    if (from >= to)
    {
        return bytes;
    }
    const size_t at = from + Pick(to - from), length = 1 + Pick(16);
    switch (Pick(16))
    {
    case 0:
        return bytes.substr(0, at);
    case 1:
        return bytes.erase(at, length);
    case 2:
        return bytes.insert(at, bytes.substr(at, length));
    default:
        return Overwrite(std::move(bytes), from, to);
    }
}

std::string Mutator::OverwriteChunk(const std::string& file)
{
    constexpr size_t headSize = 20, idAt = 4, sizeAt = 12, nameSizeAt = 16;
    const auto read = [&](size_t at) {
        uint32_t number;
        std::memcpy(&number, &file[at], sizeof number);
        return number;
    };
    std::map<std::string, std::vector<std::pair<size_t, size_t>>> bodies; // by id of folder and chunk
    std::string folder;
    for (size_t at = std::min(file.find("FOLD"), file.find("DATA")); at + headSize <= file.size();)
    {
        const std::string id = file.substr(at + idAt, 4);
        const size_t body = at + headSize + read(at + nameSizeAt), size = read(at + sizeAt);
        const bool isFolder = file.compare(at, 4, "FOLD") == 0;
        if (isFolder)
        {
            folder = id;
        }
        else if (size > 0)
        {
            bodies[folder + id].emplace_back(body, body + size);
        }
        at = isFolder ? body : body + size;
    }
    EXPECT_FALSE(bodies.empty()) << "no chunk file";
    if (bodies.empty())
    {
        return file;
    }
    const auto& alike = std::next(bodies.begin(), ptrdiff_t(Pick(bodies.size())))->second;
    const auto [from, to] = alike[Pick(alike.size())];
    return Overwrite(file, from, Pick(2) ? std::min(to, from + 64) : to); // counts and sizes come first
}

std::string Mutator::MutateText(std::string text)
{
    for (size_t changes = 1 + Pick(3); changes > 0 && !text.empty(); --changes)
    {
        const size_t kind = Pick(12);
        if (kind == 0)
        {
            text = Mutate(text);
        }
        else if (kind < 3)
        {
            ChangeLine(text);
        }
        else
        {
            ChangeValue(text);
        }
    }
    return text;
}

void Mutator::ChangeValue(std::string& text)
{
    const std::vector<std::string_view> values = FindValues(text);
    if (values.empty())
    {
        return;
    }
    const std::string_view value = values[Pick(values.size())];
    const bool isNumber = std::isdigit(static_cast<unsigned char>(value[0]));
    const bool isWord = !isNumber && value[0] != '"';
    const std::string other(isNumber && Pick(4) ? OddNumbers[Pick(std::size(OddNumbers))]
                            : isWord || Pick(2) ? values[Pick(values.size())]
                                                : OddValues[Pick(std::size(OddValues))]);
    text.replace(size_t(value.data() - text.data()), value.size(), other);
}

void Mutator::ChangeLine(std::string& text)
{
    const auto pickLineStart = [&] { return text.rfind('\n', Pick(text.size())) + 1; };
    const size_t start = pickLineStart();
    const std::string line = text.substr(start, std::min(text.find('\n', start), text.size()) + 1 - start);
    if (Pick(2))
    {
        text.erase(start, line.size());
    }
    else
    {
        text.insert(pickLineStart(), line);
    }
}

std::string ReadSample(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    EXPECT_FALSE(bytes.empty()) << path;
    return bytes;
}
