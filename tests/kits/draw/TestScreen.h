/*
 * Base for tests that need a device: it starts one before each test, shuts it down afterwards and
 * offers helpers to draw quads and check the result. A test calls Begin, which opens a frame,
 * clears it and sets a view in pixels, then draws, and compares what GetPixel returns by IsNear.
 * The window system and the file aliases are set up once per process, the device anew for each
 * test.
 */
#pragma once

#include <cstdlib>

#include <gtest/gtest.h>

#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/vault/FilePath.h"
#include "tests/support/Folders.h"

/// A device of 64 x 48 pixels on the offscreen display, or the null device, with the game's shaders and those
/// of the tests.
class TestScreen : public testing::Test
{
protected:
    static constexpr int Width = 64, Height = 48;

    void SetUp() override { Start(false); }
    void TearDown() override { sp::Device::Shutdown(); }

    // A failed ASSERT leaves only this function, but when SetUp made the call, GoogleTest skips
    // the test body too.
    void Start(bool null)
    {
        // Runs once and keeps its result, so a failed window setup fails each later test here as
        // well.
        static const bool prepared = [] {
            // Must come before the window setup, when SDL picks its driver. The 0 keeps a driver
            // already set in the environment.
            setenv("SDL_VIDEODRIVER", "offscreen", 0);
            const std::string tests = TestDataFolder();
            FilePath::AddAlias("data", "game", 0, FilePathHD::Create(tests + "/../../data", 1, false, false));
            FilePath::AddAlias("data", "tests", 1, FilePathHD::Create(tests + "/draw", 1, false, false));
            return Plat::Window::Setup();
        }();
        ASSERT_TRUE(prepared);
        ASSERT_TRUE(sp::Device::InspectDevices({}));
        const std::vector<sp::DeviceInfo> devices = sp::Device::GetDeviceList();
        ASSERT_EQ(devices.size(), 2u) << "the offscreen display must give a context";
        ASSERT_TRUE(sp::Device::Setup(devices[null ? 1 : 0], "Data:Shaders", {}));
        device = sp::Device::Instance();
        ASSERT_TRUE(device->SetMode({.width = Width, .height = Height}));
    }

    /// Pixels from the top left.
    void SetFlatView()
    {
        device->SetTransform(sp::ProjectionTransform, Math::Identity4);
        // The offsets stand in the last row. x runs from -1 at 0 to 1 at 64, and y is flipped:
        // pixel (16, 12) becomes (-0.5, 0.5).
        device->SetTransform(
            sp::ViewTransform,
            {{{2.0f / Width, 0, 0, 0}, {0, -2.0f / Height, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}});
        device->SetTransform(sp::WorldTransform, Math::Identity4);
    }

    // Two triangles that share the diagonal from top right to bottom left, with texture
    // coordinates from 0 to 1 across the quad.
    static std::vector<sp::Vertex> MakeQuad(float x0, float y0, float x1, float y1, uint32_t colour,
                                            float z = 0)
    {
        return {{x0, y0, z, colour, 0, 0}, {x1, y0, z, colour, 1, 0}, {x0, y1, z, colour, 0, 1},
                {x0, y1, z, colour, 0, 1}, {x1, y0, z, colour, 1, 0}, {x1, y1, z, colour, 1, 1}};
    }

    void DrawQuad(float x0, float y0, float x1, float y1, uint32_t colour, sp::Texture* texture = nullptr,
                  float z = 0)
    {
        const std::vector<sp::Vertex> quad = MakeQuad(x0, y0, x1, y1, colour, z);
        device->Draw(texture, sp::DrawTriangles, quad.data(), int(quad.size()));
    }

    void DrawQuad(float x0, float y0, float x1, float y1, uint32_t colour, sp::SimpleShader& shader)
    {
        const std::vector<sp::Vertex> quad = MakeQuad(x0, y0, x1, y1, colour);
        device->Draw(shader, sp::DrawTriangles, quad.data(), int(quad.size()));
    }

    void Begin(uint32_t colour = 0xFF000000)
    {
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, colour, 1, 0);
        SetFlatView();
    }

    // Copies the whole back buffer on each call. Rows follow each other, so (3, 2) at width 64 is
    // entry 131. A failed read that leaves the list empty makes at() throw.
    uint32_t GetPixel(int x, int y)
    {
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(device->ReadBackBuffer(pixels, width, height));
        return pixels.at(size_t(y * width + x));
    }

    /// True when each channel is at most `tolerance` off.
    static testing::AssertionResult IsNear(uint32_t pixel, uint32_t wanted, int tolerance = 1)
    {
        // Channels are compared one by one, since the whole numbers mislead: 0x100 and 0xFF differ
        // by 1, yet their lowest channels by 255.
        for (int shift = 0; shift < 32; shift += 8)
        {
            if (std::abs(int(pixel >> shift & 255) - int(wanted >> shift & 255)) > tolerance)
            {
                return testing::AssertionFailure() << std::hex << pixel << " instead of " << wanted;
            }
        }
        return testing::AssertionSuccess();
    }

    static Dictionary::Key Key(const char* text) { return Dictionary::Instance().GetKey(text); }

    // Writes the bare handle into the shader's data, which takes no hold of the texture: the
    // caller keeps it alive until the draw.
    static void SetTexture(sp::SimpleShader& shader, const char* parameter, const sp::Texture& texture)
    {
        void* place =
            shader.GetDataBuffer().GetVoidPtr({Key(parameter), 1, RunTimeStruct::GetTypeInfo_sp_Texture()});
        ASSERT_NE(place, nullptr);
        *static_cast<uint64_t*>(place) = texture.GetHandle();
    }

    sp::Device* device = nullptr;
};
