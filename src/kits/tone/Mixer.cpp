#include "kits/tone/Mixer.h"

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "kits/host/Crt.h"
#include "kits/host/Time.h"

namespace tonekit
{
namespace
{
constexpr uint32_t SoundChannel = dbChannel("SND");
constexpr double ReleaseFade = 0.3; // seconds
constexpr float Inaudible = 0.0005f;
// a sound that is heard counts as a little nearer, so that voices don't flutter
constexpr float StayingFactor = 0.9f;

bool IsFinite(const Math::Vector3f& v)
{
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

float GetDistance(const Math::Vector3f& a, const Math::Vector3f& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

/// Adds the time that a scope took.
class WorkMeter
{
public:
    explicit WorkMeter(double& sum) : mSum(sum), mStart(std::chrono::steady_clock::now()) {}
    ~WorkMeter() { mSum += std::chrono::duration<double>(std::chrono::steady_clock::now() - mStart).count(); }

private:
    double& mSum;
    std::chrono::steady_clock::time_point mStart;
};
}

Mixer& Mixer::Instance()
{
    static Mixer& instance = *new Mixer;
    return instance;
}

double Mixer::GetTime() const
{
    return mClock ? mClock() : double(Plat::Time::GetClock().MonotonicMicroseconds()) / 1e6;
}

bool Mixer::Start(const Setup& setup)
{
    if (IsStarted())
    {
        return true;
    }
    mSetup = setup;
    mReader = std::make_unique<PatchReader>(mSetup, [this](const auto& clip, Samples&& samples) {
        std::lock_guard lock(mLock);
        if (mOutput.IsOpen())
        {
            mOutput.Keep(clip, samples);
        }
    });
    const std::string groups = setup.voiceGroups + "\\groups.lua";
    mLevels = {};
    if (!setup.voiceGroups.empty() && !mLevels.Load(groups))
    {
        dbTracef("SOUND -- the usual volume groups, for lack of %s", groups);
    }
    mGlobals.assign(setup.globals.size(), 0.0f);
    mThreadRate = std::clamp(setup.threadFPS, 1, 200);

    if (!mOutput.Open(mOutputKind, std::clamp(mRate, 8000, 192000), std::clamp(setup.voices, 1, 256)))
    {
        dbTracef("SOUND -- no sound card: everything plays silently");
        return true;
    }
    UpdateListener();
    if (mOutputKind == Output::Card)
    {
        mThread.Start([this] { RunThread(); }, "sound");
    }
    return true;
}

void Mixer::Stop()
{
    {
        std::lock_guard lock(mLock);
        mStopping = true;
        mWake.notify_all();
    }
    mThread.Join();

    std::lock_guard lock(mLock);
    for (const ContainerRef& sound : mPlaying)
    {
        sound->mSound->End();
        sound->mSound->voice = nullptr;
    }
    mPlaying.clear();
    mOutput.Close();
    mPatches.clear();
    mNamedPatches.clear();
    mReader.reset();
    mMusic.reset();
    mTrack.clear();
    mPrecachedTrack.clear();
    mInfo = {};
    mPaused = mMuted = mStopping = mHungry = false;
    mDryMix = 1;
    mEars = {0, 0, 0};
    mForward = {0, 0, 1};
    mUp = {0, 1, 0};
}

void Mixer::SetThreadRate(int rate)
{
    std::lock_guard lock(mLock);
    mThreadRate = std::clamp(rate, 1, 200);
    mWake.notify_all();
}

void Mixer::SetClock(std::function<double()> seconds)
{
    std::lock_guard lock(mLock);
    mClock = std::move(seconds);
}

void Mixer::RunThread()
{
    std::unique_lock lock(mLock);
    while (!mStopping)
    {
        lock.unlock();
        Feed();
        lock.lock();
        mWake.wait_for(lock, std::chrono::duration<double>(1.0 / mThreadRate),
                       [this] { return mStopping || mHungry; });
    }
}

void Mixer::Feed()
{
    std::vector<Feeding> feedings;
    {
        std::lock_guard lock(mLock);
        const WorkMeter meter(mBusy);
        const double now = GetTime();
        UpdateVoices(now);
        mHungry = false;
        for (const ContainerRef& container : mPlaying)
        {
            const Sound& sound = *container->mSound;
            bool isEmpty = false;
            auto reader = sound.voice ? sound.voice->WantsMore(isEmpty) : nullptr;
            if (reader)
            {
                feedings.push_back({sound.voice, std::move(reader), isEmpty ? sound.GetPosition(now) : -1});
            }
        }
    }
    for (Feeding& feeding : feedings)
    {
        FeedVoice(std::move(feeding));
    }
}

void Mixer::FeedVoice(Feeding feeding)
{
    for (bool wantsMore = true; wantsMore; feeding.from = -1)
    {
        Samples piece;
        double work = 0;
        try
        {
            const WorkMeter meter(work);
            piece = feeding.reader->Read(feeding.from);
        }
        catch (const SoundError& error)
        {
            dbWarningfAux(SoundChannel, "SOUND -- %s", error.what());
        }
        std::lock_guard lock(mLock);
        mBusy += work;
        wantsMore = feeding.voice->Feed(feeding.reader, piece);
    }
}

void Mixer::RenderForTest(float* out, int frames)
{
    Feed();
    std::lock_guard lock(mLock);
    mOutput.Render(out, frames);
}

void Mixer::UpdateVoices(double now)
{
    if (!mOutput.IsOpen())
    {
        return;
    }

    mHeard.clear();
    mOutput.Update(now);
    for (size_t i = 0; i < mPlaying.size(); ++i)
    {
        constexpr size_t ahead = 8;
        Prefetch(mPlaying[std::min(i + 2 * ahead, mPlaying.size() - 1)].get(), sizeof(Container));
        Prefetch(mPlaying[std::min(i + ahead, mPlaying.size() - 1)]->mSound.get(), sizeof(Sound));
        Sound& sound = *mPlaying[i]->mSound;
        if (!sound.IsActive(now))
        {
            if (sound.voice && !sound.IsLeaving())
            {
                sound.voice->PlayOut(now);
            }
            else if (sound.voice)
            {
                sound.voice->Cut(now);
            }
            sound.voice = nullptr;
            continue;
        }
        Hearing hearing = sound.Hear(now, mGlobals);
        hearing.gain *= mLevels.GetEffective(sound.group, now);
        float distance = sound.inWorld ? GetDistance(sound.position, mEars) : 0;
        if (sound.IsPaused() || hearing.gain < Inaudible || (sound.inWorld && distance >= hearing.far))
        {
            Silence(sound, now);
        }
        else
        {
            mHeard.push_back({&sound, hearing, sound.patch->priority,
                              sound.voice ? distance * StayingFactor : distance, i});
        }
    }

    const auto voices = size_t(mOutput.GetVoiceCount());
    if (mHeard.size() > voices)
    {
        const auto last = mHeard.begin() + ptrdiff_t(voices);
        std::nth_element(mHeard.begin(), last, mHeard.end(), [](const Candidate& a, const Candidate& b) {
            return std::tie(b.priority, a.distance, a.order) < std::tie(a.priority, b.distance, b.order);
        });
        std::for_each(last, mHeard.end(),
                      [&](const Candidate& candidate) { Silence(*candidate.sound, now); });
        mHeard.resize(voices);
    }
    for (const Candidate& candidate : mHeard)
    {
        SetHeard(*candidate.sound, candidate.hearing, now);
    }
}

void Mixer::SetHeard(Sound& sound, const Hearing& hearing, double now)
{
    if (sound.voice)
    {
        sound.voice->SetHearing(hearing);
        return;
    }
    sound.voice = mOutput.TakeVoice();
    if (!sound.voice)
    {
        return;
    }
    const bool loops = sound.patch->isLooping();
    if (sound.clip->streamed)
    {
        sound.voice->Play(std::make_shared<StreamReader>(sound.clip->path, loops), hearing);
        mHungry = true;
        mWake.notify_all();
    }
    else
    {
        const unsigned buffer = mOutput.GetBuffer(sound.clip, sound.inWorld);
        sound.voice->Play(buffer, sound.GetPosition(now), loops, hearing);
    }
}

void Mixer::Silence(Sound& sound, double now)
{
    if (sound.voice)
    {
        sound.voice->Cut(now);
    }
    sound.voice = nullptr;
}

void Mixer::DropEnded(double now)
{
    std::erase_if(mPlaying, [&](const ContainerRef& container) {
        return !container->mSound->voice && !container->mSound->IsActive(now);
    });
}

void Mixer::Update()
{
    if (!IsStarted())
    {
        return;
    }
    std::lock_guard lock(mLock);
    const double now = GetTime();
    {
        const WorkMeter meter(mBusy);
        UpdateVoices(now);
        DropEnded(now);
    }
    mInfo.voices = int(std::count_if(mPlaying.begin(), mPlaying.end(), [](const ContainerRef& container) {
        return container->mSound->voice != nullptr;
    }));
    if (now - mBusySince >= 1)
    {
        mInfo.cpuKit = mInfo.cpuTotal = float(std::clamp(100 * mBusy / (now - mBusySince), 0.0, 100.0));
        mBusy = 0;
        mBusySince = now;
    }
    if (debug().containers)
    {
        ShowSounds(now);
    }
}

void Mixer::ShowSounds(double now) const
{
    const MathPrim::PackedColour heard = 0xFFFFFFFF, silent = 0xFF909090;
    float y = 0.05f;
    for (const ContainerRef& container : mPlaying)
    {
        const Sound& sound = *container->mSound;
        const std::string line = Fault::Format("%6.1f s  %s%s", sound.GetCursor(now) / 1000.0,
                                               sound.patch->name(), sound.IsPaused() ? "  (paused)" : "");
        DebugRender::Draw(DebugRender::Text2D{0.02f, y, line.c_str(), sound.voice ? heard : silent},
                          DebugRender::GlobalFrame);
        y += 0.02f;
    }
}

std::shared_ptr<const Patch> Mixer::FindPatch(const char* name)
{
    if (!IsStarted() || !name || !*name)
    {
        return nullptr;
    }
    const auto named = mNamedPatches.find(std::string_view(name));
    if (named != mNamedPatches.end())
    {
        return named->second;
    }
    const std::string path = mReader->GetPath(name);
    const auto [patch, isNew] = mPatches.try_emplace(path);
    if (isNew)
    {
        try
        {
            patch->second = mReader->Read(path);
        }
        catch (const SoundError& error)
        {
            dbWarningfAux(SoundChannel, "SOUND -- %s", error.what());
        }
    }
    return mNamedPatches[name] = patch->second;
}

ContainerRef Mixer::MakeSound(const char* name)
{
    auto patch = FindPatch(name);
    if (!patch)
    {
        return nullptr;
    }
    std::lock_guard lock(mLock);
    const int group = mLevels.FindOrAdd(patch->group);
    ContainerRef sound(new PooledContainer(std::move(patch)));
    sound->mSound->group = group;
    return sound;
}

void Mixer::Precache(const char* name)
{
    AssertMainThread();
    const auto patch = FindPatch(name);
    if (patch && patch->isMusic)
    {
        mPrecachedTrack = name;
    }
}

void Mixer::Play(const ContainerRef& container, const Math::Vector3f* position, double delay, double fadeIn)
{
    AssertMainThread();
    std::lock_guard lock(mLock);
    const WorkMeter meter(mBusy);
    const double now = GetTime();
    Sound& sound = *container->mSound;
    Silence(sound, now);
    sound.inWorld = position != nullptr;
    sound.position = position && IsFinite(*position) ? *position : Math::Vector3f{};
    sound.Start(now, delay, fadeIn);
    sound.SetPaused(now, false, mPaused && sound.group != mNotPaused);
    if (std::find(mPlaying.begin(), mPlaying.end(), container) == mPlaying.end())
    {
        mPlaying.push_back(container);
    }

    // While there is a voice for everybody this sound need not wait for the next frame.
    const float distance = position ? GetDistance(sound.position, mEars) : 0;
    Hearing hearing = sound.Hear(now, mGlobals);
    hearing.gain *= mLevels.GetEffective(sound.group, now);
    const bool isHeard =
        !sound.IsPaused() && hearing.gain >= Inaudible && !(position && distance >= hearing.far);
    if (isHeard && mOutput.IsOpen())
    {
        SetHeard(sound, hearing, now);
    }
}

void Mixer::StopSound(Sound& sound, int method)
{
    AssertMainThread();
    std::lock_guard lock(mLock);
    const double now = GetTime();
    if (method != Stop::Release)
    {
        Silence(sound, now);
        sound.End();
    }
    else if (sound.patch->isLooping() && !sound.IsLeaving())
    {
        sound.Leave(now, 0, ReleaseFade);
    }
}

void Mixer::EndAll()
{
    std::lock_guard lock(mLock);
    const double now = GetTime();
    for (const ContainerRef& container : mPlaying)
    {
        if (Sound& sound = *container->mSound; !sound.patch->isLooping())
        {
            Silence(sound, now);
            sound.End();
        }
    }
}

void Mixer::Pause(Sound& sound, bool pause)
{
    std::lock_guard lock(mLock);
    sound.SetPaused(GetTime(), pause, sound.pausedWithAll);
}

void Mixer::PauseAll(int exceptGroup)
{
    std::lock_guard lock(mLock);
    if (!IsStarted())
    {
        return;
    }
    const double now = GetTime();
    mPaused = true;
    mNotPaused = exceptGroup;
    for (const ContainerRef& container : mPlaying)
    {
        Sound& sound = *container->mSound;
        if (sound.group != exceptGroup)
        {
            sound.SetPaused(now, sound.pausedAlone, true);
        }
    }
    UpdateVoices(now);
}

void Mixer::ResumeAll(int exceptGroup)
{
    std::lock_guard lock(mLock);
    const double now = GetTime();
    mPaused = false;
    for (const ContainerRef& container : mPlaying)
    {
        Sound& sound = *container->mSound;
        if (sound.group != exceptGroup)
        {
            sound.SetPaused(now, sound.pausedAlone, false);
        }
    }
    UpdateVoices(now);
}

void Mixer::SetMute(bool mute)
{
    std::lock_guard lock(mLock);
    mMuted = mute;
    UpdateListener();
}

void Mixer::SetDryMix(float dry)
{
    std::lock_guard lock(mLock);
    mDryMix = dry >= 0 && dry <= 1 ? dry : 1;
    UpdateListener();
}

void Mixer::SetListener(const Math::Vector3f& position)
{
    if (!IsFinite(position))
    {
        return;
    }
    std::lock_guard lock(mLock);
    mEars = position;
    UpdateListener();
}

void Mixer::SetListener(const Math::Vector3f& forward, const Math::Vector3f& up)
{
    if (!IsFinite(forward) || !IsFinite(up))
    {
        return;
    }
    std::lock_guard lock(mLock);
    mForward = forward;
    mUp = up;
    UpdateListener();
}

void Mixer::UpdateListener()
{
    if (!mOutput.IsOpen())
    {
        return;
    }
    mOutput.SetListener(mEars, mForward, mUp);
    mOutput.SetGain(mMuted ? 0 : mDryMix);
}

int Mixer::FindGlobal(const char* name) const
{
    const auto& names = mSetup.globals;
    const auto found = std::find_if(names.begin(), names.end(), [&](const std::string& known) {
        return name && Crt::StrICmp(known, name) == 0;
    });
    return found == names.end() ? -1 : int(found - names.begin());
}

void Mixer::SetGlobal(const char* name, float value)
{
    const int global = IsStarted() && std::isfinite(value) ? FindGlobal(name) : -1;
    if (global < 0)
    {
        return;
    }
    std::lock_guard lock(mLock);
    mGlobals[size_t(global)] = value;
}

float Mixer::GetGlobal(const char* name) const
{
    const int global = IsStarted() ? FindGlobal(name) : -1;
    return global < 0 ? 0 : mGlobals[size_t(global)];
}

bool Mixer::PlayMusic(const char* track, double fade, double delay)
{
    const auto patch = FindPatch(track);
    if (!patch)
    {
        return false;
    }
    if (IsMusicPlaying() && mMusic->mSound->patch == patch)
    {
        return true;
    }
    std::string name = track; // may be our own answer of GetTrack
    StopMusic(fade, delay);
    mMusic = MakeSound(name.c_str());
    mTrack = std::move(name);
    Play(mMusic, nullptr, delay, fade);
    return true;
}

bool Mixer::PlayPrecachedMusic(double fade, double delay)
{
    const std::string track = mPrecachedTrack;
    return PlayMusic(track.c_str(), fade, delay);
}

void Mixer::StopMusic(double fade, double delay)
{
    mTrack.clear();
    if (!mMusic)
    {
        return;
    }
    std::lock_guard lock(mLock);
    const double now = GetTime();
    if (mMusic->mSound->IsActive(now) && !mMusic->mSound->IsLeaving())
    {
        mMusic->mSound->Leave(now, delay, fade);
    }
    mMusic.reset();
}

bool Mixer::IsMusicPlaying() const
{
    return mMusic && With([this](double now) { return mMusic->mSound->IsActive(now); });
}
}
