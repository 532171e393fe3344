#pragma once

#include <memory>

class Chunky;

namespace Dirt
{
struct GrassGrid;

/// The grass of one chunk in a file: one folder, which a bare chunk has too.
namespace GrassChunk
{
/// The grid may be null.
void Save(Chunky& out, const GrassGrid* grid);

/// Null for a bare chunk. A grid that is no square has the side 0. Throws Chunky::Exception.
std::unique_ptr<GrassGrid> Load(Chunky& in);
}
}
