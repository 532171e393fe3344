#include "renderanim/texture/PackCell.h"

#include "kits/draw/BlockImage.h"
#include "kits/draw/Types.h"
#include "renderanim/image/BlockEncoder.h"
#include "renderanim/texture/TextureBuilder.h"

namespace ra::PackCell
{
namespace
{
/// The level that is wanted, made smaller from the last one when the texture has fewer.
bool ReadLevel(sp::Texture& source, uint32_t shift, ColourImage& image)
{
    const uint32_t stored = std::min(shift, uint32_t(source.GetLevelCount()) - 1);
    if (stored == shift)
    {
        return TextureBuilder::ReadMipLevel(&source, stored, image);
    }
    ColourImage last;
    if (!TextureBuilder::ReadMipLevel(&source, stored, last))
    {
        return false;
    }
    image.Resize(ShrinkSide(source.GetWidth(), shift), ShrinkSide(source.GetHeight(), shift));
    Image::Rescale(image, last);
    return true;
}

void SurroundWithEdges(const ColourImage& image, ColourImage& cell)
{
    for (uint32_t y = 0; y < cell.height; ++y)
    {
        const uint32_t fromY = std::min(y > Gutter ? y - Gutter : 0, image.height - 1);
        const uint32_t* from = image.data + size_t(fromY) * image.width;
        uint32_t* to = cell.data + size_t(y) * cell.width;
        std::fill_n(to, Gutter, from[0]);
        std::copy_n(from, image.width, to + Gutter);
        std::fill(to + Gutter + image.width, to + cell.width, from[image.width - 1]);
    }
}

/// Blocks that hold nothing but the image's own pixels can be copied.
void WriteBlocks(const ColourImage& cell, sp::Texture* ownBlocks, int level, uint32_t width, uint32_t height,
                 int format, const sp::Texture::Locked& target)
{
    sp::Texture::Locked own{nullptr, 0};
    if (ownBlocks && !ownBlocks->LockRegion({.level = level}, sp::LockRead, own))
    {
        own.data = nullptr;
    }
    const uint32_t blockBytes = uint32_t(sp::GetBlockBytes(format));
    constexpr uint32_t border = Gutter / 4;
    for (uint32_t by = 0; by < cell.height / 4; ++by)
    {
        for (uint32_t bx = 0; bx < cell.width / 4; ++bx)
        {
            uint8_t* out = target.data + size_t(by) * size_t(target.pitch) + size_t(bx) * blockBytes;
            if (own.data && bx >= border && bx < border + width / 4 && by >= border &&
                by < border + height / 4)
            {
                std::memcpy(out,
                            own.data + size_t(by - border) * size_t(own.pitch) + (bx - border) * blockBytes,
                            blockBytes);
                continue;
            }
            uint32_t pixels[16];
            for (uint32_t row = 0; row < 4; ++row)
            {
                std::memcpy(pixels + row * 4, cell.data + size_t(by * 4 + row) * cell.width + bx * 4, 16);
            }
            EncodeBlock(format, pixels, out);
        }
    }
    if (own.data)
    {
        ownBlocks->Unlock();
    }
}
}

bool Write(sp::Texture& source, uint32_t shift, sp::Texture& page, uint32_t x, uint32_t y)
{
    ColourImage image;
    if (!ReadLevel(source, shift, image))
    {
        return false;
    }
    ColourImage cell(GetUnits(image.width) * Unit, GetUnits(image.height) * Unit);
    SurroundWithEdges(image, cell);

    const int format = page.GetDescription().format;
    const bool blocks = format >= sp::Texture::FormatDxt1 && format <= sp::Texture::FormatDxt5;
    const bool sameBlocks =
        blocks && source.GetDescription().format == format && int(shift) < source.GetLevelCount();
    for (int level = 0; level < page.GetLevelCount(); ++level)
    {
        if (level > 0)
        {
            cell.CreateMipMap();
        }
        const sp::Texture::Region region{.x = int(x) >> level,
                                         .y = int(y) >> level,
                                         .width = int(cell.width),
                                         .height = int(cell.height),
                                         .level = level};
        sp::Texture::Locked target;
        if (!blocks)
        {
            if (!page.Upload(region, cell.data, int(cell.width * 4)))
            {
                return false;
            }
            continue;
        }
        if (!page.LockRegion(region, sp::LockWrite, target))
        {
            return false;
        }
        WriteBlocks(cell, sameBlocks && level == 0 ? &source : nullptr, int(shift), image.width, image.height,
                    format, target);
        page.Unlock();
    }
    return true;
}
}
