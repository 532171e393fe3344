#include "kits/draw/BlockImage.h"

namespace sp
{
namespace
{
uint32_t Expand565(uint32_t c)
{
    const uint32_t r = c >> 11 & 31, g = c >> 5 & 63, b = c & 31;
    return (r << 3 | r >> 2) << 16 | (g << 2 | g >> 4) << 8 | (b << 3 | b >> 2);
}

/// (a * wa + b * wb) / (wa + wb) for red, green and blue.
uint32_t Mix(uint32_t a, uint32_t b, uint32_t wa, uint32_t wb)
{
    uint32_t mixed = 0;
    for (int shift = 0; shift < 24; shift += 8)
    {
        mixed |= ((a >> shift & 255) * wa + (b >> shift & 255) * wb) / (wa + wb) << shift;
    }
    return mixed;
}

void DecodeColours(const uint8_t* block, bool mayBeTransparent, uint32_t (&pixels)[16])
{
    const uint32_t c0 = block[0] | block[1] << 8, c1 = block[2] | block[3] << 8;
    const uint32_t a = Expand565(c0), b = Expand565(c1);
    uint32_t palette[4] = {a | 0xFF000000u, b | 0xFF000000u};
    if (c0 > c1 || !mayBeTransparent)
    {
        palette[2] = Mix(a, b, 2, 1) | 0xFF000000u;
        palette[3] = Mix(a, b, 1, 2) | 0xFF000000u;
    }
    else
    {
        palette[2] = Mix(a, b, 1, 1) | 0xFF000000u;
        palette[3] = 0;
    }
    for (int i = 0; i < 16; ++i)
    {
        pixels[i] = palette[block[4 + i / 4] >> (i % 4 * 2) & 3];
    }
}

void DecodeSmoothAlpha(const uint8_t* block, uint32_t (&pixels)[16])
{
    const uint32_t a = block[0], b = block[1];
    uint32_t palette[8] = {a, b};
    const uint32_t steps = a > b ? 7 : 5;
    for (uint32_t i = 1; i < steps; ++i)
    {
        palette[i + 1] = (a * (steps - i) + b * i) / steps;
    }
    if (a <= b)
    {
        palette[6] = 0;
        palette[7] = 255;
    }
    uint64_t indices = 0;
    for (int i = 0; i < 6; ++i)
    {
        indices |= uint64_t(block[2 + i]) << (8 * i);
    }
    for (int i = 0; i < 16; ++i)
    {
        pixels[i] = (pixels[i] & 0xFFFFFF) | palette[indices >> (3 * i) & 7] << 24;
    }
}
}

int GetBlockBytes(int format)
{
    return format == 13 ? 8 : 16;
}

void DecodeBlock(int format, const uint8_t* block, uint32_t (&pixels)[16])
{
    DecodeColours(format == 13 ? block : block + 8, format == 13, pixels);
    if (format == 14)
    {
        for (int i = 0; i < 16; ++i)
        {
            const uint32_t alpha = block[i / 2] >> (i % 2 * 4) & 15;
            pixels[i] = (pixels[i] & 0xFFFFFF) | (alpha * 17) << 24;
        }
    }
    else if (format == 15)
    {
        DecodeSmoothAlpha(block, pixels);
    }
}

void DecodeBlocks(int format, const uint8_t* blocks, int blockPitch, int width, int height, uint8_t* out,
                  int outPitch)
{
    const int blockBytes = GetBlockBytes(format);
    uint32_t pixels[16];
    for (int y = 0; y < height; y += 4)
    {
        for (int x = 0; x < width; x += 4)
        {
            DecodeBlock(format, blocks + size_t(y / 4) * blockPitch + size_t(x / 4) * blockBytes, pixels);
            const size_t rowBytes = size_t(std::min(4, width - x)) * 4;
            for (int row = 0; row < std::min(4, height - y); ++row)
            {
                std::memcpy(out + size_t(y + row) * outPitch + size_t(x) * 4, pixels + row * 4, rowBytes);
            }
        }
    }
}
}
