#include "nis/streams/ActorStream.h"

#include <cstdlib>
#include <variant>

#include "kits/calc/Text.h"
#include "nis/curves/Reading.h"
#include "nis/streams/StreamChunks.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/blueprint/AnimatorBlueprint.h"
#include "simvis/dispatch/AnimatorDispatch.h"

namespace NIS
{
namespace
{
constexpr uint32_t ActorFolder = dbChannel("ACTR"), ActorInfoFolder = dbChannel("ActI"),
                   RemainFolder = dbChannel("AREM");
constexpr uint32_t RemainWithElementVersion = 1001;
constexpr ChannelName OldActorChannels[] = {
    {0, "Translate", EventKind::CurveKey}, {1, "Rotation", EventKind::CurveKey},
    {2, "Animation", EventKind::AnimCmd},  {3, "Visibility", EventKind::Bool},
    {4, "Extra", EventKind::KeyValue},     {5, "Custom Animation", EventKind::Animation}};

using ActorParameter = std::variant<std::monostate, std::string*, bool*, int32_t*>;

ActorParameter FindActorParameter(ActorStreamInfo& info, const char* name)
{
    RemainInfo& remain = info.remainInfo;
    const std::pair<const char*, ActorParameter> parameters[] = {{"blueprint", &info.blueprint},
                                                                 {"remain", &info.remain},
                                                                 {"snap", &info.snap},
                                                                 {"ebpname", &remain.ebpName},
                                                                 {"playerindex", &remain.playerIndex},
                                                                 {"squadname", &remain.squadName},
                                                                 {"egroup", &remain.eGroupName},
                                                                 {"element", &remain.element},
                                                                 {"squadleader", &remain.squadLeader},
                                                                 {"elementleader", &remain.elementLeader}};
    for (const auto& [known, field] : parameters)
    {
        if (StrEqualNoCase(known, name))
        {
            return field;
        }
    }
    return {};
}

void WriteRemainInfo(Chunky& out, const RemainInfo& remain)
{
    out.WriteFolderChunk(RemainFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, RemainWithElementVersion);
    out.WriteString(remain.ebpName);
    out.WriteString(remain.squadName);
    out.WriteString(remain.eGroupName);
    out.WriteI32(remain.playerIndex);
    out.WriteI32(remain.element);
    out.WriteBool(remain.squadLeader);
    out.WriteBool(remain.elementLeader);
    out.PopChunk();
    out.PopChunk();
}

void ReadRemainInfo(Chunky& in, RemainInfo& remain)
{
    in.ReadFolderChunk(RemainFolder, PartVersion);
    const uint32_t version = in.ReadDataChunk(DataChunkId, RemainWithElementVersion).GetVersion();
    remain.ebpName = ReadText(in);
    remain.squadName = ReadText(in);
    remain.eGroupName = ReadText(in);
    remain.playerIndex = in.ReadI32();
    if (version >= RemainWithElementVersion)
    {
        remain.element = in.ReadI32();
        remain.squadLeader = in.ReadBool();
        remain.elementLeader = in.ReadBool();
    }
    in.PopChunk();
    in.PopChunk();
}

std::unique_ptr<Stream> LoadOldActor(Chunky& in, uint32_t version)
{
    in.ReadDataChunk(DataChunkId, PartVersion);
    auto stream = std::make_unique<ActorStream>(in.ReadU32());
    ActorStreamInfo& info = stream->GetInfo();
    in.ReadU32();
    info.blueprint = ReadText(in);
    info.SetName(ReadText(in));
    info.snap = in.ReadBool();
    info.remain = in.ReadBool();
    in.PopChunk();
    if (version == 1002)
    {
        in.ReadFolderChunk(dbChannel("REMN"), PartVersion);
        ReadRemainInfo(in, info.remainInfo);
        in.PopChunk();
    }

    ChannelList list;
    LoadChannelList(in, OldActorChannels, list);
    in.PopChunk();
    BindTransformChannels(list, *stream);
    for (uint32_t channel = info.Commands; channel < info.ChannelCount; ++channel)
    {
        BindEventChannel(list, int(channel) + 1, info.GetSlot(channel));
    }
    return stream;
}
}

ActorStreamInfo::ActorStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Transform, ControllerTable::NewTransform());
    SetSlot(Commands, ControllerTable::NewEvents("Animation", EventKind::AnimCmd));
    SetSlot(Visibility, ControllerTable::NewEvents("Visibility", EventKind::Bool));
    SetSlot(Extra, ControllerTable::NewEvents("Extra", EventKind::KeyValue));
    SetSlot(CustomAnimations, ControllerTable::NewEvents("Custom Animation", EventKind::Animation));
}

