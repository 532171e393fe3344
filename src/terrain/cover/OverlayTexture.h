#pragma once

#include <memory>
#include <vector>

#include "kits/world/TerrainVis.h"
#include "terrain/ground/TerrainLayout.h"

namespace sp
{
class Texture;
}

namespace Dirt
{
/// The overlay as one texture for each chunk. Without a device it has the measures alone.
class OverlayTexture final : public TerrainOverlayInterface
{
public:
    OverlayTexture();
    ~OverlayTexture() override;

    /// A grey checkerboard until the first Update. All of it is the visible rectangle.
    void Build(float worldWidth, float worldDepth, float texelsPerUnitX, float texelsPerUnitZ,
               uint32_t columns, uint32_t rows);

    /// The texels that Update fills from its bytes; the others are faintly dark.
    void SetVisibleRect(const MathPrim::Rect2i& rect) { mVisible = rect; }

    // Null and false outside the grid.
    sp::Texture* GetTile(int column, int row) const;
    bool GetTileUV(int column, int row, Math::Vector4f& offsetScale) const;

    /// False where drawing it would change nothing.
    bool IsTileSeen(int column, int row) const;

    float GetTexelsPerUnitX() const override { return mTexelsPerUnitX; }
    float GetTexelsPerUnitZ() const override { return mTexelsPerUnitZ; }
    bool Update(std::span<const uint8_t> bytes, uint32_t width, uint32_t height,
                std::span<const MathPrim::PackedColour> palette) override;
    void DrawTerrainTypeOverlay() override;
    void SetShown(bool isShown) override { mIsShown = isShown; }
    bool IsShown() const { return mIsShown; }

private:
    struct Tile
    {
        std::unique_ptr<sp::Texture> texture;
        bool isSeen = true;
    };

    const Tile* FindTile(int column, int row) const;

    float mTexelsPerUnitX = 0, mTexelsPerUnitZ = 0;
    uint32_t mTileWidth = 0, mTileHeight = 0; // texels
    MathPrim::Rect2i mVisible = TerrainLayout::EmptyRect;
    uint32_t mColumns = 0, mRows = 0;
    bool mIsShown = false;
    std::vector<Tile> mTiles;
};
}
