#pragma once

/// Starts the sound library when somebody first needs it, and keeps its volumes as the player set them.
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

/// What a player hears who has not chosen yet.
struct Choice
{
    int voices;
    int rate;           // Hz
    int reverbChannels; // -1: as the player set it
};
Choice Choose(const Machine& machine);
}
