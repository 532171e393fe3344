#include "kits/image/Jpeg.h"
#include "renderanim/image/ImageFiles.h"

namespace ImageFiles
{
std::unique_ptr<Image> ReadJpeg(Bytes file)
{
    int width, height, channels;
    jpeg::Image decoded;
    if (!jpeg::ReadHeader(file.data(), file.size(), width, height, channels) ||
        !jpeg::Decode(file.data(), file.size(), channels == 1 ? 1 : 3, decoded))
    {
        return nullptr;
    }
    std::unique_ptr<Image> image = Image::Create(channels == 1 ? IT_Grey8 : IT_RGB24);
    image->Resize(uint32_t(decoded.width), uint32_t(decoded.height));
    std::copy(decoded.pixels.begin(), decoded.pixels.end(), image->GetLevel(0).bytes);
    return image;
}

bool WriteJpeg(const Image& source, std::vector<uint8_t>& file)
{
    std::unique_ptr<Image> storage;
    const Image* image = jpeg::Available() ? As(source, IT_RGB24, storage) : nullptr;
    if (!image)
    {
        return false;
    }
    const Image::Level level = image->GetLevel(0);
    const jpeg::Image pixels{int(level.width),
                             int(level.height),
                             3,
                             {level.bytes, level.bytes + size_t(level.pitch) * level.rows}};
    return jpeg::Encode(pixels, 100, file);
}
}
