/*
 * Draws text with system fonts into a small image in memory and judges the result by counting lit
 * pixels, since exact shapes depend on the installed fonts. A font has to be selected into the
 * context before widths or metrics can be asked for.
 */
#include "kits/host/Gdi.h"

#include <gtest/gtest.h>

// Looks at the full height but only at columns from left up to, not including, right.
static int CountLit(const Gdi::Context& context, int left, int right)
{
    int lit = 0;
    for (int y = 0; y < context.GetHeight(); ++y)
    {
        for (int x = left; x < right; ++x)
        {
            lit += context.GetPixel(x, y) != 0;
        }
    }
    return lit;
}

TEST(SystemFont, WritesIntoItsCell)
{
    const auto font = Gdi::Font::Create(24, false, "A face that nobody has");
    ASSERT_NE(font, nullptr);
    Gdi::Context context(100, 100);
    int width = -1;
    EXPECT_FALSE(context.GetCharWidth('W', width));
    context.Select(font.get());

    Gdi::TextMetrics metrics;
    ASSERT_TRUE(context.GetTextMetrics(metrics));
    EXPECT_EQ(metrics.height, 24);
    EXPECT_GE(metrics.externalLeading, 0);

    ASSERT_TRUE(context.GetCharWidth('W', width));
    EXPECT_GT(width, 8);
    EXPECT_LT(width, 40);
    ASSERT_TRUE(context.TextOut(0, 0, u"W "));
    EXPECT_GT(CountLit(context, 0, width), 20);
    // Column width itself is in neither count, which leaves the letter one pixel of spill.
    EXPECT_EQ(CountLit(context, width + 1, 100), 0);
    for (int x = 0; x < 100; ++x)
    {
        // The cell is 24 pixels high, rows 0 to 23, so row 25 has to stay dark.
        EXPECT_EQ(context.GetPixel(x, 25), 0u);
    }

    const int before = CountLit(context, 0, 100);
    // Text is drawn with its background: the dot and the blank have to wipe out the W beneath
    // them.
    context.TextOut(0, 0, u". ");
    EXPECT_GT(before, CountLit(context, 0, 5)) << "the old letter is gone";
    EXPECT_TRUE(context.TextOut(-50, 90, u"cut off at every side of the image"));
}

TEST(SystemFont, GivesEveryCharacterAWidth)
{
    const auto font = Gdi::Font::Create(16, true, "DejaVu Sans");
    Gdi::Context context(10, 10);
    context.Select(font.get());
    int blank = 0, width = -1;
    context.GetCharWidth(' ', blank);
    EXPECT_GT(blank, 0);
    EXPECT_TRUE(context.GetCharWidth('\t', width));
    EXPECT_EQ(width, blank);
    EXPECT_TRUE(context.GetCharWidth('\n', width));
    EXPECT_EQ(width, 0);
    // 0xFFFE is no character in Unicode, yet it gets a width, so text with stray values can still
    // be measured.
    EXPECT_TRUE(context.GetCharWidth(0xFFFE, width));
    EXPECT_GT(width, 0);
}

TEST(SystemFont, TakesMissingCharactersFromAnotherFace)
{
    // U+FDD0 is reserved as a noncharacter, so no face is expected to offer it and drawing it
    // shows the substitute for missing characters.
    constexpr char16_t Star = u'\u2605', Nowhere = u'\uFDD0';
    std::string file;
    int index = -1;
    ASSERT_TRUE(Gdi::FindFaceFile(Star, false, file, index));
    EXPECT_FALSE(Gdi::FindFaceFile(Nowhere, false, file, index));

    const auto font = Gdi::Font::Create(24, false, "DejaVu Serif"); // has no star
    Gdi::Context context(100, 100);
    context.Select(font.get());
    context.TextOut(0, 0, {&Nowhere, 1});
    const int box = CountLit(context, 0, 100);
    // Blanks wipe out the substitute first; otherwise its pixels would be counted with the star's.
    context.TextOut(0, 0, u"        ");
    context.TextOut(0, 0, {&Star, 1});
    EXPECT_NE(CountLit(context, 0, 100), box);
    EXPECT_GT(CountLit(context, 0, 100), 20);
}
