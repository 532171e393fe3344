#pragma once

#include "tools/makedata/modeller/Occluders.h"

namespace Modeller
{
/// Cuts the painted shapes into charts and gives each chart a place of its own in a square atlas, as big as
/// it can be; what can hardly be seen gets less. Sets `uv` and `chart` at all levels of detail, which share
/// the texels of the finest. Throws std::runtime_error when there are more charts than the atlas has room
/// for.
///
/// The result has for each texel the chart whose rectangle it lies in, or -1.
std::vector<int> Unwrap(std::span<Shape> shapes, const Occluders& occluders, int side);
}
