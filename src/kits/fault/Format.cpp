#include "kits/fault/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "kits/fault/Utf.h"

namespace Fault
{

namespace
{

// Formats can come from data files: a typing error there must not ask for gigabytes of blanks.
constexpr int MaxWidth = 4096;
constexpr int MaxDigits = 500;

struct Spec
{
    bool left = false;
    bool plus = false;
    bool blank = false;
    bool zeros = false;
    bool alternate = false;
    bool wholeNumber = false;   // size "ll" or "I64" without a letter after it
    unsigned char cutBytes = 0; // "hh" and "h": 1 and 2
    char conversion = 0;
    int width = 0;
    int precision = -1; // -1: none given
};

/// Collects text in a buffer. With a spill the buffer is emptied there whenever it is full, without one the
/// text is cut.
template<class C> class Output
{
public:
    Output(C* buffer, size_t capacity, std::basic_string<C>* spill)
        : mBegin(buffer), mAt(buffer), mEnd(buffer + capacity), mSpill(spill)
    {}

    void Put(const C* text, size_t count)
    {
        if (count > size_t(mEnd - mAt))
        {
            Overflow(text, count);
            return;
        }
        mAt = std::copy_n(text, count, mAt);
    }

    void Put(C unit)
    {
        if (mAt != mEnd)
        {
            *mAt++ = unit;
        }
        else
        {
            Overflow(&unit, 1);
        }
    }

    void PutAscii(const char* text, size_t count)
    {
        if constexpr (sizeof(C) == 1)
        {
            Put(text, count);
        }
        else
        {
            for (size_t i = 0; i < count; ++i)
            {
                Put(static_cast<C>(text[i]));
            }
        }
    }

    void Fill(char unit, int count)
    {
        for (; count > 0; --count)
        {
            Put(static_cast<C>(unit));
        }
    }

    bool WasCut() const { return mWasCut; }
    std::basic_string_view<C> Buffered() const { return {mBegin, size_t(mAt - mBegin)}; }

private:
    void Overflow(const C* text, size_t count)
    {
        if (!mSpill)
        {
            mAt = std::copy_n(text, std::min(count, size_t(mEnd - mAt)), mAt);
            mWasCut = true;
            return;
        }
        mSpill->append(mBegin, mAt);
        mSpill->append(text, count);
        mAt = mBegin;
    }

    C* mBegin;
    C* mAt;
    C* mEnd;
    std::basic_string<C>* mSpill;
    bool mWasCut = false;
};

template<class C> bool IsDigit(C unit)
{
    return unit >= '0' && unit <= '9';
}

template<class C> int ReadNumber(const C*& at, const C* end, int limit)
{
    int value = 0;
    for (; at != end && IsDigit(*at); ++at)
    {
        value = std::min(value * 10 + int(*at - '0'), limit);
    }
    return value;
}

}

/// Prints arguments by the specs of a format.
class ArgReader
{
public:
    template<class C> static void Run(Output<C>& out, std::basic_string_view<C> format, Args args)
    {
        const C* at = format.data();
        const C* const end = at + format.size();
        size_t next = 0;
        for (;;)
        {
            const C* percent = std::char_traits<C>::find(at, end - at, C('%'));
            if (!percent)
            {
                out.Put(at, end - at);
                return;
            }
            out.Put(at, percent - at);
            at = percent + 1;
            if (at != end && *at == '%')
            {
                out.Put(*at++);
                continue;
            }
            Spec spec;
            size_t taken = next;
            const C* after = at;
            if (ReadSpec(after, end, spec, args, taken) && taken < args.size())
            {
                Print(out, spec, args[taken]);
                next = taken + 1;
                at = after;
                continue;
            }
            at = SkipPlaceholder(at, end);
            out.Put(percent, at - percent);
        }
    }

private:
    /// `%N%` and `%1NAME%` belong to other readers of the text: their second `%` starts nothing.
    template<class C> static const C* SkipPlaceholder(const C* const begin, const C* end)
    {
        const C* at = begin;
        if (at != end && IsDigit(*at))
        {
            ++at;
        }
        while (at != end && *at >= 'A' && *at <= 'Z')
        {
            ++at;
        }
        return at != begin && at != end && *at == '%' ? at + 1 : begin;
    }

