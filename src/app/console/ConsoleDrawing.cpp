#include <algorithm>
#include <cmath>

#include "app/console/Console.h"
#include "kits/calc/Text.h"
#include "kits/draw/Device.h"
#include "text/Font.h"

namespace
{
constexpr float openHeight = 0.5f; // of the screen, and the seconds that it takes to open
constexpr float blinkTime = 0.5f;  // seconds on, and again off
constexpr float margin = 0.005f;   // left of the text
constexpr MathPrim::PackedColour globalBackground = 0xE1000000;
constexpr MathPrim::PackedColour selectionColour = 0xFF0A246A;
constexpr MathPrim::PackedColour textColour = 0xFFFFFFFF;

void DrawRectangle(float right, float bottom, MathPrim::PackedColour colour)
{
    sp::Device& device = *sp::Device::Instance();
    sp::Scene scene;
    scene.SetProjectionMode(1);
    scene.Begin();
    const Dictionary::Key inFront = Dictionary::Instance().GetKey("nodepth");
    device.PushTechnique(inFront);
    const float x = right * 2 - 1, y = 1 - bottom * 2;
    const sp::Vertex corners[] = {{-1, 1, 0, colour, 0, 0}, {x, 1, 0, colour, 0, 0},
                                  {-1, y, 0, colour, 0, 0}, {x, 1, 0, colour, 0, 0},
                                  {x, y, 0, colour, 0, 0},  {-1, y, 0, colour, 0, 0}};
    device.Draw(nullptr, sp::DrawTriangles, corners, int(std::size(corners)));
    device.PopTechnique();
    scene.End();
}

TextLayoutStyle MakeStyle(const std::string& font, float top, float height)
{
    TextLayoutStyle style;
    style.fontName = font;
    style.positionBox = MathPrim::Rect2f(margin, 1, top, top + height);
    style.layoutBox = style.positionBox;
    return style;
}
}

float Console::GetLineHeight() const
{
    const float height = Font::GetFontHeight(mFontName);
    return height > 0 ? height : 0.02f; // without the font
}

int Console::GetPageSize() const
{
    return std::max(1, int(std::floor(openHeight / GetLineHeight())) - 2);
}

bool Console::FindCharacter(float x, float y, size_t& position) const
{
    const float top = mSlide - GetLineHeight();
    if (!mIsDragging && (y < top || y >= mSlide))
    {
        return false;
    }
    std::u16string prompt;
    Utf8ToWide(GetPrompt(), prompt);
    const std::u16string line = prompt + mEditLine.GetText() + u' '; // a place behind the last character
    uint32_t character = 0;
    if (!Font::HitTestCharacter(line, MakeStyle(mFontName, top, GetLineHeight()), x, y, character) ||
        character < prompt.size())
    {
        return false;
    }
    position = character - prompt.size();
    return true;
}

void Console::Draw(float seconds)
{
    mTime += seconds;
    mSlide = std::clamp(mSlide + (mIsOpen ? seconds : -seconds), 0.0f, openHeight);
    if (mSlide == 0 && !mIsOpen)
    {
        mIsVisible = false;
    }
    if (!mIsVisible || !sp::Device::Instance())
    {
        return;
    }
    mIsDrawing = true;
    DrawBackground();
    Font::BeginRender();
    DrawEditLine();
    DrawOutput();
    Font::EndRender();
    mIsDrawing = false;
}

void Console::DrawBackground() const
{
    DrawRectangle(1, mSlide, mState == GlobalState ? globalBackground : mStateKeys[size_t(mState)].colour);
}

void Console::DrawEditLine() const
{
    std::u16string line;
    Utf8ToWide(GetPrompt(), line);
    const auto prompt = uint32_t(line.size());
    line += mEditLine.GetText();

    TextLayoutStyle style = MakeStyle(mFontName, mSlide - GetLineHeight(), GetLineHeight());
    style.caret = std::fmod(mTime - mCursorTime, 2 * blinkTime) < blinkTime;
    style.caretIndex = prompt + uint32_t(mEditLine.GetCursor());
    style.caretTop = style.caretBottom = textColour;
    style.selection = mEditLine.HasSelection();
    style.selectionStart = prompt + uint32_t(mEditLine.GetSelectionStart());
    style.selectionEnd = prompt + uint32_t(mEditLine.GetSelectionEnd());
    style.selectionTop = style.selectionBottom = selectionColour;
    style.selectedTextTop = style.selectedTextBottom = textColour;
    style.scrollX = Font::GetCaretScroll(line, style);
    Font::DrawLayout(line, style);
}

void Console::DrawOutput() const
{
    const float height = GetLineHeight();
    float top = mSlide - 2 * height;
    for (int line = mScroll; line < mOutput.GetCount() && top > -height; ++line, top -= height)
    {
        Font::DrawLayout(mOutput.GetFromEnd(line), MakeStyle(mFontName, top, height));
    }
}
