#include "mods/halvorn/Battlefield.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/RenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Appearance.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/Player.h"
#include "mods/halvorn/Hud.h"

namespace Halvorn
{
namespace
{
constexpr float SmallestFrame = 0.01f; // of the window: a shorter drag is a click
constexpr uint32_t ViewChunk = dbChannel("HVNV");
constexpr float OrderMarkSeconds = 0.6f;
constexpr MathPrim::PackedColour MoveColour = 0x90A8F070, AttackColour = 0x90FF5040;

/// Where an entity is seen, which is between two frames of the simulation.
Math::Vector3f GetSeenPlace(const Entity& entity)
{
    Math::Matrix43f shown = entity.GetTransform();
    if (const EntityAnimator* animator = entity.GetAnimator())
    {
        animator->GetTransform(shown);
    }
    return shown.row[3];
}

float GetHeight(const Entity& entity)
{
    return entity.GetBlueprint()->QueryBag<EntityExtInfo>().height;
}

void MarkRing(SimVisInterface& view, const Math::Vector3f& place, float radius, MathPrim::PackedColour colour)
{
    const float thickness = radius > 3 ? 0.2f : 0.14f;
    const int corners = radius > 3 ? 64 : 24;
    const Math::Vector2f centre{place.x, place.z};
    Math::Vector2f from{1, 0};
    for (int i = 1; i <= corners; ++i)
    {
        const float angle = Math::TwoPi * float(i) / float(corners);
        const Math::Vector2f to{std::cos(angle), std::sin(angle)};
        view.RequestGroundMark({centre + from * radius, centre + from * (radius + thickness),
                                centre + to * (radius + thickness), centre + to * radius},
                               colour);
        from = to;
    }
}

void MarkDashes(SimVisInterface& view, Math::Vector2f from, Math::Vector2f to, MathPrim::PackedColour colour)
{
    constexpr float step = 3, dash = 1.6f, halfWidth = 0.09f;
    const float length = Math::Length(to - from);
    const Math::Vector2f ahead = Math::Normalize(to - from),
                         aside = Math::Vector2f{ahead.y, -ahead.x} * halfWidth;
    for (float along = step; along + dash < length; along += step)
    {
        const Math::Vector2f start = from + ahead * along, end = start + ahead * dash;
        view.RequestGroundMark({start - aside, start + aside, end + aside, end - aside}, colour);
    }
}
}

Battlefield::Battlefield(Hud& hud) : mHud(hud) {}

Battlefield::~Battlefield() = default;

void Battlefield::Open(const HudContext& context)
{
    mContext = context;
    mCamera = dynamic_cast<CameraInterface*>(context.camera);
    mWidget = std::make_unique<UI::CustomWidget>(Hud::ScreenName, "game_view");
    mWidget->BindInput([this](UI::CustomWidget*, const Plat::InputEvent& event) { return OnMouse(event); });
    mWidget->BindDraw([this](UI::CustomWidget*, RenderProxy& proxy) { Draw(proxy); });
}

void Battlefield::Close()
{
    static_cast<BattlefieldCourse&>(*this) = {};
}

void Battlefield::Update(float seconds)
{
    constexpr float pause = 0.1f; // seconds between two picks under the cursor
    for (OrderMark& mark : mOrderMarks)
    {
        mark.age += seconds;
    }
    std::erase_if(mOrderMarks, [](const OrderMark& mark) { return mark.age >= OrderMarkSeconds; });
    mSecondsToPoint -= seconds;
    if (mSecondsToPoint > 0)
    {
        return;
    }
    mSecondsToPoint = pause;
    PointAt(mIsPointedAt && !mIsDrawing && mHud.IsVisible() ? Pick(mEnd.x, mEnd.y) : nullptr);
}

/// What can be selected or attacked lights up under the pointer.
void Battlefield::PointAt(const Entity* entity)
{
    const Entity* before = World::Current() ? World::Current()->FindEntity(mPointedAt) : nullptr;
    mPointedAt = entity ? entity->GetID() : 0;
    if (before == entity)
    {
        return;
    }
    if (before && before->GetAppearance())
    {
        before->GetAppearance()->ShowHighlight(false);
    }
    if (entity && entity->GetAppearance() && entity->GetOwner() && entity->GetMaxHealth() > 0)
    {
        entity->GetAppearance()->ShowHighlight(true);
    }
}

void Battlefield::LookAt(const Math::Vector3f& place, bool atOnce)
{
    if (!mCamera)
    {
        return;
    }
    Math::Vector3f target = place;
    mContext.camera->GetFocus(target, false);
    if (atOnce)
    {
        mCamera->SnapToTarget();
    }
}

void Battlefield::SaveView(Chunky& out) const
{
    if (!mCamera)
    {
        return;
    }
    const Math::Vector3f target = mCamera->GetTargetPosition();
    out.WriteDataChunk(ViewChunk, 1);
    for (const float value :
         {target.x, target.y, target.z, mCamera->GetOrbit(), mCamera->GetDeclination(), mCamera->GetZoom()})
    {
        out.WriteF32(value);
    }
    out.PopChunk();
}

void Battlefield::LoadView(Chunky& in)
{
    mLoadedView.reset();
    if (!in.ScanNextChunk(Chunky::DataChunk, ViewChunk))
    {
        return;
    }
    in.ReadDataChunk(ViewChunk, 1);
    float values[6];
    for (float& value : values)
    {
        value = in.ReadF32();
    }
    in.PopChunk();
    if (std::ranges::all_of(values, [](float value) { return std::isfinite(value); }))
    {
        mLoadedView = {{values[0], values[1], values[2]}, values[3], values[4], values[5]};
    }
}

bool Battlefield::ReturnToLoadedView()
{
    const std::optional<View> view = std::exchange(mLoadedView, std::nullopt);
    if (!view || !mCamera)
    {
        return false;
    }
    mCamera->SetOrbit(view->orbit);
    mCamera->SetDeclination(view->declination);
    mCamera->SetZoom(view->zoom);
    LookAt(view->target, true);
    return true;
}

bool Battlefield::IsInView(const Math::Vector3f& place) const
{
    Math::Vector2f point;
    return Project(place, point) && point.x > 0 && point.x < 1 && point.y > 0 && point.y < 1;
}

void Battlefield::MarkOrder(Math::Vector2f place, MathPrim::PackedColour colour)
{
    mOrderMarks.push_back(
        {{place.x, World::Current()->GetTerrainHeight(place.x, place.y), place.y}, colour, 0});
}

Entity* Battlefield::GetPointedAt() const
{
    Entity* entity = World::Current() ? World::Current()->FindEntity(mPointedAt) : nullptr;
    return entity && entity->IsAlive() ? entity : nullptr;
}

Entity* Battlefield::Pick(float x, float y) const
{
    Entity* entity = mContext.hitTest ? mContext.hitTest->PickEntity(x, y) : nullptr;
    return entity && mHud.GetSight().Knows(*entity) ? entity : nullptr;
}

// Mouse -----------------------------------------------------------------------------------------------------

bool Battlefield::OnKey(const Plat::InputEvent& event)
{
    const bool isTaken = mCamera && mCamera->HandleKey(event);
    if (isTaken)
    {
        HoldPointer();
    }
    return isTaken;
}

/// True while the mouse turns or drags the camera; the cursor is hidden then.
bool Battlefield::IsMouseSteering() const
{
    const int mode = mCamera ? mCamera->GetKeyMode() : 0;
    return mode == 1 || mode == 2;
}

/// While the mouse steers the camera or drags a selection box, the battlefield keeps it over any widget.
void Battlefield::HoldPointer()
{
    if (IsMouseSteering() || mIsDrawing)
    {
        mWidget->RequestMouseLock();
    }
    else
    {
        mWidget->ReleaseMouseLock();
    }
}

bool Battlefield::OnMouse(const Plat::InputEvent& event)
{
    if (mCamera && !mIsDrawing && mCamera->HandleKey(event))
    {
        HoldPointer();
        return true;
    }
    if (IsMouseSteering() && !mIsDrawing)
    {
        return true; // a click would hit something the player didn't aim at
    }
    mEnd = {event.x, event.y};
    mIsPointedAt = true;
    const bool isPressed = event.type == Plat::InputEvent::Press,
               isReleased = event.type == Plat::InputEvent::Release;
    if (!mHud.IsVisible()) // a cinematic may show another place than the player's camera
    {
        if (isReleased && std::exchange(mIsDrawing, false))
        {
            mWidget->ReleaseMouseLock();
        }
        return false;
    }
    if (event.key == Plat::Key_MouseLeft && isPressed)
    {
        PressLeft(event);
        return true;
    }
    if (event.key == Plat::Key_MouseLeft && isReleased && std::exchange(mIsDrawing, false))
    {
        mWidget->ReleaseMouseLock();
        SelectDrawn(event);
        return true;
    }
    if (event.key == Plat::Key_MouseRight && isPressed)
    {
        if (!mHud.CancelAttackMove())
        {
            Order(event);
        }
        return true;
    }
    return false;
}

void Battlefield::PressLeft(const Plat::InputEvent& event)
{
    Math::Vector3f place;
    if (!mHud.TakeAttackMove())
    {
        mIsDrawing = true;
        mStart = mEnd;
        mWidget->RequestMouseLock();
    }
    else if (mContext.hitTest && mContext.hitTest->PickGround(event.x, event.y, place))
    {
        mHud.AttackMove({place.x, place.z}, Pick(event.x, event.y), Hud::IsShiftHeld(event));
    }
}

MathPrim::Rect2f Battlefield::GetDrawn() const
{
    return {std::min(mStart.x, mEnd.x), std::max(mStart.x, mEnd.x), std::min(mStart.y, mEnd.y),
            std::max(mStart.y, mEnd.y)};
}

void Battlefield::SelectDrawn(const Plat::InputEvent& event)
{
    if (!mContext.hitTest)
    {
        return;
    }
    const bool add = Hud::IsShiftHeld(event);
    const MathPrim::Rect2f rect = GetDrawn();
    EntityGroupTemp entities;
    if (std::max(rect.xmax - rect.xmin, rect.ymax - rect.ymin) >= SmallestFrame)
    {
        mContext.hitTest->PickRect(rect, entities);
    }
    else if (Entity* entity = Pick(mEnd.x, mEnd.y))
    {
        if (event.clicks > 1 || SystemConfig::GetSetting("SquadControl") == 1)
        {
            SelectAlike(*entity, add);
            return;
        }
        entities.push_back(entity);
    }
    mHud.Select(entities, add);
}

/// Selects all squads of the same kind that are on the screen.
void Battlefield::SelectAlike(const Entity& example, bool add)
{
    EntityGroupTemp entities;
    mContext.hitTest->PickRect({0, 1, 0, 1}, entities);
    std::erase_if(entities, [&example](const Entity* entity) {
        return entity->GetBlueprint() != example.GetBlueprint();
    });
    mHud.Select(entities, add);
}

void Battlefield::Order(const Plat::InputEvent& event)
{
    Math::Vector3f place;
    if (mContext.hitTest && mContext.hitTest->PickGround(event.x, event.y, place))
    {
        mHud.OrderTo({place.x, place.z}, Pick(event.x, event.y), Hud::IsShiftHeld(event));
    }
}

// Drawing ---------------------------------------------------------------------------------------------------

void Battlefield::Draw(RenderProxy& proxy)
{
    if (mCamera && !UI::ScreenManager::i()->IsCovered(Hud::ScreenName))
    {
        mCamera->UpdateKeyScroll();
    }
    DrawWorld(proxy);
    if (!mHud.IsVisible())
    {
        return;
    }
    proxy.PushProjection(1); // fractions of the window, whatever the screen's shape
    DrawCaptureBars(proxy);
    DrawHealthBars(proxy);
    if (mIsDrawing)
    {
        DrawFrame(proxy);
    }
    proxy.PopProjection();
}

/// The world is drawn with depth, so the interface steps aside.
void Battlefield::DrawWorld(RenderProxy& proxy)
{
    SimVisInterface* world = mContext.ui ? mContext.ui->GetSimVis() : nullptr;
    if (!world)
    {
        return;
    }
    if (mHud.IsVisible() && World::Current())
    {
        MarkSupplyPoints(*world);
        MarkGoal(*world);
        MarkSelection(*world);
        const bool isOver = mHud.GetSecondsToLeave() > 0; // nobody goes anywhere any more
        if (SystemConfig::GetSetting("ShowPaths") == 1 && !isOver)
        {
            MarkPaths(*world);
        }
    }
    const float scale = UI::ScreenManager::i()->GetAspectConversion();
    proxy.PopBlendMode();
    proxy.PopProjection();
    proxy.EndFrame();
    world->Update();
    proxy.BeginFrame();
    proxy.PushProjection(scale);
    proxy.PushBlendMode(0);
}

/// False when it lies behind the camera.
bool Battlefield::Project(const Math::Vector3f& place, Math::Vector2f& point) const
{
    if (!mCamera)
    {
        return false;
    }
    Math::Vector3f seen;
    mCamera->GetWorldCamera()->WorldToNdc(place, seen);
    point = {(seen.x + 1) / 2, (1 - seen.y) / 2};
    return seen.z > 0 && seen.z < 1;
}

/// Shows the range and the owner of each supply point.
void Battlefield::MarkSupplyPoints(SimVisInterface& view) const
{
    for (const Entity* entity : World::Current()->GetEntities())
    {
        if (!CaptureExt::Find(*entity) || !mHud.GetSight().KnowsPlace(Flat::Of(entity->GetPosition())))
        {
            continue;
        }
        constexpr float margin = 10; // the ground may rise and fall along the ring
        const float radius = entity->GetBlueprint()->QueryBag<CaptureBag>().radius;
        const MathPrim::Spheref around{entity->GetPosition(), radius + margin};
        if (!mCamera || mCamera->GetWorldCamera()->frustum.IntersectsSphere(around))
        {
            MarkRing(view, entity->GetPosition(), radius,
                     mHud.GetSideColour(mHud.GetSight().FindPointOwner(*entity)) & 0xA0FFFFFF);
        }
    }
}

void Battlefield::MarkGoal(SimVisInterface& view) const
{
    constexpr float radius = 10; // round the ring of a supply point
    if (const std::optional<Math::Vector3f> place = mHud.GetGoal().place)
    {
        MarkRing(view, *place, radius, Hud::GoalColour & 0xC0FFFFFF);
    }
}

void Battlefield::MarkSelection(SimVisInterface& view) const
{
    constexpr MathPrim::PackedColour chosen = 0xC0A8F070, enemy = 0xD0FF5040;
    const auto getRadius = [](const Entity& entity) { return entity.GetRadius() * 1.25f + 0.05f; };
    for (const Entity* entity : mHud.GetSelectedEntities())
    {
        MarkRing(view, GetSeenPlace(*entity), getRadius(*entity), chosen);
    }
    if (const Entity* entity = GetPointedAt(); entity && mHud.IsEnemy(*entity))
    {
        MarkRing(view, GetSeenPlace(*entity), getRadius(*entity), enemy);
    }
    for (const OrderMark& mark : mOrderMarks)
    {
        MarkRing(view, mark.place, 2.2f * (1 - mark.age / OrderMarkSeconds) + 0.2f, mark.colour);
    }
}

/// Where the selected squads were sent, as far as the player can know, and where a building sends its new
/// ones.
void Battlefield::MarkPaths(SimVisInterface& view) const
{
    for (const Entity* entity : mHud.GetSelectedEntities())
    {
        const auto* producer =
            entity->GetController() ? entity->GetController()->Get<ProducerExt>() : nullptr;
        if (const Math::Vector2f* rally = producer ? producer->GetRallyPoint() : nullptr)
        {
            MarkDashes(view, Flat::Of(entity->GetPosition()), *rally, MoveColour);
            MarkRing(view, {rally->x, 0, rally->y}, 0.8f, 0xC0A8F070);
        }
        Squad* squad = entity->GetSquad();
        if (!squad || !squad->GetController() || squad->GetEntities().front() != entity)
        {
            continue;
        }
        Math::Vector2f from = Flat::Of(GetSeenPlace(*entity));
        for (const ::Order& order : squad->GetController()->GetOrders().GetAll())
        {
            Math::Vector2f to = order.place;
            if (order.kind == ::Order::Attack)
            {
                const Entity* target = World::Current()->FindEntity(order.target);
                if (!target || !mHud.GetSight().Knows(*target))
                {
                    break;
                }
                to = Flat::Of(target->GetPosition());
            }
            MarkDashes(view, std::exchange(from, to), to,
                       order.kind == ::Order::Move ? MoveColour : AttackColour);
        }
    }
}

/// Shows the progress of capturing a supply point.
void Battlefield::DrawCaptureBars(RenderProxy& proxy) const
{
    World* world = World::Current();
    if (!world)
    {
        return;
    }
    for (const Entity* entity : world->GetEntities())
    {
        const CaptureExt* capture = CaptureExt::Find(*entity);
        if (!capture)
        {
            continue;
        }
        const Player* capturer = world->GetPlayerManager().GetPlayerFromID(capture->GetCapturer());
        const Math::Vector3f place = entity->GetPosition();
        if (capturer && capture->GetProgress() > 0 && mHud.GetSight().SeesPlace(Flat::Of(place)))
        {
            DrawBar(proxy, place + Math::Vector3f{0, GetHeight(*entity), 0}, 0.09f, capture->GetProgress(),
                    mHud.GetSideColour(capturer));
        }
    }
}

/// Over what is selected, pointed at or hurt.
void Battlefield::DrawHealthBars(RenderProxy& proxy) const
{
    if (!World::Current())
    {
        return;
    }
    const std::vector<Entity*> selected = mHud.GetSelectedEntities();
    for (const Entity* entity : World::Current()->GetEntities())
    {
        const bool isHurt = entity->GetOwner() && entity->GetHealth() < entity->GetMaxHealth();
        const bool isWanted =
            isHurt || entity->GetID() == mPointedAt || std::ranges::count(selected, entity) > 0;
        if (isWanted && entity->IsAlive() && IsInView(entity->GetPosition()) && mHud.GetSight().Sees(*entity))
        {
            DrawHealth(proxy, *entity);
        }
    }
}

void Battlefield::DrawHealth(RenderProxy& proxy, const Entity& entity) const
{
    if (entity.GetMaxHealth() <= 0)
    {
        return;
    }
    DrawBar(proxy, GetSeenPlace(entity) + Math::Vector3f{0, GetHeight(entity), 0},
            0.018f + 0.016f * entity.GetRadius(), entity.GetHealth() / entity.GetMaxHealth(),
            mHud.GetSideColour(entity.GetOwner()));
}

/// Above the place by the same share of the window wherever the camera is. length: in heights of the window.
void Battlefield::DrawBar(RenderProxy& proxy, const Math::Vector3f& place, float length, float filled,
                          MathPrim::PackedColour colour) const
{
    constexpr float height = 0.005f, gap = 0.01f;
    Math::Vector2f middle;
    if (!Project(place, middle))
    {
        return;
    }
    const float width = length / Plat::Window::GetAspectRatio();
    const float left = middle.x - width / 2, top = middle.y - gap - height;
    const auto draw = [&](float share, MathPrim::PackedColour fill) {
        const UIPoint corners[4] = {{left, top, fill},
                                    {left + width * share, top, fill},
                                    {left, top + height, fill},
                                    {left + width * share, top + height, fill}};
        proxy.DrawTriangle(nullptr, corners[0], corners[1], corners[2], 0);
        proxy.DrawTriangle(nullptr, corners[1], corners[3], corners[2], 0);
    };
    draw(1, 0xA0000000);
    draw(filled, colour);
}

void Battlefield::DrawFrame(RenderProxy& proxy) const
{
    constexpr MathPrim::PackedColour line = 0xFFE8F0D0, area = 0x28E8F0D0;
    const MathPrim::Rect2f rect = GetDrawn();
    const Math::Vector2f places[] = {
        {rect.xmin, rect.ymin}, {rect.xmax, rect.ymin}, {rect.xmax, rect.ymax}, {rect.xmin, rect.ymax}};
    const auto at = [&places](int corner, MathPrim::PackedColour colour) {
        return UIPoint{places[corner % 4].x, places[corner % 4].y, colour};
    };
    proxy.DrawTriangle(nullptr, at(0, area), at(1, area), at(2, area), 0);
    proxy.DrawTriangle(nullptr, at(0, area), at(2, area), at(3, area), 0);
    for (int i = 0; i < 4; ++i)
    {
        proxy.DrawLine(nullptr, at(i, line), at(i + 1, line));
    }
}
}
