#include "renderanim/image/ImageFiles.h"

namespace ImageFiles
{
namespace
{
constexpr size_t FileHeaderSize = 14, InfoSize = 40;

uint32_t ReadPixel(const uint8_t* row, uint32_t x, uint32_t bits, const uint32_t (&palette)[256])
{
    switch (bits)
    {
    case 1:
        return palette[row[x / 8] >> (7 - x % 8) & 1];
    case 4:
        return palette[row[x / 2] >> (x % 2 ? 0 : 4) & 15];
    case 8:
        return palette[row[x]];
    default:
        return 0xFF000000u | row[x * (bits / 8) + 2] << 16 | row[x * (bits / 8) + 1] << 8 |
               row[x * (bits / 8)];
    }
}
}

/// Plain files of 1, 4, 8, 24 and 32 bits a pixel.
std::unique_ptr<Image> ReadBmp(Bytes file)
{
    if (file.size() < FileHeaderSize + InfoSize || file[0] != 'B' || file[1] != 'M')
    {
        return nullptr;
    }
    const size_t pixels = GetU32(file, 10), infoSize = GetU32(file, 14);
    const uint32_t width = GetU32(file, 18), bits = GetU16(file, 28), packing = GetU32(file, 30);
    const bool topFirst = GetU32(file, 22) >> 31;
    const uint32_t height = topFirst ? 0u - GetU32(file, 22) : GetU32(file, 22);
    if (infoSize < InfoSize || infoSize > file.size() - FileHeaderSize || packing != 0 || width == 0 ||
        height == 0 || width > Image::MaxSide || height > Image::MaxSide || pixels > file.size() ||
        (bits != 1 && bits != 4 && bits != 8 && bits != 24 && bits != 32))
    {
        return nullptr;
    }
    const uint64_t pitch = (uint64_t(width) * bits + 31) / 32 * 4;
    if (pitch * height > file.size() - pixels)
    {
        return nullptr;
    }

    uint32_t palette[256];
    std::fill_n(palette, 256, 0xFF000000u);
    const size_t colours = FileHeaderSize + infoSize;
    for (size_t i = 0; bits <= 8 && i < (1u << bits) && colours + i * 4 + 4 <= pixels; ++i)
    {
        palette[i] = GetU32(file, colours + i * 4) | 0xFF000000u;
    }

    auto image = std::make_unique<ColourImage>(width, height);
    for (uint32_t y = 0; y < height; ++y)
    {
        const uint8_t* row = file.data() + pixels + size_t(topFirst ? y : height - 1 - y) * pitch;
        for (uint32_t x = 0; x < width; ++x)
        {
            image->data[size_t(y) * width + x] = ReadPixel(row, x, bits, palette);
        }
    }
    return image;
}

bool WriteBmp(const Image& source, std::vector<uint8_t>& file)
{
    std::unique_ptr<Image> storage;
    const Image* image = As(source, IT_RGB24, storage);
    if (!image || image->Width() == 0 || image->Height() == 0)
    {
        return false;
    }
    const Image::Level level = image->GetLevel(0);
    const uint32_t pitch = (level.width * 3 + 3) & ~3u, size = pitch * level.height;
    file = {'B', 'M'};
    PutU32(file, FileHeaderSize + InfoSize + size);
    PutU32(file, 0);
    PutU32(file, FileHeaderSize + InfoSize);
    PutU32(file, InfoSize);
    PutU32(file, level.width);
    PutU32(file, level.height);
    PutU16(file, 1);
    PutU16(file, 24);
    PutU32(file, 0);
    PutU32(file, size);
    file.resize(FileHeaderSize + InfoSize + size);
    for (uint32_t y = 0; y < level.height; ++y)
    {
        const uint8_t* from = level.bytes + size_t(level.height - 1 - y) * level.pitch;
        uint8_t* to = file.data() + FileHeaderSize + InfoSize + size_t(y) * pitch;
        for (uint32_t x = 0; x < level.width; ++x, from += 3, to += 3)
        {
            to[0] = from[2];
            to[1] = from[1];
            to[2] = from[0];
        }
    }
    return true;
}
}
