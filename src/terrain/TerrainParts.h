#pragma once

#include <map>
#include <memory>

#include "kits/vault/KeptChunks.h"
#include "terrain/TerrainStatistics.h"
#include "terrain/WeatherManager.h"
#include "terrain/cover/GroundParts.h"
#include "terrain/ground/DeformationMask.h"
#include "terrain/paint/TerrainTexture.h"

class TerrainLitterManager;

namespace Dirt
{
class DecalManager;
class GrassManager;
class ShellManager;

/// Everything that one piece of land consists of. The loader fills this; its parts know each other by it.
struct TerrainParts : GroundParts
{
    TerrainParts();
    ~TerrainParts();

    std::unique_ptr<TT::TerrainTexture> terrainTexture; // null: the ground has one plain look
    std::unique_ptr<DeformationMask> deformationMask;
    std::unique_ptr<DecalManager> decalManager;
    std::unique_ptr<GrassManager> grassManager; // null: the map has none, or the settings leave it out
    std::unique_ptr<ShellManager> shellManager;
    std::unique_ptr<TerrainLitterManager> litterManager;
    std::unique_ptr<WeatherManager> weatherManager;
    std::map<uint32_t, KeptChunks> otherParts; // of the file, by the chunk in front of them
    KeptChunks unreadGrass, unreadActions;     // of the file, where settings or a tool have no use for them
    TerrainStatistics statistics;

    bool chunkBoundsReady = false; // of the vertices; files bring them along
    bool chunkMeshesReady = false;
};
}
