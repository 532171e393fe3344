#pragma once

namespace GamePhy
{
/// The ten commands "physics_...": parts that break off, rigs, explosions, panels of buildings. They do
/// nothing without a world, and are refused while it is being stepped. False without a database of commands.
bool RegisterPhysicsCommands();
}
