#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

namespace Dirt
{
class ChunkQuadtree;
class HeightGrid;
class TerrainLayout;
class WaterMap;

/// Gives vertices their levels. For any threshold the vertices with that level or a higher one make a surface
/// without gaps: each vertex is at least as important as those that need it.
namespace TerrainLod
{
inline constexpr int BaseLevel = 5; // of all that single chunks show; larger squares ask for one more each

/// Which borders of a rectangle got new levels: the chunks behind them need new ones, too.
enum Border : uint8_t
{
    Left = 1,
    Right = 2,
    Top = 4,
    Bottom = 8
};

/// The vertices of one square, by its heights alone: of a chunk whose ground has changed, or of a piece of
/// water. The answer is a set of Border.
uint8_t ActivateRect(HeightGrid& grid, const MathPrim::Rect2i& rect);

/// All vertices of a map.
void Build(const TerrainLayout& layout, HeightGrid& grid, const WaterMap& water, ChunkQuadtree& quadtree);
}
}
