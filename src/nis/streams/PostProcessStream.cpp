#include "nis/streams/PostProcessStream.h"

#include "kits/draw/Device.h"
#include "kits/vault/Chunky.h"
#include "nis/streams/StreamChunks.h"

namespace NIS
{
namespace
{
constexpr uint32_t PostFolder = dbChannel("POST"), PostInfoFolder = dbChannel("PstI");
constexpr ChannelName OldPostChannels[] = {{0, "Sepia", EventKind::CurveKey}};

void SetSepia(float amount)
{
    static const Dictionary::Key variable = KeyOf("postprocess_sepia");
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetGlobalVariable(variable, sp::ParamFloat, &amount);
    }
}
}

PostProcessStreamInfo::PostProcessStreamInfo() : InfoOf(1)
{
    SetSlot(Sepia, ControllerTable::NewCurve("Sepia", 0, 1));
}

void PostProcessInstance::Reset()
{
    SetSepia(0);
}

void PostProcessStreamFactory::Write(Chunky& out, const PostProcessStream& stream) const
{
    out.WriteFolderChunk(PostFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(PostInfoFolder, PartVersion);
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> PostProcessStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(PostFolder, StreamVersion).GetVersion();
    auto stream = std::make_unique<PostProcessStream>(ReadStreamId(in));
    PostProcessStreamInfo& info = stream->GetInfo();
    if (version >= StreamVersion)
    {
        in.ReadFolderChunk(PostInfoFolder, PartVersion);
        LoadControllers(in, info, 0, 1);
        in.PopChunk();
    }
    else
    {
        ChannelList list;
        LoadChannelList(in, OldPostChannels, list);
        BindCurveChannel(list, 0, 0, info.GetSlot(info.Sepia));
    }
    in.PopChunk();
    return stream;
}

void PostProcessExecutor::SetTime(float time, StreamInstance& instance)
{
    if (const auto* sepia =
            instance.GetStream().GetInfo().GetSlot<FloatController>(PostProcessStreamInfo::Sepia))
    {
        SetSepia(sepia->Evaluate(time));
    }
}
}
