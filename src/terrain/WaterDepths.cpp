#include "terrain/WaterDepths.h"

#include <algorithm>
#include <vector>

#include "kits/draw/Device.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
WaterDepths::WaterDepths() = default;
WaterDepths::~WaterDepths() = default;

void WaterDepths::Paint(const TerrainParts& parts)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const TerrainLayout& layout = parts.layout;
    const HeightGrid& ground = parts.heightManager->grid;
    std::vector<uint8_t> pixels(size_t(layout.vertsX) * layout.vertsY); // dry at first
    const TChunkManager& chunks = *parts.chunkManager;
    chunks.ForEachIn(chunks.GetGridRect(), [&](const ChunkRenderRecord& chunk) {
        const HeightGrid* surface = parts.heightManager->water.Find(chunk.column, chunk.row);
        const MathPrim::Rect2i rect = layout.GetChunkRect(chunk.column, chunk.row);
        for (int y = rect.ymin; surface && y <= rect.ymax; ++y)
        {
            for (int x = rect.xmin; x <= rect.xmax; ++x)
            {
                const float depth =
                    surface->GetHeightAt(x - rect.xmin, y - rect.ymin) - ground.GetHeightAt(x, y);
                const float share = std::clamp((depth - Highest) / (Deepest - Highest), 0.0f, 1.0f);
                uint8_t& pixel = pixels[size_t(y) * layout.vertsX + size_t(x)];
                pixel = std::max(pixel, uint8_t(share * 255 + 0.5f));
            }
        }
    });
    if (!mTexture)
    {
        mTexture.reset(device->CreateTexture());
        mTexture->SetName("Depths of the water");
    }
    mTexture->Create({.width = layout.vertsX, .height = layout.vertsY, .format = sp::Texture::FormatRed});
    mTexture->Upload({}, pixels.data(), int(layout.vertsX));

    // each vertex in the middle of its pixel
    const Math::Vector2f first = layout.VertexToWorld(0, 0);
    const float scaleX = 1 / (layout.spacing * float(layout.vertsX)),
                scaleY = 1 / (layout.spacing * float(layout.vertsY));
    mScaleOffset = {scaleX, scaleY, 0.5f / float(layout.vertsX) - first.x * scaleX,
                    0.5f / float(layout.vertsY) - first.y * scaleY};
}
}
