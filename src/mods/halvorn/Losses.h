#pragma once

#include <cstdint>
#include <vector>

#include "kits/world/World.h"

namespace Halvorn
{
/// Counts the squads that the sides have lost, for the end of the match.
class Losses
{
public:
    /// Looks anew when the simulation went on.
    void Update(const World&, const Player& viewer);
    void Clear() { *this = {}; }

    int GetOurs() const { return mOurs; }
    int GetTheirs() const { return mTheirs; }

    /// In a chunk of its own, which older saved games lack.
    void Save(Chunky&) const;
    void Load(Chunky&);

private:
    struct Known
    {
        uint32_t squad; // id
        bool isEnemy;
    };

    std::vector<Known> mAlive;
    int mOurs = 0, mTheirs = 0;
    uint32_t mFrame = ~0u; // of the simulation
};
}
