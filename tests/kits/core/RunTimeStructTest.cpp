/*
 * Tests structures whose members are chosen at run time. A Layout collects members by key, type
 * and count, a Buffer is set up from it, and a Ref of key, length and type is resolved against the
 * buffer to a place or to null. Writers and Copier reach the memory through such refs, so a ref
 * that does not fit must leave the buffer as it was.
 */
#include "kits/core/RunTimeStruct.h"

#include <gtest/gtest.h>

using namespace RunTimeStruct;

namespace
{
Dictionary::Key Key(const char* name)
{
    return Dictionary::Instance().GetKey(name);
}

// Reaches a float directly, past the checks of a Ref: the member must exist, hold floats and have
// more than index elements.
float& Element(Buffer& buffer, const char* name, int index)
{
    return static_cast<float*>(buffer.GetMemberPtr(buffer.GetLayout()->GetMemberIndex(Key(name))))[index];
}
}

TEST(RunTimeStruct, OnlyFittingReferencesGiveStorage)
{
    Layout layout;
    ASSERT_TRUE(layout.AddMember(Key("on"), GetTypeInfo_bool()));
    ASSERT_TRUE(layout.AddMember(Key("weights"), GetTypeInfo_float(), 4));
    ASSERT_TRUE(layout.AddMember(Key("tint"), GetTypeInfo_MathPrim_Colour()));
    EXPECT_FALSE(layout.AddMember(Key("on"), GetTypeInfo_int()));
    EXPECT_FALSE(layout.AddMember(Key("none"), GetTypeInfo_int(), 0));
    EXPECT_FALSE(layout.AddMember(Key("huge"), GetTypeInfo_Math_Matrix4f(), 0x7FFFFFFF));
    // The bool lies at 0, the four floats are aligned to 4 and end at 20, and the colour takes the
    // last 4 bytes. The three refused members add nothing.
    EXPECT_EQ(layout.GetSize(), 24u);

    Buffer buffer;
    ASSERT_TRUE(buffer.Setup(layout));
    struct Case
    {
        const char* key;
        int length;
        const TypeInfo* type;
        int offset; // -1 = none
    };
    // A ref may ask for fewer elements than the member has, but not for more or for none. The type
    // must be the same: an int is refused for tint although it would fit in its 4 bytes.
    const Case cases[] = {
        {"weights", 1, GetTypeInfo_float(), 4},  {"weights", 4, GetTypeInfo_float(), 4},
        {"weights", 5, GetTypeInfo_float(), -1}, {"weights", 0, GetTypeInfo_float(), -1},
        {"weights", 1, GetTypeInfo_int(), -1},   {"tint", 1, GetTypeInfo_MathPrim_Colour(), 20},
        {"tint", 1, GetTypeInfo_int(), -1},      {"unknown", 1, GetTypeInfo_float(), -1},
    };
    for (const Case& c : cases)
    {
        const void* place = buffer.GetVoidPtr({Key(c.key), c.length, c.type});
        const void* expected = c.offset < 0 ? nullptr : static_cast<char*>(buffer.GetMemberPtr(0)) + c.offset;
        EXPECT_EQ(place, expected) << c.key << " " << c.length;
    }
    // A buffer that was never set up has no place for any ref.
    EXPECT_EQ(Buffer().GetVoidPtr({Key("on"), 1, GetTypeInfo_bool()}), nullptr);
}

