#include "text/TextLayout.h"

#include <cfloat>

#include "kits/fault/Fault.h"

namespace
{
using MathPrim::PackedColour;

bool IsBlank(char16_t c)
{
    return c == u' ' || c == u'\t' || c == u'\n';
}

/// East Asian writing, whose lines may end before any letter.
bool IsIdeograph(char16_t c)
{
    return (c >= 0x1100 && c <= 0x11FF) || (c >= 0x3000 && c <= 0xD7AF) || (c >= 0xF900 && c <= 0xFAFF) ||
           (c >= 0xFF00 && c <= 0xFFDC);
}

/// Down to a whole pixel. Positions that should be whole may lie a little below.
float Snap(float pixels)
{
    return std::floor(pixels + 0.01f);
}

PackedColour BlendPacked(PackedColour top, PackedColour bottom, float t)
{
    return top == bottom ? top : MathPrim::Colour::LerpPacked(top, bottom, std::clamp(t, 0.0f, 1.0f));
}

/// A box without end has no middle and no far edge to align at.
float GetFreeSpace(float available, float used)
{
    constexpr float Endless = 1e6f; // pixels
    return available < Endless ? available - used : 0;
}

/// Colours by character: ranges in order, on top of them the selection.
class ColourQuery
{
public:
    struct Pair
    {
        PackedColour top, bottom;
        bool operator==(const Pair&) const = default;
    };

    explicit ColourQuery(const TextLayoutStyle& style)
        : mStyle(style), mNext(style.colourRanges.begin()), mCurrent{style.textTop, style.textBottom}
    {}

    /// Asked with rising characters.
    Pair Get(uint32_t character)
    {
        for (; mNext != mStyle.colourRanges.end() && mNext->first <= character; ++mNext)
        {
            mCurrent = {mNext->top, mNext->bottom};
        }
        const bool selected =
            mStyle.selection && character >= mStyle.selectionStart && character < mStyle.selectionEnd;
        return selected ? Pair{mStyle.selectedTextTop, mStyle.selectedTextBottom} : mCurrent;
    }

private:
    const TextLayoutStyle& mStyle;
    std::vector<ColourRange>::const_iterator mNext;
    Pair mCurrent;
};
}

void TextLayout::PrepareLayout(std::u16string_view text, const TextLayoutStyle& style, FontTypeface& typeface,
                               int pixelWidth, int pixelHeight)
{
    mHasGeometry = false;
    mWidth = float(std::max(pixelWidth, 1));
    mHeight = float(std::max(pixelHeight, 1));
    mLetterHeight = typeface.GetHeight();
    const MathPrim::Rect2f& box = style.positionBox;
    mClip = {box.xmin * mWidth - 1, box.xmax * mWidth + 1, box.ymin * mHeight - 1, box.ymax * mHeight + 1};

    BuildGlyphRun(text, typeface);
    mLines.clear();
    if (style.wrap == TextWrap::None)
    {
        SplitLines();
    }
    else
    {
        const float width =
            style.wrap == TextWrap::Width ? style.wrapWidth : style.layoutBox.xmax - style.layoutBox.xmin;
        constexpr float Widest = 1e9f;
        WrapLines(width > 0 ? uint32_t(std::min(width * mWidth, Widest)) : 0);
    }
    PlaceLines(style);
}

void TextLayout::BuildGlyphRun(std::u16string_view text, FontTypeface& typeface)
{
    mGlyphs.resize(text.size());
    const FontTypeface::Letter* last = nullptr;
    for (size_t i = 0; i < text.size(); ++i)
    {
        const char16_t character = text[i];
        const char16_t drawn =
            character == u'\t' ? typeface.GetSpecialChar(FontTypeface::SpaceChar) : character;
        const FontTypeface::Letter* letter = drawn ? typeface.GetLetter(drawn) : nullptr;
        if (!letter && drawn)
        {
            letter = typeface.GetLetter(typeface.GetSpecialChar(FontTypeface::MissingChar));
        }
        mGlyphs[i] = {letter, 0, character};
        if (i > 0)
        {
            mGlyphs[i - 1].advance = typeface.GetAdvance(last, letter);
        }
        last = letter;
    }
    if (last)
    {
        mGlyphs.back().advance = last->metrics.advance;
    }
}

