#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/calc/Types.h"

enum class TextWrap : uint32_t
{
    None,      // lines end at line ends only
    LayoutBox, // and at the width of the layout box
    Width      // and at the style's wrap width
};

enum class TextAlign : int32_t
{
    Left,
    Right,
    Centre,
    Justify // both edges, by widening the blanks
};

enum class TextVerticalAlign : int32_t
{
    Top,
    Bottom,
    Centre
};

/// Colours of the text from one character up to the next range.
struct ColourRange
{
    uint32_t first; // index in UTF-16 units
    MathPrim::PackedColour top, bottom;

    bool operator==(const ColourRange&) const = default;
};

/// How a text is laid out and drawn. A new style is ready for plain white text; the caller names a typeface
/// and gives the boxes.
///
/// Boxes, spacing, scroll and widths are fractions of the viewport, y down. Colours are 0xAARRGGBB; between a
/// top and a bottom colour a letter shades from its upper to its lower edge. Characters are counted in UTF-16
/// units.
struct TextLayoutStyle
{
    /// Everything as in a new style.
    void Reset() { *this = {}; }

    bool operator==(const TextLayoutStyle&) const = default;

    std::string fontName;         // empty: the default typeface when measuring, else none
    MathPrim::Rect2f positionBox; // the text begins at its top left corner and is cut off at its edges
    MathPrim::Rect2f layoutBox;   // its size is that in which the text is wrapped and aligned
    TextWrap wrap = TextWrap::None;
    float scrollX = 0, scrollY = 0; // moves the text, not the edges
    TextAlign align = TextAlign::Left;
    TextVerticalAlign verticalAlign = TextVerticalAlign::Top;
    float spacingAbove = 0, spacingBelow = 0; // of every line

    std::vector<ColourRange> colourRanges; // sorted; before the first one the text colours hold
    MathPrim::PackedColour textTop = 0xFFFFFFFF, textBottom = 0xFFFFFFFF;
    MathPrim::PackedColour selectedTextTop = 0xFF000000, selectedTextBottom = 0xFF000000;
    MathPrim::PackedColour selectionTop = 0xFFFFFFFF, selectionBottom = 0xFFFFFFFF;
    MathPrim::PackedColour caretTop = 0xFF808080, caretBottom = 0xFF808080;

    bool shadow = false; // a black copy one pixel to the right and down
    bool caret = false;
    bool selection = false;
    uint32_t selectionStart = 0, selectionEnd = 0; // the end is not selected
    uint32_t caretIndex = 0;                       // the caret stands before this character
    float wrapWidth = 0;                           // for TextWrap::Width, also the width to align in
};
