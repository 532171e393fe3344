#pragma once

#include "terrain/TextureInterface.h"

namespace Dirt
{
namespace TT
{
class TerrainTexture;
}

/// The paint of the ground as the renderer takes it.
class TerrainTextureInterface : public TextureInterface
{
public:
    explicit TerrainTextureInterface(TT::TerrainTexture& texture) : mTexture(texture) {}

    bool HasSpecular() const override;
    int GetDetailShift() const override;
    sp::Texture* GetAreaTexture(const ChunkQuadtreeNode& area, int layer) const override;
    sp::Texture* GetCellTexture(int, int, int) const override { return nullptr; }
    bool GetAreaUV(const ChunkQuadtreeNode& area, UVTransform& out) const override;
    bool GetCellUV(int, int, UVTransform&) const override { return false; }
    void CollectCellTextures(int column, int row, bool secondPass,
                             std::vector<sp::Texture*>& out) const override;
    void CollectCellMasks(int column, int row, std::vector<sp::Texture*>& out) const override;

private:
    TT::TerrainTexture& mTexture;
};
}
