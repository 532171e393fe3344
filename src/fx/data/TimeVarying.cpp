#include "fx/data/TimeVarying.h"

#include "fx/data/FXMemory.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"

namespace
{
float MixKeys(float from, float to, float u)
{
    return MathPrim::Lerpf(from, to, u);
}

Math::Vector3f MixKeys(const Math::Vector3f& from, const Math::Vector3f& to, float u)
{
    return Math::Vector3f::Lerp(from, to, u);
}

MathPrim::PackedColour MixKeys(MathPrim::PackedColour from, MathPrim::PackedColour to, float u)
{
    MathPrim::PackedColour mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
    {
        // as a difference: a channel that is the same in both keys must not flicker by a rounding
        const int first = int(from >> shift & 255), last = int(to >> shift & 255);
        mixed |= uint32_t(float(first) + float(last - first) * u) << shift;
    }
    return mixed;
}

/// Also for not-a-number.
float ToUnit(float u)
{
    return u > 0 ? std::min(u, 1.0f) : 0;
}

float GetStraightValue(const TimeVaryingFloat& curve, int segment, float t)
{
    const float span = curve.times[segment + 1] - curve.times[segment];
    const float u = span > 0 ? ToUnit((t - curve.times[segment]) / span) : 1;
    return MixKeys(curve.values[segment], curve.values[segment + 1], u);
}
}

template<class Value> void TimeVarying<Value>::Allocate(int keys, uint8_t curveMode)
{
    Assert(keys >= 0);
    mode = curveMode;
    times = static_cast<float*>(FXAllocator::Allocate(size_t(keys) * sizeof(float)));
    values = static_cast<Value*>(FXAllocator::Allocate(size_t(keys) * sizeof(Value)));
    count = times && values ? keys : 0;
}

template<class Value> void TimeVarying<Value>::SetConstant(const Value& value)
{
    const float time = 0;
    SetList(FXCurveLinear, {&time, 1}, {&value, 1});
}

template<class Value> void TimeVarying<Value>::SetRange(const Value& first, const Value& last)
{
    Allocate(2, FXCurveLinear);
    for (int i = 0; i < count; ++i)
    {
        times[i] = float(i);
        values[i] = i ? last : first;
    }
}

template<class Value>
void TimeVarying<Value>::SetList(uint8_t curveMode, std::span<const float> keyTimes,
                                 std::span<const Value> keyValues)
{
    Assert(keyTimes.size() == keyValues.size() && keyValues.size() <= MaxKeys);
    const bool isConstant = keyValues.size() == 2 && keyValues[0] == keyValues[1];
    Allocate(isConstant ? 1 : int(keyValues.size()), curveMode);
    if (count == 0)
    {
        return;
    }
    const int given = std::exchange(count, 0);
    const auto add = [this](float time, const Value& value) {
        times[count] = time;
        values[count++] = value;
    };
    add(0, keyValues[0]);
    for (int i = 1; i < given - 1; ++i)
    {
        if (keyTimes[i] > times[count - 1])
        {
            add(keyTimes[i], keyValues[i]);
        }
    }
    if (given > 1 && times[count - 1] < 1)
    {
        add(1, keyValues.back());
    }
}

template<class Value> void TimeVarying<Value>::SetDefault(const Value& value)
{
    if (count == 0)
    {
        SetConstant(value);
    }
}

template<class Value> void TimeVarying<Value>::SetDefault(const Value& first, const Value& last)
{
    if (count == 0)
    {
        SetRange(first, last);
    }
}

template<class Value> TimeVarying<Value> TimeVarying<Value>::Copy() const
{
    TimeVarying copy;
    copy.Allocate(count, mode);
    std::copy_n(times, copy.count, copy.times);
    std::copy_n(values, copy.count, copy.values);
    return copy;
}

template<class Value> int TimeVarying<Value>::FindSegment(float t, int step) const
{
    int end = step;
    while (end < count && t > times[end])
    {
        end += step;
    }
    return end - step;
}

template<class Value> Value TimeVarying<Value>::Interpolate(float t) const
{
    if (count == 0 || mode > FXCurveSpline)
    {
        return Value{};
    }
    if (mode == FXCurveLinear && count == 2)
    {
        return MixKeys(values[0], values[1], ToUnit(t));
    }

    const int step = mode == FXCurveSpline ? 3 : 1, last = count - 1;
    const int a = FindSegment(t, step), b = std::min(a + step, last);
    const float span = times[b] - times[a];
    if (!(span > 0))
    {
        return values[b];
    }
    const float u = ToUnit((t - times[a]) / span);
    if constexpr (std::is_same_v<Value, float>)
    {
        if (mode == FXCurveSmooth)
        {
            return MixKeys(values[a], values[b], u * u * (3 - 2 * u));
        }
        if (mode == FXCurveSpline)
        {
            const int first = std::min(a + 1, last), second = std::min(a + 2, last);
            return FXSmoothSegment(values[a], values[first], values[second], values[b],
                                   ToUnit((times[first] - times[a]) / span),
                                   ToUnit((times[second] - times[a]) / span), u);
        }
    }
    return MixKeys(values[a], values[b], u);
}

template struct TimeVarying<float>;
template struct TimeVarying<Math::Vector3f>;
template struct TimeVarying<MathPrim::PackedColour>;

float FXIntegrate(const TimeVaryingFloat& curve, float from, float to)
{
    if (from > to)
    {
        return FXIntegrate(curve, std::min(from, 1.0f), 1) + FXIntegrate(curve, 0, std::max(to, 0.0f));
    }
    if (curve.count < 2)
    {
        return (to - from) * curve.Evaluate(0);
    }

    const int lastSegment = curve.count - 2;
    const int i = std::min(curve.FindSegment(from, 1), lastSegment);
    const int j = std::min(curve.FindSegment(to, 1), lastSegment);
    const float first = GetStraightValue(curve, i, from), last = GetStraightValue(curve, j, to);
    if (i == j)
    {
        return (first + last) / 2 * (to - from);
    }

    float area = std::max((curve.values[i + 1] + first) / 2 * (curve.times[i + 1] - from), 0.0f);
    for (int k = i + 1; k < j; ++k)
    {
        area += (curve.values[k] + curve.values[k + 1]) / 2 * (curve.times[k + 1] - curve.times[k]);
    }
    return area + (to - curve.times[j]) * (curve.values[j] + last) / 2;
}

/// The curve's parameter is not solved for: it runs straight between five samples of the time curve.
float FXSmoothSegment(float a, float b, float c, float d, float e, float f, float x)
{
    const float middle = (e + f) * 0.375f + 0.125f;
    float t;
    if (x < middle)
    {
        const float quarter = e * 0.421875f + f * 0.140625f + 0.015625f;
        t = x < quarter ? 0.25f * x / quarter : 0.25f + 0.25f * (x - quarter) / (middle - quarter);
    }
    else
    {
        const float quarter = f * 0.421875f + 0.421875f + e * 0.140625f;
        t = x < quarter ? 0.5f + 0.25f * (x - middle) / (quarter - middle)
                        : 0.75f + 0.25f * (x - quarter) / (1 - quarter);
    }
    const float u = 1 - t;
    return a * (u * u * u) + b * (u * u * (3 * t)) + c * (u * (3 * t * t)) + d * (t * t * t);
}
