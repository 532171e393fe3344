#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/host/Window.h"
#include "scene/camera/CameraKeyHandler.h"
#include "scene/camera/CameraMan.h"

namespace
{
/// Numbers of the player's key bindings.
enum Action : int
{
    ResetAction = 2,
    TurnAction = 4,
    ZoomInKey = 7,
    ZoomOutKey = 8,
    DragAction = 9,
    ScrollLeftAction = 10,
    ScrollRightAction = 11,
    ScrollForwardAction = 12,
    ScrollBackAction = 13
};

/// With this the player says how fast the borders of the screen scroll: 0 to 255, 127 is as tuned.
float GetMouseScrollSpeed()
{
    const uint32_t value = SystemConfig::GetSetting("MouseScroll");
    return value == SystemConfig::NoValue ? 1 : float(std::min(value, 255u)) / 127;
}

bool IsBound(const CameraKeyHandler& keys, int action, Plat::InputKey key)
{
    const std::vector<std::vector<Plat::InputKey>>* combinations = keys.findBindings(action);
    return combinations &&
           std::any_of(combinations->begin(), combinations->end(), [key](const auto& combination) {
               return combination.size() == 1 && combination[0] == key;
           });
}

void SetMouseMode(CameraKeyHandler& keys, int mode)
{
    if (keys.mode == mode)
    {
        return;
    }
    const bool wasHeld = keys.mode == CameraKeyHandler::Turning || keys.mode == CameraKeyHandler::Dragging;
    const bool isHeld = mode == CameraKeyHandler::Turning || mode == CameraKeyHandler::Dragging;
    if (wasHeld != isHeld)
    {
        Plat::Input::FreezeCursor(isHeld);
        if (isHeld)
        {
            Plat::Input::HideCursor();
        }
        else
        {
            Plat::Input::ShowCursor();
        }
    }
    keys.mode = mode;
}
}

/// Units for each unit of distance; between the values for the default and the least distance.
float CameraMan::GetPanScale(Value atDefault, Value atMinimum) const
{
    const float range = values[DefaultHeight] - values[DistMin];
    const float far = range > 0 ? std::clamp((distance - values[DistMin]) / range, 0.0f, 1.0f) : 1;
    return MathPrim::Lerpf(values[atMinimum], values[atDefault], far);
}

void CameraMan::MoveOnGround(float right, float forward)
{
    const float sine = std::sin(orbit), cosine = std::cos(orbit);
    target.x += right * cosine + forward * sine;
    target.z += forward * cosine - right * sine;
    ResetFollowGroup();
}

bool CameraMan::HandleKey(const Plat::InputEvent& event, CameraKeyHandler& keys)
{
    using Plat::InputEvent;
    if (!controllerFlag && event.type != InputEvent::Release) // what is held may be let go at any time
    {
        return false;
    }
    switch (event.type)
    {
    case InputEvent::Wheel:
        HandleWheel(event);
        return true;
    case InputEvent::Move:
        return HandleMove(event, keys);
    case InputEvent::Press:
    case InputEvent::Release:
        return HandleScrollKey(event, keys) || HandleModeKey(event, keys) || HandleSingleKey(event, keys);
    default:
        return false;
    }
}

void CameraMan::HandleWheel(const Plat::InputEvent& event)
{
    constexpr float turnPerNotch = 0.1f; // radians
    if (event.key == Plat::Key_WheelLeft || event.key == Plat::Key_WheelRight)
    {
        SetOrbit(canRotate ? orbit + event.wheel * turnPerNotch : orbit);
    }
    else
    {
        Zoom(event.wheel);
    }
}

bool CameraMan::HandleMove(const Plat::InputEvent& event, const CameraKeyHandler& keys)
{
    if (keys.mode == CameraKeyHandler::Turning)
    {
        constexpr float steps = 500; // of the tuned rates, for a way across the window
        SetOrbit(canRotate ? orbit - event.x * steps * values[OrbitRateMouse] : orbit);
        SetDeclination(canDeclinate ? declination - event.y * steps * values[DeclRateMouse] : declination);
        return true;
    }
    if (keys.mode == CameraKeyHandler::Dragging)
    {
        const float scale = GetPanScale(PanScaleMouseDefZ, PanScaleMouseMinZ) * distance;
        MoveOnGround(-event.x * scale, event.y * scale);
        return true;
    }
    return false;
}

