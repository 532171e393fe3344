#include "nis/streams/LocatorStream.h"

#include "nis/curves/Reading.h"
#include "nis/streams/StreamChunks.h"

namespace NIS
{
namespace
{
constexpr uint32_t LocatorFolder = dbChannel("LCAT"), LocatorInfoFolder = dbChannel("LocI");
constexpr ChannelName OldLocatorChannels[] = {{0, "Translate", EventKind::CurveKey},
                                              {1, "Rotation", EventKind::CurveKey}};

std::unique_ptr<Stream> LoadOldLocator(Chunky& in, uint32_t version)
{
    in.ReadDataChunk(DataChunkId, PartVersion);
    auto stream = std::make_unique<LocatorStream>(in.ReadU32());
    stream->GetInfo().SetName(ReadText(in));
    in.PopChunk();

    ChannelList list;
    LoadChannelList(in, OldLocatorChannels, list);
    if (constexpr uint32_t connections = dbChannel("Conn");
        in.ScanNextChunk(Chunky::FolderChunk, connections))
    {
        in.ReadFolderChunk(connections, PartVersion);
        stream->GetChannelLists()->Load(in);
        in.PopChunk();
    }
    if (version > 1000)
    {
        LoadFunctionList(in, OldLocatorChannels, list);
    }
    in.PopChunk();
    BindTransformChannels(list, *stream);
    BindNoiseFunctions(list, stream->GetTransformController()->GetPosition());
    return stream;
}
}

LocatorStreamInfo::LocatorStreamInfo() : InfoOf(1)
{
    SetSlot(0, ControllerTable::NewTransform());
}

void LocatorStreamFactory::Write(Chunky& out, const LocatorStream& stream) const
{
    out.WriteFolderChunk(LocatorFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(LocatorInfoFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(stream.GetInfo().GetName());
    out.PopChunk();
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> LocatorStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(LocatorFolder, StreamVersion).GetVersion();
    if (version < StreamVersion)
    {
        return LoadOldLocator(in, version);
    }
    auto stream = std::make_unique<LocatorStream>(ReadStreamId(in));
    in.ReadFolderChunk(LocatorInfoFolder, PartVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    stream->GetInfo().SetName(ReadText(in));
    in.PopChunk();
    LoadPlacedRest(in, *stream);
    return stream;
}
}
