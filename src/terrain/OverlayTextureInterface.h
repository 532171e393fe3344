#pragma once

#include "terrain/TextureInterface.h"
#include "terrain/cover/OverlayTexture.h"

namespace Dirt
{
/// The overlay as the renderer takes it: one whole texture for each chunk.
class OverlayTextureInterface final : public TextureInterface
{
public:
    explicit OverlayTextureInterface(const OverlayTexture& overlay) : mOverlay(overlay) {}

    bool HasSpecular() const override { return false; }
    int GetDetailShift() const override { return 0; }
    sp::Texture* GetAreaTexture(const ChunkQuadtreeNode&, int) const override { return nullptr; }
    bool GetAreaUV(const ChunkQuadtreeNode&, UVTransform&) const override { return false; }

    /// Null too where it is all clear.
    sp::Texture* GetCellTexture(int column, int row, int) const override
    {
        return mOverlay.IsTileSeen(column, row) ? mOverlay.GetTile(column, row) : nullptr;
    }
    bool GetCellUV(int column, int row, UVTransform& out) const override
    {
        Math::Vector4f uv;
        const bool isThere = mOverlay.GetTileUV(column, row, uv);
        out = {uv.x, uv.y, uv.z, uv.w};
        return isThere;
    }

    void CollectCellTextures(int column, int row, bool, std::vector<sp::Texture*>& out) const override
    {
        sp::Texture* texture = GetCellTexture(column, row, Diffuse);
        out.assign(texture ? 1 : 0, texture);
    }

    void CollectCellMasks(int, int, std::vector<sp::Texture*>& out) const override { out.clear(); }

private:
    const OverlayTexture& mOverlay;
};
}
