#pragma once

#include <cfloat>
#include <span>
#include <vector>

#include "kits/calc/BSpline.h"
#include "kits/calc/Types.h"

/// A smooth curve in the plane, from its first control point at u = 0 to its last at u = 1, that can be
/// measured. With fewer than four points it stays at the origin.
class BSplineCurve
{
public:
    static constexpr float NotFound = FLT_MAX;

    static BSplineCurve FromPoints(std::span<const Math::Vector2f> points);
    void SetControlPoints(std::span<const Math::Vector2f> points);
    std::span<const Math::Vector2f> GetControlPoints() const { return mPoints; }
    bool GetControlPoint(uint32_t index, Math::Vector2f& out) const;

    /// Either may be null.
    void Evaluate(float u, Math::Vector2f* point, Math::Vector2f* derivative) const;
    Math::Vector2f EvaluatePoint(float u) const;
    Math::Vector2f EvaluateTangent(float u) const;
    float Speed(float u) const;

    /// From 17 samples, however many bends lie between. The ends are clamped to 0 to 1.
    float ArcLength(float a, float b) const;
    float Length() const { return ArcLength(0, 1); }

    /// Where the curve is that long, within the tolerance; NotFound when 100 steps don't get there. The first
    /// one slows down when its steps lead away.
    float ParameterAtLength(float length, float tolerance) const;
    float ParameterAtLengthNewton(float length, float tolerance) const;

private:
    float FindParameter(float length, float tolerance, bool isDamped) const;

    std::vector<Math::Vector2f> mPoints;
    BSpline mBasis;
};
