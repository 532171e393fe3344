#include "kits/panel/ScreenManager.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Assert.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/ScreenFile.h"

namespace UI
{
namespace
{
void OnResize(void*, float aspect)
{
    Desktop::Instance().SetAspect(aspect);
}

/// Detail level of the player's settings, 0 when unset.
uint32_t TextureDetail()
{
    const uint32_t level = SystemConfig::GetSetting("TextureDetail");
    return level == SystemConfig::NoValue ? 0 : level;
}
}

ScreenManager* ScreenManager::i()
{
    static ScreenManager* const manager = new ScreenManager;
    return manager;
}

void ScreenManager::ResetForTest()
{
    i()->Shutdown();
    Desktop& desktop = Desktop::Instance();
    desktop.aspect = 0;
    desktop.clearColour = 0;
    desktop.topMostAllowed = true;
}

bool ScreenManager::Initialize(RenderProxy* proxy, const char* artFolder, bool)
{
    if (!proxy)
    {
        return false;
    }
    Desktop& desktop = Desktop::Instance();
    desktop.proxy = proxy;
    desktop.artFolder = artFolder ? artFolder : "";
    proxy->Initialize("UI");
    proxy->SetResizeCallback({&desktop, OnResize});
    proxy->PrecacheTextures(TextureDetail());
    desktop.LoadSounds();
    return true;
}

void ScreenManager::Shutdown()
{
    Desktop& desktop = Desktop::Instance();
    UnloadAllScreens();
    desktop.DeleteDead();
    desktop.input.Reset();
    desktop.animations.Reset();
    desktop.tooltip = {};
    desktop.sounds.clear();
    if (RenderProxy* proxy = std::exchange(desktop.proxy, nullptr))
    {
        proxy->Shutdown();
    }
}

RenderProxy* ScreenManager::GetRenderProxy() const
{
    return Desktop::Instance().proxy;
}

float ScreenManager::GetAspectConversion() const
{
    const Screen* top = Desktop::Instance().TopMost();
    return top ? ScreenData::Of(*top).Scale() : 1;
}

void ScreenManager::BindInput(const char* name, InputFn function, int order)
{
    Desktop::Instance().input.Bind(name, std::move(function), order);
}

void ScreenManager::UnbindInput(const char* name)
{
    Desktop::Instance().input.Unbind(name);
}

void ScreenManager::DoInput()
{
    for (Plat::InputEvent event; Plat::Input::PopEvent(event);)
    {
        InjectInput(event);
    }
}

bool ScreenManager::InjectInput(const Plat::InputEvent& event)
{
    return Desktop::Instance().input.Route(event);
}

bool ScreenManager::IsKeyHeld(Plat::InputKey key) const
{
    return Desktop::Instance().input.IsHeld(key);
}

void ScreenManager::Update(float seconds)
{
    AssertMainThread();
    Desktop& desktop = Desktop::Instance();
    desktop.DeleteDead();
    seconds = seconds > 0 ? seconds : 0;
    desktop.animations.Update(seconds);
    desktop.UpdateMovies(seconds);
    desktop.SettleTopMost();
    desktop.input.Update(seconds);
    desktop.UpdateTooltip(seconds);

    const std::vector<Screen*> walk = desktop.active; // callbacks change the order
    for (Screen* screen : walk)
    {
        if (std::find(desktop.active.begin(), desktop.active.end(), screen) != desktop.active.end())
        {
            ScreenData& data = ScreenData::Of(*screen);
            const bool first = std::exchange(data.firstUpdate, false);
            CallCopy(data.onUpdate, screen, seconds, first, desktop.topMost == screen);
        }
    }
    desktop.SettleTopMost();
}

void ScreenManager::Draw(float)
{
    AssertMainThread();
    Desktop& desktop = Desktop::Instance();
    RenderProxy* const proxy = desktop.proxy;
    if (!proxy)
    {
        return;
    }
    CallbackScope drawing; // custom drawing may unload what is being drawn
    proxy->BeginFrame();
    proxy->PushBlendMode(0);
    if (desktop.active.empty() && desktop.clearColour)
    {
        const PackedColour c = desktop.clearColour;
        proxy->PushProjection(1);
        proxy->DrawTriangle(nullptr, {0, 0, c}, {1, 0, c}, {0, 1, c}, 0);
        proxy->DrawTriangle(nullptr, {1, 0, c}, {1, 1, c}, {0, 1, c}, 0);
        proxy->PopProjection();
    }
    const std::vector<Screen*> walk = desktop.active;
    for (Screen* screen : walk)
    {
        ScreenData& data = ScreenData::Of(*screen);
        if (!data.active || screen->IsHidden())
        {
            continue;
        }
        if (std::exchange(data.stale, false))
        {
            DrawScreen(*screen, data.drawing);
        }
        proxy->PushProjection(data.Scale());
        data.drawing.Play(*proxy, data.Scale());
        proxy->PopProjection();
    }
    if (desktop.tooltip.floating)
    {
        proxy->PushProjection(1);
        desktop.tooltip.drawing.Play(*proxy, 1);
        proxy->PopProjection();
    }
    proxy->PopBlendMode();
    proxy->EndFrame();
}

void ScreenManager::Flush()
{
    Desktop& desktop = Desktop::Instance();
    desktop.DeleteDead();
    if (desktop.proxy)
    {
        desktop.proxy->FlushTextures();
    }
}

void ScreenManager::SetTopMost(bool allowed)
{
    ChangeScope change;
    Desktop::Instance().topMostAllowed = allowed;
}

void ScreenManager::SetClearColour(PackedColour colour)
{
    Desktop::Instance().clearColour = colour;
}

Screen* ScreenManager::LoadScreen(const char* name)
{
    AssertMainThread();
    if (!name || !*name)
    {
        return nullptr;
    }
    if (Screen* loaded = FindScreen(name))
    {
        return loaded;
    }
    std::unique_ptr<Screen> screen = ReadScreenFile(name);
    if (!screen)
    {
        return nullptr;
    }
    Desktop::Instance().screens.push_back(std::move(screen));
    return Desktop::Instance().screens.back().get();
}

Screen* ScreenManager::LoadNewScreen()
{
    Desktop::Instance().screens.push_back(ScreenData::Make(""));
    return Desktop::Instance().screens.back().get();
}

void ScreenManager::UnloadScreen(const char* name)
{
    AssertMainThread();
    UnloadScreen(FindScreen(name));
}

void ScreenManager::UnloadScreen(Screen* screen)
{
    if (screen && Desktop::Instance().IsLoaded(screen))
    {
        Desktop::Instance().Unload(*screen);
    }
}

void ScreenManager::UnloadAllScreens()
{
    DeactivateAllScreens();
    std::vector<Screen*> all;
    for (const auto& screen : Desktop::Instance().screens)
    {
        all.push_back(screen.get());
    }
    for (Screen* screen : all)
    {
        UnloadScreen(screen);
    }
}

Screen* ScreenManager::FindScreen(const char* name)
{
    return name && *name ? Desktop::Instance().Find(name) : nullptr;
}

void ScreenManager::ActivateScreen(const char* name, int type, bool flag)
{
    AssertMainThread();
    ActivateScreen(FindScreen(name), type, flag);
}

void ScreenManager::ActivateScreen(Screen* screen, int type, bool flag)
{
    if (screen)
    {
        Desktop::Instance().Activate(*screen, flag ? 2 : type == 1 ? 1 : 0);
    }
}

void ScreenManager::DeactivateScreen(const char* name)
{
    AssertMainThread();
    DeactivateScreen(FindScreen(name));
}

void ScreenManager::DeactivateScreen(Screen* screen)
{
    if (screen)
    {
        Desktop::Instance().Deactivate(*screen);
    }
}

void ScreenManager::DeactivateAllScreens()
{
    ChangeScope change;
    const std::vector<Screen*> walk = Desktop::Instance().active;
    for (auto screen = walk.rbegin(); screen != walk.rend(); ++screen)
    {
        if (Desktop::Instance().IsLoaded(*screen))
        {
            Desktop::Instance().Deactivate(**screen);
        }
    }
}

bool ScreenManager::IsScreenActive(const char* name)
{
    const Screen* screen = FindScreen(name);
    return screen && screen->IsActive();
}

bool ScreenManager::IsCovered(const char* name)
{
    const std::vector<Screen*>& active = Desktop::Instance().active; // bottom to top
    const auto own = std::find(active.begin(), active.end(), FindScreen(name));
    return own != active.end() && std::any_of(own + 1, active.end(), [](const Screen* screen) {
               return !screen->IsHidden() && ScreenData::Of(*screen).modal;
           });
}

uint32_t ScreenManager::PlayAnimation(const char* animation, const char* screenName, const char* widgetName,
                                      const char*)
{
    if (!animation)
    {
        return 0;
    }
    for (const auto& screen : Desktop::Instance().screens)
    {
        const ScreenData& data = ScreenData::Of(*screen);
        if (screenName && *screenName && data.name != screenName)
        {
            continue;
        }
        for (const AnimationSpec& spec : data.animations)
        {
            if (!SameName(spec.name, animation))
            {
                continue;
            }
            const bool named = widgetName && *widgetName;
            if (Widget* target = named ? data.Find(widgetName) : spec.target)
            {
                return Desktop::Instance().animations.Play(spec, *target);
            }
        }
    }
    return 0;
}

void ScreenManager::StopAnimation(uint32_t id, bool finish)
{
    Desktop::Instance().animations.Stop(id, finish);
}

bool ScreenManager::IsPlaying(uint32_t id)
{
    return Desktop::Instance().animations.IsPlaying(id);
}
}
