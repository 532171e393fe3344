#include "app/SoundStart.h"

#include <algorithm>

#include "app/GameAppData.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/GraphicsSettings.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/tone/Tone.h"

namespace
{
using Driver = tonekit::Singleton<tonekit::MilesDriver>;

float GetVolume(const char* setting)
{
    return float(std::min(SystemConfig::GetSetting(setting), 255u)) / 255;
}

/// Each call applies all volumes.
class SoundCallback : public SystemConfig::Callback
{
public:
    void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override { Apply(); }

    void Apply()
    {
        tonekit::VolumeManager::setMasterVolume(GetVolume("MasterVolume"));
        if (auto* volumes = tonekit::Singleton<tonekit::VolumeManager>::instance())
        {
            volumes->set("Menu", {"Music", "LoadScreen"}, GetVolume("MusicVolume"));
            volumes->set("Menu", "SFXMaster", GetVolume("SfxVolume"));
            volumes->set("Menu", {"Speech", "SinglePlayerSpeech"}, GetVolume("SpeechVolume"));
        }
    }
};

struct State
{
    bool isStarted = false;
    SoundCallback callback;
    int callbackHandle = -1;
};

State& TheState()
{
    static State state;
    return state;
}

bool IsWanted()
{
    int32_t isEnabled = 1;
    AppConfigFiles::Get()->user.GetInt("sound_enabled", isEnabled);
    return isEnabled == 1 && !Plat::Options::Exist("nosound");
}

SoundSettings::Machine Measure()
{
    SoundSettings::Machine machine{1024, Plat::GetPhysicalProcessorCount()};
    Plat::System::GetPhysicalMemoryTotal(machine.memoryMB);
    return machine;
}

/// The driver's number for the arrangement of speakers that the player chose.
int GetSpeakerCode(uint32_t arrangement)
{
    switch (arrangement)
    {
    case 0:
        return 144;
    case 1:
        return 128;
    case 2:
        return 112;
    case 3:
        return 96;
    case 6:
        return 32; // headphones
    default:
        return 2; // stereo
    }
}

/// A first start without sound saves the graphics settings, but none of these.
bool HasSavedSound()
{
    return SystemConfig::GetSetting("SoundFrequency") != SystemConfig::NoValue &&
           SystemConfig::GetSetting("SoundConfig") != SystemConfig::NoValue;
}

/// Where nothing is stored yet, or when the machine is to be judged anew, the choice is stored.
SoundSettings::Choice ReadSettings()
{
    constexpr uint32_t unknownArrangement = 7;
    const SoundSettings::Machine machine = Measure();
    SoundSettings::Choice choice = SoundSettings::Choose(machine);
    const bool isAutomatic = GraphicsSetup::UseAutomaticSettings() || !HasSavedSound();
    if (isAutomatic)
    {
        SystemConfig::SetSetting({{KeyOf("SoundVoices"), uint32_t(choice.voices)},
                                  {KeyOf("SoundFrequency"), uint32_t(choice.rate)},
                                  {KeyOf("SoundConfig"), unknownArrangement}});
    }
    else
    {
        choice.voices = SoundSettings::GetVoiceCount();
        choice.rate = int(SystemConfig::GetSetting("SoundFrequency"));
        if (machine.processors >= 2)
        {
            choice.reverbChannels = std::max(0, int(SystemConfig::GetSetting("envReverbChannels")));
        }
    }
    if (int channels; Plat::Options::Get("sirChannels", channels))
    {
        choice.reverbChannels = channels;
    }
    else if (isAutomatic || machine.processors < 2)
    {
        SystemConfig::SetSetting(KeyOf("envReverbChannels"), uint32_t(choice.reverbChannels));
    }
    return choice;
}

tonekit::Setup MakeSetup(int voices)
{
    const std::string folder = "data:sound\\";
    tonekit::Setup setup;
    setup.voices = voices;
    setup.soundFolder = folder;
    setup.waveFolder = folder + "wav\\";
    setup.emitterFolder = folder + "Emitters";
    setup.behaviours = folder + "EffectBehaviors\\*.bsc";
    setup.behaviourOverride = folder + "EffectBehaviors\\Override\\";
    setup.scenario = GameAppData::Get()->gameInfo.scenario.baseName;
    setup.voiceGroups = folder + "VoiceGroups";
    setup.streamingFolders = folder + "StreamingFolders";
    setup.recording = Plat::Options::Get("tonekitRec");
    setup.globals = {"Race",      "Combat",        "TacMap",    "Wetness", "RainDuration",
                     "TimeOfDay", "RainIntensity", "CameraFoW", "GameType"};
    setup.streamContainers = !Plat::Options::Exist("noStreamContainers");
    return setup;
}

/// Percent in the file; 100 when it says nothing sensible.
float ReadMix(const char* key)
{
    int32_t percent = 100;
    AppConfigFiles::Get()->application.GetInt(key, percent);
    return float(percent < 1 ? 100 : percent) / 100;
}
}

