#include "kits/host/Ime.h"

#include "kits/fault/Utf.h"
#include "kits/host/Window.h"
#include "kits/host/WindowEvents.h"

#include <SDL.h>

#include <algorithm>
#include <string>
#include <string_view>

namespace Plat::Ime
{

namespace
{
constexpr char kFont[] = "UI";

struct Colour
{
    float c[4];
};

struct Style
{
    Colour text = {{1, 1, 1, 1}};
    Colour typed = {{0.1f, 0.1f, 0.1f, 1}};
    Colour target = {{0.2f, 0.3f, 0.6f, 1}};
    unsigned char translucence = 0;
};

struct State
{
    Render2DInterface* renderer = nullptr;
    Style next, style;
    bool disabled = false;
    bool allowed = false;
    float x = 0, y = 0;
    std::u16string composition;
    size_t targetStart = 0, targetEnd = 0; // units of the composition
};

State gState;

Colour ToColour(const float c[4])
{
    return {{c[0], c[1], c[2], c[3]}};
}

void CancelComposition()
{
    if (!gState.composition.empty())
    {
        SDL_ClearComposition();
    }
    gState.composition.clear();
}

/// Where a character of the composition begins, in units.
size_t UnitOf(std::u16string_view text, int character)
{
    size_t position = 0;
    for (; character > 0 && position < text.size(); --character)
    {
        Fault::NextChar(text, position);
    }
    return position;
}

void FillBox(float left, float top, float right, float bottom, const Colour& colour)
{
    const float alpha = colour.c[3] * float(255 - gState.style.translucence) / 255.0f;
    const auto corner = [&](float x, float y) {
        return ImeVertex{x, y, {colour.c[0], colour.c[1], colour.c[2], alpha}};
    };
    const ImeVertex box[6] = {corner(left, top),     corner(right, top),   corner(right, bottom),
                              corner(right, bottom), corner(left, bottom), corner(left, top)};
    gState.renderer->DrawTriangles(box, 6);
}
}

bool Initialize(Render2DInterface* renderer)
{
    gState.renderer = renderer;
    return renderer != nullptr;
}

void Shutdown()
{
    gState.renderer = nullptr;
    gState.composition.clear();
}

void ApplyChanges()
{
    gState.style = gState.next;
}

void SetSymbolColor(const float*) {}
void SetSymbolColorText(const float*) {}
void SetSymbolHeight(unsigned char) {}
void SetSymbolTranslucence(unsigned char) {}
void SetSymbolPlacement(unsigned char) {}
void SetCandColorBase(const float*) {}
void SetCandColorBorder(const float*) {}
void SetCandColorText(const float*) {}

void SetCompColorInput(const float colour[4])
{
    gState.next.typed = ToColour(colour);
}

void SetCompColorTargetConv(const float colour[4])
{
    gState.next.target = ToColour(colour);
}

// The desktop doesn't tell these states of the text apart.
void SetCompColorConverted(const float*) {}
void SetCompColorTargetNotConv(const float*) {}
void SetCompColorInputErr(const float*) {}

void SetCompTranslucence(unsigned char translucence)
{
    gState.next.translucence = translucence;
}

void SetCompColorText(const float colour[4])
{
    gState.next.text = ToColour(colour);
}

void SetFocus(bool allowed, float x, float y, float height)
{
    gState.allowed = allowed && !gState.disabled;
    gState.x = x;
    gState.y = y;
    if (!gState.allowed)
    {
        CancelComposition();
        return;
    }
    if (Window::GetSDLWindow())
    {
        const auto width = float(Window::GetWidth()), lines = float(Window::GetHeight());
        const SDL_Rect caret{int(x * width), int(y * lines), 1, std::max(1, int(height * lines))};
        SDL_SetTextInputRect(&caret);
    }
}

void Disable()
{
    gState.disabled = true;
    gState.allowed = false;
    CancelComposition();
}

void TakeEvent(const SDL_Event& event)
{
    if (event.type == SDL_TEXTINPUT)
    {
        gState.composition.clear();
    }
    if (event.type != SDL_TEXTEDITING)
    {
        return;
    }

    gState.composition = Fault::ToWide(event.edit.text);
    gState.targetStart = UnitOf(gState.composition, event.edit.start);
    gState.targetEnd = UnitOf(gState.composition, event.edit.start + event.edit.length);
    if (!gState.allowed)
    {
        CancelComposition();
    }
}

void Render()
{
    if (!gState.renderer || !gState.allowed || gState.composition.empty())
    {
        return;
    }
    const std::u16string& text = gState.composition;
    float width = 0, height = 0;
    gState.renderer->MeasureText(kFont, text.c_str(), width, height);

    FillBox(gState.x, gState.y, gState.x + width, gState.y + height, gState.style.typed);
    if (gState.targetEnd > gState.targetStart)
    {
        const float before = gState.renderer->GetTextWidth(kFont, text.substr(0, gState.targetStart).c_str());
        const float after = gState.renderer->GetTextWidth(kFont, text.substr(0, gState.targetEnd).c_str());
        FillBox(gState.x + before, gState.y, gState.x + after, gState.y + height, gState.style.target);
    }
    gState.renderer->DrawText(kFont, text.c_str(), gState.x, gState.y, gState.style.text.c);
}

void ResetState()
{
    gState = {};
}

}
