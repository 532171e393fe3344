#pragma once

#include <cstdint>
#include <memory>

#include "renderanim/anim/Anim.h"
#include "renderanim/anim/PlayParams.h"

namespace ra
{
MemPoolHandle GetPlayStatePool();

/// Names a play state of one play list; safe to use after the state has gone.
struct PlayStateHandle
{
    /// From here on the handles of an object's actions belong to its play states.
    static constexpr int FirstActionHandle = 1 << 30;

    bool operator==(const PlayStateHandle&) const = default;
    explicit operator bool() const { return serial != 0; }

    /// Under which the actions run that live as long as the state; 0 for the invalid handle.
    int GetActionHandle() const { return serial ? FirstActionHandle + int(serial % FirstActionHandle) : 0; }

    uint32_t serial = 0;
};

/// One animation while it plays.
class PlayState : public PoolObject<GetPlayStatePool>
{
public:
    enum State : int
    {
        New = 0, // has not been updated yet
        Playing = 1,
        Stopping = 2, // leaves with the next update
        Done = 5      // the same, but it has reached its end
    };

    /// Moves a state on in place of the plain advance.
    class Modifier : public PoolObject<GetPlayStatePool>
    {
    public:
        virtual ~Modifier() = default;

        /// False: the modifier is over and is deleted.
        virtual bool Update(PlayState& state, float seconds) = 0;

        std::unique_ptr<Modifier> next;
    };

    static MemPoolHandle GetMemoryPool() { return GetPlayStatePool(); }

    /// Sets time and position as the mode says. False when the state is done with that. A time that is no
    /// finite number changes nothing.
    bool SetTime(float playTime);

    /// Seconds of the animation between start and end.
    float GetSpan() const;

    /// In front of those that it has.
    void AddModifier(std::unique_ptr<Modifier> modifier);

    /// The fade factor goes to 1 in so many seconds.
    void FadeIn(float seconds);

    /// From where it is, the fade factor goes to 0 in so many seconds. The state stops there.
    void FadeOut(float seconds);

    const Anim* anim = nullptr;
    const AnimContext* context = nullptr; // handed to the animation's samplers
    ChannelMap channelMap;
    std::unique_ptr<Modifier> modifiers;
    int mode = PlayLoop;
    int state = New;
    float time = 0;     // seconds from the start fraction
    float position = 0; // seconds in the animation
    float speed = 1;
    float start = 0, end = 1;
    float weight = 1, fade = 1, floor = 0;
    float fadeRate = 0; // a second
};

/// Seconds that one pass takes at the state's speed; 0 without animation or speed.
float GetPlayStateDuration(const PlayState& state);
}
