#pragma once

#include <span>

#include "kits/calc/Types.h"

namespace NIS
{
class CurveChannel;

/// Within the channel's limits; 0 without a channel, its lower limit without keys. `tangent` may be null.
float EvaluateCurve(const CurveChannel* channel, float time, Math::Vector2f* tangent = nullptr);

struct RootInterval
{
    float low, high;
    bool hasLow, hasHigh; // whether the end itself belongs to it
};

/// The real roots of c0 + c1 x + ..., of degree 3 at most, ascending. The answer is their number, -1 when all
/// coefficients are next to nothing.
int SolvePolynomial(std::span<const float> coefficients, const RootInterval& interval, float (&roots)[4]);

/// A root between two points at which the polynomial's signs differ.
float FindRootBrent(std::span<const float> coefficients, float a, float b, float tolerance);
}
