/*
 * Draws screens of the widget library on a test device and checks the number of draw calls and the
 * colours of single pixels. Show writes a skin and a screen as Lua files and has the screen
 * manager load and activate the screen. Draw then renders one frame, and GetColour reads that
 * frame back, so the order is Show, Draw, GetColour.
 */
#include "UIFixture.h"

#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "ui/RenderProxyImp.h"

/// Screens of the widget library, drawn for real.
class ScreenTest : public UITest
{
protected:
    // Runs before the base class takes away fonts and device, and while proxy, which the manager
    // was given, still exists.
    ~ScreenTest() override { manager.Shutdown(); }

    void SetUp() override
    {
        Start(true);
        Plat::Window::SetWindowSize(0, 0, Width, Height);
    }

    void Show(const std::string& widgets)
    {
        std::filesystem::create_directory(data.Path("UI"));
        data.Write("UI/skin.lua", "style('text', { font = 'UI', textColour = 0xFFFFFFFF })");
        data.Write("UI/test.lua", "screen { " + widgets + " }");
        manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
        manager.ActivateScreen(manager.LoadScreen("test"));
    }

    /// Number of calls of the device.
    size_t Draw()
    {
        std::vector<sp::Device::DrawRecord> draws;
        device->SetRecorder(&draws);
        device->BeginFrame();
        device->Clear(sp::ClearAll, Black, 1, 0);
        manager.Draw(0);
        // The recorder points to a local vector, so it has to be taken off before the function
        // returns.
        device->SetRecorder(nullptr);
        return draws.size();
    }

    RenderProxyImp proxy;
    UI::ScreenManager& manager = *UI::ScreenManager::i();
};

TEST_F(ScreenTest, TwoCallsDrawManyPicturesAndTexts)
{
    Show("grid { cols = 3, many('b%d', 1, 9, function(name, i) return panel(name, { fill = 0xFF0000FF, "
         "texture = i % 2 == 0 and 'green' or '' }) { text({ 0, 0, 1, 1 }, { text = 'x' }) } end) }");
    EXPECT_EQ(Draw(), 2u);
    // With three columns a cell is a third of the width: x = 0.01 falls into b1, which shows its
    // fill, and x = 0.35 into b2, the first with an even number.
    EXPECT_EQ(GetColour(0.01f, 0.01f), Blue);
    EXPECT_EQ(GetColour(0.35f, 0.01f), Green);
}

TEST_F(ScreenTest, ALabelTakesTheColourItIsGiven)
{
    Show("text('label', { text = '\u2588' })");
    UI::TextLabel label("test", "label");
    Draw();
    EXPECT_EQ(GetColour(0.03f, 0.5f), White);
    label.SetTextColour(Red);
    Draw();
    EXPECT_EQ(GetColour(0.03f, 0.5f), Red);
}

TEST_F(ScreenTest, APictureThatCoversKeepsItsProportions)
{
    ColourImage image(64, 32); // red, green and blue: the outer quarters and the middle
    for (uint32_t i = 0; i < image.count; ++i)
    {
        const uint32_t x = i % 64;
        image.data[i] = x < 16 ? Red : x < 48 ? Green : Blue;
    }
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, 2, false, false));
    ra::SaveTextureToFile(texture.get(), "Data:Art/UI/wide.txq");
    // To cover 100 x 100 pixels, the 64 x 32 picture grows to 200 x 100 and only its middle half
    // shows: columns 16 to 47, all green. If it were squeezed instead, x = 0.02 would be red.
    Show("art({ 0, 0, 0.5, 1 }, { texture = 'wide', cover = true })"); // a square
    Draw();
    EXPECT_EQ(GetColour(0.02f, 0.5f), Green);
    EXPECT_EQ(GetColour(0.48f, 0.5f), Green);
}
