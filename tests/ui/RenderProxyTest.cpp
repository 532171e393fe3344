/*
 * Tests the proxy through which the UI draws: how it gathers triangles, texts and lines into few
 * draw calls, how it shares textures and finds room for them, and where things land on the screen.
 * RenderProxyTest records the draws and compares numbers of vertices. DrawnProxyTest starts the
 * same fixture with real drawing and reads colours. Inside BeginFrame and EndFrame drawing is put
 * off until something doesn't fit the batch, so a test has to end the frame or call Flush before
 * it looks at the result.
 */
#include "UIFixture.h"

#include "kits/core/Inv.h"
#include "ui/RenderProxyImp.h"

class RenderProxyTest : public UITest
{
protected:
    // Runs before the members and the base class are destroyed, while the proxy still has its
    // device.
    ~RenderProxyTest() override { proxy.Shutdown(); }

    // The start is here and not in the constructor, so that DrawnProxyTest can override it.
    void SetUp() override { StartProxy(false); }

    // Start makes the device that the proxy and the recorder need, and the typeface needs an
    // initialised proxy.
    void StartProxy(bool draws)
    {
        Start(draws);
        proxy.Initialize("test");
        device->SetRecorder(&mDraws);
        font = proxy.GetTypeface("UI");
    }

    /// Two triangles over x0 to x1 and the whole height.
    void DrawBox(float x0, float x1, uint32_t colour, const char* texture = nullptr, uint32_t overlay = 0)
    {
        // Held until both triangles are handed over. Without a name the box has the plain colour.
        const Inv::ResourceRef resource = proxy.GetTextureIfNamed(texture);
        auto* const handle = resource.Data<RenderProxy::RPTexture>();
        const UIPoint a{x0, 0, colour, 0, 0}, b{x1, 0, colour, 1, 0}, c{x0, 1, colour, 0, 1},
            d{x1, 1, colour, 1, 1};
        // The triangles share the edge from b to c, and their texture coordinates span the whole
        // texture. A box is thus 6 vertices.
        proxy.DrawTriangle(handle, a, b, c, overlay);
        proxy.DrawTriangle(handle, b, d, c, overlay);
    }

    UITextStyle MakeStyle(int align = 0) const
    {
        return {font, false, align, 0, White, White, White, White, false};
    }

    // The text may use the whole height and width, so just the alignment decides where the word
    // stands.
    void DrawWord(const char16_t* word, int align = 0)
    {
        proxy.DrawText(MakeStyle(align), {0, 1, 0, 1}, {0, 1, 0, 1}, word, nullptr, false, 0, 0, 0);
    }

    std::vector<int> GetVertexCounts() const
    {
        std::vector<int> counts;
        for (const auto& draw : mDraws)
        {
            counts.push_back(draw.vertices);
        }
        return counts;
    }

    std::vector<sp::Device::DrawRecord> mDraws;
    RenderProxyImp proxy;
    Inv::ResourceRef font;
};

TEST_F(RenderProxyTest, WhatFitsTogetherIsOneCall)
{
    proxy.BeginFrame();
    proxy.PushProjection(1);
    DrawBox(0, 1, White);
    DrawBox(0, 1, White, "Data:Art/UI/green");
    DrawBox(0, 1, White, "Data:Art/UI/blue", 0x80000000);
    // Nothing has been drawn so far; the first word is what sends the boxes off.
    EXPECT_EQ(GetVertexCounts(), std::vector<int>());
    DrawWord(u"ab");
    DrawWord(u"cde");
    proxy.DrawLine(nullptr, {0, 0, White}, {1, 1, White});
    proxy.DrawLine(nullptr, {0, 1, White}, {1, 0, White});
    DrawBox(0, 1, White);
    proxy.PopProjection();
    proxy.EndFrame();
    EXPECT_EQ(GetVertexCounts(), (std::vector<int>{24, 30, 4, 6}));
    // The batch has a texture although its first box has none.
    EXPECT_NE(mDraws[0].tex0, 0u);

    DrawBox(0, 1, White); // outside a frame nothing waits
    // The box is two calls of DrawTriangle, and each is drawn at once: 4 + 2 = 6.
    EXPECT_EQ(mDraws.size(), 6u);
}

// Joined into one strip, the end of the first would be connected with the start of the second.
TEST_F(RenderProxyTest, LineStripsStayApart)
{
    const std::vector<UIVertex> strip(3);
    proxy.BeginFrame();
    proxy.DrawLineStrip(strip.data(), 3);
    proxy.DrawLineStrip(strip.data(), 3);
    proxy.EndFrame();
    EXPECT_EQ(GetVertexCounts(), (std::vector<int>{3, 3}));
}

