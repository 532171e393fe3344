#pragma once

#include <cstdint>
#include <string_view>

#include "kits/calc/Types.h"
#include "text/TextLayoutStyle.h"

/// Draws and measures text. Positions and sizes are fractions of the viewport, y down; characters are counted
/// in UTF-16 units. Without the typeface that is asked for nothing is drawn, and the answer is 0 or false. A
/// text that did not change since it was last asked for costs next to nothing. Main thread.
namespace Font
{
/// Around drawing; measuring works anywhere. Between the two, texts may be put off to be drawn together: see
/// FontRender::Begin.
void BeginRender();
void EndRender();

void DrawLayout(std::u16string_view text, const TextLayoutStyle&);

/// One colour, from the rectangle's top left corner on. An empty name means the default typeface.
void DrawTextInRect(const MathPrim::Rect2f&, std::u16string_view text, std::string_view fontName,
                    MathPrim::PackedColour);

/// Where the text's lines lie, whether inside the position box or not.
MathPrim::Rect2f LayoutText(std::u16string_view text, const TextLayoutStyle&);

/// The character nearest to the point. False for an empty text.
bool HitTestCharacter(std::u16string_view text, const TextLayoutStyle&, float x, float y,
                      uint32_t& character);

/// Whether the point lies on one of these characters.
bool HitTestRange(std::u16string_view text, uint32_t first, uint32_t count, float x, float y,
                  const TextLayoutStyle&);

uint32_t CountLines(std::u16string_view text, const TextLayoutStyle&);

/// The scrollX nearest to the style's with which the caret stands inside the position box.
float GetCaretScroll(std::u16string_view text, const TextLayoutStyle&);

/// Height of so many lines, with the style's spacing.
float GetLineHeight(const TextLayoutStyle&, float lines);
float GetFontHeight(std::string_view fontName);

/// Width and height of a pixel.
Math::Vector2f GetScreenScale();
}
