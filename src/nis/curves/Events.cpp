#include "nis/curves/Events.h"

#include "kits/vault/Path.h"
#include "nis/curves/ANQData.h"
#include "nis/curves/CommandList.h"
#include "nis/curves/Reading.h"
#include "renderanim/anim/Clip.h"
#include "renderanim/model/RenderModel.h"

namespace NIS
{
namespace
{
/// An event is a folder whose first chunk begins with the event's time.
struct EventFormat
{
    const char* folder;
    uint32_t folderVersion, dataVersion;
    const char* data = "DATA";
};

constexpr EventFormat AnimCmdFormat{"ANIM", 2000, 2000, "HEAD"}, CutFormat{"CAMC", 2000, 2001},
    CurveKeyFormat{"CKEY", 2000, 2000}, BoolFormat{"BOOL", 2000, 2000}, FadeFormat{"CAMF", 2000, 2001},
    TriggerFormat{"TRIG", 2000, 2003}, SoundFormat{"SOND", 2000, 2001},
    DialogueFormat{"DIAL", 1000, 1000, "DIAL"}, SimTriggerFormat{"STrg", 1000, 1000},
    KeyValueFormat{"KVAL", 2000, 2000}, CardFormat{"CARD", 2000, 2001}, PointFormat{"PTrg", 1000, 1000},
    VeskFormat{"Vesk", 1000, 1000}, ExplosionFormat{"Expl", 1001, 1001}, AnimationFormat{"MOTN", 2000, 2001},
    AmbientFormat{"AMBN", 2000, 2000}, MovieFormat{"MOVI", 1000, 1000}, FogFormat{"EFOG", 1000, 1000};

constexpr uint32_t CardsFolder = dbChannel("CRDS"), CardFolder = dbChannel("CARD");
constexpr size_t PathSize = 260, LongNameSize = 513;

struct StoredVersions
{
    uint32_t folder, data;
};

// Both leave the folder and the data chunk open.

void BeginWriting(Chunky& out, const EventFormat& format, const Event& event)
{
    out.WriteFolderChunk(dbChannel(format.folder), format.folderVersion);
    out.WriteDataChunk(dbChannel(format.data), format.dataVersion);
    out.WriteF32(event.time);
}

StoredVersions BeginReading(Chunky& in, const EventFormat& format, Event& event)
{
    const StoredVersions versions{
        in.ReadFolderChunk(dbChannel(format.folder), format.folderVersion).GetVersion(),
        in.ReadDataChunk(dbChannel(format.data), format.dataVersion).GetVersion()};
    event.time = ReadFinite(in);
    return versions;
}

void CloseBoth(Chunky& chunks)
{
    chunks.PopChunk();
    chunks.PopChunk();
}

void WritePair(Chunky& out, const Math::Vector2f& pair)
{
    out.WriteF32(pair.x);
    out.WriteF32(pair.y);
}

Math::Vector2f ReadPair(Chunky& in)
{
    return {ReadFinite(in), ReadFinite(in)};
}

/// Of older versions, which had two more numbers.
void DropPair(Chunky& in)
{
    in.ReadF32();
    in.ReadF32();
}

void CloseWithCommands(Chunky& out, const CommandList& commands)
{
    out.PopChunk();
    WriteCommandList(commands, out);
    out.PopChunk();
}

void CloseReadingCommands(Chunky& in, CommandList& commands)
{
    in.PopChunk();
    ReadCommandList(commands, in);
    in.PopChunk();
}

void WriteCard(Chunky& out, const CameraCard& card)
{
    out.WriteFolderChunk(CardFolder, 1000);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteString(card.texture);
    WritePair(out, card.position);
    WritePair(out, card.size);
    out.WriteF32(card.startAlpha);
    out.WriteF32(card.endAlpha);
    out.WriteF32(card.fadeTime);
    out.WriteU8(card.cardFlag);
    CloseBoth(out);
}

CameraCard ReadCard(Chunky& in)
{
    in.ReadFolderChunk(CardFolder, 1000);
    in.ReadDataChunk(DataChunkId, 1000);
    const CameraCard card{ReadText<LongNameSize>(in),
                          ReadPair(in),
                          ReadPair(in),
                          ReadFinite(in),
                          ReadFinite(in),
                          ReadFinite(in),
                          in.ReadU8()};
    CloseBoth(in);
    return card;
}

void WriteGradient(Chunky& out, const std::vector<EventFog::Stop>& stops)
{
    out.WriteU32(uint32_t(stops.size()));
    for (const EventFog::Stop& stop : stops)
    {
        out.WriteF32(stop.position);
        out.WriteU32(stop.colour);
    }
}

std::vector<EventFog::Stop> ReadGradient(Chunky& in)
{
    std::vector<EventFog::Stop> stops(in.ReadCount(8));
    for (EventFog::Stop& stop : stops)
    {
        stop = {ReadFinite(in), in.ReadU32()};
    }
    return stops;
}
}

EventAnimCmd::EventAnimCmd() = default;
EventAnimCmd::~EventAnimCmd() = default;

EventAnimCmd& EventAnimCmd::operator=(const EventAnimCmd& other)
{
    command = other.command ? other.command->Clone() : nullptr;
    return *this;
}

void EventAnimCmd::Save(Chunky& out) const
{
    BeginWriting(out, AnimCmdFormat, *this);
    out.PopChunk();
    if (command)
    {
        command->Write(out);
    }
    out.PopChunk();
}

void EventAnimCmd::Read(Chunky& in)
{
    BeginReading(in, AnimCmdFormat, *this);
    in.PopChunk();
    command = raclip::ReadCommand(in);
    in.PopChunk();
}

void EventCameraCut::Save(Chunky& out) const
{
    BeginWriting(out, CutFormat, *this);
    out.WriteString(cameraName);
    CloseBoth(out);
}

void EventCameraCut::Read(Chunky& in)
{
    if (BeginReading(in, CutFormat, *this).data > 2000)
    {
        in.ReadString(cameraName);
    }
    CloseBoth(in);
}

void EventCurveKey::Save(Chunky& out) const
{
    BeginWriting(out, CurveKeyFormat, *this);
    out.WriteF32(value);
    WritePair(out, inTangent);
    WritePair(out, outTangent);
    out.WriteU8(keyFlag);
    out.WriteU32(inMode);
    out.WriteU32(outMode);
    CloseBoth(out);
}

void EventCurveKey::Read(Chunky& in)
{
    BeginReading(in, CurveKeyFormat, *this);
    value = ReadFinite(in);
    inTangent = ReadPair(in);
    outTangent = ReadPair(in);
    keyFlag = in.ReadU8();
    inMode = in.ReadU32();
    outMode = in.ReadU32();
    CloseBoth(in);
}

void EventBool::Save(Chunky& out) const
{
    BeginWriting(out, BoolFormat, *this);
    out.WriteBool(value);
    CloseBoth(out);
}

void EventBool::Read(Chunky& in)
{
    BeginReading(in, BoolFormat, *this);
    value = in.ReadBool();
    CloseBoth(in);
}

void EventCameraFade::Save(Chunky& out) const
{
    BeginWriting(out, FadeFormat, *this);
    out.WriteU32(colour);
    out.WriteF32(duration);
    CloseBoth(out);
}

void EventCameraFade::Read(Chunky& in)
{
    const uint32_t version = BeginReading(in, FadeFormat, *this).data;
    colour = in.ReadU32();
    if (version == 2000)
    {
        DropPair(in);
    }
    duration = ReadFinite(in);
    CloseBoth(in);
}

void EventTrigger::Save(Chunky& out) const
{
    BeginWriting(out, TriggerFormat, *this);
    out.WriteI32(effectSlot);
    out.WriteBool(follow);
    out.WriteF32(scale);
    out.WriteF32(advanceTime);
    out.WriteF32(alpha);
    CloseBoth(out);
}

void EventTrigger::Read(Chunky& in)
{
    const uint32_t version = BeginReading(in, TriggerFormat, *this).data;
    effectSlot = in.ReadI32();
    follow = in.ReadBool();
    scale = version > 2000 ? ReadFinite(in) : scale;
    advanceTime = version > 2001 ? ReadFinite(in) : advanceTime;
    alpha = version > 2002 ? ReadFinite(in) : alpha;
    CloseBoth(in);
}

void EventSound::Save(Chunky& out) const
{
    BeginWriting(out, SoundFormat, *this);
    out.WriteString(soundName);
    out.WriteBool(orphanFlag);
    CloseBoth(out);
}

void EventSound::Read(Chunky& in)
{
    const uint32_t version = BeginReading(in, SoundFormat, *this).data;
    soundName = ReadText<PathSize>(in);
    fs::SetExtension(soundName, "");
    orphanFlag = version > 2000 && in.ReadBool();
    CloseBoth(in);
}

void EventDialogue::Save(Chunky& out) const
{
    BeginWriting(out, DialogueFormat, *this);
    CloseBoth(out);
}

void EventSimTrigger::Save(Chunky& out) const
{
    BeginWriting(out, SimTriggerFormat, *this);
    out.WriteString(groupName);
    CloseWithCommands(out, commands);
}

void EventSimTrigger::Read(Chunky& in)
{
    BeginReading(in, SimTriggerFormat, *this);
    in.ReadString(groupName);
    CloseReadingCommands(in, commands);
}

void EventKeyValue::Save(Chunky& out) const
{
    BeginWriting(out, KeyValueFormat, *this);
    out.WriteString(GetKeyDictionary().GetString(key));
    out.WriteString(GetKeyDictionary().GetString(value));
    CloseBoth(out);
}

void EventKeyValue::Read(Chunky& in)
{
    BeginReading(in, KeyValueFormat, *this);
    key = GetKeyDictionary().GetKey(ReadText(in));
    value = GetKeyDictionary().GetKey(ReadText(in));
    CloseBoth(in);
}

void EventCameraCard::Save(Chunky& out) const
{
    BeginWriting(out, CardFormat, *this);
    out.WriteU32(uint32_t(cards.size()));
    out.PopChunk();
    out.WriteFolderChunk(CardsFolder, 1000);
    for (const CameraCard& card : cards)
    {
        WriteCard(out, card);
    }
    CloseBoth(out);
}

void EventCameraCard::Read(Chunky& in)
{
    BeginReading(in, CardFormat, *this);
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    in.ReadFolderChunk(CardsFolder, 1000);
    while (cards.size() < count)
    {
        cards.push_back(ReadCard(in));
    }
    CloseBoth(in);
}

void EventSimPointTrigger::Save(Chunky& out) const
{
    BeginWriting(out, PointFormat, *this);
    out.WriteString(locatorName);
    CloseWithCommands(out, commands);
}

void EventSimPointTrigger::Read(Chunky& in)
{
    BeginReading(in, PointFormat, *this);
    in.ReadString(locatorName);
    CloseReadingCommands(in, commands);
}

void EventVesk::Save(Chunky& out) const
{
    BeginWriting(out, VeskFormat, *this);
    out.WriteString(scriptName);
    CloseBoth(out);
}

void EventVesk::Read(Chunky& in)
{
    BeginReading(in, VeskFormat, *this);
    in.ReadString(scriptName);
    CloseBoth(in);
}

void EventExplosion::Save(Chunky& out) const
{
    BeginWriting(out, ExplosionFormat, *this);
    out.WriteString(locatorName);
    out.WriteF32(radius);
    CloseWithCommands(out, commands);
}

void EventExplosion::Read(Chunky& in)
{
    const StoredVersions versions = BeginReading(in, ExplosionFormat, *this);
    in.ReadString(locatorName);
    radius = ReadFinite(in);
    if (versions.data <= 1000)
    {
        DropPair(in);
    }
    if (versions.folder > 1000)
    {
        return CloseReadingCommands(in, commands);
    }
    CloseBoth(in);
}

struct FollowedModel::Follower final : ra::RenderModel::Listener
{
    ~Follower() { Follow({}); }

