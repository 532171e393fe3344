#include "kits/host/Crt.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>

namespace Crt
{

namespace
{
bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}

/// Takes leading blanks and the sign off. True when the number is negative.
bool SkipSign(std::string_view& text)
{
    while (!text.empty() && (text[0] == ' ' || (text[0] >= 9 && text[0] <= 13)))
    {
        text.remove_prefix(1);
    }
    if (text.empty() || (text[0] != '-' && text[0] != '+'))
    {
        return false;
    }
    const bool negative = text[0] == '-';
    text.remove_prefix(1);
    return negative;
}

template<class Char> int Compare(std::basic_string_view<Char> a, std::basic_string_view<Char> b)
{
    const auto fold = [](Char c) -> unsigned {
        const auto code = static_cast<std::make_unsigned_t<Char>>(c);
        return code >= 'A' && code <= 'Z' ? code + 32u : code;
    };
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
    {
        const unsigned left = fold(a[i]), right = fold(b[i]);
        if (left != right)
        {
            return left < right ? -1 : 1;
        }
    }
    if (a.size() == b.size())
    {
        return 0;
    }
    if (a.size() < b.size())
    {
        return -1;
    }
    return 1;
}
}

double Atof(std::string_view text)
{
    const bool negative = SkipSign(text);
    if (text.empty() || !(IsDigit(text[0]) || text[0] == '.')) // "inf" and "nan" are words
    {
        return 0;
    }

    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range)
    {
        const std::string_view number(text.data(), size_t(end - text.data()));
        const size_t exponent = number.find_first_of("eE");
        const bool tiny = exponent != number.npos ? number.substr(exponent).find('-') != number.npos
                                                  : number[0] == '0' || number[0] == '.';
        value = tiny ? 0 : HUGE_VAL;
    }
    return negative ? -value : value;
}

int Atoi(std::string_view text)
{
    const bool negative = SkipSign(text);
    long long value = 0;
    for (size_t i = 0; i < text.size() && IsDigit(text[i]) && value <= std::numeric_limits<int>::max(); ++i)
    {
        value = value * 10 + (text[i] - '0');
    }
    if (negative)
    {
        value = -value;
    }
    return int(
        std::clamp<long long>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

int StrICmp(std::string_view a, std::string_view b)
{
    return Compare(a, b);
}

int WcsICmp(std::u16string_view a, std::u16string_view b)
{
    return Compare(a, b);
}

char ToLower(char character)
{
    return character >= 'A' && character <= 'Z' ? char(character + 32) : character;
}

void StrLower(std::string& text)
{
    for (char& c : text)
    {
        c = ToLower(c);
    }
}

bool IsWSpace(char16_t c)
{
    return (c >= 9 && c <= 13) || c == 32 || c == 0x85 || c == 0xA0 || c == 0x1680 ||
           (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
           c == 0x3000;
}

bool IsWAlnum(char16_t c)
{
    if (c < 0xC0)
    {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    }

    // Signs, punctuation, halves of surrogate pairs and private characters between the alphabets.
    static constexpr struct
    {
        char16_t first, last;
    } kOthers[] = {{0xD7, 0xD7},     {0xF7, 0xF7},     {0x2000, 0x2BFF}, {0x2E00, 0x2E7F}, {0x3000, 0x3004},
                   {0x3007, 0x3030}, {0xD800, 0xF8FF}, {0xFE00, 0xFE6F}, {0xFEFF, 0xFF0F}, {0xFF1A, 0xFF20},
                   {0xFF3B, 0xFF40}, {0xFF5B, 0xFF65}, {0xFFE0, 0xFFFF}};
    return std::none_of(std::begin(kOthers), std::end(kOthers),
                        [c](const auto& range) { return c >= range.first && c <= range.last; });
}

}