void TextLayout::AddLine(uint32_t first, uint32_t end)
{
    mLines.push_back({.first = first, .count = end - first});
}

void TextLayout::SplitLines()
{
    const auto end = uint32_t(mGlyphs.size());
    uint32_t start = 0;
    for (uint32_t i = 0; i < end; ++i)
    {
        if (mGlyphs[i].character == u'\n')
        {
            AddLine(start, i);
            start = i + 1;
        }
    }
    if (start < end)
    {
        AddLine(start, end);
    }
}

/// Lines stay narrower than the limit, in pixels.
void TextLayout::WrapLines(uint32_t limit)
{
    const auto end = uint32_t(mGlyphs.size());
    uint32_t start = 0, sum = 0;
    for (uint32_t i = 0; i < end;)
    {
        if (mGlyphs[i].character == u'\n')
        {
            AddLine(start, i);
            start = ++i;
            sum = 0;
            continue;
        }
        sum += uint32_t(mGlyphs[i].advance);
        if (sum < limit)
        {
            ++i;
            continue;
        }
        const uint32_t next = FindLineBreak(start, i);
        AddLine(start, next);
        i = start = next;
        sum = 0;
    }
    if (sum > 0)
    {
        AddLine(start, end);
    }
}

/// Where the line after the one that became too long starts.
uint32_t TextLayout::FindLineBreak(uint32_t lineStart, uint32_t overflowing) const
{
    for (uint32_t i = overflowing; i > lineStart; --i)
    {
        if (IsBlank(mGlyphs[i].character))
        {
            return i + 1;
        }
        if (IsIdeograph(mGlyphs[i].character))
        {
            return i;
        }
    }
    return std::max(overflowing, lineStart + 1); // a letter wider than the line has it to itself
}

/// From the top of the layout box to the first line.
float TextLayout::ComputeVerticalOffset(const TextLayoutStyle& style) const
{
    const float available = (style.layoutBox.ymax - style.layoutBox.ymin) * mHeight;
    const auto lines = float(std::max(mLines.size(), size_t(1)));
    const float free = std::max(GetFreeSpace(available, lines * mLineStep), 0.0f);
    switch (style.verticalAlign)
    {
    case TextVerticalAlign::Top:
        return 0;
    case TextVerticalAlign::Bottom:
        return free;
    case TextVerticalAlign::Centre:
        return free / 2;
    }
    dbFatal(__FILE__, __LINE__, "Unknown paragraph format");
}

void TextLayout::PlaceLines(const TextLayoutStyle& style)
{
    mLineStep = float(mLetterHeight) + (style.spacingAbove + style.spacingBelow) * mHeight;
    float y = (style.positionBox.ymin + style.scrollY + style.spacingAbove) * mHeight +
              ComputeVerticalOffset(style);
    const float width =
        style.wrap == TextWrap::Width ? style.wrapWidth : style.layoutBox.xmax - style.layoutBox.xmin;
    for (TextLine& line : mLines)
    {
        ComputeLineOffset(style, width * mWidth, line);
        line.y = y;
        y += mLineStep;
    }
    mBehind = {.first = uint32_t(mGlyphs.size())};
    ComputeLineOffset(style, width * mWidth, mBehind);
    mBehind.y = y;
}

void TextLayout::ComputeLineOffset(const TextLayoutStyle& style, float available, TextLine& line)
{
    float used = 0;
    int blanks = 0;
    for (uint32_t i = line.first; i < line.first + line.count; ++i)
    {
        used += float(mGlyphs[i].advance);
        blanks += IsBlank(mGlyphs[i].character);
    }
    const float free = GetFreeSpace(available, used);
    line.x = (style.positionBox.xmin + style.scrollX) * mWidth;
    line.gap = 0;
    switch (style.align)
    {
    case TextAlign::Left:
        break;
    case TextAlign::Right:
        line.x += free;
        break;
    case TextAlign::Centre:
        line.x += free / 2;
        break;
    case TextAlign::Justify:
    {
        if (blanks > 0)
        {
            line.gap = free / float(blanks);
        }
        break;
    }
    default:
        dbFatal(__FILE__, __LINE__, "Unknown horizontal alignment");
    }
}

