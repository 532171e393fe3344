#pragma once

class GEWorld;
struct MapRecipe;

/// The stone walls around a village: an entity for each section, and the splines that join them.
void PlaceWalls(const MapRecipe& map, GEWorld& scene);
