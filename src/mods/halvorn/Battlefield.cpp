#include "mods/halvorn/Battlefield.h"

#include <algorithm>
#include <cmath>

#include "kits/panel/RenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "mods/halvorn/Hud.h"

namespace Halvorn
{
namespace
{
constexpr const char* ScreenName = "halvorn_hud";
constexpr float SmallestFrame = 0.01f; // of the window: a shorter way of the mouse is a click
}

Battlefield::Battlefield(Hud& hud) : mHud(hud) {}

Battlefield::~Battlefield() = default;

void Battlefield::Open(const HudContext& context)
{
    mContext = context;
    mCamera = dynamic_cast<CameraInterface*>(context.camera);
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (!screens.GetRenderProxy() || !screens.LoadScreen(ScreenName))
    {
        return;
    }
    mWidget = std::make_unique<UI::CustomWidget>(ScreenName, "game_view");
    mWidget->BindInput([this](UI::CustomWidget*, const Plat::InputEvent& event) { return OnMouse(event); });
    mWidget->BindDraw([this](UI::CustomWidget*, RenderProxy& proxy) { Draw(proxy); });
    screens.BindInput(
        ScreenName,
        [this](const Plat::InputEvent& event, bool isHandled) { return !isHandled && OnKey(event); }, 0);
}

void Battlefield::Show(bool isShown)
{
    if (!mWidget)
    {
        return;
    }
    if (isShown)
    {
        UI::ScreenManager::i()->ActivateScreen(ScreenName);
    }
    else
    {
        UI::ScreenManager::i()->DeactivateScreen(ScreenName);
        mIsDrawing = false;
    }
}

void Battlefield::Close()
{
    if (mWidget)
    {
        mWidget.reset();
        UI::ScreenManager::i()->UnbindInput(ScreenName);
        UI::ScreenManager::i()->UnloadScreen(ScreenName);
    }
    mIsDrawing = false;
    mCamera = nullptr;
    mContext = {};
}

// Mouse and keys --------------------------------------------------------------------------------------------

bool Battlefield::OnMouse(const Plat::InputEvent& event)
{
    if (mCamera && mCamera->HandleKey(event))
    {
        return true;
    }
    mEnd = {event.x, event.y};
    const bool isPressed = event.type == Plat::InputEvent::Press,
               isReleased = event.type == Plat::InputEvent::Release;
    if (event.key == Plat::Key_MouseLeft && isPressed)
    {
        mIsDrawing = true;
        mStart = mEnd;
        mWidget->RequestMouseLock();
        return true;
    }
    if (event.key == Plat::Key_MouseLeft && isReleased && std::exchange(mIsDrawing, false))
    {
        mWidget->ReleaseMouseLock();
        SelectDrawn(event.modifiers > 0 && (event.modifiers & Plat::InputEvent::Shift));
        return true;
    }
    if (event.key == Plat::Key_MouseRight && isPressed)
    {
        Order(event);
        return true;
    }
    return false;
}

bool Battlefield::OnKey(const Plat::InputEvent& event)
{
    return (mContext.ui && mContext.ui->OnInputEvent(event)) || (mCamera && mCamera->HandleKey(event));
}

MathPrim::Rect2f Battlefield::GetDrawn() const
{
    return {std::min(mStart.x, mEnd.x), std::max(mStart.x, mEnd.x), std::min(mStart.y, mEnd.y),
            std::max(mStart.y, mEnd.y)};
}

void Battlefield::SelectDrawn(bool add)
{
    if (!mContext.hitTest)
    {
        return;
    }
    EntityGroupTemp entities;
    const MathPrim::Rect2f rect = GetDrawn();
    if (std::max(rect.xmax - rect.xmin, rect.ymax - rect.ymin) < SmallestFrame)
    {
        if (Entity* entity = mContext.hitTest->PickEntity(mEnd.x, mEnd.y))
        {
            entities.push_back(entity);
        }
    }
    else
    {
        mContext.hitTest->PickRect(rect, entities);
    }
    mHud.Select(entities, add);
}

void Battlefield::Order(const Plat::InputEvent& event)
{
    Math::Vector3f place;
    if (mContext.hitTest && mContext.hitTest->PickGround(event.x, event.y, place))
    {
        const bool append = event.modifiers > 0 && (event.modifiers & Plat::InputEvent::Shift);
        mHud.OrderTo({place.x, place.z}, mContext.hitTest->PickEntity(event.x, event.y), append);
    }
}

// Picture ---------------------------------------------------------------------------------------------------

void Battlefield::Draw(RenderProxy& proxy)
{
    SimVisInterface* world = mContext.ui ? mContext.ui->GetSimVis() : nullptr;
    if (mCamera)
    {
        mCamera->UpdateKeyScroll();
    }
    if (world)
    {
        // the world is drawn with depth, so the interface steps aside
        const float scale = UI::ScreenManager::i()->GetAspectConversion();
        proxy.PopBlendMode();
        proxy.PopProjection();
        proxy.EndFrame();
        world->Update();
        proxy.BeginFrame();
        proxy.PushProjection(scale);
        proxy.PushBlendMode(0);
    }
    if (mIsDrawing)
    {
        DrawFrame(proxy);
    }
}

void Battlefield::DrawFrame(RenderProxy& proxy) const
{
    constexpr MathPrim::PackedColour colour = 0xFFE8F0D0;
    const MathPrim::Rect2f rect = GetDrawn();
    UIVertex corners[5];
    const Math::Vector2f places[] = {{rect.xmin, rect.ymin},
                                     {rect.xmax, rect.ymin},
                                     {rect.xmax, rect.ymax},
                                     {rect.xmin, rect.ymax},
                                     {rect.xmin, rect.ymin}};
    for (int i = 0; i < 5; ++i)
    {
        corners[i] = {places[i].x, places[i].y, 0, colour, 0, 0};
    }
    proxy.PushProjection(1); // fractions of the window, whatever the screen's shape
    proxy.DrawLineStrip(corners, 5);
    proxy.PopProjection();
}
}
