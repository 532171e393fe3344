#pragma once

#include "kits/calc/Types.h"

class Chunky;

namespace Dirt
{
class HeightGrid;
class TerrainLayout;

/// Old files keep the heights of a chunk as a tree of triangle fans.
namespace OldHeightTree
{
/// Writes the heights of the chunk's vertices where the tree knows them. inFolder: the form that came last.
/// Throws Chunky::Exception.
void Load(Chunky& in, bool inFolder, const TerrainLayout& layout, const MathPrim::Rect2i& chunk,
          HeightGrid& grid);
}
}
