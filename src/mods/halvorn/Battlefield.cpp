#include "mods/halvorn/Battlefield.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/panel/RenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/world/Player.h"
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

void Battlefield::LookAt(const Player& player)
{
    const std::vector<Entity*>& entities = player.GetEntities();
    if (mCamera && !entities.empty())
    {
        Math::Vector3f place = entities.front()->GetPosition();
        mContext.camera->GetFocus(place, false);
        mCamera->SnapToTarget();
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
    if (mCamera && !mIsDrawing && mCamera->HandleKey(event))
    {
        // while the mouse steers, it stays with the world, whatever lies over it
        mCamera->IsKeyModeIdle() ? mWidget->ReleaseMouseLock() : mWidget->RequestMouseLock();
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
    proxy.PushProjection(1); // fractions of the window, whatever the screen's shape
    DrawSelection(proxy);
    if (mIsDrawing)
    {
        DrawFrame(proxy);
    }
    proxy.PopProjection();
}

/// A bar of health over everyone who is selected.
void Battlefield::DrawSelection(RenderProxy& proxy) const
{
    constexpr float width = 0.022f, height = 0.004f, above = 2.6f;
    for (const Entity* entity : mHud.GetSelectedEntities())
    {
        if (!mCamera || entity->GetMaxHealth() <= 0)
        {
            continue;
        }
        Math::Matrix43f shown = entity->GetTransform();
        if (const EntityAnimator* animator = entity->GetAnimator())
        {
            animator->GetTransform(shown);
        }
        Math::Vector3f place;
        mCamera->GetWorldCamera()->WorldToNdc(
            shown.row[3] + Math::Vector3f{0, above + entity->GetRadius(), 0}, place);
        if (place.z <= 0 || place.z >= 1)
        {
            continue;
        }
        const float left = (place.x + 1 - width) / 2, top = (1 - place.y) / 2;
        const float health = entity->GetHealth() / entity->GetMaxHealth();
        const auto draw = [&](float share, MathPrim::PackedColour colour) {
            const UIPoint corners[4] = {{left, top, colour},
                                        {left + width * share, top, colour},
                                        {left, top + height, colour},
                                        {left + width * share, top + height, colour}};
            proxy.DrawTriangle(nullptr, corners[0], corners[1], corners[2], 0);
            proxy.DrawTriangle(nullptr, corners[1], corners[3], corners[2], 0);
        };
        draw(1, 0xA0000000);
        draw(health, health > 0.5f ? 0xFF6CC24A : health > 0.25f ? 0xFFE0B030 : 0xFFD04030);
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
    proxy.DrawLineStrip(corners, 5);
}
}
