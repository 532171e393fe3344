/*
 * Pins down the text formatter and the UTF conversions by comparing their results with literal
 * strings. Arguments bring their real type along, so %d may meet text, a float or a 64-bit number,
 * and the first table fixes what comes out. The other tests cover directives without arguments,
 * narrow and wide text mixed, fixed buffers and broken UTF.
 */
#include "kits/fault/Format.h"

#include <cmath>

#include <gtest/gtest.h>

#include "kits/fault/Utf.h"

using Fault::Format;

TEST(Format, FollowsTheArgumentsRealType)
{
    const char* const noText = nullptr;
    // Has no terminating zero, so the formatter must stop at the precision or at the end of the
    // array: "ab" and then "abc".
    const char unended[3] = {'a', 'b', 'c'};
    enum class Colour : unsigned char
    {
        Red = 7
    };
    // The argument's type sets the width unless h cuts it: -1 prints 8 digits under %x as an int
    // and 16 as an int64_t. 70000 under %hu leaves 70000 - 65536 = 4464, and 0x1234 under %hhx
    // leaves 34. %n uses up its argument but prints nothing.
    const std::pair<std::string, std::string> cases[] = {
        {Format("%s and %S", "narrow", u"wide é"), "narrow and wide é"},
        {Format("%ws %hs %ls", "a", u"b", std::u16string(u"c")), "a b c"},
        {Format("[%-4s|%4s|%.2s]", "ab", "cd", "efg"), "[ab  |  cd|ef]"},
        {Format("%.*s%s", 2, unended, unended), "ababc"},
        {Format("%s %s", noText, nullptr), "(null) (null)"},
        {Format("%s %s %s", 42, Colour::Red, 'x'), "42 7 x"},
        {Format("%d %i", "text", u"wide"), "text wide"},
        {Format("%u %x %x", -1, -1, int64_t(-1)), "4294967295 ffffffff ffffffffffffffff"},
        {Format("%d %d", uint32_t(0xFFFFFFFF), int64_t(1) << 40), "-1 1099511627776"},
        {Format("%I64x %I64X %Iu %lu %I64d", 255, 255, size_t(7), 8ul, INT64_MIN),
         "ff FF 7 8 -9223372036854775808"},
        {Format("%hu %hd %hhx", 70000, 40000, 0x1234), "4464 -25536 34"},
        {Format("[%ll] [%I64]", int64_t(-5), 6u), "[-5] [6]"},
        {Format("%05d|%-5d|%+d|% d|%.3d|%5.3d", -42, 42, 42, 42, 7, 7), "-0042|42   |+42| 42|007|  007"},
        {Format("%#x %#o %08X %c%c", 255, 8, 0xBEEF, 'o', 107), "0xff 010 0000BEEF ok"},
        {Format("%*d|%-*d|", 4, 1, 4, 2), "   1|2   |"},
        {Format("%d %d", 2.9, -2.9f), "2 -2"},
        {Format("%.2f %5.1f %f", 1.005, 2.25f, 3), "1.00   2.2 3.000000"},
        {Format("%e %G %g", 12345.678, 1e-10, 0.5), "1.234568e+04 1E-10 0.5"},
        {Format("%#g %#.0f %a", 0.5, 3.0, 1.0), "0.500000 3. 0x1p+0"},
        {Format("%f %05.1f %F", -INFINITY, NAN, INFINITY), "-inf   nan INF"},
        {Format("%p", reinterpret_cast<void*>(0xABC)), "0000000000000ABC"},
        {Format("%8x", reinterpret_cast<void*>(0xABC)), "     abc"},
        {Format("100%% %d%n%s", 1, 2, "!"), "100% 1!"},
    };
    for (const auto& [actual, expected] : cases)
    {
        EXPECT_EQ(actual, expected);
    }
}

TEST(Format, KeepsWhatItCannotFill)
{
    // "%N%" stays as one piece. If its closing sign opened a directive, the "%d" of "%done" would
    // take the 5 meant for the end.
    EXPECT_EQ(Format("%N%done %1NAME% %1% %d", 5), "%N%done %1NAME% %1% 5");
    EXPECT_EQ(Format("%s %s %5.2f %*d %", "one"), "one %s %5.2f %*d %");
    EXPECT_EQ(Format("50% yes %y", 1), "50% yes %y");
    EXPECT_EQ(Format("", 1), "");
}

