#pragma once

#include <memory>
#include <vector>

#include "terrain/ground/HeightGrid.h"
#include "terrain/ground/TerrainLayout.h"

namespace Dirt
{
/// The water surface of each chunk that has one: a height for every vertex of the chunk. Places at 0 or below
/// are dry.
class WaterMap
{
public:
    /// Dry everywhere. The layout must outlive the map.
    explicit WaterMap(const TerrainLayout& layout);

    /// Null for a dry chunk and outside the grid.
    HeightGrid* Find(int column, int row);
    const HeightGrid* Find(int column, int row) const;

    /// Null takes the water away. Nothing happens outside the grid.
    void Set(int column, int row, std::unique_ptr<HeightGrid> surface);

    /// Of a vertex of the ground; 0 where none of its chunks has water.
    float GetHeightAt(int x, int y) const;

private:
    const TerrainLayout& mLayout;
    std::vector<std::unique_ptr<HeightGrid>> mChunks;
};
}
