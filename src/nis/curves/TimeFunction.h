#pragma once

#include "nis/curves/Channel.h"

namespace NIS
{
/// From -1 to 1, smooth between knots that lie a period apart. It depends on its arguments alone.
float ValueNoise(uint32_t seed, float period, float time);

/// What older files attach to a component of a channel.
class TimeValueFunction
{
public:
    virtual ~TimeValueFunction() = default;
    virtual const char* GetName() const = 0;
    virtual uint32_t GetKind() const = 0;
    virtual float Evaluate(float time) const = 0;
    virtual std::unique_ptr<TimeValueFunction> Clone() const = 0;

    /// Nothing from a function of another kind.
    virtual void CopyFrom(const TimeValueFunction& other) = 0;
    virtual void Save(Chunky& out) const = 0;
};

class FunctionNoise final : public TimeValueFunction
{
public:
    static constexpr uint32_t Kind = dbChannel("Noiz");
    static std::unique_ptr<FunctionNoise> Load(Chunky& in);

    const char* GetName() const override { return "Noise"; }
    uint32_t GetKind() const override { return Kind; }
    float Evaluate(float time) const override;
    std::unique_ptr<TimeValueFunction> Clone() const override;
    void CopyFrom(const TimeValueFunction& other) override;
    void Save(Chunky& out) const override;

    uint32_t seed = 0;
    float period = 0.05f;
    CurveChannel curve{0, 1000}; // its strength
};

using TimeFunctionList = std::vector<std::unique_ptr<TimeValueFunction>>;

/// Appends; kinds that it doesn't know are passed over.
void LoadTimeFunctions(TimeFunctionList& functions, Chunky& in);
}
