#pragma once

#include <map>
#include <span>
#include <vector>

#include "dca/Condition.h"
#include "renderanim/anim/PlayList.h"

namespace dca
{
class ActionContainer;
class Context;
}

namespace ra
{
/// Starts an action when an animation passes a moment: a footstep, the flash of a muzzle.
struct AnimEvent
{
    // Times that stand for the moments in the life of a play state.
    static constexpr float AtStart = -2;
    /// at the start; the action may loop and is killed with the state
    static constexpr float WhilePlaying = -1;
    static constexpr float AtFinish = 999;
    static constexpr float AtRemoval = 1000;

    dca::Key anim;
    float time = 0; // seconds in the animation, from 0 up to but without its duration
    dca::Key action;
    dca::ConditionBP condition{};
};

/// The events of one model.
class AnimEventTable
{
public:
    void AddAnimEvent(const AnimEvent& event);
    void ClearAnimEvents() { mEvents.clear(); }

    // Counted through all animations.
    size_t GetAnimEventCount() const;
    const AnimEvent& GetAnimEvent(size_t index) const;

    /// In the order of their times.
    std::span<const AnimEvent> GetEventsOf(dca::Key anim) const;

private:
    std::map<dca::Key, std::vector<AnimEvent>> mEvents;
};

/// An EVCT folder. Reading replaces what the table holds.
void ReadAnimEvents(Chunky& chunky, AnimEventTable& table);
void WriteAnimEvents(Chunky& chunky, const AnimEventTable& table);

/// Watches the play list of one object and starts the actions of its model's events. All that is given must
/// outlive it.
class TriggerAnimEvent : public PlayList::PlayStateUpdate
{
public:
    TriggerAnimEvent(const AnimEventTable& events, const dca::ActionContainer& actions, dca::Context& context,
                     dca::Data& data);

    bool OnStart(PlayState& state, PlayStateHandle handle) override;
    bool OnFinish(PlayState& state) override;
    bool OnRemove(PlayState& state, PlayStateHandle handle) override;
    bool OnStep(PlayState& state, const PlayList::Step& step) override;

    bool firesValuedStartEvents = true; // those at WhilePlaying
    bool firesTimedEvents = true;

private:
    /// Those from `from` up to but without `to`.
    void FireAnimEvents(const PlayState& state, float from, float to);

    const AnimEventTable& mEvents;
    const dca::ActionContainer& mActions;
    dca::Context& mContext;
    dca::Data& mData;
};
}
