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
/// Each Load is called where its Save wrote, and may find nothing there: scenarios may come from programs
/// that lacked a part. What it leaves unread is passed over.
class WorldScenery
{
public:
    virtual ~WorldScenery() = default;

    /// The installed one; without any, a BareScenery.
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

    /// The blueprints that the visuals of a scenario need, to be loaded before it.
    virtual void SavePrecache(Chunky&) = 0;
    virtual void LoadPrecache(Chunky&) = 0;

    /// Shared, for the class is whole only in the layer that makes it. Null: no weather.
    virtual std::shared_ptr<ra::Atmosphere> MakeAtmosphere(AtmosphereObjInterface*) = 0;
    virtual std::shared_ptr<ra::Atmosphere> LoadAtmosphere(Chunky&, AtmosphereObjInterface*) = 0;
    virtual void SaveAtmosphere(Chunky&, const ra::Atmosphere&) = 0;
    virtual bool LoadAtmospherePreset(ra::Atmosphere&, const char*, float) = 0;

    /// The world has just got its weather: joins it to the weather questions of the mod and to the materials.
    virtual void OnAtmosphereSet(GEWorld&) = 0;

    /// Never null. Here: the ground that the file brings along, or level ground without any.
    virtual std::unique_ptr<SimTerrain> LoadTerrain(Chunky& in, GEWorld& world);
    virtual void SaveTerrain(Chunky& out, SimTerrain& terrain);

    /// The world has just got its terrain. Gives the terrain's materials for the mod, or null.
    virtual void* OnTerrainSet(GEWorld&) = 0;
    virtual void StartTerrainActions(GEWorld&) = 0;

    /// Everything visible that is no entity.
    virtual void SaveObjects(Chunky&, GEWorld&) = 0;
    virtual void LoadObjects(Chunky&, GEWorld&) = 0;

    /// The simulation is gone; the ground is still there. Whatever else was seen goes now.
    virtual void OnShutdown(GEWorld&) = 0;

    /// While a world is loaded nothing may break off. Always called in pairs.
    virtual void SuspendOrphans() = 0;
    virtual void ResumeOrphans() = 0;

    virtual std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky&, GEWorld&) = 0;
    virtual void SaveWallSplines(Chunky&, WallSplineInterface&) = 0;
};

/// For matches without a display: ground, and nothing else.
class BareScenery : public WorldScenery
{
public:
    void SavePrecache(Chunky&) override {}
    void LoadPrecache(Chunky&) override {}
    std::shared_ptr<ra::Atmosphere> MakeAtmosphere(AtmosphereObjInterface*) override { return nullptr; }
    std::shared_ptr<ra::Atmosphere> LoadAtmosphere(Chunky&, AtmosphereObjInterface*) override
    {
        return nullptr;
    }
    void SaveAtmosphere(Chunky&, const ra::Atmosphere&) override {}
    bool LoadAtmospherePreset(ra::Atmosphere&, const char*, float) override { return false; }
    void OnAtmosphereSet(GEWorld&) override {}
    void* OnTerrainSet(GEWorld&) override { return nullptr; }
    void StartTerrainActions(GEWorld&) override {}
    void SaveObjects(Chunky&, GEWorld&) override {}
    void LoadObjects(Chunky&, GEWorld&) override {}
    void OnShutdown(GEWorld&) override {}
    void SuspendOrphans() override {}
    void ResumeOrphans() override {}
    std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky&, GEWorld&) override { return nullptr; }
    void SaveWallSplines(Chunky&, WallSplineInterface&) override {}
};
