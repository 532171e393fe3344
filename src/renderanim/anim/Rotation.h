#pragma once

#include <algorithm>
#include <bit>
#include <cmath>

#include "renderanim/anim/Anim.h"

/// Turns between rotations for visuals: off by less than 0.01 degrees, and several times as fast as those of
/// kits/calc, which give the same bits on every machine.
namespace ra
{
/// Four numbers that are computed with at once: a rotation's x, y, z and w, or a row of a matrix.
using Lanes = float __attribute__((vector_size(16)));
using LaneOrder = int __attribute__((vector_size(16)));

inline Lanes ToLanes(const Math::Quaternionf& rotation)
{
    return std::bit_cast<Lanes>(rotation);
}

inline Math::Quaternionf ToQuaternion(Lanes lanes)
{
    return std::bit_cast<Math::Quaternionf>(lanes);
}

inline float AddUp(Lanes lanes)
{
    const Lanes pairs = lanes + __builtin_shuffle(lanes, LaneOrder{2, 3, 0, 1});
    return pairs[0] + pairs[1];
}

/// As Quaternion::Multiply.
inline Lanes MultiplyRotations(Lanes a, Lanes b)
{
    constexpr Lanes signs{1, 1, 1, -1};
    const Lanes sum =
        __builtin_shuffle(a, LaneOrder{0, 1, 2, 0}) * __builtin_shuffle(b, LaneOrder{3, 3, 3, 0}) +
        __builtin_shuffle(a, LaneOrder{1, 2, 0, 1}) * __builtin_shuffle(b, LaneOrder{2, 0, 1, 1});
    return a[3] * b + sum * signs -
           __builtin_shuffle(a, LaneOrder{2, 0, 1, 2}) * __builtin_shuffle(b, LaneOrder{1, 2, 0, 2});
}

/// sin(share * angle) / sin(angle) for angles up to 90 degrees, by their cosine. A series in 1 - cosine,
/// whose last factor makes up for what is left out. For one share or several at once.
template<class Share> Share ScaleSine(float cosine, Share share)
{
    constexpr float small = 0.01f; // from here on the first factors are enough
    const float rest = 1 - cosine;
    const Share square = share * share;
    Share sum = 1 + 0 * share;
    if (rest > small)
    {
        sum += (49 - square) * (1.81f / 105 * rest);
        sum = 1 + (36 - square) * (1.f / 78 * rest) * sum;
        sum = 1 + (25 - square) * (1.f / 55 * rest) * sum;
        sum = 1 + (16 - square) * (1.f / 36 * rest) * sum;
        sum = 1 + (9 - square) * (1.f / 21 * rest) * sum;
    }
    sum = 1 + (4 - square) * (1.f / 10 * rest) * sum;
    sum = 1 + (1 - square) * (1.f / 3 * rest) * sum;
    return share * sum;
}

/// That share of a rotation, the shorter way round.
inline Lanes ScaleRotation(Lanes turn, float share)
{
    const float scale = std::copysign(ScaleSine(std::min(std::fabs(turn[3]), 1.f), share), turn[3]);
    Lanes scaled = turn * scale;
    scaled[3] = 0;
    scaled[3] = std::sqrt(std::max(1 - AddUp(scaled * scaled), 0.f));
    return scaled;
}

/// From one rotation to another, the shorter way round.
inline Lanes InterpolateRotation(Lanes from, Lanes to, float share)
{
    const float dot = AddUp(from * to), cosine = std::min(std::fabs(dot), 1.f);
    const Lanes scales = ScaleSine(cosine, Lanes{1 - share, share, 0, 0});
    return from * scales[0] + to * std::copysign(scales[1], dot);
}

struct TransformLanes
{
    explicit TransformLanes(const TransformSample& sample) { *this = std::bit_cast<TransformLanes>(sample); }
    TransformLanes(Lanes rotation, Lanes translation) : rotation(rotation), translation(translation) {}

    operator TransformSample() const { return std::bit_cast<TransformSample>(*this); }

    Lanes rotation, translation;
};

inline TransformLanes InterpolateTransform(const TransformSample& from, const TransformSample& to,
                                           float share)
{
    const TransformLanes a(from), b(to);
    return {InterpolateRotation(a.rotation, b.rotation, share),
            a.translation * (1 - share) + b.translation * share};
}
}
