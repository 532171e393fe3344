/*
 * Runs the whole program to check three things: the picture of the console over a screen, the
 * display mode that a start picks, and which versions of the input method's Lua file are accepted.
 * The first two ask for a window, since they read the back buffer or the mode of the device. Each
 * test builds its own RunningApp, prepares keys or files, and compares what comes out.
 */
#include "RunningApp.h"

#include "app/ImeDrawing.h"
#include "app/console/Console.h"
#include "kits/core/StatGraph.h"
#include "kits/draw/Device.h"
#include "kits/panel/ScreenManager.h"
#include "renderanim/texture/Screenshot.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>

TEST(ConsoleFrame, TheConsoleLiesOverTheUpperHalf)
{
    RunningApp run{"window"};
    ASSERT_TRUE(run.Start());
    UI::ScreenManager::i()->LoadScreen("AppRestartingForm");
    UI::ScreenManager::i()->ActivateScreen("AppRestartingForm");
    run.Press(Plat::InputKey('`'), '`');
    run.RunFrame();
    run.Type("statgraph_channel('frame_time',true) statgraph_channel('fps',true)");
    run.Press(Plat::Key_Enter);
    // The step runs from 0.01 to 0.04 seconds as i % 7 goes from 0 to 6, so the graphs get
    // changing values to draw.
    for (int i = 0; i < 60; ++i)
    {
        run.RunFrame(0.01 + 0.005 * (i % 7));
    }
    run.Type("print('Hello, Halvorn')");
    run.RunFrame();

    std::vector<uint32_t> pixels;
    int width = 0, height = 0;
    ASSERT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
    const auto countWhite = [&](int top, int bottom) {
        return std::count_if(pixels.begin() + top * width, pixels.begin() + bottom * width,
                             [](uint32_t pixel) { return (pixel & 0xFFFFFF) > 0xE0E0E0; });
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

TEST(Graphics, AStartThatFailedIsFollowedByOneWithSafeSettings)
{
    for (const bool hasFailed : {false, true})
    {
        RunningApp run{"window"};
        const std::string folder = Fault::ToNarrow(Plat::File::GetPathUserStorage());
        std::ofstream(folder + "Local.ini") << "screendevice = OpenGL Rendering Device\n";
        std::ofstream(folder + "configuration.lua")
            << "width = 1280 height = 720 AntiAliasing = 0 ScreenGamma = 3 ShaderQuality = 2\n";
        if (hasFailed)
        {
            // An empty log that was left behind marks the failed start. The next start then
            // ignores the width of 1280 above and comes up with 1024, and it has to remove the log
            // again.
            std::ofstream(folder + "video_init.log");
        }
        ASSERT_TRUE(run.Start());
        EXPECT_EQ(sp::Device::Instance()->GetMode().width, hasFailed ? 1024u : 1280u);
        EXPECT_FALSE(std::filesystem::exists(folder + "video_init.log"));
    }
}

TEST(Ime, TakesOnlyACompleteFile)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    std::ifstream good("Data/Ime.lua");
    const std::string text{std::istreambuf_iterator<char>(good), {}};
    // Each case changes one piece of the real file: a height of 255 is taken and 256 isn't, while
    // a colour part of 300 passes and a missing one doesn't.
    const struct
    {
        const char *from, *to;
        bool isTaken;
    } cases[] = {{"symbolheight = 32", "symbolheight = 255", true},
                 {"symbolheight = 32", "symbolheight = 256", false},
                 {"symbolheight = 32", "", false},
                 {"candcolortext = {255,", "candcolortext = {300,", true},
                 {"candcolortext = {255,", "candcolortext = {", false}};
    const std::string folder = Fault::ToNarrow(Plat::File::GetPathUserStorage());
    FilePath::AddAlias("data", "test", 1000, FilePathHD::Create(folder, StreamRead, false, false));
    for (const auto& test : cases)
    {
        ImeDrawing::Unload();
        std::string changed = text;
        // If the text isn't in the file, find returns npos and replace throws, so a changed
        // Ime.lua can't make a case pass unnoticed.
        changed.replace(changed.find(test.from), std::strlen(test.from), test.to);
        std::ofstream(folder + "Ime.lua") << changed;
        EXPECT_EQ(ImeDrawing::Load(), test.isTaken) << test.to;
    }
    FilePath::RemoveAlias("data", "test");
}
