/*
 * Checks line breaks, alignment, clipping, colours, caret and hit testing of a text layout against
 * numbers that can be worked out by hand. A typeface with fixed metrics stands in for real fonts,
 * so no device or font file is needed here. The tests fill a style, hand it to PrepareLayout
 * together with the text, and then read the bounds and line count or let BuildGeometry turn the
 * prepared text into quads. The layout works in fractions of the viewport: pixels are divided by
 * Pixels on the way in and multiplied by it on the way out.
 */
#include "text/TextLayout.h"

#include <cfloat>

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"

namespace
{
/// Every letter is 10 pixels wide, lines are 20 high. It has no glyph for "#".
class PlainTypeface : public FontTypeface
{
public:
    // Letters are made on first request and kept in a std::map, whose nodes never move, so a
    // pointer returned earlier stays valid while more letters are added.
    const Letter* GetLetter(char16_t character) override
    {
        if (character == u'#')
        {
            return nullptr;
        }
        Letter& letter = mLetters[character];
        letter.character = character;
        // Blanks, tabs and line ends get no picture. A blank or tab still moves the pen by 10, a
        // line end by 0.
        const bool isDrawn = character > u' ';
        letter.metrics = {.advance = character == u'\n' ? 0 : 10,
                          .lineHeight = 20,
                          .left = 1,
                          .top = 4,
                          .width = isDrawn ? 8 : 0,
                          .height = isDrawn ? 12 : 0};
        // As the picture spans the whole range from 0 to 1, the share cut off a letter's top can
        // be read directly from v0.
        letter.dv = 1;
        return &letter;
    }
    // The right neighbour is ignored: without kerning, the n-th letter of a line starts at 10 * n.
    int GetAdvance(const Letter* left, const Letter*) override { return left ? left->metrics.advance : 0; }
    int GetHeight() const override { return 20; }
    const char* GetSource() const override { return ""; }
    bool IsValid() override { return true; }
    char16_t GetSpecialChar(SpecialChar which) const override { return which == MissingChar ? u'?' : u' '; }
    void SetSpecialChar(SpecialChar, char16_t) override {}

private:
    std::map<char16_t, Letter> mLetters;
};

/// Positions in pixels of a viewport of 1000 x 1000.
class TextLayoutTest : public testing::Test
{
protected:
    static constexpr int Pixels = 1000;

    // Takes two corners, but the rectangle wants both x values before both y values.
    static MathPrim::Rect2f Box(float x0, float y0, float x1, float y1)
    {
        return {x0 / Pixels, x1 / Pixels, y0 / Pixels, y1 / Pixels};
    }

    // Both boxes start out equal. Tests that need another place or size overwrite them afterwards.
    static TextLayoutStyle WrapAt(float width)
    {
        TextLayoutStyle style;
        style.positionBox = style.layoutBox = Box(0, 0, width, 500);
        style.wrap = TextWrap::LayoutBox;
        return style;
    }

    // Has to come before BuildGeometry, which gets only the style and not the text. The loops
    // reuse one layout, so each call must replace all that the previous text left.
    void PrepareLayout(std::u16string_view text, const TextLayoutStyle& style)
    {
        layout.PrepareLayout(text, style, typeface, Pixels, Pixels);
    }

    /// The left upper corners of the drawn letters, lines separated by "/": "0 10 / 0".
    std::string Letters(const TextLayoutStyle& style)
    {
        std::string result;
        float y = -1;
        for (const GlyphQuad& quad : layout.BuildGeometry(style).letters)
        {
            // The start value -1 keeps a separator from the front. Only drawn letters are seen
            // here, so an empty line adds no "/" of its own; that is why BreaksLines compares the
            // line count too.
            result += y >= 0 && quad.y0 != y ? "/ " : "";
            y = quad.y0;
            // The typeface's left bearing of 1 is taken off again, which leaves the pen position.
            result += std::to_string(std::lround(quad.x0 * Pixels) - 1) + " ";
        }
        return result;
    }

