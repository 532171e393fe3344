#include "fx/types/FXLensFlareType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXShapes.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Extras.h"
#include "kits/draw/Scopes.h"

namespace
{
/// 1 up to the start, then down to 0 within the range.
float FadeWithDepth(float depth, float start, float range)
{
    if (depth <= start)
    {
        return 1;
    }
    return range > 0 ? std::clamp(1 - (depth - start) / range, 0.0f, 1.0f) : 0;
}

float FadeWithTime(float fade, bool isSeen, float seconds, float inTime, float outTime)
{
    const float time = isSeen ? inTime : outTime;
    const float step = time > 0.001f ? seconds / time : 1;
    return std::clamp(isSeen ? fade + step : fade - step, 0.0f, 1.0f);
}

class FXLensFlareObj : public FXGroupObject
{
public:
    FXLensFlareObj(FXLensFlareType& type, FXObject* parent) : FXGroupObject(type, parent) {}

    ~FXLensFlareObj() override
    {
        if (FXLensFlareRenderer* flares = FXLensFlareRenderer::Instance(); flares && mQuery)
        {
            flares->ReleaseLater(std::move(mQuery));
        }
    }

    void Start() override { StartChildren(); }

    void Update(float seconds, bool) override
    {
        const FXLensFlareType& type = Type();
        mIsFinished =
            mIsFinished || (IsStopRequested() && type.loops) || (type.duration > 0 && mAge >= type.duration);
        if (mIsFinished)
        {
            return;
        }
        mColour = type.colour.Evaluate(FXClampedRatio(mAge, type.duration));
        mAge = type.loops ? FXWrapAge(mAge + seconds, type.duration) : mAge + seconds;
        mUnfadedSeconds += seconds;
    }

    void Render(const FXRenderContext& context) override
    {
        FXRender* renderer = FXRender::Instance();
        FXLensFlareRenderer* flares = FXLensFlareRenderer::Instance();
        if (!renderer || !flares || !IsVisible() || !(context.pass & FXPassWorld))
        {
            return;
        }
        renderer->EndBatch();
        if (std::exchange(mNeedsQuery, false))
        {
            mQuery.reset(sp::Device::Instance()->CreateOcclusionQuery());
        }

        const FXLensFlareType& type = Type();
        const float depth = MathPrim::TransformPoint44(GetPosition(), context.camera.view).z;
        const float nearness = type.distanceFadeStart > 0
                                   ? FadeWithDepth(depth, type.distanceFadeStart, type.distanceFadeRange)
                                   : 1;
        const float scale = type.distanceScale.Evaluate(
            1 - FadeWithDepth(depth, type.distanceScaleStart, type.distanceScaleRange));
        if (nearness <= 0 || scale <= 0)
        {
            return;
        }
        if (mQuery)
        {
            TestOcclusion(flares->GetSphere());
        }

        const float seconds = std::exchange(mUnfadedSeconds, 0.0f);
        mFirstFade = FadeWithTime(mFirstFade, mIsSeen, seconds, type.fadeInTime, type.fadeOutTime);
        mSecondFade =
            FadeWithTime(mSecondFade, mIsSeen, seconds, type.fadeInTimeOpposite, type.fadeOutTimeOpposite);
        const Math::Vector3f place = MathPrim::ProjectPoint(context.camera, GetPosition());
        flares->Queue({type.components,
                       type.leastOffset,
                       type.mostOffset,
                       {place.x, place.y},
                       mFirstFade * nearness,
                       mSecondFade * nearness,
                       scale,
                       mColour});
    }

    bool ComputeBounds() override
    {
        constexpr float least = 5; // so that it fades rather than vanishes at the edge of the screen
        const float half = std::max(Type().occlusionRadius * mScale, least);
        SetRadius(half);
        SetBoundsAround(GetPosition(), half);
        return true;
    }

private:
    const FXLensFlareType& Type() const { return static_cast<const FXLensFlareType&>(GetType()); }

    /// The answer comes in a later frame; drawing doesn't wait for it.
    void TestOcclusion(std::span<const MathPrim::Vertex> sphere)
    {
        if (mIsAsking)
        {
            if (!mQuery->IsReady())
            {
                return;
            }
            mIsSeen = mQuery->GetSamples() > 0;
        }
        mIsAsking = mQuery->Begin();
        if (!mIsAsking)
        {
            return;
        }
        const float radius = mScale * Type().occlusionRadius;
        sp::Device& device = *sp::Device::Instance();
        const sp::TechniqueScope unseen(device, KeyOf("occQuery"));
        const sp::TransformScope place(
            device, sp::WorldTransform,
            Matrix4::Make(Matrix3::FromScale({radius, radius, radius}), GetPosition()));
        device.Draw(nullptr, sp::DrawTriangles, sphere.data(), int(sphere.size()));
        mQuery->End();
    }

    float mAge = 0, mUnfadedSeconds = 0;
    float mFirstFade = 0, mSecondFade = 0;
    MathPrim::PackedColour mColour = fx::White;
    bool mIsSeen = false, mIsAsking = false, mNeedsQuery = true;
    std::unique_ptr<sp::OcclusionQuery> mQuery;
};
}

