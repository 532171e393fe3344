#include "world/WorldScenery.h"

#include "world/FlatGround.h"
#include "world/GEWorld.h"

static WorldScenery* installed = nullptr;

WorldScenery& WorldScenery::Get()
{
    static WorldScenery plain;
    return installed ? *installed : plain;
}

void WorldScenery::Install(WorldScenery* scenery)
{
    installed = scenery;
}

std::unique_ptr<SimTerrain> WorldScenery::LoadTerrain(Chunky&, GEWorld& world)
{
    return std::make_unique<FlatGround>(world.GetMapSizeX(), world.GetMapSizeZ());
}
