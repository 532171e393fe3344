#include "renderanim/texture/TextureBuilder.h"

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "renderanim/image/BlockEncoder.h"

namespace TextureBuilder
{
namespace
{
bool IsBlockFormat(int format)
{
    return format >= sp::Texture::FormatDxt1 && format <= sp::Texture::FormatDxt5;
}

bool UploadLevel(const Image& image, uint32_t from, uint32_t to, sp::Texture& texture)
{
    const Image::Level level = image.GetLevel(from);
    const int format = texture.GetDescription().format;
    const sp::Texture::Region region{.level = int(to)};
    if (!IsBlockFormat(format) || image.GetType() >= IT_DXT1)
    {
        return texture.Upload(region, level.bytes, int(level.pitch));
    }
    sp::Texture::Locked locked;
    if (!texture.LockRegion(region, sp::LockWrite, locked))
    {
        return false;
    }
    ra::EncodeBlocks(format, level.bytes, int(level.pitch), int(level.width), int(level.height), locked.data,
                     locked.pitch);
    texture.Unlock();
    return true;
}

/// The type whose pixels the texture takes: the image's own when its blocks fit as they are.
uint32_t GetUploadType(const Image& image, int format)
{
    return IsBlockFormat(format) && int(image.GetType()) == format - 1 ? image.GetType()
                                                                       : uint32_t(IT_Colour32);
}

std::unique_ptr<ColourImage> MakePowerOfTwo(const Image& image)
{
    dbTracef("Rescaling NP2 texture '%s' to compute mipmaps.", image.GetName());
    auto scaled = std::make_unique<ColourImage>(std::bit_ceil(image.Width()), std::bit_ceil(image.Height()));
    scaled->SetName(image.GetName());
    Image::Rescale(*scaled, image);
    return scaled;
}

bool Fill(sp::Texture& texture, const Image& image)
{
    const uint32_t levels = uint32_t(texture.GetLevelCount());
    if (!UploadLevel(image, 0, 0, texture))
    {
        return false;
    }
    if (image.GetLevelCount() >= levels)
    {
        for (uint32_t i = 1; i < levels; ++i)
        {
            UploadLevel(image, i, i, texture);
        }
        return true;
    }
    if (!IsBlockFormat(texture.GetDescription().format))
    {
        return texture.GenerateMips();
    }
    const std::unique_ptr<Image> smaller = Image::Convert(image, IT_Colour32);
    for (uint32_t i = 1; i < levels; ++i)
    {
        smaller->CreateMipMap();
        UploadLevel(*smaller, 0, i, texture);
    }
    return true;
}
}

sp::Texture* CreateTexture(const sp::Texture::Format& format, uint32_t)
{
    sp::Device* device = sp::Device::Instance();
    std::unique_ptr<sp::Texture> texture(device ? device->CreateTexture() : nullptr);
    return texture && texture->Create(format) ? texture.release() : nullptr;
}

sp::Texture* CreateFromImage(const Image& image, uint32_t format, bool, bool mipmaps, sp::Texture* reuse,
                             uint32_t)
{
    if (!sp::Device::Instance() || image.Width() == 0 || image.Height() == 0)
    {
        return nullptr;
    }
    const Image* source = &image;
    std::unique_ptr<Image> converted, scaled;
    const bool scale = mipmaps && image.GetLevelCount() == 1 &&
                       (!std::has_single_bit(image.Width()) || !std::has_single_bit(image.Height()));
    const uint32_t type = scale ? uint32_t(IT_Colour32) : GetUploadType(image, int(format));
    if (image.GetType() != type)
    {
        converted = Image::Convert(image, type);
        source = converted.get();
    }
    if (scale)
    {
        scaled = MakePowerOfTwo(*source);
        source = scaled.get();
    }

    const int levels = !mipmaps ? 1 : source->GetLevelCount() > 1 ? int(source->GetLevelCount()) : 0;
    const sp::Texture::Format description{
        .width = source->Width(), .height = source->Height(), .format = int32_t(format), .levels = levels};
    std::unique_ptr<sp::Texture> made(reuse ? nullptr : CreateTexture(description));
    sp::Texture* texture = reuse ? reuse : made.get();
    if (!texture || (reuse && !reuse->Create(description)) || !Fill(*texture, *source))
    {
        return nullptr;
    }
    texture->SetName(image.GetName());
    made.release();
    return texture;
}

bool ReadMipLevel(sp::Texture* texture, uint32_t level, ColourImage& out)
{
    if (!texture)
    {
        return false;
    }
    if (level >= uint32_t(texture->GetLevelCount()))
    {
        dbTracef("BUILDER -- Invalid mipmap index for texture '%s'.", texture->GetName());
        return false;
    }
    return out.Resize(std::max(uint32_t(texture->GetWidth()) >> level, 1u),
                      std::max(uint32_t(texture->GetHeight()) >> level, 1u)) &&
           texture->ReadPixels(int(level), out.data, int(out.width * 4));
}

std::unique_ptr<ColourImage> ReadMipLevel(sp::Texture* texture, uint32_t level)
{
    auto image = std::make_unique<ColourImage>();
    if (!ReadMipLevel(texture, level, *image))
    {
        return nullptr;
    }
    image->SetName(texture->GetName());
    return image;
}

bool WriteMipLevel(const Image& image, uint32_t level, sp::Texture* texture)
{
    if (!texture || level >= uint32_t(texture->GetLevelCount()) ||
        image.Width() != std::max(uint32_t(texture->GetWidth()) >> level, 1u) ||
        image.Height() != std::max(uint32_t(texture->GetHeight()) >> level, 1u))
    {
        return false;
    }
    const uint32_t type = GetUploadType(image, texture->GetDescription().format);
    const std::unique_ptr<Image> converted = image.GetType() == type ? nullptr : Image::Convert(image, type);
    return UploadLevel(converted ? *converted : image, 0, level, *texture);
}
}
