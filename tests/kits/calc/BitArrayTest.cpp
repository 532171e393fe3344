/*
 * Checks a growable array of bits against strings of 0 and 1 that are built bit by bit. Text turns
 * an array into such a string, lowest index first. Most cases sit at the borders of 32-bit words
 * or at the end of the array, where leftover bits could show.
 */
#include "kits/calc/BitArray.h"

#include <gtest/gtest.h>

namespace
{
std::string Text(const BitArray& bits)
{
    std::string text;
    for (uint32_t i = 0; i < bits.GetSize(); ++i)
    {
        text += bits.Get(i) ? '1' : '0';
    }
    return text;
}
}

TEST(BitArray, SetsRangesAcrossWords)
{
    struct Case
    {
        uint32_t first, last;
    };
    // The last index is excluded, so 40 to 40 changes nothing and 95 to 96 sets one bit. 5 to 70
    // takes the end of one word, a whole one and the start of a third.
    for (const Case c : {Case{5, 70}, Case{32, 64}, Case{3, 9}, Case{0, 96}, Case{40, 40}, Case{95, 96}})
    {
        for (const bool value : {true, false})
        {
            BitArray bits;
            bits.Resize(96, !value);
            std::string expected(96, value ? '0' : '1');
            bits.SetRange(c.first, c.last, value);
            std::fill(expected.begin() + c.first, expected.begin() + c.last, value ? '1' : '0');
            EXPECT_EQ(Text(bits), expected) << c.first << " " << c.last;
        }
    }
}

TEST(BitArray, GrowsFromItsOwnWordToTheHeapAndBack)
{
    BitArray bits(20);
    bits.Set(3, true);
    EXPECT_EQ(bits.GetCapacity(), 32u);
    // Reserving changes the capacity alone: the size is still 20, so the Resize below fills bits
    // 20 to 39 and leaves bit 3 as it was.
    bits.Reserve(40);
    EXPECT_EQ(bits.GetCapacity(), 64u);
    bits.Resize(40, true);
    EXPECT_EQ(Text(bits), "00010000000000000000" + std::string(20, '1'));

    BitArray copy = bits;
    BitArray moved = std::move(bits);
    EXPECT_TRUE(copy.Equals(moved));
    // An array that was moved from is empty and can still be asked for its size.
    EXPECT_EQ(bits.GetSize(), 0u);

    moved.Reset();
    EXPECT_EQ(moved.GetSize(), 0u);
    moved.Resize(10, true);
    EXPECT_EQ(Text(moved), "1111111111");
    EXPECT_EQ(moved.GetCapacity(), 32u);
}

TEST(BitArray, IgnoresWhatStoodBeyondItsEnd)
{
    BitArray shrunk;
    shrunk.Resize(50, true);
    // Bits 40 to 49 were set and are now past the end. Neither Any nor Equals may see them.
    shrunk.Resize(40);
    shrunk.SetRange(0, 40, false);
    EXPECT_FALSE(shrunk.Any());
    EXPECT_TRUE(shrunk.Equals(BitArray(40)));
    EXPECT_FALSE(shrunk.Get(45));
    // Set past the end does nothing, whereas SetRange further down grows the array to reach its
    // last index.
    shrunk.Set(45, true);
    EXPECT_FALSE(shrunk.Any());
    shrunk.SetRange(38, 50, true);
    EXPECT_EQ(shrunk.GetSize(), 50u);
}

TEST(BitArray, ComparesOnlyEqualSizes)
{
    EXPECT_TRUE(BitArray().Equals(BitArray(0)));
    EXPECT_FALSE(BitArray(31).Equals(BitArray(32)));
    EXPECT_FALSE(BitArray().Intersects(BitArray()));

    BitArray a(70), b(70);
    a.Set(69, true);
    b.Set(68, true);
    EXPECT_FALSE(a.Intersects(b));
    b.Set(69, true);
    EXPECT_TRUE(a.Intersects(b));
    // Both still have bit 69, but sizes of 71 and 70 are enough for a no.
    b.Resize(71);
    EXPECT_FALSE(a.Intersects(b));
}

TEST(BitArray, UnitesAndIntersectsWithArraysOfOtherSizes)
{
    for (const uint32_t size : {10u, 32u, 40u, 64u, 100u})
    {
        for (const uint32_t otherSize : {5u, 32u, 64u, 90u})
        {
            BitArray other(otherSize), both(size), either(size);
            std::string expectedBoth, expectedEither;
            for (uint32_t i = 0; i < otherSize; ++i)
            {
                other.Set(i, i % 3 == 0);
            }
            for (uint32_t i = 0; i < size; ++i)
            {
                both.Set(i, i % 2 == 0);
                either.Set(i, i % 2 == 0);
                // Get gives false past the end, so a shorter array counts as filled up with zeros.
                expectedBoth += i % 2 == 0 && other.Get(i) ? '1' : '0';
                expectedEither += i % 2 == 0 || other.Get(i) ? '1' : '0';
            }
            both.IntersectWith(other);
            either.UniteWith(other);
            EXPECT_EQ(Text(both), expectedBoth) << size << " " << otherSize;
            EXPECT_EQ(Text(either), expectedEither) << size << " " << otherSize;
            // Going through size 0 to 128 uncovers the storage. With size 10 and another of 32,
            // bits 12, 15 and so on must not have been copied in.
            EXPECT_FALSE((either.Resize(0), either.Resize(128), either.Any()))
                << "bits beyond the end were set";
        }
    }
}
