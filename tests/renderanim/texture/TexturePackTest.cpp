/*
 * Checks how small textures are packed into shared pages, and what a caller gets when one is
 * missing, removed or too large. Most tests save images of one colour, add them to a pack, then
 * cut a fragment back out of its page and compare size and texels. Several do so without calling
 * Flush, so asking for a fragment has to be enough to bring it into the page. SetUp saves the
 * default texture, 8 texels wide and coloured 0xFFFF00FF, by which the tests recognise the answer
 * for what cannot be shown.
 */
#include "tests/renderanim/ImageFixture.h"

#include "kits/host/Options.h"
#include "renderanim/texture/TexturePack.h"

class TexturePackTest : public ImageTest
{
protected:
    static ra::TexturePack::Desc Describe(uint32_t side, uint32_t format, int pages = 1)
    {
        ra::TexturePack::Desc description;
        description.name = "test";
        description.pages.assign(size_t(pages), {"page", side, side, format});
        // This is the texture that SetUp saves. A test that wants a pack without a default has to
        // clear the field.
        description.defaultTexture = "data:missing";
        return description;
    }

    void SetUp() override { SaveFlat("data:missing.txq", 8, 0xFFFF00FF); }

    static void SaveFlat(const char* path, uint32_t side, uint32_t colour, uint32_t format = 2)
    {
        ColourImage image(side, side);
        std::fill_n(image.data, image.count, colour);
        SaveTexture(path, image, format);
    }

    /// The fragment in its page, with so many texels around it.
    static std::unique_ptr<ColourImage> Cut(const ra::TexturePack& pack, int index, int around)
    {
        ra::TextureRect rect{};
        EXPECT_TRUE(pack.GetFragmentInfo(index, rect));
        return Cut(*TextureBuilder::ReadMipLevel(pack.GetTexture(index), 0), rect, around);
    }

    static std::unique_ptr<ColourImage> Cut(const ColourImage& page, const ra::TextureRect& rect, int around)
    {
        const float width = float(page.width), height = float(page.height);
        // The fractions of the page become texels with both ends included, hence the - 1. A
        // fragment of 80 that starts at texel 4 of a 128 page gives 4 to 83, and with 4 around it
        // 0 to 87. The page sides used here are powers of two, so at level 0 the fractions are
        // exact and int() cuts nothing off.
        const MathPrim::Rect2i from{
            int(rect.left * width) - around, int((rect.left + rect.width) * width) + around - 1,
            int(rect.top * height) - around, int((rect.top + rect.height) * height) + around - 1};
        auto cut = std::make_unique<ColourImage>(uint32_t(from.xmax - from.xmin + 1),
                                                 uint32_t(from.ymax - from.ymin + 1));
        EXPECT_TRUE(cut->CopyRect(page, from, 0, 0));
        return cut;
    }
};

TEST_F(TexturePackTest, TwoHundredImagesShareOnePage)
{
    ra::TexturePack pack(Describe(1024, 15, 2));
    std::vector<int> indices;
    // The factor is odd, so the 200 colours differ. The OR keeps alpha at FF even where the
    // product runs past 24 bits, as 199 * 0x030107 = 0x255CC71 does.
    const auto colour = [](uint32_t i) { return 0xFF000000u | i * 0x030107u; };
    for (uint32_t i = 0; i < 200; ++i)
    {
        const std::string name = Fault::Format("data:icons/i%d", i);
        // Sides run from 20 to 49, and the two formats take turns, so the page has to hold a
        // mixture.
        SaveFlat((name + ".txq").c_str(), 20 + i % 30, colour(i), i % 2 ? 15 : 2);
        indices.push_back(pack.AddTexture(name.c_str(), i % 4));
        if (i == 120)
        {
            // Images 0 to 120 have their places after this. The others must find room around them,
            // which the layout version of 0 confirms below.
            pack.Flush(); // the rest comes later
        }
    }
    pack.Flush();
    EXPECT_EQ(pack.GetPages().size(), 1u);
    EXPECT_EQ(pack.GetLayoutVersion(), 0u) << "nothing had to move";
    const auto large = TextureBuilder::ReadMipLevel(pack.GetPages()[0], 0);
    const auto small = TextureBuilder::ReadMipLevel(pack.GetPages()[0], 2);
    for (uint32_t i = 0; i < 200; ++i)
    {
        // Paths are matched without regard to case.
        EXPECT_EQ(pack.Find(Fault::Format("DATA:icons/I%d", i).c_str()), indices[i]);
        ra::TextureRect rect{};
        EXPECT_TRUE(pack.GetFragmentInfo(indices[i], rect));
        for (const bool top : {true, false})
        {
            // The colour has to go on beyond the fragment, or filtering at its edge would mix in a
            // neighbour. Level 2 has a quarter of the side, so 4 texels at level 0 are 1 there.
            const auto cut = Cut(top ? *large : *small, rect, top ? 4 : 1);
            ColourImage flat(cut->width, cut->height);
            std::fill_n(flat.data, flat.count, colour(i));
            EXPECT_LE(Difference(*cut, flat), 4) << i;
        }
    }
}

