#pragma once

#include "tools/makedata/land/MapRecipe.h"

class Entity;

namespace Dirt
{
class Terrain;
}

/// What a map has on its ground besides paint.
namespace GroundCover
{
/// Grass, and a decal under each supply point.
void Add(const MapRecipe& map, Dirt::Terrain& terrain);

/// Smoke from the chimney of a kiln, as an action of the ground. The commands must be known.
void AddSmoke(const Entity& kiln, Dirt::Terrain& terrain);

/// Along the shores, in the same way.
void AddWaterSounds(const MapRecipe& map, Dirt::Terrain& terrain);
}
