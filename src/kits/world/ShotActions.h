#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/world/Fwd.h"

/// The actions, each with its sound and effect, that shots start where they leave, hit or miss. Whole armies
/// fire in one frame of the simulation, and the display would falter if it started all of them at once.
class ShotActions
{
public:
    explicit ShotActions(World& world) : mWorld(world) {}

    /// For visuals that are drawn more often than the simulation runs: actions wait for StartSome. Those
    /// still waiting start before the next frame of the simulation. Off: they start at once.
    void SetSpread(bool isSpread);

    /// At an entity, whose visual may go before it starts; null: on the ground.
    void Start(const Entity*, dca::Key action, const Math::Matrix43f* source);

    /// Three calls start all that a frame has left.
    void StartSome();
    void StartAll();

private:
    struct Action
    {
        uint32_t entity; // 0: the ground
        dca::Key name;
        std::optional<Math::Matrix43f> source;
    };

    void StartNext(size_t count);
    void StartNow(const Action&) const;

    World& mWorld;
    std::vector<Action> mActions;
    size_t mStarted = 0; // the first ones
    bool mIsSpread = false;
};
