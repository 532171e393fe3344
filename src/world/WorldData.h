#pragma once

#include <cstdint>

#include "kits/vault/Chunky.h"

class GEWorld;

/// The scene of a scenario or saved game: everything that a GEWorld consists of.
namespace WorldData
{
inline constexpr uint32_t NewestScene = 2006;

void Save(Chunky& out, GEWorld& world, bool savedGame);

/// Reads all versions of the scene, into a world that is still empty. Throws when the data is damaged; the
/// world is then to be shut down.
void Load(Chunky& in, GEWorld& world, bool savedGame, uint32_t sceneVersion);
}
