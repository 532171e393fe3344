#pragma once

#include <condition_variable>
#include <mutex>

#include "kits/host/Thread.h"
#include "kits/tone/Levels.h"
#include "kits/tone/Output.h"
#include "kits/tone/Sound.h"

namespace tonekit
{
/// All sounds that play, which ones are heard, and the thread that feeds those that are read while they play.
///
/// Two threads touch it: the main thread, by everything in Tone.h, and its own, which also keeps fades moving
/// while the main thread loads a match. mLock guards everything that both see. No file is read and nothing is
/// reported while it is held. Only the main thread adds and removes sounds.
class Mixer
{
public:
    /// Never destroyed: sounds may outlive everything.
    static Mixer& Instance();

    bool Start(const Setup& setup);
    void Stop();
    bool IsStarted() const { return mReader != nullptr; }
    const Setup& GetSetup() const { return mSetup; }

    void SetRate(int rate) { mRate = rate; }
    void SetThreadRate(int rate);
    void SetClock(std::function<double()> seconds);

    /// For tests: no card and no thread; Render gives what would be heard.
    void SetOutputForTest(Output::Kind kind) { mOutputKind = kind; }
    void RenderForTest(float* out, int frames);

    void Update();
    const Info& GetInfo() const { return mInfo; }

    /// Null: there is no such sound. Each name that fails is reported once.
    std::shared_ptr<const Patch> FindPatch(const char* name);
    ContainerRef MakeSound(const char* name);
    void Precache(const char* name);

    void Play(const ContainerRef& sound, const Math::Vector3f* position, double delay = 0, double fadeIn = 0);
    void StopSound(Sound& sound, int method);
    void EndAll(); // but loops

    /// Looks at a sound, or changes it, under the lock. The function may ask for the time.
    template<class F> auto With(F&& function) const
    {
        std::lock_guard lock(mLock);
        if constexpr (std::is_invocable_v<F, double>)
        {
            return function(GetTime());
        }
        else
        {
            return function();
        }
    }

    void Pause(Sound& sound, bool pause);
    void PauseAll(int exceptGroup);
    void ResumeAll(int exceptGroup);
    bool IsPaused() const { return mPaused; }

    void SetMute(bool mute);
    void SetDryMix(float dry);
    void SetListener(const Math::Vector3f& position);
    void SetListener(const Math::Vector3f& forward, const Math::Vector3f& up);
    void SetGlobal(const char* name, float value);
    float GetGlobal(const char* name) const;

    /// Under the lock.
    Levels& GetLevels() { return mLevels; }

    bool PlayMusic(const char* track, double fade, double delay);
    bool PlayPrecachedMusic(double fade, double delay);
    void StopMusic(double fade, double delay);
    bool IsMusicPlaying() const;
    const char* GetTrack() const { return mTrack.c_str(); }

private:
    /// Who would be heard if there were a voice for everybody.
    struct Candidate
    {
        Sound* sound;
        Hearing hearing;
        float priority, distance;
        size_t order; // of their starts
    };

    struct Feeding
    {
        Voice* voice;
        std::shared_ptr<StreamReader> reader;
        double from; // seconds; negative: where it was
    };

    Mixer() = default;
    double GetTime() const;
    void RunThread();
    void Feed();
    void FeedVoice(Feeding feeding);

    void UpdateVoices(double now);
    void SetHeard(Sound& sound, const Hearing& hearing, double now);
    void Silence(Sound& sound, double now);
    void DropEnded(double now);
    void UpdateListener();
    void ShowSounds(double now) const;
    int FindGlobal(const char* name) const;

    mutable std::mutex mLock;
    Output mOutput;
    Output::Kind mOutputKind = Output::Card;
    int mRate = 44100;
    Levels mLevels;
    std::vector<ContainerRef> mPlaying;
    std::vector<Candidate> mHeard; // of the present update
    std::vector<float> mGlobals;   // by Setup::globals
    std::function<double()> mClock;
    Math::Vector3f mEars{}, mForward{0, 0, 1}, mUp{0, 1, 0};
    bool mMuted = false;
    float mDryMix = 1;
    double mBusy = 0; // seconds of work since mBusySince
    bool mPaused = false;
    int mNotPaused = -1; // the group that a pause left out

    // main thread only
    Setup mSetup;
    std::unique_ptr<PatchReader> mReader;
    std::map<std::string, std::shared_ptr<const Patch>> mPatches; // by path; null: it can't be played
    std::map<std::string, std::shared_ptr<const Patch>, std::less<>> mNamedPatches; // as callers name them
    ContainerRef mMusic;
    std::string mTrack, mPrecachedTrack;
    Info mInfo{};
    double mBusySince = 0;

    Plat::Thread mThread;
    std::condition_variable mWake;
    int mThreadRate = 20; // under the lock, as the next two
    bool mHungry = false; // a voice waits for its first piece
    bool mStopping = false;
};
}
