#include "kits/panel/Screen.h"
#include "kits/panel/Desktop.h"

#include "kits/calc/Text.h"

namespace UI
{
std::unique_ptr<Screen> ScreenData::Make(const char* name)
{
    return std::unique_ptr<Screen>(new Screen(name));
}

Widget* ScreenData::Find(std::string_view widget) const
{
    const auto found = byName.find(ToLowerAscii(widget));
    return found != byName.end() ? found->second : nullptr;
}

void ScreenData::IndexNames()
{
    std::vector<Widget*> all;
    root->ForEach([&](Widget& w) { all.push_back(&w); });
    std::stable_sort(all.begin(), all.end(), [](Widget* a, Widget* b) { return a->order < b->order; });
    byName.clear();
    for (Widget* w : all)
    {
        if (!w->name.empty())
        {
            byName.emplace(ToLowerAscii(w->name), w); // the first of a name stays
        }
    }
}

float ScreenData::Scale() const
{
    constexpr float designed = 16.0f / 9.0f;
    const float aspect = Desktop::Instance().Aspect();
    return centred && aspect > designed ? designed / aspect : 1.0f;
}

Screen::Screen(const char* name) : mData(std::make_unique<ScreenData>())
{
    mData->name = name ? name : "";
    WidgetSetup setup;
    setup.box = {0, 0, 1, 1};
    setup.style = std::make_shared<Style>();
    mData->root = std::make_unique<Widget>(*this, nullptr, std::move(setup));
}

Screen::~Screen() = default;

void Screen::SetHidden(bool on)
{
    ChangeScope change;
    hidden = on;
}

bool Screen::IsHidden() const
{
    return hidden != 0;
}

const char* Screen::GetName() const
{
    return mData->name.c_str();
}

void Screen::SetName(const char* name)
{
    mData->name = name ? name : "";
}

bool Screen::IsActive() const
{
    return mData->active;
}

void Screen::BindActivate(std::function<void(Screen*, bool)> f)
{
    mData->onActivate = std::move(f);
}

void Screen::BindUpdate(std::function<void(Screen*, float, bool, bool)> f)
{
    mData->onUpdate = std::move(f);
}

void Screen::BindTopMost(std::function<void(Screen*, bool)> f)
{
    mData->onTopMost = std::move(f);
}

void Screen::BindTooltip(std::function<bool(Screen*, const char*, const char*, bool)> f)
{
    mData->onTooltip = std::move(f);
}

void Screen::BindInput(std::function<bool(Screen*, const Plat::InputEvent&)> f)
{
    mData->onInput = std::move(f);
}

void Screen::BindAspectChange(std::function<void(Screen*)> f)
{
    mData->onAspectChange = std::move(f);
}

void Screen::UnbindAll()
{
    BindActivate({});
    BindUpdate({});
    BindTopMost({});
    BindTooltip({});
    BindInput({});
    BindAspectChange({});
}

Point Screen::WindowToScreen(float x, float y) const
{
    const float s = mData->Scale();
    return {(x - (1 - s) / 2) / s, y};
}

Point Screen::ScreenToWindow(float x, float y) const
{
    const float s = mData->Scale();
    return {s * x + (1 - s) / 2, y};
}
}