TEST_F(RenderProxyTest, BlendModesHoldUntilAsOftenPopped)
{
    // Draws a box under the current blend mode and gives the name of its technique, or "" if there
    // is none. Flush is needed, since within a frame the box would still be waiting.
    const auto technique = [&] {
        mDraws.clear();
        DrawBox(0, 1, White);
        proxy.Flush();
        return mDraws.at(0).techniques.empty() ? ""
                                               : Dictionary::Instance().GetString(mDraws[0].techniques[0]);
    };
    // A pop too many is ignored and doesn't eat up the pushes that follow.
    proxy.PopBlendMode(); // nothing there
    proxy.BeginFrame();
    EXPECT_STREQ(technique(), "");
    proxy.PushBlendMode(4);
    proxy.PushBlendMode(4);
    EXPECT_STREQ(technique(), "filter_screen");
    proxy.PopBlendMode();
    EXPECT_STREQ(technique(), "filter_screen");
    // Mode 7 has no technique of its own and changes nothing, but it takes a place on the stack.
    // So it needs its own pop before the one that ends mode 4.
    proxy.PushBlendMode(7);
    EXPECT_STREQ(technique(), "filter_screen") << "none leaves what was there";
    proxy.PopBlendMode();
    proxy.PopBlendMode();
    EXPECT_STREQ(technique(), "");
    proxy.EndFrame();
}

TEST_F(RenderProxyTest, TexturesAreSharedByNameAndReplacedWhenMissing)
{
    Fault::TestLog log;
    // Case and the kind of slash don't matter: both spellings give the same resource.
    const Inv::ResourceRef green = proxy.GetTexture("DATA:Art\\UI\\GREEN");
    EXPECT_EQ(green, proxy.GetTexture("data:art/ui/green"));
    EXPECT_FALSE(proxy.GetTextureIfNamed(""));
    int width = 0, height = 0;
    green.Data<RenderProxy::RPTexture>()->GetSize(width, height);
    EXPECT_EQ(width, 16);
    EXPECT_EQ(height, 16);

    const Inv::ResourceRef missing = proxy.GetTexture("Data:Art/UI/nowhere");
    EXPECT_TRUE(log.Contains("Using default UI texture for Data:Art/UI/nowhere"));
    ASSERT_TRUE(missing);
    float uvwh[4], wanted[4];
    missing.Data<RenderProxy::RPTexture>()->GetUV(uvwh);
    // The same rectangle on a page shows that the missing texture was replaced by MissingUI.
    proxy.GetTexture("Data:Art/UI/MissingUI").Data<RenderProxy::RPTexture>()->GetUV(wanted);
    EXPECT_EQ(std::to_array(uvwh), std::to_array(wanted));
}

TEST_F(RenderProxyTest, TexturesThatNobodyHoldsMakeRoomBeforeAnyIsHalved)
{
    // A page is 2048 wide, so two textures of 1500 don't fit beside each other.
    constexpr uint32_t side = 1500; // one to a page
    const std::unique_ptr<sp::Texture> large(
        TextureBuilder::CreateTexture({.width = side, .height = side, .format = sp::Texture::FormatDxt5}));
    const auto load = [&](const char* name) {
        ra::SaveTextureToFile(large.get(), (std::string(name) + ".txq").c_str());
        return proxy.GetTexture(name);
    };
    const auto getWidthOnPage = [](const Inv::ResourceRef& resource) {
        float uvwh[4];
        resource.Data<RenderProxy::RPTexture>()->GetUV(uvwh);
        // The third value is the width as a share of the page; times 2048 it is in pixels.
        return uvwh[2] * 2048;
    };
    const Inv::ResourceRef held = load("Data:Art/UI/held");
    for (const char* name : {"Data:Art/UI/first", "Data:Art/UI/second", "Data:Art/UI/third"})
    {
        // The reference is dropped at the end of the statement, so the next texture can take the
        // place of this one and keep its full size.
        EXPECT_EQ(getWidthOnPage(load(name)), side) << name;
    }
    EXPECT_EQ(getWidthOnPage(held), side);

    // Now three are held at once and none can go. Each has to shrink to 750, even `held`, which
    // was placed long before. A rectangle read earlier is then out of date, so it is asked for
    // anew.
    const Inv::ResourceRef again = proxy.GetTexture("Data:Art/UI/first"),
                           tooMany = load("Data:Art/UI/fourth");
    EXPECT_EQ(getWidthOnPage(tooMany), side / 2);
    EXPECT_EQ(getWidthOnPage(held), side / 2);
}

TEST_F(RenderProxyTest, PrecacheTakesTheFoldersOfTheFile)
{
    SaveFlat("Data:Art/UI/more/MainBtn_Over.txq", Green);
    SaveFlat("Data:Art/UI/more/Icon.TXQ", Green);
    SaveFlat("Data:Art/UI/late/late.txq", Green);
    data.Write("Art/UI/precache.lua", "folders = { {}, { name = 'Data:Art/UI/more', exclude = { {}, {}, {}, "
                                      "{ 'BTN' } } }, 3, { name = 'Data:Art/UI/late' } }");
    Fault::TestLog log;
    // Uses the fourth list of `exclude`, and 'BTN' there keeps MainBtn_Over out whatever its case:
    // Icon alone is loaded. The first row has no name and is logged. The 3 ends the list, so the
    // folder "late" is never reached.
    proxy.PrecacheTextures(7); // as 3
    EXPECT_TRUE(log.Contains("has entry without name"));
    const auto count = [] { return Inv::Warehouse::GetResourcesCount("RenderProxy Texture Object"); };
    EXPECT_EQ(count(), 1u);
    // The first list excludes nothing, so MainBtn_Over joins Icon.
    proxy.PrecacheTextures(0);
    EXPECT_EQ(count(), 2u);
    proxy.GetTexture("data:art/ui/more/icon");
    // The icon was found among the precached ones and not loaded twice.
    EXPECT_EQ(count(), 2u);
}