int SoundSettings::GetVoiceCount()
{
    const uint32_t stored = SystemConfig::GetSetting("SoundVoices");
    const int voices = stored <= 32 ? 32 : stored < 128 || stored == SystemConfig::NoValue ? 64 : 128;
    if (stored != uint32_t(voices))
    {
        SystemConfig::SetSetting(KeyOf("SoundVoices"), uint32_t(voices));
    }
    return voices;
}

SoundSettings::Choice SoundSettings::Choose(const Machine& machine)
{
    const unsigned memory = (machine.memoryMB + 15) / 16 * 16;
    const bool isFast = machine.processors >= 2;
    Choice choice;
    choice.voices = memory <= 512 ? 32 : memory <= 1024 || !isFast ? 64 : 128;
    choice.rate = memory <= 768 || !isFast ? 22050 : 44100;
    choice.reverbChannels = !isFast || memory <= 512 ? 0 : memory <= 768 ? 1 : 2;
    return choice;
}

bool AppInit::InitSound()
{
    State& state = TheState();
    if (state.isStarted || !IsWanted())
    {
        return true;
    }
    const SoundSettings::Choice choice = ReadSettings();
    const tonekit::Setup setup = MakeSetup(choice.voices);

    constexpr int reserve = 10; // voices that the driver keeps for itself
    Driver::create();
    if (!Driver::instance()->init({GetSpeakerCode(SystemConfig::GetSetting("SoundConfig")),
                                   setup.streamContainers, choice.rate, choice.voices - reserve, reserve,
                                   choice.reverbChannels, "MilesRedist"}))
    {
        dbTimeStampedTracefAux("SOUND -- Failed to initialize Miles driver!");
        ShutdownSound();
        return true;
    }
    Driver::instance()->SetCoordinateSystem(0);
    if (!tonekit::init(setup))
    {
        ShutdownSound();
        dbTimeStampedTracefAux("SOUND -- Failed to initialize ToneKit!");
        return true;
    }

    state.isStarted = true;
    state.callbackHandle =
        SystemConfig::RegisterCallback(&state.callback, {KeyOf("MasterVolume"), KeyOf("MusicVolume"),
                                                         KeyOf("SpeechVolume"), KeyOf("SfxVolume")});
    state.callback.Apply();

    AppConfigFiles::Get()->application.SetSection("sound");
    Driver::instance()->setMasterMix(ReadMix("MasterMixDry"), ReadMix("MasterMixWet"));
    tonekit::debug().containers = Plat::Options::Exist("containerDebug");
    return true;
}

void AppInit::ShutdownSound()
{
    State& state = TheState();
    SystemConfig::UnregisterCallback(state.callbackHandle);
    state.callbackHandle = -1;
    tonekit::shutdown();
    state.isStarted = false;
}