/// visit(index, glyph, left, right) for each cell from left to right.
template<class F> void TextLayout::VisitCells(const TextLine& line, F visit) const
{
    float x = line.x;
    for (uint32_t i = line.first; i < line.first + line.count; ++i)
    {
        const GlyphRunEntry& glyph = mGlyphs[i];
        const float right = x + float(glyph.advance) + (IsBlank(glyph.character) ? line.gap : 0);
        visit(i, glyph, x, right);
        x = right;
    }
}

TextLayout::Pen TextLayout::FindPen(uint32_t character) const
{
    const bool isBehind =
        mGlyphs.empty() || (character >= mGlyphs.size() && mGlyphs.back().character == u'\n');
    if (isBehind || mLines.empty())
    {
        return {mBehind.x, mBehind.y};
    }
    const auto after = std::upper_bound(mLines.begin(), mLines.end(), character,
                                        [](uint32_t at, const TextLine& line) { return at < line.first; });
    const TextLine& line = after == mLines.begin() ? mLines.front() : after[-1];
    Pen pen{line.x, line.y};
    VisitCells(line, [&](uint32_t i, const GlyphRunEntry&, float, float right) {
        if (i < character)
        {
            pen.x = right;
        }
    });
    return pen;
}

MathPrim::Rect2f TextLayout::GetBounds() const
{
    if (mLines.empty())
    {
        return {};
    }
    float left = FLT_MAX, right = -FLT_MAX;
    for (const TextLine& line : mLines)
    {
        float end = line.x;
        VisitCells(line, [&](uint32_t, const GlyphRunEntry&, float, float cellEnd) { end = cellEnd; });
        left = std::min(left, line.x);
        right = std::max(right, end);
    }
    const float top = mLines.front().y, bottom = mLines.back().y + float(mLetterHeight);
    return {left / mWidth, right / mWidth, top / mHeight, bottom / mHeight};
}

bool TextLayout::FindNearest(float x, float y, uint32_t& character) const
{
    float nearest = FLT_MAX;
    for (const TextLine& line : mLines)
    {
        const float down =
            std::max({line.y / mHeight - y, y - (line.y + float(mLetterHeight)) / mHeight, 0.0f});
        VisitCells(line, [&](uint32_t i, const GlyphRunEntry&, float left, float right) {
            const float across = std::max({left / mWidth - x, x - right / mWidth, 0.0f});
            const float distance = across * across + down * down;
            if (distance < nearest)
            {
                nearest = distance;
                character = i;
            }
        });
    }
    return nearest < FLT_MAX;
}

bool TextLayout::IsInside(float x, float y, uint32_t first, uint32_t count) const
{
    x *= mWidth;
    y *= mHeight;
    bool inside = false;
    for (const TextLine& line : mLines)
    {
        if (y < line.y || y > line.y + float(mLetterHeight))
        {
            continue;
        }
        VisitCells(line, [&](uint32_t i, const GlyphRunEntry&, float left, float right) {
            inside |= i >= first && i - first < count && x >= left && x <= right;
        });
    }
    return inside;
}

const TextLayout::Geometry& TextLayout::BuildGeometry(const TextLayoutStyle& style)
{
    if (mHasGeometry)
    {
        return mGeometry;
    }
    mHasGeometry = true;
    mGeometry.selection.clear();
    mGeometry.caret.clear();
    mGeometry.shadow.clear();
    mGeometry.letters.clear();
    BuildGlyphQuads(style, 0, mGeometry.letters);
    if (style.shadow)
    {
        BuildGlyphQuads(style, 1, mGeometry.shadow);
    }
    if (style.selection)
    {
        BuildSelectionRects(style, mGeometry.selection);
    }
    if (style.caret)
    {
        BuildCaretRect(style, mGeometry.caret);
    }
    return mGeometry;
}

/// Letters may reach a little over their line.
bool TextLayout::IsVisible(const TextLine& line) const
{
    const auto height = float(mLetterHeight);
    return line.y + 2 * height >= mClip.top && line.y - height <= mClip.bottom;
}

