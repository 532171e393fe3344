#pragma once

#include <memory>

class Chunky;

namespace Dirt
{
class Terrain;

/// The ground in scenarios and saved games: one folder with a chunk for each of its parts.
namespace TerrainIO
{
void Save(Chunky& out, const Terrain& terrain);

/// Null when no ground follows; the reader stays where it was then. Throws Chunky::Exception for a damaged
/// one.
std::unique_ptr<Terrain> Load(Chunky& in);

/// From now on worlds have the ground that their files bring along. Once, at the start of the program.
void Register();
}
}
