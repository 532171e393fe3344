/*
 * Draws small pictures through the device and compares single pixels, read back with GetPixel,
 * with the colours they should have. The flat view measures 64 by 48 units from the top left, one
 * unit to a pixel of the usual screen. A test opens a frame with Begin and may then draw and read
 * in turn, so a pixel read in mid-frame has to show the draws before it. Techniques, options,
 * viewport, gamma and listeners are state of the device, so the tests that change them also put
 * them back. EndFrame returns true when the device wants a reset, which is why ordinary frames
 * expect false.
 */
#include "TestScreen.h"

#include <functional>
#include <thread>

#include <SDL.h>
#include <epoxy/gl.h>

#include "kits/fault/TestLog.h"

using DeviceTest = TestScreen;

namespace
{
// The words hold alpha in the top byte, then red, green and blue. Or-ing a pixel with Black
// therefore sets its alpha to full and leaves the colour alone.
constexpr uint32_t Red = 0xFFFF0000, Green = 0xFF00FF00, Blue = 0xFF0000FF, White = 0xFFFFFFFF,
                   Black = 0xFF000000;
}

TEST_F(DeviceTest, TopLeftStaysTopLeftThroughATarget)
{
    sp::Texture texture;
    ASSERT_TRUE(texture.Create(sp::Texture::MakeFormat("target", Width, Height)));
    EXPECT_TRUE(texture.ContentsLost()) << "it is new";

    Begin();
    // Taken before BeginTarget replaces the targets, so that RestoreTargets can lead the later
    // draws back to the screen.
    const sp::Device::TargetState screen = device->SaveTargets();
    sp::RenderTarget target;
    target.AddTarget(&texture);
    target.SetClearColour(0, 0, 1, 1);
    target.clearFlags = sp::ClearDepth | sp::ClearColour;
    ASSERT_TRUE(device->BeginTarget(target));
    // The target is as large as the screen, so drawing it over the whole screen puts texel on
    // pixel. The red part ends at x 16 and y 12, which makes (15, 11) its last pixel and (16, 11)
    // the first that shows the blue clear colour.
    DrawQuad(0, 0, 16, 12, Red);
    device->RestoreTargets(screen);
    DrawQuad(0, 0, Width, Height, White, &texture);

    EXPECT_EQ(GetPixel(2, 2), Red);
    EXPECT_EQ(GetPixel(15, 11), Red) << "edges lie between pixels";
    EXPECT_EQ(GetPixel(16, 11), Blue);
    EXPECT_EQ(GetPixel(2, Height - 2), Blue);

    // The rows come back from the top down, Width * 4 bytes apart: the first word is the red
    // corner, the last the blue one at the bottom right.
    std::vector<uint32_t> pixels(Width * Height);
    ASSERT_TRUE(texture.ReadPixels(0, pixels.data(), Width * 4));
    EXPECT_EQ(pixels[0], Red);
    EXPECT_EQ(pixels[Width * Height - 1], Blue);
    EXPECT_FALSE(device->EndFrame());
    EXPECT_EQ(GetPixel(2, 2), Red) << "the frame that was shown last";
}

TEST_F(DeviceTest, UploadedImagesKeepTheirChannelsAndRows)
{
    sp::Texture texture;
    ASSERT_TRUE(texture.Create({.width = 2, .height = 2}));
    // Two rows of two texels, hence the pitch of 8 bytes: red and green above, blue and white
    // below.
    const uint32_t rows[4] = {Red, Green, Blue, White};
    ASSERT_TRUE(texture.Upload({}, rows, 8));

    Begin();
    DrawQuad(0, 0, Width, Height, White, &texture);
    EXPECT_EQ(GetPixel(1, 1), Red);
    EXPECT_EQ(GetPixel(Width - 2, 1), Green);
    EXPECT_EQ(GetPixel(1, Height - 2), Blue);

    // a change of one pixel is seen by the next draw, also in the same frame
    ASSERT_TRUE(texture.Upload({.x = 1, .y = 0, .width = 1, .height = 1}, &rows[2], 4));
    // The upload replaced the top right texel with rows[2], which is blue. The draw before it used
    // the same texture in this frame, so the new contents must not be confused with the old.
    DrawQuad(0, 0, Width, Height, White, &texture);
    EXPECT_EQ(GetPixel(Width - 2, 1), Blue);
    EXPECT_EQ(GetPixel(1, 1), Red);
    // x 1 and width 2 reach column 3 of a texture that has 2, so the upload is refused.
    EXPECT_FALSE(texture.Upload({.x = 1, .y = 1, .width = 2, .height = 1}, rows, 8)) << "outside";
}

