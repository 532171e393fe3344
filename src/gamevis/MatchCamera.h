#pragma once

#include <memory>

#include "gamevis/CameraManInterface.h"
#include "scene/camera/CameraHitTesting.h"
#include "scene/camera/CameraKeyHandler.h"
#include "scene/camera/CameraMan.h"

class GEWorld;

/// The player's camera in a match and what steers it.
class MatchCamera
{
public:
    // From the load of a match to its end. There is one at a time.
    static void Create();
    static void Destroy();
    static MatchCamera* Get(); // null outside

    /// The HUD may have it now.
    void Start(GEWorld& world);
    void Stop();

    /// Of keys that are held and of entities that it follows.
    void Release();

    /// Reads the file of settings, once more if somebody has changed it.
    void LoadSettings();

    /// Keeps the vertical angle of view when the window is wider. Width by height.
    void AdaptToWindow(float aspectRatio);

    CameraMan man;
    std::unique_ptr<CameraMan_GameCameraInterface> steering; // from Start to Stop
    std::unique_ptr<CameraHitTestingImpl> hitTesting;        // likewise

private:
    MatchCamera();

    CameraCL mCamera;
    CameraKeyHandler mKeys;
    float mFieldOfView = man.values[CameraOperator::FieldOfView]; // degrees, as tuned for a window of 4:3
};
