#include "nis/streams/AtmosphereStream.h"

#include <algorithm>

#include "kits/vault/Chunky.h"
#include "nis/playback/Player.h"
#include "nis/streams/StreamChunks.h"
#include "scene/RenderConfig.h"

namespace NIS
{
namespace
{
using ra::Atmosphere;
using Air = AtmosphereStreamInfo;

constexpr uint32_t AtmosphereFolder = dbChannel("ATMO"); // of the stream, and of the info in it
constexpr uint32_t CountedChannelsVersion = 5000;

struct AtmosphereChannel
{
    const char* name;
    ControllerKind kind;
    float lower = 0, upper = 0;
    EventKind events = EventKind::CurveKey;
};

constexpr AtmosphereChannel AtmosphereChannels[Air::ChannelCount] = {
    {"Sunlight Colour", ControllerKind::ColourRGB},
    {"Sunlight Intensity", ControllerKind::Curve, 0, 10},
    {"Shadow Intensity", ControllerKind::Curve, 0, 1},
    {"Sunlight Inclination", ControllerKind::Curve, 0, 360},
    {"Sunlight Declination", ControllerKind::Curve, 30, 150},
    {"Sky Rotation", ControllerKind::Curve, 0, 360},
    {"Sky Scale", ControllerKind::Curve, 0, 100},
    {"Desaturation", ControllerKind::Curve, 0, 1},
    {"Exposure Low", ControllerKind::Curve, 0, 1},
    {"Exposure High", ControllerKind::Curve, 0, 1},
    {"Exposure Blur Threshold", ControllerKind::Curve, 0, 1},
    {"Fog Towards Start", ControllerKind::Curve, 0, 2048},
    {"Fog Towards End", ControllerKind::Curve, 0, 2048},
    {"Fog Away Start", ControllerKind::Curve, 0, 2048},
    {"Fog Away End", ControllerKind::Curve, 0, 2048},
    {"Ambient Light", ControllerKind::Event, 0, 0, EventKind::AmbientLight},
    {"Soldier Light Colour", ControllerKind::ColourRGB},
    {"Soldier Light Intensity", ControllerKind::Curve, 0, 10},
    {"Soldier Light Direction", ControllerKind::Curve, 0, 360},
    {"Soldier Light Time Of Day", ControllerKind::Curve, 0, 150},
    {"Fog Gradient", ControllerKind::Event, 0, 0, EventKind::Fog},
    {"Water Reflection", ControllerKind::Event, 0, 0, EventKind::Bool},
    {"Key Value", ControllerKind::Event, 0, 0, EventKind::KeyValue},
    {"Soldier Light Desaturation", ControllerKind::Curve, 0, 1},
    {"Rain Density", ControllerKind::Curve, 0, 1000},
    {"Rain Splashes Density", ControllerKind::Curve, 0, 2048},
    {"Rain Splashes Distance to Camera", ControllerKind::Curve, 0, 1}};

/// The channels that are one number of the settings, and depend on nothing else.
struct PlainSetting
{
    uint32_t channel;
    void (Atmosphere::*set)(float);
};

constexpr PlainSetting PlainSettings[] = {
    {Air::ShadowIntensity, &Atmosphere::SetShadowIntensity},
    {Air::SkyScale, &Atmosphere::SetSkyScale},
    {Air::Desaturation, &Atmosphere::SetDesaturation},
    {Air::ExposureLow, &Atmosphere::SetExposureLow},
    {Air::ExposureHigh, &Atmosphere::SetExposureHigh},
    {Air::ExposureBlurThreshold, &Atmosphere::SetExposureBlurThreshold},
    {Air::FogTowardsStart, &Atmosphere::SetFogTowardsStart},
    {Air::FogTowardsEnd, &Atmosphere::SetFogTowardsEnd},
    {Air::FogAwayStart, &Atmosphere::SetFogAwayStart},
    {Air::FogAwayEnd, &Atmosphere::SetFogAwayEnd},
    {Air::SoldierLightIntensity, &Atmosphere::SetSoldierLightIntensity},
    {Air::SoldierLightDesaturation, &Atmosphere::SetSoldierLightDesaturation},
    {Air::RainDensity, &Atmosphere::SetRainDensity},
    {Air::RainSplashesDensity, &Atmosphere::SetRainSplashDensity},
    {Air::RainSplashesDistance, &Atmosphere::SetRainSplashDistance}};

/// How many flags of presence the info has; the data chunk is open.
uint32_t ReadChannelCount(Chunky& in, uint32_t version)
{
    if (version == 2000)
    {
        return 16;
    }
    if (version == 3000)
    {
        return 20;
    }
    if (version == 4000)
    {
        return 21;
    }
    return in.ReadCount(1);
}

void LoadAtmosphereStreamInfo(Chunky& in, Air& info)
{
    const uint32_t version = in.ReadFolderChunk(AtmosphereFolder, CountedChannelsVersion).GetVersion();
    if (version == 2000 || version == 3000 || version == 4000 || version == CountedChannelsVersion)
    {
        in.ReadDataChunk(DataChunkId, 1001);
        std::vector<uint8_t> isPresent(std::min<uint32_t>(ReadChannelCount(in, version), Air::ChannelCount));
        in.ReadArray(isPresent.data(), isPresent.size());
        in.PopChunk();
        for (uint32_t channel = 0; channel < isPresent.size(); ++channel)
        {
            if (isPresent[channel])
            {
                LoadControllers(in, info, channel, channel + 1);
            }
        }
    }
    in.PopChunk();
}

void ClearAmbientEntries(Atmosphere& atmosphere)
{
    while (!atmosphere.current.ambientEntries.empty())
    {
        atmosphere.RemoveLastAmbientEntry();
    }
}

void AddAmbientEntry(Atmosphere& atmosphere, const std::string& name, uint32_t value, float a, float b)
{
    Atmosphere::Settings::Ambient& entry =
        atmosphere.current.ambientEntries[atmosphere.AddAmbientEntry(name.c_str())];
    entry.value = value;
    entry.a = a;
    entry.b = b;
}

void SetWaterReflection(bool isOn)
{
    RenderConfig::Get().waterReflection = isOn;
    RenderConfig::ApplyWaterReflection(ViewSwitches::Get().reflectionLevel, isOn);
}

Atmosphere::Gradient ToGradient(const std::vector<EventFog::Stop>& stops)
{
    Atmosphere::Gradient gradient;
    for (const EventFog::Stop& stop : stops)
    {
        gradient.emplace_back(stop.position, stop.colour);
    }
    return gradient;
}

void ApplySun(Atmosphere& atmosphere, const Air& info, float time)
{
    if (const auto* colour = info.GetSlot<ColourController>(Air::SunlightColour))
    {
        atmosphere.SetSunlightColour(colour->Evaluate(time));
    }
    if (const auto* intensity = info.GetSlot<FloatController>(Air::SunlightIntensity))
    {
        atmosphere.SetSunlightIntensity(intensity->Evaluate(time));
    }
    const auto* inclination = info.GetSlot<FloatController>(Air::SunlightInclination);
    const auto* declination = info.GetSlot<FloatController>(Air::SunlightDeclination);
    if (inclination && declination)
    {
        atmosphere.SetSunDirection(inclination->Evaluate(time), declination->Evaluate(time));
    }
}

void ApplySoldierLight(Atmosphere& atmosphere, const Air& info, float time)
{
    if (const auto* colour = info.GetSlot<ColourController>(Air::SoldierLightColour))
    {
        atmosphere.SetSoldierLightColour(colour->Evaluate(time));
    }
    const auto* direction = info.GetSlot<FloatController>(Air::SoldierLightDirection);
    const auto* timeOfDay = info.GetSlot<FloatController>(Air::SoldierLightTimeOfDay);
    if (direction && timeOfDay)
    {
        atmosphere.SetSoldierLightDirection(direction->Evaluate(time), timeOfDay->Evaluate(time));
    }
    else if (direction)
    {
        dbWarningfAux(WarningChannel,
                      "The atmosphere has a Soldier Light Direction channel without a Soldier "
                      "Light TimeOfDay channel- skipping");
    }
}

/// Unlike all other events these go by their own times, and both ends of the step count.
void ApplyAmbientLight(Atmosphere& atmosphere, const Air& info, const Step& step)
{
    for (const std::unique_ptr<Event>& event : info.GetEvents(Air::AmbientLight, EventKind::AmbientLight))
    {
        if (event->time < step.previousFrameTime || event->time > step.frameTime)
        {
            continue;
        }
        const EventAmbientLight& ambient = *event->As<EventAmbientLight>();
        ClearAmbientEntries(atmosphere);
        for (const EventAmbientLight::Entry& entry : ambient.entries)
        {
            AddAmbientEntry(atmosphere, entry.name, entry.colour, entry.first, entry.second);
        }
        atmosphere.SetAmbientCoefficients(ambient.coefficients);
        atmosphere.SetAmbientFactor(ambient.factor);
    }
}

void ApplySwitches(Atmosphere& atmosphere, const Air& info, const Step& step, Player& player)
{
    const float from = step.previousFrameTime, to = step.frameTime, rate = step.framesPerSecond;
    info.ForEventsInWindow<EventFog>(Air::FogGradient, from, to, rate, [&](const EventFog& fog) {
        atmosphere.SetFirstFogGradient(ToGradient(fog.firstGradient));
        atmosphere.SetSecondFogGradient(ToGradient(fog.secondGradient));
    });
    info.ForEventsInWindow<EventBool>(Air::WaterReflection, from, to, rate,
                                      [](const EventBool& event) { SetWaterReflection(event.value); });
    info.ForEventsInWindow<EventKeyValue>(Air::KeyValue, from, to, rate, [&](const EventKeyValue& event) {
        Dictionary& names = GetKeyDictionary();
        const bool isOn = event.value == names.GetKey("on");
        if (event.key == names.GetKey("nismode") && (isOn || event.value == names.GetKey("off")))
        {
            player.SetRenderState(isOn);
        }
    });
}
}

uint32_t AtmosphereStreamInfo::GetControllerCount() const
{
    uint32_t count = 0;
    for (uint32_t channel = 0; channel < ChannelCount; ++channel)
    {
        count += GetSlot(channel) != nullptr;
    }
    return count;
}

Controller* AtmosphereStreamInfo::GetController(uint32_t index) const
{
    for (uint32_t channel = 0; channel < ChannelCount; ++channel)
    {
        if (Controller* controller = GetSlot(channel); controller && index-- == 0)
        {
            return controller;
        }
    }
    return nullptr;
}

int AtmosphereStreamInfo::CreateController(int channel, uint32_t id)
{
    const auto slot = uint32_t(channel);
    if (slot >= ChannelCount || GetSlot(slot))
    {
        return 0;
    }
    const AtmosphereChannel& row = AtmosphereChannels[slot];
    if (row.kind == ControllerKind::ColourRGB)
    {
        SetSlot(slot, ControllerTable::NewColour(row.name, id));
    }
    else if (row.kind == ControllerKind::Event)
    {
        SetSlot(slot, ControllerTable::NewEvents(row.name, row.events, id));
    }
    else
    {
        SetSlot(slot, ControllerTable::NewCurve(row.name, row.lower, row.upper, id));
    }
    return int(GetSlot(slot)->GetId());
}

int AtmosphereStreamInfo::DetachController(int channel)
{
    const Controller* controller = GetSlot(uint32_t(channel));
    if (!controller)
    {
        return 0;
    }
    const uint32_t id = controller->GetId();
    SetSlot(uint32_t(channel), nullptr);
    return int(id);
}

void AtmosphereStreamFactory::Write(Chunky& out, const AtmosphereStream& stream) const
{
    out.WriteFolderChunk(AtmosphereFolder, PartVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(AtmosphereFolder, CountedChannelsVersion);
    out.WriteDataChunk(DataChunkId, 1001);
    out.WriteU32(Air::ChannelCount);
    for (uint32_t channel = 0; channel < Air::ChannelCount; ++channel)
    {
        out.WriteBool(stream.GetInfo().GetSlot(channel) != nullptr);
    }
    out.PopChunk();
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> AtmosphereStreamFactory::Load(Chunky& in) const
{
    in.ReadFolderChunk(AtmosphereFolder, PartVersion);
    auto stream = std::make_unique<AtmosphereStream>(ReadStreamId(in));
    LoadAtmosphereStreamInfo(in, stream->GetInfo());
    in.PopChunk();
    return stream;
}

void AtmosphereExecutor::SetTime(float time, StreamInstance& instance)
{
    Update({.fromTime = -1,
            .toTime = -1,
            .previousFrameTime = -1,
            .frameTime = time,
            .framesPerSecond = 1,
            .frameFraction = 0,
            .newFrame = true},
           instance);
}

void AtmosphereExecutor::Update(const Step& step, StreamInstance& instance)
{
    if (!step.newFrame || !mAtmosphere)
    {
        return;
    }
    const Air& info = static_cast<AtmosphereInstance&>(instance).GetInfo();
    const float time = step.frameTime;
    if (!mAtmosphere->sunFollowsTimeOfDay)
    {
        ApplySun(*mAtmosphere, info, time);
    }
    if (const auto* rotation = info.GetSlot<FloatController>(Air::SkyRotation))
    {
        mAtmosphere->SetSkyRotation(rotation->Evaluate(time));
    }
    for (const PlainSetting& setting : PlainSettings)
    {
        if (const auto* curve = info.GetSlot<FloatController>(setting.channel))
        {
            (mAtmosphere->*setting.set)(curve->Evaluate(time));
        }
    }
    ApplyAmbientLight(*mAtmosphere, info, step);
    ApplySoldierLight(*mAtmosphere, info, time);
    ApplySwitches(*mAtmosphere, info, step, instance.GetPlayer());
}

void AtmosphereExecutor::Capture()
{
    if (mAtmosphere)
    {
        mAtmosphere->Lend();
        mHadWaterReflection = RenderConfig::Get().waterReflection;
    }
}

void AtmosphereExecutor::Restore()
{
    if (mAtmosphere)
    {
        mAtmosphere->TakeBack();
        SetWaterReflection(mHadWaterReflection);
    }
}
}
