#pragma once

#include <map>

#include "kits/tone/Tone.h"
#include "nis/playback/PlayerParts.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
/// Sounds to start, and the level of one volume group. In the group "Music" the sounds are tracks of music.
struct SoundStreamInfo final : InfoOf<SoundStreamInfo>
{
    static constexpr const char* KindName = "Sound";
    static constexpr bool IsPlaced = false;
    enum : uint32_t
    {
        Sounds,
        Volume,
        ChannelCount
    };

    SoundStreamInfo();
    bool GetParameter(const char* name, std::string& value) const override;
    bool SetParameter(const char* name, const char* value) override;
    bool IsValid() const override;

    std::string groupName;

    // Seconds after the cinematic's start and before its end, in which the level lies between full and the
    // curve.
    float fadeIn = 0, fadeOut = 0;
};

using SoundStream = StreamOf<SoundStreamInfo>;

class SoundInstance final : public InstanceOf<SoundStreamInfo>
{
public:
    using InstanceOf::InstanceOf;

    void Reset() override { StopSounds(true); }

    /// False when there is no such sound, and for the event that was started ahead.
    bool PlaySoundEvent(const std::string& name, uint32_t eventId, bool isOrphan);

    /// isReset: orphans may play to their end.
    void StopSounds(bool isReset);
    tonekit::PooledContainer* FindSoundContainer(uint32_t eventId) const; // may be null

    bool hasFades = false;       // from the opening step on
    bool ownsMusic = false;      // it ends with the sounds
    uint32_t startedEventId = 0; // the master sound, which begins before its event is due

private:
    struct PlayingSound
    {
        tonekit::ContainerRef container;
        bool isOrphan;
    };

    std::map<uint32_t, PlayingSound> mPlayingSounds; // by event
};

class SoundStreamFactory final : public FactoryOf<SoundStreamInfo, SoundInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const SoundStream& stream) const override;
};

class SoundExecutor final : public StreamExecutor, public MasterSoundSource
{
public:
    /// orphanAtEnd: music, and the sounds whose events say so, outlive the cinematic.
    explicit SoundExecutor(bool orphanAtEnd) : mOrphanAtEnd(orphanAtEnd) {}

    void SetTime(float, StreamInstance&) override {}
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float, float, StreamInstance& instance) override;

    void StartMasterSound(StreamInstance& instance, uint32_t eventId) override;
    std::optional<float> GetMasterSoundTime(StreamInstance& instance, uint32_t eventId) override;

private:
    void Play(SoundInstance& instance, const EventSound& event) const;

    const bool mOrphanAtEnd;
};
}
