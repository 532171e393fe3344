#pragma once

#include "kits/pack/HostInterfaces.h"

namespace UI
{
class CustomWidget;
}
class RenderProxy;

namespace Halvorn
{
class Hud;

/// The world on the screen and what mouse and keys do there: select with the left button, order with the
/// right one, steer the camera. It is the widget "game_view" of the screen "halvorn_hud".
class Battlefield
{
public:
    explicit Battlefield(Hud& hud);
    ~Battlefield();

    /// Without a screen of that name nothing is shown.
    void Open(const HudContext& context);
    void Show(bool isShown);

    /// What the player has, to begin with.
    void LookAt(const Player& player);
    void Close();

private:
    bool OnMouse(const Plat::InputEvent& event);
    bool OnKey(const Plat::InputEvent& event);
    void Draw(RenderProxy& proxy);
    void DrawFrame(RenderProxy& proxy) const;
    void DrawSelection(RenderProxy& proxy) const;

    void SelectDrawn(bool add);
    void Order(const Plat::InputEvent& event);
    MathPrim::Rect2f GetDrawn() const;

    Hud& mHud;
    HudContext mContext;
    CameraInterface* mCamera = nullptr; // the same object as the context's
    std::unique_ptr<UI::CustomWidget> mWidget;
    bool mIsDrawing = false; // a frame around units
    Math::Vector2f mStart{0, 0}, mEnd{0, 0};
};
}
