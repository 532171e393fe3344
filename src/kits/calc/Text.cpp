#include "kits/calc/Text.h"

#include "kits/fault/Utf.h"

#include <algorithm>

namespace
{
/// What Unicode calls white space.
bool IsWhiteSpace(char16_t c)
{
    return (c >= u'\t' && c <= u'\r') || c == u' ' || c == 0x85 || c == 0xA0 || c == 0x1680 ||
           (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
           c == 0x3000;
}
}

void String::VFormat(std::string& text, std::string_view format, Fault::Args args)
{
    text += Fault::VFormat(format, args);
}

bool WideToUtf8(std::u16string_view wide, std::string& out)
{
    out = Fault::ToNarrow(wide);
    return true;
}

bool Utf8ToWide(std::string_view utf8, std::u16string& out)
{
    out = Fault::ToWide(utf8);
    return true;
}

std::string ToUtf8(std::u16string_view wide)
{
    return Fault::ToNarrow(wide);
}

bool WideToUtf8Buffer(const char16_t* wide, char* buffer, size_t size)
{
    return Fault::ToNarrow(wide ? wide : u"", buffer, size);
}

bool Utf8ToWideBuffer(const char* utf8, char16_t* buffer, size_t size)
{
    return Fault::ToWide(utf8 ? utf8 : "", buffer, size);
}

std::u16string TrimTrailingSpaces(std::u16string_view text)
{
    return std::u16string(text.substr(0, text.find_last_not_of(u' ') + 1));
}

std::u16string TrimLeadingSpaces(std::u16string_view text)
{
    return std::u16string(text.substr(std::min(text.find_first_not_of(u' '), text.size())));
}

std::u16string TrimSpaces(std::u16string_view text)
{
    return TrimLeadingSpaces(TrimTrailingSpaces(text));
}

std::u16string CutText(std::u16string_view text, size_t length)
{
    const bool splitsPair = length < text.size() && length > 0 && (text[length - 1] & 0xFC00) == 0xD800;
    return std::u16string(text.substr(0, length - splitsPair));
}

std::u16string ToOneLine(std::u16string_view text)
{
    std::u16string line;
    for (const char16_t c : text)
    {
        const bool isSpace = IsWhiteSpace(c) || c < u' ';
        if (!isSpace || (!line.empty() && line.back() != u' '))
        {
            line += isSpace ? u' ' : c;
        }
    }
    return TrimTrailingSpaces(line);
}

void SplitWords(std::u16string_view text, std::vector<std::u16string>& words)
{
    auto next = text.begin();
    while (true)
    {
        const auto begin = std::find_if_not(next, text.end(), IsWhiteSpace);
        if (begin == text.end())
        {
            return;
        }
        next = std::find_if(begin, text.end(), IsWhiteSpace);
        words.emplace_back(begin, next);
    }
}

std::string ToLowerAscii(std::string_view text)
{
    std::string lower(text);
    for (char& letter : lower)
    {
        letter = ToLowerAscii(letter);
    }
    return lower;
}

bool StrEqualNoCase(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, [](char x, char y) { return ToLowerAscii(x) == ToLowerAscii(y); });
}

void CopyText(char* buffer, size_t size, std::string_view text)
{
    text = text.substr(0, text.find('\0'));
    if (text.size() >= size)
    {
        text = Fault::WholeChars(text.substr(0, size - 1));
    }
    *std::copy(text.begin(), text.end(), buffer) = '\0';
}
