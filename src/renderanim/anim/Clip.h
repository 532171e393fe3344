#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

class Chunky;

/// Calls on an animator, kept with their time so that they can be made again on another one.
namespace raclip
{
class CmdBase
{
public:
    enum Kind : int
    {
        SetEventKind,
        SetStateKind,
        SetVariableKind,
        StartActionKind,
        StopActionKind,
        SetActionParameterKind,
        SetTargetTransformKind,
        SetTargetVisualKind
    };

    virtual ~CmdBase() = default;

    virtual Kind GetKind() const = 0;
    float GetTime() const { return mTime; } // seconds from the start of the recording
    virtual std::unique_ptr<CmdBase> CloneAtTime(float time) const = 0;
    std::unique_ptr<CmdBase> Clone() const { return CloneAtTime(mTime); }

    /// One data chunk.
    void Write(Chunky& out) const;

protected:
    explicit CmdBase(float time) : mTime(time) {}
    CmdBase(const CmdBase&) = default;
    virtual void WriteFields(Chunky& out) const = 0;

    float mTime;
};

/// What is the same in all kinds but for the class.
template<class Self, CmdBase::Kind K> class Cmd : public CmdBase
{
public:
    Kind GetKind() const final { return K; }
    std::unique_ptr<CmdBase> CloneAtTime(float time) const final
    {
        auto copy = std::make_unique<Self>(static_cast<const Self&>(*this));
        copy->mTime = time;
        return copy;
    }

protected:
    explicit Cmd(float time) : CmdBase(time) {}
};

struct SetEventCmd final : Cmd<SetEventCmd, CmdBase::SetEventKind>
{
    SetEventCmd(float time, dca::Key event) : Cmd(time), event(event) {}
    void WriteFields(Chunky& out) const override;

    dca::Key event;
};

struct SetStateCmd final : Cmd<SetStateCmd, CmdBase::SetStateKind>
{
    SetStateCmd(float time, dca::Key state, dca::Key value) : Cmd(time), state(state), value(value) {}
    void WriteFields(Chunky& out) const override;

    dca::Key state, value;
};

struct SetVariableCmd final : Cmd<SetVariableCmd, CmdBase::SetVariableKind>
{
    SetVariableCmd(float time, dca::Key variable, float value, bool interpolate)
        : Cmd(time), variable(variable), value(value), interpolate(interpolate)
    {}
    void WriteFields(Chunky& out) const override;

    dca::Key variable;
    float value;
    bool interpolate;
};

struct StartActionCmd final : Cmd<StartActionCmd, CmdBase::StartActionKind>
{
    StartActionCmd(float time, dca::Key action, uint8_t parameter, int32_t actionIndex)
        : Cmd(time), action(action), parameter(parameter), actionIndex(actionIndex)
    {}
    void WriteFields(Chunky& out) const override;

    dca::Key action;
    uint8_t parameter;
    int32_t actionIndex; // shared with the command that stops it; not the id of a live action
};

struct StopActionCmd final : Cmd<StopActionCmd, CmdBase::StopActionKind>
{
    StopActionCmd(float time, int32_t actionIndex) : Cmd(time), actionIndex(actionIndex) {}
    void WriteFields(Chunky& out) const override;

    int32_t actionIndex;
};

struct SetActionParameterCmd final : Cmd<SetActionParameterCmd, CmdBase::SetActionParameterKind>
{
    SetActionParameterCmd(float time, dca::Key parameter, dca::Key value)
        : Cmd(time), parameter(parameter), value(value)
    {}
    void WriteFields(Chunky& out) const override;

    dca::Key parameter, value;
};

struct SetTargetTransform final : Cmd<SetTargetTransform, CmdBase::SetTargetTransformKind>
{
    SetTargetTransform(float time, dca::Key target, const Math::Matrix43f& transform)
        : Cmd(time), target(target), transform(transform)
    {}
    void WriteFields(Chunky& out) const override;

    dca::Key target;
    Math::Matrix43f transform;
};

struct SetTargetVisual final : Cmd<SetTargetVisual, CmdBase::SetTargetVisualKind>
{
    SetTargetVisual(float time, dca::Key target, uint32_t targetNumber)
        : Cmd(time), target(target), targetNumber(targetNumber)
    {}
    void WriteFields(Chunky& out) const override;

    dca::Key target;
    uint32_t targetNumber; // of a track in a clip, of an actor's stream in a cinematic
};

/// Null, and nothing is read, unless the next chunk is a command. Throws for a broken one.
std::unique_ptr<CmdBase> ReadCommand(Chunky& in);
}

/// The places of a recorded object, in the order in which they were set.
struct TransformKeyList
{
    struct Key
    {
        float time;
        Math::Matrix43f transform;
        bool interpolate;
    };

    /// Of several transforms at one time the last is kept.
    void SetKey(float time, const Math::Matrix43f& transform, bool interpolate);

    /// The largest float without keys.
    float GetFirstTime() const;

    std::vector<Key> keys;
};

/// What one animator was told during a recording.
struct ClipTrack
{
    /// The notes stay.
    void Clear();

    uint32_t id = 0;
    std::string name; // of the visual
    TransformKeyList transforms;
    std::vector<std::unique_ptr<raclip::CmdBase>> commands;
    std::vector<std::pair<std::string, std::string>> notes; // key and value, for editors
};

/// A recording of several animators.
struct ClipList
{
    /// It stays where it is while the list lives.
    ClipTrack& AddTrack(uint32_t id, std::string name);
    void Clear() { tracks.clear(); }

    uint32_t framesPerSecond = 0;
    std::vector<std::unique_ptr<ClipTrack>> tracks;
};

using Clip = ClipList;

namespace ClipFile
{
/// False when it could not be written; a file that was there is then unchanged.
bool Save(const std::string& path, const Clip& clip);

/// Null when there is no such file, and, with a warning, when it is broken.
std::unique_ptr<Clip> Load(const std::string& path);
}
