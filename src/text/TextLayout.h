#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "text/FontRender.h"
#include "text/FontTypeface.h"
#include "text/TextLayoutStyle.h"

/// One text, broken into lines and put in place. Inside all is counted in pixels, so that letters stand on
/// whole ones and stay crisp; callers get fractions of the viewport.
///
/// A letter's cell reaches from its pen position to that of the next letter, and over the height of the line.
/// Cells are what is measured, hit, selected and marked by the caret.
class TextLayout
{
public:
    /// Memory of an earlier text is used again.
    void PrepareLayout(std::u16string_view text, const TextLayoutStyle&, FontTypeface&, int pixelWidth,
                       int pixelHeight);

    /// What is to be drawn, in this order. Made at the first call after PrepareLayout, which must have had an
    /// equal style.
    struct Geometry
    {
        std::vector<TextRect> selection, caret;
        std::vector<GlyphQuad> shadow, letters;
    };
    const Geometry& BuildGeometry(const TextLayoutStyle&);

    uint32_t GetLineCount() const { return uint32_t(mLines.size()); }
    size_t GetGlyphCount() const { return mGlyphs.size(); }

    /// Around all lines; all 0 without any.
    MathPrim::Rect2f GetBounds() const;

    /// The character whose cell is nearest to the point, the first one among equals. False without any.
    bool FindNearest(float x, float y, uint32_t& character) const;

    /// Whether the point lies in the cell of one of these characters.
    bool IsInside(float x, float y, uint32_t first, uint32_t count) const;

    /// Left edge of the character's cell, or the end of the text.
    float GetPen(uint32_t character) const { return FindPen(character).x / mWidth; }

private:
    struct GlyphRunEntry
    {
        const FontTypeface::Letter* letter; // null: nothing is drawn
        int advance;
        char16_t character;
    };
    struct TextLine
    {
        uint32_t first = 0, count = 0;
        float x = 0, y = 0;
        float gap = 0; // added to each blank
    };
    struct Pen
    {
        float x, y;
    };
    struct Edges
    {
        float left, right, top, bottom;
    };

    void BuildGlyphRun(std::u16string_view text, FontTypeface&);
    void SplitLines();
    void WrapLines(uint32_t limit);
    uint32_t FindLineBreak(uint32_t lineStart, uint32_t overflowing) const;
    void AddLine(uint32_t first, uint32_t end);
    void PlaceLines(const TextLayoutStyle&);
    float ComputeVerticalOffset(const TextLayoutStyle&) const;
    void ComputeLineOffset(const TextLayoutStyle&, float available, TextLine&);

    Pen FindPen(uint32_t character) const;
    template<class F> void VisitCells(const TextLine&, F visit) const;
    bool IsVisible(const TextLine&) const;
    void BuildGlyphQuads(const TextLayoutStyle&, int shift, std::vector<GlyphQuad>& quads) const;
    void BuildSelectionRects(const TextLayoutStyle&, std::vector<TextRect>& rects) const;
    void BuildCaretRect(const TextLayoutStyle&, std::vector<TextRect>& rects) const;
    void AddRect(Edges, MathPrim::PackedColour top, MathPrim::PackedColour bottom,
                 std::vector<TextRect>& rects) const;

    std::vector<GlyphRunEntry> mGlyphs; // one for each character
    std::vector<TextLine> mLines;
    float mWidth = 1, mHeight = 1; // of the viewport
    int mLetterHeight = 0;
    float mLineStep = 0; // from one line to the next
    TextLine mBehind{};  // an empty line at the end, for a caret behind the last line end
    Edges mClip{};
    Geometry mGeometry;
    bool mHasGeometry = false;
};
