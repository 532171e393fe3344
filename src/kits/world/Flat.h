#pragma once
#include <cmath>

#include "kits/calc/Types.h"

/// Vectors on the ground: x and y hold x and z of the world. The simulation moves and measures in two
/// dimensions; the height follows the ground and is never read back.
namespace Flat
{
using Vec = Math::Vector2f;

inline Vec Of(const Math::Vector3f& v)
{
    return {v.x, v.z};
}
inline Vec Add(Vec a, Vec b)
{
    return {a.x + b.x, a.y + b.y};
}
inline Vec Sub(Vec a, Vec b)
{
    return {a.x - b.x, a.y - b.y};
}
inline Vec Scale(Vec a, float s)
{
    return {a.x * s, a.y * s};
}
inline float Dot(Vec a, Vec b)
{
    return a.x * b.x + a.y * b.y;
}
inline float LengthSq(Vec a)
{
    return a.x * a.x + a.y * a.y;
}
inline float Length(Vec a)
{
    return std::sqrt(LengthSq(a));
}
inline float Distance(Vec a, Vec b)
{
    return Flat::Length(Sub(a, b));
}
inline bool IsFinite(Vec a)
{
    return std::isfinite(a.x) && std::isfinite(a.y);
}

/// `fallback` for a vector without a direction.
inline Vec Normalised(Vec a, Vec fallback)
{
    const float length = Flat::Length(a);
    return length > 1e-6f ? Vec{a.x / length, a.y / length} : fallback;
}
}
