#include "match/MatchSound.h"

#include "kits/tone/Tone.h"
#include "kits/vault/FilePath.h"
#include "world/ScenarioDesc.h"

namespace
{
// A match sets its volumes under this name, and so never those of the menus or of scripts. The group of what
// the load screen plays has the same name.
constexpr const char* VolumeSource = "LoadScreen";
constexpr const char* LoadScreenGroup = "LoadScreen";

tonekit::VolumeManager* GetVolumes()
{
    return tonekit::Singleton<tonekit::VolumeManager>::instance();
}

tonekit::MusicManager* GetMusic()
{
    return tonekit::Singleton<tonekit::MusicManager>::instance();
}
}

void MatchSound::OnLoadBegins()
{
    if (tonekit::VolumeManager* volumes = GetVolumes())
    {
        volumes->set(VolumeSource, LoadScreenGroup, 0, 0, true);
    }
}

void MatchSound::OnCounterattackBegins()
{
    tonekit::endAllSounds(); // or the last words of the mission before would go on in this one
    OnLoadBegins();
}

void MatchSound::OnMissionBegins()
{
    if (tonekit::VolumeManager* volumes = GetVolumes())
    {
        volumes->setAll(VolumeSource, 1, 0);
    }
}

void MatchSound::OnGameOver()
{
    if (tonekit::VolumeManager* volumes = GetVolumes())
    {
        constexpr float musicFade = 2; // seconds
        volumes->set(VolumeSource, {"UI", "Music", LoadScreenGroup}, 0, 0, true);
        volumes->set(VolumeSource, "Music", 0, musicFade, false);
    }
}

void MatchSound::SetFocus(bool hasFocus, bool isMatchOver)
{
    tonekit::muteAll(!hasFocus && (isMatchOver || !tonekit::hasNetworkClient()));
}

void MatchSound::SetPaused(bool isPaused, bool withMusic)
{
    const tonekit::VolumeManager* volumes = GetVolumes();
    const int spared = withMusic || !volumes ? -1 : volumes->groupIndex("music");
    if (isPaused)
    {
        tonekit::pauseAllSounds(spared);
    }
    else
    {
        tonekit::resumeAllSounds(spared);
    }
}

void MatchSound::PrecacheMusic()
{
    if (!tonekit::initialized())
    {
        return;
    }
    for (const std::string& path : FilePath::FindFiles("data:sound/music/*.bsc", true, 2))
    {
        tonekit::precache(path.c_str());
    }
}

void MatchSound::PlayMusic(const ScenarioDesc& scenario)
{
    tonekit::MusicManager* music = GetMusic();
    if (music && scenario.scenarioType == ScenarioDesc::Multiplayer && !scenario.music.empty())
    {
        music->play(scenario.music.c_str());
    }
}

void MatchSound::StopMusic()
{
    if (tonekit::MusicManager* music = GetMusic())
    {
        music->stop(1, 0);
    }
}
