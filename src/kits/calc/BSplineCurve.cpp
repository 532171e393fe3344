#include "kits/calc/BSplineCurve.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Romberg.h"

BSplineCurve BSplineCurve::FromPoints(std::span<const Math::Vector2f> points)
{
    BSplineCurve curve;
    curve.SetControlPoints(points);
    return curve;
}

void BSplineCurve::SetControlPoints(std::span<const Math::Vector2f> points)
{
    mPoints = std::vector<Math::Vector2f>(points.begin(), points.end()); // they may be our own
    mBasis.SetUniformKnots(uint32_t(mPoints.size()));
}

bool BSplineCurve::GetControlPoint(uint32_t index, Math::Vector2f& out) const
{
    if (index >= mPoints.size())
    {
        return false;
    }
    out = mPoints[index];
    return true;
}

void BSplineCurve::Evaluate(float u, Math::Vector2f* point, Math::Vector2f* derivative) const
{
    BSpline basis = mBasis; // it keeps the weights of its last evaluation
    uint32_t first = 0, last = 0;
    const bool hasWeights = basis.EvaluateBasis(u, derivative ? 1 : 0, first, last);
    const auto sum = [&](int order) {
        Math::Vector2f result{0, 0};
        for (uint32_t i = first; hasWeights && i <= last; ++i)
        {
            const float weight = basis.GetDerivative(order, i);
            result = {result.x + weight * mPoints[i].x, result.y + weight * mPoints[i].y};
        }
        return result;
    };
    if (point)
    {
        *point = sum(0);
    }
    if (derivative)
    {
        *derivative = sum(1);
    }
}

Math::Vector2f BSplineCurve::EvaluatePoint(float u) const
{
    Math::Vector2f point;
    Evaluate(u, &point, nullptr);
    return point;
}

Math::Vector2f BSplineCurve::EvaluateTangent(float u) const
{
    Math::Vector2f tangent;
    Evaluate(u, nullptr, &tangent);
    return tangent;
}

float BSplineCurve::Speed(float u) const
{
    const Math::Vector2f tangent = EvaluateTangent(u);
    return std::sqrt(tangent.x * tangent.x + tangent.y * tangent.y);
}

float BSplineCurve::ArcLength(float a, float b) const
{
    RombergState state{.levels = 5};
    return RombergIntegrate(state, std::clamp(a, 0.0f, 1.0f), std::clamp(b, 0.0f, 1.0f),
                            [this](float u) { return Speed(u); });
}

float BSplineCurve::ParameterAtLength(float length, float tolerance) const
{
    return FindParameter(length, tolerance, true);
}

float BSplineCurve::ParameterAtLengthNewton(float length, float tolerance) const
{
    return FindParameter(length, tolerance, false);
}

float BSplineCurve::FindParameter(float length, float tolerance, bool isDamped) const
{
    constexpr int mostSteps = 100;
    if (!(length > 0))
    {
        return 0;
    }
    const float whole = Length();
    if (whole <= length)
    {
        return 1;
    }
    float u = length / whole, damping = 1, lastError = 0;
    for (int step = 0; step < mostSteps; ++step)
    {
        const float error = ArcLength(0, u) - length, speed = Speed(u);
        if (std::abs(error) < tolerance || !(speed > 0)) // a curve that stands still shows no way on
        {
            return u;
        }
        if (isDamped && step > 0 && std::abs(error) != lastError)
        {
            damping = std::abs(error) > lastError ? damping * 0.1f : std::min(damping * 10, 1.0f);
        }
        lastError = std::abs(error);
        u = std::clamp(u - error / speed * damping, 0.0f, 1.0f);
    }
    return NotFound;
}
