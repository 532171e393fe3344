#pragma once

#include <cstdint>

namespace ra
{
/// Packs 16 words 0xAARRGGBB, top row first, into one 4x4 block of texture format 13, 14 or 15. In format 13
/// pixels less than half opaque become holes.
void EncodeBlock(int format, const uint32_t (&pixels)[16], uint8_t* block);

/// Packs an image; blocks that stick out repeat its last pixels. The pitches are bytes from one row of
/// pixels, or of blocks, to the next.
void EncodeBlocks(int format, const uint8_t* pixels, int pitch, int width, int height, uint8_t* blocks,
                  int blockPitch);
}
