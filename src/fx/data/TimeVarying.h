#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "kits/calc/Types.h"

/// How far through a cycle an age is. Stays just below 1, also for a cycle without length.
inline float FXClampedRatio(float age, float lifetime)
{
    constexpr float limit = 0.9999f;
    return lifetime > 0 ? std::min(limit, age / lifetime) : limit;
}

/// The age within a cycle that repeats. A cycle without length does not repeat: the age stays.
inline float FXWrapAge(float age, float cycle)
{
    return cycle > 0 && age >= cycle ? std::fmod(age, cycle) : age;
}

/// Brings a phase down to at most 1.
inline float FXWrapPhase(float phase)
{
    return phase > 1 ? phase - (std::ceil(phase) - 1) : phase;
}

enum FXCurveMode : uint8_t
{
    FXCurveLinear,
    FXCurveSmooth, // level at every key
    FXCurveSpline  // a point, two control keys, a point ...
};

/// A value that changes with time, given by keys. Only numbers follow smooth and spline modes; vectors and
/// colours run straight from point to point.
///
/// The keys lie in the memory of the effect types (FXAllocator) and go with it. Assigning shares them.
template<class Value> struct TimeVarying
{
    static constexpr int MaxKeys = 255; // of a curve that is built here; a file may hold more

    /// Room for keys, which the caller fills.
    void Allocate(int keys, uint8_t curveMode);
    void SetConstant(const Value& value);
    void SetRange(const Value& first, const Value& last); // at times 0 and 1

    /// From keys as people write them: the curve begins at time 0 and ends at 1 or later whatever the first
    /// and the last time say, and keys that don't move on in time are left out.
    void SetList(uint8_t curveMode, std::span<const float> keyTimes, std::span<const Value> keyValues);

    // The same as SetConstant and SetRange, for a curve that has no keys.
    void SetDefault(const Value& value);
    void SetDefault(const Value& first, const Value& last);

    /// With keys of its own.
    TimeVarying Copy() const;

    /// Before the first key its value, after the last one that one's. Without keys: zero.
    Value Evaluate(float t) const { return count == 1 ? values[0] : Interpolate(t); }

    /// The key that begins the segment around t, when every step-th key is a point.
    int FindSegment(float t, int step) const;

    uint8_t mode = FXCurveLinear;
    int32_t count = 0;
    float* times = nullptr; // ascending
    Value* values = nullptr;

private:
    Value Interpolate(float t) const;
};

using TimeVaryingFloat = TimeVarying<float>;
using TimeVaryingVector = TimeVarying<Math::Vector3f>;
using TimeVaryingColour = TimeVarying<MathPrim::PackedColour>;

extern template struct TimeVarying<float>;
extern template struct TimeVarying<Math::Vector3f>;
extern template struct TimeVarying<MathPrim::PackedColour>;

/// What the keys of some curves count for in the memory statistics.
template<class... Values> uint32_t FXGetMemorySize(const TimeVarying<Values>&... curves)
{
    return uint32_t(((size_t(curves.count) * (8 + sizeof(Values))) + ...));
}

/// The area below a curve, taken as straight between its keys. from > to means: on to 1, and again from 0.
float FXIntegrate(const TimeVaryingFloat& curve, float from, float to);

/// One segment of a spline at x (0 to 1): values a to d, the control keys at e and f.
float FXSmoothSegment(float a, float b, float c, float d, float e, float f, float x);
