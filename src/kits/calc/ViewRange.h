#pragma once

#include <algorithm>

#include "kits/calc/Types.h"

/// The view multiplies, squares and divides what scripts, maps and data files hand to it: where the camera
/// stands, how far one sees, how hard it rains. Each such number passes here, so that all that comes out of
/// it is a number, too.
namespace ViewRange
{
constexpr double Farthest = 100'000;

inline float Hold(double value)
{
    return value == value ? float(std::clamp(value, -Farthest, Farthest)) : 0.0f;
}

inline Math::Vector3f Hold(const Math::Vector3f& value)
{
    return {Hold(double(value.x)), Hold(double(value.y)), Hold(double(value.z))};
}
}
