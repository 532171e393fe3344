/*
 * Gives image tests a drawing device, a folder for their files and helpers that make, save and
 * compare images. The constructor sets the device up before each test and the destructor takes it
 * down again, so no state of it passes from one test to the next. A usual test makes an image,
 * sends it through a file or a conversion and measures how far the result is from the first one.
 */
#pragma once

#include <random>

#include <gtest/gtest.h>

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/support/Folders.h"

/// The null device and an empty folder "Data:".
class ImageTest : public testing::Test
{
protected:
    // The alias has to exist before Setup, which is told to find its shaders under "shaders:".
    ImageTest()
    {
        Plat::ResetForTest();
        FilePath::AddAlias("shaders", "game", 0,
                           FilePathHD::Create((WrittenDataFolder() + "/Shaders").c_str(), 1, false, false));
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "shaders:", {}));
    }

    // Resources go first, as they may hold textures of the device.
    ~ImageTest() override
    {
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    /// A soft image in which every place looks different.
    static std::unique_ptr<ColourImage> MakeImage(uint32_t width, uint32_t height, bool alpha = true)
    {
        auto image = std::make_unique<ColourImage>(width, height);
        for (uint32_t y = 0; y < height; ++y)
        {
            for (uint32_t x = 0; x < width; ++x)
            {
                // With a width of 4, red is 0, 63, 127 and 191, and alpha falls with it: 255, 224,
                // 192 and 160.
                const uint32_t red = x * 255 / width, green = y * 255 / height;
                image->data[y * width + x] =
                    (alpha ? 255 - red / 2 : 255u) << 24 | red << 16 | green << 8 | 64;
            }
        }
        return image;
    }

    static void SaveTexture(const char* path, const Image& image, uint32_t format = 2, bool mipmaps = false)
    {
        const std::unique_ptr<sp::Texture> texture(
            TextureBuilder::CreateFromImage(image, format, false, mipmaps));
        // A failed ASSERT leaves only this function; the test that called it goes on.
        ASSERT_TRUE(texture);
        ra::SaveTextureToFile(texture.get(), path);
    }

    /// The largest difference of a channel between two images of one size.
    static int Difference(const Image& a, const Image& b)
    {
        // Both are brought to one format first, so that their bytes can be compared one by one.
        const std::unique_ptr<Image> first = Image::Convert(a, 0), second = Image::Convert(b, 0);
        const Image::Level p = first->GetLevel(0), q = second->GetLevel(0);
        // 1000 is more than two bytes can differ by. It stands for images of different size and
        // keeps the loop from running.
        int largest = p.width == q.width && p.height == q.height ? 0 : 1000;
        for (size_t i = 0; largest < 1000 && i < size_t(p.pitch) * p.rows; ++i)
        {
            largest = std::max(largest, std::abs(p.bytes[i] - q.bytes[i]));
        }
        return largest;
    }

    TempFolder folder{"data"};
};
