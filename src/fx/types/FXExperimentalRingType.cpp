#include "fx/types/FXExperimentalRingType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXShapes.h"

namespace
{
class FXExperimentalRingObj : public FXObject
{
public:
    FXExperimentalRingObj(FXExperimentalRingType& type, FXObject* parent)
        : FXObject(type, parent), mLifetime(FXRandomFactor(type.durationEpsilon) * type.duration),
          mRadiusFactor(FXRandomGain(type.radiusEpsilon))
    {
        SetRadius(0);
    }

    void Start() override
    {
        Evaluate();
        ComputeBounds();
    }

    void Update(float seconds, bool isCatchUp) override
    {
        if (!mIsFinished && !isCatchUp)
        {
            mIsFinished = (IsStopRequested() && Type().loops) || mAge >= mLifetime;
            Evaluate();
        }
        mAge = Type().loops ? FXWrapAge(mAge + seconds, mLifetime) : mAge + seconds;
    }

    void Render(const FXRenderContext& context) override
    {
        const FXExperimentalRingType& type = Type();
        FXRender* renderer = type.IsEnabled() && IsVisible() ? type.BeginDrawing(context.pass) : nullptr;
        if (!renderer)
        {
            return;
        }
        const float size = mHalfSide * mScale;
        const fx::Square square = type.isBillboard
                                      ? fx::Square::Billboard(renderer->GetCamera(), GetCentre(), size,
                                                              mRotation.z, type.depthOffset)
                                      : fx::Square::Turned(mTransform, GetCentre(), size, mRotation);
        FXBatchVertex model = type.MakeVertex(mColour, FXClampedRatio(mAge, mLifetime));
        model.size = size;
        model.lit = type.UsesLighting();
        FXBatchVertex corners[4];
        square.GetCorners(model, corners);
        renderer->AddQuadIndices(corners);
    }

    bool ComputeBounds() override
    {
        SetBoundsAround(GetCentre(), mHalfSide * mScale);
        return true;
    }

    bool GetOffset(Math::Vector3f& out) const override
    {
        out = mOffset;
        return true;
    }

private:
    const FXExperimentalRingType& Type() const
    {
        return static_cast<const FXExperimentalRingType&>(GetType());
    }
    Math::Vector3f GetCentre() const { return MathPrim::TransformPoint(mOffset * mLength, mTransform); }

    void Evaluate()
    {
        const float t = FXClampedRatio(mAge, mLifetime);
        mColour = Type().colour.Evaluate(t);
        mHalfSide = Type().radius.Evaluate(t) * mRadiusFactor;
        mOffset = Type().offset.Evaluate(t);
        mRotation = Type().rotation.Evaluate(t);
    }

    float mAge = 0, mLifetime, mRadiusFactor;
    MathPrim::PackedColour mColour = 0xFF000000;
    float mHalfSide = 1;
    Math::Vector3f mOffset = fx::Zero, mRotation = fx::Zero;
};
}

void FXExperimentalRingType::Describe(Members& members)
{
    members.Add("Duration", &FXExperimentalRingType::duration);
    members.Add("Loop", &FXExperimentalRingType::loops);
    members.Add("RadiusEpsilon", &FXExperimentalRingType::radiusEpsilon);
    members.Add("Billboard", &FXExperimentalRingType::isBillboard);
    members.Add("DepthOffset", &FXExperimentalRingType::depthOffset);
    members.Add("DurationEpsilon", &FXExperimentalRingType::durationEpsilon);
    members.Add("Colour", &FXExperimentalRingType::colour);
    members.Add("Radius", &FXExperimentalRingType::radius);
    members.Add("Offset", &FXExperimentalRingType::offset);
    members.Add("Rotation", &FXExperimentalRingType::rotation);
}

void FXExperimentalRingType::ListProperties()
{
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXFloatMetaProperty("Radius", 0, 20), radius);
    Map(FXVectorMetaProperty("Offset", -20, 20), offset);
    Map(FXVectorMetaProperty("Rotation", -16 * Math::Pi, 16 * Math::Pi, "Euler angles rotation"), rotation);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXFloatMetaProperty("RadiusEpsilon", 0, 1, "Radius random modifier"), radiusEpsilon);
    Map(FXBoolMetaProperty("Billboard"), isBillboard);
    Map(fx::DescribeDepthOffset(), depthOffset);
    Map(FXFloatMetaProperty("DurationEpsilon", 0, 1, "Random duration modifier"), durationEpsilon);
    MapLod();
    MapShader();
}

void FXExperimentalRingType::ApplyDefaults()
{
    radius.SetDefault(1);
    offset.SetDefault(fx::Zero);
    rotation.SetDefault(fx::Zero);
    colour.SetDefault(fx::White, fx::ClearWhite);
    FXRenderType::ApplyDefaults();
}

FXObject* FXExperimentalRingType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXExperimentalRingObj>(*this, parent);
}

void FXExperimentalRingType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXRenderType::GetMemoryStats(stats);
    stats.bytes += 84 + FXGetMemorySize(colour, radius, offset, rotation);
}
