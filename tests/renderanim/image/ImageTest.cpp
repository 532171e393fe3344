/*
 * Checks images on their way through file formats, block compression, chunks, scaling and borrowed
 * memory. Most tests build a picture, send it there and back, and compare the largest difference
 * with a tolerance: zero where the way loses nothing, a few steps where it does. The table of file
 * cases serves both the round trip and the damaged files, so a new format is added in one place.
 * Other tests feed input with wrong sizes or types and expect a refusal.
 */
#include "tests/renderanim/ImageFixture.h"

#include "kits/image/Jpeg.h"
#include "kits/vault/Chunky.h"
#include "renderanim/image/ImageFiles.h"
#include "tests/support/Mutator.h"

namespace
{
struct FileCase
{
    const char* path;
    uint32_t type;
    // Largest difference allowed after a round trip; only JPEG loses anything here.
    int tolerance;
    std::unique_ptr<Image> (*read)(ImageFiles::Bytes);
};

const FileCase FileCases[] = {
    {"data:a.tga", IT_Colour32, 0, ImageFiles::ReadTga}, {"data:b.tga", IT_RGB24, 0, ImageFiles::ReadTga},
    {"data:c.bmp", IT_RGB24, 0, ImageFiles::ReadBmp},    {"data:d.jpg", IT_RGB24, 8, ImageFiles::ReadJpeg},
    {"data:e.bw", IT_Grey8, 0, ImageFiles::ReadBw},      {"data:f.dds", IT_Colour32, 0, ImageFiles::ReadDds},
    {"data:g.dds", IT_DXT1, 0, ImageFiles::ReadDds},     {"data:h.dds", IT_DXT5, 0, ImageFiles::ReadDds},
};
}

TEST_F(ImageTest, ComesBackFromEveryFileFormat)
{
    for (const FileCase& file : FileCases)
    {
        // Converted before saving, so that the loss of the conversion is not blamed on the file.
        // 37 by 22 is no multiple of four, which leaves blocks partly filled, and a row of 37 * 3
        // = 111 bytes needs padding in a BMP.
        const std::unique_ptr<Image> image = Image::Convert(*MakeImage(37, 22), file.type);
        ASSERT_TRUE(Image::Save(file.path, *image)) << file.path;
        const std::unique_ptr<Image> back = Image::Load(file.path, 0);
        ASSERT_TRUE(back) << file.path;
        EXPECT_LE(Difference(*image, *back), file.tolerance) << file.path;
    }
    EXPECT_TRUE(Image::Load("data:f", IT_KeepFileType)) << "finds the .dds without extension";
    EXPECT_FALSE(Image::Load("data:missing", 0));
}

TEST_F(ImageTest, SurvivesCutAndMutatedFiles)
{
    Mutator mutator;
    for (const FileCase& file : FileCases)
    {
        ASSERT_TRUE(Image::Save(file.path, *Image::Convert(*MakeImage(37, 22), file.type)));
        // Skips the five characters of "data:", as the folder wants the bare file name.
        const std::string text = folder.Read(file.path + 5);
        const std::vector<uint8_t> whole(text.begin(), text.end());
        // If the whole file were refused, the refusals below would prove nothing.
        ASSERT_TRUE(file.read(whole));
        // Goes byte by byte through the first 200, where headers lie, then in strides of 97 to
        // keep the test short.
        for (size_t size = 0; size < whole.size(); size += size < 200 ? 1 : 97)
        {
            const std::vector<uint8_t> cut(whole.begin(), whole.begin() + ptrdiff_t(size));
            // A cut JPEG may still give a picture; any other format has to refuse.
            EXPECT_TRUE(!file.read(cut) || file.read == ImageFiles::ReadJpeg)
                << file.path << " cut at " << size;
        }
        for (int i = 0; i < Mutator::Rounds(2000); ++i)
        {
            // The result does not matter, since a changed file may still be readable; reading only
            // has to return. Three rounds in four stay within a limit of 128, the fourth may go to
            // the end.
            file.read(mutator.Mutate(whole, 0, i % 4 ? 128 : Mutator::End));
        }
    }
}