TEST(Format, MixesNarrowAndWide)
{
    // The width counts UTF-16 units, not the bytes of the argument: é is one, so five blanks
    // precede it.
    EXPECT_EQ(Fault::FormatW(u"%s|%6S|%d", "Zoë 😀", "é", 5), u"Zoë 😀|     é|5");
    EXPECT_EQ(Format("%s", std::u16string(1, char16_t(0xD83D))), "\uFFFD");
    std::u16string wide = u"=";
    Fault::VAppend(wide, std::string_view("é%s"), std::initializer_list<Fault::Arg>{Fault::Arg("ü")});
    EXPECT_EQ(wide, u"=éü");
}

TEST(Format, TakesItsOwnTextAsArgument)
{
    std::string text(600, 'x');
    // The arguments are the very string that grows, so its storage may move while they are still
    // needed. 600 + 2 * 600 makes 1800.
    Fault::Append(text, "%s%s", text, text);
    EXPECT_EQ(text, std::string(1800, 'x'));
}

TEST(Format, CutsBetweenWholeCharacters)
{
    char buffer[6];
    EXPECT_EQ(Fault::FormatTo(buffer, 6, "%s", "abcde"), 5);
    // é takes two bytes, so "abcé" and the zero need 6 of the 5 there are. It is dropped whole,
    // and the 1 after it is not written either, though it would fit.
    EXPECT_EQ(Fault::FormatTo(buffer, 5, "abc%s%d", "é", 1), -1);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(Fault::FormatTo(buffer, 0, "x"), -1);
    // The precision counts bytes, and the fourth would split é.
    EXPECT_EQ(Format("%.4s", "abcé"), "abc");

    char16_t wide[4];
    EXPECT_EQ(Fault::VFormatTo(wide, 4, u"ab😀", {}), -1);
    EXPECT_EQ(std::u16string(wide), u"ab");
}

TEST(Format, BoundsWidthsFromData)
{
    EXPECT_LE(Format("%999999999d%.999999999f", 1, 0.5).size(), 5000u);
}

TEST(Utf, ReplacesEachInvalidSequence)
{
    // A sequence cut short gives one mark for its valid beginning, as E2 82 does. Bytes that
    // cannot start or continue a valid sequence give one mark each, hence three for the surrogate.
    const std::pair<std::string_view, std::u16string_view> cases[] = {
        {"aé€😀", u"aé€😀"},
        {"\xC3", u"\uFFFD"},
        {"\xE2\x82x", u"\uFFFDx"},
        {"\xC0\xAF", u"\uFFFD\uFFFD"},           // overlong
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"}, // a surrogate
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"\xFF"
         "ok",
         u"\uFFFDok"},
    };
    for (const auto& [narrow, wide] : cases)
    {
        EXPECT_EQ(Fault::ToWide(narrow), wide);
    }
    EXPECT_EQ(Fault::ToNarrow(u"aé€😀"), "aé€😀");
    // The halves stand in the wrong order, low before high, so they form no pair.
    EXPECT_EQ(Fault::ToNarrow(std::u16string{u'a', 0xDC00, 0xD800}), "a\uFFFD\uFFFD");
}

TEST(Utf, FillsBuffersWithWholeCharacters)
{
    char16_t wide[4];
    // One unit for a, two for the emoji and the zero fill the four exactly. One more letter, and
    // the emoji must go as a whole.
    EXPECT_TRUE(Fault::ToWide("a😀", wide, 4));
    EXPECT_FALSE(Fault::ToWide("ab😀", wide, 4));
    EXPECT_EQ(std::u16string(wide), u"ab");
    char narrow[4];
    // é needs two bytes, € three and the zero one, so only é fits.
    EXPECT_FALSE(Fault::ToNarrow(u"é€", narrow, 4));
    EXPECT_STREQ(narrow, "é");
}
