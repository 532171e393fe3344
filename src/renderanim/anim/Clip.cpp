#include "renderanim/anim/Clip.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dca/KeyText.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"

namespace
{
// By the kind of command.
constexpr uint32_t ClipCommandIds[] = {dbChannel("EVNT"), dbChannel("STAT"), dbChannel("VARI"),
                                       dbChannel("STAR"), dbChannel("STOP"), dbChannel("ACTP"),
                                       dbChannel("TART"), dbChannel("TARV")};
constexpr uint32_t ClipVersion = 2000;
constexpr uint32_t VariableWithFlagVersion = 2001, TrackWithNotesVersion = 2001, NotesVersion = 1000;
constexpr uint32_t ClipHeadId = dbChannel("HEAD");
constexpr uint32_t FastestClip = 1000; // frames a second

float ReadClipNumber(Chunky& in)
{
    const float value = in.ReadF32();
    if (!std::isfinite(value))
    {
        throw Chunky::Exception("a clip holds a value that is no number", Chunky::Exception::BadData);
    }
    return value;
}

Math::Matrix43f ReadClipTransform(Chunky& in)
{
    Math::Matrix43f transform;
    for (Math::Vector3f& row : transform.row)
    {
        row = {ReadClipNumber(in), ReadClipNumber(in), ReadClipNumber(in)};
    }
    return transform;
}

dca::Key ReadClipKey(Chunky& in)
{
    char name[1024];
    in.ReadString(name, sizeof name);
    return dca::GetKey(name);
}

std::unique_ptr<raclip::CmdBase> ReadCommandFields(Chunky& in, raclip::CmdBase::Kind kind, uint32_t version,
                                                   float time)
{
    using namespace raclip;
    if (kind == CmdBase::StopActionKind)
    {
        return std::make_unique<StopActionCmd>(time, in.ReadI32());
    }
    const dca::Key name = ReadClipKey(in);
    switch (kind)
    {
    case CmdBase::SetEventKind:
        return std::make_unique<SetEventCmd>(time, name);
    case CmdBase::SetStateKind:
        return std::make_unique<SetStateCmd>(time, name, ReadClipKey(in));
    case CmdBase::SetVariableKind:
    {
        const float value = ReadClipNumber(in);
        return std::make_unique<SetVariableCmd>(time, name, value,
                                                version < VariableWithFlagVersion || in.ReadBool());
    }
    case CmdBase::StartActionKind:
    {
        const uint8_t parameter = in.ReadU8();
        return std::make_unique<StartActionCmd>(time, name, parameter, in.ReadI32());
    }
    case CmdBase::SetActionParameterKind:
        return std::make_unique<SetActionParameterCmd>(time, name, ReadClipKey(in));
    case CmdBase::SetTargetTransformKind:
        return std::make_unique<SetTargetTransform>(time, name, ReadClipTransform(in));
    default:
        return std::make_unique<SetTargetVisual>(time, name, in.ReadU32());
    }
}

void WriteClipHead(Chunky& out, uint32_t version, size_t count)
{
    out.WriteDataChunk(ClipHeadId, version);
    out.WriteU32(uint32_t(count));
    out.PopChunk();
}

uint32_t ReadClipHead(Chunky& in, uint32_t version)
{
    in.ReadDataChunk(ClipHeadId, version);
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    return count;
}

void WriteClipTrack(Chunky& out, const ClipTrack& track)
{
    out.WriteFolderChunkName(dbChannel("STRM"), TrackWithNotesVersion, "Stream");
    out.WriteDataChunk(DataChunkId, ClipVersion);
    out.WriteU32(track.id);
    out.WriteString(track.name);
    out.PopChunk();

    out.WriteFolderChunkName(dbChannel("TRAN"), ClipVersion, "Transforms");
    WriteClipHead(out, ClipVersion, track.transforms.keys.size());
    out.WriteDataChunk(DataChunkId, ClipVersion);
    for (const TransformKeyList::Key& key : track.transforms.keys)
    {
        out.WriteF32(key.time);
        out.WriteArray(&key.transform.row[0].x, 12);
        out.WriteBool(key.interpolate);
    }
    out.PopChunk();
    out.PopChunk();

    out.WriteFolderChunkName(dbChannel("CMDS"), ClipVersion, "ClipCommands");
    WriteClipHead(out, ClipVersion, track.commands.size());
    for (const auto& command : track.commands)
    {
        command->Write(out);
    }
    out.PopChunk();

    out.WriteFolderChunk(dbChannel("AUXD"), NotesVersion);
    WriteClipHead(out, NotesVersion, track.notes.size());
    out.WriteDataChunk(DataChunkId, NotesVersion);
    for (const auto& [key, value] : track.notes)
    {
        out.WriteString(key);
        out.WriteString(value);
    }
    out.PopChunk();
    out.PopChunk();
    out.PopChunk();
}

// Lists grow as they are read, so a wrong count ends with the chunk.
void ReadClipTrack(Chunky& in, Clip& clip)
{
    const uint32_t version = in.ReadFolderChunk(dbChannel("STRM"), TrackWithNotesVersion).GetVersion();
    in.ReadDataChunk(DataChunkId, ClipVersion);
    ClipTrack& track = clip.AddTrack(in.ReadU32(), "");
    in.ReadString(track.name);
    in.PopChunk();

    in.ReadFolderChunk(dbChannel("TRAN"), ClipVersion);
    const uint32_t keyCount = ReadClipHead(in, ClipVersion);
    in.ReadDataChunk(DataChunkId, ClipVersion);
    for (uint32_t i = 0; i < keyCount; ++i)
    {
        track.transforms.keys.push_back({ReadClipNumber(in), ReadClipTransform(in), in.ReadBool()});
    }
    in.PopChunk();
    in.PopChunk();

    in.ReadFolderChunk(dbChannel("CMDS"), ClipVersion);
    ReadClipHead(in, ClipVersion);
    while (auto command = raclip::ReadCommand(in))
    {
        track.commands.push_back(std::move(command));
    }
    in.PopChunk();

    if (version >= TrackWithNotesVersion)
    {
        in.ReadFolderChunk(dbChannel("AUXD"), NotesVersion);
        const uint32_t noteCount = ReadClipHead(in, NotesVersion);
        in.ReadDataChunk(DataChunkId, NotesVersion);
        for (uint32_t i = 0; i < noteCount; ++i)
        {
            auto& [key, value] = track.notes.emplace_back();
            in.ReadString(key);
            in.ReadString(value);
        }
        in.PopChunk();
        in.PopChunk();
    }
    in.PopChunk();
}
}

