#include "renderanim/image/ImageFiles.h"

/// Grey images: a header of 512 bytes with the highest byte first, then the rows from the bottom up, plain
/// or packed.
namespace ImageFiles
{
namespace
{
constexpr size_t BwHeaderSize = 512;
constexpr uint32_t BwMagic = 474;

uint32_t GetBig16(Bytes file, size_t at)
{
    return file[at] << 8 | file[at + 1];
}
uint32_t GetBig32(Bytes file, size_t at)
{
    return GetBig16(file, at) << 16 | GetBig16(file, at + 2);
}

/// Runs: the low seven bits count, the highest one says that the bytes follow one by one.
bool UnpackRow(Bytes row, uint8_t* out, size_t width)
{
    size_t at = 0, x = 0;
    while (x < width && at < row.size())
    {
        const size_t count = row[at] & 127;
        const bool plain = row[at++] & 128;
        if (count == 0)
        {
            break;
        }
        if (count > width - x || (plain ? count : 1) > row.size() - at)
        {
            return false;
        }
        if (plain)
        {
            std::memcpy(out + x, row.data() + at, count);
        }
        else
        {
            std::memset(out + x, row[at], count);
        }
        at += plain ? count : 1;
        x += count;
    }
    return x == width;
}
}

std::unique_ptr<Image> ReadBw(Bytes file)
{
    if (file.size() < BwHeaderSize || GetBig16(file, 0) != BwMagic || file[2] > 1 || file[3] != 1)
    {
        return nullptr;
    }
    const bool packed = file[2] == 1;
    const uint32_t dimensions = GetBig16(file, 4), width = GetBig16(file, 6);
    const uint32_t height = dimensions == 1 ? 1 : GetBig16(file, 8);
    // packed: start and length
    const uint64_t least = packed ? uint64_t(height) * 8 : uint64_t(width) * height;
    if ((dimensions == 3 && GetBig16(file, 10) != 1) || width == 0 || height == 0 || width > Image::MaxSide ||
        height > Image::MaxSide || least > file.size() - BwHeaderSize)
    {
        return nullptr;
    }
    auto image = std::make_unique<Image_Pixelmap<uint8_t, IT_Grey8>>(width, height);
    for (uint32_t row = 0; row < height; ++row)
    {
        uint8_t* out = image->data + size_t(height - 1 - row) * width;
        if (!packed)
        {
            std::memcpy(out, file.data() + BwHeaderSize + size_t(row) * width, width);
            continue;
        }
        const size_t start = GetBig32(file, BwHeaderSize + row * 4);
        const size_t length = GetBig32(file, BwHeaderSize + (size_t(height) + row) * 4);
        if (start > file.size() || length > file.size() - start ||
            !UnpackRow(file.subspan(start, length), out, width))
        {
            return nullptr;
        }
    }
    return image;
}

bool WriteBw(const Image& source, std::vector<uint8_t>& file)
{
    std::unique_ptr<Image> storage;
    const Image* image = As(source, IT_Grey8, storage);
    if (!image || image->Width() == 0 || image->Height() == 0)
    {
        return false;
    }
    const Image::Level level = image->GetLevel(0);
    file.assign(BwHeaderSize, 0);
    const auto put = [&](size_t at, uint32_t value) {
        file[at] = uint8_t(value >> 8);
        file[at + 1] = uint8_t(value);
    };
    put(0, BwMagic);
    file[3] = 1; // byte a pixel
    put(4, 2);
    put(6, level.width);
    put(8, level.height);
    put(10, 1);
    put(18, 255); // the largest value
    for (uint32_t y = level.height; y-- > 0;)
    {
        const uint8_t* row = level.bytes + size_t(y) * level.pitch;
        file.insert(file.end(), row, row + level.width);
    }
    return true;
}
}
