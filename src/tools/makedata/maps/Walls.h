#pragma once

class GEWorld;
class MapRecipe;

/// Walls and fences: an entity for each section, and the splines that join them.
void PlaceWalls(const MapRecipe& map, GEWorld& scene);