    template<class C> static bool ReadSpec(const C*& at, const C* end, Spec& spec, Args args, size_t& next)
    {
        if (at != end && (*at == 's' || *at == 'd'))
        {
            spec.conversion = char(*at++);
            return true;
        }
        for (; at != end; ++at)
        {
            if (*at == '-')
            {
                spec.left = true;
            }
            else if (*at == '+')
            {
                spec.plus = true;
            }
            else if (*at == ' ')
            {
                spec.blank = true;
            }
            else if (*at == '0')
            {
                spec.zeros = true;
            }
            else if (*at == '#')
            {
                spec.alternate = true;
            }
            else
            {
                break;
            }
        }
        if (at != end && *at == '*')
        {
            ++at;
            if (next >= args.size())
            {
                return false;
            }
            const int64_t width = ToSigned(args[next++]);
            spec.left |= width < 0;
            spec.width = int(std::min<uint64_t>(width < 0 ? 0 - uint64_t(width) : width, MaxWidth));
        }
        else
        {
            spec.width = ReadNumber(at, end, MaxWidth);
        }
        if (at != end && *at == '.')
        {
            ++at;
            constexpr int limit = 100'000'000; // room for one more digit in an int
            if (at != end && *at == '*')
            {
                ++at;
                if (next >= args.size())
                {
                    return false;
                }
                spec.precision = int(std::clamp<int64_t>(ToSigned(args[next++]), -1, limit));
            }
            else
            {
                spec.precision = ReadNumber(at, end, limit);
            }
        }
        const bool isLong = ReadSize(at, end, spec);
        constexpr std::string_view conversions = "sSdiuoxXcCfFeEgGaApn";
        if (at != end && *at < 0x80 && conversions.find(char(*at)) != conversions.npos)
        {
            spec.conversion = char(*at++);
            return true;
        }
        spec.wholeNumber = isLong;
        return isLong;
    }

    /// True for the sizes that can stand without a conversion letter.
    template<class C> static bool ReadSize(const C*& at, const C* end, Spec& spec)
    {
        const auto is = [&](size_t offset, char unit) {
            return size_t(end - at) > offset && at[offset] == static_cast<C>(unit);
        };
        if (is(0, 'h'))
        {
            spec.cutBytes = is(1, 'h') ? 1 : 2;
            at += is(1, 'h') ? 2 : 1;
        }
        else if (is(0, 'l') && is(1, 'l'))
        {
            at += 2;
            return true;
        }
        else if (is(0, 'I'))
        {
            const bool is64 = is(1, '6') && is(2, '4');
            at += is64 || (is(1, '3') && is(2, '2')) ? 3 : 1;
            return is64;
        }
        else if (is(0, 'l') || is(0, 'L') || is(0, 'w') || is(0, 'z') || is(0, 't') || is(0, 'j'))
        {
            ++at;
        }
        return false;
    }

    template<class C> static void Print(Output<C>& out, const Spec& spec, const Arg& arg)
    {
        const bool isText = arg.kind == Arg::NarrowText || arg.kind == Arg::WideText;
        switch (spec.conversion)
        {
        case 'n':
            return;
        case 'p':
            PrintAddress(out, spec, arg);
            return;
        case 'c':
        case 'C':
            if (!isText && arg.kind != Arg::Floating)
            {
                PrintCharacter(out, spec, arg);
                return;
            }
            break;
        case 's':
        case 'S':
            if (arg.kind == Arg::NarrowChar || arg.kind == Arg::WideChar)
            {
                PrintCharacter(out, spec, arg);
                return;
            }
            break;
        case 'd':
        case 'i':
            if (!isText)
            {
                PrintSigned(out, spec, ToSigned(arg));
                return;
            }
            break;
        case 'u':
        case 'o':
        case 'x':
        case 'X':
            if (!isText)
            {
                PrintInteger(out, spec, "", ToUnsigned(arg), spec.conversion);
                return;
            }
            break;
        case 0:
            break;
        default:
            if (!isText)
            {
                PrintFloating(out, spec, ToDouble(arg), spec.conversion);
                return;
            }
        }
        PrintByKind(out, spec, arg);
    }

