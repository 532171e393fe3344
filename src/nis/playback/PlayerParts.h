#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

class ScreenFade;

namespace MathPrim
{
class Camera;
}

/// What the player needs of single kinds of stream. Their executors implement it, and the player finds them
/// when they are handed to it.
namespace NIS
{
class Cinematic;
class StreamInstance;
struct SquadRecord;

/// Of the actors' executor: hands those that stay over to the world. After DoAtEnd, before the instances'
/// Reset.
class RemainHandler
{
public:
    virtual void ProcessRemain(std::span<const SquadRecord> squads) = 0;

protected:
    ~RemainHandler() = default;
};

/// Of the sounds' executor. The master sound is the first event of a sound stream whose parameter "groupname"
/// is "NIS", when that event is at time 0; the cinematic takes its time from it.
class MasterSoundSource
{
public:
    virtual void StartMasterSound(StreamInstance& instance, uint32_t eventId) = 0;

    /// Seconds; nothing when it isn't playing.
    virtual std::optional<float> GetMasterSoundTime(StreamInstance& instance, uint32_t eventId) = 0;

protected:
    ~MasterSoundSource() = default;
};

/// Of the atmosphere's executor. Each Capture is followed by exactly one Restore.
class EnvironmentSnapshot
{
public:
    virtual void Capture() = 0;
    virtual void Restore() = 0;

protected:
    ~EnvironmentSnapshot() = default;
};

/// Of the animations' executor: the cameras inside the models that it plays.
class ModelCameraSource
{
public:
    /// In the world, at that time. False when no model has a camera of that name, in any letter case.
    virtual bool FindModelCamera(float time, const std::string& name, MathPrim::Camera& camera) = 0;

protected:
    ~ModelCameraSource() = default;
};

/// A match's view is made anew when settings change, so the fade is asked for each time.
class ScreenFadeHolder
{
public:
    virtual ScreenFade* GetScreenFade() = 0; // null while the match is unseen

protected:
    ~ScreenFadeHolder() = default;
};
}
