#include "nis/curves/TimeFunction.h"

#include "kits/calc/Vector.h"
#include "kits/core/Random.h"
#include "nis/curves/CurveEvaluation.h"
#include "nis/curves/Reading.h"

namespace NIS
{
namespace
{
constexpr uint32_t NoiseFolder = dbChannel("NOIZ"), FunctionsFolder = dbChannel("FCON");
constexpr uint32_t FunctionFolder = dbChannel("TVFN"), FunctionHead = dbChannel("HEAD");
}

float ValueNoise(uint32_t seed, float period, float time)
{
    const float knots = time / period;
    if (!(std::abs(knots) < 0x1p62f))
    {
        return 0; // a period of 0, or next to it
    }
    const float knot = std::floor(knots);
    Random random(seed);
    random.SetIndex(uint32_t(int64_t(knot)));
    const float from = 2 * random.GetUnitInclusive() - 1, to = 2 * random.GetUnitInclusive() - 1;
    return MathPrim::Lerpf(from, to, (1 - std::cos(Math::Pi * (knots - knot))) / 2);
}

std::unique_ptr<FunctionNoise> FunctionNoise::Load(Chunky& in)
{
    auto noise = std::make_unique<FunctionNoise>();
    in.ReadFolderChunk(NoiseFolder, 1000);
    in.ReadDataChunk(DataChunkId, 1000);
    noise->seed = in.ReadU32();
    noise->period = ReadFinite(in);
    in.PopChunk();
    noise->curve.Load(in);
    in.PopChunk();
    return noise;
}

void FunctionNoise::Save(Chunky& out) const
{
    out.WriteFolderChunk(NoiseFolder, 1000);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteU32(seed);
    out.WriteF32(period);
    out.PopChunk();
    curve.Save(out);
    out.PopChunk();
}

float FunctionNoise::Evaluate(float time) const
{
    return EvaluateCurve(&curve, time) * ValueNoise(seed, period, time);
}

std::unique_ptr<TimeValueFunction> FunctionNoise::Clone() const
{
    auto copy = std::make_unique<FunctionNoise>();
    copy->CopyFrom(*this);
    return copy;
}

void FunctionNoise::CopyFrom(const TimeValueFunction& other)
{
    if (other.GetKind() == Kind)
    {
        const auto& noise = static_cast<const FunctionNoise&>(other);
        seed = noise.seed;
        period = noise.period;
        curve.CopyFrom(noise.curve, false);
    }
}

void LoadTimeFunctions(TimeFunctionList& functions, Chunky& in)
{
    in.ReadFolderChunk(FunctionsFolder, 1000);
    while (in.ScanNextChunk(Chunky::FolderChunk, FunctionFolder))
    {
        in.ReadFolderChunk(FunctionFolder, 1000);
        in.ReadDataChunk(FunctionHead, 1000);
        const uint32_t kind = in.ReadU32();
        in.PopChunk();
        if (kind == FunctionNoise::Kind)
        {
            functions.push_back(FunctionNoise::Load(in));
        }
        in.PopChunk();
    }
    in.PopChunk();
}
}
