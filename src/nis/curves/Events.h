#pragma once

#include <string>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"
#include "kits/pack/Commands.h"
#include "nis/curves/Event.h"

namespace raclip
{
class CmdBase;
}

/// The kinds of event. Read fills a new event, its time included, from its chunk.
namespace NIS
{
/// A recorded command for an actor.
struct EventAnimCmd final : EventOf<EventAnimCmd, EventKind::AnimCmd>
{
    EventAnimCmd();
    ~EventAnimCmd() override;
    EventAnimCmd& operator=(const EventAnimCmd& other);
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::unique_ptr<raclip::CmdBase> command; // may be null
};

struct EventCameraCut final : EventOf<EventCameraCut, EventKind::CameraCut>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string cameraName;
};

struct EventCurveKey final : EventOf<EventCurveKey, EventKind::CurveKey>
{
    /// How a handle follows its neighbours. Any other number leaves it as it is.
    enum TangentMode : uint32_t
    {
        Free,   // keeps its direction
        Linear, // points at the neighbour
        Zero    // going out: the value holds until the next key
    };

    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    float value = 0;
    Math::Vector2f inTangent{-1, 0}, outTangent{1, 0}; // seconds, value
    uint8_t keyFlag = 0;                               // kept for tools
    uint32_t inMode = Free, outMode = Free;
};

struct EventBool final : EventOf<EventBool, EventKind::Bool>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    bool value = true;
};

struct EventCameraFade final : EventOf<EventCameraFade, EventKind::CameraFade>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    MathPrim::PackedColour colour = 0xFF000000;
    float duration = 1;
};

/// Starts the effect of a slot.
struct EventTrigger final : EventOf<EventTrigger, EventKind::Trigger>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    int32_t effectSlot = 0; // as the file has it: test it
    float scale = 1, alpha = 1, advanceTime = 0;
    bool follow = true;
};

struct EventSound final : EventOf<EventSound, EventKind::Sound>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string soundName;   // without extension
    bool orphanFlag = false; // it may outlive the cinematic
};

/// A mark for tools: written, never read back.
struct EventDialogue final : EventOf<EventDialogue, EventKind::Dialogue>
{
    void Save(Chunky& out) const override;
};

struct EventSimTrigger final : EventOf<EventSimTrigger, EventKind::SimTrigger>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string groupName;
    CommandList commands;
};

struct EventKeyValue final : EventOf<EventKeyValue, EventKind::KeyValue>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    Dictionary::Key key = GetKeyDictionary().GetKey("empty"), value = key; // of GetKeyDictionary
};

/// An image over the screen, placed in fractions of it.
struct CameraCard
{
    std::string texture;
    Math::Vector2f position{0, 0}, size{1, 1};
    float startAlpha = 1, endAlpha = 1, fadeTime = 0;
    uint8_t cardFlag = 1;
};

struct EventCameraCard final : EventOf<EventCameraCard, EventKind::CameraCard>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::vector<CameraCard> cards;
};

struct EventSimPointTrigger final : EventOf<EventSimPointTrigger, EventKind::SimPointTrigger>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string locatorName;
    CommandList commands;
};

struct EventVesk final : EventOf<EventVesk, EventKind::Vesk>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string scriptName; // a line of mission script
};

struct EventExplosion final : EventOf<EventExplosion, EventKind::Explosion>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::string locatorName;
    float radius = 5;
    CommandList commands;
};

/// Holds a model, and the new one when that is loaded anew.
class FollowedModel
{
public:
    FollowedModel();
    FollowedModel(const FollowedModel& other);
    FollowedModel& operator=(const FollowedModel& other);
    ~FollowedModel();

    /// Below "data:". False, and it holds nothing, when there is no such model.
    bool Fetch(const std::string& fileName);
    const Inv::ResourceRef& Get() const; // an ra::RenderModel, or empty

private:
    struct Follower;
    std::unique_ptr<Follower> mFollower;
};

/// Plays an animation of a model file on an actor.
struct EventAnimation final : EventOf<EventAnimation, EventKind::Animation>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    Dictionary::Key animation;
    int32_t mode = 0;
    std::string fileName;
    float blendIn = 0, blendOut = 0;
    FollowedModel resource;
};

struct EventAmbientLight final : EventOf<EventAmbientLight, EventKind::AmbientLight>
{
    struct Entry
    {
        std::string name;
        MathPrim::PackedColour colour = 0;
        float first = 0, second = 0;
    };

    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::vector<Entry> entries;
    std::vector<Math::Vector3f> coefficients;
    float factor = 1;
};

struct EventMovie final : EventOf<EventMovie, EventKind::Movie>
{
    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    int32_t movieValue = 0;
};

struct EventFog final : EventOf<EventFog, EventKind::Fog>
{
    struct Stop
    {
        float position = 0;
        MathPrim::PackedColour colour = 0;
    };

    void Save(Chunky& out) const override;
    void Read(Chunky& in);

    std::vector<Stop> firstGradient, secondGradient;
};
}