    /// What `%s` prints: text as text and each kind of number in its own decimal form.
    template<class C> static void PrintByKind(Output<C>& out, Spec spec, const Arg& arg)
    {
        if (arg.kind == Arg::NarrowText)
        {
            PrintText<char>(out, spec, arg);
            return;
        }
        if (arg.kind == Arg::WideText)
        {
            PrintText<char16_t>(out, spec, arg);
            return;
        }
        spec.precision = -1;
        if (arg.kind == Arg::Pointer && arg.integer == 0)
        {
            PrintPadded(out, spec, "", 0, "(null)");
        }
        else if (arg.kind == Arg::Floating)
        {
            PrintFloating(out, spec, arg.floating, 'g');
        }
        else if (arg.kind == Arg::Unsigned)
        {
            PrintInteger(out, spec, "", ToUnsigned(arg), 'u');
        }
        else
        {
            PrintSigned(out, spec, ToSigned(arg));
        }
    }

    template<class From, class C> static void PrintText(Output<C>& out, const Spec& spec, const Arg& arg)
    {
        if (!arg.text.characters && arg.size)
        {
            PrintPadded(out, spec, "", 0, "(null)");
            return;
        }
        const auto text = ReadText(static_cast<const From*>(arg.text.characters), arg, spec.precision);
        if constexpr (std::is_same_v<From, C>)
        {
            const int padding =
                spec.width > 0 ? spec.width - int(std::min<size_t>(text.size(), MaxWidth)) : 0;
            out.Fill(' ', spec.left ? 0 : padding);
            out.Put(text.data(), text.size());
            out.Fill(' ', spec.left ? padding : 0);
        }
        else
        {
            const auto length = spec.width > 0 ? ConvertedLength<C>(text) : 0;
            const int padding = spec.width - int(std::min<size_t>(length, MaxWidth));
            out.Fill(' ', spec.left || spec.width == 0 ? 0 : padding);
            for (size_t pos = 0; pos < text.size();)
            {
                C units[sizeof(C) == 1 ? 4 : 2];
                out.Put(units, PutChar(NextChar(text, pos), units));
            }
            out.Fill(' ', spec.left && spec.width > 0 ? padding : 0);
        }
    }

    /// A text whose end is only marked by a zero is never read past the precision.
    template<class From>
    static std::basic_string_view<From> ReadText(const From* characters, const Arg& arg, int precision)
    {
        const bool isLimited = precision >= 0 && size_t(precision) < arg.text.count;
        const size_t limit = isLimited ? precision : arg.text.count;
        size_t count = limit;
        if (arg.size)
        {
            if constexpr (sizeof(From) == 1)
            {
                count = limit == Arg::Unbounded ? std::strlen(characters) : strnlen(characters, limit);
            }
            else
            {
                for (count = 0; count < limit && characters[count]; ++count)
                {
                }
            }
        }
        const std::basic_string_view<From> text(characters, count);
        return isLimited && count == limit ? WholeChars(text) : text;
    }

    template<class To, class From> static size_t ConvertedLength(std::basic_string_view<From> text)
    {
        size_t length = 0;
        for (size_t pos = 0; pos < text.size();)
        {
            To units[sizeof(To) == 1 ? 4 : 2];
            length += PutChar(NextChar(text, pos), units);
        }
        return length;
    }

    template<class C> static void PrintCharacter(Output<C>& out, const Spec& spec, const Arg& arg)
    {
        C units[sizeof(C) == 1 ? 4 : 2];
        size_t count = 1;
        if (arg.kind == Arg::WideChar && (sizeof(C) == 1 || arg.integer > 0xFFFF))
        {
            count = PutChar(char32_t(arg.integer), units);
        }
        else if (arg.kind == Arg::NarrowChar && sizeof(C) > 1 && (arg.integer & 0x80))
        {
            count = PutChar(0xFFFD, units); // one byte of a longer character
        }
        else
        {
            units[0] = static_cast<C>(arg.integer);
        }
        const int padding = spec.width - int(count);
        out.Fill(' ', spec.left ? 0 : padding);
        out.Put(units, count);
        out.Fill(' ', spec.left ? padding : 0);
    }

    template<class C> static void PrintAddress(Output<C>& out, const Spec& spec, const Arg& arg)
    {
        const bool isText = arg.kind == Arg::NarrowText || arg.kind == Arg::WideText;
        uint64_t value = isText ? reinterpret_cast<uintptr_t>(arg.text.characters) : ToUnsigned(arg);
        char digits[16];
        for (int i = 15; i >= 0; --i, value >>= 4)
        {
            digits[i] = "0123456789ABCDEF"[value & 15];
        }
        PrintPadded(out, spec, "", 0, {digits, 16});
    }

