#include "fx/types/FXBeamType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXBeamGeometry.h"

namespace
{
class FXBeamObj : public FXObject
{
public:
    FXBeamObj(FXBeamType& type, FXObject* parent)
        : FXObject(type, parent), mLifetime(FXRandomFactor(type.durationEpsilon) * type.duration),
          mLengthFactor(FXRandomFactor(-type.lengthEpsilon)), mWidthFactor(FXRandomFactor(-type.widthEpsilon))
    {
        SetRadius(0);
        mPhase.Start(type.hasRandomTile);
    }

    void Start() override
    {
        Evaluate(0);
        ComputeBounds();
    }

    void Update(float seconds, bool isCatchUp) override
    {
        const FXBeamType& type = Type();
        mAge = type.loops ? FXWrapAge(mAge + seconds, mLifetime) : mAge + seconds;
        if (isCatchUp || mIsFinished)
        {
            return;
        }
        mIsFinished = mAge >= mLifetime || (IsStopRequested() && type.loops);
        const float t = FXClampedRatio(mAge, mLifetime);
        Evaluate(t);
        mPhase.Advance(type.hasRandomTile, type.animationRate, t, seconds, mLifetime);
    }

    void Render(const FXRenderContext& context) override
    {
        const FXBeamType& type = Type();
        FXRender* renderer = type.IsEnabled() && IsVisible() ? type.BeginDrawing(context.pass) : nullptr;
        const float length = mBeamLength * mLength;
        if (!renderer || mScale == 0 || length == 0)
        {
            return;
        }
        const bool isMetric = type.meterPerU != 0;
        const float firstU = isMetric ? (-mUOffset - mAge * type.uSpeed) / type.meterPerU : -mUOffset;
        const Math::Vector3f start = GetStart();
        FXDrawBeam(*renderer, type,
                   {.start = start,
                    .end = start + mTransform.row[1] * length,
                    .direction = mTransform.row[1],
                    .arc = mArc,
                    .halfWidth = mScale * mWidth / 2,
                    .noise = length * mNoise,
                    .pieces = mSegments,
                    .firstU = firstU,
                    .lastU = firstU + (isMetric ? length / type.meterPerU : mURepeat),
                    .model = type.MakeVertex(mColour, mPhase.value)});
    }

    bool ComputeBounds() override
    {
        // With its width: a beam along an axis of the world would have a box that covers nothing.
        const float along = mLength * std::max(mBeamLength, 1.0f),
                    across = mScale / 2 * std::max(mWidth, 1.0f);
        SetBoundsAround(GetStart(), across);
        FXExtend(mBounds, GetStart() + mTransform.row[1] * std::hypot(along, across));
        return true;
    }

private:
    const FXBeamType& Type() const { return static_cast<const FXBeamType&>(GetType()); }
    Math::Vector3f GetStart() const { return MathPrim::TransformPoint(mOffset * mScale, mTransform); }

    void Evaluate(float t)
    {
        constexpr float mostSegments = 15;
        const FXBeamType& type = Type();
        mBeamLength = type.length.Evaluate(t) * mLengthFactor;
        mWidth = type.width.Evaluate(t) * mWidthFactor;
        mNoise = type.noise.Evaluate(t);
        mSegments = int(MathPrim::ClampMinMax(type.segments.Evaluate(t), mostSegments, 1));
        mUOffset = type.uOffset.Evaluate(t);
        mURepeat = type.uRepeat.Evaluate(t);
        mColour = type.colour.Evaluate(t);
        mArc = type.arc.Evaluate(t);
        mOffset = type.offset.Evaluate(t);
    }

    float mAge = 0, mLifetime, mLengthFactor, mWidthFactor;
    fx::TilePhase mPhase;
    float mBeamLength = 1, mWidth = 1, mNoise = 0, mUOffset = 0, mURepeat = 1;
    int mSegments = 1;
    MathPrim::PackedColour mColour = fx::White;
    Math::Vector3f mArc = fx::Zero, mOffset = fx::Zero;
};
}

FXBeamType::FXBeamType(Dictionary::Key name, FXBase* parent) : FXClass(name, parent)
{
    blendMode = 1;
}

