/*
 * Covers fonts from their description files to pixels on the screen. Start gives a test its device
 * and font database, AddFont registers a typeface from a description, and the tests then ask for
 * letters, pages and layouts. Letters are drawn into pages, where a page is one colour channel of
 * a texture, so four typefaces can share one texture. Texts are collected between BeginRender and
 * EndRender, and a recorder on the device shows how many draws they become. Positions and sizes of
 * layouts are parts of the screen, which is why many numbers are multiplied or divided by Width.
 */
#include "FontFixture.h"

#include "tests/support/Mutator.h"
#include "text/FontTypefaceTexture.h"

namespace
{
constexpr uint32_t FontChannel = dbChannel("FONT");
// Parts of a table without its braces, so that a test can append further settings. The file is
// spelled with other capitals than in the descriptions below, and both spellings have to be found.
const char* const Sans = "type = 'FreeType2', file = 'DejaVuSans.ttf', sizeDefault = 16";
const char* const Mono = "type = 'FreeType2', file = 'dejavusansmono.ttf', sizeDefault = 16";

FontTypefaceTexture& Find(const char* name)
{
    // The name must belong to a loaded typeface, as an unknown one gives null. A typeface of
    // another class ends in std::bad_cast.
    return dynamic_cast<FontTypefaceTexture&>(*FontDB::Instance()->FindTypeface(name));
}

/// Each table of a font file is as likely as any other, however small it is.
std::string MutateFontFile(Mutator& mutator, const std::string& good)
{
    // The layout of a TrueType file: a header of 12 bytes, then an entry of 16 bytes for each
    // table, with the table's offset at byte 8 and its length at byte 12.
    constexpr size_t headSize = 12, entrySize = 16, offsetAt = 8;
    const auto read = [&](size_t at) {
        size_t number = 0;
        for (size_t i = at; i < at + 4; ++i)
        {
            // Numbers in the file have their highest byte first.
            number = number << 8 | uint8_t(good[i]);
        }
        return number;
    };
    // Byte 5 is the low byte of the number of tables. The extra choice, 0, stands for the header
    // and the directory.
    const size_t table = mutator.Pick(uint8_t(good[5]) + 1u);
    if (table == 0)
    {
        return mutator.Mutate(good, 0, 300);
    }
    // Table 3, for example, has its entry at 12 + 2 * 16 = 44, its offset at 52 and its length at
    // 56. At most the first 100 bytes of a table are hit, where its own header lies.
    const size_t entry = headSize + (table - 1) * entrySize, start = read(entry + offsetAt);
    return mutator.Overwrite(good, start, start + std::min<size_t>(read(entry + offsetAt + 4), 100));
}

TEST_F(FontTest, RefusesBrokenDescriptions)
{
    Start();
    data.Write("Font/broken.ttf", std::string(5000, 'x'));
    // It opens as a typeface, so the refusal comes later than for broken.ttf, when size 16 is
    // asked for.
    data.Write("Font/fixed.bdf", // has glyphs of one size only
               "STARTFONT 2.1\nFONT fixed\nSIZE 1 72 72\nFONTBOUNDINGBOX 1 1 0 0\nCHARS 1\nSTARTCHAR a\n"
               "ENCODING 97\nSWIDTH 1000 0\nDWIDTH 1 0\nBBX 1 1 0 0\nBITMAP\n80\nENDCHAR\nENDFONT\n");
    struct Case
    {
        const char* table;
        const char* reason;
    };
    const Case cases[] = {
        {"type = 'FreeType2', sizeDefault = 16", "Failed to read font attributes"},
        {"type = 'FreeType2', file = 'dejavusans.ttf'", "Failed to read font size"},
        {"type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = -1", "Failed to read font size"},
        {"type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = 0/0", "Failed to read font size"},
        {"type = 'FreeType2', file = 'none.ttf', sizeDefault = 16", "Failed to open font file"},
        {"type = 'FreeType2', file = 'broken.ttf', sizeDefault = 16", "Failed to create typeface"},
        {"type = 'Windows', name = 'DejaVu Sans'", "Failed to read font size"},
        {"type = 'FreeType2', file = 'fixed.bdf', sizeDefault = 16", "Failed to set size"},
    };
    for (const Case& test : cases)
    {
        Fault::TestLog log;
        EXPECT_FALSE(AddFont("Bad", test.table)) << test.table;
        EXPECT_TRUE(log.Contains(test.reason)) << test.table;
        // One message per refusal: the first reason must not be followed by others that result
        // from it.
        EXPECT_EQ(log.Count(FontChannel), 1) << test.table;
    }
    // No factory knows these types. That is refused as well, but without a message on the font
    // channel.
    for (const char* foreign : {"type = 'Woodcut', sizeDefault = 16", "sizeDefault = 16"})
    {
        Fault::TestLog log;
        EXPECT_FALSE(AddFont("Bad", foreign)) << foreign;
        EXPECT_EQ(log.Count(FontChannel), 0) << foreign;
    }
    EXPECT_EQ(FontDB::Instance()->FindTypeface("Bad"), nullptr);
    EXPECT_EQ(FontDB::Instance()->FindTypeface(""), nullptr);
    // No typeface is left to fall back on, so drawing must do nothing and the height is 0.
    Font::DrawTextInRect({0, 1, 0, 1}, u"nothing to draw it with", "", 0xFFFFFFFF);
    EXPECT_EQ(Font::GetFontHeight(""), 0);
}

TEST_F(FontTest, MutatedFontsAndDescriptionsAreRefusedOrWriteTexts)
{
    const Fault::TestLog log;
    Mutator mutator;
    const std::string sans =
        "font = { type = 'FreeType2', file = 'bad.ttf', sizeDefault = 16, sizeLock = false, "
        "missingChar = '?', spaceChar = ' ' }";
    const std::string installed =
        "font = { type = 'Windows', name = 'DejaVu Sans', sizeDefault = 12, bold = true }";
    const std::string good = ReadSample(data.Path("Font/dejavusansmono.ttf"));
    int loaded = 0;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        Start(); // it keeps the font files that it has read
        // Damages either the font file or its description and leaves the other intact, so that a
        // broken description doesn't hide what a broken font does. Of the rounds with a damaged
        // text, every second one uses the installed font.
        const bool isFontFile = round % 3 != 0;
        data.Write("Font/bad.ttf", isFontFile ? MutateFontFile(mutator, good) : good);
        data.Write("Font/bad.fnt", isFontFile ? sans : mutator.MutateText(round % 2 ? sans : installed));
        loaded += FontDB::Instance()->LoadFontFile("Data:Font/bad.fnt");
        Font::LayoutText(u"Wave \u00E9\n1.5", {});
        Font::DrawTextInRect({0, 0.1f, 0, 0.1f}, u"AV (g)", "", 0xFFFFFFFF);
        // Typefaces own textures, so the database goes before the device.
        FontDB::Destroy();
        sp::Device::Shutdown();
    }
    // At least some rounds must get through, or the lines that lay out and draw would have had no
    // damaged font to work with.
    EXPECT_GT(loaded, 0);
}