bool ActorStreamInfo::GetParameter(const char* name, std::string& value) const
{
    const ActorParameter field = FindActorParameter(const_cast<ActorStreamInfo&>(*this), name);
    if (const auto* text = std::get_if<std::string*>(&field))
    {
        value = **text;
    }
    else if (const auto* flag = std::get_if<bool*>(&field))
    {
        value = **flag ? "true" : "false";
    }
    else if (const auto* number = std::get_if<int32_t*>(&field))
    {
        value = std::to_string(**number);
    }
    return !std::holds_alternative<std::monostate>(field);
}

bool ActorStreamInfo::SetParameter(const char* name, const char* value)
{
    const ActorParameter field = FindActorParameter(*this, name);
    if (const auto* text = std::get_if<std::string*>(&field))
    {
        **text = value;
    }
    else if (const auto* flag = std::get_if<bool*>(&field))
    {
        **flag = StrEqualNoCase(value, "true");
    }
    else if (const auto* number = std::get_if<int32_t*>(&field))
    {
        **number = int32_t(std::strtol(value, nullptr, 10));
    }
    return !std::holds_alternative<std::monostate>(field);
}

bool ActorStreamInfo::IsValid() const
{
    return bool(FetchAnimatorBlueprint(blueprint.c_str()));
}

void ActorInstance::StopCustomAnimations()
{
    const AnimatorDispatch* dispatch = AnimatorDispatch::Get();
    if (const auto* model = dispatch ? dynamic_cast<AnimatorVisual*>(dispatch->GetVisual(visual)) : nullptr)
    {
        for (const ra::PlayStateHandle handle : customAnimations)
        {
            model->GetInstance().GetPlayList().StopPlayState(handle);
        }
    }
    customAnimations.clear();
}

void ActorInstance::Reset()
{
    StopCustomAnimations(); // they read the player's time, and the visual lasts until the next flush
    if (AnimatorDispatch* dispatch = AnimatorDispatch::Get())
    {
        dispatch->DestroyVisual(visual);
    }
    visual = 0;
    playedUntil = -1;
    nextCommand = 0;
    ramps.clear();
    hasCustomAnimations = false;
}

void ActorStreamFactory::Write(Chunky& out, const ActorStream& stream) const
{
    const ActorStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(ActorFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(ActorInfoFolder, StreamVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(info.GetName());
    out.WriteString(info.blueprint);
    out.WriteBool(info.remain);
    out.WriteBool(info.snap);
    out.PopChunk();
    WriteRemainInfo(out, info.remainInfo);
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> ActorStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(ActorFolder, StreamVersion).GetVersion();
    if (version < StreamVersion)
    {
        return LoadOldActor(in, version);
    }
    auto stream = std::make_unique<ActorStream>(ReadStreamId(in));
    ActorStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(ActorInfoFolder, StreamVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.SetName(ReadText(in));
    info.blueprint = ReadText(in);
    info.remain = in.ReadBool();
    info.snap = in.ReadBool();
    in.PopChunk();
    ReadRemainInfo(in, info.remainInfo);
    LoadPlacedRest(in, *stream);
    return stream;
}
}
