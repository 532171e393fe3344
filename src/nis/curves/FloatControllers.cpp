#include "nis/curves/FloatControllers.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "nis/curves/ControllerChunks.h"
#include "nis/curves/CurveEvaluation.h"
#include "nis/curves/TimeFunction.h"

namespace NIS
{
namespace
{
constexpr float StrongestNoise = 1000;

void ChangeKeyValue(CurveChannel& curve, uint32_t index, float value)
{
    EventCurveKey changed;
    changed.CopyFrom(curve.GetKey(index));
    changed.value = value;
    curve.SetKeyValue(index, changed);
}

/// A key that leaves the curve's shape as it is.
void InsertOnCurve(CurveChannel& curve, float time)
{
    std::unique_ptr<EventCurveKey> key = EventCurveKey::Make(time);
    Math::Vector2f tangent;
    key->value = EvaluateCurve(&curve, time, &tangent);
    constexpr int checks = FloatCheckFinite | FloatCheckNormal;
    if (IsValidFloat(tangent.x, checks) && IsValidFloat(tangent.y, checks))
    {
        key->inTangent = -tangent;
        key->outTangent = tangent;
    }
    curve.AddKey(std::move(key));
}

std::array<float, 3> SplitColour(MathPrim::PackedColour packed)
{
    const MathPrim::Colour colour = MathPrim::Colour::FromPackedARGB(packed);
    return {colour.r, colour.g, colour.b};
}
}

void CurveController::InitChannel(Dictionary::Key name, float lower, float upper)
{
    mKey = name;
    mChannel = std::make_unique<CurveChannel>(lower, upper);
}

void CurveController::SetValue(float value)
{
    if (mChannel)
    {
        std::unique_ptr<EventCurveKey> key = EventCurveKey::Make(0);
        key->value = value;
        mChannel->AddKey(std::move(key));
    }
}

void CurveController::SetKey(float time, float value)
{
    if (!mChannel)
    {
        return;
    }
    const int index = mChannel->KeyAtTime(time);
    if (index >= 0)
    {
        ChangeKeyValue(*GetCurve(), index, value);
    }
    else
    {
        InsertOnCurve(*GetCurve(), time);
    }
}

void CurveController::OffsetValues(float offset)
{
    for (uint32_t i = 0; mChannel && i < mChannel->GetKeyCount(); ++i)
    {
        ChangeKeyValue(*GetCurve(), i, GetCurve()->GetKey(i).value + offset);
    }
}

float CurveController::Evaluate(float time) const
{
    return EvaluateCurve(GetCurve(), time);
}

void CurveController::CollectKeyTimes(KeyTimes& times) const
{
    for (const std::unique_ptr<Event>& key : mChannel ? mChannel->GetKeys() : Channel::Keys())
    {
        times.push_back(key->time);
    }
    std::ranges::sort(times);
    times.erase(std::unique(times.begin(), times.end()), times.end());
}

void CurveController::SaveLimits(Chunky& out) const
{
    out.WriteF32(mChannel ? GetCurve()->minValue : 0);
    out.WriteF32(mChannel ? GetCurve()->maxValue : 0);
}

void CurveController::ReadLimits(Chunky& in)
{
    const float lower = ReadFinite(in), upper = ReadFinite(in);
    mChannel = std::make_unique<CurveChannel>(lower, upper);
}

void CurveController::SaveCurve(Chunky& out) const
{
    if (mChannel)
    {
        mChannel->Save(out);
    }
    else
    {
        CurveChannel().Save(out);
    }
}

void CurveController::Save(Chunky& out) const
{
    OpenNamed(out, *this);
    SaveLimits(out);
    out.PopChunk();
    SaveCurve(out);
    out.PopChunk();
}

void CurveController::Read(Chunky& in)
{
    mKey = EnterNamed(in, *this);
    ReadLimits(in);
    in.PopChunk();
    mChannel->Load(in);
    in.PopChunk();
}

void CurveController::CopyFields(const Controller& other)
{
    mKey = static_cast<const CurveController&>(other).mKey;
}

void FloatNoiseController::InitChannel(Dictionary::Key name, float lower, float upper)
{
    mKey = name;
    GetAmplitude().InitChannel(KeyOf("Amplitude"), lower, upper);
}

void FloatNoiseController::SetValue(float)
{
    GetAmplitude().SetValue(1);
}

float FloatNoiseController::Evaluate(float time) const
{
    return ValueNoise(seed, period, time) * GetAmplitude().Evaluate(time);
}

void FloatNoiseController::Save(Chunky& out) const
{
    OpenNamed(out, *this);
    out.WriteU32(seed);
    out.WriteF32(period);
    out.PopChunk();
    SaveChildren(out);
    out.PopChunk();
}

void FloatNoiseController::Read(Chunky& in)
{
    mKey = EnterNamed(in, *this);
    seed = in.ReadU32();
    period = ReadFinite(in);
    in.PopChunk();
    ReadFloatChildren(in, 1);
    in.PopChunk();
}

void FloatNoiseController::CopyFields(const Controller& other)
{
    const auto& source = static_cast<const FloatNoiseController&>(other);
    mKey = source.mKey;
    seed = source.seed;
    period = source.period;
}

void CurveNoiseController::InitChannel(Dictionary::Key name, float lower, float upper)
{
    CurveController::InitChannel(name, lower, upper);
    GetAmplitude().InitChannel(KeyOf("Noise Amplitude"), -StrongestNoise, StrongestNoise);
}

void CurveNoiseController::SetValue(float value)
{
    GetAmplitude().SetValue(1);
    CurveController::SetValue(value);
}

void CurveNoiseController::SetKey(float time, float value)
{
    CurveController::SetKey(time, value - GetNoise(time));
}

float CurveNoiseController::Evaluate(float time) const
{
    return CurveController::Evaluate(time) + GetNoise(time);
}

float CurveNoiseController::GetNoise(float time) const
{
    return ValueNoise(seed, period, time) * GetAmplitude().Evaluate(time);
}

void CurveNoiseController::Save(Chunky& out) const
{
    OpenNamed(out, *this);
    out.WriteU32(seed);
    out.WriteF32(period);
    SaveLimits(out);
    out.PopChunk();
    SaveCurve(out);
    SaveChildren(out);
    out.PopChunk();
}

void CurveNoiseController::Read(Chunky& in)
{
    mKey = EnterNamed(in, *this);
    seed = in.ReadU32();
    period = ReadFinite(in);
    ReadLimits(in);
    in.PopChunk();
    mChannel->Load(in);
    ReadFloatChildren(in, 1);
    in.PopChunk();
}

void CurveNoiseController::CopyFields(const Controller& other)
{
    const auto& source = static_cast<const CurveNoiseController&>(other);
    mKey = source.mKey;
    seed = source.seed;
    period = source.period;
}

float ANQFloatController::Evaluate(float time) const
{
    float value = 0;
    animation.EvaluateFloat(std::max(time - startTime, 0.0f), value);
    return inDegrees ? value * (360 / Math::TwoPi) : value;
}

void ANQFloatController::Save(Chunky& out) const
{
    OpenNamed(out, *this);
    out.WriteF32(startTime);
    out.WriteBool(inDegrees);
    out.PopChunk();
    animation.Save(out);
    out.PopChunk();
}

void ANQFloatController::Read(Chunky& in)
{
    mKey = EnterNamed(in, *this);
    startTime = ReadFinite(in);
    inDegrees = in.ReadBool();
    in.PopChunk();
    animation.Load(in);
    in.PopChunk();
}

void ANQFloatController::CopyFields(const Controller& other)
{
    const auto& source = static_cast<const ANQFloatController&>(other);
    mKey = source.mKey;
    animation = source.animation;
    startTime = source.startTime;
    inDegrees = source.inDegrees;
}

const char* ColourRGBController::GetName() const
{
    return Dictionary::Instance().GetString(mKey);
}

void ColourRGBController::InitChannels(Dictionary::Key name)
{
    mKey = name;
    Child<FloatController>(0).InitChannel(KeyOf("R"), 0, 1);
    Child<FloatController>(1).InitChannel(KeyOf("G"), 0, 1);
    Child<FloatController>(2).InitChannel(KeyOf("B"), 0, 1);
}

void ColourRGBController::SetValue(MathPrim::PackedColour colour)
{
    for (int i = 0; i < 3; ++i)
    {
        Child<FloatController>(i).SetValue(SplitColour(colour)[i]);
    }
}

void ColourRGBController::SetKey(float time, MathPrim::PackedColour colour)
{
    for (int i = 0; i < 3; ++i)
    {
        Child<FloatController>(i).SetKey(time, SplitColour(colour)[i]);
    }
}

MathPrim::PackedColour ColourRGBController::Evaluate(float time) const
{
    const auto part = [&](int i) { return Child<FloatController>(i).Evaluate(time); };
    return MathPrim::Colour::FromFloats(part(0), part(1), part(2), 1);
}

void ColourRGBController::Save(Chunky& out) const
{
    OpenNamed(out, *this);
    out.PopChunk();
    SaveChildren(out);
    out.PopChunk();
}

void ColourRGBController::Read(Chunky& in)
{
    if (EnterFolder(in, *this) > 1000)
    {
        in.ReadDataChunk(DataChunkId, 1000);
        mKey = KeyOf(ReadText(in));
        in.PopChunk();
    }
    ReadFloatChildren(in, 3);
    in.PopChunk();
}
}
