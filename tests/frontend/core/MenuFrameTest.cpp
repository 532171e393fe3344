/*
 * Shows the real main menu in an off-screen window and judges the picture by its bright pixels
 * where the name stands and by the number of its colours.
 */
#include "MenusRun.h"

#include "kits/draw/Device.h"

#include <gtest/gtest.h>

#include <set>

TEST(Menus, AreSeen)
{
    MenusRun run({"window", "nomovies"});
    ASSERT_TRUE(run.StartAndShowMenu());
    run->RunFrame();
    run->RunFrame();

    std::vector<uint32_t> pixels;
    int width = 0, height = 0;
    ASSERT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
    int letters = 0; // of the game's name, above the buttons on the left
    for (int y = height / 10; y < height / 5; ++y)
    {
        for (int x = 0; x < width / 3; ++x)
        {
            const uint32_t pixel = pixels[size_t(y * width + x)];
            letters += (pixel >> 16 & 255) > 200 && (pixel >> 8 & 255) > 200;
        }
    }
    // The searched area is a tenth by a third of the picture, so this asks for about 3% of it to
    // be bright.
    EXPECT_GT(letters, width * height / 1000);
    EXPECT_GT(std::set<uint32_t>(pixels.begin(), pixels.end()).size(), 5000u); // the landscape behind
}