TEST_F(FontTest, KeepsTheFirstOfTwoEqualNamesAndTheFirstOfAllAsDefault)
{
    Start();
    data.Write("Font/b.fnt", std::string("font = { ") + Mono + " }");
    data.Write("Font/a.fnt", std::string("font = { ") + Sans + " }");
    std::filesystem::create_directory(data.Path("Font/more"));
    data.Write("Font/more/b.fnt", "font = { type = 'Windows', name = 'DejaVu Sans', sizeDefault = 12 }");
    FontDB::Instance()->LoadAll();
    // b.fnt was written first, but a.fnt is loaded first: the order follows the names, not the
    // time of writing.
    EXPECT_EQ(FontDB::Instance()->GetDefaultName(), "a");

    Fault::TestLog log;
    // Names are compared without regard to case, which is also why the message below gives the
    // name as "b".
    FontTypeface* first = FontDB::Instance()->FindTypeface("B");
    ASSERT_NE(first, nullptr);
    EXPECT_FALSE(FontDB::Instance()->LoadFontFile("Data:Font/more/b.fnt"));
    EXPECT_TRUE(log.Contains("Duplicate typeface definition (b)"));
    EXPECT_EQ(FontDB::Instance()->FindTypeface("b"), first);
    // There is one factory for a type, and the database already has its own for FreeType2.
    EXPECT_THROW(FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>()),
                 dbFatalError);
}

