/*
 * Draws whole frames on a real test device and checks single pixels of the result. A test spawns
 * effects, often the square that faces the camera, then calls DrawFrame, which clears to grey,
 * draws the world, the effects, the displacement and the flares in this order, and reads the
 * picture back. Shows compares one pixel of that picture, so a DrawFrame has to come first.
 * DrawWall and LayFog add things that hide effects.
 */
#include "fx/render/FXDisplacementPass.h"
#include "fx/render/FXLensFlareRenderer.h"
#include "tests/fx/EffectFixture.h"

namespace
{
class EffectFrame : public EffectTest
{
protected:
    static constexpr int Middle = ScreenSize / 2;

    EffectFrame() : EffectTest(true) {}

    static std::string Square(const char* blend, const std::string& members,
                              const char* texture = "tex0 = 'white'")
    {
        // The members come last and may be empty, since Lua allows a comma at the end of a table.
        return Fault::Format("class = 'FXRingType', Billboard = true, Radius = 2, Lighting = 'None',"
                             "Shader = {name = 'fxshader_%s', %s}, %s",
                             blend, texture, members);
    }

    /// Over grey.
    void DrawFrame(const std::function<void()>& drawWorld = [] {})
    {
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, 0xFF404040, 1, 0);
        device->SetTransform(sp::ProjectionTransform, camera.projection);
        device->SetTransform(sp::ViewTransform, camera.view);
        // The world comes before the effects, so that its depth can hide them and its colours are
        // there to be blended with or bent.
        drawWorld();
        Objects().Render(camera.frustum, camera);
        FXDisplacementPass::Instance()->Render(camera);
        FXLensFlareRenderer::Instance()->Render(camera);
        device->EndFrame();
        int width = 0, height = 0;
        device->ReadBackBuffer(pixels, width, height);
    }

    testing::AssertionResult Shows(uint32_t rgb, int x = Middle, int y = Middle) const
    {
        // Pixels are stored row by row. The loop below compares the three colour bytes, each with
        // a tolerance of 2, and leaves out alpha.
        const uint32_t pixel = pixels[size_t(y * ScreenSize + x)];
        for (int shift = 0; shift < 24; shift += 8)
        {
            if (std::abs(int(pixel >> shift & 255) - int(rgb >> shift & 255)) > 2)
            {
                return testing::AssertionFailure() << Fault::Format("%08x", pixel);
            }
        }
        return testing::AssertionSuccess();
    }

    /// A white wall at that depth, to the right of the middle.
    void DrawWall(float z, float left = 0)
    {
        // The effects stand around z = 0 and the camera at z = -10, so a wall at -1 is in front of
        // them and one at 1 behind.
        const sp::Vertex corners[] = {
            {left, -50, z, ~0u, 0, 0}, {left, 50, z, ~0u, 0, 0}, {50, 0, z, ~0u, 0, 0}};
        device->Draw(nullptr, sp::DrawTriangles, corners, 3);
    }

    /// Over the whole world, on land that is explored. It lasts as long as the texture.
    static constexpr uint8_t Explored = 128, Unknown = 255;

    std::unique_ptr<sp::Texture> LayFog(uint8_t level)
    {
        std::unique_ptr<sp::Texture> fog(device->CreateTexture());
        fog->Create({.width = 1, .height = 1, .format = sp::Texture::FormatRed});
        fog->Upload({}, &level, 1);
        // The device is given a plain pointer, so the caller has to keep the returned texture for
        // as long as frames are drawn with it.
        device->SetGlobalTexture(KeyOf("FOWTexture"), fog.get());
        return fog;
    }

    std::vector<uint32_t> pixels;
};
}

