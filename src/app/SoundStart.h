#pragma once

/// Starts the sound library on first use and keeps its volumes in step with the player's settings.
namespace AppInit
{
/// Always true: the game also runs without sound.
bool InitSound();
void ShutdownSound();
}

namespace SoundSettings
{
/// 32, 64 or 128. Another stored value is replaced by one of these.
int GetVoiceCount();

struct Machine
{
    unsigned memoryMB;
    unsigned processors; // cores
};

/// Defaults for a player without saved settings.
struct Choice
{
    int voices;
    int rate;           // Hz
    int reverbChannels; // -1: as the player set it
};
Choice Choose(const Machine& machine);
}
