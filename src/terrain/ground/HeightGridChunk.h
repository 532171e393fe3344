#pragma once

#include "terrain/ground/HeightGrid.h"

class Chunky;

namespace Dirt
{
/// A height grid in a file: one folder, with everything but the measures compressed.
namespace HeightGridChunk
{
void Save(Chunky& out, const HeightGrid& grid);

/// Throws Chunky::Exception for another size than expected, too, and for heights that are none.
HeightGrid Load(Chunky& in, uint32_t width, uint32_t height);

/// Of any size that the data can fill.
HeightGrid LoadAnySize(Chunky& in);
}
}
