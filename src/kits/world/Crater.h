#pragma once

#include "kits/calc/Types.h"
#include "kits/world/Fwd.h"

/// Digs a bowl with a low rim, lets the units in it down onto the new ground, and burns the grass around it.
/// Nothing happens without a radius, or on ground that can't be changed. Paths stay as they are.
void MakeCrater(World&, const Math::Vector2f& place, float radius);