TEST_F(DeviceTest, ManyVerticesInAFrameLeaveEarlierDrawsAlone)
{
    constexpr uint32_t colours[] = {Red, Green, Blue, White, Green, Red, White, Blue};
    Begin();
    for (size_t i = 0; i < std::size(colours); ++i)
    {
        // 60000 is a multiple of three, so the quad stays aligned to whole triangles whether it is
        // put before or after the filling.
        std::vector<sp::Vertex> vertices(60000, {0, 0, 0, Black, 0, 0}); // triangles without an area
        const std::vector<sp::Vertex> quad = MakeQuad(float(8 * i), 0, float(8 * i + 8), 8, colours[i]);
        // Even draws carry their quad at the end, odd ones at the start. Lost data at either end
        // of a draw, or data overwritten by a later draw, would thus change a visible square.
        vertices.insert(i % 2 ? vertices.begin() : vertices.end(), quad.begin(), quad.end());
        device->Draw(nullptr, sp::DrawTriangles, vertices.data(), int(vertices.size()));
    }
    for (size_t i = 0; i < std::size(colours); ++i)
    {
        // Square i covers x from 8i to 8i + 8, so this is its middle: 28 for i = 3.
        EXPECT_EQ(GetPixel(int(8 * i + 4), 4), colours[i]) << i;
    }
    std::vector<sp::Vertex> vertices(300000, {0, 0, 0, Black, 0, 0}); // more than there is memory for
    // The visible quad comes after the 300000 filling vertices, so it appears only if the draw
    // gets through to its very end.
    const std::vector<sp::Vertex> quad = MakeQuad(0, 8, 8, 16, Red);
    vertices.insert(vertices.end(), quad.begin(), quad.end());
    device->Draw(nullptr, sp::DrawTriangles, vertices.data(), int(vertices.size()));
    EXPECT_EQ(GetPixel(4, 12), Red);
}

TEST_F(DeviceTest, ScissorAndViewportAreFractionsFromTheTopLeft)
{
    Begin();
    sp::Scene scene;
    scene.SetProjectionMode(1);
    scene.SetViewMatrix(device->GetTransform(sp::ViewTransform));
    // The order is left, right, top, bottom. Half of 64 and a quarter of 48 leave columns 0 to 31
    // and rows 0 to 11.
    scene.SetScissor({0, 0.5f, 0, 0.25f});
    scene.Begin();
    DrawQuad(0, 0, Width, Height, Red);
    scene.End();
    // The viewport squeezes the picture instead of cutting it: the quad for the whole screen now
    // fills the lower right quarter, starting at (32, 24).
    device->SetViewport({0.5f, 1, 0.5f, 1});
    DrawQuad(0, 0, Width, Height, Green);
    device->SetViewport({0, 1, 0, 1});

    EXPECT_EQ(GetPixel(31, 11), Red);
    EXPECT_EQ(GetPixel(32, 11), Black);
    EXPECT_EQ(GetPixel(31, 12), Black);
    EXPECT_EQ(GetPixel(32, 24), Green);
    EXPECT_EQ(GetPixel(31, 24), Black);
    // The scene's scissor must not outlast the scene, so after End the device has the full range
    // again.
    EXPECT_TRUE(device->GetScissor().xmax == 1 && device->GetScissor().ymax == 1);
}

