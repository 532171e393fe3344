#pragma once

#include <cstdint>

namespace sp
{
/// The 4x4 blocks of texture formats 13, 14 and 15: 8 bytes a block for 13, 16 for the others.
int GetBlockBytes(int format);

/// Unpacks one block to 16 words 0xAARRGGBB, top row first.
void DecodeBlock(int format, const uint8_t* block, uint32_t (&pixels)[16]);

/// Unpacks rows of blocks. The pitches are bytes from one row of blocks, or of pixels, to the next.
void DecodeBlocks(int format, const uint8_t* blocks, int blockPitch, int width, int height, uint8_t* out,
                  int outPitch);
}
