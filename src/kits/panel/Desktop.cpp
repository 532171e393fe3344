#include "kits/panel/Desktop.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/List.h"
#include "kits/script/LuaConfig.h"
#include "kits/tone/Tone.h"
#include "kits/vault/Path.h"

namespace UI
{
namespace
{
constexpr float TooltipDelay = 0.45f; // seconds

/// Calls for a widget, all below it and the rows of all lists among them.
template<class F> void ForWholeTree(Widget& widget, const F& call)
{
    widget.ForEach([&](Widget& w) {
        call(w);
        if (w.list)
        {
            for (auto& item : w.list->items)
            {
                if (item->row)
                {
                    ForWholeTree(*item->row, call);
                }
            }
        }
    });
}
}

std::string ArtPath(const char* name)
{
    std::string path = name;
    if (!fs::HasAlias(path))
    {
        path = Desktop::Instance().artFolder + path;
    }
    fs::Normalize(path);
    return path;
}

CallbackScope::CallbackScope()
{
    ++Desktop::Instance().callbacks;
}

CallbackScope::~CallbackScope()
{
    --Desktop::Instance().callbacks;
}

ChangeScope::~ChangeScope()
{
    Desktop& desktop = Desktop::Instance();
    if (--desktop.changes == 0)
    {
        desktop.SettleTopMost();
    }
}

Desktop& Desktop::Instance()
{
    static Desktop* const desktop = new Desktop; // outlives every proxy
    return *desktop;
}

float Desktop::Aspect() const
{
    return aspect > 0 ? aspect : Plat::Window::GetAspectRatio();
}

void Desktop::SetAspect(float to)
{
    aspect = std::isfinite(to) && to > 0 ? to : 0;
    std::vector<Screen*> all;
    for (const auto& screen : screens)
    {
        all.push_back(screen.get());
    }
    for (Screen* screen : all)
    {
        if (IsLoaded(screen))
        {
            ScreenData::Of(*screen).stale = true;
            CallCopy(ScreenData::Of(*screen).onAspectChange, screen);
        }
    }
}

bool Desktop::IsLoaded(const Screen* wanted) const
{
    return std::any_of(screens.begin(), screens.end(), [wanted](const auto& s) { return s.get() == wanted; });
}

Screen* Desktop::Find(std::string_view name) const
{
    for (const auto& screen : screens)
    {
        if (ScreenData::Of(*screen).name == name && !ScreenData::Of(*screen).dying)
        {
            return screen.get();
        }
    }
    return nullptr;
}

Screen* Desktop::TopMost() const
{
    for (auto s = active.rbegin(); s != active.rend(); ++s)
    {
        if (!(*s)->IsHidden())
        {
            return *s;
        }
    }
    return nullptr;
}

void Desktop::Activate(Screen& screen, int layer)
{
    ScreenData& data = ScreenData::Of(screen);
    if (data.dying)
    {
        return;
    }
    ChangeScope change;
    const bool wasActive = data.active;
    data.layer = wasActive ? std::max(data.layer, layer) : layer;
    std::erase(active, &screen);
    const auto above = std::find_if(active.begin(), active.end(),
                                    [&](Screen* s) { return ScreenData::Of(*s).layer > data.layer; });
    active.insert(above, &screen);
    clearColour = 0;
    if (wasActive)
    {
        return;
    }
    dbTimeStampedTracefAux("UI -- screen '%s' opens", data.name);
    data.active = true;
    data.firstUpdate = true;
    data.stale = true;
    if (data.modal)
    {
        PlaySound("popup");
    }
    CallCopy(data.onActivate, &screen, true);
}

void Desktop::Deactivate(Screen& screen)
{
    ScreenData& data = ScreenData::Of(screen);
    if (!data.active)
    {
        return;
    }
    ChangeScope change;
    dbTimeStampedTracefAux("UI -- screen '%s' closes", data.name);
    data.active = false;
    data.layer = 0;
    std::erase(active, &screen);
    if (input.Captured() && input.Captured()->screen == &screen)
    {
        input.StopCapture();
    }
    CallCopy(data.onActivate, &screen, false);
}

void Desktop::Unload(Screen& screen)
{
    ScreenData& data = ScreenData::Of(screen);
    if (std::exchange(data.dying, true))
    {
        return;
    }
    ChangeScope change;
    Deactivate(screen);
    screen.UnbindAll();
    if (topMost == &screen)
    {
        topMost = nullptr;
    }
    Retire(*data.root);
    const auto place =
        std::find_if(screens.begin(), screens.end(), [&](const auto& s) { return s.get() == &screen; });
    deadScreens.push_back(std::move(*place));
    screens.erase(place);
}

void Desktop::SettleTopMost()
{
    constexpr int enough = 16; // handlers that answer each other for ever must not hang the program
    for (int round = 0; round < enough; ++round)
    {
        Screen* const now = topMostAllowed ? TopMost() : nullptr;
        if (now == topMost)
        {
            return;
        }
        Screen* const before = std::exchange(topMost, now);
        ++changes; // news of changes made by the handlers come with the next round
        if (before)
        {
            CallCopy(ScreenData::Of(*before).onTopMost, before, false);
        }
        if (now && topMost == now)
        {
            CallCopy(ScreenData::Of(*now).onTopMost, now, true);
        }
        --changes;
    }
}

void Desktop::Retire(Widget& top)
{
    ForWholeTree(top, [this](Widget& w) {
        w.dead = true;
        for (const auto& proxy : std::exchange(w.proxies, {}))
        {
            proxy->widget = nullptr;
        }
        if (w.movie)
        {
            StopMovie(w);
        }
        input.Forget(w);
        animations.Forget(w);
        if (tooltip.over == &w || tooltip.shownIn == &w)
        {
            tooltip = {};
        }
    });
}

void Desktop::Bury(std::unique_ptr<Widget> widget)
{
    Retire(*widget);
    deadWidgets.push_back(std::move(widget));
}

void Desktop::DeleteDead()
{
    if (callbacks > 0)
    {
        return;
    }
    deadWidgets.clear();
    deadScreens.clear();
}

void Desktop::LoadSounds()
{
    sounds.clear();
    LuaConfig file("UISound");
    if (!LuaConfigSave::LoadLua(file, std::string_view(artFolder + "UISound.lua")) ||
        !file.TableExists("sounds"))
    {
        return;
    }
    file.PushTable("sounds");
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        std::string sound;
        if (entry.GetString(sound))
        {
            sounds[entry.GetName()] = sound;
        }
    }
    file.PopTable();
}

