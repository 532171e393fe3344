#include "renderanim/image/ImageFiles.h"

namespace ImageFiles
{
namespace
{
constexpr size_t TgaHeaderSize = 18;

struct Header
{
    uint32_t kind; // 1 paletted, 2 colour, 3 grey; with 8 added: packed
    uint32_t paletteFirst, paletteCount, paletteBits;
    uint32_t width, height, bits;
    bool rightToLeft, topFirst;
    size_t palette, pixels; // places in the file
};

bool ReadHeader(Bytes file, Header& header)
{
    if (file.size() < TgaHeaderSize)
    {
        return false;
    }
    header.kind = file[2];
    header.paletteFirst = GetU16(file, 3);
    header.paletteCount = file[1] ? GetU16(file, 5) : 0;
    header.paletteBits = file[7];
    header.width = GetU16(file, 12);
    header.height = GetU16(file, 14);
    header.bits = file[16];
    header.rightToLeft = file[17] & 0x10;
    header.topFirst = file[17] & 0x20;
    header.palette = TgaHeaderSize + file[0];
    header.pixels = header.palette + size_t(header.paletteCount) * ((header.paletteBits + 7) / 8);

    const uint32_t plain = header.kind & 7;
    const bool colourBits = header.bits == 15 || header.bits == 16 || header.bits == 24 || header.bits == 32;
    const bool known =
        (plain == 1 && header.bits == 8 && (header.paletteBits == 24 || header.paletteBits == 32)) ||
        (plain == 2 && colourBits) || (plain == 3 && header.bits == 8);
    return known && (header.kind & ~15u) == 0 && header.width != 0 && header.height != 0 &&
           header.width <= Image::MaxSide && header.height <= Image::MaxSide && header.pixels <= file.size();
}

uint32_t GetType(const Header& header)
{
    switch (header.bits)
    {
    case 8:
        return (header.kind & 7) == 1 ? IT_Pal8 : IT_Grey8;
    case 24:
        return IT_RGB24;
    case 32:
        return IT_Colour32;
    default:
        return IT_1555;
    }
}

/// Gives the pixels one after the other as they stand in the file. False when the file ends early.
class PixelSource
{
public:
    PixelSource(Bytes file, const Header& header)
        : mFile(file.subspan(header.pixels)), mPixelBytes((header.bits + 7) / 8), mPacked(header.kind & 8)
    {}

    /// Whether the file can hold that many at all, so that a small file can't ask for a big image.
    bool CanHold(uint64_t pixels) const
    {
        return mPacked ? (pixels + 127) / 128 * (1 + mPixelBytes) <= mFile.size()
                       : pixels * mPixelBytes <= mFile.size();
    }

    const uint8_t* Next()
    {
        if (mPacked && mLeft == 0)
        {
            if (mAt >= mFile.size())
            {
                return nullptr;
            }
            mRepeats = mFile[mAt] & 128;
            mLeft = (mFile[mAt] & 127) + 1u;
            ++mAt;
        }
        if (mFile.size() - mAt < mPixelBytes)
        {
            return nullptr;
        }
        const uint8_t* pixel = mFile.data() + mAt;
        --mLeft;
        if (!mPacked || !mRepeats || mLeft == 0)
        {
            mAt += mPixelBytes;
        }
        return pixel;
    }

private:
    Bytes mFile;
    size_t mPixelBytes, mAt = 0;
    bool mPacked, mRepeats = false;
    uint32_t mLeft = 0; // pixels of the packet
};

void ReadPalette(Bytes file, const Header& header, PalettedImage& image)
{
    const size_t step = header.paletteBits / 8;
    for (uint32_t i = 0; i < header.paletteCount && header.paletteFirst + i < 256; ++i)
    {
        const uint8_t* entry = file.data() + header.palette + i * step;
        image.palette[header.paletteFirst + i] =
            uint32_t(step == 4 ? entry[3] : 255) << 24 | entry[2] << 16 | entry[1] << 8 | entry[0];
    }
}
}

std::unique_ptr<Image> ReadTga(Bytes file)
{
    Header header;
    if (!ReadHeader(file, header))
    {
        return nullptr;
    }
    PixelSource source(file, header);
    std::unique_ptr<Image> image = Image::Create(GetType(header));
    if (!source.CanHold(uint64_t(header.width) * header.height) ||
        !image->Resize(header.width, header.height))
    {
        return nullptr;
    }

    const size_t pixelBytes = (header.bits + 7) / 8;
    const Image::Level level = image->GetLevel(0);
    for (uint32_t row = 0; row < header.height; ++row)
    {
        const uint32_t y = header.topFirst ? row : header.height - 1 - row;
        for (uint32_t column = 0; column < header.width; ++column)
        {
            const uint8_t* pixel = source.Next();
            if (!pixel)
            {
                return nullptr;
            }
            const uint32_t x = header.rightToLeft ? header.width - 1 - column : column;
            uint8_t* out = level.bytes + size_t(y) * level.pitch + x * pixelBytes;
            std::memcpy(out, pixel, pixelBytes);
            if (header.bits == 24)
            {
                std::swap(out[0], out[2]);
            }
            else if (header.bits == 15 || header.bits == 16)
            {
                out[1] |= 128; // the highest bit is seldom alpha and mostly 0
            }
        }
    }
    if (image->GetType() == IT_Pal8)
    {
        ReadPalette(file, header, static_cast<PalettedImage&>(*image));
    }
    return image;
}

bool WriteTga(const Image& source, std::vector<uint8_t>& file)
{
    const bool opaque = source.GetType() == IT_RGB24;
    std::unique_ptr<Image> storage;
    const Image* image = As(source, opaque ? IT_RGB24 : IT_Colour32, storage);
    if (!image || image->Width() == 0 || image->Height() == 0)
    {
        return false;
    }
    const Image::Level level = image->GetLevel(0);
    file = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    PutU16(file, level.width);
    PutU16(file, level.height);
    file.push_back(opaque ? 24 : 32);
    file.push_back(opaque ? 0x20 : 0x28); // top row first; bits of alpha
    file.insert(file.end(), level.bytes, level.bytes + size_t(level.pitch) * level.rows);
    for (size_t i = TgaHeaderSize; opaque && i < file.size(); i += 3)
    {
        std::swap(file[i], file[i + 2]);
    }
    return true;
}
}
