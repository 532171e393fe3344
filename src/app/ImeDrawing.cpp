#include "app/ImeDrawing.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "kits/core/DataFile.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "text/Font.h"

namespace
{
constexpr const char* styleFile = "Data:Ime.lua";

std::unique_ptr<ImeDrawing>& TheDrawing()
{
    static std::unique_ptr<ImeDrawing> drawing;
    return drawing;
}

/// Screens that are designed for another shape are squeezed around the centre, and the text with them.
float ToScreen(float x)
{
    const float squeeze = UI::ScreenManager::i()->GetAspectConversion();
    return x * squeeze + (1 - squeeze) / 2;
}

TextLayoutStyle MakeStyle(const char* font)
{
    TextLayoutStyle style;
    style.fontName = font;
    style.positionBox = style.layoutBox = MathPrim::Rect2f(0, 1, 0, 1);
    return style;
}

struct ColourSetting
{
    const char* key;
    void (*set)(const float[4]);
};

struct ByteSetting
{
    const char* key;
    void (*set)(unsigned char);
};

constexpr ColourSetting colours[] = {
    {"symbolcolor", Plat::Ime::SetSymbolColor},
    {"symbolcolortext", Plat::Ime::SetSymbolColorText},
    {"candcolorbase", Plat::Ime::SetCandColorBase},
    {"candcolorborder", Plat::Ime::SetCandColorBorder},
    {"candcolortext", Plat::Ime::SetCandColorText},
    {"compcolorinput", Plat::Ime::SetCompColorInput},
    {"compcolortargetconv", Plat::Ime::SetCompColorTargetConv},
    {"compcolorconverted", Plat::Ime::SetCompColorConverted},
    {"compcolortargetnotconv", Plat::Ime::SetCompColorTargetNotConv},
    {"compcolorinputerr", Plat::Ime::SetCompColorInputErr},
    {"compcolortext", Plat::Ime::SetCompColorText},
};

constexpr ByteSetting bytes[] = {
    {"symbolheight", Plat::Ime::SetSymbolHeight},
    {"symboltranslucence", Plat::Ime::SetSymbolTranslucence},
    {"symbolplacement", Plat::Ime::SetSymbolPlacement},
    {"comptranslucence", Plat::Ime::SetCompTranslucence},
};
}

bool ImeDrawing::Load()
{
    auto drawing = std::make_unique<ImeDrawing>();
    if (!Plat::Ime::Initialize(drawing.get()))
    {
        return false;
    }
    if (!ReadStyle())
    {
        dbTimeStampedTracefAux("GAME -- Unable to load %s", styleFile);
        Plat::Ime::Shutdown();
        return false;
    }
    TheDrawing() = std::move(drawing);
    return true;
}

void ImeDrawing::Unload()
{
    Plat::Ime::Shutdown();
    TheDrawing().reset();
}

bool ImeDrawing::ReadStyle()
{
    DataFile file(styleFile);
    if (!file.IsLoaded())
    {
        return false;
    }
    for (const ColourSetting& setting : colours)
    {
        float colour[4];
        if (LuaReadFloatList(setting.key, file, colour, 4) < 4)
        {
            return false;
        }
        std::transform(colour, colour + 4, colour,
                       [](float part) { return std::clamp(part, 0.0f, 255.0f) / 255; });
        setting.set(colour);
    }
    for (const ByteSetting& setting : bytes)
    {
        int32_t value;
        if (!LCGetInt(file, setting.key, value) || value < 0 || value > 255)
        {
            return false;
        }
        setting.set(static_cast<unsigned char>(value));
    }
    file.TellUnread();
    Plat::Ime::ApplyChanges();
    return true;
}

void ImeDrawing::Render()
{
    if (!TheDrawing())
    {
        return;
    }
    const sp::TechniqueScope inFront(*sp::Device::Instance(), Dictionary::Instance().GetKey("nodepth"));
    Plat::Window::Render();
}

void ImeDrawing::DrawText(const char* font, const char16_t* text, float x, float y, const float colour[4])
{
    TextLayoutStyle style = MakeStyle(font);
    style.positionBox = style.layoutBox = MathPrim::Rect2f(ToScreen(x), ToScreen(1), y, 1);
    style.textTop = style.textBottom =
        MathPrim::Colour::FromFloats(colour[0], colour[1], colour[2], colour[3]);
    Font::BeginRender();
    Font::DrawLayout(text, style);
    Font::EndRender();
}

void ImeDrawing::MeasureText(const char* font, const char16_t* text, float& width, float& height)
{
    const MathPrim::Rect2f box = Font::LayoutText(text, MakeStyle(font));
    width = box.xmax - box.xmin;
    height = box.ymax - box.ymin;
}

float ImeDrawing::GetTextWidth(const char* font, const char16_t* text)
{
    float width, height;
    MeasureText(font, text, width, height);
    return width;
}

void ImeDrawing::DrawTriangles(const Plat::ImeVertex* vertices, int count)
{
    std::vector<sp::Vertex> screen;
    std::transform(vertices, vertices + count, std::back_inserter(screen), [](const Plat::ImeVertex& vertex) {
        const float* colour = vertex.colour;
        return sp::Vertex{ToScreen(vertex.x) * 2 - 1,
                          1 - vertex.y * 2,
                          0,
                          MathPrim::Colour::FromFloats(colour[0], colour[1], colour[2], colour[3]),
                          0,
                          0};
    });
    sp::Scene scene;
    scene.SetProjectionMode(1);
    scene.Begin();
    sp::Device::Instance()->Draw(nullptr, sp::DrawTriangles, screen.data(), count);
    scene.End();
}

void ImeDrawing::DrawTriangleFan(const Plat::ImeVertex*, int)
{
    dbTimeStampedTracefAux("AppIME -- RenderFan depreciated.");
}
