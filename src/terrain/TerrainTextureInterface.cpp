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
    TT::TerrainTexture::Picture picture;
    if (!mTexture.FindPicture(area.chunks, picture))
    {
        return nullptr;
    }
    return layer == Diffuse ? picture.diffuse : picture.specular;
}

bool TerrainTextureInterface::GetAreaUV(const ChunkQuadtreeNode& area, UVTransform& out) const
{
    TT::TerrainTexture::Picture picture;
    if (!mTexture.FindPicture(area.chunks, picture))
    {
        return false;
    }
    out = {picture.offsetU, picture.offsetV, picture.scaleU, picture.scaleV};
    return true;
}

void TerrainTextureInterface::CollectCellTextures(int column, int row, bool secondPass,
                                                  std::vector<sp::Texture*>& out) const
{
    mTexture.GetTileCompositor().CollectCellTextures(column, row, secondPass, out);
}

void TerrainTextureInterface::CollectCellMasks(int column, int row, std::vector<sp::Texture*>& out) const
{
    mTexture.GetTileCompositor().CollectCellMasks(column, row, out);
}
}
