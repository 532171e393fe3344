#pragma once

#include <memory>

#include "terrain/HeightManager.h"
#include "terrain/TChunkManager.h"
#include "terrain/TerrainLayout.h"
#include "terrain/TerrainStatistics.h"

namespace Dirt
{
/// Everything that one piece of land consists of. Whoever loads it fills this; its parts know each other by
/// it.
struct TerrainParts
{
    float mapSizeX = 0, mapSizeZ = 0; // of the playable part, around the origin
    TerrainLayout layout;
    ChunkHeightBounds chunkHeightBounds;
    std::unique_ptr<HeightManager> heightManager;
    std::unique_ptr<TChunkManager> chunkManager;
    TerrainStatistics statistics;

    bool areLevelsReady = false; // of the vertices; files bring them along
    bool areMeshesReady = false;
};
}
