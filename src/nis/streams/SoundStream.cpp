#include "nis/streams/SoundStream.h"

#include <algorithm>
#include <cstdlib>

#include "kits/calc/Text.h"
#include "nis/curves/Reading.h"
#include "nis/playback/Player.h"
#include "nis/streams/StreamChunks.h"

namespace NIS
{
namespace
{
constexpr uint32_t SoundFolder = dbChannel("SOND"), SoundInfoFolder = dbChannel("SouI");
constexpr ChannelName OldSoundChannels[] = {{0, "Sample", EventKind::Sound},
                                            {1, "Volume", EventKind::CurveKey}};
constexpr float MusicFadeIn = 0.5f, MusicFadeOut = 2; // seconds

std::unique_ptr<Stream> LoadOldSound(Chunky& in, uint32_t version)
{
    const uint32_t dataVersion = in.ReadDataChunk(DataChunkId, 1002).GetVersion();
    auto stream = std::make_unique<SoundStream>(in.ReadU32());
    SoundStreamInfo& info = stream->GetInfo();
    info.SetName(ReadText(in));
    info.groupName = dataVersion > 1000 ? ReadText(in) : "Default group";
    if (dataVersion > 1001)
    {
        info.fadeIn = in.ReadF32();
        info.fadeOut = in.ReadF32();
    }
    in.PopChunk();

    ChannelList list;
    if (version > 1001)
    {
        LoadChannelList(in, OldSoundChannels, list);
    }
    in.PopChunk();
    BindEventChannel(list, 0, info.GetSlot(info.Sounds));
    BindCurveChannel(list, 1, 0, info.GetSlot(info.Volume));
    return stream;
}

/// Where the two fades overlap, the one at the end counts.
float GetFadedLevel(const SoundStreamInfo& info, const FloatController& curve, const Cinematic& cinematic,
                    float time)
{
    const float played = time - cinematic.startTime, left = cinematic.endTime - time;
    const auto blend = [](float level, float share) { return level * share + (1 - share); };
    if (info.fadeOut > 0 && left <= info.fadeOut)
    {
        return blend(curve.Evaluate(cinematic.endTime - info.fadeOut), left / info.fadeOut);
    }
    if (info.fadeIn > 0 && played <= info.fadeIn)
    {
        return blend(curve.Evaluate(cinematic.startTime + info.fadeIn), played / info.fadeIn);
    }
    return curve.Evaluate(time);
}
}

SoundStreamInfo::SoundStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Sounds, ControllerTable::NewEvents("Sound", EventKind::Sound));
    SetSlot(Volume, ControllerTable::NewCurve("Volume", 0, 1));
}

bool SoundStreamInfo::GetParameter(const char* name, std::string& value) const
{
    if (StrEqualNoCase(name, "groupname"))
    {
        value = groupName;
    }
    else if (const bool isIn = StrEqualNoCase(name, "fadein"); isIn || StrEqualNoCase(name, "fadeout"))
    {
        FormatAssign(value, "%g", isIn ? fadeIn : fadeOut);
    }
    else
    {
        return false;
    }
    return true;
}

bool SoundStreamInfo::SetParameter(const char* name, const char* value)
{
    if (StrEqualNoCase(name, "groupname"))
    {
        groupName = value;
    }
    else if (const bool isIn = StrEqualNoCase(name, "fadein"); isIn || StrEqualNoCase(name, "fadeout"))
    {
        (isIn ? fadeIn : fadeOut) = float(std::atof(value));
    }
    else
    {
        return false;
    }
    return true;
}

bool SoundStreamInfo::IsValid() const
{
    for (const std::unique_ptr<Event>& event : GetEvents(Sounds, EventKind::Sound))
    {
        tonekit::precache(event->As<EventSound>()->soundName.c_str());
    }
    const auto* sounds = GetSlot<EventController>(Sounds);
    return sounds && sounds->GetChannel();
}

bool SoundInstance::PlaySoundEvent(const std::string& name, uint32_t eventId, bool isOrphan)
{
    tonekit::ContainerRef container;
    if (eventId == startedEventId || !tonekit::play(name.c_str(), container))
    {
        return false;
    }
    mPlayingSounds[eventId] = {std::move(container), isOrphan};
    return true;
}

