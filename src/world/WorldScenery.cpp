#include "world/WorldScenery.h"

#include "world/FlatGround.h"
#include "world/GEWorld.h"

namespace
{
WorldScenery* installed = nullptr;
WorldScenery::TerrainFiles terrainFiles{};
}

WorldScenery& WorldScenery::Get()
{
    static BareScenery plain;
    return installed ? *installed : plain;
}

void WorldScenery::Install(WorldScenery* scenery)
{
    installed = scenery;
}

void WorldScenery::InstallTerrain(const TerrainFiles& files)
{
    terrainFiles = files;
}

std::unique_ptr<SimTerrain> WorldScenery::LoadTerrain(Chunky& in, GEWorld& world)
{
    std::unique_ptr<SimTerrain> terrain = terrainFiles.load ? terrainFiles.load(in) : nullptr;
    return terrain ? std::move(terrain)
                   : std::make_unique<FlatGround>(world.GetMapSizeX(), world.GetMapSizeZ());
}

void WorldScenery::SaveTerrain(Chunky& out, SimTerrain& terrain)
{
    if (terrainFiles.save)
    {
        terrainFiles.save(out, terrain);
    }
}