TEST_F(FontTest, SizesFollowTheDisplayHeight)
{
    Start();
    ASSERT_TRUE(AddFont("scaled", Sans));
    ASSERT_TRUE(AddFont("locked", std::string(Sans) + ", sizeLock = true"));
    ASSERT_TRUE(AddFont("installed", "type = 'windows', name = 'DejaVu Sans', sizeDefault = 12"));
    const int scaled = Find("scaled").GetHeight(), locked = Find("locked").GetHeight();
    EXPECT_EQ(scaled, locked);
    EXPECT_EQ(Find("installed").GetHeight(), 12);
    const float width = Font::LayoutText(u"a text", {}).xmax;

    // Twice the width and height, so the shape of the screen stays the same and the sizes should
    // double, except for the locked one.
    ASSERT_TRUE(sp::Device::Instance()->SetMode({.width = 2 * Width, .height = 2 * Height}));
    // Both heights are rounded to whole pixels, so double the first may be off by one.
    EXPECT_NEAR(Find("scaled").GetHeight(), 2 * scaled, 1);
    EXPECT_EQ(Find("locked").GetHeight(), locked);
    EXPECT_EQ(Find("installed").GetHeight(), 24);
    EXPECT_EQ(FontDB::Instance()->GetDefaultName(), "scaled");
    EXPECT_NEAR(Font::LayoutText(u"a text", {}).xmax, width, 0.01) << "the same part of a larger screen";
}

TEST_F(FontTest, DrawsALetterOnce)
{
    Start();
    ASSERT_TRUE(AddFont("sans", Sans));
    ASSERT_TRUE(AddFont("mono", Mono));
    FontTypefaceTexture &sans = Find("sans"), &mono = Find("mono");
    const FontTypeface::Letter* letter = sans.GetLetter(u'g');
    ASSERT_NE(letter, nullptr);
    // The same pointer means that the letter was found again and not drawn into the page a second
    // time.
    EXPECT_EQ(sans.GetLetter(u'g'), letter);
    EXPECT_EQ(letter->metrics.advance, 8); // 12 pixels to the em square
    // The two typefaces use different channels of one texture.
    EXPECT_EQ(sans.GetPageTexture(letter->page), mono.GetPageTexture(mono.GetLetter(u'g')->page));

    // control characters take no room, blanks have no glyph
    EXPECT_EQ(sans.GetLetter(u'\n')->metrics.advance, 0);
    EXPECT_GT(sans.GetLetter(u' ')->metrics.advance, 0);
    EXPECT_EQ(sans.GetLetter(u' ')->metrics.width, 0);

    // columns of equal width stay so, other letters are kerned
    ASSERT_TRUE(AddFont("large", "type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = 60"));
    FontTypefaceTexture& large = Find("large");
    // In this pair the V moves under the arm of the A, so the step is shorter than the advance of
    // A alone.
    EXPECT_LT(large.GetAdvance(large.GetLetter(u'A'), large.GetLetter(u'V')),
              large.GetLetter(u'A')->metrics.advance);
    // The loop also visits the zero that ends the literal, which is replaced by a digit.
    for (const char16_t c : u"iWlAV.")
    {
        EXPECT_EQ(mono.GetAdvance(mono.GetLetter(u'W'), mono.GetLetter(c ? c : u'1')), 7);
    }
}

