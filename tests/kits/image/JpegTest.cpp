/*
 * Encodes a computed gradient and decodes it again, then compares the pixels within a small
 * tolerance, because JPEG loses detail even at the highest quality. Other cases feed in cut files
 * and plain text and check what a refused call leaves behind. Availability is a switch shared by
 * the whole process, so the test that turns it off has to turn it on again.
 */
#include "kits/image/Jpeg.h"

#include <gtest/gtest.h>

namespace
{
/// Red grows to the right, blue downwards.
jpeg::Image MakeGradient(int channels)
{
    jpeg::Image image{64, 48, channels, {}};
    for (int y = 0; y < 48; ++y)
    {
        for (int x = 0; x < 64; ++x)
        {
            // Both stay within a byte: 63 * 4 is 252 and 47 * 5 is 235.
            const uint8_t red = uint8_t(x * 4), blue = uint8_t(y * 5);
            const std::vector<uint8_t> pixel = channels == 1   ? std::vector<uint8_t>{red}
                                               : channels == 3 ? std::vector<uint8_t>{red, 40, blue}
                                                               : std::vector<uint8_t>{blue, 40, red, 255};
            image.pixels.insert(image.pixels.end(), pixel.begin(), pixel.end());
        }
    }
    return image;
}

int GetLargestDifference(const jpeg::Image& a, const jpeg::Image& b)
{
    // 999 marks images of different size. No real difference reaches it, since bytes differ by at
    // most 255.
    int largest = a.pixels.size() == b.pixels.size() ? 0 : 999;
    for (size_t i = 0; largest < 999 && i < a.pixels.size(); ++i)
    {
        largest = std::max(largest, std::abs(a.pixels[i] - b.pixels[i]));
    }
    return largest;
}
}

TEST(Jpeg, ComesBackInEveryChannelOrder)
{
    for (const int channels : {1, 3, 4})
    {
        const jpeg::Image image = MakeGradient(channels);
        std::vector<uint8_t> file;
        ASSERT_TRUE(jpeg::Encode(image, 100, file));

        int width = 0, height = 0, stored = 0;
        ASSERT_TRUE(jpeg::ReadHeader(file.data(), file.size(), width, height, stored));
        EXPECT_EQ(width, 64);
        EXPECT_EQ(height, 48);
        // Four channels are stored as three. The alpha is not kept, and decoding to four channels
        // has to fill in 255 again.
        EXPECT_EQ(stored, channels == 1 ? 1 : 3);

        jpeg::Image back;
        ASSERT_TRUE(jpeg::Decode(file.data(), file.size(), channels, back));
        EXPECT_LE(GetLargestDifference(image, back), 3) << channels;
    }

    // what was written as B, G, R, A is read as R, G, B
    std::vector<uint8_t> file;
    jpeg::Image back;
    ASSERT_TRUE(jpeg::Encode(MakeGradient(4), 100, file));
    ASSERT_TRUE(jpeg::Decode(file.data(), file.size(), 3, back));
    EXPECT_LE(GetLargestDifference(MakeGradient(3), back), 3);
}

TEST(Jpeg, BrokenFilesAreRefusedOrReadAsFarAsTheyGo)
{
    std::vector<uint8_t> file;
    ASSERT_TRUE(jpeg::Encode(MakeGradient(3), 90, file));
    for (size_t size = 0; size < file.size(); size += 10)
    {
        const std::vector<uint8_t> cut(file.begin(), file.begin() + ptrdiff_t(size));
        jpeg::Image image;
        // A cut file may still decode in part, so success is allowed. Only a refusal is checked,
        // and it must leave the image empty.
        if (!jpeg::Decode(cut.data(), cut.size(), 3, image))
        {
            EXPECT_TRUE(image.pixels.empty());
        }
    }

    jpeg::Image kept{1, 1, 1, {7}};
    const char text[] = "this is no image at all, however long it goes on";
    EXPECT_FALSE(jpeg::Decode(text, sizeof(text), 3, kept));
    // A refused file must not touch the image the caller already had.
    EXPECT_EQ(kept.pixels, std::vector<uint8_t>{7});
}

TEST(Jpeg, WithoutTheLibraryNothingIsWritten)
{
    jpeg::SetAvailable(false);
    std::vector<uint8_t> file = {1, 2};
    EXPECT_FALSE(jpeg::Encode(MakeGradient(3), 90, file));
    // The two bytes from before are still there, so a failed Encode leaves the output alone.
    EXPECT_EQ(file.size(), 2u);
    jpeg::SetAvailable(true);
    EXPECT_FALSE(jpeg::Encode({}, 90, file)) << "empty";
}