TEST_F(ImageTest, ReadsPackedAndPalettedTga)
{
    // 4 x 2, bottom row first: a run of four, then four by themselves
    const std::vector<uint8_t> packed = {0,    0, 10, 0, 0, 0,  0,  0,  0,  0,  0,  0,  4,  0,  2,  0,  24, 0,
                                         0x83, 1, 2,  3, 3, 10, 11, 12, 20, 21, 22, 30, 31, 32, 40, 41, 42};
    const std::unique_ptr<Image> colours = Image::Convert(*ImageFiles::ReadTga(packed), 0);
    const uint32_t* pixels = static_cast<ColourImage&>(*colours).data;
    // The run is stored first, but the file starts with the bottom row, so it fills pixels 4 to 7.
    EXPECT_EQ(pixels[4], 0xFF030201u);
    EXPECT_EQ(pixels[7], 0xFF030201u);
    // 10, 11, 12 become 0xFF0C0B0A: the first byte is the lowest, and the missing alpha is filled
    // up.
    EXPECT_EQ(pixels[0], 0xFF0C0B0Au);
    EXPECT_EQ(pixels[3], 0xFF2A2928u);

    const std::vector<uint8_t> paletted = {0, 1, 1, 0, 0,    2, 0, 24, 0, 0, 0, 0, 2,
                                           0, 1, 0, 8, 0x20, 1, 2, 3,  4, 5, 6, 1, 0};
    const std::unique_ptr<Image> indexed = Image::Convert(*ImageFiles::ReadTga(paletted), 0);
    EXPECT_EQ(static_cast<ColourImage&>(*indexed).data[0], 0xFF060504u);
}

TEST_F(ImageTest, BlocksStayCloseToTheImage)
{
    struct
    {
        // DXT3 gets more room for flat colours because it stores alpha in four bits, in steps of
        // 17: an alpha of 0x50, which is 80, comes back as 85 at best.
        uint32_t type;
        int soft, flat; // largest difference of a channel
    } const cases[] = {{IT_DXT1, 12, 3}, {IT_DXT3, 12, 9}, {IT_DXT5, 12, 3}};
    for (const auto& c : cases)
    {
        // DXT1 has at most one bit of alpha, so it is tested with opaque pictures.
        const bool alpha = c.type != IT_DXT1;
        const auto soft = MakeImage(64, 64, alpha);
        EXPECT_LE(Difference(*soft, *Image::Convert(*soft, c.type)), c.soft) << c.type;
        for (const uint32_t colour :
             {0xFF7F3312u, 0xFFFFFFFFu, 0xFF000000u, 0xFFB8D4FFu, alpha ? 0x50A0B0C0u : 0xFF808080u})
        {
            ColourImage flat(8, 8);
            std::fill_n(flat.data, flat.count, colour);
            EXPECT_LE(Difference(flat, *Image::Convert(flat, c.type)), c.flat)
                << c.type << " " << std::hex << colour;
        }
        ColourImage dusk(8, 8); // hardly changes: stripes would show
        for (uint32_t i = 0; i < dusk.count; ++i)
        {
            // The width is even, so the odd pixels form columns that are brighter by one in each
            // channel.
            dusk.data[i] = 0xFF241B13 + i % 2 * 0x010101;
        }
        EXPECT_LE(Difference(dusk, *Image::Convert(dusk, c.type)), 2) << c.type;
    }

    auto holes = MakeImage(8, 8, false);
    // One clear pixel in an opaque block: it must come back as zero and its neighbour must stay
    // opaque.
    holes->data[0] = 0;
    const std::unique_ptr<Image> back = Image::Convert(*Image::Convert(*holes, IT_DXT1), 0);
    EXPECT_EQ(static_cast<ColourImage&>(*back).data[0], 0u);
    EXPECT_EQ(static_cast<ColourImage&>(*back).data[1] >> 24, 255u);
}

