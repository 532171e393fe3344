#pragma once

#include <cstdint>
#include <vector>

#include "terrain/ground/HeightGrid.h"

namespace Dirt
{
/// The lowest and highest place of each chunk's ground and of its water, which rays look at first.
class ChunkHeightBounds
{
public:
    struct Chunk
    {
        HeightGrid::Range ground, water; // 0 and 0 without water
    };

    void Resize(uint32_t columns, uint32_t rows);

    /// Null outside the grid.
    Chunk* Find(int column, int row);
    const Chunk* Find(int column, int row) const;

private:
    uint32_t mColumns = 0, mRows = 0;
    std::vector<Chunk> mChunks;
};
}
