/*
 * Checks the text helpers by running them on small inputs and comparing whole results. The inputs
 * sit at the edges: a string formatted into itself, characters outside ASCII, buffers one byte too
 * short, white space of several kinds. Each test builds its own strings, but inside a test the
 * steps build on each other, since the appending calls keep what earlier lines left.
 */
#include "kits/calc/Text.h"

#include "kits/calc/Extras.h"

#include <gtest/gtest.h>

TEST(Text, FormatsBehindOrInPlaceOfWhatIsThere)
{
    std::string text = "ab";
    FormatString(text, "%d", 42);
    EXPECT_EQ(text, "ab42");
    // The target is also an argument, so its old content must be read in full before the append
    // changes it.
    FormatString(text, "<%s>", text);
    EXPECT_EQ(text, "ab42<ab42>");
    FormatAssign(text, "%s!", text);
    EXPECT_EQ(text, "ab42<ab42>!");

    std::u16string wide = u"0123456789";
    WString::Format(wide, u"%s%hs", u"a", "bc");
    EXPECT_EQ(wide, u"abc");
    EXPECT_EQ(FormatTemp("row%02d", 7), "row07");
}

TEST(Text, ConvertsThroughUtf8)
{
    std::string narrow;
    std::u16string wide;
    EXPECT_TRUE(WideToUtf8(u"\u00E9\U0001F600", narrow));
    EXPECT_EQ(narrow, "\xC3\xA9\xF0\x9F\x98\x80");
    EXPECT_TRUE(Utf8ToWide(narrow, wide));
    EXPECT_EQ(wide, u"\u00E9\U0001F600");
    EXPECT_EQ(ToUtf8(u""), "");

    char buffer[4];
    // Four bytes hold "abc" and the terminator; the two-byte é no longer fits. The call reports
    // false, yet leaves a terminated string.
    EXPECT_FALSE(WideToUtf8Buffer(u"abc\u00E9", buffer, sizeof(buffer)));
    EXPECT_STREQ(buffer, "abc");
    EXPECT_TRUE(WideToUtf8Buffer(nullptr, buffer, sizeof(buffer)));
    EXPECT_STREQ(buffer, "");
}

TEST(Text, TrimsSpacesAlone)
{
    struct Case
    {
        const char16_t *text, *leading, *trailing, *both;
    };
    for (const Case& c :
         {Case{u"  a b ", u"a b ", u"  a b", u"a b"}, Case{u" \t ", u"\t ", u" \t", u"\t"},
          Case{u"   ", u"", u"", u""}, Case{u"", u"", u"", u""}, Case{u"x", u"x", u"x", u"x"}})
    {
        EXPECT_EQ(TrimLeadingSpaces(c.text), c.leading);
        EXPECT_EQ(TrimTrailingSpaces(c.text), c.trailing);
        EXPECT_EQ(TrimSpaces(c.text), c.both);
    }
}

TEST(Text, SplitsAtWhiteSpaceOfAnyKind)
{
    std::vector<std::u16string> words = {u"first"};
    SplitWords(u"  ab\tc\u3000d\r\n", words);
    // White space alone adds no empty word, and "first" shows that both calls append.
    SplitOnWhitespace(words, u"\n ");
    EXPECT_EQ(words, (std::vector<std::u16string>{u"first", u"ab", u"c", u"d"}));
}

TEST(Text, WhatOthersWriteIsShortAndOneLine)
{
    EXPECT_EQ(ToOneLine(u" \n a\r\n\tb  c\x1\u2028d \x7"), u"a b c d");
    EXPECT_EQ(ToOneLine(u"\n"), u"");
    // The emoji takes two UTF-16 units, so a limit of 3 would split the pair; it is dropped whole.
    EXPECT_EQ(CutText(u"ab\U0001F600", 3), u"ab");
    EXPECT_EQ(CutText(u"ab\U0001F600", 4), u"ab\U0001F600");
}

TEST(Text, CopiesNamesIntoFixedBuffers)
{
    char name[129];
    std::fill(std::begin(name), std::end(name), '?');
    CopyName128(name, std::string(200, 'x'));
    EXPECT_EQ(std::string(name), std::string(128, 'x'));
    // 127 + 2 bytes exceed 128, so the accented letter goes entirely.
    std::string accented(127, 'x');
    accented += "\xC3\xA9";
    CopyName128(name, accented);
    EXPECT_EQ(std::string(name), std::string(127, 'x'));
    char small[33];
    CopyName32(small, "bone");
    EXPECT_STREQ(small, "bone");
}
