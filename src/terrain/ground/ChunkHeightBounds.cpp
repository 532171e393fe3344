#include "terrain/ground/ChunkHeightBounds.h"

#include <utility>

namespace Dirt
{
void ChunkHeightBounds::Resize(uint32_t columns, uint32_t rows)
{
    mColumns = columns;
    mRows = rows;
    mChunks.assign(size_t(columns) * rows, {});
}

const ChunkHeightBounds::Chunk* ChunkHeightBounds::Find(int column, int row) const
{
    const bool isThere = uint32_t(column) < mColumns && uint32_t(row) < mRows;
    return isThere ? &mChunks[size_t(row) * mColumns + size_t(column)] : nullptr;
}

ChunkHeightBounds::Chunk* ChunkHeightBounds::Find(int column, int row)
{
    return const_cast<Chunk*>(std::as_const(*this).Find(column, row));
}
}
