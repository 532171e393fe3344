#include "fx/types/FXDisplacementType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/render/FXDisplacementPass.h"
#include "fx/types/FXShapes.h"
#include "kits/calc/Extras.h"

class FXDisplacementType::FXDisplacementObj : public FXObject, public FXDisplacementPass::Item
{
public:
    FXDisplacementObj(FXDisplacementType& type, FXObject* parent)
        : FXObject(type, parent), mDuration(FXRandomFactor(type.durationEpsilon) * type.duration),
          mRadiusFactor(FXRandomGain(type.radiusEpsilon))
    {
        SetRadius(0);
        mPhase.Start(type.hasRandomTile);
    }

    void Start() override
    {
        Evaluate(FXClampedRatio(mAge, mDuration));
        ComputeBounds();
    }

    void Update(float seconds, bool isCatchUp) override
    {
        const FXDisplacementType& type = Type();
        mAge = type.loops ? FXWrapAge(mAge + seconds, mDuration) : mAge + seconds;
        if (isCatchUp || mIsFinished)
        {
            return;
        }
        mIsFinished = (IsStopRequested() && type.loops) || mAge >= mDuration;
        const float t = FXClampedRatio(mAge, mDuration);
        Evaluate(t);
        mPhase.Advance(type.hasRandomTile, type.animationRate, t, seconds, mDuration);
    }

    void Render(const FXRenderContext&) override
    {
        FXDisplacementPass* pass = FXDisplacementPass::Instance();
        FXRender* renderer = FXRender::Instance();
        if (!pass || !renderer || !Type().IsEnabled() || !IsVisible())
        {
            return;
        }
        pass->Queue(*this);
        renderer->EndBatch();
        renderer->CountObject();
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

    FXShader* GetShader() const override { return Type().shader.Get(); }

    void Draw(FXRender& renderer, const FXFragment& texture, const MathPrim::Camera& camera) const override
    {
        const float size = mHalfSide * mScale;
        if (!(size > 0))
        {
            return;
        }
        const FXBatchVertex model{.position = fx::Zero,
                                  .normal = GetCentre(), // where the fog of war may hide it
                                  .colour = mColour,
                                  .uv = {0, 0},
                                  .blend = {0, 0},
                                  .tiles = {1, 1},
                                  .rect = texture.rect,
                                  .size = size,
                                  .phase = mPhase.value,
                                  .page = texture.page,
                                  .spare = texture.spare,
                                  .wrap = 0,
                                  .lit = 0,
                                  .filter = 1};
        FXBatchVertex corners[4];
        fx::Square::Billboard(renderer.GetCamera(), GetCentre(), size, 0, mScale * Type().depthOffset)
            .GetCorners(model, corners);
        for (FXBatchVertex& corner : corners)
        {
            corner.position = MathPrim::ProjectPoint(camera, corner.position);
        }
        renderer.AddQuadIndices(corners);
    }

private:
    const FXDisplacementType& Type() const { return static_cast<const FXDisplacementType&>(GetType()); }
    Math::Vector3f GetCentre() const { return MathPrim::TransformPoint(mOffset * mLength, mTransform); }

    void Evaluate(float t)
    {
        mColour = Type().colour.Evaluate(t);
        mOffset = Type().offset.Evaluate(t);
        mHalfSide = Type().radius.Evaluate(t) * mRadiusFactor;
    }

    float mAge = 0, mDuration, mRadiusFactor;
    fx::TilePhase mPhase;
    MathPrim::PackedColour mColour = 0;
    float mHalfSide = 1;
    Math::Vector3f mOffset = fx::Zero;
};

void FXDisplacementType::Describe(Members& members)
{
    members.Add("Duration", &FXDisplacementType::duration);
    members.Add("Loop", &FXDisplacementType::loops);
    members.Add("DurationEpsilon", &FXDisplacementType::durationEpsilon);
    members.Add("RandomTile", &FXDisplacementType::hasRandomTile);
    members.Add("RadiusEpsilon", &FXDisplacementType::radiusEpsilon);
    members.Add("DepthOffset", &FXDisplacementType::depthOffset);
    members.Add("InheritScale", &FXDisplacementType::inheritsScale);
    members.Add("FXDisplacementShader", &FXDisplacementType::shader);
    members.Add("Colour", &FXDisplacementType::colour);
    members.Add("Radius", &FXDisplacementType::radius);
    members.Add("Offset", &FXDisplacementType::offset);
    members.Add("AnimationRate", &FXDisplacementType::animationRate);
}

void FXDisplacementType::ListProperties()
{
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXFloatMetaProperty("RadiusEpsilon", 0, 1, "Radius random modifier"), radiusEpsilon);
    Map(FXFloatMetaProperty("Radius", 0, 80), radius);
    Map(FXVectorMetaProperty("Offset", -20, 20), offset);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(fx::DescribeDepthOffset(), depthOffset);
    Map(FXFloatMetaProperty("DurationEpsilon", 0, 1, "Random duration modifier"), durationEpsilon);
    Map(fx::DescribeRandomTile(), hasRandomTile);
    Map(fx::DescribeInheritScale(), inheritsScale);
    Map(fx::DescribeAnimationRate(), animationRate);
    MapLod();
    AddProperty(new FXShaderProperty<FXDisplacementShader>(FXNodeMetaProperty("Shader", "Name of shader"),
                                                           shader, FXDisplacementShader::ClassName));
}

FXObject* FXDisplacementType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXDisplacementObj>(*this, parent);
}

void FXDisplacementType::OnLoaded(FXObjectManagerInterface* manager)
{
    FXType::OnLoaded(manager);
    if (shader)
    {
        shader->OnLoaded(manager);
    }
}

void FXDisplacementType::Prepare()
{
    if (shader)
    {
        shader->PrepareIfNeeded();
    }
    FXType::Prepare();
}

void FXDisplacementType::Unprepare()
{
    FXType::Unprepare();
    if (shader)
    {
        shader->Unprepare();
    }
}

void FXDisplacementType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes +=
        sizeof(FXDisplacementType) - sizeof(FXType) + FXGetMemorySize(colour, radius, animationRate, offset);
    AddMemoryStats(stats, shader.Get());
}
