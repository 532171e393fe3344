// A frame full of text, as the interface asks for it each frame. Run in the source folder, when the target
// demo_data is built. The null device leaves out what the card's driver costs.

#include <benchmark/benchmark.h>

#include "kits/draw/Device.h"
#include "kits/vault/FilePath.h"
#include "text/Font.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"

namespace
{
bool StartFonts()
{
    FilePath::AddAlias("data", "game", 0, FilePathHD::Create("data", 1, false, false));
    FilePath::AddAlias("data", "built", 0, FilePathHD::Create("build/release/Data", 1, false, false));
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().back(), "Data:Shaders", {}))
    {
        return false;
    }
    sp::Device::Instance()->SetMode({.width = 1920, .height = 1080});
    FontDB::Create();
    FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
    FontDB::Instance()->LoadAll();
    return Font::GetFontHeight("UI") > 0;
}

/// Arguments: texts a frame, letters a text, whether they change each frame.
void TextFrame(benchmark::State& state)
{
    static const bool ready = StartFonts();
    if (!ready)
    {
        state.SkipWithError("no typefaces; run in the source folder");
        return;
    }
    std::vector<std::u16string> texts(size_t(state.range(0)));
    for (size_t i = 0; i < texts.size(); ++i)
    {
        while (texts[i].size() < size_t(state.range(1)))
        {
            texts[i] += u"word" + std::u16string(1, char16_t(u'a' + i % 26)) + u" ";
        }
    }
    TextLayoutStyle style;
    style.fontName = "UI";
    style.positionBox = style.layoutBox = {0, 0.9f, 0, 1};
    style.wrap = TextWrap::LayoutBox;
    uint32_t frame = 0;
    for (auto _ : state)
    {
        Font::BeginRender();
        for (std::u16string& text : texts)
        {
            if (state.range(2))
            {
                text[0] = char16_t(u'a' + ++frame % 26);
                text[1] = char16_t(u'a' + frame / 26 % 26);
                text[2] = char16_t(u'a' + frame / 676 % 26);
            }
            Font::DrawLayout(text, style);
        }
        Font::EndRender();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * state.range(1));
}
}

BENCHMARK(TextFrame)->Args({1, 5000, 0})->Args({1, 5000, 1})->Args({250, 20, 0})->Args({250, 20, 1});
