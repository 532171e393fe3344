#pragma once

#include "nis/playback/PlayerParts.h"
#include "nis/playback/StreamKind.h"
#include "scene/weather/Atmosphere.h"

namespace NIS
{
/// Sun, sky, haze and rain. All channels are optional, and a new info has none.
struct AtmosphereStreamInfo final : InfoOf<AtmosphereStreamInfo>
{
    static constexpr const char* KindName = "Atmosphere";
    static constexpr bool IsPlaced = false;

    /// The numbers stand in files.
    enum : uint32_t
    {
        SunlightColour,
        SunlightIntensity,
        ShadowIntensity,
        SunlightInclination,
        SunlightDeclination,
        SkyRotation,
        SkyScale,
        Desaturation,
        ExposureLow,
        ExposureHigh,
        ExposureBlurThreshold,
        FogTowardsStart,
        FogTowardsEnd,
        FogAwayStart,
        FogAwayEnd,
        AmbientLight,
        SoldierLightColour,
        SoldierLightIntensity,
        SoldierLightDirection,
        SoldierLightTimeOfDay,
        FogGradient,
        WaterReflection,
        KeyValue,
        SoldierLightDesaturation,
        RainDensity,
        RainSplashesDensity,
        RainSplashesDistance,
        ChannelCount
    };

    AtmosphereStreamInfo() : InfoOf(ChannelCount) {}
    const char* GetName() const override { return "Atmosphere"; }

    // These two count only the channels that are there.
    uint32_t GetControllerCount() const override;
    Controller* GetController(uint32_t index) const override;

    // The controller's id; 0 when there was nothing to do.
    int CreateController(int channel, uint32_t id) override;
    int DetachController(int channel) override;
};

using AtmosphereStream = StreamOf<AtmosphereStreamInfo>;
using AtmosphereInstance = InstanceOf<AtmosphereStreamInfo>;

class AtmosphereStreamFactory final : public FactoryOf<AtmosphereStreamInfo>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const AtmosphereStream& stream) const override;
};

class AtmosphereExecutor final : public StreamExecutor, public EnvironmentSnapshot
{
public:
    /// Null for a world that has none.
    explicit AtmosphereExecutor(ra::Atmosphere* atmosphere) : mAtmosphere(atmosphere) {}

    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;

    /// The time of day stands still in between.
    void Capture() override;
    void Restore() override;

private:
    ra::Atmosphere* const mAtmosphere;
    bool mHadWaterReflection = false; // the atmosphere itself keeps the rest of what was captured
};
}
