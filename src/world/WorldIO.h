#pragma once

#include "kits/vault/Chunky.h"
#include "kits/world/Fwd.h"

/// The population of a world in scenarios and saved games: entities, squads, players and what the simulation
/// knows besides. A scenario holds what a match begins with; a saved game also the state of every object, so
/// that the match goes on as if it had never been left.
namespace WorldIO
{
void Save(Chunky& out, World& world, bool savedGame);

/// Into a world without population. Throws Chunky::Exception when the data is damaged; the world is then to
/// be destroyed.
void Load(Chunky& in, World& world, bool savedGame);
}
