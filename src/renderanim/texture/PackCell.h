#pragma once

#include <algorithm>
#include <cstdint>

namespace sp
{
class Texture;
}

/// How one image lies on the page of a texture pack: its edges are repeated all around, so that filtering
/// finds no neighbour on any level of the page.
namespace ra::PackCell
{
inline constexpr uint32_t Gutter = 4; // texels around the image
inline constexpr int Levels = 3;      // of the page; on the last one the gutter is still a texel wide
inline constexpr uint32_t Unit = 16;  // texels; places are multiples of it: a whole block on the last level

/// Units that a side of that many texels takes.
inline constexpr uint32_t GetUnits(uint32_t texels)
{
    return (texels + 2 * Gutter + Unit - 1) / Unit;
}

/// A side without the upper mip levels.
inline uint32_t ShrinkSide(int side, uint32_t shift)
{
    return std::max(uint32_t(side) >> shift, 1u);
}

/// Writes the source without its `shift` upper levels. Blocks of the page's own format are taken over
/// unchanged.
bool Write(sp::Texture& source, uint32_t shift, sp::Texture& page, uint32_t x, uint32_t y);
}
