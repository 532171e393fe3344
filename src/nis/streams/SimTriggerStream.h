#pragma once

#include "nis/playback/StreamKind.h"

class EGroupManager;
class LuaConfig;
class SimTriggerHandler;

namespace NIS
{
/// What a cinematic does to the running game. A skip does all that is left of it.
struct SimTriggerStreamInfo final : InfoOf<SimTriggerStreamInfo>
{
    static constexpr const char* KindName = "SimTrigger";
    static constexpr bool IsPlaced = false;
    enum : uint32_t
    {
        Triggers,      // commands for the one entity of a group
        PointTriggers, // commands at a locator
        Scripts,
        Explosions, // commands at a locator, and death for the actors around it
        ChannelCount
    };

    SimTriggerStreamInfo();
    const char* GetName() const override { return "Sim Trigger"; }
    bool IsValid() const override { return false; } // there is nothing to fetch
};

using SimTriggerStream = StreamOf<SimTriggerStreamInfo>;
using SimTriggerInstance = InstanceOf<SimTriggerStreamInfo>;

class SimTriggerStreamFactory final : public FactoryOf<SimTriggerStreamInfo>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const SimTriggerStream& stream) const override;
};

class SimTriggerExecutor final : public StreamExecutor
{
public:
    /// Without either of the first two it does nothing at all, without the third it runs no scripts.
    SimTriggerExecutor(EGroupManager* groups, SimTriggerHandler* handler, LuaConfig* script)
        : mGroups(groups), mHandler(handler), mScript(script)
    {}

    void SetTime(float, StreamInstance&) override {}
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float from, float to, StreamInstance& instance) override
    {
        RunTriggers(instance, from, to);
    }

private:
    void RunTriggers(StreamInstance& instance, float from, float to) const;
    void TriggerEntity(const EventSimTrigger& event) const;
    void TriggerPoint(const Player& player, const EventSimPointTrigger& event) const;
    void Explode(const Player& player, const EventExplosion& event) const;

    EGroupManager* const mGroups;
    SimTriggerHandler* const mHandler;
    LuaConfig* const mScript;
};
}