    template<class C> static void PrintSigned(Output<C>& out, const Spec& spec, int64_t value)
    {
        if (spec.cutBytes)
        {
            value = spec.cutBytes == 1 ? int8_t(value) : int16_t(value);
        }
        const uint64_t size = value < 0 ? 0 - uint64_t(value) : value;
        PrintInteger(out, spec, Sign(spec, value < 0), size, 'd');
    }

    template<class C>
    static void PrintInteger(Output<C>& out, const Spec& spec, std::string_view prefix, uint64_t value,
                             char conversion)
    {
        if (spec.cutBytes && conversion != 'd')
        {
            value &= spec.cutBytes == 1 ? 0xFF : 0xFFFF;
        }
        const bool isHex = conversion == 'x' || conversion == 'X';
        char digits[24];
        char* end = digits;
        if (value != 0 || spec.precision != 0)
        {
            end = std::to_chars(digits, std::end(digits), value, isHex ? 16 : conversion == 'o' ? 8 : 10).ptr;
        }
        const int count = int(end - digits);
        if (conversion == 'X')
        {
            std::transform(digits, end, digits, [](char c) { return c >= 'a' ? char(c - 32) : c; });
        }
        if (spec.alternate && isHex && value != 0)
        {
            prefix = conversion == 'x' ? "0x" : "0X";
        }
        int zeros = std::min(spec.precision, MaxDigits) - count;
        if (spec.alternate && conversion == 'o' && zeros <= 0 && (count == 0 || digits[0] != '0'))
        {
            zeros = 1;
        }
        if (spec.zeros && !spec.left && spec.precision < 0)
        {
            zeros = spec.width - count - int(prefix.size());
        }
        PrintPadded(out, spec, prefix, zeros, {digits, size_t(count)});
    }

    template<class C>
    static void PrintFloating(Output<C>& out, const Spec& spec, double value, char conversion)
    {
        const bool isUpper = conversion >= 'A' && conversion <= 'Z';
        const char kind = isUpper ? char(conversion + 32) : conversion;
        char digits[1024];
        size_t count = FloatingDigits(digits, kind, std::fabs(value), spec);
        std::string_view prefix = Sign(spec, std::signbit(value));
        char signAndBase[3];
        if (kind == 'a' && std::isfinite(value))
        {
            const size_t signLength = prefix.copy(signAndBase, 1);
            signAndBase[signLength] = '0';
            signAndBase[signLength + 1] = isUpper ? 'X' : 'x';
            prefix = {signAndBase, signLength + 2};
        }
        if (isUpper)
        {
            std::transform(digits, digits + count, digits,
                           [](char c) { return c >= 'a' ? char(c - 32) : c; });
        }
        const bool isFilled = spec.zeros && !spec.left && std::isfinite(value);
        const int zeros = isFilled ? spec.width - int(count + prefix.size()) : 0;
        PrintPadded(out, spec, prefix, zeros, {digits, count});
    }

    static size_t FloatingDigits(char (&digits)[1024], char kind, double value, const Spec& spec)
    {
        int precision = std::min(spec.precision < 0 && kind != 'a' ? 6 : spec.precision, MaxDigits);
        const auto write = [&](std::chars_format format, int places) {
            const auto result = places < 0 ? std::to_chars(digits, std::end(digits), value, format)
                                           : std::to_chars(digits, std::end(digits), value, format, places);
            return size_t(result.ptr - digits);
        };
        if (kind == 'a')
        {
            return write(std::chars_format::hex, precision);
        }
        if (kind == 'g' && !(spec.alternate && std::isfinite(value)))
        {
            return write(std::chars_format::general, precision);
        }
        if (kind == 'g')
        {
            // With '#' the zeros at the end stay, so the shorter form is chosen here: by the exponent.
            precision = std::max(precision, 1);
            const size_t count = write(std::chars_format::scientific, precision - 1);
            int exponent = 0;
            const char* const mark = std::find(digits, digits + count, 'e');
            std::from_chars(mark + (mark[1] == '+' ? 2 : 1), digits + count, exponent);
            kind = exponent >= -4 && exponent < precision ? 'f' : 'e';
            precision -= kind == 'f' ? exponent + 1 : 1;
        }
        size_t count =
            write(kind == 'f' ? std::chars_format::fixed : std::chars_format::scientific, precision);
        if (spec.alternate && precision == 0 && std::isfinite(value))
        {
            char* const mark = std::find(digits, digits + count, 'e');
            std::copy_backward(mark, digits + count, digits + count + 1);
            *mark = '.';
            ++count;
        }
        return count;
    }

