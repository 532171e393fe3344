#pragma once

#include <memory>

#include "terrain/ground/HeightManager.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/ground/TerrainMaterial.h"
#include "terrain/mesh/TChunkManager.h"

namespace Dirt
{
/// The bare ground: the parts of a terrain that grass, litter, shells and decals lie on.
struct GroundParts
{
    /// The cells of the playable part; the ends are not included.
    MathPrim::Rect2i GetPlayableCells() const
    {
        const int left = int((layout.GetWorldSizeX() - mapSizeX) / layout.spacing) / 2;
        const int top = int((layout.GetWorldSizeZ() - mapSizeZ) / layout.spacing) / 2;
        return {left, left + int(mapSizeX / layout.spacing), top, top + int(mapSizeZ / layout.spacing)};
    }

    float mapSizeX = 0, mapSizeZ = 0; // of the playable part, around the origin
    TerrainLayout layout;
    ChunkHeightBounds chunkHeightBounds;
    std::unique_ptr<HeightManager> heightManager;
    std::unique_ptr<TChunkManager> chunkManager;
    std::unique_ptr<TerrainMaterial> terrainMaterial;
};
}