TEST_F(TexturePackTest, TakesBlocksOverAndRepeatsEdges)
{
    ra::TexturePack pack(Describe(256, 15));
    SaveTexture("data:odd.txq", *MakeImage(30, 21), 15);
    const int index = pack.AddTexture("odd", 0);
    const std::unique_ptr<sp::Texture> file(ra::LoadTexture("odd", ra::LoadAsStored));
    const auto image = TextureBuilder::ReadMipLevel(file.get(), 0);
    EXPECT_LE(Difference(*image, *Cut(pack, index, 0)), 4);

    // Blocks are 4 texels square, so 7 by 5 of them fit in 30 by 21. These have to come over
    // unchanged, while the 2 columns and 1 row left over do not fill a block; the comparison of
    // the full image therefore allows a difference of 4.
    ColourImage inner(28, 20), packed(28, 20); // whole blocks
    inner.CopyRect(*image, {0, 27, 0, 19}, 0, 0);
    packed.CopyRect(*Cut(pack, index, 0), {0, 27, 0, 19}, 0, 0);
    EXPECT_EQ(Difference(inner, packed), 0);

    const auto wide = Cut(pack, index, 4);
    // Both texels lie 4 steps diagonally outside the image, where its own corner texels should be
    // repeated.
    const uint32_t corner = wide->data[0], last = wide->data[wide->count - 1];
    // One turn for each 8-bit channel; the shift binds tighter than the &.
    for (int shift = 0; shift < 32; shift += 8)
    {
        EXPECT_NEAR(int(corner >> shift & 255), int(image->data[0] >> shift & 255), 10);
        EXPECT_NEAR(int(last >> shift & 255), int(image->data[image->count - 1] >> shift & 255), 10);
    }
}

TEST_F(TexturePackTest, FragmentLivesAsLongAsItIsUsed)
{
    ra::TexturePack pack(Describe(128, 2));
    SaveFlat("data:a.txq", 80, 0xFF00FF00);
    SaveFlat("data:b.txq", 80, 0xFF0000FF);
    const int a = pack.AddTexture("data:a", 0);
    // The same path in other case shares the index, and the fragment now takes two removals to go.
    EXPECT_EQ(pack.AddTexture("data:A", 0), a);
    EXPECT_EQ(Cut(pack, a, 0)->data[0], 0xFF00FF00u);
    pack.RemoveTexture(a);
    EXPECT_EQ(pack.Find("data:a"), a);
    pack.RemoveTexture(a);
    // AddTexture returns -1 on failure, so passing that back has to do no harm.
    pack.RemoveTexture(-1);
    EXPECT_EQ(pack.Find("data:a"), -1);
    EXPECT_EQ(Cut(pack, a, 0)->data[0], 0xFFFF00FFu) << "the default answers";

    const int b = pack.AddTexture("data:b", 0);
    // 80 + 80 is more than 128, so b keeps its full width only if a has given up its room.
    EXPECT_EQ(Cut(pack, b, 0)->width, 80u) << "the room of the first one is free";
    EXPECT_EQ(pack.AddTexture("data:a", 0), a) << "a path keeps its index";
}

TEST_F(TexturePackTest, ReusesRoomWhileOthersStay)
{
    ra::TexturePack pack(Describe(128, 2));
    SaveFlat("data:stays.txq", 20, 0xFFFFFFFF);
    pack.AddTexture("stays", 0);
    // Fifty squares of 50 are 125000 texels against the 128 * 128 = 16384 of the page, so they
    // keep their size only if freed room is used again.
    for (int i = 0; i < 50; ++i)
    {
        const std::string name = Fault::Format("data:n%d", i);
        SaveFlat((name + ".txq").c_str(), 50, 0xFF000000u + uint32_t(i));
        const int index = pack.AddTexture(name.c_str(), 0);
        EXPECT_EQ(Cut(pack, index, 0)->width, 50u);
        EXPECT_EQ(Cut(pack, index, 0)->data[0], 0xFF000000u + uint32_t(i));
        pack.RemoveTexture(index);
    }
}

