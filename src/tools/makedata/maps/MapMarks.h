#pragma once

#include "tools/makedata/maps/MapRecipe.h"

namespace Dirt::TT
{
class RenderCompositeSplats;
class RenderCompositeStrips;
}

/// What lies on the tiles of a map.
namespace MapMarks
{
/// On each bank from the ford to the camp, and from there out over the hills.
void LayRoad(const MapRecipe& map, Dirt::TT::RenderCompositeStrips& strips);

/// Bare earth, gravel and puddles. They are stamped into the map of materials, which must be painted.
void ScatterSplats(const MapRecipe& map, Dirt::TT::RenderCompositeSplats& splats);
}
