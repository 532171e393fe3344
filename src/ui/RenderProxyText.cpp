// The part of RenderProxyImp that draws and measures text.
#include "text/Font.h"
#include "ui/RenderProxyImp.h"

namespace
{
using Rect2f = RenderProxy::Rect2f;

/// Text is laid out in fractions of the viewport, into which a projection squeezes the interface.
class Mapping
{
public:
    explicit Mapping(float s) : mScale(s > 0 && std::isfinite(s) ? s : 1), mMargin((1 - mScale) / 2) {}

    float ToViewport(float x) const { return mScale * x + mMargin; }
    Rect2f ToViewport(const Rect2f& r) const
    {
        return {ToViewport(r.xmin), ToViewport(r.xmax), r.ymin, r.ymax};
    }
    float ToInterface(float width) const { return width / mScale; }
    RenderProxy::Point GetSize(const Rect2f& r) const
    {
        return {ToInterface(r.xmax - r.xmin), r.ymax - r.ymin};
    }

private:
    float mScale, mMargin;
};

TextAlign ToTextAlign(int32_t align)
{
    if (align == 1)
    {
        return TextAlign::Centre;
    }
    if (align == 2)
    {
        return TextAlign::Right;
    }
    return TextAlign::Left;
}

TextVerticalAlign ToVerticalAlign(int32_t align)
{
    if (align == 1)
    {
        return TextVerticalAlign::Centre;
    }
    if (align == 2)
    {
        return TextVerticalAlign::Bottom;
    }
    return TextVerticalAlign::Top;
}

TextLayoutStyle MakeStyle(const UITextStyle& from, const Rect2f& position, const Rect2f& layout)
{
    TextLayoutStyle style;
    const auto* typeface = from.typeface.Data<RenderProxy::RPTypeface>();
    if (typeface && typeface->GetName())
    {
        style.fontName = typeface->GetName();
    }
    style.positionBox = position;
    style.layoutBox = layout;
    style.scrollX = layout.xmin - position.xmin;
    style.scrollY = layout.ymin - position.ymin;
    style.wrap = from.wrap ? TextWrap::LayoutBox : TextWrap::None;
    style.align = ToTextAlign(from.hAlign);
    style.verticalAlign = ToVerticalAlign(from.vAlign);
    style.textTop = from.textTop;
    style.textBottom = from.textBottom;
    style.caretTop = from.caretTop;
    style.caretBottom = from.caretBottom;
    style.shadow = from.shadow;
    return style;
}
}

void RenderProxyImp::OpenText()
{
    if (!std::exchange(mTextIsOpen, true))
    {
        Font::BeginRender();
    }
}

void RenderProxyImp::CloseText()
{
    if (std::exchange(mTextIsOpen, false))
    {
        Font::EndRender();
    }
}

void RenderProxyImp::BeginText()
{
    DrawVertices();
    OpenText();
}

void RenderProxyImp::EndText()
{
    CloseText();
}

/// Inside a frame the text stays open, so that texts which follow upon each other are drawn together.
void RenderProxyImp::DrawText(const UITextStyle& from, const Rect2f& position, const Rect2f& layout,
                              const std::u16string& text, const std::vector<UIColourRange>* ranges,
                              bool caret, uint32_t caretIndex, int, int)
{
    const Mapping mapping(mScale);
    TextLayoutStyle style = MakeStyle(from, mapping.ToViewport(position), mapping.ToViewport(layout));
    style.caret = caret;
    style.caretIndex = caretIndex;
    if (ranges)
    {
        for (const UIColourRange& range : *ranges)
        {
            style.colourRanges.push_back({range.first, range.ownColours ? range.top : from.textTop,
                                          range.ownColours ? range.bottom : from.textBottom});
        }
    }
    DrawVertices();
    ApplyBlendMode();
    const bool stayOpen = mInFrame || mTextIsOpen;
    OpenText();
    Font::DrawLayout(text, style);
    if (!stayOpen)
    {
        CloseText();
    }
}

RenderProxy::Point RenderProxyImp::MeasureText(const UITextStyle& style, const std::u16string& text,
                                               float maxWidth, float s)
{
    const Mapping mapping(s);
    const Rect2f box =
        mapping.ToViewport({0, std::max(maxWidth, 0.0f), 0, std::numeric_limits<float>::max()});
    return mapping.GetSize(Font::LayoutText(text, MakeStyle(style, box, box)));
}

RenderProxy::Point RenderProxyImp::MeasureTextLine(const UITextStyle& style, const std::u16string& text,
                                                   float s)
{
    const Rect2f box(0, 1, 0, 1);
    return Mapping(s).GetSize(Font::LayoutText(text, MakeStyle(style, box, box)));
}

bool RenderProxyImp::HitTestTextRange(const std::u16string& text, int first, int count, const Rect2f& layout,
                                      const Rect2f& position, Point point, const UITextStyle& from,
                                      float pointScale)
{
    const Mapping mapping(mScale);
    const TextLayoutStyle style = MakeStyle(from, mapping.ToViewport(position), mapping.ToViewport(layout));
    return first >= 0 && count > 0 &&
           Font::HitTestRange(text, uint32_t(first), uint32_t(count), Mapping(pointScale).ToViewport(point.x),
                              point.y, style);
}

float RenderProxyImp::GetCaretScroll(const UITextStyle& from, const Rect2f& position, const Rect2f& layout,
                                     const std::u16string& text, int caret, float s)
{
    const Mapping mapping(s);
    TextLayoutStyle style = MakeStyle(from, mapping.ToViewport(position), mapping.ToViewport(layout));
    style.caretIndex = uint32_t(std::max(caret, 0));
    return mapping.ToInterface(Font::GetCaretScroll(text, style));
}

int RenderProxyImp::HitTestText(const UITextStyle& from, const Rect2f& position, const Rect2f& layout,
                                const std::u16string& text, Point point, float s)
{
    const Mapping mapping(s);
    const TextLayoutStyle style = MakeStyle(from, mapping.ToViewport(position), mapping.ToViewport(layout));
    uint32_t character = 0;
    Font::HitTestCharacter(text, style, mapping.ToViewport(point.x), point.y, character);
    return int(character);
}