TEST_F(TexturePackTest, AllLoseTheSameDetailWhenThePagesAreFull)
{
    ra::TexturePack pack(Describe(128, 2));
    SaveFlat("data:a.txq", 60, 0xFF00FF00);
    const int a = pack.AddTexture("a", 0);
    EXPECT_EQ(Cut(pack, a, 0)->width, 60u);
    // Read after Cut, when a has its place, so that a later rise comes from adding b.
    const uint32_t version = pack.GetLayoutVersion();
    SaveFlat("data:b.txq", 140, 0xFF0000FF);
    // 140 does not fit in a page of 128, so the whole pack drops one level: 140 becomes 70 and 60
    // becomes 30. With 4 texels on either side they take 78 + 38 = 116.
    const int b = pack.AddTexture("b", 0);
    EXPECT_EQ(Cut(pack, b, 4)->data[0], 0xFF0000FFu);
    EXPECT_EQ(Cut(pack, b, 0)->width, 70u);
    EXPECT_EQ(Cut(pack, a, 0)->width, 30u);
    EXPECT_EQ(Cut(pack, a, 4)->data[0], 0xFF00FF00u);
    EXPECT_GT(pack.GetLayoutVersion(), version);
    uint32_t width, height;
    EXPECT_TRUE(pack.GetFragmentSize(b, width, height));
    EXPECT_EQ(width, 140u) << "the image's own size";
}

TEST_F(TexturePackTest, DefaultAnswersForWhatCanNotBeShown)
{
    const Fault::TestLog log;
    ra::TexturePack pack(Describe(128, 2));
    EXPECT_EQ(pack.AddTexture("data:nothing", 0), -1);
    // Counted before the broken file comes into play, so the one message is that of the missing
    // file.
    EXPECT_EQ(log.Count(dbChannel("ART")), 1);
    // This file exists but holds no texture. Unlike the missing one it gets an index, which then
    // shows the default.
    folder.Write("broken.txq", "FOLDrubbish");
    const int broken = pack.AddTexture("broken", 0);
    EXPECT_GE(broken, 0);
    // A failed add, an index that was not given out and a broken file have to answer alike, so a
    // caller can draw without checking.
    for (const int index : {-1, 77, broken})
    {
        uint32_t width = 0, height = 0;
        EXPECT_TRUE(pack.IsFragmentReady(index));
        EXPECT_TRUE(pack.GetFragmentSize(index, width, height));
        EXPECT_EQ(width, 8u);
        EXPECT_EQ(Cut(pack, index, 0)->data[0], 0xFFFF00FFu);
    }

    ra::TexturePack::Desc description = Describe(128, 2);
    description.defaultTexture.clear();
    // With no default to fall back on, the same questions have to fail.
    const ra::TexturePack bare(description);
    ra::TextureRect rect{};
    EXPECT_FALSE(bare.GetFragmentInfo(0, rect));
    EXPECT_FALSE(bare.GetTexture(0));

    // Set before the pack is made. A name that was not added is then found at 0, and even a
    // texture that exists shows the default.
    Plat::Options::Set("notextures");
    ra::TexturePack plain(Describe(128, 2));
    EXPECT_EQ(plain.Find("whatever"), 0);
    SaveFlat("data:a.txq", 60, 0xFF00FF00);
    EXPECT_EQ(Cut(plain, plain.AddTexture("a", 0), 0)->data[0], 0xFFFF00FFu);
}

TEST_F(TexturePackTest, DumpsItsPages)
{
    // Serves the "log:" paths of the dumps, so it has to live until they have been read back.
    const TempFolder logs("log");
    ra::TexturePack pack(Describe(64, 15));
    // Nothing was added, yet there is a page to dump, and the usage list still has to name the
    // default texture.
    pack.Flush();
    EXPECT_TRUE(pack.DumpPages("ui"));
    pack.DumpPagesTxq("ui");
    pack.DumpUsage("usage");
    EXPECT_TRUE(Image::Load("log:ui_TexturePack[0].tga", 0));
    EXPECT_TRUE(ra::TextureExists("log:ui_TexturePack[0]"));
    EXPECT_NE(logs.Read("usage.txt").find("missing"), std::string::npos);
}
