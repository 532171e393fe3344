#pragma once

#include <span>
#include <string>
#include <vector>

#include "simvis/dispatch/AnimatorDispatchListener.h"

namespace NIS
{
struct SquadRecord;

/// What an actor is to be in the world.
struct RemainInfo
{
    std::string ebpName;
    std::string squadName, eGroupName; // empty for none
    int32_t playerIndex = 0;           // the index plus 1; 0 for none
    int32_t element = -1;              // within its squad; -1 keeps it out
    bool squadLeader = false, elementLeader = false;
};

/// Turns the actors that remain at the end of a cinematic into entities.
class RemainInterface
{
public:
    struct EntityData
    {
        std::string name, blueprint;
        VisualId visualId;
        Math::Matrix43f transform;
        RemainInfo info;
        std::vector<std::pair<dca::Key, dca::Key>> states;
        std::vector<std::pair<dca::Key, float>> variables;
    };
    using SquadData = SquadRecord;

    virtual ~RemainInterface() = default;

    /// Appends the visuals that belong to the world from now on.
    virtual void CreateRemainingActors(std::span<const EntityData> entities,
                                       std::span<const SquadData> squads, std::vector<VisualId>& adopted) = 0;
};
}
