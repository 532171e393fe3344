#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Camera.h"
#include "kits/host/Input.h"

/// Of one match: a camera of its own, and its mode.
struct CameraCL
{
    MathPrim::Camera camera;
    int mode = 0;
};

/// How the player's keys steer the camera. By turns it is at rest, or a key is held that changes what the
/// mouse or other keys do.
struct CameraKeyHandler
{
    enum Mode : int
    {
        Idle = 0,
        Turning = 1,  // the mouse turns and tilts; it is frozen and hidden
        Dragging = 2, // the mouse draws the ground along; likewise
        Scrolling = 3 // keys do
    };

    /// The keys of an action, by its number: combinations of keys that are held together. Null when there are
    /// none.
    using FindBindings = const std::vector<std::vector<Plat::InputKey>>* (*)(int action);

    CameraCL& camera;
    FindBindings findBindings;
    int mode = Idle;
    uint8_t scrollKeys = 0; // directions that are held, a bit each
    float value = 1;
};