TEST_F(FontTest, FourTypefacesShareATextureAndInstalledOnesHaveTheirOwn)
{
    Start();
    const char* const names[] = {"a", "b", "c", "d", "e"};
    for (int i = 0; i < 5; ++i)
    {
        ASSERT_TRUE(AddFont(names[i], Sans));
        EXPECT_EQ(Find(names[i]).GetPageChannel(0), i % 4);
        // The first four typefaces take the channels 0 to 3 of one texture; the fifth starts again
        // at channel 0 of a new one.
        EXPECT_EQ(Find(names[i]).GetPageTexture(0) == Find("a").GetPageTexture(0), i < 4);
        EXPECT_EQ(Find(names[i]).GetPageTexture(0)->GetWidth(), 128);
    }
    // Letters stay one texel away from the edge of the page. An installed font starts right at the
    // edge, as the 0 below shows.
    EXPECT_EQ(Find("a").GetLetter(u' ')->u0, 1 / 128.0f);

    ASSERT_TRUE(AddFont("installed", "type = 'Windows', name = 'DejaVu Sans', sizeDefault = 12"));
    EXPECT_EQ(Find("installed").GetPageChannel(0), 3);
    EXPECT_EQ(Find("installed").GetPageTexture(0)->GetWidth(), 256);
    EXPECT_EQ(Find("installed").GetLetter(u'?')->u0, 0);
}

TEST_F(FontTest, TakesMissingLettersFromAnotherFace)
{
    Start();
    ASSERT_TRUE(AddFont("sans", Sans));
    ASSERT_TRUE(AddFont("mono", Mono));
    // The second is a noncharacter of Unicode, so no font has a glyph for it and the box for
    // unknown letters appears.
    constexpr char16_t Hebrew = u'\u05E9', Nowhere = u'\uFDD0';
    const GlyphMetrics box = Find("mono").GetLetter(Nowhere)->metrics;
    const GlyphMetrics letter = Find("mono").GetLetter(Hebrew)->metrics;
    // Without another face, both letters would be the same box. The width taken from the sans
    // typeface shows where the letter came from.
    EXPECT_NE(letter.width, box.width);
    EXPECT_EQ(letter.width, Find("sans").GetLetter(Hebrew)->metrics.width);
}

TEST_F(FontTest, OpensPagesUntilAllLettersHaveRoom)
{
    Start();
    ASSERT_TRUE(
        AddFont("huge", "type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = 100, sizeLock = true"));
    FontTypefaceTexture& huge = Find("huge");
    int pages = 0;
    for (char16_t c = u'!'; c <= u'~'; ++c)
    {
        const FontTypeface::Letter* letter = huge.GetLetter(c);
        ASSERT_NE(letter, nullptr);
        // The count of pages so far is also the index of the next new one, so a letter may open
        // that page but not skip it.
        EXPECT_LE(letter->page, pages) << "no page is left out";
        pages = std::max(pages, letter->page + 1);
        EXPECT_NE(huge.GetPageTexture(letter->page), nullptr);
    }
    // A texture has four channels and thus four pages, so a fifth page needs a second texture.
    EXPECT_GT(pages, 4) << "more than one texture";
    const int lastPage = pages - 1;
    // The dot comes last but fits into space left on an earlier page, so older pages have to be
    // tried before a new one is opened.
    EXPECT_LT(huge.GetLetter(u'\u00B7')->page, lastPage) << "small letters fill the gaps";

    // a headline on a large display
    ASSERT_TRUE(AddFont("large", "type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = 250"));
    const FontTypeface::Letter* wide = Find("large").GetLetter(u'W');
    ASSERT_NE(wide, nullptr);
    // A letter too large for a page of 128 gets one of 256, and its share of the page is computed
    // with that width.
    EXPECT_EQ(Find("large").GetPageTexture(wide->page)->GetWidth(), 256);
    EXPECT_EQ(wide->du, float(wide->metrics.width) / 256);

    ASSERT_TRUE(AddFont("larger",
                        "type = 'FreeType2', file = 'dejavusans.ttf', sizeDefault = 1500, sizeLock = true"));
    // No page is large enough for this one. The caller gets null and has to live without the
    // letter.
    EXPECT_EQ(Find("larger").GetLetter(u'W'), nullptr);
}

