#pragma once

#include "kits/pack/SmallInterfaces.h"
#include "kits/world/TerrainVis.h"

namespace Halvorn
{
/// What the program has lent to the mod for a match. Everything may be null.
struct Services final : DLLSimVisInterface,
                        DLLNISEngineInterface,
                        DLLSplineInterface,
                        DLLWaypointInterface,
                        DLLAtmosphereInterface,
                        DLLDCAInterface,
                        DLLTerrainInterface,
                        DLLWeatherInterface
{
    DLLSimVisInterface::Services visuals{};
    NISEngineInterface* cinematics = nullptr;
    WallSplineInterface* splines = nullptr;
    WaypointInterface* waypoints = nullptr;
    AtmosphereObjInterface* atmosphere = nullptr;
    DCAInterface* models = nullptr;
    void* terrainMaterial = nullptr;
    TerrainOverlayInterface* terrainOverlay = nullptr;

    void Initialize(const DLLSimVisInterface::Services& services) override { visuals = services; }
    void Shutdown() override { visuals = {}; }
    void SetEngine(NISEngineInterface* engine) override { cinematics = engine; }
    void SetSplines(WallSplineInterface* object) override { splines = object; }
    void SetWaypoints(WaypointInterface* object) override { waypoints = object; }
    void SetAtmosphere(AtmosphereObjInterface* object) override { atmosphere = object; }
    void SetHost(DCAInterface* host) override { models = host; }
    void SetMaterials(void* material) override { terrainMaterial = material; }
    void SetOverlay(void* texture) override
    {
        if (terrainOverlay)
        {
            terrainOverlay->SetShown(false);
        }
        terrainOverlay = static_cast<TerrainOverlayInterface*>(texture);
    }
    void Reset() override {} // the game keeps nothing of its own about the ground

    /// The game has no weather of its own: the atmosphere keeps its values.
    float QueryFirst(float value) override { return value; }
    void Reserved() override {}
    float QueryThird(float value) override { return value; }
};
}
