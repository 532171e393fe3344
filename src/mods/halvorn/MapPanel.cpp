#include "mods/halvorn/MapPanel.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/host/Window.h"
#include "kits/panel/RenderProxy.h"
#include "kits/panel/Widgets.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/Hud.h"

namespace Halvorn
{
MapPanel::MapPanel(Hud& hud, const char* widget, bool isLarge)
    : mHud(hud), mName(widget), mIsLarge(isLarge), mMarkSize(isLarge ? 2 : 1)
{}

MapPanel::~MapPanel() = default;

void MapPanel::Open(const HudContext& context, GameMapInterface* map)
{
    mCamera = dynamic_cast<CameraInterface*>(context.camera);
    mMap = map;
    if (!mMap)
    {
        return;
    }
    mWidget = std::make_unique<UI::CustomWidget>(Hud::ScreenName, mName);
    mWidget->BindInput([this](UI::CustomWidget*, const Plat::InputEvent& event) { return OnMouse(event); });
    mWidget->BindDraw([this](UI::CustomWidget*, RenderProxy& proxy) {
        Draw(proxy);
        DrawBorder(proxy);
    });
    const FogGrid cells = mHud.GetSight().GetCells();
    mMap->LoadMapTexture(cells.width, cells.height);
    mFogLayer = mMap->CreateLayer(0, 0);
    mFogVersion = 0;
    if (mCamera)
    {
        mMap->SetCameraSource(this);
    }
}

void MapPanel::Close()
{
    if (mMap)
    {
        mMap->SetCameraSource(nullptr);
    }
    mMap = nullptr;
    mCamera = nullptr;
    mWidget.reset();
    mIsSteering = false;
}

void MapPanel::Place(float windowAspect)
{
    if (!mWidget || !mWidget->IsBound())
    {
        return;
    }
    MathPrim::Rect2f rect = mWidget->GetRect();
    const float width = (rect.ymax - rect.ymin) / windowAspect, middle = (rect.xmin + rect.xmax) / 2;
    // what lies at the left border stays there
    rect.xmin = rect.xmin < 0.1f ? rect.xmin : middle - width / 2;
    rect.xmax = rect.xmin + width;
    mWidget->SetRect(rect);
    mMap->SetScreenRect(rect, 1);

    const float side = std::max(0.003f, 2 / float(Plat::Window::GetWidth())); // of a point
    Math::Vector2f unit{0, 0};
    mMap->WorldToMap({1, 0, 0}, unit.x, unit.y);
    mHalfPoint = unit.x > 0 ? side * mMarkSize / 2 / unit.x : 0;
}

MathPrim::Rect2f MapPanel::GetRect() const
{
    return mWidget ? mWidget->GetRect() : MathPrim::Rect2f();
}

const MathPrim::Camera& MapPanel::GetCamera()
{
    return *mCamera->GetWorldCamera();
}

Math::Vector3f MapPanel::GetFocus()
{
    return mCamera->GetTargetPosition();
}

// Mouse -----------------------------------------------------------------------------------------------------

Math::Vector3f MapPanel::GetPlace(const Plat::InputEvent& event) const
{
    Math::Vector2f point{event.x, event.y};
    Math::Vector3f place{0, 0, 0};
    mMap->ScreenToMap(point.x, point.y);
    mMap->MapToWorld(point, place);
    return place;
}

bool MapPanel::OnMouse(const Plat::InputEvent& event)
{
    using Plat::InputEvent;
    const bool isLeft = event.key == Plat::Key_MouseLeft, isPressed = event.type == InputEvent::Press;
    if (isPressed && event.key == Plat::Key_MouseRight)
    {
        const Math::Vector3f place = GetPlace(event);
        if (!mHud.CancelAttackMove())
        {
            mHud.OrderTo({place.x, place.z}, nullptr, Hud::IsShiftHeld(event));
        }
        return true;
    }
    if (isPressed && isLeft)
    {
        const Math::Vector3f place = GetPlace(event);
        if (mHud.TakeAttackMove())
        {
            mHud.AttackMove({place.x, place.z}, nullptr, Hud::IsShiftHeld(event));
            return true;
        }
        mIsSteering = true;
        mWidget->RequestMouseLock();
    }
    if (mIsSteering)
    {
        mHud.LookAt(GetPlace(event));
    }
    if (event.type == InputEvent::Release && isLeft && mIsSteering)
    {
        mIsSteering = false;
        mWidget->ReleaseMouseLock();
    }
    return event.type != InputEvent::Wheel;
}

// Drawing ---------------------------------------------------------------------------------------------------

void MapPanel::Draw(RenderProxy& proxy)
{
    ShowFog();
    mMap->ClearPoints();
    mMap->ClearCircles();
    mMap->ClearSprites();
    mMap->ClearTexts();
    MarkForces(proxy);
    MarkAlerts();
    MarkGoal();
    mMap->Render();
}

void MapPanel::DrawBorder(RenderProxy& proxy) const
{
    constexpr MathPrim::PackedColour colour = 0xFF65747F;
    const MathPrim::Rect2f rect = GetRect();
    const UIPoint corners[] = {{rect.xmin, rect.ymin, colour},
                               {rect.xmax, rect.ymin, colour},
                               {rect.xmax, rect.ymax, colour},
                               {rect.xmin, rect.ymax, colour}};
    for (int i = 0; i < 4; ++i)
    {
        proxy.DrawLine(nullptr, corners[i], corners[(i + 1) % 4]);
    }
}

void MapPanel::ShowFog()
{
    const Sight& sight = mHud.GetSight();
    if (sight.GetVersion() == mFogVersion)
    {
        return;
    }
    mFogVersion = sight.GetVersion();
    const FogGrid cells = sight.GetCells();
    mMap->SelectGrid(mFogLayer);
    mMap->FillGridRect(sight.GetShades(), {0, cells.width - 1, 0, cells.height - 1});
    mMap->UpdateLayerTextures();
}

void MapPanel::MarkForces(RenderProxy& proxy)
{
    const World* world = World::Current();
    if (!world)
    {
        return;
    }
    for (const Entity* entity : world->GetEntities())
    {
        if (CaptureExt::Find(*entity))
        {
            MarkPoint(*entity);
        }
        else if (entity->GetOwner() && entity->IsAlive() && mHud.GetSight().Sees(*entity))
        {
            MarkForce(*entity->GetBlueprint(), entity->GetPosition(), entity->GetOwner(), proxy);
        }
    }
    for (const Sight::Building& building : mHud.GetSight().GetBuildings())
    {
        if (!building.isSeen)
        {
            MarkForce(*building.kind, building.place.row[3], building.FindOwner(), proxy);
        }
    }
}

void MapPanel::MarkForce(const PropertyBagGroup& kind, const Math::Vector3f& place, const Player* owner,
                         RenderProxy& proxy)
{
    const auto* body = kind.FindBag<SimTemplateBag>();
    const float radius = body ? body->radius : SimTemplateBag().radius;
    const float size = radius > 3 ? 3.5f : radius > 1 ? 1.8f : 1.0f;
    // points hang from their top left corner
    const Math::Vector3f aside{-mHalfPoint * size, 0, mHalfPoint * size};
    mMap->AddPoint(place + aside, mHud.GetSideColour(owner), size * mMarkSize);
    if (mIsLarge && owner && kind.FindBag<ProducerBag>())
    {
        NameCamp(kind, place, *owner, proxy);
    }
}

/// There is room for an icon and, below its middle, the player's name. Near the border of the map the name
/// moves inwards.
void MapPanel::NameCamp(const PropertyBagGroup& kind, const Math::Vector3f& camp, const Player& owner,
                        RenderProxy& proxy)
{
    constexpr float share = 0.019f,
                    pixels = 64 * 1.414f; // of the window's width; of the icons, as sprites show them
    const auto& info = kind.QueryBag<EntityExtInfo>();
    const float scale = share * float(Plat::Window::GetWidth()) / pixels;
    mMap->AddSprite(camp, ("Data:Art/UI/" + info.icon).c_str(), scale, 0, 0xFFFFFFFF);

    const auto& name = owner.GetName();
    UITextStyle style{};
    style.typeface = proxy.GetTypeface("Trebuchet MS Regular 16"); // the map's own
    const MathPrim::Rect2f rect = GetRect();
    const float mapWidth = float(World::Current()->GetTerrain()->GetMapSizeX());
    const float width = proxy.MeasureTextLine(style, name, 1).x * mapWidth / (rect.xmax - rect.xmin);
    const float border = mapWidth / 2 - 2;
    const float left = std::clamp(camp.x - width / 2, -border, std::max(border - width, -border));
    mMap->AddText(name.c_str(), {left, camp.y, camp.z - 9}, 0xFFFFFFFF);
}

void MapPanel::MarkPoint(const Entity& point)
{
    constexpr float radius = 7;
    mMap->AddCircle(point.GetPosition(), radius, mHud.GetSideColour(mHud.GetSight().FindPointOwner(point)),
                    true, true, true);
}

/// Rings that close in on the place, again and again.
void MapPanel::MarkAlerts()
{
    constexpr float widest = 30;
    for (const Alerts::Mark& mark : mHud.GetAlerts().GetMarks())
    {
        const float phase = mark.age - float(int(mark.age));
        mMap->AddCircle(mark.place, widest * (1 - phase) + 3, mark.colour, false, false, true);
    }
}

void MapPanel::MarkGoal()
{
    constexpr float radius = 13; // round the circle of a supply point
    if (const std::optional<Math::Vector3f> place = mHud.GetGoal().place)
    {
        mMap->AddCircle(*place, radius, Hud::GoalColour, false, false, true);
    }
}
}