TEST_F(FontTest, TextsOfOnePageThatFollowEachOtherAreOneDraw)
{
    Start();
    ASSERT_TRUE(AddFont("sans", Sans));
    ASSERT_TRUE(AddFont("mono", Mono));
    std::vector<sp::Device::DrawRecord> draws;
    sp::Device::Instance()->SetRecorder(&draws);
    TextLayoutStyle style;
    style.positionBox = style.layoutBox = {0, 1, 0, 1};
    style.shadow = true;
    Font::BeginRender();
    for (int i = 0; i < 50; ++i)
    {
        style.fontName = i < 30 ? "sans" : "mono";
        Font::BeginRender(); // brackets nest
        Font::DrawLayout(u"Rifles: 80", style);
        Font::EndRender();
    }
    // The change to the other typeface sent the first 30 texts. The inner EndRender calls send
    // nothing, so the remaining 20 wait for the outermost one.
    EXPECT_EQ(draws.size(), 1u);
    Font::EndRender();
    ASSERT_EQ(draws.size(), 2u);
    EXPECT_EQ(draws[0].shader, "font");
    // Of the 10 characters the blank has no glyph, which leaves 9. With shadows and 6 vertices to
    // a quad, 30 texts make 3240 vertices.
    EXPECT_EQ(draws[0].vertices, 30 * 9 * 2 * 6); // letters, shadows

    // what lies below letters is drawn before them
    draws.clear();
    style.selection = true;
    style.selectionEnd = 3;
    Font::DrawLayout(u"Rifles", style);
    sp::Device::Instance()->SetRecorder(nullptr);
    ASSERT_EQ(draws.size(), 3u);
    // The background of the selection: a single rectangle without a texture.
    EXPECT_EQ(draws[0].tex0, 0u);
    EXPECT_EQ(draws[0].vertices, 6);
}

TEST_F(FontTest, LettersReachTheScreenPixelByPixel)
{
    Start(true);
    ASSERT_TRUE(AddFont("sans", Sans));
    sp::Device& device = *sp::Device::Instance();
    // Reading the back buffer happens within this frame, before anything is presented.
    ASSERT_TRUE(device.BeginFrame());
    device.Clear(sp::ClearAll, 0xFF000000, 1, 0);
    Font::BeginRender();
    // On a screen of 800 by 600 these are the pixels 80.24 and 120.24. The letter must move to 80
    // and 120, since blending between pixels would blur it.
    Font::DrawTextInRect({0.1003f, 1, 0.2004f, 1}, u"g", "", 0xFFFFFFFF); // not quite on a pixel
    Font::EndRender();
    std::vector<uint32_t> pixels;
    int width = 0, height = 0;
    ASSERT_TRUE(device.ReadBackBuffer(pixels, width, height));

    FontTypefaceTexture& sans = Find("sans");
    const FontTypeface::Letter& letter = *sans.GetLetter(u'g');
    constexpr int side = 128;
    std::vector<uint32_t> page(size_t(side) * side);
    ASSERT_TRUE(sans.GetPageTexture(letter.page)->ReadPixels(0, page.data(), side * 4));
    // The comparison below takes the red byte of the page, which is channel 0.
    ASSERT_EQ(sans.GetPageChannel(letter.page), 0);
    const auto u = size_t(letter.u0 * side), v = size_t(letter.v0 * side);
    int bright = 0;
    for (int y = 0; y < letter.metrics.height; ++y)
    {
        for (int x = 0; x < letter.metrics.width; ++x)
        {
            const int wanted = page[(v + size_t(y)) * side + u + size_t(x)] >> 16 & 0xFF;
            const int column = 80 + letter.metrics.left + x, row = 120 + letter.metrics.top + y;
            // White on black makes a colour byte equal to the letter's coverage, so it can be
            // compared with the page directly.
            EXPECT_NEAR(int(pixels[size_t(row * width + column)] & 0xFF), wanted, 2) << x << " " << y;
            bright += wanted > 200;
        }
    }
    // Guards against two empty pictures that agree.
    EXPECT_GT(bright, 10);
}

