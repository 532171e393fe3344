#include "kits/fault/Utf.h"

#include <algorithm>
#include <cstdint>

namespace Fault
{

namespace
{

constexpr char32_t Replacement = 0xFFFD;

constexpr bool IsHighSurrogate(char32_t unit)
{
    return unit >= 0xD800 && unit < 0xDC00;
}
constexpr bool IsLowSurrogate(char32_t unit)
{
    return unit >= 0xDC00 && unit < 0xE000;
}

/// Bytes of the character that starts with this byte; 0 for a byte that can't start one.
constexpr size_t SequenceLength(unsigned char lead)
{
    if (lead < 0x80)
    {
        return 1;
    }
    if (lead >= 0xC2 && lead < 0xE0)
    {
        return 2;
    }
    if (lead >= 0xE0 && lead < 0xF0)
    {
        return 3;
    }
    return lead >= 0xF0 && lead < 0xF5 ? 4 : 0;
}

/// The second byte has a narrower range after some leads: no overlong forms, surrogates or codes past
/// U+10FFFF.
constexpr bool IsSecondByte(unsigned char lead, unsigned char byte)
{
    const unsigned char low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    const unsigned char high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    return byte >= low && byte <= high;
}

template<class To, class From> std::basic_string<To> Convert(std::basic_string_view<From> text)
{
    std::basic_string<To> out;
    out.reserve(text.size());
    for (size_t pos = 0; pos < text.size();)
    {
        if (char16_t(text[pos]) < 0x80)
        {
            out.push_back(static_cast<To>(text[pos++]));
            continue;
        }
        To units[sizeof(To) == 1 ? 4 : 2];
        out.append(units, PutChar(NextChar(text, pos), units));
    }
    return out;
}

template<class To, class From> bool Convert(std::basic_string_view<From> text, To* out, size_t capacity)
{
    if (capacity == 0)
    {
        return false;
    }
    size_t used = 0;
    for (size_t pos = 0; pos < text.size();)
    {
        To units[sizeof(To) == 1 ? 4 : 2];
        const size_t count = PutChar(NextChar(text, pos), units);
        if (used + count >= capacity)
        {
            out[used] = 0;
            return false;
        }
        std::copy_n(units, count, out + used);
        used += count;
    }
    out[used] = 0;
    return true;
}

}

std::u16string ToWide(std::string_view utf8)
{
    return Convert<char16_t>(utf8);
}

std::string ToNarrow(std::u16string_view utf16)
{
    return Convert<char>(utf16);
}

bool ToWide(std::string_view utf8, char16_t* out, size_t capacity)
{
    return Convert(utf8, out, capacity);
}

bool ToNarrow(std::u16string_view utf16, char* out, size_t capacity)
{
    return Convert(utf16, out, capacity);
}

char32_t NextChar(std::string_view text, size_t& pos)
{
    const auto lead = static_cast<unsigned char>(text[pos++]);
    const size_t length = SequenceLength(lead);
    if (length < 2)
    {
        return length == 1 ? lead : Replacement;
    }
    char32_t code = lead & (0x7F >> length);
    for (size_t i = 1; i < length; ++i)
    {
        const unsigned char byte = pos < text.size() ? static_cast<unsigned char>(text[pos]) : 0;
        if (i == 1 ? !IsSecondByte(lead, byte) : (byte & 0xC0) != 0x80)
        {
            return Replacement;
        }
        code = code << 6 | (byte & 0x3F);
        ++pos;
    }
    return code;
}

char32_t NextChar(std::u16string_view text, size_t& pos)
{
    const char32_t unit = text[pos++];
    if (IsHighSurrogate(unit) && pos < text.size() && IsLowSurrogate(text[pos]))
    {
        return 0x10000 + ((unit - 0xD800) << 10) + (text[pos++] - 0xDC00);
    }
    return IsHighSurrogate(unit) || IsLowSurrogate(unit) ? Replacement : unit;
}

size_t PutChar(char32_t character, char (&out)[4])
{
    if (character > 0x10FFFF || IsHighSurrogate(character) || IsLowSurrogate(character))
    {
        character = Replacement;
    }
    if (character < 0x80)
    {
        out[0] = char(character);
        return 1;
    }
    const size_t length = character < 0x800 ? 2 : character < 0x10000 ? 3 : 4;
    for (size_t i = length - 1; i > 0; --i)
    {
        out[i] = char(0x80 | (character & 0x3F));
        character >>= 6;
    }
    out[0] = char((0xF00 >> length & 0xFF) | character);
    return length;
}

size_t PutChar(char32_t character, char16_t (&out)[2])
{
    if (character > 0x10FFFF || IsHighSurrogate(character) || IsLowSurrogate(character))
    {
        character = Replacement;
    }
    if (character < 0x10000)
    {
        out[0] = char16_t(character);
        return 1;
    }
    out[0] = char16_t(0xD800 + ((character - 0x10000) >> 10));
    out[1] = char16_t(0xDC00 + ((character - 0x10000) & 0x3FF));
    return 2;
}

std::string_view WholeChars(std::string_view text)
{
    for (size_t back = 1; back <= 3 && back <= text.size(); ++back)
    {
        const auto byte = static_cast<unsigned char>(text[text.size() - back]);
        if ((byte & 0xC0) != 0x80)
        {
            return SequenceLength(byte) > back ? text.substr(0, text.size() - back) : text;
        }
    }
    return text;
}

std::u16string_view WholeChars(std::u16string_view text)
{
    return !text.empty() && IsHighSurrogate(text.back()) ? text.substr(0, text.size() - 1) : text;
}

}