TEST_F(DeviceTest, TechniquesBlendAsTheirNamesSay)
{
    // Worked on the red byte 0x80 of the background: half-transparent white gives 128 + 127 * 128
    // / 255 = 192 (0xC0), additive 0x80 + 0x10 = 0x90, multiply 128 * 128 / 255 = 64 (0x40), and
    // screen 128 + 128 - 64 = 192. The fowlines row mixes in about 0.35 of white: 128 + 0.35 * 127
    // = 172 (0xAC). The greenscreen row ignores the drawn colour, and occQuery leaves the picture
    // unchanged.
    const struct
    {
        const char* technique;
        uint32_t colour, expected; // drawn over 0xFF804020
    } cases[] = {
        {"", 0x80FFFFFF, 0xFFC0A090},
        {"additive", 0xFF101010, 0xFF905030},
        {"filter_multiply", 0xFF80FF00, 0xFF404000},
        {"filter_screen", 0xFF80FF00, 0xFFC0FF20},
        {"fowlines", 0xFFFFFFFF, 0xFFAC836E},
        {"greenscreen", 0xFF123456, 0xFF00FF00},
        {"occQuery", 0xFFFFFFFF, 0xFF804020},
    };
    for (const auto& item : cases)
    {
        Begin(0xFF804020);
        // The empty name stands for drawing with no technique set.
        if (*item.technique)
        {
            device->SetTechnique(Key(item.technique));
        }
        DrawQuad(0, 0, Width, Height, item.colour);
        device->ClearTechnique();
        EXPECT_TRUE(IsNear(GetPixel(5, 5), item.expected)) << item.technique;
        device->EndFrame();
    }
}

TEST_F(DeviceTest, DepthAndStencilDecideWhatIsSeen)
{
    Begin();
    DrawQuad(0, 0, 32, Height, Red, nullptr, 0.25f);
    // The left half fails the depth test, as 0.5 lies behind the red at 0.25. The right half has
    // nothing in front of it.
    DrawQuad(0, 0, Width, Height, Green, nullptr, 0.5f);
    EXPECT_EQ(GetPixel(5, 5), Red) << "nearer";
    EXPECT_EQ(GetPixel(40, 5), Green);
    device->PushOption(Key("nodepth"), Key("on"));
    // Depth 1 lies behind the red, so blue can appear here only because the option turns the test
    // off.
    DrawQuad(0, 0, 8, 8, Blue, nullptr, 1);
    device->PopOption(Key("nodepth"));
    EXPECT_EQ(GetPixel(5, 5), Blue);

    // The stencil is first zero everywhere, then one in the square from 16 to 32. Neither pass may
    // leave white behind, which the red at (15, 16) shows later.
    device->PushTechnique(Key("stencil_set_zero"));
    DrawQuad(0, 0, Width, Height, White);
    device->PopTechnique();
    device->PushTechnique(Key("stencil_set_one"));
    DrawQuad(16, 16, 32, 32, White);
    device->PopTechnique();
    device->PushTechnique(Key("nodepth"));
    // Two techniques are stacked. The inner one lets white through where the stencil is one, so
    // (16, 16) changes and its neighbour (15, 16) does not.
    device->PushTechnique(Key("nodepth_stencil_test_one"));
    DrawQuad(0, 0, Width, Height, White);
    device->PopTechnique();
    EXPECT_EQ(GetPixel(16, 16), White);
    EXPECT_EQ(GetPixel(15, 16), Red);
    // Depth 1 would fail against what is there. Green shows because popping the inner technique
    // brought back the outer one, which ignores depth.
    DrawQuad(0, 0, Width, Height, Green, nullptr, 1);
    device->PopTechnique();
    EXPECT_EQ(GetPixel(15, 16), Green) << "the outer technique is still there, without the stencil";
}