TEST_F(EffectFrame, EachShaderBlendsInItsOwnWay)
{
    // Half opaque FF8000 over 404040. For alpha, red is 255 / 2 + 64 / 2 = 160, or A0; additive
    // gives 64 + 128 = 192, or C0; multiply leaves red at 40 and takes blue halfway to zero, 20.
    const std::pair<const char*, uint32_t> cases[] = {{"none", 0xFF8000},           {"alpha", 0xA06020},
                                                      {"alpha_nofilter", 0xA06020}, {"additive", 0xC08040},
                                                      {"depthadditive", 0xC08040},  {"multiply", 0x403020},
                                                      {"alphaui", 0xA06020}};
    for (const auto& [blend, colour] : cases)
    {
        Spawn(Square(blend, "Colour = 0x80FF8000"));
        DrawFrame();
        EXPECT_TRUE(Shows(colour)) << blend;
        EXPECT_TRUE(Shows(0x404040, 2, 2));
        // Otherwise the next shader would blend over this square and not over plain grey.
        Objects().DestroyAll();
    }
}

TEST_F(EffectFrame, TilesFollowOneAnotherAndLightTintsThem)
{
    constexpr uint32_t tiles[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF};
    // Index 0 is the tile at the origin, 1 the one beside it in x, and 2 and 3 follow in the next
    // row.
    SaveTexture("tiles", [&](int x, int y) { return tiles[y / 16 * 2 + x / 16]; });
    Spawn(Square("alpha", "Colour = 0xFFFFFFFF, Duration = 0.4", "tex0 = 'tiles', TileX = 2, TileY = 2"));
    for (const uint32_t tile : tiles)
    {
        // Four tiles in 0.4 seconds give 0.1 each. Half is run before drawing and half after, so
        // the frames fall at 0.05, 0.15, 0.25 and 0.35, away from the changes.
        Run(0.05f);
        DrawFrame();
        EXPECT_TRUE(Shows(tile));
        Run(0.05f);
    }
    Objects().DestroyAll();

    FXRender::Instance()->SetSunColour({0, 0, 0});
    FXRender::Instance()->SetAmbientColour({0.5f, 0.25f, 1});
    Spawn(Square("alpha", "Colour = 0xFFFFFFFF, Lighting = 'Default'"));
    DrawFrame();
    // Without sun the white square takes the ambient colour alone: 0.5, 0.25 and 1 of 255 are 80,
    // 40 and FF.
    EXPECT_TRUE(Shows(0x8040FF));
}

TEST_F(EffectFrame, WallsAndTheFogOfWarHideEffects)
{
    Spawn(Square("alpha", "Colour = 0xFFFF0000"));
    DrawFrame([this] { DrawWall(-1); });
    EXPECT_TRUE(Shows(0xFF0000, Middle - 2));
    EXPECT_TRUE(Shows(0xFFFFFF, Middle + 2));

    std::unique_ptr<sp::Texture> fog = LayFog(Explored);
    DrawFrame();
    // At level 128 the red falls to 255 - 128 = 127, or 7F, but the square still covers the grey.
    // At 255 it is gone and the grey shows.
    EXPECT_TRUE(Shows(0x7F0000)) << "what was seen burns on";
    // The new texture is set on the device before the assignment frees the old one.
    fog = LayFog(Unknown);
    DrawFrame();
    EXPECT_TRUE(Shows(0x404040));
}

TEST_F(EffectFrame, ParticlesOfAllCommonBlendingsShareOneDraw)
{
    const auto spray = [](const char* blend) {
        return "{class = 'FXSprayType', Emitter_Rate = 1000, Particle_Fx = {" + Square(blend, "") + "}}";
    };
    Spawn("class = 'FXComboType', Fx1 = " + spray("alpha") + ", Fx2 = " + spray("additive") +
          ", FX3 = " + spray("multiply"));
    Manager().ApplyFidelity(2);
    std::vector<sp::Device::DrawRecord> draws;
    device->SetRecorder(&draws);
    Run(0.2f);
    DrawFrame();
    // Alpha and additive particles share the first draw, and multiply needs one of its own.
    ASSERT_EQ(draws.size(), 2u);
    EXPECT_EQ(draws[0].shader + draws[1].shader, "fxshader_batchedfxshader_multiply");
    EXPECT_EQ(draws[0].techniques, std::vector{KeyOf("default_high")});

    draws.clear();
    Run(0.2f); // more than a batch holds
    DrawFrame();
    device->SetRecorder(nullptr);
    ASSERT_EQ(draws.size(), 3u);
    // After 0.4 seconds at 1000 a second, two sprays have 800 particles with 6 indices each, split
    // over two draws. The tolerance of 12 allows for two particles.
    EXPECT_NEAR(draws[0].indices + draws[1].indices, 800 * 6, 12);
}

