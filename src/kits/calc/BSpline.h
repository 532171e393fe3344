#pragma once

#include <cstdint>

/// The weights of the control points of a cubic B-spline curve that starts at its first and ends at its last
/// point, with evenly spaced knots between.
class BSpline
{
public:
    static constexpr uint32_t Degree = 3;

    /// The result is the number of knots. A curve needs at least 4 control points.
    uint32_t SetUniformKnots(uint32_t controlPoints);

    /// Weights at t, which is clamped to 0 to 1, and of its derivatives up to the order asked (3 at most).
    /// Only the points from first to last have any. False, and no weights, for a curve of too few points.
    bool EvaluateBasis(float& t, int derivatives, uint32_t& first, uint32_t& last);

    // What the last evaluation gave for a control point.
    float GetValue(uint32_t point) const { return GetDerivative(0, point); }
    float GetDerivative(int order, uint32_t point) const;

    /// The interval between two knots, named by its first one, that holds t.
    uint32_t FindSpan(float& t) const;

    float GetKnot(uint32_t index) const;

private:
    uint32_t mControlPoints = 0;
    uint32_t mFirst = 0;
    float mWeights[Degree + 1][Degree + 1] = {}; // by order of derivative and point from mFirst on
};