    static std::string_view Sign(const Spec& spec, bool isNegative)
    {
        if (isNegative)
        {
            return "-";
        }
        if (spec.plus)
        {
            return "+";
        }
        if (spec.blank)
        {
            return " ";
        }
        return "";
    }

    template<class C>
    static void PrintPadded(Output<C>& out, const Spec& spec, std::string_view prefix, int zeros,
                            std::string_view digits)
    {
        const int padding = spec.width - int(prefix.size() + digits.size()) - std::max(zeros, 0);
        out.Fill(' ', spec.left ? 0 : padding);
        out.PutAscii(prefix.data(), prefix.size());
        out.Fill('0', zeros);
        out.PutAscii(digits.data(), digits.size());
        out.Fill(' ', spec.left ? padding : 0);
    }

    static int64_t ToSigned(const Arg& arg)
    {
        if (arg.kind == Arg::Floating)
        {
            constexpr double limit = 9223372036854775808.0;
            if (arg.floating >= limit)
            {
                return INT64_MAX;
            }
            if (arg.floating > -limit)
            {
                return int64_t(arg.floating);
            }
            if (arg.floating < 0)
            {
                return INT64_MIN;
            }
            return 0;
        }
        return arg.size == 8 ? int64_t(arg.integer) : int32_t(arg.integer);
    }

    static uint64_t ToUnsigned(const Arg& arg)
    {
        if (arg.kind == Arg::Floating)
        {
            constexpr double limit = 18446744073709551616.0;
            if (arg.floating >= limit)
            {
                return UINT64_MAX;
            }
            if (arg.floating >= 0)
            {
                return uint64_t(arg.floating);
            }
            return uint64_t(ToSigned(arg));
        }
        return arg.size == 8 ? arg.integer : uint32_t(arg.integer);
    }

    static double ToDouble(const Arg& arg)
    {
        if (arg.kind == Arg::Floating)
        {
            return arg.floating;
        }
        if (arg.kind == Arg::Unsigned)
        {
            return double(ToUnsigned(arg));
        }
        return double(ToSigned(arg));
    }
};

namespace
{

constexpr size_t LineLength = 512; // most texts fit: one allocation at the end

template<class C> void AppendTo(std::basic_string<C>& out, std::basic_string_view<C> format, Args args)
{
    C buffer[LineLength];
    std::basic_string<C> spill; // not `out` itself: an argument may be a view of it
    Output<C> output(buffer, LineLength, &spill);
    ArgReader::Run(output, format, args);
    if (!spill.empty())
    {
        out.append(spill);
    }
    out.append(output.Buffered());
}

template<class C> int PrintTo(C* buffer, size_t capacity, std::basic_string_view<C> format, Args args)
{
    if (capacity == 0)
    {
        return -1;
    }
    Output<C> output(buffer, capacity - 1, nullptr);
    ArgReader::Run(output, format, args);
    const size_t length = output.WasCut() ? WholeChars(output.Buffered()).size() : output.Buffered().size();
    buffer[length] = 0;
    return output.WasCut() ? -1 : int(length);
}

}

void VAppend(std::string& out, std::string_view format, Args args)
{
    AppendTo(out, format, args);
}

void VAppend(std::u16string& out, std::u16string_view format, Args args)
{
    AppendTo(out, format, args);
}

void VAppend(std::u16string& out, std::string_view format, Args args)
{
    AppendTo<char16_t>(out, ToWide(format), args);
}

int VFormatTo(char* buffer, size_t capacity, std::string_view format, Args args)
{
    return PrintTo(buffer, capacity, format, args);
}

int VFormatTo(char16_t* buffer, size_t capacity, std::u16string_view format, Args args)
{
    return PrintTo(buffer, capacity, format, args);
}

std::string VFormat(std::string_view format, Args args)
{
    std::string out;
    AppendTo(out, format, args);
    return out;
}

std::u16string VFormatW(std::u16string_view format, Args args)
{
    std::u16string out;
    AppendTo(out, format, args);
    return out;
}

}
