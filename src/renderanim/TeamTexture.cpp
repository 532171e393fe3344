#include "renderanim/TeamTexture.h"

#include <algorithm>
#include <cstring>

#include "kits/fault/Fault.h"
#include "renderanim/texture/TextureBuilder.h"

namespace ra
{
namespace
{
constexpr uint32_t TeamTextureSide = 128; // pixels
constexpr int BlockSide = 4;              // pixels
constexpr int HalfBlock = 8;              // bytes of its colours, and of its alpha where it has any

/// Shift: where the channel lies in a packed colour.
uint32_t TintChannel(uint32_t value, MathPrim::PackedColour colour, int shift)
{
    return value * (colour >> shift & 255) / 255;
}

/// The ends of a block's colours: five bits red, six green, five blue.
struct Endpoint
{
    static Endpoint Unpack(uint32_t bits) { return {bits >> 11, bits >> 5 & 63, bits & 31}; }
    uint16_t Pack() const { return uint16_t(red << 11 | green << 5 | blue); }

    Endpoint Tinted(MathPrim::PackedColour colour) const
    {
        return {TintChannel(red << 3, colour, 16) >> 3, TintChannel(green << 2, colour, 8) >> 2,
                TintChannel(blue << 3, colour, 0) >> 3};
    }

    Endpoint Brighter() const
    {
        return {std::min(red + 1, 31u), std::min(green + 1, 63u), std::min(blue + 1, 31u)};
    }

    uint32_t red, green, blue;
};

void TintEndpoints(uint8_t* block, MathPrim::PackedColour colour)
{
    uint16_t old[2];
    std::memcpy(old, block, sizeof old);
    uint16_t ends[2] = {Endpoint::Unpack(old[0]).Tinted(colour).Pack(),
                        Endpoint::Unpack(old[1]).Tinted(colour).Pack()};
    // Which of the two is larger tells whether the block has three colours or four.
    if (ends[0] == ends[1] && old[0] != old[1])
    {
        ends[old[0] > old[1] ? 0 : 1] = Endpoint::Unpack(ends[0]).Brighter().Pack();
    }
    std::memcpy(block, ends, sizeof ends);
}

void TintBlocks(const sp::Texture::Locked& level, int width, int height, bool hasAlpha,
                MathPrim::PackedColour colour)
{
    const int columns = width / BlockSide, rows = height / BlockSide;
    for (int row = 0; row < rows; ++row)
    {
        uint8_t* block = level.data + row * level.pitch;
        for (int column = 0; column < columns; ++column)
        {
            if (hasAlpha && row >= rows / 2 && column < columns / 2)
            {
                std::memset(block, 0xFF, HalfBlock);
            }
            block += hasAlpha ? HalfBlock : 0;
            TintEndpoints(block, colour);
            block += HalfBlock;
        }
    }
}

std::unique_ptr<sp::Texture> TintCompressed(sp::Texture& source, const char* sourceName,
                                            MathPrim::PackedColour colour)
{
    const bool hasAlpha = source.GetDescription().format != sp::Texture::FormatDxt1;
    if (!hasAlpha)
    {
        dbWarningfAux(ArtChannel, "Texture [%s] is DXT1 instead of DXT5", sourceName);
    }
    std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateTexture(source.GetDescription()));
    if (!texture)
    {
        dbTimeStampedTracefAux("Unable to create new team colour texture for [%s].", sourceName);
        return nullptr;
    }
    for (int level = 0; level < source.GetLevelCount(); ++level)
    {
        constexpr int keepContents = 2;
        sp::Texture::Locked locked;
        if (!texture->CopyRegion(source, {.level = level}))
        {
            dbTimeStampedTracefAux("Unable to copy team colour texture [%s].", sourceName);
            return nullptr;
        }
        if (!texture->LockRegion({.level = level}, keepContents, locked))
        {
            dbTimeStampedTracefAux("Unable to lock copy of [%s] to create team colour copy.", sourceName);
            return nullptr;
        }
        TintBlocks(locked, source.GetWidth() >> level, source.GetHeight() >> level, hasAlpha, colour);
        texture->Unlock();
    }
    return texture;
}

std::unique_ptr<sp::Texture> TintUncompressed(sp::Texture& source, const char* sourceName, const char* name,
                                              MathPrim::PackedColour colour)
{
    const std::unique_ptr<ColourImage> image = TextureBuilder::ReadMipLevel(&source, 0);
    if (!image)
    {
        dbTimeStampedTracefAux("TEAM COLOUR -- Error converting texture [%s]", sourceName);
        return nullptr;
    }
    for (uint32_t i = 0; i < image->count; ++i)
    {
        const bool isLowerLeft = i / image->width >= image->height / 2 && i % image->width < image->width / 2;
        const MathPrim::PackedColour pixel = image->data[i];
        image->data[i] = isLowerLeft ? 0xFF000000 : pixel & 0xFF000000;
        for (const int shift : {0, 8, 16})
        {
            image->data[i] |= TintChannel(pixel >> shift & 255, colour, shift) << shift;
        }
    }
    image->SetName(name);
    std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(*image));
    if (!texture)
    {
        dbTimeStampedTracefAux("TEAM COLOUR -- Error converting image [%s].", name);
    }
    return texture;
}
}

std::unique_ptr<sp::Texture> TintTeamTexture(sp::Texture& source, const char* sourceName, const char* name,
                                             MathPrim::PackedColour colour)
{
    const sp::Texture::Format& format = source.GetDescription();
    if (format.width != TeamTextureSide || format.height != TeamTextureSide ||
        format.format != sp::Texture::FormatDxt5)
    {
        dbWarningfAux(
            ArtChannel,
            "texture [%s] is being used as a team colour texture, even though it is not 128² and dxt5 "
            "compressed.",
            sourceName);
    }
    const bool isCompressed =
        format.format >= sp::Texture::FormatDxt1 && format.format <= sp::Texture::FormatDxt5;
    std::unique_ptr<sp::Texture> texture = isCompressed ? TintCompressed(source, sourceName, colour)
                                                        : TintUncompressed(source, sourceName, name, colour);
    if (texture)
    {
        texture->SetName(name);
    }
    return texture;
}
}
