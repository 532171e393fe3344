#pragma once

class GEWorld;
class MapRecipe;

/// The stone walls: an entity for each section, and the splines that join them.
void PlaceWalls(const MapRecipe& map, GEWorld& scene);
