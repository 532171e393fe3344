#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "kits/world/Fwd.h"
#include "kits/world/Paths.h"
#include "world/CameraDefaults.h"
#include "world/WaypointManager.h"

class AtmosphereObjInterface;
class CameraMan;

namespace ra
{
class Atmosphere;
}

/// One loaded world: the simulation and everything around it, for as long as the match lasts.
class GEWorld
{
public:
    /// Takes over the simulation that the mod has made. A map without a size gets the simulation's own one.
    GEWorld(World* world, std::array<uint32_t, 2> mapSize);

    /// Shuts down what still runs.
    ~GEWorld();
    GEWorld(const GEWorld&) = delete;
    GEWorld& operator=(const GEWorld&) = delete;

    /// Destroys the simulation with all that is in it, then the rest. Everything is null afterwards.
    void Shutdown();

    World* GetWorld() const { return mWorld; }
    SimTerrain* GetTerrain() const { return mTerrain.get(); }
    ra::Atmosphere* GetAtmosphere() const { return mAtmosphere.get(); }
    WallSplineInterface* GetWallSplines() const { return mWallSplines.get(); }
    WaypointManager* GetWaypoints() const { return mWaypoints.get(); }

    /// Through which the mod changes the weather.
    AtmosphereObjInterface* GetAtmosphereInterface() const { return mAtmosphereInterface.get(); }

    float GetMapSizeX() const { return mMapSizeX; }
    float GetMapSizeZ() const { return mMapSizeZ; }

    /// Never null.
    void SetTerrain(std::unique_ptr<SimTerrain> terrain);
    void SetAtmosphere(std::shared_ptr<ra::Atmosphere> atmosphere);
    void SetWallSplines(std::unique_ptr<WallSplineInterface> splines);
    void SetWaypoints(std::unique_ptr<WaypointManager> waypoints);

    CameraMan* camera = nullptr; // the game's, while the match shows this world
    CameraDefaults cameraDefaults;

private:
    World* mWorld;
    float mMapSizeX, mMapSizeZ;
    std::unique_ptr<SimTerrain> mTerrain;
    std::unique_ptr<AtmosphereObjInterface> mAtmosphereInterface;
    std::shared_ptr<ra::Atmosphere> mAtmosphere;
    std::unique_ptr<WallSplineInterface> mWallSplines;
    std::unique_ptr<WaypointManager> mWaypoints;
};
