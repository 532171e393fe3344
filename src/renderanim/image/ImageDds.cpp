#include "kits/fault/Fault.h"
#include "renderanim/image/ImageFiles.h"

namespace ImageFiles
{
namespace
{
constexpr size_t DdsHeaderSize = 128;
constexpr uint32_t DdsMagic = 0x20534444, FourCC = 4, HasMips = 0x20000; // "DDS "

constexpr uint32_t ReverseLetters(uint32_t channel)
{
    return channel >> 24 | (channel >> 8 & 0xFF00) | (channel << 8 & 0xFF0000) | channel << 24;
}
constexpr uint32_t DXT1 = ReverseLetters(dbChannel("DXT1")), DXT3 = ReverseLetters(dbChannel("DXT3")),
                   DXT5 = ReverseLetters(dbChannel("DXT5"));

/// Where a whole byte of a channel lies in a pixel; -1 when it doesn't.
int GetByteOfMask(uint32_t mask)
{
    for (int byte = 0; byte < 4; ++byte)
    {
        if (mask == 255u << (8 * byte))
        {
            return byte;
        }
    }
    return -1;
}

/// Pixels of 24 or 32 bits, with whole bytes in any order.
std::unique_ptr<Image> ReadPixels(Bytes file, uint32_t width, uint32_t height, uint32_t levels)
{
    const uint32_t bits = GetU32(file, 88);
    const int red = GetByteOfMask(GetU32(file, 92)), green = GetByteOfMask(GetU32(file, 96)),
              blue = GetByteOfMask(GetU32(file, 100)), alpha = GetByteOfMask(GetU32(file, 104));
    const int pixelBytes = int(bits / 8);
    if ((bits != 24 && bits != 32) || red < 0 || green < 0 || blue < 0 ||
        std::max({red, green, blue}) >= pixelBytes || alpha >= pixelBytes)
    {
        return nullptr;
    }
    uint64_t size = 0;
    for (uint32_t i = 0; i < levels; ++i)
    {
        size += uint64_t(std::max(width >> i, 1u)) * std::max(height >> i, 1u) * uint32_t(pixelBytes);
    }
    auto image = std::make_unique<ColourImage>();
    if (size > file.size() - DdsHeaderSize || !image->Resize(width, height, levels))
    {
        return nullptr;
    }
    const uint8_t* pixel = file.data() + DdsHeaderSize;
    uint32_t* out = image->data; // the levels lie one behind the other here, too
    for (uint64_t i = 0; i < size / uint32_t(pixelBytes); ++i, pixel += pixelBytes)
    {
        *out++ = uint32_t(alpha < 0 ? 255 : pixel[alpha]) << 24 | uint32_t(pixel[red]) << 16 |
                 uint32_t(pixel[green]) << 8 | pixel[blue];
    }
    return image;
}

std::unique_ptr<Image> ReadBlocks(Bytes file, uint32_t type, uint32_t width, uint32_t height, uint32_t levels)
{
    uint64_t size = 0;
    for (uint32_t i = 0; i < levels; ++i)
    {
        size += uint64_t((std::max(width >> i, 1u) + 3) / 4) * ((std::max(height >> i, 1u) + 3) / 4) *
                (type == IT_DXT1 ? 8 : 16);
    }
    std::unique_ptr<Image> image = Image::Create(type);
    if (size > file.size() - DdsHeaderSize || !image->Resize(width, height, levels))
    {
        return nullptr;
    }
    const uint8_t* blocks = file.data() + DdsHeaderSize;
    for (uint32_t i = 0; i < levels; ++i)
    {
        const Image::Level level = image->GetLevel(i);
        const size_t levelSize = size_t(level.pitch) * level.rows;
        std::memcpy(level.bytes, blocks, levelSize);
        blocks += levelSize;
    }
    return image;
}
}

/// Of a cube, the first side.
std::unique_ptr<Image> ReadDds(Bytes file)
{
    if (file.size() < DdsHeaderSize || GetU32(file, 0) != DdsMagic)
    {
        return nullptr;
    }
    const uint32_t height = GetU32(file, 12), width = GetU32(file, 16);
    if (width == 0 || height == 0 || width > Image::MaxSide || height > Image::MaxSide)
    {
        return nullptr;
    }
    const uint32_t fullChain = uint32_t(std::bit_width(std::max(width, height)));
    const uint32_t levels = GetU32(file, 8) & HasMips ? std::clamp(GetU32(file, 28), 1u, fullChain) : 1;
    if ((GetU32(file, 80) & FourCC) == 0)
    {
        return ReadPixels(file, width, height, levels);
    }
    switch (GetU32(file, 84))
    {
    case DXT1:
        return ReadBlocks(file, IT_DXT1, width, height, levels);
    case DXT3:
        return ReadBlocks(file, IT_DXT3, width, height, levels);
    case DXT5:
        return ReadBlocks(file, IT_DXT5, width, height, levels);
    default:
        return nullptr;
    }
}

bool WriteDds(const Image& source, std::vector<uint8_t>& file)
{
    const bool blocks = source.GetType() >= IT_DXT1;
    std::unique_ptr<Image> storage;
    const Image* image = As(source, blocks ? source.GetType() : uint32_t(IT_Colour32), storage);
    if (!image || image->Width() == 0 || image->Height() == 0)
    {
        return false;
    }
    const uint32_t levels = image->GetLevelCount();
    const Image::Level top = image->GetLevel(0);
    constexpr uint32_t caps = 1, heightFlag = 2, widthFlag = 4, pitchFlag = 8, formatFlag = 0x1000,
                       sizeFlag = 0x80000;
    file.clear();
    PutU32(file, DdsMagic);
    PutU32(file, 124);
    PutU32(file, caps | heightFlag | widthFlag | formatFlag | (levels > 1 ? HasMips : 0) |
                     (blocks ? sizeFlag : pitchFlag));
    PutU32(file, top.height);
    PutU32(file, top.width);
    PutU32(file, blocks ? top.pitch * top.rows : top.pitch);
    PutU32(file, 0);
    PutU32(file, levels);
    file.resize(76);
    PutU32(file, 32);
    if (blocks)
    {
        PutU32(file, FourCC);
        PutU32(file, image->GetType() == IT_DXT1 ? DXT1 : image->GetType() == IT_DXT3 ? DXT3 : DXT5);
        file.resize(108);
    }
    else
    {
        PutU32(file, 0x41); // colours with alpha
        PutU32(file, 0);
        PutU32(file, 32);
        for (const uint32_t mask : {0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u})
        {
            PutU32(file, mask);
        }
    }
    PutU32(file, levels > 1 ? 0x401008 : 0x1000);
    file.resize(DdsHeaderSize);
    for (uint32_t i = 0; i < levels; ++i)
    {
        const Image::Level level = image->GetLevel(i);
        file.insert(file.end(), level.bytes, level.bytes + size_t(level.pitch) * level.rows);
    }
    return true;
}
}
