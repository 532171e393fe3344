#include "nis/curves/CurveEvaluation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "nis/curves/Channel.h"

namespace NIS
{
namespace
{
constexpr float Epsilon = std::numeric_limits<float>::epsilon();
constexpr float Third = 1.0f / 3;
constexpr float UprightSlope = 5729578; // the tangent of 89.99999 degrees
constexpr int MostRootIterations = 100;

using Cubic = std::array<float, 4>; // the constant first
using ControlPoints = std::array<Math::Vector2f, 4>;

float EvaluatePolynomial(std::span<const float> coefficients, float x)
{
    float value = 0;
    for (size_t i = coefficients.size(); i-- > 0;)
    {
        value = value * x + coefficients[i];
    }
    return value;
}

int SolveLinear(float root, const RootInterval& interval, float tolerance, float (&roots)[4])
{
    if (!(interval.low < root + (interval.hasLow ? tolerance : -tolerance)) ||
        !(interval.high > root - (interval.hasHigh ? tolerance : -tolerance)))
    {
        return 0;
    }
    roots[0] = std::clamp(root, interval.low, interval.high);
    return 1;
}

/// Between the roots of its derivative a polynomial only rises or only falls.
int SolveByPieces(std::span<const float> polynomial, const RootInterval& interval, float tolerance,
                  float (&roots)[4])
{
    Cubic derivative{};
    for (size_t i = 1; i < polynomial.size(); ++i)
    {
        derivative[i - 1] = float(i) * polynomial[i];
    }
    float ends[4];
    const int turns = std::max(SolvePolynomial(std::span(derivative).first(polynomial.size() - 1),
                                               {interval.low, interval.high, false, false}, ends),
                               0);
    ends[turns] = interval.high;

    int count = 0;
    float from = interval.low, fromValue = EvaluatePolynomial(polynomial, from);
    bool isFromRoot = std::abs(fromValue) <= tolerance;
    if (isFromRoot && interval.hasLow)
    {
        roots[count++] = from;
    }
    for (int i = 0; i <= turns; ++i)
    {
        const bool isLast = i == turns;
        const float to = ends[i], toValue = EvaluatePolynomial(polynomial, to);
        const bool isPassedOver = std::exchange(isFromRoot, false) && !isLast;
        if (!isPassedOver && std::abs(toValue) < tolerance)
        {
            isFromRoot = true;
            if (!isLast || interval.hasHigh)
            {
                roots[count++] = to;
            }
        }
        else if (!isPassedOver && fromValue * toValue < 0)
        {
            const float root = FindRootBrent(polynomial, from, to, 0);
            if (count > 0 && root - roots[count - 1] <= tolerance)
            {
                roots[count - 1] = (roots[count - 1] + root) / 2;
            }
            else
            {
                roots[count++] = root;
            }
        }
        from = to;
        fromValue = toValue;
    }
    return count;
}

float GetSlope(const Math::Vector2f& from, const Math::Vector2f& to)
{
    return to.x == from.x ? UprightSlope : (to.y - from.y) / (to.x - from.x);
}

/// A cubic in time through both keys, with the slopes of their handles.
float EvaluateSlopeForm(const ControlPoints& points, float time, float& slope)
{
    const float start = GetSlope(points[0], points[1]), end = GetSlope(points[2], points[3]);
    const auto [span, rise] = points[3] - points[0];
    const float k = 1 / (span * span);
    const float cubic = (span * end + span * start - 2 * rise) * k / span;
    const float square = k * (3 * rise - 2 * span * start - span * end);
    const float u = time - points[0].x;
    slope = (3 * cubic * u + 2 * square) * u + start;
    return ((cubic * u + square) * u + start) * u + points[0].y;
}

Cubic ToPowerForm(float c0, float c1, float c2, float c3)
{
    return {c0, 3 * (c1 - c0), 3 * (c2 - 2 * c1 + c0), c3 - 3 * c2 + 3 * c1 - c0};
}

/// Shortens time handles, as fractions of the segment, by which time would run backwards.
void KeepTimeRising(float& p, float& q)
{
    float r = std::max(1 - q, 0.0f);
    const bool isOutsideEllipse = (p - 2 + r) * p + (r - 2) * r + 1 + Epsilon > 0;
    if ((p > 1 || r > 1) && isOutsideEllipse)
    {
        if (p + Epsilon >= 4 * Third)
        {
            p = 4 * Third - Epsilon;
            r = Third - Epsilon;
        }
        else
        {
            const float a = p - 2, b = p - 1;
            const float spread = std::sqrt(std::max(a * a - 4 * b * b, 0.0f));
            const float upper = (spread - a) / 2;
            r = upper < r + Epsilon ? upper - Epsilon : std::max(r, Epsilon + (-a - spread) / 2);
        }
    }
    q = 1 - r;
}

float EvaluateBezierForm(ControlPoints points, float time)
{
    const float span = points[3].x - points[0].x;
    const float first = (points[1].x - points[0].x) / span, second = (points[2].x - points[0].x) / span;
    float p = std::max(first, 0.0f), q = std::min(second, 1.0f);
    if (p > 1 || q < -1)
    {
        KeepTimeRising(p, q);
    }
    if (p != first && first != 0)
    {
        points[1].y = points[0].y + p * (points[1].y - points[0].y) / first;
    }
    if (q != second && second != 1)
    {
        points[2].y = points[3].y - (points[3].y - points[2].y) * (1 - q) / (1 - second);
    }

    float s = (time - points[0].x) / span;
    if (first != Third || second != 2 * Third)
    {
        Cubic timeCubic = ToPowerForm(0, p, q, 1);
        timeCubic[0] -= s;
        float roots[4];
        s = SolvePolynomial(timeCubic, {0, 1, true, true}, roots) == 1 ? roots[0] : 0;
    }
    return EvaluatePolynomial(ToPowerForm(points[0].y, points[1].y, points[2].y, points[3].y), s);
}

float EvaluateKeys(const CurveChannel& channel, float time, Math::Vector2f& tangent)
{
    const auto atKey = [&](const EventCurveKey& key) {
        tangent = key.outTangent;
        return key.value;
    };
    const Channel::Keys keys = channel.GetKeys();
    const EventCurveKey &first = channel.GetKey(0), &last = channel.GetKey(keys.size() - 1);
    if (!(time >= first.time))
    {
        return channel.noValueBeforeFirstKey ? channel.minValue : atKey(first);
    }
    if (time > last.time)
    {
        return channel.noValueAfterLastKey ? channel.minValue : atKey(last);
    }
    if (channel.holdFirstValue)
    {
        return atKey(first);
    }

    const size_t next = std::ranges::upper_bound(keys, time, {}, &Event::time) - keys.begin();
    const EventCurveKey& from = channel.GetKey(next - 1);
    if (from.time == time || from.outTangent == Math::Vector2f{0, 0})
    {
        return atKey(from);
    }
    const EventCurveKey& to = channel.GetKey(next);
    const Math::Vector2f start{from.time, from.value}, end{to.time, to.value};
    const ControlPoints points{start, start + from.outTangent * Third, end - to.inTangent * Third, end};
    tangent = {1, 0};
    return channel.bezierSegments ? EvaluateBezierForm(points, time)
                                  : EvaluateSlopeForm(points, time, tangent.y);
}
}

float EvaluateCurve(const CurveChannel* channel, float time, Math::Vector2f* tangent)
{
    Math::Vector2f unwanted;
    Math::Vector2f& direction = tangent ? *tangent : unwanted;
    direction = {0, 0};
    if (!channel || channel->GetKeyCount() == 0)
    {
        return channel ? channel->minValue : 0;
    }
    return MathPrim::ClampMinMax(EvaluateKeys(*channel, time, direction), channel->maxValue,
                                 channel->minValue);
}

int SolvePolynomial(std::span<const float> coefficients, const RootInterval& interval, float (&roots)[4])
{
    Cubic scaled{};
    Assert(coefficients.size() <= scaled.size());
    float sum = 0;
    for (const float coefficient : coefficients)
    {
        sum += std::abs(coefficient);
    }
    size_t count = coefficients.size();
    const float tolerance = (std::abs(interval.low) + std::abs(interval.high)) * float(count) * Epsilon;
    if (!(sum > tolerance))
    {
        return -1;
    }
    std::ranges::transform(coefficients, scaled.begin(),
                           [sum](float coefficient) { return coefficient / sum; });
    while (count > 1 && std::abs(scaled[count - 1]) < tolerance)
    {
        --count;
    }
    if (count <= 2)
    {
        return count == 2 ? SolveLinear(-scaled[0] / scaled[1], interval, tolerance, roots) : 0;
    }
    return SolveByPieces(std::span(scaled).first(count), interval, tolerance, roots);
}

float FindRootBrent(std::span<const float> coefficients, float a, float b, float tolerance)
{
    float atA = EvaluatePolynomial(coefficients, a), atB = EvaluatePolynomial(coefficients, b);
    if (std::abs(atA) < Epsilon || std::abs(atB) < Epsilon)
    {
        return std::abs(atA) < Epsilon ? a : b;
    }
    // b is the best guess, a the one before it, and the root lies between b and c.
    float c = a, atC = atA, step = b - a, stepBefore = step;
    for (int i = 0; i < MostRootIterations; ++i)
    {
        if ((atB > 0) == (atC > 0))
        {
            c = a;
            atC = atA;
            step = stepBefore = b - a;
        }
        if (std::abs(atC) < std::abs(atB))
        {
            a = std::exchange(b, c);
            c = a;
            atA = std::exchange(atB, atC);
            atC = atA;
        }
        const float least = 2 * Epsilon * std::abs(b) + tolerance / 2, half = (c - b) / 2;
        if (std::abs(half) <= least || atB == 0)
        {
            break;
        }

        float interpolated = std::numeric_limits<float>::infinity();
        if (std::abs(stepBefore) >= least && std::abs(atA) > std::abs(atB))
        {
            const float s = atB / atA, q = atA / atC, r = atB / atC;
            interpolated =
                a == c ? 2 * half * s / (s - 1)
                       : -s * (2 * half * q * (q - r) - (b - a) * (r - 1)) / ((q - 1) * (r - 1) * (s - 1));
        }
        const bool isAccepted =
            interpolated * half > 0 &&
            2 * std::abs(interpolated) < std::min(3 * std::abs(half) - least, std::abs(stepBefore));
        stepBefore = isAccepted ? step : half;
        step = isAccepted ? interpolated : half;

        a = b;
        atA = atB;
        b += std::abs(step) > least ? step : std::copysign(least, half);
        atB = EvaluatePolynomial(coefficients, b);
    }
    return b;
}
}
