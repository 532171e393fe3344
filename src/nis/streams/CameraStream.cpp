#include "nis/streams/CameraStream.h"

#include "nis/curves/PlacementControllers.h"
#include "nis/curves/Reading.h"
#include "nis/streams/StreamChunks.h"

namespace NIS
{
namespace
{
constexpr uint32_t CameraFolder = dbChannel("CMRA"), CameraInfoFolder = dbChannel("CamI");
constexpr uint32_t CameraConnectionsFolder = dbChannel("Conn");
constexpr float DefaultCubeBias = 0.01f;

struct CameraCurve
{
    const char* name;
    float lower, upper;
};

/// From CameraFov on.
constexpr CameraCurve CameraCurves[] = {{"FoV", 1, 180},
                                        {"Near Clip Plane", 0.00001f, 1000000},
                                        {"Far Clip Plane", 0.00001f, 1000000},
                                        {"Near Shadow Start", 0, 100},
                                        {"Near Shadow End", 0, 100},
                                        {"Far Shadow Start", 0, 400},
                                        {"Far Shadow End", 0, 400},
                                        {"Cube Shadow Depth Bias", 0, 100},
                                        {"Cube Shadow Normal Bias", 0, 100}};

std::unique_ptr<FloatController> NewCameraCurve(uint32_t channel, uint32_t id)
{
    const CameraCurve& curve = CameraCurves[channel - CameraFov];
    return ControllerTable::NewCurve(curve.name, curve.lower, curve.upper, id);
}

bool IsOptionalCameraChannel(int index)
{
    return index >= int(NearShadowStart) && index < int(CameraChannelCount);
}

/// The first channel that a chunk of that version doesn't know.
uint32_t GetCameraChannelsOf(uint32_t version)
{
    if (version < 2000)
    {
        return NearShadowStart;
    }
    return version == 2000 ? CubeShadowDepthBias : CameraChannelCount;
}

void LoadCameraStreamInfo(Chunky& in, CameraStreamInfo& info)
{
    const uint32_t stored = GetCameraChannelsOf(in.ReadFolderChunk(CameraInfoFolder, 2001).GetVersion());
    const uint32_t flagged = GetCameraChannelsOf(in.ReadDataChunk(DataChunkId, 2001).GetVersion());
    info.SetName(ReadText(in));
    bool isThere[CameraChannelCount] = {true, true, true, true};
    for (uint32_t channel = NearShadowStart; channel < flagged; ++channel)
    {
        isThere[channel] = in.ReadU8() == 1;
    }
    in.PopChunk();
    info.SetSlot(CameraTransform, ControllerTable::Load<TransformController>(in));
    for (uint32_t channel = CameraFov; channel < stored; ++channel)
    {
        if (isThere[channel])
        {
            info.SetSlot(channel, ControllerTable::Load<FloatController>(in));
        }
    }
    in.PopChunk();
}

// Files from before there were controllers ------------------------------------------------------------------

enum OldCameraKey
{
    OldCameraPosition,
    OldCameraRotation,
    OldCameraFov,
    OldCameraNear,
    OldCameraFar,
    OldCameraUnused
};

constexpr ChannelName OldCameraChannels[] = {{OldCameraPosition, "CameraTranslate", EventKind::CurveKey},
                                             {OldCameraRotation, "CameraRotation", EventKind::CurveKey},
                                             {OldCameraFov, "FieldOfView", EventKind::CurveKey},
                                             {OldCameraNear, "NearClipPlane", EventKind::CurveKey},
                                             {OldCameraFar, "FarClipPlane", EventKind::CurveKey}};

void AddOldClipKey(const ChannelList& list, OldCameraKey key, float distance)
{
    if (Channel* channel = list.Find(key, 0))
    {
        std::unique_ptr<EventCurveKey> event = EventCurveKey::Make(0);
        event->value = distance;
        channel->AddKey(std::move(event));
    }
}

void LoadOldCameraChannels(Chunky& in, uint32_t version, ChannelList& list)
{
    if (version > 1000)
    {
        LoadChannelList(in, OldCameraChannels, list);
    }
    else
    {
        for (const OldCameraKey key : {OldCameraPosition, OldCameraRotation, OldCameraUnused})
        {
            for (int component = 0; component < 3; ++component)
            {
                list.AddChannel(EventKind::CurveKey, key, component).Load(in);
            }
        }
        list.AddChannel(EventKind::CurveKey, OldCameraFov, 0).Load(in);
    }
    if (version == 1001)
    {
        AddOldClipKey(list, OldCameraNear, 1);
        AddOldClipKey(list, OldCameraFar, 3600);
    }
}

/// The stream that it looks at; 0 for none.
uint32_t FindAim(const StreamContainer& connections)
{
    for (const auto& map : connections.maps)
    {
        if (const auto aim = map.find(GetKeyDictionary().GetKey("aim"));
            aim != map.end() && !aim->second.empty())
        {
            return aim->second.front();
        }
    }
    return 0;
}

void BindOldCameraChannels(ChannelList& list, CameraStream& stream)
{
    if (const uint32_t aim = FindAim(*stream.GetChannelLists()))
    {
        stream.SetTransformController(ControllerTable::NewPRSController());
        stream.GetTransformController()->InitChannels();
        auto& lookAt = static_cast<LookAtController&>(stream.GetTransformController()->GetRotation());
        lookAt.target = aim;
        BindCurveChannel(list, OldCameraRotation, 2, lookAt.GetChild(0));
    }
    else
    {
        BindVectorChannels(list, OldCameraRotation, stream.GetTransformController()->GetRotation());
    }
    PositionController& position = stream.GetTransformController()->GetPosition();
    BindVectorChannels(list, OldCameraPosition, position);
    BindNoiseFunctions(list, position);
    BindCurveChannel(list, OldCameraFov, 0, stream.GetInfo().GetSlot(CameraFov));
    BindCurveChannel(list, OldCameraNear, 0, stream.GetInfo().GetSlot(CameraNear));
    BindCurveChannel(list, OldCameraFar, 0, stream.GetInfo().GetSlot(CameraFar));
}

std::unique_ptr<CameraStream> LoadLegacyCameraStream(Chunky& in, uint32_t version)
{
    const uint32_t dataVersion = in.ReadDataChunk(DataChunkId, 1001).GetVersion();
    auto stream = std::make_unique<CameraStream>(in.ReadU32());
    if (dataVersion < 1001)
    {
        in.ReadU32();
    }
    stream->GetInfo().SetName(ReadText(in));
    in.PopChunk();

    ChannelList list;
    LoadOldCameraChannels(in, version, list);
    if (in.ScanNextChunk(Chunky::FolderChunk, CameraConnectionsFolder))
    {
        in.ReadFolderChunk(CameraConnectionsFolder, 1000);
        stream->GetChannelLists()->Load(in);
        in.PopChunk();
    }
    if (version == 1003)
    {
        LoadFunctionList(in, OldCameraChannels, list);
    }
    BindOldCameraChannels(list, *stream);
    return stream;
}
}

CameraStreamInfo::CameraStreamInfo() : InfoOf(CameraChannelCount)
{
    SetSlot(CameraTransform, ControllerTable::NewTransform());
    for (const CameraChannel channel : {CameraFov, CameraNear, CameraFar})
    {
        SetSlot(channel, NewCameraCurve(channel, 0));
    }
}

bool CameraStreamInfo::SetController(uint32_t index, std::unique_ptr<Controller> controller)
{
    if (index == CameraFov && dynamic_cast<FloatController*>(controller.get()))
    {
        SetSlot(index, std::move(controller));
        return true;
    }
    if (index < CameraChannelCount)
    {
        dbTimeStampedTracefAux(index == CameraFov
                                   ? "Can't assign to this controller, it's the wrong type!"
                                   : "Controller assignment to this channel is not implemented yet!");
    }
    return false;
}

int CameraStreamInfo::CreateController(int index, uint32_t id)
{
    if (!IsOptionalCameraChannel(index) || GetSlot(index))
    {
        return CameraChannelCount;
    }
    std::unique_ptr<FloatController> curve = NewCameraCurve(index, id);
    if (index >= int(CubeShadowDepthBias))
    {
        curve->SetValue(DefaultCubeBias);
    }
    SetSlot(index, std::move(curve));
    return index;
}

int CameraStreamInfo::DetachController(int index)
{
    if (!IsOptionalCameraChannel(index) || !GetSlot(index))
    {
        return -1;
    }
    const int id = int(GetSlot(index)->GetId());
    SetSlot(index, nullptr);
    return id;
}

void CameraStreamFactory::Write(Chunky& out, const CameraStream& stream) const
{
    const CameraStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(CameraFolder, 2000);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(CameraInfoFolder, 2001);
    out.WriteDataChunk(DataChunkId, 2001);
    out.WriteString(info.GetName());
    for (uint32_t channel = NearShadowStart; channel < CameraChannelCount; ++channel)
    {
        out.WriteBool(info.GetSlot(channel) != nullptr);
    }
    out.PopChunk();
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> CameraStreamFactory::Load(Chunky& in) const
{
    std::unique_ptr<CameraStream> stream;
    if (const uint32_t version = in.ReadFolderChunk(CameraFolder, 2000).GetVersion(); version < 2000)
    {
        stream = LoadLegacyCameraStream(in, version);
    }
    else
    {
        stream = std::make_unique<CameraStream>(ReadStreamId(in));
        LoadCameraStreamInfo(in, stream->GetInfo());
        stream->GetChannelLists()->Load(in);
    }
    in.PopChunk();
    return stream;
}
}
