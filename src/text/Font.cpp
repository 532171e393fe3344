#include "text/Font.h"

#include "text/FontDB.h"
#include "text/FontTypefaceTexture.h"

namespace Font
{
namespace
{
/// The text alone, without what is drawn around it. Null without the typeface.
const TextLayout* Measure(std::u16string_view text, const TextLayoutStyle& style)
{
    FontDB* fonts = FontDB::Instance();
    if (!fonts)
    {
        return nullptr;
    }
    TextCache::Entry* entry = nullptr;
    if (style.shadow || style.caret || style.selection)
    {
        TextLayoutStyle plain = style;
        plain.shadow = plain.caret = plain.selection = false;
        entry = fonts->LayOut(text, plain);
    }
    else
    {
        entry = fonts->LayOut(text, style);
    }
    return entry ? &entry->layout : nullptr;
}
}

void BeginRender()
{
    if (FontDB* fonts = FontDB::Instance())
    {
        const MathPrim::Rect2f viewport = FontRender::GetViewport();
        fonts->ResetPixelSize();
        fonts->SetPixelSize(int(float(fonts->GetPixelWidth()) * (viewport.xmax - viewport.xmin)),
                            int(float(fonts->GetPixelHeight()) * (viewport.ymax - viewport.ymin)));
        fonts->GetRenderer().Begin();
    }
}

void EndRender()
{
    if (FontDB* fonts = FontDB::Instance())
    {
        fonts->GetRenderer().End();
        if (!fonts->GetRenderer().IsOpen())
        {
            fonts->ResetPixelSize();
        }
    }
}

void DrawLayout(std::u16string_view text, const TextLayoutStyle& style)
{
    FontDB* fonts = FontDB::Instance();
    TextCache::Entry* entry = fonts && !style.fontName.empty() ? fonts->LayOut(text, style) : nullptr;
    if (!entry)
    {
        return;
    }
    const FontTypefaceTexture& typeface = *entry->GetTypeface();
    const TextLayout::Geometry& geometry = entry->layout.BuildGeometry(style);
    FontRender& renderer = fonts->GetRenderer();
    renderer.DrawRects(geometry.selection);
    renderer.DrawRects(geometry.caret);
    renderer.DrawGlyphs(typeface, geometry.shadow);
    renderer.DrawGlyphs(typeface, geometry.letters);
}

void DrawTextInRect(const MathPrim::Rect2f& rect, std::u16string_view text, std::string_view fontName,
                    MathPrim::PackedColour colour)
{
    TextLayoutStyle style;
    const FontTypeface* typeface = FontDB::Instance() ? FontDB::Instance()->FindTypeface(fontName) : nullptr;
    style.fontName = fontName.empty() && typeface ? typeface->GetName() : fontName;
    style.positionBox = style.layoutBox = rect;
    style.textTop = style.textBottom = colour;
    DrawLayout(text, style);
}

MathPrim::Rect2f LayoutText(std::u16string_view text, const TextLayoutStyle& style)
{
    const TextLayout* layout = Measure(text, style);
    return layout ? layout->GetBounds() : MathPrim::Rect2f();
}

bool HitTestCharacter(std::u16string_view text, const TextLayoutStyle& style, float x, float y,
                      uint32_t& character)
{
    const TextLayout* layout = style.fontName.empty() ? nullptr : Measure(text, style);
    return layout && layout->FindNearest(x, y, character);
}

bool HitTestRange(std::u16string_view text, uint32_t first, uint32_t count, float x, float y,
                  const TextLayoutStyle& style)
{
    const TextLayout* layout = Measure(text, style);
    return layout && layout->IsInside(x, y, first, count);
}

uint32_t CountLines(std::u16string_view text, const TextLayoutStyle& style)
{
    const TextLayout* layout = style.fontName.empty() ? nullptr : Measure(text, style);
    return layout ? layout->GetLineCount() : 0;
}

float GetCaretScroll(std::u16string_view text, const TextLayoutStyle& style)
{
    const TextLayout* layout = Measure(text, style);
    if (!layout)
    {
        return style.scrollX;
    }
    const float caret = layout->GetPen(style.caretIndex) - style.scrollX;
    const float leftmost = std::min(style.scrollX, style.positionBox.xmax - caret);
    return std::max(leftmost, style.positionBox.xmin - caret);
}

float GetLineHeight(const TextLayoutStyle& style, float lines)
{
    const float height = style.fontName.empty() ? 0 : GetFontHeight(style.fontName);
    return height > 0 ? (height + style.spacingAbove + style.spacingBelow) * lines : 0;
}

float GetFontHeight(std::string_view fontName)
{
    const FontDB* fonts = FontDB::Instance();
    const FontTypeface* typeface = fonts ? fonts->FindTypeface(fontName) : nullptr;
    return typeface ? float(typeface->GetHeight()) / float(fonts->GetPixelHeight()) : 0;
}

Math::Vector2f GetScreenScale()
{
    const FontDB* fonts = FontDB::Instance();
    return fonts ? Math::Vector2f{1.0f / float(fonts->GetPixelWidth()), 1.0f / float(fonts->GetPixelHeight())}
                 : Math::Vector2f{0, 0};
}
}
