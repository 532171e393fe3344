#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kits/pack/HostInterfaces.h"

namespace UI
{
class CustomWidget;
}
class Chunky;
class RenderProxy;

namespace Halvorn
{
class Hud;

/// What happens on the battlefield's widget during one match. The next one begins with all of it anew.
class BattlefieldCourse
{
protected:
    struct OrderMark
    {
        Math::Vector3f place;
        MathPrim::PackedColour colour;
        float age; // seconds
    };

    struct View
    {
        Math::Vector3f target;
        float orbit, declination, zoom;
    };

    HudContext mContext;
    CameraInterface* mCamera = nullptr; // the same object as the context's
    std::unique_ptr<UI::CustomWidget> mWidget;
    bool mIsDrawing = false; // a frame around units
    Math::Vector2f mStart{0, 0}, mEnd{0, 0};
    bool mIsPointedAt = false; // the mouse is here, at mEnd
    uint32_t mPointedAt = 0;   // entity
    float mSecondsToPoint = 0; // until it is looked for again
    std::vector<OrderMark> mOrderMarks;
    std::optional<View> mLoadedView;
};

/// The world on the screen and what the mouse does there: select with the left button, order with the right
/// one, steer the camera. It is the widget "game_view".
class Battlefield : private BattlefieldCourse
{
public:
    explicit Battlefield(Hud& hud);
    ~Battlefield();

    /// The screen is loaded.
    void Open(const HudContext& context);
    void Close();
    void Update(float seconds);

    /// Keys that steer the camera.
    bool OnKey(const Plat::InputEvent& event);

    void LookAt(const Math::Vector3f& place, bool atOnce);
    bool IsInView(const Math::Vector3f& place) const;

    /// Where the camera looks, for saved games. ReturnToLoadedView is false when none was loaded since.
    void SaveView(Chunky& out) const;
    void LoadView(Chunky& in);
    bool ReturnToLoadedView();

    /// A sign on the ground that an order was heard.
    void MarkOrder(Math::Vector2f place, MathPrim::PackedColour colour);

    /// What the mouse points at, as far as the player can see it.
    Entity* GetPointedAt() const;

    /// The pointer is over something else now.
    void LeavePointer() { mIsPointedAt = false; }

private:
    bool OnMouse(const Plat::InputEvent& event);
    bool IsMouseSteering() const;
    void HoldPointer();
    void PressLeft(const Plat::InputEvent& event);
    void SelectDrawn(const Plat::InputEvent& event);
    void SelectAlike(const Entity& example, bool add);
    void Order(const Plat::InputEvent& event);
    Entity* Pick(float x, float y) const;
    MathPrim::Rect2f GetDrawn() const;

    void Draw(RenderProxy& proxy);
    void DrawWorld(RenderProxy& proxy);
    void DrawFrame(RenderProxy& proxy) const;
    void DrawHealthBars(RenderProxy& proxy) const;
    void DrawCaptureBars(RenderProxy& proxy) const;
    void DrawHealth(RenderProxy& proxy, const Entity& entity) const;
    void DrawBar(RenderProxy& proxy, const Math::Vector3f& place, float length, float filled,
                 MathPrim::PackedColour colour) const;
    bool Project(const Math::Vector3f& place, Math::Vector2f& point) const;

    // What lies on the ground.
    void MarkGoal(SimVisInterface&) const;
    void MarkSupplyPoints(SimVisInterface& view) const;
    void MarkSelection(SimVisInterface& view) const;
    void MarkPaths(SimVisInterface& view) const;
    void PointAt(const Entity* entity);

    Hud& mHud;
};
}
