#pragma once

#include "kits/calc/Types.h"

namespace MathPrim
{
class Camera;
}

/// Tells the simulation's side from where the player looks. For sounds and effects alone: nothing simulated
/// may depend on it.
class CameraManager
{
public:
    // From the start of the program to its end.
    static void Create();
    static void Destroy();
    static CameraManager* Get(); // null outside

    /// The caller keeps it. Null: there is no camera.
    void SetCamera(const MathPrim::Camera* camera) { mCamera = camera; }

    Math::Vector3f GetPosition() const; // the middle of the map without a camera

private:
    const MathPrim::Camera* mCamera = nullptr;
};
