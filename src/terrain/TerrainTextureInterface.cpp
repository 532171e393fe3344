#include "terrain/TerrainTextureInterface.h"

#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/paint/TerrainTexture.h"

namespace Dirt
{
bool TerrainTextureInterface::HasSpecular() const
{
    return mTexture.GetSettings().specular;
}

int TerrainTextureInterface::GetDetailShift() const
{
    return mTexture.GetSettings().detailShift;
}

sp::Texture* TerrainTextureInterface::GetAreaTexture(const ChunkQuadtreeNode& area, int layer) const
{
    return mTexture.GetChunkTexture(area, layer);
}

bool TerrainTextureInterface::GetAreaUV(const ChunkQuadtreeNode& area, UVTransform& out) const
{
    return mTexture.GetChunkUV(area, out);
}

void TerrainTextureInterface::CollectCellTextures(int column, int row, bool secondPass,
                                                  std::vector<sp::Texture*>& out) const
{
    mTexture.GetComposite().GetTileCompositor().GetCellTextures(column, row, secondPass, out);
}

void TerrainTextureInterface::CollectCellMasks(int column, int row, std::vector<sp::Texture*>& out) const
{
    mTexture.GetComposite().GetTileCompositor().GetCellMasks(column, row, out);
}
}
