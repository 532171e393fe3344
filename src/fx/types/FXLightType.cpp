#include "fx/types/FXLightType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXShapes.h"
#include "renderanim/light/LightManager.h"

namespace
{
class FXLightObj : public FXObject
{
public:
    FXLightObj(FXLightType& type, FXObject* parent) : FXObject(type, parent)
    {
        ra::LightInfo dark;
        dark.name = KeyOf("FXLight");
        dark.type = ra::LightInfo::Point;
        dark.colour = {0, 0, 0, 1};
        if (LightManager* lights = LightManager::Instance())
        {
            mLight = lights->AddLight(dark);
        }
    }

    ~FXLightObj() override
    {
        if (LightManager* lights = LightManager::Instance(); lights && mLight)
        {
            lights->RemoveLight(mLight);
        }
    }

    void Start() override
    {
        // A flash may be over by the next frame: it can't wait for its light to be taken in.
        if (LightManager* lights = LightManager::Instance())
        {
            lights->ProcessPendingLights();
        }
        Apply();
    }

    void Update(float seconds, bool) override
    {
        const FXLightType& type = Type();
        mAge = type.loops ? FXWrapAge(mAge + seconds, type.duration) : mAge + seconds;
        mIsFinished = mIsFinished || (IsStopRequested() && type.loops) || mAge >= type.duration;
        if (!mIsFinished)
        {
            Apply();
        }
    }

    void Render(const FXRenderContext&) override {}

    bool ComputeBounds() override
    {
        const float half = mRange * mScale / 2;
        SetBoundsAround(GetPosition(), half);
        SetRadius(half);
        return true;
    }

private:
    const FXLightType& Type() const { return static_cast<const FXLightType&>(GetType()); }
    void SetShown(bool) override { Apply(); }

    void Apply()
    {
        const FXLightType& type = Type();
        const float t = type.duration > 0 ? std::min(mAge / type.duration, 1.0f) : 1;
        mRange = type.radius.Evaluate(t);
        LightManager* lights = LightManager::Instance();
        const ra::LightInfo* present = lights ? lights->GetLight(mLight) : nullptr;
        if (!present)
        {
            return;
        }
        const auto colour =
            MathPrim::Colour::FromPackedARGB(IsVisible() ? type.colour.Evaluate(t) : 0xFF000000);
        ra::LightInfo light = *present;
        light.position = MathPrim::TransformPoint(type.offset.Evaluate(t), mTransform);
        light.colour = Math::Vector4f{colour.r, colour.g, colour.b, colour.a} * type.intensity.Evaluate(t);
        light.attenuationEnd = mRange * mScale;
        lights->UpdateLight(mLight, light);
    }

    float mAge = 0, mRange = 0;
    ra::LightHandle mLight;
};
}

void FXLightType::Describe(Members& members)
{
    members.Add("Duration", &FXLightType::duration);
    members.Add("Loop", &FXLightType::loops);
    members.Add("Cast Shadows", &FXLightType::castsShadows);
    members.Add("Colour", &FXLightType::colour);
    members.Add("Radius", &FXLightType::radius);
    members.Add("Attenuation", &FXLightType::attenuation);
    members.Add("Intensity_Multiplier", &FXLightType::intensity);
    members.Add("Offset", &FXLightType::offset);
}

void FXLightType::ListProperties()
{
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXFloatMetaProperty("Radius", 0, 10000, "Radius of the light."), radius);
    Map(FXFloatMetaProperty("Attenuation", 0, 10000, "0.0-Infinity. Start with 0.1"), attenuation);
    Map(FXFloatMetaProperty("Intensity_Multiplier", 0, 100,
                            "A multiplier on the brightness of the light, doesn't affect radius"),
        intensity);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXVectorMetaProperty("Offset", -5, 5), offset);
    Map(FXBoolMetaProperty("Cast Shadows", "Flag to enable shadows."), castsShadows);
    MapLod();
}

void FXLightType::ApplyDefaults()
{
    for (TimeVaryingFloat* curve : {&radius, &attenuation, &intensity})
    {
        curve->SetDefault(1);
    }
    colour.SetDefault(fx::White);
    offset.SetDefault(fx::Zero);
}

FXObject* FXLightType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXLightObj>(*this, parent);
}

void FXLightType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += 100 + FXGetMemorySize(colour, radius, attenuation, intensity, offset);
}
