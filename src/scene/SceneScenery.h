#pragma once

#include "world/WorldScenery.h"

/// Gives worlds their weather and keeps their visible objects in files. Terrain that draws itself gets its
/// visuals from a class derived from this; any other is covered with grass.
class SceneScenery : public WorldScenery
{
public:
    void SavePrecache(Chunky& out) override;
    void LoadPrecache(Chunky& in) override;

    std::shared_ptr<ra::Atmosphere> MakeAtmosphere(AtmosphereObjInterface* owner) override;
    std::shared_ptr<ra::Atmosphere> LoadAtmosphere(Chunky& in, AtmosphereObjInterface* owner) override;
    void SaveAtmosphere(Chunky& out, const ra::Atmosphere& atmosphere) override;
    bool LoadAtmospherePreset(ra::Atmosphere& atmosphere, const char* path, float blendSeconds) override;
    void OnAtmosphereSet(GEWorld& world) override;

    void* OnTerrainSet(GEWorld& world) override;
    void StartTerrainActions(GEWorld&) override {} // they need the effects and sounds of a match
    void SaveObjects(Chunky& out, GEWorld& world) override;
    void LoadObjects(Chunky& in, GEWorld& world) override;
    void OnShutdown(GEWorld& world) override;

    /// Things break off in a match only.
    void SuspendOrphans() override {}
    void ResumeOrphans() override {}

    /// Walls are joined in a match only; here their chunk is passed over.
    std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky&, GEWorld&) override { return nullptr; }
    void SaveWallSplines(Chunky&, WallSplineInterface&) override {}
};