TEST_F(FontTest, RenderDataDrawLayersInOrder)
{
    Start();
    ASSERT_TRUE(AddFont("sans", Sans));
    const FontTypefaceTexture& sans = Find("sans");
    const GlyphQuad quad{0, 1, 0, 1, 0, 1, 0, 1, Find("sans").GetLetter(u'a')->page, 0xFFFFFFFF, 0xFFFFFFFF};
    const TextRect rect{0, 1, 0, 1, 0xFF000000, 0xFF000000};
    const auto data = FontRender::CreateRenderData();
    FontRender::AddGlyphs(data, 1, sans, {{quad, quad}});
    FontRender::AddRects(data, 1, {{rect}});
    FontRender::AddRects(data, 0, {{rect, rect, rect}});
    FontRender::AddGlyphs(data, 1, sans, {{quad}});

    FontRender& renderer = FontDB::Instance()->GetRenderer();
    std::vector<sp::Device::DrawRecord> draws;
    sp::Device::Instance()->SetRecorder(&draws);
    // Layers go from low to high whatever the order of adding, so the three rectangles of layer 0
    // come first. In layer 1 the later quad joins the two glyphs of its page, which gives 3 quads,
    // and the single rectangle follows.
    renderer.DrawRenderData(data);
    std::vector<int> quads;
    for (const sp::Device::DrawRecord& draw : draws)
    {
        quads.push_back(draw.vertices / 6);
    }
    EXPECT_EQ(quads, (std::vector{3, 3, 1}));
    draws.clear();
    FontRender::ClearRenderData(data);
    // Cleared data stays usable and draws nothing, and so does a null pointer.
    renderer.DrawRenderData(data);
    renderer.DrawRenderData(nullptr);
    sp::Device::Instance()->SetRecorder(nullptr);
    EXPECT_TRUE(draws.empty());
}

TEST_F(FontTest, ScrollKeepsTheCaretInTheField)
{
    Start();
    ASSERT_TRUE(AddFont("mono", Mono)); // 7 pixels a letter
    struct Case
    {
        size_t length;
        uint32_t caret;
        TextAlign align;
        float scroll;
        int wanted; // pixels
    };
    // The field is 100 pixels wide. 10 letters take 70 and need no scrolling; 20 take 140, so a
    // caret at the end needs -40. With -40, a caret at 70 shows at 30 and nothing moves, but one
    // at 14 would be at -26, so the scroll becomes -14. Centred text starts at -20 and
    // right-aligned text at -40, which gives the last two.
    const Case cases[] = {
        {10, 10, TextAlign::Left, 0, 0},     {20, 20, TextAlign::Left, 0, -40},
        {20, 10, TextAlign::Left, -40, -40}, {20, 2, TextAlign::Left, -40, -14},
        {20, 20, TextAlign::Centre, 0, -20}, {20, 0, TextAlign::Right, 0, 40},
    };
    for (const Case& test : cases)
    {
        TextLayoutStyle style;
        style.positionBox = style.layoutBox = {0.5f, 0.5f + 100.0f / Width, 0, 1};
        style.scrollX = test.scroll / Width;
        style.caretIndex = test.caret;
        style.align = test.align;
        const float scroll = Font::GetCaretScroll(std::u16string(test.length, u' '), style);
        EXPECT_NEAR(scroll * Width, test.wanted, 0.1) << test.length << " " << test.caret;
    }
}
}
