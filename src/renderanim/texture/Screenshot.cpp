#include "renderanim/texture/Screenshot.h"

#include "kits/draw/Device.h"
#include "kits/fault/Format.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "renderanim/image/Image.h"

namespace ra
{
namespace
{
std::string& Type()
{
    static std::string type = "tga";
    return type;
}

std::string MakeFreeName()
{
    std::string name;
    for (int number = 0; number < 100000; ++number)
    {
        name = Fault::Format("Screen:screenshot_%05d", number);
        fs::SetExtension(name, Type());
        if (FilePath::GetFileType(name) == FileNone)
        {
            break;
        }
    }
    return name;
}
}

bool GrabScreenshot(const char* fileOrNull, uint32_t, uint32_t)
{
    // kept, since a film takes one every frame
    static std::vector<uint32_t> pixels;
    int width = 0, height = 0;
    sp::Device* device = sp::Device::Instance();
    if (!device || !device->ReadBackBuffer(pixels, width, height) || width <= 0 || height <= 0)
    {
        return false;
    }
    for (uint32_t& pixel : pixels)
    {
        pixel |= 0xFF000000;
    }
    ColourImage image;
    image.Attach(pixels.data(), uint32_t(width), uint32_t(height));
    return Image::Save(fileOrNull ? fileOrNull : MakeFreeName().c_str(), image);
}

void SetScreenshotType(const char* extension)
{
    Type() = extension ? extension : "tga";
}
}