    void Follow(Inv::ResourceRef next)
    {
        if (auto* old = model.Data<ra::RenderModel>())
        {
            old->RemoveListener(this);
        }
        model = std::move(next);
        if (auto* followed = model.Data<ra::RenderModel>())
        {
            followed->AddListener(this);
        }
    }

    // The model has passed its listeners on by itself.
    void OnModelReplaced(const Inv::ResourceRef& replacement) override { model = replacement; }

    Inv::ResourceRef model;
};

FollowedModel::FollowedModel() : mFollower(std::make_unique<Follower>()) {}
FollowedModel::~FollowedModel() = default;

FollowedModel::FollowedModel(const FollowedModel& other) : FollowedModel()
{
    *this = other;
}

FollowedModel& FollowedModel::operator=(const FollowedModel& other)
{
    mFollower->Follow(other.Get());
    return *this;
}

bool FollowedModel::Fetch(const std::string& fileName)
{
    mFollower->Follow(FetchAnimationFile(fileName));
    return bool(Get());
}

const Inv::ResourceRef& FollowedModel::Get() const
{
    return mFollower->model;
}

void EventAnimation::Save(Chunky& out) const
{
    BeginWriting(out, AnimationFormat, *this);
    out.WriteString(Dictionary::Instance().GetString(animation));
    out.WriteI32(mode);
    out.WriteString(fileName);
    out.WriteF32(blendIn);
    out.WriteF32(blendOut);
    CloseBoth(out);
}

void EventAnimation::Read(Chunky& in)
{
    const uint32_t version = BeginReading(in, AnimationFormat, *this).data;
    animation = KeyOf(ReadText(in));
    mode = in.ReadI32();
    if (version > 2000)
    {
        InvUtil::TranslateResourceName(fileName, ReadText<PathSize>(in).c_str());
        blendIn = ReadFinite(in);
        blendOut = ReadFinite(in);
    }
    CloseBoth(in);
    if (!resource.Fetch(fileName))
    {
        dbTimeStampedTracefAux("NIS unable to load %s", fileName);
    }
}

void EventAmbientLight::Save(Chunky& out) const
{
    BeginWriting(out, AmbientFormat, *this);
    out.WriteU32(uint32_t(entries.size()));
    for (const Entry& entry : entries)
    {
        out.WriteString(entry.name);
        out.WriteU32(entry.colour);
        WritePair(out, {entry.first, entry.second});
    }
    out.WriteU32(uint32_t(coefficients.size()));
    for (const Math::Vector3f& coefficient : coefficients)
    {
        WritePair(out, {coefficient.x, coefficient.y});
        out.WriteF32(coefficient.z);
    }
    out.WriteF32(factor);
    CloseBoth(out);
}

void EventAmbientLight::Read(Chunky& in)
{
    BeginReading(in, AmbientFormat, *this);
    entries.resize(in.ReadCount(16));
    for (Entry& entry : entries)
    {
        entry = {ReadText<LongNameSize>(in), in.ReadU32(), ReadFinite(in), ReadFinite(in)};
    }
    coefficients.resize(in.ReadCount(12));
    for (Math::Vector3f& coefficient : coefficients)
    {
        coefficient = {ReadFinite(in), ReadFinite(in), ReadFinite(in)};
    }
    factor = ReadFinite(in);
    CloseBoth(in);
}

void EventMovie::Save(Chunky& out) const
{
    BeginWriting(out, MovieFormat, *this);
    out.WriteI32(movieValue);
    CloseBoth(out);
}

void EventMovie::Read(Chunky& in)
{
    BeginReading(in, MovieFormat, *this);
    movieValue = in.ReadI32();
    CloseBoth(in);
}

void EventFog::Save(Chunky& out) const
{
    BeginWriting(out, FogFormat, *this);
    WriteGradient(out, firstGradient);
    WriteGradient(out, secondGradient);
    CloseBoth(out);
}

void EventFog::Read(Chunky& in)
{
    BeginReading(in, FogFormat, *this);
    firstGradient = ReadGradient(in);
    secondGradient = ReadGradient(in);
    CloseBoth(in);
}
}