bool CameraMan::HandleScrollKey(const Plat::InputEvent& event, CameraKeyHandler& keys)
{
    static constexpr std::pair<int, uint8_t> scrollActions[] = {{ScrollLeftAction, ScrollLeft},
                                                                {ScrollRightAction, ScrollRight},
                                                                {ScrollForwardAction, ScrollForward},
                                                                {ScrollBackAction, ScrollBack}};
    for (const auto& [action, bit] : scrollActions)
    {
        if (IsBound(keys, action, event.key))
        {
            const bool isPressed = event.type == Plat::InputEvent::Press;
            keys.scrollKeys = uint8_t(isPressed ? keys.scrollKeys | bit : keys.scrollKeys & ~bit);
            mScrollKeys = keys.scrollKeys;
            if (keys.mode == CameraKeyHandler::Idle || keys.mode == CameraKeyHandler::Scrolling)
            {
                SetMouseMode(keys, GetRestingMode());
            }
            return true;
        }
    }
    return false;
}

/// Turns or drags while the key is held.
bool CameraMan::HandleModeKey(const Plat::InputEvent& event, CameraKeyHandler& keys)
{
    for (const auto& [action, mode] : {std::pair{TurnAction, CameraKeyHandler::Turning},
                                       std::pair{DragAction, CameraKeyHandler::Dragging}})
    {
        if (IsBound(keys, action, event.key))
        {
            const bool isPressed = event.type == Plat::InputEvent::Press;
            if (isPressed != (keys.mode == mode))
            {
                SetMouseMode(keys, isPressed ? mode : GetRestingMode());
            }
            return true;
        }
    }
    return false;
}

/// Keys that act once, when they are pressed.
bool CameraMan::HandleSingleKey(const Plat::InputEvent& event, const CameraKeyHandler& keys)
{
    const bool isPressed = event.type == Plat::InputEvent::Press;
    const bool zoomsIn = IsBound(keys, ZoomInKey, event.key);
    if (zoomsIn || IsBound(keys, ZoomOutKey, event.key))
    {
        if (isPressed)
        {
            Zoom(zoomsIn ? 1.0f : -1.0f);
        }
        return true;
    }
    if (IsBound(keys, ResetAction, event.key))
    {
        if (isPressed)
        {
            ResetToDefault();
        }
        return true;
    }
    return false;
}

/// The mode while neither turning nor dragging.
int CameraMan::GetRestingMode() const
{
    return mScrollKeys ? CameraKeyHandler::Scrolling : CameraKeyHandler::Idle;
}

/// Far away a notch moves more than near the ground.
void CameraMan::Zoom(float notches)
{
    if (!zoom)
    {
        return;
    }
    const float rate = values[notches > 0 ? DistRateWheelZoomIn : DistRateWheelZoomOut];
    const float relative = std::max(distance, 1.0f) / std::max(values[DefaultHeight], 1.0f);
    SetDistance(distance - notches * rate * std::pow(relative, values[DistExpWheel]));
}

void CameraMan::EndKeyMode(CameraKeyHandler& keys)
{
    SetMouseMode(keys, CameraKeyHandler::Idle);
    keys.scrollKeys = 0;
    ClearPendingFlags();
}

void CameraMan::StopKeyScroll()
{
    mMayScroll = false;
    mScrollSeconds = 0;
}

/// Held keys count first, then the cursor at a border of the screen.
void CameraMan::Scroll(float seconds)
{
    if (!controllerFlag)
    {
        StopKeyScroll();
    }
    if (!mMayScroll || seconds <= 0)
    {
        return;
    }
    mMayScroll = false;
    float right = float(bool(mScrollKeys & ScrollRight)) - float(bool(mScrollKeys & ScrollLeft));
    float forward = float(bool(mScrollKeys & ScrollForward)) - float(bool(mScrollKeys & ScrollBack));
    float scale = GetPanScale(PanScaleKeyboardDefZ, PanScaleKeyboardMinZ);
    if (right == 0 && forward == 0 && Plat::Window::IsActive() && Plat::Input::IsCursorInWindow())
    {
        constexpr float border = 0.003f; // some three pixels
        float x = 0.5f, y = 0.5f;
        Plat::Input::GetCursorPos(x, y);
        right = float(x >= 1 - border) - float(x <= border);
        forward = float(y <= border) - float(y >= 1 - border);
        scale = GetPanScale(PanScaleScreenDefZ, PanScaleScreenMinZ) * GetMouseScrollSpeed();
    }
    const float length = std::hypot(right, forward);
    if (length == 0)
    {
        mScrollSeconds = 0;
        return;
    }
    const float speed = std::min(values[PanStartSpeedScalar] + values[PanAccelerate] * mScrollSeconds,
                                 std::max(values[PanMaxSpeedScalar], values[PanStartSpeedScalar]));
    mScrollSeconds += seconds;
    const float way = scale * speed * distance * seconds / length;
    MoveOnGround(right * way, forward * way);
}
