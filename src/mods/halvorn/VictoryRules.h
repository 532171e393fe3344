#pragma once

#include "kits/pack/ModSetup.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// Asked at the end of each frame. The last side that is alive wins. With victory points, all sides but the
/// one that holds the most supply points lose one every three seconds, and a side without any is defeated.
/// Campaign missions end as their scripts say.
void ApplyVictoryRules(World&, const ModSetup&);

/// Nobody has won when the last of all sides fall in the same frame.
bool IsEverybodyBeaten(World&);

bool HasHeadquarters(const Player&);

/// What a player's headquarters brings every five seconds, so that a side without supply points can come
/// back.
float GetBaseIncome(const Player&);

/// At the end of each frame.
void PayBaseIncome(World&);

/// Supply points that a team holds.
int CountSupplyPoints(const World&, int team);
}
