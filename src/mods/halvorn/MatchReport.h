#pragma once

class World;

namespace Halvorn
{
/// Lets the world tell the online service how a match ended: its length, and what each player had left.
void InstallMatchReport(World& world);
}
