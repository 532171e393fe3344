#include "terrain/cover/OverlayTexture.h"

#include <algorithm>

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "renderanim/texture/TextureBuilder.h"

namespace Dirt
{
namespace
{
constexpr MathPrim::PackedColour OverlayChecker = 0x80808080, OverlayOutside = 0x10000000;
constexpr float LargestOverlay = 8192; // texels along a side; the measures come from files
}

OverlayTexture::OverlayTexture() = default;
OverlayTexture::~OverlayTexture() = default;

void OverlayTexture::Build(float worldWidth, float worldDepth, float texelsPerUnitX, float texelsPerUnitZ,
                           uint32_t columns, uint32_t rows)
{
    mTiles.clear();
    mTexelsPerUnitX = texelsPerUnitX;
    mTexelsPerUnitZ = texelsPerUnitZ;
    mColumns = mRows = mTileWidth = mTileHeight = 0;
    const float width = worldWidth * texelsPerUnitX, height = worldDepth * texelsPerUnitZ;
    if (columns == 0 || rows == 0 ||
        !(width >= float(columns) && height >= float(rows) && std::max(width, height) <= LargestOverlay))
    {
        return;
    }
    mColumns = columns;
    mRows = rows;
    mTileWidth = uint32_t(width) / columns;
    mTileHeight = uint32_t(height) / rows;
    mVisible = {0, int(width) - 1, 0, int(height) - 1};
    mTiles.resize(size_t(columns) * rows);
    if (!sp::Device::Instance())
    {
        return;
    }
    ColourImage image(mTileWidth, mTileHeight);
    image.SetName("Terrain overlay texture");
    for (uint32_t i = 0; i < image.count; ++i)
    {
        image.data[i] = (i % mTileWidth + i / mTileWidth) % 2 ? 0 : OverlayChecker;
    }
    for (Tile& tile : mTiles)
    {
        tile.texture.reset(TextureBuilder::CreateFromImage(image, sp::Texture::FormatColour, false, false));
        if (!tile.texture)
        {
            dbFatal(__FILE__, __LINE__, "Couldn't build overlay texture.");
        }
    }
}

const OverlayTexture::Tile* OverlayTexture::FindTile(int column, int row) const
{
    const bool isThere = uint32_t(column) < mColumns && uint32_t(row) < mRows;
    return isThere ? &mTiles[size_t(row) * mColumns + size_t(column)] : nullptr;
}

sp::Texture* OverlayTexture::GetTile(int column, int row) const
{
    const Tile* tile = FindTile(column, row);
    return tile ? tile->texture.get() : nullptr;
}

bool OverlayTexture::GetTileUV(int column, int row, Math::Vector4f& offsetScale) const
{
    offsetScale = {0, 0, 1, 1};
    return FindTile(column, row) != nullptr;
}

bool OverlayTexture::IsTileSeen(int column, int row) const
{
    const Tile* tile = FindTile(column, row);
    return tile && tile->isSeen;
}

bool OverlayTexture::Update(std::span<const uint8_t> bytes, uint32_t width, uint32_t height,
                            std::span<const MathPrim::PackedColour> palette)
{
    if (mTiles.empty())
    {
        return false;
    }
    const float scaleX = float(width) / float(std::max(mVisible.xmax - mVisible.xmin + 1, 1));
    const float scaleY = float(height) / float(std::max(mVisible.ymax - mVisible.ymin + 1, 1));
    const auto getColour = [&](uint32_t x, uint32_t y) {
        const int u = int(float(x) * scaleX), v = int(float(y) * scaleY);
        const size_t at = size_t(v - mVisible.ymin) * width + size_t(u - mVisible.xmin);
        const bool isThere = mVisible.Contains(u, v) && at < bytes.size() && bytes[at] < palette.size();
        return isThere ? palette[bytes[at]] : OverlayOutside;
    };
    ColourImage image(mTileWidth, mTileHeight);
    for (uint32_t index = 0; index < mTiles.size(); ++index)
    {
        Tile& tile = mTiles[index];
        if (!tile.texture)
        {
            continue;
        }
        const uint32_t left = index % mColumns * mTileWidth, top = index / mColumns * mTileHeight;
        MathPrim::PackedColour all = 0;
        for (uint32_t i = 0; i < image.count; ++i)
        {
            all |= image.data[i] = getColour(left + i % mTileWidth, top + i / mTileWidth);
        }
        tile.isSeen = all >> 24 != 0;
        TextureBuilder::WriteMipLevel(image, 0, tile.texture.get());
    }
    return true;
}

void OverlayTexture::DrawTerrainTypeOverlay()
{
    dbFatal(__FILE__, __LINE__, "OverlayTexture::DrawTerrainTypeOverlay is unimplemented");
}
}
