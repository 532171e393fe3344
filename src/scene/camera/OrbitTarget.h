#pragma once

#include "kits/calc/Types.h"

/// A place to look at, and from where: by distance, heading and height above it. What is wanted is set at
/// once; what is shown slides there.
class Camera_OrbitTarget
{
public:
    virtual ~Camera_OrbitTarget() = default;

    /// Shows what is wanted, without sliding.
    void SnapToTarget();

    // Derived classes keep the values within their limits.
    virtual void SetDistance(float value) { distance = value; }
    virtual void SetOrbit(float radians) { orbit = radians; }
    virtual void SetDeclination(float radians) { declination = radians; }

    // What is wanted. Angles in radians: the declination is how steeply one looks down, the orbit is the
    // heading, 0 along the z axis.
    float distance = 30;
    float declination = 0.5f;
    float orbit = 0;
    Math::Vector3f target{0, 0, 0};

protected:
    struct Shown
    {
        float distance = 30, declination = 0.5f, orbit = 0;
        Math::Vector3f target{0, 0, 0};
    };

    static Math::Vector3f GetForward(float declination, float orbit);

    Shown mShown;
};
