#include "world/GEWorld.h"

#include "kits/fault/Assert.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/world/World.h"
#include "world/WorldManager.h"
#include "world/WorldScenery.h"

namespace
{
class AtmosphereInterfaceImp : public AtmosphereObjInterface
{
public:
    explicit AtmosphereInterfaceImp(GEWorld& world) : mWorld(world) {}

    bool LoadPreset(const char* path, float blendSeconds) override
    {
        ra::Atmosphere* atmosphere = mWorld.GetAtmosphere();
        return atmosphere && WorldScenery::Get().LoadAtmospherePreset(*atmosphere, path, blendSeconds);
    }

private:
    GEWorld& mWorld;
};

float SizeOrDefault(uint32_t size)
{
    constexpr uint32_t Largest = 16384;
    return size > 0 && size <= Largest ? float(size) : 512.0f;
}
}

GEWorld::GEWorld(World* world, std::array<uint32_t, 2> mapSize)
    : mWorld(world), mMapSizeX(SizeOrDefault(mapSize[0])), mMapSizeZ(SizeOrDefault(mapSize[1])),
      mAtmosphereInterface(std::make_unique<AtmosphereInterfaceImp>(*this))
{
    World::SetCurrent(world);
}

GEWorld::~GEWorld()
{
    Shutdown();
}

void GEWorld::Shutdown()
{
    if (mWorld)
    {
        World* world = std::exchange(mWorld, nullptr);
        world->Destroy();
        World::SetCurrent(nullptr);
        if (WorldManager* manager = WorldManager::Get())
        {
            manager->ShutdownScenarioPack();
        }
        WorldScenery::Get().OnShutdown(*this);
    }
    mTerrain.reset();
    mAtmosphere.reset();
    mWallSplines.reset();
    mWaypoints.reset();
    mAtmosphereInterface.reset();
    cameraDefaults = {};
}

void GEWorld::SetTerrain(std::unique_ptr<SimTerrain> terrain)
{
    Assert(terrain);
    // Physics, materials and visuals let go of the old one when they are told of the new one.
    const std::unique_ptr<SimTerrain> old = std::exchange(mTerrain, std::move(terrain));
    mWorld->SetTerrain(mTerrain.get());
    void* materials = WorldScenery::Get().OnTerrainSet(*this);
    if (DLLTerrainInterface* mod = ModInterface::i()->TerrainInterface())
    {
        mod->SetMaterials(materials);
    }
    mTerrain->PrepareChunks(); // bounds and lines of sight need them, also without a display
}

void GEWorld::SetAtmosphere(std::shared_ptr<ra::Atmosphere> atmosphere)
{
    mAtmosphere = std::move(atmosphere);
    if (mAtmosphere)
    {
        WorldScenery::Get().OnAtmosphereSet(*this);
    }
}

void GEWorld::SetWallSplines(std::unique_ptr<WallSplineInterface> splines)
{
    mWallSplines = std::move(splines);
}

void GEWorld::SetWaypoints(std::unique_ptr<WaypointManager> waypoints)
{
    mWaypoints = std::move(waypoints);
}
