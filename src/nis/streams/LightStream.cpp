#include "nis/streams/LightStream.h"

#include "nis/curves/Reading.h"
#include "nis/streams/StreamChunks.h"
#include "renderanim/light/LightManager.h"

namespace NIS
{
namespace
{
constexpr uint32_t LightFolder = dbChannel("LGHT"), LightInfoFolder = dbChannel("LitI");
constexpr ChannelName OldLightChannels[] = {{0, "Translate", EventKind::CurveKey},
                                            {1, "Rotate", EventKind::CurveKey},
                                            {2, "Colour", EventKind::CurveKey},
                                            {3, "Intensity", EventKind::CurveKey},
                                            {4, "Attenuation", EventKind::CurveKey}};

std::unique_ptr<Stream> LoadLegacyLightStream(Chunky& in)
{
    in.ReadDataChunk(DataChunkId, PartVersion);
    auto stream = std::make_unique<LightStream>(in.ReadU32());
    LightStreamInfo& info = stream->GetInfo();
    info.SetName(ReadText(in));
    in.PopChunk();

    ChannelList list;
    LoadChannelList(in, OldLightChannels, list);
    in.PopChunk();
    BindTransformChannels(list, *stream);
    BindVectorChannels(list, 2, *info.GetSlot(info.Colour));
    BindCurveChannel(list, 3, 0, info.GetSlot(info.Intensity));
    BindCurveChannel(list, 4, 0, info.GetSlot(info.AttenuationStart));
    BindCurveChannel(list, 4, 1, info.GetSlot(info.AttenuationEnd));
    return stream;
}

/// Nothing changes when a channel is missing.
void ApplyLight(const LightStreamInfo& info, float time, ra::LightInfo& light)
{
    const auto* transform = info.GetSlot<TransformController>(info.Transform);
    const auto* colour = info.GetSlot<ColourController>(info.Colour);
    const auto* intensity = info.GetSlot<FloatController>(info.Intensity);
    const auto* start = info.GetSlot<FloatController>(info.AttenuationStart);
    const auto* end = info.GetSlot<FloatController>(info.AttenuationEnd);
    if (!transform || !colour || !intensity || !start || !end)
    {
        return;
    }
    const MathPrim::Colour tint = MathPrim::Colour::FromPackedARGB(colour->Evaluate(time));
    const float strength = intensity->Evaluate(time);
    light.position = transform->EvaluatePosition(time);
    light.colour = {tint.r * strength, tint.g * strength, tint.b * strength, tint.a * strength};
    light.attenuationStart = start->Evaluate(time);
    light.attenuationEnd = end->Evaluate(time);
}
}

LightStreamInfo::LightStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Transform, ControllerTable::NewTransform());
    SetSlot(Colour, ControllerTable::NewColour("Colour"));
    SetSlot(Intensity, ControllerTable::NewCurve("Intensity", -100, 100));
    SetSlot(AttenuationStart, ControllerTable::NewCurve("AttenStart", 0, 1000));
    SetSlot(AttenuationEnd, ControllerTable::NewCurve("AttenEnd", 0, 1000));
}

void LightInstance::Reset()
{
    if (LightManager* lights = LightManager::Instance(); lights && light)
    {
        lights->RemoveLight(light);
    }
    light = {};
}

void LightStreamFactory::Write(Chunky& out, const LightStream& stream) const
{
    out.WriteFolderChunk(LightFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(LightInfoFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(stream.GetInfo().GetName());
    out.PopChunk();
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> LightStreamFactory::Load(Chunky& in) const
{
    if (in.ReadFolderChunk(LightFolder, StreamVersion).GetVersion() < StreamVersion)
    {
        return LoadLegacyLightStream(in);
    }
    auto stream = std::make_unique<LightStream>(ReadStreamId(in));
    LightStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(LightInfoFolder, PartVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.SetName(ReadText(in));
    in.PopChunk();
    LoadPlacedRest(in, *stream);
    return stream;
}

void LightExecutor::UpdateTransform(float time, StreamInstance& instance, bool)
{
    const auto& own = static_cast<LightInstance&>(instance);
    LightManager* lights = LightManager::Instance();
    if (const ra::LightInfo* present = lights ? lights->GetLight(own.light) : nullptr)
    {
        ra::LightInfo light = *present;
        ApplyLight(own.GetInfo(), time, light);
        lights->UpdateLight(own.light, light);
    }
}

void LightExecutor::SetTime(float time, StreamInstance& instance)
{
    auto& own = static_cast<LightInstance&>(instance);
    LightManager* lights = LightManager::Instance();
    if (own.light || !lights)
    {
        return UpdateTransform(time, instance, false);
    }
    // A new light can't be changed until the manager has taken it in, so it comes with its values.
    ra::LightInfo light;
    light.name = KeyOf(own.GetInfo().GetName());
    light.type = ra::LightInfo::Point;
    light.colour = {0, 0, 0, 1};
    ApplyLight(own.GetInfo(), time, light);
    own.light = lights->AddLight(light);
}
}
