#include "nis/streams/CameraCutStream.h"

#include <limits>

#include "kits/vault/Chunky.h"
#include "nis/playback/Player.h"

namespace NIS
{
namespace
{
constexpr uint32_t CutFolder = dbChannel("CCUT"), CutInfoFolder = dbChannel("CutI");
constexpr ChannelName OldCutChannels[] = {{0, "CameraName", EventKind::CameraCut}};

void ApplyCuts(StreamInstance& instance, float from, float to)
{
    Player& player = instance.GetPlayer();
    instance.GetStream().GetInfo().ForEventsInWindow<EventCameraCut>(
        CameraCutStreamInfo::Cuts, from, to, player.GetFrameRate(),
        [&](const EventCameraCut& cut) { player.GetCamera().SetCutCameraName(cut.cameraName); });
}
}

CameraCutStreamInfo::CameraCutStreamInfo() : InfoOf(1)
{
    SetSlot(Cuts, ControllerTable::NewEvents("Camera", EventKind::CameraCut));
}

void CameraCutStreamFactory::Write(Chunky& out, const CameraCutStream& stream) const
{
    out.WriteFolderChunk(CutFolder, 2000);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(CutInfoFolder, 1000);
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> CameraCutStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(CutFolder, 2000).GetVersion();
    auto stream = std::make_unique<CameraCutStream>(ReadStreamId(in));
    CameraCutStreamInfo& info = stream->GetInfo();
    if (version >= 2000)
    {
        in.ReadFolderChunk(CutInfoFolder, 1000);
        info.SetSlot(info.Cuts, ControllerTable::Load<EventController>(in));
        in.PopChunk();
    }
    else
    {
        ChannelList list;
        LoadChannelList(in, OldCutChannels, list);
        BindEventChannel(list, 0, info.GetSlot(info.Cuts));
    }
    in.PopChunk();
    return stream;
}

void CameraCutExecutor::SetTime(float time, StreamInstance& instance)
{
    ApplyCuts(instance, std::numeric_limits<float>::lowest(), time);
}

void CameraCutExecutor::Update(const Step& step, StreamInstance& instance)
{
    if (step.newFrame)
    {
        ApplyCuts(instance, step.previousFrameTime, step.frameTime);
    }
}

void CameraCutExecutor::SkipToEnd(float, float to, StreamInstance& instance)
{
    SetTime(to, instance);
}
}
