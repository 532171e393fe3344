#include "kits/tone/Tone.h"

#include "kits/fault/Fault.h"
#include "kits/tone/Mixer.h"

namespace tonekit
{
namespace
{
Mixer& GetMixer()
{
    return Mixer::Instance();
}

ChannelManager sChannelManager;

bool PlayNew(const char* name, const Math::Vector3f* position, ContainerRef* out)
{
    ContainerRef sound = GetMixer().MakeSound(name);
    if (!sound)
    {
        return false;
    }
    GetMixer().Play(sound, position);
    if (out)
    {
        *out = std::move(sound);
    }
    return true;
}

/// Fades, delays and levels come from scripts.
float Tidy(float value, float highest, float otherwise)
{
    return std::isfinite(value) ? std::clamp(value, 0.0f, highest) : otherwise;
}

constexpr float LongestTime = 3600; // seconds
constexpr Math::Vector3f Origin{0, 0, 0};

void SetIfFinite(Math::Vector3f& target, const Math::Vector3f& value)
{
    if (std::isfinite(value.x) && std::isfinite(value.y) && std::isfinite(value.z))
    {
        target = value;
    }
}
}

bool init(const Setup& setup)
{
    // Without a call of shutdown no thread must go on playing while the program falls apart.
    [[maybe_unused]] static const int registered = std::atexit([] { shutdown(); });

    Singleton<MilesDriver>::create();
    Singleton<VolumeManager>::create();
    Singleton<MusicManager>::create();
    Singleton<Listener>::create();
    ChannelManager::m_instance = &sChannelManager;
    return GetMixer().Start(setup);
}

void shutdown()
{
    GetMixer().Stop();
    ChannelManager::m_instance = nullptr;
    Singleton<Listener>::destroy();
    Singleton<MusicManager>::destroy();
    Singleton<VolumeManager>::destroy();
    Singleton<MilesDriver>::destroy();
}

bool initialized()
{
    return GetMixer().IsStarted();
}

const Setup& setup()
{
    return GetMixer().GetSetup();
}

void setThreadFPS(int rate)
{
    GetMixer().SetThreadRate(rate);
}

void update(float)
{
    GetMixer().Update();
}

void enableExInfo(bool) {}

const Info& info()
{
    return GetMixer().GetInfo();
}

DebugFlags& debug()
{
    static DebugFlags flags;
    return flags;
}

bool play(const char* name, const Math::Vector3f& position, ContainerRef& out, int)
{
    return PlayNew(name, &position, &out);
}

bool play(const char* name, ContainerRef& out, int)
{
    return PlayNew(name, nullptr, &out);
}

bool play(const char* name, int)
{
    return PlayNew(name, nullptr, nullptr);
}

bool playStreamed(const char* name, ContainerRef& out, int)
{
    return PlayNew(name, nullptr, &out);
}

void precache(const char* name)
{
    GetMixer().Precache(name);
}

void precache(dca::Key name)
{
    GetMixer().Precache(dca::GetString(name));
}

void free(ContainerRef& sound, int method)
{
    if (sound)
    {
        sound->stop(method);
    }
    sound.reset();
}

void endAllSounds()
{
    GetMixer().EndAll();
}

void pauseAllSounds(int exceptGroup)
{
    GetMixer().PauseAll(exceptGroup);
}

void resumeAllSounds(int exceptGroup)
{
    GetMixer().ResumeAll(exceptGroup);
}

bool soundsPaused()
{
    return GetMixer().IsPaused();
}

void muteAll(bool mute)
{
    GetMixer().SetMute(mute);
}

bool hasNetworkClient()
{
    return false;
}

void setClock(std::function<double()> seconds)
{
    GetMixer().SetClock(std::move(seconds));
}

void ControlSource::setData(int channel, float value)
{
    if (channel < 0 || size_t(channel) >= mValues.size() || !std::isfinite(value))
    {
        return;
    }
    GetMixer().With([&] { mValues[size_t(channel)] = value; });
}

float ControlSource::getData(int channel) const
{
    return channel < 0 || size_t(channel) >= mValues.size() ? 0 : mValues[size_t(channel)];
}

void ControlSource::setGlobal(const char* name, float value)
{
    GetMixer().SetGlobal(name, value);
}

float ControlSource::getGlobal(const char* name)
{
    return GetMixer().GetGlobal(name);
}

Container::Container(std::shared_ptr<const Patch> patch) : mSound(std::make_unique<Sound>(std::move(patch)))
{}

Container::~Container() = default;

bool Container::active() const
{
    return GetMixer().With([this](double now) { return mSound->IsActive(now); });
}

uint32_t Container::cursorTime() const
{
    return GetMixer().With([this](double now) { return mSound->GetCursor(now); });
}

bool Container::play()
{
    if (!initialized())
    {
        return false;
    }
    GetMixer().Play(static_cast<PooledContainer*>(this)->shared_from_this(), &Origin);
    return true;
}

void Container::stop(int method)
{
    GetMixer().StopSound(*mSound, method);
}

void Container::setPosition(const Math::Vector3f& position)
{
    GetMixer().With([&] { SetIfFinite(mSound->position, position); });
}

void Container::setOrientation(const Math::Vector3f&, const Math::Vector3f&) {}

void Container::setVelocity(const Math::Vector3f& velocity)
{
    GetMixer().With([&] { SetIfFinite(mSound->velocity, velocity); });
}

bool Container::move(const Math::Vector3f& position, const Math::Vector3f& velocity)
{
    return GetMixer().With([&](double now) {
        SetIfFinite(mSound->position, position);
        SetIfFinite(mSound->velocity, velocity);
        return mSound->IsActive(now);
    });
}

void Container::setVolume(float volume)
{
    GetMixer().With([&] { mSound->volume = Tidy(volume, 1, mSound->volume); });
}

void Container::setPause(bool pause)
{
    GetMixer().Pause(*mSound, pause);
}

std::shared_ptr<const ContainerBP> Container::blueprint() const
{
    return mSound->patch;
}

ControlSource& Container::controlSource()
{
    return mSound->controls;
}

ContainerRef ContainerPool::get(const char* name)
{
    return GetMixer().MakeSound(name);
}

ChannelManager* ChannelManager::m_instance = nullptr;

int ChannelManager::voices() const
{
    return info().voices;
}

void Listener::setPosition(const Math::Vector3f& position)
{
    GetMixer().SetListener(position);
}

void Listener::setOrientation(const Math::Vector3f& forward, const Math::Vector3f& up)
{
    GetMixer().SetListener(forward, up);
}

void VolumeManager::setMasterVolume(float volume)
{
    GetMixer().With([&] { GetMixer().GetLevels().SetMaster(Tidy(volume, 1, 1)); });
}

void VolumeManager::set(const char* source, const char* group, float level, float time, bool inverse)
{
    set(source, std::vector<std::string>{group}, level, time, inverse);
}

void VolumeManager::set(const char* source, const std::vector<std::string>& groups, float level, float time,
                        bool inverse)
{
    GetMixer().With([&](double now) {
        GetMixer().GetLevels().Set(source, groups, Tidy(level, 1, 1), now, Tidy(time, LongestTime, 0),
                                   inverse);
    });
}

void VolumeManager::setAll(const char* source, float level, float time)
{
    GetMixer().With([&](double now) {
        GetMixer().GetLevels().SetAll(source, Tidy(level, 1, 1), now, Tidy(time, LongestTime, 0));
    });
}

int VolumeManager::groupIndex(const char* group) const
{
    return GetMixer().With([&] { return GetMixer().GetLevels().Find(group); });
}

float VolumeManager::effective(const char* group) const
{
    return GetMixer().With([&](double now) {
        const Levels& levels = GetMixer().GetLevels();
        return levels.GetEffective(levels.Find(group), now);
    });
}

bool MusicManager::play(const char* track, float fade, float delay)
{
    return GetMixer().PlayMusic(track, Tidy(fade, LongestTime, 0), Tidy(delay, LongestTime, 0));
}

bool MusicManager::play(float fade, float delay)
{
    return GetMixer().PlayPrecachedMusic(Tidy(fade, LongestTime, 0), Tidy(delay, LongestTime, 0));
}

void MusicManager::stop(float fade, float delay)
{
    GetMixer().StopMusic(Tidy(fade, LongestTime, 0), Tidy(delay, LongestTime, 0));
}

bool MusicManager::isPlaying() const
{
    return GetMixer().IsMusicPlaying();
}

const char* MusicManager::track() const
{
    return GetMixer().GetTrack();
}

Driver* Driver::Instance()
{
    return initialized() ? Singleton<MilesDriver>::instance() : nullptr;
}

void Driver::SetCoordinateSystem(int) {}

void Driver::setMasterMix(float dry, float)
{
    GetMixer().SetDryMix(dry);
}

bool Driver::startRecording(const char* name)
{
    dbTracef("SOUND -- sounds can't be recorded: %s", name);
    return false;
}

void Driver::stopRecording() {}

bool MilesDriver::init(const SetupParams& params)
{
    GetMixer().SetRate(params.rate);
    return true;
}
}