void SoundInstance::StopSounds(bool isReset)
{
    startedEventId = 0;
    for (auto& [id, sound] : mPlayingSounds)
    {
        tonekit::free(sound.container,
                      isReset && sound.isOrphan ? tonekit::Stop::Release : tonekit::Stop::Now);
    }
    mPlayingSounds.clear();
    if (auto* music = tonekit::Singleton<tonekit::MusicManager>::instance();
        std::exchange(ownsMusic, false) && music)
    {
        music->stop(MusicFadeOut, 0);
    }
}

tonekit::PooledContainer* SoundInstance::FindSoundContainer(uint32_t eventId) const
{
    const auto found = mPlayingSounds.find(eventId);
    return found == mPlayingSounds.end() ? nullptr : found->second.container.get();
}

void SoundStreamFactory::Write(Chunky& out, const SoundStream& stream) const
{
    const SoundStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(SoundFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(SoundInfoFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(info.GetName());
    out.WriteString(info.groupName);
    out.WriteF32(info.fadeIn);
    out.WriteF32(info.fadeOut);
    out.PopChunk();
    info.SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> SoundStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(SoundFolder, StreamVersion).GetVersion();
    if (version < StreamVersion)
    {
        return LoadOldSound(in, version);
    }
    auto stream = std::make_unique<SoundStream>(ReadStreamId(in));
    SoundStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(SoundInfoFolder, PartVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.SetName(ReadText(in));
    info.groupName = ReadText(in);
    info.fadeIn = in.ReadF32();
    info.fadeOut = in.ReadF32();
    in.PopChunk();
    LoadControllers(in, info, 0, info.ChannelCount);
    in.PopChunk();
    in.PopChunk();
    return stream;
}

void SoundExecutor::Update(const Step& step, StreamInstance& instance)
{
    auto& own = static_cast<SoundInstance&>(instance);
    const SoundStreamInfo& info = own.GetInfo();
    const auto* curve = info.GetSlot<FloatController>(info.Volume);
    const Cinematic* cinematic = instance.GetPlayer().GetCinematic();
    if (!curve || !cinematic || !info.GetSlot<EventController>(info.Sounds))
    {
        return;
    }
    own.hasFades |= step.fromTime < 0;
    if (auto* volumes = tonekit::Singleton<tonekit::VolumeManager>::instance())
    {
        const float level = own.hasFades ? GetFadedLevel(info, *curve, *cinematic, step.toTime)
                                         : curve->Evaluate(step.toTime);
        volumes->set("NIS", info.groupName.c_str(), level > 0 ? std::min(level, 1.0f) : 0);
    }
    if (step.newFrame)
    {
        info.ForEventsInWindow<EventSound>(info.Sounds, step.previousFrameTime, step.frameTime,
                                           step.framesPerSecond,
                                           [&](const EventSound& event) { Play(own, event); });
    }
}

void SoundExecutor::Play(SoundInstance& instance, const EventSound& event) const
{
    if (instance.GetInfo().groupName != "Music")
    {
        instance.PlaySoundEvent(event.soundName, event.id, mOrphanAtEnd && event.orphanFlag);
    }
    else if (auto* music = tonekit::Singleton<tonekit::MusicManager>::instance();
             music && music->play(event.soundName.c_str(), MusicFadeIn, 0))
    {
        instance.ownsMusic = !mOrphanAtEnd;
    }
}

void SoundExecutor::SkipToEnd(float, float, StreamInstance& instance)
{
    static_cast<SoundInstance&>(instance).StopSounds(false);
}

void SoundExecutor::StartMasterSound(StreamInstance& instance, uint32_t eventId)
{
    auto& own = static_cast<SoundInstance&>(instance);
    for (const std::unique_ptr<Event>& event :
         own.GetInfo().GetEvents(SoundStreamInfo::Sounds, EventKind::Sound))
    {
        const EventSound& sound = *event->As<EventSound>();
        if (sound.id == eventId &&
            own.PlaySoundEvent(sound.soundName, eventId, mOrphanAtEnd && sound.orphanFlag))
        {
            own.startedEventId = eventId;
        }
    }
}

std::optional<float> SoundExecutor::GetMasterSoundTime(StreamInstance& instance, uint32_t eventId)
{
    const tonekit::Container* sound = static_cast<SoundInstance&>(instance).FindSoundContainer(eventId);
    if (!sound || !sound->active())
    {
        return std::nullopt;
    }
    return float(sound->cursorTime()) / 1000;
}
}
