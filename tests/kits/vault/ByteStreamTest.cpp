/*
 * Checks how values and texts pass through an adapter into a byte stream and back. The adapter
 * tests write, rewind the stream with SetPosition(0) and read in the order of writing, because
 * adapters on one stream share its position. The memory stream is also checked alone, over a
 * caller's vector.
 */
#include "kits/vault/ByteStream.h"

#include <gtest/gtest.h>

TEST(ByteStreamAdapter, EveryReaderTakesEveryText)
{
    RamStream stream;
    ByteStreamAdapter out(stream);
    out.WriteString("Zürich");
    out.WriteString(u"Zürich 🏔");
    out.WriteString("Zürich 🏔");

    stream.SetPosition(0);
    std::u16string wide;
    std::string narrow;
    out.ReadString(wide);
    EXPECT_EQ(wide, u"Zürich");
    out.ReadString(narrow);
    EXPECT_EQ(narrow, "Zürich 🏔");
    out.ReadString(wide);
    EXPECT_EQ(wide, u"Zürich 🏔");
}

TEST(ByteStreamAdapter, CutsTextsForBuffersBetweenCharacters)
{
    RamStream stream;
    ByteStreamAdapter out(stream);
    out.WriteString(std::string(300, 'x'));
    out.WriteString("abü");
    out.WriteString(u"a🏔");
    // Reading 77 at the end proves that each cut read still passed over its whole text.
    out.WriteU32(77);

    stream.SetPosition(0);
    char buffer[260];
    out.ReadString(buffer, sizeof buffer);
    EXPECT_EQ(std::string(buffer), std::string(259, 'x'));
    out.ReadString(buffer, 4); // only half of the u with its dots would fit
    EXPECT_STREQ(buffer, "ab");
    char16_t wide[3];
    // The size counts units, not bytes. One of the three is for the terminator, and the mountain
    // needs two, so only the a fits.
    out.ReadString(wide, 3);
    EXPECT_EQ(std::u16string(wide), u"a");
    EXPECT_EQ(out.ReadU32(), 77u);
}

TEST(ByteStreamAdapter, BelievesNoCountThatCantBeLeft)
{
    // Only the two bytes of the U16 follow the count, so even 3 promises more than is left.
    for (uint32_t count : {3u, 0x7FFFFFFFu, 0x80000002u, 0xFFFFFFFFu})
    {
        RamStream stream;
        ByteStreamAdapter out(stream);
        out.WriteU32(count);
        out.WriteU16(0);
        stream.SetPosition(0);
        std::string text = "untouched";
        EXPECT_THROW(out.ReadString(text), fs::StreamException) << count;
        EXPECT_EQ(text, "untouched");
        stream.SetPosition(0);
        EXPECT_THROW(out.ReadCount(1), fs::StreamException) << count;
    }
}

TEST(ByteStreamAdapter, ConvertsSingleValuesButNoBlocks)
{
    struct Inverter : ByteStreamConverter
    {
        uint16_t Convert(uint16_t v) override { return uint16_t(~v); }
        uint32_t Convert(uint32_t v) override { return ~v; }
        uint64_t Convert(uint64_t v) override { return ~v; }
    } inverter;
    RamStream stream;
    ByteStreamAdapter coded(stream, &inverter), plain(stream);
    coded.WriteU16(1);
    coded.WriteF32(0.5f);
    const uint16_t block = 1;
    // The array goes in unconverted and reads back plainly as 1, whereas the single U16 was stored
    // as ~1 = 0xFFFE.
    coded.WriteArray(&block, 1);

    stream.SetPosition(0);
    EXPECT_EQ(plain.ReadU16(), 0xFFFE);
    EXPECT_EQ(coded.ReadF32(), 0.5f);
    EXPECT_EQ(plain.ReadU16(), 1);
    EXPECT_THROW(plain.ReadU8(), fs::StreamException);
}

TEST(RamStream, OverwritesAndGrows)
{
    std::vector<uint8_t> bytes{1, 2, 3, 4};
    RamStream stream(bytes);
    EXPECT_TRUE(stream.SetPosition(2));
    const uint8_t more[] = {8, 9, 10};
    // Writing at 2 replaces 3 and 4 and appends 10, so the caller's vector grows to 5 bytes.
    // Position 6 is then refused and 5 stays.
    EXPECT_EQ(stream.Write(more, 3), 3u);
    EXPECT_EQ(bytes, (std::vector<uint8_t>{1, 2, 8, 9, 10}));
    EXPECT_FALSE(stream.SetPosition(6));
    EXPECT_EQ(stream.GetPosition(), 5u);
}
