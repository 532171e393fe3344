#include "gamevis/MatchScenery.h"

#include "kits/fault/Assert.h"
#include "physics/game/OrphanManager.h"
#include "simvis/MaterialManager.h"
#include "simvis/SimVis.h"
#include "simvis/TerrainVisual.h"
#include "simvis/walls/WallSplineManager.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainActionInterface.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

void MatchScenery::OnAtmosphereSet(GEWorld& world)
{
    Assert(MaterialManager::Get());
    SceneScenery::OnAtmosphereSet(world);
    MaterialManager::Get()->weather = world.GetAtmosphere();
}

void* MatchScenery::OnTerrainSet(GEWorld& world)
{
    SceneScenery::OnTerrainSet(world);
    auto* terrain = dynamic_cast<Dirt::Terrain*>(world.GetTerrain());
    Dirt::TerrainMaterial* materials = terrain ? terrain->GetParts().terrainMaterial.get() : nullptr;
    MaterialManager::Get()->SetTerrain(materials, world.GetTerrain());
    TerrainVisualFactory::SetSimTerrain(world.GetTerrain());
    return materials;
}

void MatchScenery::LoadObjects(Chunky& in, GEWorld& world)
{
    SceneScenery::LoadObjects(in, world);
    TerrainVisualFactory::EnsureTerrainVisuals(Viz::Manager::Get());
}

void MatchScenery::StartTerrainActions(GEWorld& world)
{
    if (auto* terrain = dynamic_cast<TerrainVis*>(world.GetTerrain()))
    {
        terrain->GetTerrainActionManager()->StartActions();
    }
}

std::unique_ptr<WallSplineInterface> MatchScenery::LoadWallSplines(Chunky& in, GEWorld& world)
{
    return WallSplineManager::Create(in, *world.GetWorld());
}

void MatchScenery::SaveWallSplines(Chunky& out, WallSplineInterface& splines)
{
    dynamic_cast<WallSplineManager&>(splines).Save(out);
}

void MatchScenery::OnShutdown(GEWorld& world)
{
    if (auto* terrain = dynamic_cast<TerrainVis*>(world.GetTerrain()))
    {
        terrain->GetTerrainActionManager()->EndActions(); // while their effects and sounds are still there
    }
    SceneScenery::OnShutdown(world);
    TerrainVisualFactory::SetSimTerrain(nullptr);
    MaterialManager::Get()->SetTerrain(nullptr, nullptr);
    MaterialManager::Get()->weather = nullptr;
}

void MatchScenery::SuspendOrphans()
{
    mWereOrphansEnabled = GamePhy::OrphanManager::GetGeneral().IsEnabled();
    GetVisualPhysicsInterface().SetOrphansEnabled(false);
}

void MatchScenery::ResumeOrphans()
{
    GetVisualPhysicsInterface().SetOrphansEnabled(mWereOrphansEnabled);
}
