/*
 * Compares string hashes with fixed values, and the CRC with zlib for many lengths, start offsets
 * and block splits.
 */
#include "kits/calc/Hash.h"

#include <gtest/gtest.h>
#include <numeric>
#include <zlib.h>

TEST(Hash, Djb2TakesCharactersAsSignedBytes)
{
    EXPECT_EQ(HashDjb2(""), 5381u);
    EXPECT_EQ(HashDjb2(std::string_view()), 5381u);
    EXPECT_EQ(HashDjb2("a"), 0x2B606u);
    EXPECT_EQ(HashDjb2("abc"), 0xB885C8Bu);
    // As a signed byte E9 is -23, so 5381 * 33 - 23 = 0x2B58E; an unsigned reading would add 233.
    EXPECT_EQ(HashDjb2("\xE9"), 0x2B58Eu);
}

TEST(Hash, Lookup2KnowsItsPublishedValues)
{
    EXPECT_EQ(HashLookup2String(""), 0xBD49D10Du);
    EXPECT_EQ(HashLookup2String("a"), 0x29EEC818u);
    EXPECT_EQ(HashLookup2String("on"), 0xB8ED05D9u);
    EXPECT_EQ(HashLookup2String("abc"), 0x251E4793u);
    EXPECT_EQ(HashLookup2String("abcdefghijkl"), 0x0B1B3EA5u);
}

TEST(Hash, Crc32EqualsZlibForEveryLengthAndStart)
{
    std::vector<unsigned char> bytes(300);
    std::iota(bytes.begin(), bytes.end(), static_cast<unsigned char>(7));
    for (size_t start = 0; start < 5; ++start)
    {
        for (size_t length = 0; length + start <= bytes.size(); ++length)
        {
            // The nonzero start value shows that a running checksum is carried on as zlib does it.
            ASSERT_EQ(Crc32Update(0x1234, &bytes[start], length),
                      crc32(0x1234, &bytes[start], static_cast<uInt>(length)))
                << start << " " << length;
        }
    }
    EXPECT_EQ(Crc32Update(0, "123456789", 9), 0xCBF43926u);
    // A null pointer gives the initial value 0, whatever checksum and length come with it.
    EXPECT_EQ(Crc32Update(99, nullptr, 4), 0u);
}

TEST(Hash, Crc32StateAddsBlocks)
{
    Crc32State state;
    state.Add("12345", 5);
    state.Add("", 0);
    state.Add("6789", 4);
    EXPECT_EQ(state.crc, 0xCBF43926u);
    EXPECT_EQ(state.length, 9u);
}