TEST(RunTimeStruct, WritersRefuseOtherTypesAndArrays)
{
    Layout layout;
    layout.AddMember(Key("weights"), GetTypeInfo_float(), 2);
    layout.AddMember(Key("tint"), GetTypeInfo_MathPrim_Colour());
    Buffer buffer;
    buffer.Setup(layout);

    Ref ref;
    RunTimeStructRef::InitVector3f(ref, Key("weights"), 1);
    EXPECT_FALSE(RunTimeStructWriteFloat(ref, buffer, 5));
    // Type and length fit the member here, but the writer takes single values only, so a ref of
    // length 2 is refused.
    RunTimeStructRef::InitFloat(ref, Key("weights"), 2);
    EXPECT_FALSE(RunTimeStructWriteFloat(ref, buffer, 5));
    EXPECT_EQ(Element(buffer, "weights", 0), 0);

    // A ref of length 1 is accepted for the array and means its first element.
    RunTimeStructRef::InitFloat(ref, Key("weights"), 1);
    EXPECT_TRUE(RunTimeStructWriteFloat(ref, buffer, 5));
    EXPECT_EQ(Element(buffer, "weights", 0), 5);
    EXPECT_TRUE(
        RunTimeStructWriteColour({Key("tint"), 1, GetTypeInfo_MathPrim_Colour()}, buffer, 0x80FF0000));
    EXPECT_EQ(*static_cast<uint32_t*>(buffer.GetMemberPtr(1)), 0x80FF0000u);
}

TEST(RunTimeStruct, EqualLayoutsHaveEqualNumbers)
{
    // Builds a layout of two float members and returns its number, which depends on names, order
    // and count.
    const auto make = [](const char* first, const char* second, int count) {
        Layout layout;
        layout.AddMember(Key(first), GetTypeInfo_float());
        layout.AddMember(Key(second), GetTypeInfo_float(), count);
        return layout.GetLayoutID();
    };
    EXPECT_EQ(make("a", "b", 1), make("a", "b", 1));
    EXPECT_NE(make("a", "b", 1), make("b", "a", 1));
    EXPECT_NE(make("a", "b", 1), make("a", "b", 2));
    EXPECT_EQ(Layout().GetLayoutID(), 0u);
    EXPECT_FALSE(Buffer().Setup(Layout()));
}

TEST(RunTimeStruct, CopyingTakesTheSmallerNumberOfElements)
{
    Layout one;
    one.AddMember(Key("x"), GetTypeInfo_float());
    one.AddMember(Key("behind"), GetTypeInfo_float());
    Layout four;
    four.AddMember(Key("behind"), GetTypeInfo_int()); // another type: left alone
    four.AddMember(Key("x"), GetTypeInfo_float(), 4);
    Buffer small, large;
    small.Setup(one);
    large.Setup(four);
    Element(small, "x", 0) = 1;
    for (int i = 0; i < 4; ++i)
    {
        Element(large, "x", i) = 10.0f + float(i);
    }

    Copier toSmall;
    // The source comes first. Members are paired by key, not by position: x is second in four and
    // first in one. Only one element fits, so 10 arrives and 11 to 13 are left out.
    toSmall.AddLayout(four, one);
    toSmall.Copy(large, small);
    EXPECT_EQ(Element(small, "x", 0), 10);
    EXPECT_EQ(Element(small, "behind", 0), 0);

    Element(small, "x", 0) = 2;
    Copier toLarge;
    // Now one element goes into an array of four: the first becomes 2 and the others keep their
    // values.
    toLarge.AddRef({Key("x"), 1, GetTypeInfo_float()}, {Key("x"), 4, GetTypeInfo_float()});
    toLarge.Copy(small, large);
    EXPECT_EQ(Element(large, "x", 0), 2);
    EXPECT_EQ(Element(large, "x", 1), 11);
    toLarge.Copy(Buffer(), large); // nothing to copy from
    EXPECT_EQ(Element(large, "x", 0), 2);

    const Ref number{Key("behind"), 1, GetTypeInfo_int()};
    Copier mixed;
    // Float and int have the same size, yet the pair must copy nothing, or the bits of 2.0f would
    // turn up as an integer.
    mixed.AddRef({Key("x"), 1, GetTypeInfo_float()}, number);
    mixed.Copy(small, large);
    EXPECT_EQ(*static_cast<int32_t*>(large.GetVoidPtr(number)), 0) << "types are never mixed";
}