TEST_F(RenderProxyTest, TextIsMeasuredInUnitsOfTheProjection)
{
    const RenderProxy::Point plain = proxy.MeasureTextLine(MakeStyle(), u"ab", 1);
    // A projection of 0.75 shows fewer units across the same window, so a word takes more of them:
    // 0.09 would become 0.12. The height stays.
    const RenderProxy::Point squeezed = proxy.MeasureText(MakeStyle(), u"ab", 5, 0.75f);
    EXPECT_GT(plain.x, 0.08f);
    EXPECT_NEAR(squeezed.x, plain.x / 0.75f, 0.001f);
    EXPECT_NEAR(squeezed.y, plain.y, 0.001f);
}

TEST_F(RenderProxyTest, ThickLinesJoinAndSkipRepeatedPoints)
{
    const auto at = [](float x, float z) { return UIVertex{x, 5, z, White, 0, 0}; };
    const std::vector<UIVertex> line = {at(0, 0), at(10, 0), at(10, 0), at(10, 10), at(0, 10)};
    // The repeated point makes a piece without length, which is skipped. Three pieces remain, at 6
    // vertices each. The second call has nothing but the two equal points and draws nothing.
    proxy.DrawThickLine(line.data(), int(line.size()), 2, {});
    proxy.DrawThickLine(line.data() + 1, 2, 2, {});
    EXPECT_EQ(GetVertexCounts(), (std::vector<int>{18}));
}

class DrawnProxyTest : public RenderProxyTest
{
    void SetUp() override { StartProxy(true); }
};

TEST_F(DrawnProxyTest, TexturesBoxesAndClipsLandWhereTheyShould)
{
    ASSERT_TRUE(device->BeginFrame());
    device->Clear(sp::ClearAll, Black, 1, 0);
    proxy.BeginFrame();
    proxy.PushBlendMode(0);
    // A place x here is 0.25 + x / 2 in the window. Green covers 0.25 to 0.375 and red 0.375 to
    // 0.5. Blue would reach 0.75, but the clip ends it at 0.625 and at half the height.
    proxy.PushProjection(0.5f); // the middle half of the window
    DrawBox(0, 0.25f, White, "Data:Art/UI/green");
    DrawBox(0.25f, 0.5f, Red);
    proxy.PushClipRect({0, 0.75f, 0, 0.5f});
    DrawBox(0.5f, 1, White, "Data:Art/UI/blue");
    proxy.PopClipRect();
    // Alignment 2 is to the right, so the block ends at 0.75, the right edge of the projection.
    DrawWord(u"\u2588", 2);
    proxy.PopProjection();
    proxy.PopBlendMode();
    proxy.EndFrame();
    EXPECT_EQ(GetColour(0.24f, 0.5f), Black);
    EXPECT_EQ(GetColour(0.26f, 0.5f), Green);
    EXPECT_EQ(GetColour(0.38f, 0.5f), Red);
    EXPECT_EQ(GetColour(0.55f, 0.4f), Blue);
    EXPECT_EQ(GetColour(0.55f, 0.6f), Black) << "below the clip";
    EXPECT_EQ(GetColour(0.72f, 0.1f), White) << "text at the right edge of the projection";
    EXPECT_EQ(GetColour(0.8f, 0.2f), Black);
}

TEST_F(DrawnProxyTest, EverythingComesBackWhenTheDeviceWasLost)
{
    // Reset(true) stands for a lost device. The second round draws after it and needs the texture
    // and the letters to be back without loading anything by hand.
    for (int round = 0; round < 2; ++round)
    {
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, Black, 1, 0);
        proxy.BeginFrame();
        proxy.PushProjection(1);
        DrawBox(0.5f, 1, White, "Data:Art/UI/green");
        DrawWord(u"\u2588");
        proxy.PopProjection();
        proxy.EndFrame();
        EXPECT_EQ(GetColour(0.04f, 0.1f), White);
        EXPECT_EQ(GetColour(0.7f, 0.5f), Green);
        device->EndFrame();
        ASSERT_TRUE(device->Reset(true));
    }
}

TEST_F(DrawnProxyTest, TellsTheNewAspectRatio)
{
    float aspect = 0;
    // The callback is an object with a function that gets it back as its first argument. Here the
    // object is the float that receives the value: 300 / 200 = 1.5.
    proxy.SetResizeCallback(
        {&aspect, [](void* object, float value) { *static_cast<float*>(object) = value; }});
    device->SetMode({.width = 300, .height = 200});
    EXPECT_FLOAT_EQ(aspect, 1.5f);
}