void FXBeamType::Describe(Members& members)
{
    members.Add("Duration", &FXBeamType::duration);
    members.Add("Loop", &FXBeamType::loops);
    members.Add("RandomTile", &FXBeamType::hasRandomTile);
    members.Add("LengthEpsilon", &FXBeamType::lengthEpsilon);
    members.Add("WidthEpsilon", &FXBeamType::widthEpsilon);
    members.Add("DurationEpsilon", &FXBeamType::durationEpsilon);
    members.Add("Texture_Meter_PerU", &FXBeamType::meterPerU);
    members.Add("Texture_U_Speed", &FXBeamType::uSpeed);
    members.Add("LineDistance", &FXBeamType::lineDistance);
    members.Add("UAddressMode", &FXBeamType::addressMode);
    members.Add("Lighting", &FXBeamType::lighting);
    members.Add("FollowTerrain", &FXBeamType::followTerrain);
    members.Add("Length", &FXBeamType::length);
    members.Add("Noise", &FXBeamType::noise);
    members.Add("Segments", &FXBeamType::segments);
    members.Add("Texture_U_Offset", &FXBeamType::uOffset);
    members.Add("Texture_U_Repeat", &FXBeamType::uRepeat);
    members.Add("Width", &FXBeamType::width);
    members.Add("AnimationRate", &FXBeamType::animationRate);
    members.Add("Arc", &FXBeamType::arc);
    members.Add("Offset", &FXBeamType::offset);
    members.Add("Colour", &FXBeamType::colour);
}

void FXBeamType::ListProperties()
{
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXVectorMetaProperty("Offset", -20, 20), offset);
    Map(FXFloatMetaProperty("Length", 0, 1000, "Length of beam."), length);
    Map(FXFloatMetaProperty("Noise", 0, 1, "Amount of noise."), noise);
    Map(FXFloatMetaProperty("Segments", 1, 10, "Number of segments in beam (to be used with noise)."),
        segments);
    Map(FXFloatMetaProperty("Texture_U_Offset", -10, 10), uOffset);
    Map(FXFloatMetaProperty("Texture_U_Repeat", 0, 100), uRepeat);
    Map(FXFloatMetaProperty("Texture_Meter_PerU", 0, 1000, "Number of meters to stretch the U coordinate in"),
        meterPerU);
    Map(FXFloatMetaProperty("Texture_U_Speed", -1000, 1000, "U speed, only used if a U Per Meter is set"),
        uSpeed);
    Map(FXFloatMetaProperty("Width", 0, 10000), width);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXVectorMetaProperty("Arc", -5, 5), arc);
    Map(FXFloatMetaProperty("LengthEpsilon", 0, 1, "Length random modifier."), lengthEpsilon);
    Map(FXFloatMetaProperty("WidthEpsilon", 0, 1, "Width random modifier."), widthEpsilon);
    Map(FXFloatMetaProperty("DurationEpsilon", 0, 1, "Duration random modifier."), durationEpsilon);
    Map(fx::DescribeRandomTile(), hasRandomTile);
    MapAddressMode(addressMode);
    Map(fx::DescribeLineDistance(), lineDistance);
    Map(FXEnumMetaProperty("Lighting", {"Default", "None", "DirectedNormals", "RoundNormals"},
                           "Enables visual lighting of FX."),
        lighting);
    Map(fx::DescribeAnimationRate(), animationRate);
    MapLod();
    Map(fx::DescribeFollowTerrain(), followTerrain);
    MapShader("Name of shader.");
    Map(FXDeprecatedMetaProperty("Blending"), blendMode);
}

void FXBeamType::ApplyDefaults()
{
    for (TimeVaryingFloat* curve : {&length, &segments, &uRepeat, &width, &animationRate})
    {
        curve->SetDefault(1);
    }
    noise.SetDefault(0, 0.5f);
    uOffset.SetDefault(0);
    colour.SetDefault(fx::White, 0);
    arc.SetDefault(fx::Zero);
    offset.SetDefault(fx::Zero);
    FXRenderType::ApplyDefaults();
}

FXObject* FXBeamType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXBeamObj>(*this, parent);
}

void FXBeamType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXRenderType::GetMemoryStats(stats);
    stats.bytes += 196 + FXGetMemorySize(length, noise, segments, uOffset, uRepeat, width, colour,
                                         animationRate, arc, offset);
}
