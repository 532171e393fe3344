#include "nis/playback/Cinematic.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/vault/FilePath.h"
#include "nis/curves/Reading.h"

bool StreamManager::Register(std::unique_ptr<NIS::StreamFactory> factory)
{
    return factory && mFactories.try_emplace(factory->GetKind(), std::move(factory)).second;
}

const NIS::StreamFactory* StreamManager::Find(NIS::StreamKind kind) const
{
    const auto found = mFactories.find(kind);
    return found == mFactories.end() ? nullptr : found->second.get();
}

namespace NIS
{
namespace
{
constexpr uint32_t FileFolder = dbChannel("NIS "), StreamsFolder = dbChannel("STRM");
constexpr uint32_t KindFolder = dbChannel("TYPE"), SquadChunk = dbChannel("INFO");
constexpr uint32_t SquadFolders[] = {dbChannel("SQAD"), dbChannel("SQRD"), dbChannel("SQFO")}; // nested

// Within these a float still tells one frame from the next.
constexpr uint32_t HighestFrameRate = 1000;
constexpr float FarthestTime = 4096; // seconds

[[noreturn]] void RefuseCinematic(const std::string& reason)
{
    throw Chunky::Exception(reason, Chunky::Exception::BadData);
}

void ReadHeader(Chunky& in, Cinematic& cinematic)
{
    const uint32_t version = in.ReadDataChunk(DataChunkId, 1003).GetVersion();
    cinematic.framesPerSecond = in.ReadU32();
    if (version >= 1001)
    {
        cinematic.rateValue = in.ReadF32();
    }
    if (version >= 1002)
    {
        cinematic.startTime = in.ReadF32();
        cinematic.endTime = in.ReadF32();
    }
    cinematic.soundAttachFlag = version >= 1003 && in.ReadBool();
    in.PopChunk();

    if (cinematic.framesPerSecond == 0 || cinematic.framesPerSecond > HighestFrameRate)
    {
        RefuseCinematic(Fault::Format("a frame rate of %u can't be played", cinematic.framesPerSecond));
    }
    if (!(-FarthestTime <= cinematic.startTime && cinematic.startTime <= cinematic.endTime &&
          0 <= cinematic.endTime && cinematic.endTime <= FarthestTime))
    {
        RefuseCinematic(
            Fault::Format("the time from %g to %g can't be played", cinematic.startTime, cinematic.endTime));
    }
}

void ReadKind(Chunky& in, const StreamManager& factories, Cinematic& cinematic)
{
    in.ReadFolderChunk(KindFolder, 1000);
    in.ReadDataChunk(DataChunkId, 1000);
    const StreamFactory* factory = factories.Find(GetKeyDictionary().GetKey(ReadText<512>(in)));
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    if (count > in.GetRemaining())
    {
        RefuseCinematic("there are fewer streams than it says");
    }
    for (uint32_t i = 0; factory && i < count; ++i)
    {
        cinematic.AddStream(factory->Load(in));
    }
    in.PopChunk();
}

void ReadSquads(Chunky& in, std::vector<SquadRecord>& squads)
{
    for (const uint32_t folder : SquadFolders)
    {
        in.ReadFolderChunk(folder, 1000);
    }
    for (Chunky::ChunkHeader next; in.PeekNextChunk(next);)
    {
        if (next.GetID() == SquadChunk)
        {
            in.ReadDataChunk(SquadChunk, 1000);
            squads.push_back({ReadText(in), ReadText(in), ReadText(in), in.ReadU32()});
            in.PopChunk();
        }
    }
    for (size_t i = 0; i < std::size(SquadFolders); ++i)
    {
        in.PopChunk();
    }
}

void WriteSquads(Chunky& out, const std::vector<SquadRecord>& squads)
{
    for (const uint32_t folder : SquadFolders)
    {
        out.WriteFolderChunk(folder, 1000);
    }
    for (const SquadRecord& squad : squads)
    {
        out.WriteDataChunk(SquadChunk, 1000);
        out.WriteString(squad.name);
        out.WriteString(squad.squadType);
        out.WriteString(squad.sGroupName);
        out.WriteU32(squad.playerIndex);
        out.PopChunk();
    }
    for (size_t i = 0; i < std::size(SquadFolders); ++i)
    {
        out.PopChunk();
    }
}

void WriteKind(Chunky& out, const Cinematic::KindGroup& group, const StreamManager& factories)
{
    const char* name = GetKeyDictionary().GetString(group.kind);
    const StreamFactory* factory = factories.Find(group.kind);
    if (!factory)
    {
        RefuseCinematic(Fault::Format("streams of the kind '%s' can't be written", name));
    }
    out.WriteFolderChunk(KindFolder, 1000);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteString(name);
    out.WriteU32(uint32_t(group.streams.size()));
    out.PopChunk();
    for (const Stream* stream : group.streams)
    {
        factory->Save(out, *stream);
    }
    out.PopChunk();
}
}

void Cinematic::AddStream(std::unique_ptr<Stream> stream)
{
    if (!stream)
    {
        return;
    }
    auto group = std::ranges::find(mKindGroups, stream->GetKind(), &KindGroup::kind);
    if (group == mKindGroups.end())
    {
        group = mKindGroups.insert(group, {stream->GetKind(), {}});
    }
    group->streams.push_back(stream.get());
    mStreamsById[stream->GetId()] = stream.get();
    mNextStreamId = mStreamsById.rbegin()->first + 1;
    mStreams.push_back(std::move(stream));
}

std::span<Stream* const> Cinematic::GetStreams(StreamKind kind) const
{
    const auto group = std::ranges::find(mKindGroups, kind, &KindGroup::kind);
    return group == mKindGroups.end() ? std::span<Stream* const>() : group->streams;
}

const Stream* Cinematic::FindStream(uint32_t id) const
{
    const auto found = mStreamsById.find(id);
    return found == mStreamsById.end() ? nullptr : found->second;
}

const Stream* Cinematic::FindStreamByName(StreamKind kind, std::string_view name) const
{
    for (const Stream* stream : GetStreams(kind))
    {
        if (!name.empty() && StrEqualNoCase(name, stream->GetInfo().GetName()))
        {
            return stream;
        }
    }
    return nullptr;
}

const TransformController* Cinematic::FindTransformController(uint32_t streamId) const
{
    const Stream* stream = FindStream(streamId);
    return stream ? stream->GetTransformController() : nullptr;
}

void Cinematic::PreloadStreams() const
{
    for (const KindGroup& group : mKindGroups)
    {
        for (const Stream* stream : group.streams)
        {
            stream->IsValid();
        }
    }
}

std::unique_ptr<Cinematic> ReadCinematic(Chunky& in, const StreamManager& factories)
{
    auto cinematic = std::make_unique<Cinematic>();
    in.SetVersionRule(Chunky::AcceptNewer); // each reader goes by the version that it finds
    const uint32_t version = in.ReadFolderChunk(FileFolder, 1001).GetVersion();
    ReadHeader(in, *cinematic);
    in.ReadFolderChunk(StreamsFolder, 1000);
    while (in.ScanNextChunk(Chunky::FolderChunk, KindFolder))
    {
        ReadKind(in, factories, *cinematic);
    }
    in.PopChunk();
    if (version >= 1001)
    {
        ReadSquads(in, cinematic->squadRecords);
    }
    in.PopChunk();
    return cinematic;
}

void WriteCinematic(Chunky& out, const Cinematic& cinematic, const StreamManager& factories)
{
    out.WriteFolderChunk(FileFolder, 1001);
    out.WriteDataChunk(DataChunkId, 1003);
    out.WriteU32(cinematic.framesPerSecond);
    out.WriteF32(cinematic.rateValue);
    out.WriteF32(cinematic.startTime);
    out.WriteF32(cinematic.endTime);
    out.WriteBool(cinematic.soundAttachFlag);
    out.PopChunk();
    out.WriteFolderChunk(StreamsFolder, 1000);
    for (const Cinematic::KindGroup& group : cinematic.GetKindGroups())
    {
        WriteKind(out, group, factories);
    }
    out.PopChunk();
    WriteSquads(out, cinematic.squadRecords);
    out.PopChunk();
}

std::unique_ptr<Cinematic> LoadCinematic(const std::string& path, const StreamManager& factories)
{
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamRead);
    if (!file)
    {
        return nullptr;
    }
    try
    {
        Chunky in(*file);
        return ReadCinematic(in, factories);
    }
    catch (const Chunky::Exception& error)
    {
        dbTimeStampedTracefAux("Caught Chunky::Exception: %s while trying to open %s", error.what(), path);
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("Caught std::exception: %s while trying to open %s", error.what(), path);
    }
    return nullptr;
}
}