/// shift: 0 for the letters, 1 for the shadow, which is moved by a pixel and black.
void TextLayout::BuildGlyphQuads(const TextLayoutStyle& style, int shift, std::vector<GlyphQuad>& quads) const
{
    ColourQuery colours(style);
    for (const TextLine& line : mLines)
    {
        if (!IsVisible(line))
        {
            continue;
        }
        std::optional<ColourQuery::Pair>
            unshaded; // letters of a line in the same colours are shaded as its first
        ColourQuery::Pair shaded{};
        VisitCells(line, [&](uint32_t i, const GlyphRunEntry& glyph, float penX, float) {
            if (!glyph.letter || glyph.letter->metrics.width <= 0 || glyph.letter->metrics.height <= 0)
            {
                return;
            }
            const FontTypeface::Letter& letter = *glyph.letter;
            const auto width = float(letter.metrics.width), height = float(letter.metrics.height);
            const float left = Snap(penX) + float(letter.metrics.left + shift);
            const float top = Snap(line.y) + float(letter.metrics.top + shift);

            // what is left inside the box, as shares of the bitmap
            const float x0 = std::max((mClip.left - left) / width, 0.0f);
            const float x1 = std::min((mClip.right - left) / width, 1.0f);
            const float y0 = std::max((mClip.top - top) / height, 0.0f);
            const float y1 = std::min((mClip.bottom - top) / height, 1.0f);
            if (x0 >= x1 || y0 >= y1)
            {
                return;
            }
            constexpr PackedColour Alpha = 0xFF000000;
            const ColourQuery::Pair colour =
                shift ? ColourQuery::Pair{style.textTop & Alpha, style.textBottom & Alpha} : colours.Get(i);
            if (std::exchange(unshaded, colour) != colour)
            {
                shaded = {BlendPacked(colour.top, colour.bottom, y0),
                          BlendPacked(colour.top, colour.bottom, y1)};
            }
            quads.push_back({.x0 = (left + x0 * width) / mWidth,
                             .x1 = (left + x1 * width) / mWidth,
                             .y0 = (top + y0 * height) / mHeight,
                             .y1 = (top + y1 * height) / mHeight,
                             .u0 = letter.u0 + x0 * letter.du,
                             .u1 = letter.u0 + x1 * letter.du,
                             .v0 = letter.v0 + y0 * letter.dv,
                             .v1 = letter.v0 + y1 * letter.dv,
                             .page = letter.page,
                             .top = shaded.top,
                             .bottom = shaded.bottom});
        });
    }
}

/// A rectangle on whole pixels, as far as it lies inside the box.
void TextLayout::AddRect(Edges edges, PackedColour top, PackedColour bottom,
                         std::vector<TextRect>& rects) const
{
    const float upper = Snap(edges.top), lower = Snap(edges.bottom), height = std::max(lower - upper, 1.0f);
    const float x0 = std::max(Snap(edges.left), mClip.left), x1 = std::min(Snap(edges.right), mClip.right);
    const float y0 = std::max(upper, mClip.top), y1 = std::min(lower, mClip.bottom);
    if (x0 < x1 && y0 < y1)
    {
        rects.push_back({x0 / mWidth, x1 / mWidth, y0 / mHeight, y1 / mHeight,
                         BlendPacked(top, bottom, (y0 - upper) / height),
                         BlendPacked(top, bottom, (y1 - upper) / height)});
    }
}

void TextLayout::BuildSelectionRects(const TextLayoutStyle& style, std::vector<TextRect>& rects) const
{
    for (const TextLine& line : mLines)
    {
        Edges edges{FLT_MAX, -FLT_MAX, line.y, line.y + float(mLetterHeight)};
        VisitCells(line, [&](uint32_t i, const GlyphRunEntry&, float left, float right) {
            if (i >= style.selectionStart && i < style.selectionEnd)
            {
                edges.left = std::min(edges.left, left);
                edges.right = right;
            }
        });
        if (edges.left < edges.right)
        {
            AddRect(edges, style.selectionTop, style.selectionBottom, rects);
        }
    }
}

void TextLayout::BuildCaretRect(const TextLayoutStyle& style, std::vector<TextRect>& rects) const
{
    const Pen pen = FindPen(style.caretIndex);
    AddRect({pen.x - 1, pen.x + 1, pen.y, pen.y + float(mLetterHeight)}, style.caretTop, style.caretBottom,
            rects);
}
