#pragma once

#include <span>
#include <vector>

#include "kits/pack/ModSetup.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// The markers "start_1", "start_2", ... Odd ones lie on one side of a map, even ones on the other.
std::vector<Math::Vector2f> FindStartPlaces(World&);

/// One for each player, as far as there are any; team mates stay on one side. Random ones draw from the
/// match.
std::vector<Math::Vector2f> DealStartPlaces(World&, std::span<const ModSetup::Player>, bool isRandom);

/// The building and the squads of the player's race, and the squads that he has chosen to bring along. They
/// look to the middle of the map.
void PlaceStartingForces(World&, Player&, const RaceBag&, const ModSetup::Player&, Math::Vector2f place);
}
