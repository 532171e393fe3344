#include "scene/camera/OrbitTarget.h"

#include <cmath>

void Camera_OrbitTarget::SnapToTarget()
{
    mShown = {distance, declination, orbit, target};
}

Math::Vector3f Camera_OrbitTarget::GetForward(float declination, float orbit)
{
    const float level = std::cos(declination);
    return {level * std::sin(orbit), -std::sin(declination), level * std::cos(orbit)};
}
