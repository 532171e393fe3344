/*
 * Takes one screenshot inside a frame and two after it, then checks that tga and bmp files are
 * numbered apart and show the same picture.
 */
#include "renderanim/texture/Screenshot.h"
#include "renderanim/image/Image.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/kits/draw/TestScreen.h"

TEST_F(TestScreen, ScreenshotsNumberThemselves)
{
    const TempFolder folder("screen");
    Begin(0xFF204060);
    DrawQuad(0, 0, 8, 8, 0xFFFF0000);
    // Without a name the file gets the next number; no type is set yet, and a tga is expected.
    EXPECT_TRUE(ra::GrabScreenshot(nullptr));
    device->EndFrame();
    ra::SetScreenshotType("bmp");
    EXPECT_TRUE(ra::GrabScreenshot(nullptr));
    ra::SetScreenshotType("tga");
    EXPECT_TRUE(ra::GrabScreenshot(nullptr)) << "of the frame that is shown";

    for (const char* name :
         {"screen:screenshot_00000.tga", "screen:screenshot_00000.bmp", "screen:screenshot_00001.tga"})
    {
        const std::unique_ptr<Image> image = Image::Load(name, IT_Colour32);
        ASSERT_TRUE(image) << name;
        const auto& pixels = static_cast<const ColourImage&>(*image);
        EXPECT_EQ(pixels.width, uint32_t(Width));
        // The quad covers the first pixel, and the last one keeps the colour given to Begin.
        EXPECT_EQ(pixels.data[0], 0xFFFF0000u);
        EXPECT_EQ(pixels.data[pixels.count - 1], 0xFF204060u);
    }
    EXPECT_FALSE(ra::GrabScreenshot("nowhere:a.tga"));
}
