#pragma once

#include <map>
#include <memory>

#include "kits/vault/KeptChunks.h"
#include "terrain/TerrainStatistics.h"
#include "terrain/WeatherManager.h"
#include "terrain/ground/HeightManager.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/ground/TerrainMaterial.h"
#include "terrain/mesh/TChunkManager.h"
#include "terrain/paint/TerrainTexture.h"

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
    std::unique_ptr<TT::TerrainTexture> terrainTexture; // null: the ground has one plain look
    std::unique_ptr<TerrainMaterial> terrainMaterial;
    std::unique_ptr<WeatherManager> weatherManager;
    std::map<uint32_t, KeptChunks> otherParts; // of the file, by the chunk in front of them
    TerrainStatistics statistics;

    bool areLevelsReady = false; // of the vertices; files bring them along
    bool areMeshesReady = false;
};
}