TEST_F(DeviceTest, TextTakesOneChannelOfItsPage)
{
    sp::Texture page;
    ASSERT_TRUE(page.Create(sp::Texture::MakeFormat("glyph", 1, 1)));
    const uint32_t texel = 0x0040FF80; // alpha 0, red 0x40, green 0xFF, blue 0x80
    ASSERT_TRUE(page.Upload({}, &texel, 4));
    sp::SimpleShader font("font");
    SetTexture(font, "tex0", page);
    const RunTimeStruct::Ref select(Key("channelSelect"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());

    const uint32_t expected[4] = {0xFF404040, 0xFFFFFFFF, 0xFF808080, 0xFF000000};
    for (int channel = 0; channel < 4; ++channel)
    {
        Begin();
        // One component is 1 and the rest are 0. Counting on from x, channels 0 to 3 pick red,
        // green, blue and alpha, and the picked byte becomes a grey: 0x40 gives 0xFF404040.
        Math::Vector4f vector{};
        (&vector.x)[channel] = 1;
        ASSERT_TRUE(RunTimeStruct::Write(select, font.GetDataBuffer(), vector));
        DrawQuad(0, 0, Width, Height, White, font);
        EXPECT_TRUE(IsNear(GetPixel(5, 5), expected[channel])) << channel;
    }
}

TEST_F(DeviceTest, DeletedAndEmptyTexturesDrawAsNone)
{
    sp::SimpleShader shader("ui");
    auto texture = std::make_unique<sp::Texture>();
    ASSERT_TRUE(texture->Create({.width = 1, .height = 1}));
    ASSERT_TRUE(texture->Upload({}, &Red, 4));
    SetTexture(shader, "tex0", *texture);
    Begin();
    DrawQuad(0, 0, Width, Height, White, shader);
    EXPECT_EQ(GetPixel(1, 1), Red);
    // The shader's parameters still refer to the deleted texture. The draw must then show the
    // plain vertex colour, even though another texture object has been made in the meantime.
    texture.reset();
    const sp::Texture takesTheFreePlace;
    DrawQuad(0, 0, Width, Height, Green, shader);
    EXPECT_EQ(GetPixel(1, 1), Green);

    sp::Texture empty;
    // A size of zero is accepted, and drawing with such a texture is the same as drawing with
    // none.
    ASSERT_TRUE(empty.Create({.width = 0, .height = 0}));
    DrawQuad(0, 0, Width, Height, Blue, &empty);
    EXPECT_EQ(GetPixel(1, 1), Blue);
}

TEST_F(DeviceTest, BlockTexturesLookTheSameOnCardAndProcessor)
{
    for (const int format : {13, 14, 15})
    {
        sp::Texture texture;
        ASSERT_TRUE(texture.Create({.width = 8, .height = 8, .format = format}));
        // A block covers 4 by 4 texels. The 8 by 8 texture has two blocks in a row and two rows of
        // them, hence four blocks and a pitch of two blocks.
        const int blockBytes = format == 13 ? 8 : 16;
        std::vector<uint8_t> blocks(size_t(blockBytes) * 4);
        for (size_t i = 0; i < blocks.size(); ++i)
        {
            // Keeps the low byte, so the pattern jumps about: 11, 48, 85, and 14 for i = 7, where
            // 270 wraps.
            blocks[i] = uint8_t(i * 37 + 11);
        }
        ASSERT_TRUE(texture.Upload({}, blocks.data(), blockBytes * 2));
        // Column 2 lies inside a block, and a block can't be replaced in part.
        EXPECT_FALSE(texture.Upload({.x = 2, .y = 0, .width = 4, .height = 4}, blocks.data(), 8))
            << "cuts blocks";
        uint32_t pixels[64];
        ASSERT_TRUE(texture.ReadPixels(0, pixels, 32));

        Begin();
        // Drawn at its own size, so that pixel and texel correspond and ReadPixels can be compared
        // with the card's picture one by one.
        DrawQuad(0, 0, 8, 8, White, &texture);
        for (int i = 0; i < 64; ++i)
        {
            const uint32_t alpha = pixels[i] >> 24;
            uint32_t onBlack = 0xFF000000;
            for (int shift = 0; shift < 24; shift += 8)
            {
                // Repeats the blending over black in whole numbers, rounded: a channel of 200 at
                // alpha 128 gives (25600 + 127) / 255 = 100. The comparison allows 3 for
                // differences in rounding and decoding.
                onBlack |= ((pixels[i] >> shift & 255) * alpha + 127) / 255 << shift;
            }
            ASSERT_TRUE(IsNear(GetPixel(i % 8, i / 8), onBlack, 3)) << "format " << format << ", pixel " << i;
        }
    }
}

TEST_F(DeviceTest, OcclusionQueriesCountVisiblePixels)
{
    const std::unique_ptr<sp::OcclusionQuery> query(device->CreateOcclusionQuery());
    ASSERT_TRUE(query);
    Begin();
    DrawQuad(0, 0, 8, Height, Red, nullptr, 0.1f);
    device->PushTechnique(Key("occQuery"));
    ASSERT_TRUE(query->Begin());
    // The quad has 16 * 10 = 160 pixels. The wall at depth 0.1 hides its left 8 columns, so 80 are
    // left to count.
    DrawQuad(0, 0, 16, 10, White, nullptr, 0.5f);
    query->End();
    device->PopTechnique();
    device->EndFrame();
    // The card answers some time after the frame. The wait has a limit, so an answer that doesn't
    // come fails the test instead of hanging it.
    for (int i = 0; i < 1000 && !query->IsReady(); ++i)
    {
        Plat::Window::Sleep(1);
    }
    EXPECT_TRUE(query->IsReady());
    EXPECT_EQ(query->GetSamples(), 80u) << "half of it lies behind the wall";
}

TEST_F(DeviceTest, TheScreenCanBeCopiedIntoATexture)
{
    Begin(Red);
    DrawQuad(32, 0, Width, Height, Green);
    sp::Texture copy;
    ASSERT_TRUE(copy.Create({.width = 16, .height = 8}));
    // The columns 24 to 39 are copied. Red ends at 31, so the copy has 8 red columns and then 8
    // green ones, with the border between pixels 7 and 8.
    ASSERT_TRUE(device->CopyBackBuffer(copy, {.x = 24, .y = 0, .width = 16, .height = 8}, {}));
    DrawQuad(0, 0, Width, Height, White, &copy);
    EXPECT_EQ(GetPixel(1, 1), Red);
    EXPECT_EQ(GetPixel(Width - 2, 1), Green);
    uint32_t pixels[16 * 8];
    ASSERT_TRUE(copy.ReadPixels(0, pixels, 64));
    EXPECT_EQ(pixels[7], Red);
    EXPECT_EQ(pixels[8], Green);
}

TEST_F(DeviceTest, ModesChangeTheFrameAndTellTheListeners)
{
    struct Listener : sp::Callback
    {
        void OnDeviceEvent(int kind) override { kinds.push_back(kind); }
        std::vector<int> kinds;
    } listener;
    const int first = device->AddCallback(&listener, sp::ModeChanging),
              second = device->AddCallback(&listener, sp::ModeChanged);

    for (const uint32_t samples : {0u, 4u})
    {
        ASSERT_TRUE(device->SetMode({.width = 1600, .height = 900, .multisample = samples}));
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, Blue, 1, 0);
        SetFlatView();
        // The flat view still counts in Width units, so half of it ends at column 800 of 1600,
        // with and without multisampling.
        DrawQuad(0, 0, Width / 2, Height, Red);
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        ASSERT_TRUE(device->ReadBackBuffer(pixels, width, height));
        EXPECT_EQ(width, 1600);
        EXPECT_EQ(height, 900);
        EXPECT_EQ(pixels[799], Red);
        EXPECT_EQ(pixels[800], Blue);
        EXPECT_FALSE(device->EndFrame());
    }
    // Two changes of mode, and each time the news before the change comes ahead of the news after
    // it.
    EXPECT_EQ(listener.kinds, (std::vector<int>{3, 4, 3, 4}));
    EXPECT_FALSE(device->SetMode({.width = 0, .height = 600}));
    EXPECT_EQ(device->GetMode().width, 1600u) << "the old mode stays";
    // The device was given the address of a local object, so both entries must go before the test
    // returns.
    device->RemoveCallback(sp::ModeChanging, first);
    device->RemoveCallback(sp::ModeChanged, second);
}

