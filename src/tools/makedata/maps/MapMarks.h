#pragma once

#include "tools/makedata/land/MapRecipe.h"

namespace Dirt::TT
{
class RenderCompositeSplats;
class RenderCompositeStrips;
}

/// What lies on the tiles of a map.
namespace MapMarks
{
/// The ruts of roads and tracks, where they are dry.
void LayRoads(const MapRecipe& map, Dirt::TT::RenderCompositeStrips& strips);

/// Bare earth, gravel and puddles. They are stamped into the map of materials, which must be painted.
void ScatterSplats(const MapRecipe& map, Dirt::TT::RenderCompositeSplats& splats);
}
