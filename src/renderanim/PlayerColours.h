#pragma once

#include <cstdint>
#include <optional>

#include "kits/calc/Types.h"

namespace Inv
{
class ResourceRef;
}

/// The colours by which players are told apart on everything that belongs to them. Main thread.
namespace ra
{
struct PlayerColour
{
    uint32_t playerIndex = 0; // slot in the match's setup
    MathPrim::PackedColour colour = 0;
    uint32_t tint = 0;
};

/// Replaces what the player had. Ids are those of the simulation.
void RegisterPlayerColour(uint32_t playerIndex, uint32_t playerId, MathPrim::PackedColour colour,
                          uint32_t tint);
std::optional<PlayerColour> FindPlayerColour(uint32_t playerId);

/// Yellow for an unknown player.
MathPrim::Colour GetPlayerColour(uint32_t playerId);

/// Between matches.
void ForgetPlayerColours();

/// Grows with every change of the colours, which makes all that was derived from them out of date.
uint32_t GetPlayerColoursRevision();

/// A texture set multiplied by the player's colour, made once for each colour. The source itself, with the
/// reason in the log, when the player is unknown or there can be no such texture.
Inv::ResourceRef MakeTeamTexture(uint32_t playerId, const Inv::ResourceRef& source);
}