TEST_F(DeviceTest, EverythingComesBackAfterTheWindowWasLost)
{
    sp::Texture texture, target;
    ASSERT_TRUE(texture.Create({.width = 1, .height = 1}));
    ASSERT_TRUE(texture.Upload({}, &Green, 4));
    ASSERT_TRUE(target.Create(sp::Texture::MakeFormat("target", 4, 4)));
    // A new texture already reports lost contents. Asking here takes that first answer, so the
    // later check is about the window.
    target.ContentsLost();
    Begin();
    DrawQuad(0, 0, Width, Height, White, &texture);
    device->EndFrame();

    Plat::Window::Shutdown();
    EXPECT_TRUE(device->IsLost());
    EXPECT_FALSE(device->Reset(true)) << "there is no window";
    ASSERT_TRUE(Plat::Window::Setup());
    // A new window alone isn't enough: frames can be opened again, but EndFrame keeps asking until
    // Reset succeeds.
    ASSERT_TRUE(device->BeginFrame());
    DrawQuad(0, 0, Width, Height, White, &texture);
    EXPECT_TRUE(device->EndFrame()) << "asks for the reset";
    ASSERT_TRUE(device->Reset(true));

    // The two textures differ: an uploaded image is back without a new upload, while a target's
    // picture is gone and its owner is told to draw it again.
    EXPECT_TRUE(target.ContentsLost());
    EXPECT_EQ(device->Query(sp::QueryTargetsLost), 1);
    Begin();
    DrawQuad(0, 0, Width, Height, White, &texture);
    EXPECT_EQ(GetPixel(5, 5), Green);
    EXPECT_FALSE(device->EndFrame());
}

