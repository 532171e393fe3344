#include "gamevis/MatchCamera.h"

#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "kits/host/Window.h"
#include "kits/world/World.h"
#include "match/setup/AppServices.h"
#include "scene/camera/CameraManager.h"
#include "world/GEWorld.h"

namespace
{
std::unique_ptr<MatchCamera> current;
}

MatchCamera::MatchCamera()
    : mKeys{mCamera, [](int action) { return AppServices::Get().FindKeyBindings(action); }}
{
    AdaptToWindow(Plat::Window::GetAspectRatio());
    LoadSettings();
    man.ResetToDefault();
}

void MatchCamera::LoadSettings()
{
    man.values[CameraOperator::FieldOfView] = mFieldOfView;
    man.LoadSettings("Data:camera.lua");
    mFieldOfView = man.values[CameraOperator::FieldOfView];
    AdaptToWindow(1 / man.aspectBase);
}

void MatchCamera::Create()
{
    Assert(!current);
    current.reset(new MatchCamera);
    CameraManager::Create();
    CameraManager::Get()->SetCamera(&current->man);
}

void MatchCamera::Destroy()
{
    CameraManager::Destroy();
    current.reset();
}

MatchCamera* MatchCamera::Get()
{
    return current.get();
}

void MatchCamera::AdaptToWindow(float aspectRatio)
{
    constexpr float degrees = 360 / Math::TwoPi, tunedFor = 4 / 3.0f;
    if (!(aspectRatio > 0))
    {
        return;
    }
    const float half = std::tan(mFieldOfView / 2 / degrees) * aspectRatio / tunedFor;
    man.values[CameraOperator::FieldOfView] = 2 * std::atan(half) * degrees;
    man.SetAspect(1 / aspectRatio);
}

void MatchCamera::Start(GEWorld& world)
{
    mCamera.mode = 2;
    mCamera.camera.SetAspect(man.aspectBase);
    man.FitWorld(world.GetTerrain());
    steering = std::make_unique<CameraMan_GameCameraInterface>(man, mKeys);
    hitTesting = std::make_unique<CameraHitTestingImpl>(man, *world.GetWorld());
    world.camera = &man;
}

void MatchCamera::Release()
{
    man.EndKeyMode(mKeys);
    man.ResetFollowGroup();
    man.ReleaseLock();
}

void MatchCamera::Stop()
{
    Release();
    man.FitWorld(nullptr);
    hitTesting.reset();
    steering.reset();
}