    PlainTypeface typeface;
    TextLayout layout;
};

// At 45 pixels "abc " takes 40 and d would end at 50, so "def" moves down as a whole. At 35 the
// same happens although the blank ends at 40. A word wider than the box is split between letters,
// and a line takes at least one letter even if the box is only half a pixel wide, or breaking
// would never end.
TEST_F(TextLayoutTest, BreaksLines)
{
    struct Case
    {
        std::u16string text;
        float width; // 0: not wrapped
        std::string letters;
        uint32_t lines;
    };
    const Case cases[] = {
        {u"", 0, "", 0},
        {u"a\n", 0, "0 ", 1},
        {u"\n", 0, "", 1},
        {u"ab\n\nc", 0, "0 10 / 0 ", 3},
        {u"abc def", 71, "0 10 20 40 50 60 ", 1},
        {u"abc def", 70, "0 10 20 / 0 10 20 ", 2}, // the last letter must not touch the edge
        {u"abc def", 45, "0 10 20 / 0 10 20 ", 2},
        {u"abc def", 35, "0 10 20 / 0 10 20 ", 2}, // the blank may stand out
        {u"abcdef", 35, "0 10 20 / 0 10 20 ", 2},  // no place to break
        {u"ab", 5, "0 / 0 ", 2},
        {u"ab", 0.5f, "0 / 0 ", 2},
        {u"\u4E00\u4E01\u4E02", 25, "0 10 / 0 ", 2}, // between any two ideographs
        {u"a\tb", 25, "0 / 0 ", 2},                  // at a tab
        {u"a#", 0, "0 10 ", 1},                      // a letter that the typeface lacks
    };
    for (const Case& test : cases)
    {
        TextLayoutStyle style = WrapAt(test.width > 0 ? test.width : 500);
        style.wrap = test.width > 0 ? TextWrap::LayoutBox : TextWrap::None;
        PrepareLayout(test.text, style);
        EXPECT_EQ(Letters(style), test.letters) << testing::PrintToString(test.text) << " at " << test.width;
        EXPECT_EQ(layout.GetLineCount(), test.lines) << testing::PrintToString(test.text);
    }
}

// The box is 45 wide and 200 high. "a b " takes 40 and c goes to a second line, 10 wide. Right
// alignment therefore starts at 145 - 40 = 105 and 145 - 10 = 135; centring gives 102.5 and 117.5,
// expected as whole pixels 102 and 117. Justifying shares the spare 5 pixels between two blanks,
// which moves b from 120 to 122, and leaves the last line alone. Two lines are 40 high, so the top
// is at 300 - 40 = 260 or 100 + 160 / 2 = 180.
TEST_F(TextLayoutTest, Aligns)
{
    struct Case
    {
        TextAlign align;
        TextVerticalAlign vertical;
        std::string letters;
        int top; // pixels
    };
    const Case cases[] = {
        {TextAlign::Left, TextVerticalAlign::Top, "100 120 / 100 ", 100},
        {TextAlign::Right, TextVerticalAlign::Bottom, "105 125 / 135 ", 260}, // the blank at the break counts
        {TextAlign::Centre, TextVerticalAlign::Centre, "102 122 / 117 ", 180},
        {TextAlign::Justify, TextVerticalAlign::Top, "100 122 / 100 ", 100},
    };
    for (const Case& test : cases)
    {
        TextLayoutStyle style = WrapAt(0);
        style.positionBox = style.layoutBox = Box(100, 100, 145, 300);
        style.align = test.align;
        style.verticalAlign = test.vertical;
        PrepareLayout(u"a b c", style);
        EXPECT_EQ(Letters(style), test.letters);
        EXPECT_NEAR(layout.GetBounds().ymin * Pixels, test.top, 0.1);
    }

    TextLayoutStyle wrong;
    // A value beyond the four alignments above must already fail in PrepareLayout, before any
    // geometry is built.
    wrong.align = static_cast<TextAlign>(4);
    Fault::TestLog log;
    EXPECT_THROW(PrepareLayout(u"a", wrong), dbFatalError);
}

TEST_F(TextLayoutTest, MeasuresWholeLinesWhereverTheyAre)
{
    TextLayoutStyle style = WrapAt(100);
    // Centred in such a box, the text would lie so far down that a float could no longer tell its
    // top from its bottom. The height must come out as 20 per line all the same.
    style.positionBox.ymax = style.layoutBox.ymax = FLT_MAX; // as tall as it gets
    style.verticalAlign = TextVerticalAlign::Centre;
    PrepareLayout(u"a long text of several lines", style);
    const MathPrim::Rect2f bounds = layout.GetBounds();
    EXPECT_NEAR((bounds.ymax - bounds.ymin) * Pixels, 20 * float(layout.GetLineCount()), 0.1);
    EXPECT_LE(bounds.xmax * Pixels, 100);

    style.positionBox = Box(0, 0, 10, 10);
    // Unwrapped, the 18 characters take 180 pixels. The bounds tell the full width and aren't cut
    // at the box of 10.
    style.wrap = TextWrap::None;
    PrepareLayout(u"wider than its box", style);
    EXPECT_NEAR(layout.GetBounds().xmax * Pixels, 180, 0.1);
}

// Scrolled by -11, the letters reach from -7 to 5. The cut is at -1, which removes 6 of 12 rows:
// v0 becomes 0.5, and the top colour lies halfway between 00 and C0, at 60. To the right the cut
// is at 15, within b (11 to 19) and before c, which begins at 21.
TEST_F(TextLayoutTest, CutsLettersAtTheBox)
{
    TextLayoutStyle style;
    style.positionBox = Box(0, 0, 14, 100);
    style.scrollY = -11.0f / Pixels; // the letters begin 4 below the line's top and are 12 high
    style.textTop = 0xFF000000;
    style.textBottom = 0xFFC00000;
    PrepareLayout(u"abc", style);
    const std::vector<GlyphQuad>& letters = layout.BuildGeometry(style).letters;
    ASSERT_EQ(letters.size(), 2u); // c is outside
    EXPECT_NEAR(letters[0].y0 * Pixels, -1, 0.01) << "one pixel more than the box";
    EXPECT_NEAR(letters[0].v0, 0.5f, 0.001);
    EXPECT_EQ(letters[0].top, 0xFF600000);
    EXPECT_EQ(letters[0].bottom, 0xFFC00000);
    EXPECT_NEAR(letters[1].x1 * Pixels, 15, 0.01);
}

TEST_F(TextLayoutTest, ColoursFollowRangesAndSelection)
{
    TextLayoutStyle style = WrapAt(25);
    // A range holds from its first character up to the next range: b to c have the first colour, d
    // and e the second, and a keeps the style's own.
    style.colourRanges = {{1, 0xFF111111, 0xFF111111}, {4, 0xFF444444, 0xFF444444}};
    style.selection = true;
    style.selectionStart = 3;
    // The end is exclusive, so c and d are selected and e isn't. Their selection colour wins over
    // both ranges.
    style.selectionEnd = 5;
    style.shadow = true;
    PrepareLayout(u"ab cde", style);
    const TextLayout::Geometry& geometry = layout.BuildGeometry(style);
    std::vector<uint32_t> colours;
    for (const GlyphQuad& quad : geometry.letters)
    {
        colours.push_back(quad.top);
    }
    EXPECT_EQ(colours, (std::vector<uint32_t>{0xFFFFFFFF, 0xFF111111, 0xFF000000, 0xFF000000, 0xFF444444}));
    // The lines are "ab ", "cd" and "e". The selection fills the second one, hence a single
    // rectangle.
    ASSERT_EQ(geometry.selection.size(), 1u);
    EXPECT_NEAR(geometry.selection[0].x1 * Pixels, 20, 0.01);
    EXPECT_NEAR(geometry.selection[0].y0 * Pixels, 20, 0.01);
    EXPECT_NEAR(geometry.selection[0].y1 * Pixels, 40, 0.01);
    ASSERT_EQ(geometry.shadow.size(), 5u);
    EXPECT_NEAR((geometry.shadow[0].x0 - geometry.letters[0].x0) * Pixels, 1, 0.01);
    // The shadow stays black even under b, which a range colours.
    EXPECT_EQ(geometry.shadow[1].top, 0xFF000000u);
}

// An index behind the end counts as the end: 99 gives the same place as 3. Behind a final line end
// the caret goes to the next line, although BreaksLines counts only one line for "a\\n". Empty
// text has a caret as well, placed by the alignment.
TEST_F(TextLayoutTest, CaretStandsWhereTheNextLetterGoes)
{
    struct Case
    {
        std::u16string text;
        uint32_t index;
        TextAlign align;
        int x, y; // pixels
    };
    const Case cases[] = {
        {u"abc", 0, TextAlign::Left, 100, 0},  {u"abc", 2, TextAlign::Left, 120, 0},
        {u"abc", 3, TextAlign::Left, 130, 0},  {u"abc", 99, TextAlign::Left, 130, 0},
        {u"a\nb", 1, TextAlign::Left, 110, 0}, {u"a\nb", 2, TextAlign::Left, 100, 20},
        {u"a\n", 2, TextAlign::Left, 100, 20}, {u"", 0, TextAlign::Centre, 150, 0},
        {u"", 0, TextAlign::Right, 200, 0},    {u"ab", 2, TextAlign::Right, 200, 0},
    };
    for (const Case& test : cases)
    {
        TextLayoutStyle style;
        style.positionBox = style.layoutBox = Box(100, 0, 200, 100);
        style.caret = true;
        style.caretIndex = test.index;
        style.align = test.align;
        PrepareLayout(test.text, style);
        const std::vector<TextRect>& caret = layout.BuildGeometry(style).caret;
        ASSERT_EQ(caret.size(), 1u) << testing::PrintToString(test.text);
        // The caret begins one pixel left of the pen position.
        EXPECT_NEAR(caret[0].x0 * Pixels, test.x - 1, 0.01)
            << testing::PrintToString(test.text) << test.index;
        EXPECT_NEAR(caret[0].y0 * Pixels, test.y, 0.01) << testing::PrintToString(test.text) << test.index;
    }
}

// The lines hold characters 0 to 3, 4 to 7 and 8. A point beside or below the text goes to the
// closest line and character; right of "def" that is f (6), not the line end (7). IsInside takes a
// start and a count, here 4 and 3 for "def", and has no such tolerance: x = 35 is already outside.
TEST_F(TextLayoutTest, FindsCharacters)
{
    TextLayoutStyle style = WrapAt(45);
    PrepareLayout(u"abc def\ng", style); // three lines
    struct Case
    {
        float x, y;
        uint32_t nearest;
        bool isInDef;
    };
    const Case cases[] = {
        {5, 5, 0, false},  {19, 5, 1, false},  {300, 5, 3, false}, {-50, -50, 0, false},
        {15, 30, 5, true}, {35, 30, 6, false}, {5, 50, 8, false},  {5, 300, 8, false},
    };
    for (const Case& test : cases)
    {
        uint32_t character = 99;
        EXPECT_TRUE(layout.FindNearest(test.x / Pixels, test.y / Pixels, character));
        EXPECT_EQ(character, test.nearest) << test.x << " " << test.y;
        EXPECT_EQ(layout.IsInside(test.x / Pixels, test.y / Pixels, 4, 3), test.isInDef)
            << test.x << " " << test.y;
    }
    uint32_t character = 0;
    PrepareLayout(u"", style);
    // Without characters there is no nearest one, which the result has to tell.
    EXPECT_FALSE(layout.FindNearest(0, 0, character));
}
}
