#pragma once

#include <vector>

#include "kits/pack/ModSetup.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// The markers "start_1", "start_2", ... in the order in which players get them: as they are numbered, or
/// drawn by lot.
std::vector<Math::Vector2f> FindStartPlaces(World&, bool isRandom);

/// The building and the squads of the player's race, and the squads that he has chosen to bring along. They
/// look to the middle of the map.
void PlaceStartingForces(World&, Player&, const RaceBag&, const ModSetup::Player&, Math::Vector2f place);
}
