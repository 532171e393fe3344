#pragma once

struct ScenarioDesc;

/// What a match asks of the sound system as a whole: who is audible when, pauses, and the scenario's music.
/// Without sound nothing happens. The sounds of a place are AmbientAudio's.
namespace MatchSound
{
/// Nothing but the load screen is audible until the mission begins.
void OnLoadBegins();
void OnCounterattackBegins(); // in the same world: what loops there goes on afterwards
void OnMissionBegins();

/// The battle falls silent and the music fades out; the load screen and the interface stay audible.
void OnGameOver();

/// isMatchOver: then nobody waits for what is heard from elsewhere.
void SetFocus(bool hasFocus, bool isMatchOver);

void SetPaused(bool isPaused, bool withMusic);

void PrecacheMusic();

/// Of scenarios for several players; those of a campaign choose theirs in their scripts.
void PlayMusic(const ScenarioDesc& scenario);
void StopMusic();
}
