#pragma once

#include <memory>

#include "kits/pack/HostInterfaces.h"

class RenderProxy;

namespace UI
{
class CustomWidget;
}

namespace Halvorn
{
class Hud;

/// A map in a widget: shows who stands where, as far as the player can know. A click brings the camera there,
/// the right button sends the selected squads.
class MapPanel : private MapCameraSource
{
public:
    MapPanel(Hud& hud, const char* widget, bool isLarge);
    ~MapPanel() override;

    /// The screen is loaded. Without a map the widget stays empty.
    void Open(const HudContext& context, GameMapInterface* map);
    void Close();

    /// The widget becomes as wide as it is high, seen on the screen. Once more whenever the window changes.
    void Place(float windowAspect);
    MathPrim::Rect2f GetRect() const;

private:
    const MathPrim::Camera& GetCamera() override;
    Math::Vector3f GetFocus() override;

    bool OnMouse(const Plat::InputEvent& event);
    void Draw(RenderProxy& proxy);
    void DrawBorder(RenderProxy& proxy) const;
    void ShowFog();
    void MarkForces(RenderProxy& proxy);
    void MarkForce(const PropertyBagGroup& kind, const Math::Vector3f& place, const Player* owner,
                   RenderProxy& proxy);
    void NameCamp(const PropertyBagGroup& kind, const Math::Vector3f& camp, const Player& owner,
                  RenderProxy& proxy);
    void MarkPoint(const Entity& point);
    void MarkAlerts();
    void MarkGoal();
    Math::Vector3f GetPlace(const Plat::InputEvent& event) const;

    Hud& mHud;
    const char* mName;
    bool mIsLarge;
    float mMarkSize;      // 1: of a small map
    float mHalfPoint = 0; // of the smallest point, in world units
    CameraInterface* mCamera = nullptr;
    GameMapInterface* mMap = nullptr;
    std::unique_ptr<UI::CustomWidget> mWidget;
    uint32_t mFogLayer = 0, mFogVersion = 0;
    bool mIsSteering = false; // the left button is held
};
}