void Desktop::PlaySound(const std::string& name) const
{
    const auto sound = sounds.find(name);
    if (sound != sounds.end())
    {
        tonekit::play(sound->second.c_str(), -1);
    }
}

void Desktop::ReportMissing(const std::string& screen, const std::string& widget)
{
    if (missing.insert(screen + '/' + widget).second)
    {
        dbTracef("UI -- screen '%s' has no fitting widget '%s'", screen, widget);
    }
}

bool Desktop::StartMovie(Widget& w, const std::string& name)
{
    StopMovie(w);
    if (!proxy)
    {
        return false;
    }
    const std::string path = fs::HasAlias(name) ? name : "movies:" + name + ".lua";
    RenderProxy::RPMovie* const movie = proxy->CreateMovie(path.c_str());
    if (!movie || !movie->IsValid() || !movie->Play())
    {
        proxy->DestroyMovie(movie);
        return false;
    }
    w.movie->movie = movie;
    movies.push_back(&w);
    w.Touch();
    return true;
}

void Desktop::UpdateMovies(float seconds)
{
    std::vector<Widget*> ended;
    for (Widget* w : movies)
    {
        w->movie->movie->Update(seconds);
        if (w->movie->movie->IsFinished())
        {
            ended.push_back(w);
        }
    }
    for (Widget* w : ended)
    {
        if (!w->dead && StopMovie(*w))
        {
            w->Fire(Event::MovieStopped);
        }
    }
}

bool Desktop::StopMovie(Widget& w)
{
    RenderProxy::RPMovie* const movie = std::exchange(w.movie->movie, nullptr);
    if (!movie)
    {
        return false;
    }
    proxy->DestroyMovie(movie);
    std::erase(movies, &w);
    w.Touch();
    return true;
}

void Desktop::UpdateTooltip(float seconds)
{
    int item = -1;
    const Widget* over = input.Named(item);
    if (over != tooltip.over || item != tooltip.item)
    {
        ChangeTooltip(over, item);
        return;
    }
    if (!over || tooltip.handled)
    {
        return;
    }
    const auto [label, text] = TooltipOf(*over, item);
    if (!(text == tooltip.text)) // programs keep them up to date
    {
        HideTooltip();
        tooltip.text = text;
    }
    tooltip.wait -= seconds;
    if (tooltip.wait <= 0 && !text.empty() && !tooltip.shownIn && !tooltip.floating)
    {
        ShowTooltip(label);
    }
}

/// Tells the screens that another widget lies under the pointer.
void Desktop::ChangeTooltip(const Widget* over, int item)
{
    Screen* const left = tooltip.screen;
    HideTooltip();
    tooltip = {};
    tooltip.over = over;
    tooltip.item = item;
    tooltip.screen = over ? over->screen : nullptr;
    tooltip.wait = TooltipDelay;
    if (left && left != tooltip.screen && IsLoaded(left))
    {
        CallCopy(ScreenData::Of(*left).onTooltip, left, "", "", false);
    }
    if (!over || over->dead)
    {
        return;
    }
    const std::string name = over->name, label = TooltipOf(*over, item).first;
    const bool handled =
        CallCopy(ScreenData::Of(*over->screen).onTooltip, over->screen, name.c_str(), label.c_str(), true);
    tooltip.handled = handled && tooltip.over == over;
}

/// The label that shows it, and the text. An item's own counts before that of its list.
std::pair<std::string, LocString> Desktop::TooltipOf(const Widget& w, int item)
{
    if (item >= 0 && w.list->Has(item) && !w.list->items[item]->tooltip.empty())
    {
        return {w.list->items[item]->tooltipWidget, w.list->items[item]->tooltip};
    }
    return {w.tooltipWidget, w.Property("TooltipLabel")};
}

void Desktop::ShowTooltip(const std::string& labelName)
{
    Widget* label = ScreenData::Of(*tooltip.screen).Find(labelName);
    tooltip.floating = !label || label->kind != Kind::Text;
    if (tooltip.floating)
    {
        DrawTip(tooltip.text, input.Pointer(), tooltip.drawing);
        return;
    }
    tooltip.shownIn = label;
    label->SetText(tooltip.text);
    label->SetVisible(true);
}

void Desktop::HideTooltip()
{
    tooltip.floating = false;
    if (Widget* label = std::exchange(tooltip.shownIn, nullptr))
    {
        label->SetText({});
        label->SetVisible(false);
    }
}
}
