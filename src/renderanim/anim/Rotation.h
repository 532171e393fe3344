#pragma once

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"

/// Turns between rotations for pictures: off by less than 0.01 degrees, and several times as fast as those of
/// kits/calc, which give the same bits on every machine.
namespace ra
{
/// sin(share * angle) / sin(angle) for angles up to 90 degrees, by their cosine. A series in 1 - cosine,
/// whose last factor makes up for what is left out.
inline float ScaleSine(float cosine, float share)
{
    constexpr float small = 0.01f; // from here on the first factors are enough
    const float rest = 1 - cosine, square = share * share;
    float sum = 1;
    if (rest > small)
    {
        sum += (49 - square) * (1.81f / 105) * rest;
        sum = 1 + (36 - square) * (1.f / 78) * rest * sum;
        sum = 1 + (25 - square) * (1.f / 55) * rest * sum;
        sum = 1 + (16 - square) * (1.f / 36) * rest * sum;
        sum = 1 + (9 - square) * (1.f / 21) * rest * sum;
    }
    sum = 1 + (4 - square) * (1.f / 10) * rest * sum;
    sum = 1 + (1 - square) * (1.f / 3) * rest * sum;
    return share * sum;
}

/// That share of a rotation, the shorter way round.
inline Math::Quaternionf ScaleRotation(const Math::Quaternionf& turn, float share)
{
    const float scale = std::copysign(ScaleSine(std::min(std::fabs(turn.w), 1.f), share), turn.w);
    const Math::Vector3f axis = Math::Vector3f{turn.x, turn.y, turn.z} * scale;
    return {axis.x, axis.y, axis.z, std::sqrt(std::max(1 - Math::Dot(axis, axis), 0.f))};
}

/// From one rotation to another, the shorter way round.
inline Math::Quaternionf InterpolateRotation(const Math::Quaternionf& from, const Math::Quaternionf& to,
                                             float share)
{
    const float dot = Math::Dot(from, to), cosine = std::min(std::fabs(dot), 1.f);
    const float first = ScaleSine(cosine, 1 - share), second = std::copysign(ScaleSine(cosine, share), dot);
    return {from.x * first + to.x * second, from.y * first + to.y * second, from.z * first + to.z * second,
            from.w * first + to.w * second};
}
}
