#pragma once

#include <array>

#include "kits/tone/Tone.h"
#include "script/ScriptLibrary.h"

/// The library "Sound": what scripts let the player hear. See docs/sounds.md for names.
///
///   Sound_Play2D(name), Sound_Play3D(name, entity)    give a handle; 0: can't be played
///   Sound_PlayStreamed(name)                          for long ones
///   Sound_Stop(handle)
///   Sound_PlayMusic(track, fade, delay), Sound_StopMusic(fade, delay)      seconds
///   Sound_SetVolume(group, level, seconds)            0 to 1, until the match is over
///   Sound_SetVolumeInv(group, level, seconds)         of all other groups
///   Sound_SetVolumeDefault(group, seconds)            as before
///   Sound_PreCacheSound(name)
///   Sound_SetGlobalControlSource(name, value)
///   Sound_StartRecording(name), Sound_StopRecording(), Sound_ContainerDebug()
///
/// Scripts of matches that must run the same elsewhere always get the handle 0.
class LuaSound final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
    bool UnregisterFunctions(LuaConfig& state) override;

private:
    /// A sound that a script has started.
    struct Started
    {
        tonekit::ContainerRef sound;
        unsigned handle = 0; // 0: the sound can no longer be stopped
    };

    /// Where the next sound goes. When all play the first one is given up, and can't be stopped any more.
    Started& FindFree();
    template<class Play> unsigned Start(const char* function, const char* sound, Play play);
    unsigned StartStreamed(const char* sound);
    void Stop(unsigned handle);
    void BindMusicAndVolume(LuaConfig& state);

    std::array<Started, 10> mStarted;
    unsigned mLastHandle = 0;
};