void FXLensFlareType::Describe(Members& members)
{
    members.Add("Duration", &FXLensFlareType::duration);
    members.Add("Loop", &FXLensFlareType::loops);
    members.Add("FadeOutTime", &FXLensFlareType::fadeOutTime);
    members.Add("FadeInTime", &FXLensFlareType::fadeInTime);
    members.Add("FadeOutTimeOpposite", &FXLensFlareType::fadeOutTimeOpposite);
    members.Add("FadeInTimeOpposite", &FXLensFlareType::fadeInTimeOpposite);
    members.Add("DistanceFadeStart", &FXLensFlareType::distanceFadeStart);
    members.Add("DistanceFadeRange", &FXLensFlareType::distanceFadeRange);
    members.Add("DistanceScaleStart", &FXLensFlareType::distanceScaleStart);
    members.Add("DistanceScaleRange", &FXLensFlareType::distanceScaleRange);
    members.Add("OcclusionRadius", &FXLensFlareType::occlusionRadius);
    members.Add("FXCompPtrArray", &FXLensFlareType::components);
    members.Add("Colour", &FXLensFlareType::colour);
    members.Add("DistanceScaleCurve", &FXLensFlareType::distanceScale);
}

void FXLensFlareType::ListProperties()
{
    for (size_t slot = 0; slot < components.size(); ++slot)
    {
        AddProperty(new FXComponentProperty<FXLensFlareComponent>(
            fx::DescribeSlot(int(slot)), components[slot], FXLensFlareComponent::ClassName));
    }
    Map(FXFloatMetaProperty("Duration", 0, 30, "Effect duration in seconds, 0.0 means infinite"), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXFloatMetaProperty("FadeOutTime", 0, 2, "The time it takes bright spot to fade out"), fadeOutTime);
    Map(FXFloatMetaProperty("FadeInTime", 0, 2, "The time it takes the bright spot to fade in"), fadeInTime);
    Map(FXFloatMetaProperty("FadeOutTimeOpposite", 0, 2,
                            "The time it takes the opposite end of the flare to fade out"),
        fadeOutTimeOpposite);
    Map(FXFloatMetaProperty("FadeInTimeOpposite", 0, 2,
                            "The time it takes the opposite end of the flare to fade in"),
        fadeInTimeOpposite);
    Map(FXFloatMetaProperty("DistanceFadeStart", 0, 1000,
                            "The distance at which the flare starts to fade out, 0.0 means always visible"),
        distanceFadeStart);
    Map(FXFloatMetaProperty(
            "DistanceFadeRange", 0, 1000,
            "This plus DistanceFadeStart determines the point at which the flare has totally faded out"),
        distanceFadeRange);
    Map(FXFloatMetaProperty("DistanceScaleStart", 0, 1000,
                            "The distance at which the DistanceScaleCurve starts to take effect"),
        distanceScaleStart);
    Map(FXFloatMetaProperty("DistanceScaleRange", 0, 1000,
                            "The number of meters that DistanceScaleCurve applies over"),
        distanceScaleRange);
    Map(FXFloatMetaProperty("DistanceScaleCurve", 0, 4, "The curve of how the flare scales with distance"),
        distanceScale);
    Map(FXFloatMetaProperty("OcclusionRadius", 0, 50, "The radius for the occlusion query"), occlusionRadius);
    MapLod();
}

template<class Visit> void FXLensFlareType::VisitComponents(const Visit& visit) const
{
    for (const FXPtr<FXLensFlareComponent>& component : components)
    {
        if (component)
        {
            visit(*component);
        }
    }
}

void FXLensFlareType::FindOffsetRange()
{
    leastOffset = 1000;
    mostOffset = -1000;
    VisitComponents([this](const FXLensFlareComponent& component) {
        leastOffset = std::min(leastOffset, component.offset);
        mostOffset = std::max(mostOffset, component.offset);
    });
}

void FXLensFlareType::ApplyDefaults()
{
    colour.SetDefault(fx::White, fx::White);
    distanceScale.SetDefault(1, 0);
    FindOffsetRange();
}

void FXLensFlareType::SetRootFlag(bool flag)
{
    FXType::SetRootFlag(flag);
    FindOffsetRange();
}

FXObject* FXLensFlareType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXLensFlareObj>(*this, parent);
}

void FXLensFlareType::OnLoaded(FXObjectManagerInterface* manager)
{
    FXType::OnLoaded(manager);
    VisitComponents([manager](FXComponent& component) { component.OnLoaded(manager); });
}

void FXLensFlareType::Prepare()
{
    VisitComponents([](FXComponent& component) { component.PrepareIfNeeded(); });
    FXType::Prepare();
}

void FXLensFlareType::Unprepare()
{
    FXType::Unprepare();
    VisitComponents([](FXComponent& component) { component.Unprepare(); });
}

void FXLensFlareType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += 128 + FXGetMemorySize(colour, distanceScale);
    VisitComponents([&stats](const FXComponent& component) { AddMemoryStats(stats, &component); });
}
