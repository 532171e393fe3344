#pragma once

#include "terrain/Terrain.h"
#include "terrain/TerrainIO.h"
#include "world/FlatGround.h"
#include "world/GEWorld.h"
#include "world/WorldScenery.h"

namespace Dirt
{
/// Gives worlds the ground that their files bring along. Scenery is what else surrounds them.
template<class Scenery = WorldScenery> class TerrainScenery : public Scenery
{
public:
    std::unique_ptr<SimTerrain> LoadTerrain(Chunky& in, GEWorld& world) override
    {
        std::unique_ptr<Terrain> terrain = TerrainIO::Load(in);
        return terrain ? std::move(terrain) : Scenery::LoadTerrain(in, world);
    }

    void SaveTerrain(Chunky& out, SimTerrain& ground) override
    {
        if (const auto* terrain = dynamic_cast<const Terrain*>(&ground))
        {
            TerrainIO::Save(out, *terrain);
        }
    }
};
}