namespace raclip
{
void CmdBase::Write(Chunky& out) const
{
    out.WriteDataChunk(ClipCommandIds[GetKind()],
                       GetKind() == SetVariableKind ? VariableWithFlagVersion : ClipVersion);
    out.WriteF32(mTime);
    out.WriteU32(0);
    WriteFields(out);
    out.PopChunk();
}

void SetEventCmd::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, event);
}

void SetStateCmd::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, state);
    dca::WriteKey(out, value);
}

void SetVariableCmd::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, variable);
    out.WriteF32(value);
    out.WriteBool(interpolate);
}

void StartActionCmd::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, action);
    out.WriteU8(parameter);
    out.WriteI32(actionIndex);
}

void StopActionCmd::WriteFields(Chunky& out) const
{
    out.WriteI32(actionIndex);
}

void SetActionParameterCmd::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, parameter);
    dca::WriteKey(out, value);
}

void SetTargetTransform::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, target);
    out.WriteArray(&transform.row[0].x, 12);
}

void SetTargetVisual::WriteFields(Chunky& out) const
{
    dca::WriteKey(out, target);
    out.WriteU32(targetNumber);
}

std::unique_ptr<CmdBase> ReadCommand(Chunky& in)
{
    Chunky::ChunkHeader next;
    if (!in.PeekNextChunk(next))
    {
        return nullptr;
    }
    const auto id = std::ranges::find(ClipCommandIds, next.GetID());
    if (id == std::end(ClipCommandIds))
    {
        return nullptr;
    }
    in.ReadDataChunk(*id, VariableWithFlagVersion);
    const float time = ReadClipNumber(in);
    in.ReadU32();
    auto command = ReadCommandFields(in, CmdBase::Kind(id - ClipCommandIds), next.GetVersion(), time);
    in.PopChunk();
    return command;
}
}

void TransformKeyList::SetKey(float time, const Math::Matrix43f& transform, bool interpolate)
{
    if (keys.empty() || keys.back().time != time)
    {
        keys.emplace_back();
    }
    keys.back() = {time, transform, interpolate};
}

float TransformKeyList::GetFirstTime() const
{
    return keys.empty() ? std::numeric_limits<float>::max() : keys.front().time;
}

void ClipTrack::Clear()
{
    transforms.keys.clear();
    commands.clear();
}

ClipTrack& ClipList::AddTrack(uint32_t id, std::string name)
{
    ClipTrack& track = *tracks.emplace_back(std::make_unique<ClipTrack>());
    track.id = id;
    track.name = std::move(name);
    return track;
}

bool ClipFile::Save(const std::string& path, const Clip& clip)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, 2);
    if (!stream)
    {
        return false;
    }
    try
    {
        Chunky out(*stream);
        out.WriteFolderChunkName(dbChannel("NMOT"), ClipVersion, "RenderModelClip");
        out.WriteDataChunk(ClipHeadId, ClipVersion);
        out.WriteU32(clip.framesPerSecond);
        out.WriteU32(uint32_t(clip.tracks.size()));
        out.PopChunk();
        for (const auto& track : clip.tracks)
        {
            WriteClipTrack(out, *track);
        }
        out.PopChunk();
    }
    catch (const fs::StreamException&)
    {
        return false;
    }
    return stream->Close();
}

std::unique_ptr<Clip> ClipFile::Load(const std::string& path)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, 1);
    if (!stream)
    {
        return nullptr;
    }
    try
    {
        Chunky in(*stream);
        auto clip = std::make_unique<Clip>();
        in.ReadFolderChunk(dbChannel("NMOT"), ClipVersion);
        in.ReadDataChunk(ClipHeadId, ClipVersion);
        clip->framesPerSecond = in.ReadU32();
        const uint32_t trackCount = in.ReadU32();
        in.PopChunk();
        if (clip->framesPerSecond == 0 || clip->framesPerSecond > FastestClip)
        {
            throw Chunky::Exception("its frame rate is out of range", Chunky::Exception::BadData);
        }
        for (uint32_t i = 0; i < trackCount; ++i)
        {
            ReadClipTrack(in, *clip);
        }
        return clip;
    }
    catch (const fs::StreamException& error)
    {
        dbWarningfAux(dbChannel("NIS"), "Clip '%s' can't be read: %s", path.c_str(), error.what());
        return nullptr;
    }
}
