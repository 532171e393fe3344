/*
 * Checks the byte format of the writers and how the reader treats damaged input. Strings and lists
 * start with a 32-bit count, and values follow each other without tags, so reading has to repeat
 * the order of writing. A read that fails returns false and leaves both its target and the
 * reader's position alone.
 */
#include "kits/calc/ByteBuffer.h"

#include "kits/calc/Extras.h"

#include <gtest/gtest.h>

TEST(ByteBuffer, WritesLittleEndianWithoutPadding)
{
    ByteBuffer buffer;
    EXPECT_GE(buffer.GetBytes().capacity(), 32767u);
    EXPECT_TRUE(buffer.WriteBool(true) && buffer.WriteU16(0x1234) && buffer.WriteU64(uint64_t(1) << 32) &&
                buffer.WriteString("hi") && buffer.WriteString(""));
    // One byte for the bool, two for 0x1234 with the low one first, eight for the wide number,
    // then a length of 2 with its letters and a length of 0: 21 bytes.
    EXPECT_EQ(buffer.GetBytes(),
              (ByteVector{1, 0x34, 0x12, 0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 'h', 'i', 0, 0, 0, 0}));
}

TEST(ByteBuffer, ReadsBackWhatWasWritten)
{
    ByteBuffer buffer;
    const std::vector<std::string> names = {"", "a", "bcd"};
    const std::vector<uint32_t> numbers = {7, 0xFFFFFFFF};
    const std::vector<Math::Vector3f> places = {{1, 2, 3}, {-4, 5.5f, 6}};
    buffer.WriteFloat(-0.5f);
    buffer.WriteStringList(names);
    buffer.WriteU32List(numbers);
    buffer.WriteBytes(ByteVector{9, 8});
    // Read back below as a bool: a byte other than 0 or 1 still gives true.
    buffer.WriteU8(2);
    buffer.WriteU8(200);
    Vec3fList::Write(buffer, places);

    ByteReader reader(buffer);
    float number = 0;
    std::vector<std::string> readNames;
    std::vector<uint32_t> readNumbers;
    std::vector<Math::Vector3f> readPlaces;
    ByteVector bytes;
    bool flag = false;
    uint32_t kind = 0;
    ASSERT_TRUE(reader.ReadFloat(number) && reader.ReadStringList(readNames) &&
                reader.ReadU32List(readNumbers) && reader.ReadBytes(bytes) && reader.ReadBool(flag) &&
                reader.ReadByte(kind) && Vec3fList::Read(reader, readPlaces));
    EXPECT_EQ(number, -0.5f);
    EXPECT_EQ(readNames, names);
    EXPECT_EQ(readNumbers, numbers);
    EXPECT_EQ(bytes, (ByteVector{9, 8}));
    EXPECT_TRUE(flag);
    EXPECT_EQ(kind, 200u);
    EXPECT_EQ(readPlaces, places);
    EXPECT_EQ(reader.GetRemaining(), 0u);
    EXPECT_FALSE(reader.ReadBool(flag));
}

TEST(ByteBuffer, RefusesWhatIsTooLong)
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    EXPECT_TRUE(writer.WriteString(std::string(65535, 'x')));
    EXPECT_EQ(bytes.size(), 4u + 65535);
    bytes.clear();
    EXPECT_FALSE(writer.WriteString(std::string(65536, 'x')));
    // A refused string still leaves four zero bytes, the same as an empty string, so the fields
    // after it stay readable.
    EXPECT_EQ(bytes, ByteVector(4, 0));
}

/// Each payload promises more than it holds; nothing may be taken from it.
TEST(ByteReader, LeavesEverythingAsItWasWhenBytesAreMissing)
{
    const auto payload = [](uint32_t count, size_t more) {
        ByteVector bytes;
        ByteWriter(bytes).WriteU32(count);
        // The bytes after the count are all 1, which matters where they are read as lengths.
        bytes.resize(bytes.size() + more, 1);
        return bytes;
    };
    std::string text = "old";
    std::vector<std::string> texts = {"old"};
    std::vector<uint32_t> numbers = {5};
    std::vector<Math::Vector3f> places(1);
    ByteVector bytes = {5};
    uint64_t wide = 5;

    // One byte short for a string, then a count that would wrap to 3 if the 4 bytes before it were
    // added in 32 bits, then one above 65535, then less than a whole count.
    for (const ByteVector& hostile :
         {payload(10, 9), payload(0xFFFFFFFF, 50), payload(70000, 3), ByteVector{1, 0, 0}})
    {
        // One reader serves all five calls, since each failure has to leave it at 0 for the next.
        ByteReader reader(hostile);
        EXPECT_FALSE(reader.ReadString(text));
        EXPECT_FALSE(reader.ReadBytes(bytes));
        EXPECT_FALSE(reader.ReadU32List(numbers));
        EXPECT_FALSE(reader.ReadStringList(texts));
        EXPECT_FALSE(Vec3fList::Read(reader, places));
        EXPECT_EQ(reader.GetPosition(), 0u);
    }
    // The count of 2 is believable, but the first length reads as 0x01010101 with 36 bytes left.
    const ByteVector secondTextCut = payload(2, 40); // the elements' own lengths are absurd
    ByteReader reader(secondTextCut);
    EXPECT_FALSE(reader.ReadStringList(texts));
    EXPECT_EQ(reader.GetPosition(), 0u);
    // Of 44 bytes, 7 remain after 37, one too few. A start at 99 lies past the end, where an
    // unsigned remainder would wrap to a huge number.
    EXPECT_FALSE(ByteReader(secondTextCut, 37).ReadU64(wide));
    EXPECT_FALSE(ByteReader(secondTextCut, 99).ReadU64(wide));

    EXPECT_EQ(text, "old");
    EXPECT_EQ(texts, (std::vector<std::string>{"old"}));
    EXPECT_EQ(numbers, (std::vector<uint32_t>{5}));
    EXPECT_EQ(places.size(), 1u);
    EXPECT_EQ(bytes, ByteVector{5});
    EXPECT_EQ(wide, 5u);
}
