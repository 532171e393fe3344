#pragma once

#include <string>
#include <vector>

#include "kits/tone/SoundFile.h"
#include "kits/tone/Tone.h"

class LuaConfig;

namespace tonekit
{
/// A function given by points, in straight lines between them and level beyond its ends.
struct Curve
{
    struct Point
    {
        float x, y;
    };
    std::vector<Point> points; // x never falls; at least one

    float At(float x) const;
};

/// One sound file of a patch.
struct Clip
{
    std::string path;
    double length = 0;     // seconds
    bool streamed = false; // read while it plays; else it lies in the memory of the output
};

/// What a channel steers.
enum class Steered
{
    Volume,
    Pitch,
    Lowpass // share of the high frequencies that passes
};

struct Channel
{
    Steered steered;
    Curve curve;
    int global = -1; // index in Setup::globals, whose value counts instead of the sound's own
};

/// A description file as it was read.
struct Patch : ContainerBP
{
    std::vector<std::shared_ptr<const Clip>> clips; // at least one
    std::string group = "SFXMaster";
    bool isMusic = false; // lies below music/
    float volume = 1;
    float lowestPitch = 1, highestPitch = 1;
    float priority = 5;        // the highest are heard when there are too many
    float near = 5, far = 120; // distances: full volume up to the one, silence from the other on
    std::vector<Channel> channels;

    /// The sounds of a file take turns without playing the same one twice in a row.
    const std::shared_ptr<const Clip>& PickClip() const;

private:
    friend class PatchReader;
    mutable size_t mLastPick = ~size_t(0);
};

/// Finds and reads the sounds of the game's files.
class PatchReader
{
public:
    /// Gets the samples of a short file, to keep them.
    using Keeper = std::function<void(const std::shared_ptr<const Clip>&, Samples&&)>;

    PatchReader(const Setup& setup, Keeper keeper);

    /// The path that a name means, without extension: equal for all spellings.
    std::string GetPath(const char* name) const;

    /// Throws SoundError. Sound files that are missing cost a warning as long as one is left.
    std::shared_ptr<const Patch> Read(const std::string& path);

private:
    void ReadDescription(LuaConfig& file, Patch& patch, const std::string& path);
    void ReadChannels(LuaConfig& file, Patch& patch);
    void AddClip(Patch& patch, const std::string& path, bool streamed);

    const Setup& mSetup;
    std::string mSoundFolder, mWaveFolder;
    Keeper mKeeper;
    std::map<std::string, std::weak_ptr<const Clip>> mClips; // by path, so that patches share them
};
}
