#pragma once

#include <cstddef>

#include "kits/calc/Types.h"

class SimTerrain;

namespace Dirt
{
class TerrainMaterial;
}

namespace Phy
{
class World;
}

/// The physics of a match. It is only seen: the simulation never hears of it. Main thread.
namespace GamePhy
{
/// Makes the one world, without ground. Its tunables come from "data:game/physics_globals.lua".
Phy::World& CreatePhysicsWorld(bool isMultithreaded);

/// All objects must have given their bodies back.
void DestroyPhysicsWorld();

/// Null while there is none. The rest does nothing then.
Phy::World* GetWorld();

/// Replaces the ground; without a terrain it is a level floor. Bodies wake where the terrain is deformed. The
/// terrain must live until the next call, or the end of the world.
void InitTerrainPhysics(SimTerrain* terrain);

/// What the next ground is made of. Not owned; may be null.
void SetTerrainMaterialSource(const Dirt::TerrainMaterial* materials);
const Dirt::TerrainMaterial* GetTerrainMaterialSource();

void StepWorld(float seconds);
void SetMaxPhantoms(size_t count);

/// Pushes the loose bodies away from a point, before the next step. Strengths are impulses, in kg m/s.
void ApplySphereImpulse(const Math::Vector3f& centre, float radius, float strengthAtCentre,
                        float strengthAtRim);
}
