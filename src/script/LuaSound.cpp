#include "script/LuaSound.h"

#include "kits/fault/Fault.h"
#include "kits/script/LuaSandbox.h"
#include "kits/world/Entity.h"
#include "kits/world/vesk/LuaTraits.h"

namespace
{
constexpr const char* VolumeOwner = "LUA";
constexpr int PlayMode = 3;

using Music = tonekit::MusicManager;
using Volumes = tonekit::VolumeManager;

constexpr auto FindMusic = &tonekit::Singleton<Music>::instance;
constexpr auto FindVolumes = &tonekit::Singleton<Volumes>::instance;
}

LuaSound::Started& LuaSound::FindFree()
{
    const auto isFree = [](const Started& entry) { return !entry.sound || !entry.sound->active(); };
    const auto free = std::find_if(mStarted.begin(), mStarted.end(), isFree);
    return free == mStarted.end() ? mStarted.front() : *free;
}

template<class Play> unsigned LuaSound::Start(const char* function, const char* sound, Play play)
{
    luax_spend(StepsForEffect);
    if (!tonekit::initialized())
    {
        return 0;
    }
    Started& entry = FindFree();
    if (!play(entry.sound))
    {
        dbWarningfAux(dbChannel("VESK"), "%s unable to play sound file %s", function, sound);
        return 0;
    }
    entry.handle = ++mLastHandle;
    return entry.handle;
}

unsigned LuaSound::StartStreamed(const char* sound)
{
    luax_spend(StepsForFile);
    Started& entry = FindFree();
    entry.sound.reset();
    tonekit::playStreamed(sound, entry.sound, PlayMode);
    entry.handle = ++mLastHandle;
    return entry.handle;
}

void LuaSound::Stop(unsigned handle)
{
    const auto entry = std::find_if(mStarted.begin(), mStarted.end(),
                                    [=](const Started& started) { return started.handle == handle; });
    if (handle != 0 && entry != mStarted.end())
    {
        tonekit::free(entry->sound, tonekit::Stop::Now);
        entry->handle = 0;
    }
}

bool LuaSound::RegisterFunctions(LuaConfig& state)
{
    BindLocalAction(state, "Sound_Play3D", 0u, [this](const char* sound, Entity* entity) {
        return Start("Sound_Play3D", sound, [=](tonekit::ContainerRef& out) {
            return entity && tonekit::play(sound, entity->GetPosition(), out, PlayMode);
        });
    });
    BindLocalAction(state, "Sound_Play2D", 0u, [this](const char* sound) {
        return Start("Sound_Play2D", sound,
                     [=](tonekit::ContainerRef& out) { return tonekit::play(sound, out, PlayMode); });
    });
    BindLocalAction(state, "Sound_PlayStreamed", 0u,
                    [this](const char* sound) { return StartStreamed(sound); });
    Bind(state, "Sound_Stop", [this](unsigned handle) { Stop(handle); });
    BindMusicAndVolume(state);
    Bind(state, "Sound_StartRecording",
         IfThere(tonekit::Driver::Instance,
                 [](tonekit::Driver& driver, const char* name) { driver.startRecording(name); }));
    Bind(state, "Sound_StopRecording",
         IfThere(tonekit::Driver::Instance, [](tonekit::Driver& driver) { driver.stopRecording(); }));
    Bind(state, "Sound_ContainerDebug", [] { tonekit::debug().containers = !tonekit::debug().containers; });
    Bind(state, "Sound_PreCacheSound", [](const char* sound) {
        luax_spend(StepsForFile);
        tonekit::precache(sound);
    });
    Bind(state, "Sound_SetGlobalControlSource", tonekit::ControlSource::setGlobal);
    return true;
}

/// With the match: the menus and the next one have their own volumes.
bool LuaSound::UnregisterFunctions(LuaConfig& state)
{
    if (Volumes* volumes = FindVolumes())
    {
        volumes->setAll(VolumeOwner, 1, 0);
    }
    return ScriptLibrary::UnregisterFunctions(state);
}

void LuaSound::BindMusicAndVolume(LuaConfig& state)
{
    const auto playMusic = IfThere(FindMusic, [](Music& music, const char* track, float fade, float delay) {
        music.play(track, fade, delay);
    });
    Bind(state, "Sound_PlayMusic", [=](const char* track, float fade, float delay) {
        luax_spend(StepsForFile);
        playMusic(track, fade, delay);
    });
    Bind(state, "Sound_StopMusic",
         IfThere(FindMusic, [](Music& music, float fade, float delay) { music.stop(fade, delay); }));
    Bind(state, "Sound_SetVolume",
         IfThere(FindVolumes, [](Volumes& volumes, const char* group, float level, float time) {
             volumes.set(VolumeOwner, group, level, time, false);
         }));
    Bind(state, "Sound_SetVolumeInv",
         IfThere(FindVolumes, [](Volumes& volumes, const char* group, float level, float time) {
             volumes.set(VolumeOwner, group, level, time, true);
         }));
    Bind(state, "Sound_SetVolumeDefault",
         IfThere(FindVolumes, [](Volumes& volumes, const char* group, float time) {
             volumes.set(VolumeOwner, group, 1, time, false);
         }));
}
