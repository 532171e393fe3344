/*
 * Opens the console in a real window with two graphs and typed text, and expects more than 1000
 * nearly white pixels in the upper half of the back buffer, then closes it and takes a screenshot
 * by key.
 */
#include "RunningApp.h"

#include "app/Console.h"
#include "kits/core/StatGraph.h"
#include "kits/draw/Device.h"
#include "kits/panel/ScreenManager.h"
#include "renderanim/Screenshot.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(Picture, TheConsoleLiesOverTheUpperHalf)
{
    RunningApp run{"window"};
    ASSERT_TRUE(run.Start());
    UI::ScreenManager::i()->LoadScreen("AppRestartingForm");
    UI::ScreenManager::i()->ActivateScreen("AppRestartingForm");
    run.Press(Plat::InputKey('`'), '`');
    run.RunFrame();
    run.Type("statgraph_channel('frame_time',true) statgraph_channel('fps',true)");
    run.Press(Plat::Key_Enter);
    for (int i = 0; i < 60; ++i)
    {
        // Frame times go round from 0.01 to 0.04 seconds in steps of 0.005, so the graphs have
        // changing values to draw.
        run.RunFrame(0.01 + 0.005 * (i % 7));
    }
    run.Type("print('Hello, Halvorn')");
    run.RunFrame();

    std::vector<std::uint32_t> pixels;
    int width = 0, height = 0;
    ASSERT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
    const auto countWhite = [&](int top, int bottom) {
        // Rows lie one after another, width pixels each. The mask drops the top byte, so
        // 0xFF000000 counts as 0.
        return std::count_if(pixels.begin() + top * width, pixels.begin() + bottom * width,
                             [](std::uint32_t pixel) { return (pixel & 0xFFFFFF) > 0xE0E0E0; });
    };
    EXPECT_GT(countWhite(0, height / 2), 1000);

    if (const char* copy = std::getenv("HVN_PICTURE")) // to look at
    {
        ra::GrabScreenshot(copy);
    }

    run.Press(Plat::InputKey('`'), '`');
    run.Press(Plat::Key_PrintScreen);
    run.RunFrame();
    EXPECT_EQ(FilePath::GetFileType("Screen:screenshot_00000.tga"), FilePlain);
}
