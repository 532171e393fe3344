#pragma once

#include "tools/makedata/maps/MapRecipe.h"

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

/// Of places that come in pairs, one on each bank: the pair on level ground that is furthest from all others.
void MoveLoneliestPairToEnd(const MapRecipe& map, std::vector<Math::Vector2f>& places);

/// Smoke from the chimney of a kiln, as an action of the ground. The commands must be known.
void AddSmoke(const Entity& kiln, Dirt::Terrain& terrain);
}