TEST_F(ImageTest, ChunkKeepsEveryTypeAndRefusesWrongSizes)
{
    for (uint32_t type = 0; type <= IT_DXT5; ++type)
    {
        // This number belongs to no type; creating an image of it throws.
        if (type == 3)
        {
            continue;
        }
        const std::unique_ptr<Image> image = Image::Convert(*MakeImage(13, 6), type);
        ASSERT_TRUE(image) << type;
        image->SetName("mask");
        RamStream stream;
        Chunky writer(stream);
        Image::SaveChunky(writer, *image);
        stream.SetPosition(0);
        Chunky reader(stream);
        const std::unique_ptr<Image> back = Image::LoadChunky(reader);
        EXPECT_EQ(back->GetType(), type);
        EXPECT_STREQ(back->GetName(), "mask");
        EXPECT_EQ(Difference(*image, *back), 0) << type;
    }

    // The data below is always 64 bytes, right for 4 x 4 pixels of four bytes. 4 x 5 would need
    // 80. 0x40000000 * 4 is 2^32, which is zero in 32 bits, so a size computed that way would look
    // small. The last case would need 256 megabytes.
    struct
    {
        uint32_t type, width, height;
    } const wrong[] = {{0, 4, 5}, {0, 0x40000000, 4}, {3, 4, 4}, {99, 4, 4}, {IT_DXT5, 16384, 16384}};
    for (const auto& w : wrong)
    {
        RamStream stream;
        Chunky chunky(stream);
        chunky.WriteFolderChunk(dbChannel("IMAG"), 1);
        chunky.WriteDataChunk(dbChannel("ATTR"), 1);
        for (const uint32_t value : {w.type, w.width, w.height})
        {
            chunky.WriteU32(value);
        }
        // Closes the attributes; the two at the end close the data and then the folder around
        // both.
        chunky.PopChunk();
        chunky.WriteDataChunk(dbChannel("DATA"), 1);
        chunky.WriteArray(std::vector<uint8_t>(64).data(), 64);
        chunky.PopChunk();
        chunky.PopChunk();
        stream.SetPosition(0);
        Chunky reader(stream);
        EXPECT_THROW(Image::LoadChunky(reader), Chunky::Exception) << w.type << " " << w.width;
    }
}

TEST_F(ImageTest, RescalesAndHalves)
{
    const auto large = MakeImage(200, 120);
    ColourImage small(50, 30), again(200, 120);
    Image::Rescale(small, *large);
    Image::Rescale(again, small);
    EXPECT_LE(Difference(*MakeImage(50, 30), small), 6);
    EXPECT_LE(Difference(*large, again), 6);

    ColourImage odd(5, 3);
    std::fill_n(odd.data, odd.count, 0xFF204060u);
    // Halving rounds up: 5, 3, 2, 1, and at one pixel it stays there and still succeeds. With a
    // single colour the average must not change, not even in the last pixel at the odd edge.
    for (const uint32_t width : {3u, 2u, 1u, 1u})
    {
        EXPECT_TRUE(odd.CreateMipMap());
        EXPECT_EQ(odd.width, width);
        EXPECT_EQ(odd.data[odd.count - 1], 0xFF204060u);
    }
    const Fault::TestLog log;
    Image_Pixelmap<uint8_t, IT_Grey8> grey(2, 2);
    EXPECT_FALSE(grey.CreateMipMap());
    EXPECT_THROW(Image::Rescale(small, grey), dbFatalError);
    EXPECT_THROW(Image::Create(3), dbFatalError);
}

TEST_F(ImageTest, AttachedPixelsStayTheCallers)
{
    // Declared before the image, so the memory is still there when the image goes.
    std::vector<uint32_t> pixels(6, 0xFF112233);
    ColourImage image(4, 4);
    image.Attach(pixels.data(), 3, 2);
    // A second attach replaces the first; the image must not free what it was lent, as the vector
    // will.
    image.Attach(pixels.data(), 2, 3);
    image.data[5] = 1;
    EXPECT_EQ(pixels[5], 1u);

    ColourImage target(4, 4);
    // The rectangle is first and last column, then first and last row, both ends included. Source
    // pixel (1, 2), number 5, lands at (3, 3), number 15.
    EXPECT_TRUE(target.CopyRect(image, {0, 1, 1, 2}, 2, 2));
    EXPECT_EQ(target.data[15], 1u);
    // In turn: a column past the width of 2, a negative one, first after last, and three rows that
    // fit the source but not the target from row 2 on.
    for (const MathPrim::Rect2i outside :
         {MathPrim::Rect2i{0, 2, 0, 0}, {-1, 0, 0, 0}, {1, 0, 0, 0}, {0, 1, 0, 2}})
    {
        EXPECT_FALSE(target.CopyRect(image, outside, 2, 2));
    }
}

TEST_F(ImageTest, SaysWhenAnImageCanNotBeSaved)
{
    std::vector<uint8_t> bytes = {1};
    jpeg::SetAvailable(false);
    EXPECT_FALSE(Image::SaveJpeg(*MakeImage(8, 8), bytes));
    // The switch is global, so it is put back before anything else needs JPEG.
    jpeg::SetAvailable(true);
    // A failed save also empties what the caller had in the buffer.
    EXPECT_TRUE(bytes.empty());
    EXPECT_TRUE(Image::SaveJpeg(*MakeImage(8, 8), bytes));
    EXPECT_FALSE(Image::Save("nowhere:a.tga", *MakeImage(8, 8)));
    EXPECT_FALSE(Image::Save("data:a.xyz", *MakeImage(8, 8)));
}
