#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

class Random;

/// The one generator of all effects. Each type draws its numbers in a fixed order, so that effects repeat
/// exactly when the generator is rewound.
Random& FXRandom();

float FXRandomUnit();            // 0 to 1
Math::Vector3f FXRandomVector(); // each component -1 to 1

/// 1 - spread to 1 + spread.
inline float FXRandomFactor(float spread)
{
    return (2 * FXRandomUnit() - 1) * spread + 1;
}

/// 1 to 1 + spread.
inline float FXRandomGain(float spread)
{
    return spread * FXRandomUnit() + 1;
}

/// Between two cones around an axis of unit length; both angles are those of the whole opening.
Math::Vector3f FXRandomConeDirection(const Math::Vector3f& axis, float inner, float outer);

enum class FXEmitterShape : uint8_t
{
    Box,
    Ellipsoid,
    Cylinder,
    BoxSurface,
    EllipsoidSurface,
    CylinderSurface,
    SquarePerimeter,
    CirclePerimeter
};

/// A point of the shape that lies in that direction from its centre. volume: half its size along each axis.
/// Direction and answer are in the world.
Math::Vector3f FXEmitterShapePoint(FXEmitterShape shape, const Math::Matrix43f& transform,
                                   const Math::Vector3f& volume, const Math::Vector3f& direction);

/// From p to the segment between a and b.
float FXPointSegmentDistanceSq(const Math::Vector3f& a, const Math::Vector3f& p, const Math::Vector3f& b);

// Onto the surface of the unit shape; zero stays zero.
Math::Vector3f FXNormaliseBox(const Math::Vector3f& v);
Math::Vector3f FXNormaliseCylinder(const Math::Vector3f& v);
