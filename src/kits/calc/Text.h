#pragma once

#include "kits/fault/Format.h"

#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

/// Text of players is UTF-16, file names, keys and log lines are UTF-8. Formats are those of
/// kits/fault/Format.h.

namespace String
{
/// Appends.
void VFormat(std::string& text, std::string_view format, Fault::Args args);
}

/// Appends. The text itself may be among the arguments, here and below.
template<class... A> void FormatString(std::string& text, std::string_view format, const A&... args)
{
    String::VFormat(text, format, std::initializer_list<Fault::Arg>{Fault::Arg(args)...});
}

/// Replaces.
template<class... A> void FormatAssign(std::string& text, std::string_view format, const A&... args)
{
    text = Fault::Format(format, args...);
}

namespace WString
{
/// Replaces.
template<class... A> void Format(std::u16string& text, std::u16string_view format, const A&... args)
{
    text = Fault::FormatW(format, args...);
}
}

// Conversions. What is no valid text becomes U+FFFD; nothing is refused.
bool WideToUtf8(std::u16string_view wide, std::string& out);
bool Utf8ToWide(std::string_view utf8, std::u16string& out);
std::string ToUtf8(std::u16string_view wide);

/// Into a buffer whose size counts the ending zero. False when the text was cut, between whole characters. A
/// null text is an empty one.
bool WideToUtf8Buffer(const char16_t* wide, char* buffer, size_t size);
bool Utf8ToWideBuffer(const char* utf8, char16_t* buffer, size_t size);

// Only the space character counts, no tabs or line breaks.
std::u16string TrimTrailingSpaces(std::u16string_view text);
std::u16string TrimLeadingSpaces(std::u16string_view text);
std::u16string TrimSpaces(std::u16string_view text);

/// At most so many units of UTF-16, and no half of a pair.
std::u16string CutText(std::u16string_view text, size_t length);

/// What somebody else has written, without white space at its ends and with single spaces for all that is
/// between words: nothing in it looks like the beginning of another line.
std::u16string ToOneLine(std::u16string_view text);

/// Appends the words between white space of any kind.
void SplitWords(std::u16string_view text, std::vector<std::u16string>& words);

// For keys and names in files: only the letters of ASCII have two cases.
constexpr char ToLowerAscii(char letter)
{
    return letter >= 'A' && letter <= 'Z' ? char(letter - 'A' + 'a') : letter;
}
std::string ToLowerAscii(std::string_view text);
bool StrEqualNoCase(std::string_view a, std::string_view b);

/// Copies into a fixed buffer, cut between whole characters and always ended.
void CopyText(char* buffer, size_t size, std::string_view text);

inline void CopyName32(char (&buffer)[33], std::string_view name)
{
    CopyText(buffer, sizeof(buffer), name);
}

inline void CopyName128(char (&buffer)[129], std::string_view name)
{
    CopyText(buffer, sizeof(buffer), name);
}

inline void CopyString512(char (&buffer)[513], std::string_view text)
{
    CopyText(buffer, sizeof(buffer), text);
}
