#pragma once

#include <memory>

#include "kits/vault/Chunky.h"
#include "kits/world/Paths.h"
#include "kits/world/SimTerrain.h"

class AtmosphereObjInterface;
class GEWorld;

namespace ra
{
class Atmosphere;
}

/// What surrounds the simulation in a loaded world: ground, weather, things to look at, walls, broken-off
/// parts. The layers above make all that; the program installs an object of a derived class that reaches
/// them.
///
/// This class itself is a world for a match without display: ground and nothing else to see.
///
/// Each Load is called where its Save wrote, and may find nothing there: scenarios may come from programs
/// that lacked a part. What it leaves unread is passed over.
class WorldScenery
{
public:
    virtual ~WorldScenery() = default;

    static WorldScenery& Get();

    /// Null takes the present one out. The caller keeps it.
    static void Install(WorldScenery* scenery);

    /// How ground is kept in files. Without it all worlds are level. Installed once and for all: the
    /// simulation stands on the same ground, seen or unseen.
    struct TerrainFiles
    {
        std::unique_ptr<SimTerrain> (*load)(Chunky& in); // null when the file has none
        void (*save)(Chunky& out, const SimTerrain& terrain);
    };
    static void InstallTerrain(const TerrainFiles& files);

    /// The blueprints that the pictures of a scenario need, to be loaded before it.
    virtual void SavePrecache(Chunky&) {}
    virtual void LoadPrecache(Chunky&) {}

    /// Shared, for the class is whole only in the layer that makes it. Null: no weather.
    virtual std::shared_ptr<ra::Atmosphere> MakeAtmosphere(AtmosphereObjInterface*) { return nullptr; }
    virtual std::shared_ptr<ra::Atmosphere> LoadAtmosphere(Chunky&, AtmosphereObjInterface*)
    {
        return nullptr;
    }
    virtual void SaveAtmosphere(Chunky&, const ra::Atmosphere&) {}
    virtual bool LoadAtmospherePreset(ra::Atmosphere&, const char*, float) { return false; }

    /// The world has just got its weather: joins it to the weather questions of the mod and to the materials.
    virtual void OnAtmosphereSet(GEWorld&) {}

    /// Never null. Here: the ground that the file brings along, or level ground without any.
    virtual std::unique_ptr<SimTerrain> LoadTerrain(Chunky& in, GEWorld& world);
    virtual void SaveTerrain(Chunky& out, SimTerrain& terrain);

    /// The world has just got its terrain. Gives the terrain's materials for the mod, or null.
    virtual void* OnTerrainSet(GEWorld&) { return nullptr; }
    virtual void StartTerrainActions(GEWorld&) {}

    /// Everything visible that is no entity.
    virtual void SaveObjects(Chunky&, GEWorld&) {}
    virtual void LoadObjects(Chunky&, GEWorld&) {}

    /// The simulation is gone; the ground is still there. Whatever else was seen goes now.
    virtual void OnShutdown(GEWorld&) {}

    /// While a world is loaded nothing may break off. Always called in pairs.
    virtual void SuspendOrphans() {}
    virtual void ResumeOrphans() {}

    virtual std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky&, GEWorld&) { return nullptr; }
    virtual void SaveWallSplines(Chunky&, WallSplineInterface&) {}
};
