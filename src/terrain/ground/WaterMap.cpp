#include "terrain/ground/WaterMap.h"

namespace Dirt
{
WaterMap::WaterMap(const TerrainLayout& layout)
    : mLayout(layout), mChunks(size_t(layout.chunksX) * layout.chunksY)
{}

const HeightGrid* WaterMap::Find(int column, int row) const
{
    return mLayout.HasChunk(column, row) ? mChunks[size_t(row) * mLayout.chunksX + size_t(column)].get()
                                         : nullptr;
}

HeightGrid* WaterMap::Find(int column, int row)
{
    return const_cast<HeightGrid*>(std::as_const(*this).Find(column, row));
}

void WaterMap::Set(int column, int row, std::unique_ptr<HeightGrid> surface)
{
    if (mLayout.HasChunk(column, row))
    {
        mChunks[size_t(row) * mLayout.chunksX + size_t(column)] = std::move(surface);
    }
}

float WaterMap::GetHeightAt(int x, int y) const
{
    const TerrainLayout::VertexChunks owners = mLayout.GetChunksOfVertex(x, y);
    for (int i = 0; i < owners.count; ++i)
    {
        const auto [column, row] = owners.chunks[size_t(i)];
        if (const HeightGrid* surface = Find(column, row))
        {
            return surface->GetHeightAt(x - column * mLayout.GetChunkCells(),
                                        y - row * mLayout.GetChunkCells());
        }
    }
    return 0;
}
}
