#pragma once

#include "nis/playback/StreamKind.h"
#include "renderanim/light/LightInfo.h"

namespace NIS
{
/// A point light.
struct LightStreamInfo final : InfoOf<LightStreamInfo>
{
    static constexpr const char* KindName = "Light";
    static constexpr bool IsPlaced = true;
    enum : uint32_t
    {
        Transform,
        Colour,
        Intensity,
        AttenuationStart,
        AttenuationEnd,
        ChannelCount
    };

    LightStreamInfo();
};

using LightStream = StreamOf<LightStreamInfo>;

class LightInstance final : public InstanceOf<LightStreamInfo>
{
public:
    using InstanceOf::InstanceOf;
    ~LightInstance() override { Reset(); }

    /// The light goes out.
    void Reset() override;

    ra::LightHandle light;
};

class LightStreamFactory final : public FactoryOf<LightStreamInfo, LightInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const LightStream& stream) const override;
};

class LightExecutor final : public StreamExecutor
{
public:
    /// Only moves a light that is there.
    void UpdateTransform(float time, StreamInstance& instance, bool) override;
    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override { SetTime(step.toTime, instance); }
};
}
