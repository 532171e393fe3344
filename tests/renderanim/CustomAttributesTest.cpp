/*
 * Checks a list of typed attributes, which are looked up by key and type together. The tests write
 * lists to a stream in memory, set its position back to 0 and read them again, both as a whole
 * chunk and as a bare block put together by hand. The last one merges two lists without any file.
 */
#include "renderanim/CustomAttributes.h"

#include <gtest/gtest.h>

#include "kits/vault/Chunky.h"

namespace
{
using ra::CustomAttributes;

TEST(CustomAttributes, ComeBackFromAFileAndAreFoundByNameAndType)
{
    CustomAttributes written, read;
    written.SetInteger("Channel", -2);
    written.SetName("file", "Tank.Obj");
    written.SetBool("billboard", true);
    written.Set({CustomAttributes::OtherInteger, KeyOf("other"), {7}});
    written.Set({CustomAttributes::Float4, KeyOf("four"), {1, 2, 3, 4}});
    // This entry must be gone after reading: the chunk replaces the list and does not add to it.
    read.SetFloat("old", 1);
    RamStream stream;
    Chunky file(stream);
    CustomAttributes::WriteChunk(file, written);
    stream.SetPosition(0);
    CustomAttributes::ReadChunk(file, read);
    EXPECT_EQ(read, written);

    int32_t number = 0;
    Dictionary::Key name;
    EXPECT_TRUE(read.GetInteger(KeyOf("channel"), number));
    // The key exists, but as OtherInteger. The lookup fails and leaves the number at the -2 found
    // before.
    EXPECT_FALSE(read.GetInteger(KeyOf("other"), number));
    EXPECT_EQ(number, -2);
    EXPECT_TRUE(read.GetName(KeyOf("file"), name));
    EXPECT_EQ(name, KeyOf("Tank.Obj"));
}

TEST(CustomAttributes, AnUnknownTypeHasNoValueAndADamagedBlockChangesNothing)
{
    RamStream stream;
    ByteStreamAdapter block(stream);
    block.WriteU32(2);
    block.WriteString("odd");
    // A type the reader does not know. No value follows it, so the next name begins right here.
    block.WriteU32(7);
    block.WriteString("Size");
    block.WriteU32(CustomAttributes::Float);
    block.WriteF32(1.5f);
    stream.SetPosition(0);
    CustomAttributes list;
    CustomAttributes::Read(block, list);
    float size = 0;
    EXPECT_EQ(list.GetEntries().at(0).type, CustomAttributes::None);
    EXPECT_TRUE(list.GetFloat(KeyOf("size"), size) && size == 1.5f);

    // Both counts promise more entries than the two that follow. The huge one must end in the same
    // exception, so memory can't simply be reserved by it.
    for (const uint32_t count : {3u, 0x7FFFFFFFu})
    {
        stream.SetPosition(0);
        block.WriteU32(count);
        stream.SetPosition(0);
        EXPECT_THROW(CustomAttributes::Read(block, list), std::runtime_error);
        EXPECT_EQ(list.GetEntries().size(), 2u);
    }
}

TEST(CustomAttributes, MergingReplacesInPlaceAndAppends)
{
    CustomAttributes list, added, wanted;
    list.SetInteger("a", 1);
    list.SetFloat("b", 2);
    added.SetBool("c", true);
    // "b" was a float and becomes an integer, yet keeps its second place.
    added.SetInteger("b", 5);
    CustomAttributes::Merge(list, added);
    wanted.SetInteger("a", 1);
    wanted.SetInteger("b", 5);
    wanted.SetBool("c", true);
    EXPECT_EQ(list, wanted);
}
}