TEST_F(EffectFrame, HotAirBendsWhatIsBehindItUnlessFidelityIsLow)
{
    const std::string air = "class = 'FXDisplacementType', Colour = 0xFFFFFFFF, Radius = 3,"
                            "Shader = {name = 'fxshader_displacement', tex0 = 'white'}";
    Spawn("class = 'FXSprayType', Emitter_Rate = 100, Particle_Speed = 0, Particle_Fx = {" + air + "}");
    Run(0.1f);
    DrawFrame([this] { DrawWall(1); });
    // The wall begins at the middle, so white one pixel to the left of it can only come from the
    // bending.
    EXPECT_TRUE(Shows(0xFFFFFF, Middle - 1)) << "as particles";
    Objects().DestroyAll();

    Spawn(air);
    DrawFrame([this] { DrawWall(1); });
    EXPECT_TRUE(Shows(0xFFFFFF, Middle - 1));
    // Near the edge of the screen the air does not reach, and eight pixels to the left the wall is
    // too far away to be pulled in.
    EXPECT_TRUE(Shows(0x404040, Middle - 1, 1));
    EXPECT_TRUE(Shows(0x404040, Middle - 8));

    Manager().ApplyFidelity(1);
    DrawFrame([this] { DrawWall(1); });
    EXPECT_TRUE(Shows(0x404040, Middle - 1));

    // Brings the bending back first, or the check below would pass because of the low fidelity and
    // not the fog.
    Manager().ApplyFidelity(2);
    const std::unique_ptr<sp::Texture> fog = LayFog(Unknown);
    DrawFrame([this] { DrawWall(1); });
    EXPECT_TRUE(Shows(0x404040, Middle - 1)) << "in the fog of war";
}

TEST_F(EffectFrame, FlareFadesInWhileItsLightIsSeen)
{
    const Math::Vector3f light{2, 2, 0};
    Spawn("class = 'FXLensFlareType', Duration = 0, OcclusionRadius = 0.5, Colour = 0xFF800000, FadeInTime = "
          "0.4,"
          "FadeOutTime = 0, FadeInTimeOpposite = 0, FadeOutTimeOpposite = 0,"
          "Fx1 = {Offset = -1, Shader = {name = 'fxshader_additive', tex0 = 'white'}},"
          "Fx2 = {Offset = 0, Shader = {name = 'fxshader_additive', tex0 = 'white'}}",
          Matrix43::FromTranslation(light));
    Math::Vector3f seen;
    camera.WorldToNdc(light, seen);
    // A pixel is normally at (1 + x, 1 - y) times the middle. With both signs turned round this is
    // the point mirrored through the centre, where the part with Offset -1 is expected.
    const int x = int((1 - seen.x) * Middle), y = int((1 + seen.y) * Middle); // opposite the light
    DrawFrame();
    EXPECT_TRUE(Shows(0x404040));
    // Half of the 0.4 seconds of fading in gives half of red 80, which is 40. That lifts the grey
    // to 80 at the mirrored point, while the middle gains twice as much.
    Run(0.2f);
    DrawFrame();
    EXPECT_TRUE(Shows(0xC04040));
    EXPECT_TRUE(Shows(0x804040, x, y));

    // The wall's edge at x = 1 covers the light, whose line to the camera passes z = -2 at x =
    // 1.6, but leaves the middle free. The result is checked only after the second frame, as the
    // first may still show what was seen before.
    for (int frame = 0; frame < 2; ++frame)
    {
        DrawFrame([this] { DrawWall(-2, 1); });
    }
    EXPECT_TRUE(Shows(0x404040));
}
