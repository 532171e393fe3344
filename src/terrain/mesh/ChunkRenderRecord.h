#pragma once

#include <memory>

#include "kits/calc/Types.h"
#include "kits/vault/KeptChunks.h"
#include "terrain/mesh/GrassGrid.h"
#include "terrain/mesh/LightContext.h"
#include "terrain/mesh/TerrainMesh.h"

namespace Dirt
{
/// What is drawn of a chunk, or of a square of chunks.
struct ChunkRenderRecord
{
    int column = 0, row = 0; // of a chunk
    std::unique_ptr<TerrainMesh> mesh;
    std::unique_ptr<TerrainMesh> water; // null when dry
    float waterLevel = 0;               // the height that most of the water has
    LightContext lightContext, waterLightContext;
    std::unique_ptr<GrassGrid> grass; // of a chunk; null for a bare one
    KeptChunks unreadGrass;           // as the file has it, while the settings leave grass out
};
}
