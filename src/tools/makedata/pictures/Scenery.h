#pragma once

#include <memory>

#include "renderanim/image/Image.h"
#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/maps/Land.h"

/// Pictures of one of the demo's maps.
class Scenery
{
public:
    explicit Scenery(const MapRecipe& map);

    /// From above, north at the top, as a staff map: shaded hills, contour lines, grid. With `slots`, starts
    /// and supply points are marked.
    std::unique_ptr<ColourImage> DrawMap(int size, bool slots) const;

    /// The land alone, as the minimap needs it: the southernmost row first.
    std::unique_ptr<ColourImage> DrawMinimap(int size) const;

private:
    const MapRecipe& mMap;
    Land mBare, mPlanted;
};
