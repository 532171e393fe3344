#pragma once

#include "nis/playback/StreamKind.h"
#include "nis/streams/RemainInterface.h"
#include "renderanim/anim/PlayState.h"

namespace NIS
{
/// A model that acts in a cinematic. It is no entity, but may become one at the end.
struct ActorStreamInfo final : InfoOf<ActorStreamInfo>
{
    static constexpr const char* KindName = "Actor";
    static constexpr bool IsPlaced = true;
    enum : uint32_t
    {
        Transform,
        Commands,
        Visibility,
        Extra, // the switches "vehiclephysics" and "animatedbv"
        CustomAnimations,
        ChannelCount
    };

    ActorStreamInfo();
    bool GetParameter(const char* name, std::string& value) const override;
    bool SetParameter(const char* name, const char* value) override;
    bool IsValid() const override;

    std::string blueprint;
    bool remain = false;
    bool snap = false; // it is put on the ground, whatever height its transform has
    RemainInfo remainInfo;
};

using ActorStream = StreamOf<ActorStreamInfo>;

class ActorInstance final : public InstanceOf<ActorStreamInfo>
{
public:
    /// A variable on its way from one recorded value to the next.
    struct Ramp
    {
        dca::Key variable;
        float fromTime, fromValue, toTime, toValue;
    };

    using InstanceOf::InstanceOf;

    /// The visual goes.
    void Reset() override;
    void StopCustomAnimations();

    VisualId visual = 0;
    float playedUntil = -1; // the next events lie after this time
    size_t nextCommand = 0; // among the events of its channel
    std::vector<Ramp> ramps;
    std::vector<ra::PlayStateHandle> customAnimations;
    bool hasCustomAnimations = false;
};

class ActorStreamFactory final : public FactoryOf<ActorStreamInfo, ActorInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const ActorStream& stream) const override;
};
}
