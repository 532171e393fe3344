#pragma once

#include <cstdint>
#include <vector>

#include "kits/world/World.h"

namespace Halvorn
{
/// Counts what the match has cost, for its end: squads of both sides, and time.
class Losses
{
public:
    /// Looks anew when the simulation went on.
    void Update(World&, const Player& viewer);
    void Clear() { *this = {}; }

    int GetOurs() const { return mOurs; }
    int GetTheirs() const { return mTheirs; }

    /// Since the first look: a counterattack goes on in the world of the mission before.
    int GetSeconds(const World&) const;

    /// In a chunk of its own, which older saved games lack.
    void Save(Chunky&) const;
    void Load(Chunky&);

private:
    static constexpr uint32_t None = ~0u;

    struct Known
    {
        uint32_t squad, owner; // ids
        bool isEnemy;
    };

    std::vector<Known> mAlive;
    int mOurs = 0, mTheirs = 0;
    uint32_t mFrame = None, mFirstFrame = None; // of the simulation
};
}
