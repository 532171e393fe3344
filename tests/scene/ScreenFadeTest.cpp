/*
 * Checks colour layers and picture cards that fade over time, first by the layer's numbers and
 * then by pixels. Time passes only through Step; Draw shows the state reached so far. CardTest
 * makes a green texture of its own, so a card's opacity over black can be read straight from the
 * green channel.
 */
#include "scene/ScreenFade.h"

#include <cstring>

#include "SceneFixture.h"
#include "renderanim/texture/TextureBuilder.h"

namespace
{
TEST(ScreenFade, ColoursGoOverInTheirTime)
{
    ScreenFade fade;
    fade.SetColour(0xFF000000, ScreenFade::ScriptLayer, 0);
    // The first call takes 0 seconds and is there at once; this one leads from alpha 1 to 0 in 2
    // seconds. After 0.5 seconds 1 - 0.5 / 2 = 0.75 is left.
    fade.SetColour(0x00000000, ScreenFade::ScriptLayer, 2);
    EXPECT_EQ(fade.layers[0].current[3], 1);
    fade.Step(0.5f);
    EXPECT_FLOAT_EQ(fade.layers[0].current[3], 0.75f);

    RamStream file;
    {
        Chunky out(file);
        fade.Save(out);
    }
    file.SetPosition(0);
    Chunky in(file);
    ScreenFade restored;
    restored.Load(in);
    // Saved halfway, the fade goes on from 0.75: one more second takes off 0.5. The step of 5 then
    // runs past the end and must stop at exactly 0.
    restored.Step(1);
    EXPECT_FLOAT_EQ(restored.layers[0].current[3], 0.25f);
    restored.Step(5);
    EXPECT_EQ(restored.layers[0].current[3], 0);

    // Layers out of range are ignored; the test passes if both calls simply return.
    fade.SetColour(0xFFFFFFFF, 9, 1); // no such layer
    fade.SetColour(0xFFFFFFFF, -1, 1);
}

class CardTest : public SceneGame
{
protected:
    void SetUp() override
    {
        StartDevice(true);
        ColourImage image(4, 4);
        std::fill_n(image.data, image.count, 0xFF00FF00);
        const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, 2, false, false));
        const TempAlias writable("cards", "test", files.path);
        ra::SaveTextureToFile(texture.get(), "cards:art/green.txq");
    }

    static ScreenFade::CardRecord Card(const char* name, float from, float to, float seconds)
    {
        ScreenFade::CardRecord card;
        std::strcpy(card.texture, name);
        card.startAlpha = from;
        card.endAlpha = to;
        card.seconds = seconds;
        // Half the screen's width, so 0.25 is on the card and 0.75 beside it.
        card.w = 0.5f;
        return card;
    }

    uint32_t Draw(float x)
    {
        EXPECT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, 0xFF000000, 1, 0);
        fade.Draw();
        device->EndFrame();
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(device->ReadBackBuffer(pixels, width, height));
        // The pixel in the middle row at x, a share of the width below 1: 0.25 gives column 160.
        // Alpha is masked off, leaving red, green and blue.
        return pixels[size_t(height / 2 * width) + size_t(x * float(width))] & 0xFFFFFF;
    }

    ScreenFade fade;
};

TEST_F(CardTest, ACardFadesAndGoes)
{
    // A card whose texture can't be found gets 0, which is no valid card.
    EXPECT_EQ(fade.AddCard(Card("art/nothing", 1, 0, 2)), 0u);
    const uint32_t card = fade.AddCard(Card("art/green", 1, 0, 2));
    ASSERT_NE(card, 0u);
    EXPECT_STREQ(fade.GetCardName(card), "art/green");
    EXPECT_EQ(Draw(0.25f), 0x00FF00u);
    EXPECT_EQ(Draw(0.75f), 0u);

    fade.Step(1);
    // Halfway through 2 seconds the alpha is 0.5, so about half of 255 remains in the green byte.
    // The margin allows for rounding.
    EXPECT_NEAR(int(Draw(0.25f) >> 8), 127, 2);
    EXPECT_FALSE(fade.CardFinished(card));
    // With 0 seconds the card has no end and holds its alpha, even after a step of 100.
    EXPECT_TRUE(fade.UpdateCard(card, Card("art/green", 0.5f, 0.5f, 0)));
    fade.Step(100);
    EXPECT_NEAR(int(Draw(0.25f) >> 8), 127, 2) << "without an end it stays";
    EXPECT_TRUE(fade.UpdateCard(card, Card("art/green", 1, 0, 1)));
    fade.Step(1);
    EXPECT_FALSE(fade.RemoveCard(card)) << "it has gone by itself";
    EXPECT_EQ(Draw(0.25f), 0u);
    fade.AddMovie(77); // nobody knows it
    EXPECT_EQ(Draw(0.25f), 0u);
}
}