TEST_F(DeviceTest, TheWindowShowsTheFrameUprightAndWithGamma)
{
    int width = 0, height = 0;
    // The size in pixels is needed to find the top row, and it can differ from the window's own
    // size on dense displays.
    SDL_GL_GetDrawableSize(Plat::Window::GetSDLWindow(), &width, &height);
    // The last round goes back to 1, which shows that gamma can be undone and leaves the device
    // neutral.
    for (const float gamma : {1.0f, 2.0f, 1.0f})
    {
        device->SetGamma(gamma);
        Begin(0xFF404040);
        DrawQuad(0, 0, Width / 2, Height / 2, Red);
        EXPECT_FALSE(device->EndFrame());
        EXPECT_EQ(GetPixel(1, 1), Red);
        EXPECT_EQ(GetPixel(40, 40), 0xFF404040) << "the frame itself stays as drawn";

        // windows begin at the bottom
        uint32_t topLeft = 0, bottomLeft = 0;
        glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
        glReadPixels(1, height - 2, 1, 1, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, &topLeft);
        glReadPixels(1, 1, 1, 1, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, &bottomLeft);
        // The window's alpha is of no interest, so it is set to full before comparing. Red doesn't
        // change with gamma, since 0 and 1 map to themselves.
        EXPECT_TRUE(IsNear(topLeft | Black, Red));
        // With gamma 2 the grey becomes the square root of 64 / 255, about 0.5, which is 0x80.
        EXPECT_TRUE(IsNear(bottomLeft | Black, gamma == 1 ? 0xFF404040 : 0xFF808080)) << gamma;
    }
}

#ifndef NDEBUG
TEST_F(DeviceTest, NoticesWhatIsPoppedTwiceOrNever)
{
    const Fault::TestLog log;
    const std::pair<std::function<void()>, std::function<void()>> pairs[] = {
        {[&] { device->PushTransform(sp::WorldTransform); },
         [&] { device->PopTransform(sp::WorldTransform); }},
        {[&] { device->PushTechnique(Key("nodepth")); }, [&] { device->PopTechnique(); }},
        {[&] { device->PushOption(Key("FOW"), Key("off")); }, [&] { device->PopOption(Key("FOW")); }},
    };
    Begin();
    for (const auto& [push, pop] : pairs)
    {
        // The order matters: a pop on the empty stack fails, then an unpopped push makes EndFrame
        // fail. The frame stays open after that, so the last pop restores the balance for the next
        // pair.
        EXPECT_THROW(pop(), dbFatalError);
        push();
        EXPECT_THROW(device->EndFrame(), dbFatalError);
        pop();
    }
    device->EndFrame();
}

TEST_F(DeviceTest, RefusesToDrawWhileOtherThreadsMoveObjectsOn)
{
    const Fault::TestLog log;
    Begin();
    device->SetLockedMode(true);
    EXPECT_THROW(DrawQuad(0, 0, 1, 1, White), dbFatalError);
    EXPECT_THROW(device->SetTransform(sp::WorldTransform, Math::Identity4), dbFatalError);
    device->SetLockedMode(false);
    DrawQuad(0, 0, 1, 1, White);
    // Here the mode is off again, and the draw is refused because of the thread it comes from.
    // Joining at once keeps the two threads from using the device together.
    std::thread([&] { EXPECT_THROW(DrawQuad(0, 0, 1, 1, White), dbFatalError); }).join();
    device->EndFrame();
}
#endif
