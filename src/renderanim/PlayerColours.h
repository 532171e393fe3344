#pragma once

#include <cstdint>
#include <optional>

#include "kits/calc/Types.h"

/// The colours by which players are told apart on everything that belongs to them.
namespace ra
{
struct PlayerColour
{
    std::uint32_t playerIndex = 0; // slot in the match's setup
    MathPrim::PackedColour colour = 0;
    std::uint32_t tint = 0;
};

/// Replaces what the player had. Ids are those of the simulation.
void RegisterPlayerColour(std::uint32_t playerIndex, std::uint32_t playerId, MathPrim::PackedColour colour,
                          std::uint32_t tint);
std::optional<PlayerColour> FindPlayerColour(std::uint32_t playerId);

/// Between matches.
void ForgetPlayerColours();
}
