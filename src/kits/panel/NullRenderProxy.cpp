#include "kits/panel/NullRenderProxy.h"
#include <algorithm>
#include <cmath>

namespace
{
constexpr float LetterWidth = 0.01f, LetterHeight = 0.02f;

/// What a program gets for a file that cannot be opened.
class NoMovie : public RenderProxy::RPMovie
{
public:
    bool Play() override { return false; }
    bool Stop() override { return false; }
    bool Pause() override { return false; }
    bool Resume() override { return false; }
    void SeekFraction(float) override {}
    float GetTime() override { return 0; }
    void SetAlpha(float) override {}
    bool Update(float) override { return false; }
    bool IsFinished() override { return false; }
    bool IsValid() override { return false; }
    void Render() override {}
    void SetRect(const MathPrim::Rect2f&, float) override {}
};
}

RenderProxy::Point NullRenderProxy::MeasureText(const UITextStyle& style, const std::u16string& text,
                                                float maxWidth, float s)
{
    const Point line = MeasureTextLine(style, text, s);
    if (!style.wrap || line.x <= maxWidth || maxWidth < LetterWidth)
    {
        return line;
    }
    return {maxWidth, LetterHeight * std::ceil(line.x / maxWidth)};
}

RenderProxy::Point NullRenderProxy::MeasureTextLine(const UITextStyle&, const std::u16string& text, float)
{
    return {LetterWidth * float(text.size()), text.empty() ? 0 : LetterHeight};
}

bool NullRenderProxy::HitTestTextRange(const std::u16string& text, int first, int count, const Rect2f& layout,
                                       const Rect2f&, Point p, const UITextStyle&, float)
{
    const int at = int(std::floor((p.x - layout.xmin) / LetterWidth));
    return at >= first && at < first + count && at < int(text.size());
}

float NullRenderProxy::GetCaretScroll(const UITextStyle&, const Rect2f& position, const Rect2f& layout,
                                      const std::u16string&, int caret, float)
{
    const float scroll = layout.xmin - position.xmin, at = LetterWidth * float(caret);
    return std::max(std::min(scroll, position.xmax - position.xmin - at), -at);
}

int NullRenderProxy::HitTestText(const UITextStyle&, const Rect2f&, const Rect2f& layout,
                                 const std::u16string& text, Point p, float)
{
    const int at = int(std::floor((p.x - layout.xmin) / LetterWidth));
    return std::clamp(at, 0, std::max(int(text.size()) - 1, 0));
}

RenderProxy::RPMovie* NullRenderProxy::CreateMovie(const char*)
{
    return new NoMovie;
}
