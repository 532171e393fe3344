#include "scene/camera/CameraManager.h"

#include <memory>

#include "kits/calc/Camera.h"

namespace
{
std::unique_ptr<CameraManager> current;
}

void CameraManager::Create()
{
    if (!current)
    {
        current = std::make_unique<CameraManager>();
    }
}

void CameraManager::Destroy()
{
    current.reset();
}

CameraManager* CameraManager::Get()
{
    return current.get();
}

Math::Vector3f CameraManager::GetPosition() const
{
    if (!mCamera)
    {
        return {0, 0, 0};
    }
    const Math::Vector4f& place = mCamera->transform.row[3];
    return {place.x, place.y, place.z};
}
