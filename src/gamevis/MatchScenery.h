#pragma once

#include "scene/SceneScenery.h"

/// The scenery of a match that is seen: also gives the ground its visuals, and tells the material manager of
/// ground and weather. The visuals must be set up.
class MatchScenery final : public SceneScenery
{
public:
    void OnAtmosphereSet(GEWorld& world) override;
    void* OnTerrainSet(GEWorld& world) override;
    void LoadObjects(Chunky& in, GEWorld& world) override;
    void StartTerrainActions(GEWorld& world) override;
    std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky& in, GEWorld& world) override;
    void SaveWallSplines(Chunky& out, WallSplineInterface& splines) override;
    void OnShutdown(GEWorld& world) override;
    void SuspendOrphans() override;
    void ResumeOrphans() override;

private:
    bool mWereOrphansEnabled = false;
};
