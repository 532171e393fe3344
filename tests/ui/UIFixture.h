/*
 * Gives UI tests a device, fonts and flat pictures within a temporary data folder. The constructor
 * resets the platform layer and links a system typeface into the folder. Start, which a test has
 * to call itself, creates the device and the font database, loads two font descriptions and saves
 * the pictures. GetColour then reads single pixels of what the test has drawn.
 */
#pragma once

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/kits/draw/TestDevice.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"

/// A device of 200 x 100 pixels, the typefaces "UI" and "DebugFixedFont", and a folder "Data:" with a green
/// and a blue picture.
class UITest : public testing::Test
{
protected:
    static constexpr int Width = 200, Height = 100;
    static constexpr uint32_t Red = 0xFFFF0000, Green = 0xFF00FF00, Blue = 0xFF0000FF, White = 0xFFFFFFFF,
                              Black = 0xFF000000;

    UITest()
    {
        Plat::ResetForTest();
        std::filesystem::create_directory(data.Path("Font"));
        std::filesystem::create_symlink("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf",
                                        data.Path("Font/mono.ttf"));
    }

    ~UITest() override
    {
        // Derived fixtures have already run their destructors here, so whatever they built on
        // fonts or device must be gone by now.
        FontDB::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    /// The null device unless a test looks at pixels.
    void Start(bool draws = false)
    {
        device = StartTestDevice(draws, Width, Height);
        ASSERT_TRUE(device);
        FontDB::Create();
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
        for (const char* name : {"Font/UI.fnt", "Font/DebugFixedFont.fnt"})
        {
            data.Write(name,
                       "font = { type = 'FreeType2', file = 'mono.ttf', sizeDefault = 20, sizeLock = true }");
        }
        // Has to follow both the registration of the FreeType factory and the writing of the
        // descriptions that it loads.
        FontDB::Instance()->LoadAll();
        SaveFlat("Data:Art/UI/MissingUI.txq", Red);
        SaveFlat("Data:Art/UI/green.txq", Green);
        SaveFlat("Data:Art/UI/blue.txq", Blue);
    }

    static void SaveFlat(const char* path, uint32_t colour)
    {
        ColourImage image(16, 16);
        std::fill_n(image.data, image.count, colour);
        const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, 2, false, false));
        ra::SaveTextureToFile(texture.get(), path);
    }

    /// Colour at a place of the frame, both from 0 to 1; without alpha.
    uint32_t GetColour(float x, float y) const
    {
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(device->ReadBackBuffer(pixels, width, height));
        // At 200 x 100 pixels, x = 0.5 and y = 0.5 give 50 * 200 + 100 = 10100. Both must stay
        // below 1: y = 1 lies behind the last row, and at() throws.
        return pixels.at(size_t(int(y * float(height)) * width + int(x * float(width)))) | 0xFF000000;
    }

    // As a member it outlives the body of the destructor, so the files are still there while fonts
    // and device shut down.
    TempFolder data{"data"};
    sp::Device* device = nullptr;
};
