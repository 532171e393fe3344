#pragma once

class World;
class MapRecipe;

/// Crates, barrels and gates: things that the simulation knows nothing of. While it lives they are objects of
/// a view manager, and so are saved with the map.
class Props
{
public:
    Props(const MapRecipe& map, const World& world);
    ~Props();
    Props(const Props&) = delete;
    Props& operator=(const Props&) = delete;
};
