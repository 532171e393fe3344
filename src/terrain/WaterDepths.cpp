#include "terrain/WaterDepths.h"

#include <algorithm>
#include <vector>

#include "kits/draw/Device.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
WaterDepths::WaterDepths() = default;
WaterDepths::~WaterDepths() = default;

void WaterDepths::Repaint(const TerrainParts& parts, const MathPrim::Rect2i& vertices)
{
    const TerrainLayout& layout = parts.layout;
    const MathPrim::Rect2i part{std::max(vertices.xmin, 0), std::min(vertices.xmax, int(layout.vertsX) - 1),
                                std::max(vertices.ymin, 0), std::min(vertices.ymax, int(layout.vertsY) - 1)};
    const int width = part.xmax - part.xmin + 1, height = part.ymax - part.ymin + 1;
    if (!mTexture || width < 1 || height < 1)
    {
        return;
    }
    const HeightGrid& ground = parts.heightManager->grid;
    std::vector<uint8_t> pixels(size_t(width) * size_t(height)); // dry at first
    const TChunkManager& chunks = *parts.chunkManager;
    chunks.ForEachIn(chunks.GetGridRect(), [&](const ChunkRenderRecord& chunk) {
        const HeightGrid* surface = parts.heightManager->water.Find(chunk.column, chunk.row);
        const MathPrim::Rect2i rect = layout.GetChunkRect(chunk.column, chunk.row);
        for (int y = std::max(rect.ymin, part.ymin); surface && y <= std::min(rect.ymax, part.ymax); ++y)
        {
            for (int x = std::max(rect.xmin, part.xmin); x <= std::min(rect.xmax, part.xmax); ++x)
            {
                const float depth =
                    surface->GetHeightAt(x - rect.xmin, y - rect.ymin) - ground.GetHeightAt(x, y);
                const float share = std::clamp((depth - Highest) / (Deepest - Highest), 0.0f, 1.0f);
                uint8_t& pixel = pixels[size_t(y - part.ymin) * size_t(width) + size_t(x - part.xmin)];
                pixel = std::max(pixel, uint8_t(share * 255 + 0.5f));
            }
        }
    });
    mTexture->Upload({part.xmin, part.ymin, width, height}, pixels.data(), width);
}

void WaterDepths::Paint(const TerrainParts& parts)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const TerrainLayout& layout = parts.layout;
    if (!mTexture)
    {
        mTexture.reset(device->CreateTexture());
        mTexture->SetName("Depths of the water");
    }
    mTexture->Create({.width = layout.vertsX, .height = layout.vertsY, .format = sp::Texture::FormatRed});
    Repaint(parts, {0, int(layout.vertsX) - 1, 0, int(layout.vertsY) - 1});

    // each vertex in the middle of its pixel
    const Math::Vector2f first = layout.VertexToWorld(0, 0);
    const float scaleX = 1 / (layout.spacing * float(layout.vertsX)),
                scaleY = 1 / (layout.spacing * float(layout.vertsY));
    mScaleOffset = {scaleX, scaleY, 0.5f / float(layout.vertsX) - first.x * scaleX,
                    0.5f / float(layout.vertsY) - first.y * scaleY};
}
}
