/*
 * Writes an object to a stream through a list of member descriptors and rebuilds it in a second
 * object. MakeList ties the members of Smoke to descriptors, Carry finds out from a descriptor's
 * type how its value crosses the stream, and Policy does the same for the objects that pointers
 * lead to, creating them through the factory. Carry and Policy write no names, so the writer and
 * the reader must walk the same list in the same order. The factory and Policy::made are static
 * and outlive a test, so tests that fill them also empty them.
 */
#include "kits/tone/DataAccess.h"

#include <gtest/gtest.h>

using namespace tonekit;

namespace
{
struct Base
{
    virtual ~Base() = default;
    uint32_t key = 0;
};

struct Spark : Base
{
    float brightness = 0;
};

struct Other : Base
{};

enum class Blend : int8_t
{
    Add = 1
};

struct Heap
{
    // Above 1000 bytes it plays a machine without memory, so a test can see a failed allocation at
    // no cost. Smaller blocks come from malloc and must go back through std::free: three floats
    // are 12 bytes and pass.
    static void* Allocate(size_t bytes) { return bytes > 1000 ? nullptr : std::malloc(bytes); }
};

// Has one member for each way a descriptor can carry a value. It owns nothing: keys and the sparks
// are plain pointers without a destructor to release them, so whoever fills a Smoke cleans up
// after it.
struct Smoke : Base
{
    bool loops = false;
    int32_t count = 0;
    float duration = 0;
    Blend blend{};
    unsigned char mode = 0;
    std::string texture;
    uint32_t keyCount = 0;
    float* keys = nullptr;
    Spark* spark = nullptr;
    Spark* children[2] = {};
};

/// A pointer is the key of its object's class and, of a spark, its brightness.
struct Policy
{
    static void Write(Base* object, const char*, fs::ByteStreamAdapterExt& stream)
    {
        // Null goes out as key 0 and nothing after it, 4 bytes in all, while a spark takes 8 with
        // its brightness. Read has to follow the same rule or all later values shift.
        stream.adapter().WriteU32(object ? object->key : 0);
        if (const auto* spark = dynamic_cast<Spark*>(object))
        {
            stream.adapter().WriteF32(spark->brightness);
        }
    }
    static Base* Read(const char*, fs::ByteStreamAdapterExt& stream, Base* present)
    {
        const uint32_t key = stream.adapter().ReadU32();
        // An object that is already there is filled in place, and only an empty pointer asks the
        // factory for a new one. Whether a brightness follows is then decided by the object's
        // class, not by the stream.
        Base* object = present ? present : DataAccessFactory<Base>::Create(key);
        if (object)
        {
            object->key = key;
        }
        if (auto* spark = dynamic_cast<Spark*>(object))
        {
            spark->brightness = stream.adapter().ReadF32();
        }
        // Only objects created here are handed to made. One that was present has an owner already
        // and would be deleted twice, so null is stored in its place.
        made.emplace_back(object == present ? nullptr : object);
        return object;
    }
    static void WriteCount(uint32_t count, const char*, fs::ByteStreamAdapterExt& stream)
    {
        stream.adapter().WriteU32(count);
    }
    static uint32_t ReadCount(const char*, fs::ByteStreamAdapterExt& stream)
    {
        return stream.adapter().ReadU32();
    }
    // Owns what Read has created. Clearing it leaves the pointers in the objects that were read
    // dangling, so it comes last in a test.
    static inline std::vector<std::unique_ptr<Base>> made;
};

using List = std::vector<std::unique_ptr<DataAccess<Smoke>>>;

List MakeList()
{
    // A sample to measure member offsets on. The descriptors are used with other objects of the
    // class after this one is gone.
    const Smoke p;
    List list;
    list.push_back(MakeDataAccess("Loop", p, p.loops));
    list.push_back(MakeDataAccess("Count", p, p.count));
    list.push_back(MakeDataAccess("Duration", p, p.duration));
    list.push_back(MakeDataAccess("Blend", p, p.blend));
    list.push_back(MakeDataAccess("Mode", p, p.mode));
    list.push_back(MakeDataAccess("Texture", p, p.texture));
    // The 4 is the size of one float. The descriptor also gets the offset of keyCount, which is
    // why the count has no entry of its own in the list.
    list.push_back(std::make_unique<DataAccessArrayImp<Smoke, Heap>>("Keys", MemberOffset(p, p.keys), 4,
                                                                     MemberOffset(p, p.keyCount)));
    list.push_back(std::make_unique<DataAccessWrappedPointerImp<Smoke, Spark*, Base, Policy>>(
        "Spark", MemberOffset(p, p.spark)));
    list.push_back(std::make_unique<DataAccessWPointerArrayImp<Smoke, Spark*, Base, Policy>>(
        "Children", MemberOffset(p, p.children), 2));
    return list;
}

/// One value, array or pointer through the stream, whatever it is.
void Carry(DataAccess<Smoke>& access, Smoke& object, fs::ByteStreamAdapterExt& stream, bool writing)
{
    using Basic = DataAccessBasic<Smoke>;
    ByteStreamAdapter& bytes = stream.adapter();
    // The kinds are told apart by trial: pointers first, then arrays, and the rest must be basic
    // values. A descriptor of yet another type makes the reference cast below throw std::bad_cast,
    // which fails the test.
    if (auto* pointer = dynamic_cast<DataAccessPointer<Smoke>*>(&access))
    {
        EXPECT_TRUE(writing ? pointer->Write(object, stream) : pointer->Read(object, stream));
    }
    else if (auto* array = dynamic_cast<DataAccessArray<Smoke>*>(&access))
    {
        // The count goes ahead of the data because the reader needs it to make room first. Three
        // keys become 4 bytes of count and 12 bytes of floats.
        const uint32_t count = writing ? array->GetCount(object) : bytes.ReadU32();
        if (writing)
        {
            bytes.WriteU32(count);
            bytes.WriteGenericStruct(array->GetData(object), count * size_t(array->elementSize));
        }
        else
        {
            bytes.ReadGenericStruct(array->Resize(object, count), count * size_t(array->elementSize));
        }
    }
    else
    {
        auto& value = dynamic_cast<Basic&>(access);
        // One pattern for all values that are returned by their read function. The first argument
        // only sets the type of v, and get fills it even when reading, where the result is
        // ignored.
        const auto carry = [&]<class V>(V v, auto get, auto write, auto read, auto set) {
            (value.*get)(object, v);
            if (writing)
            {
                (bytes.*write)(v);
            }
            else
            {
                (value.*set)(object, (bytes.*read)());
            }
        };
        switch (value.GetKind())
        {
        case Basic::Bool:
            return carry(false, &Basic::GetBool, &ByteStreamAdapter::WriteBool, &ByteStreamAdapter::ReadBool,
                         &Basic::SetBool);
        case Basic::Int32:
            return carry(int32_t(0), &Basic::GetInt, &ByteStreamAdapter::WriteI32,
                         &ByteStreamAdapter::ReadI32, &Basic::SetInt);
        case Basic::Float:
            return carry(0.0f, &Basic::GetFloat, &ByteStreamAdapter::WriteF32, &ByteStreamAdapter::ReadF32,
                         &Basic::SetFloat);
        case Basic::Char:
            return carry(int8_t(0), &Basic::GetChar, &ByteStreamAdapter::WriteU8, &ByteStreamAdapter::ReadU8,
                         &Basic::SetChar);
        case Basic::UChar:
            return carry(uint8_t(0), &Basic::GetUChar, &ByteStreamAdapter::WriteU8,
                         &ByteStreamAdapter::ReadU8, &Basic::SetUChar);
        case Basic::String:
        {
            // Strings don't fit the pattern above, since ReadString fills its argument instead of
            // returning a value.
            std::string text;
            value.GetString(object, text);
            if (writing)
            {
                return bytes.WriteString(text);
            }
            bytes.ReadString(text);
            return value.SetString(object, text);
        }
        default:
            // Without this an unhandled kind would be skipped on both sides, and the stream would
            // still look consistent.
            FAIL() << "kind " << value.GetKind();
        }
    }
}
}

TEST(DataAccess, AnObjectComesBackThroughItsDescriptors)
{
    const DataAccessFactoryReg<Base, Spark> sparks("Spark");
    const DataAccessFactoryReg<Base, Other> others("Other"), second("Spark");
    // The expectations below need an empty factory, where both names are still free.
    DataAccessFactory<Base>::ResetForTest();
    EXPECT_TRUE(sparks.Register());
    EXPECT_TRUE(others.Register());
    // A name that is taken is refused, and Spark stays with its first registration.
    EXPECT_FALSE((DataAccessFactory<Base>::Register("Spark", &others)));
    // Policy relies on this: key 0 stands for a null pointer and must not create anything.
    EXPECT_EQ(DataAccessFactory<Base>::Create(0), nullptr);
    const uint32_t sparkKey = Dictionary::Instance().GetKey("Spark").GetValue();

    float keys[] = {1, 2, 3};
    Spark spark, child;
    // Policy writes the key found in the object, so it has to be the one the factory knows the
    // class by.
    spark.key = child.key = sparkKey;
    spark.brightness = 0.5f;
    child.brightness = 0.75f;
    Smoke smoke;
    smoke.loops = true;
    smoke.count = -7;
    smoke.duration = 2.5f;
    smoke.blend = Blend::Add;
    smoke.mode = 200;
    smoke.texture = "puff";
    smoke.keyCount = 3;
    smoke.keys = keys;
    smoke.spark = &spark;
    // The first slot stays empty on purpose: a null must keep its place in the stream and not move
    // the second child forward.
    smoke.children[1] = &child;

    RamStream bytes;
    fs::ByteStreamAdapterExt stream(bytes);
    for (const auto& access : MakeList())
    {
        Carry(*access, smoke, stream, true);
    }
    bytes.SetPosition(0);
    Smoke copy;
    for (const auto& access : MakeList())
    {
        Carry(*access, copy, stream, false);
    }
    // The reader has used up exactly what the writer produced. A descriptor that takes too much or
    // too little shows here even if the values happen to match.
    EXPECT_EQ(bytes.GetPosition(), bytes.GetLength());

    EXPECT_TRUE(copy.loops);
    EXPECT_EQ(copy.count, -7);
    EXPECT_EQ(copy.duration, 2.5f);
    EXPECT_EQ(copy.blend, Blend::Add);
    EXPECT_EQ(copy.mode, 200);
    EXPECT_EQ(copy.texture, "puff");
    EXPECT_EQ(std::vector<float>(copy.keys, copy.keys + copy.keyCount), (std::vector<float>{1, 2, 3}));
    // Asserted rather than expected, since the lines below go through both pointers.
    ASSERT_TRUE(copy.spark && copy.children[1]);
    EXPECT_EQ(copy.spark->brightness, 0.5f);
    EXPECT_EQ(copy.children[0], nullptr);
    EXPECT_EQ(copy.children[1]->brightness, 0.75f);
    // Heap took this array from malloc. The sparks are left to Policy::made on the next line.
    std::free(copy.keys);
    Policy::made.clear();
    DataAccessFactory<Base>::ResetForTest();
}

TEST(DataAccess, StreamsCantReachBeyondAMember)
{
    const DataAccessFactoryReg<Base, Other> others("Other");
    others.Register();
    const uint32_t key = Dictionary::Instance().GetKey("Other").GetValue();
    Smoke smoke;
    RamStream bytes;
    fs::ByteStreamAdapterExt stream(bytes);
    stream.adapter().WriteU32(4); // two children too many, and all of a class that can't be one
    for (int i = 0; i < 4; ++i)
    {
        stream.adapter().WriteU32(key);
    }
    bytes.SetPosition(0);
    DataAccessWPointerArrayImp<Smoke, Spark*, Base, Policy> children("Children",
                                                                     MemberOffset(smoke, smoke.children), 2);
    // Reading succeeds and uses up all 20 bytes, the count and four keys, though there are only
    // two slots. What follows in a stream would thus still be found at its place.
    EXPECT_TRUE(children.Read(smoke, stream));
    EXPECT_EQ(bytes.GetPosition(), bytes.GetLength());
    // The factory did create objects of class Other, but none is a Spark, so the slots stay null.
    // The objects belong to Policy::made.
    EXPECT_TRUE(!smoke.children[0] && !smoke.children[1]);
    Policy::made.clear();

    DataAccessArrayImp<Smoke, Heap> keys("Keys", MemberOffset(smoke, smoke.keys), 4,
                                         MemberOffset(smoke, smoke.keyCount));
    float old = 1;
    smoke.keys = &old;
    smoke.keyCount = 1;
    // So many floats are far above the limit of Heap. The count must stay at 1 after the failure,
    // as it still describes the old array.
    EXPECT_EQ(keys.Resize(smoke, 0xFFFFFFFF), nullptr); // no memory
    EXPECT_EQ(smoke.keyCount, 1u);
    // Zero elements change the count alone. The old pointer stays, and here it points to the
    // stack, so it must not be released either.
    keys.Resize(smoke, 0);
    EXPECT_EQ(smoke.keyCount, 0u);
    EXPECT_EQ(smoke.keys, &old);

    const int outside = 0;
    // The offset is taken from a variable that is no part of smoke. Access through it has to do
    // nothing, so value keeps its 5.
    DataAccessBasic<Smoke> lost("Lost", MemberOffset(smoke, outside), DataAccessBasic<Smoke>::Int32);
    int32_t value = 5;
    lost.SetInt(smoke, 1);
    lost.GetInt(smoke, value);
    EXPECT_EQ(value, 5);
    DataAccessBasic<Smoke> flag("Loop", MemberOffset(smoke, smoke.loops), DataAccessBasic<Smoke>::Bool);
    flag.SetFloat(smoke, 1e30f); // four bytes don't go into one
    EXPECT_FALSE(smoke.loops);
    DataAccessFactory<Base>::ResetForTest();
}

// A list serves the versions up to its tag: the smallest tag that isn't below the version wins,
// and a version above all tags gets the highest. With tags 5 and 1, version 2 gets 5, version 0
// gets 1 and version 7 gets 5.
TEST(DataAccess, TheListOfAVersion)
{
    DataAccessList<Smoke> list;
    list.versions.push_back({1, {}});
    for (uint32_t version : {0, 1, 7})
    {
        EXPECT_EQ(list.Get(version).tag, 1u);
    }
    // Put at the front, so that the tags run from the newest to the oldest.
    list.versions.insert(list.versions.begin(), {5, {}});
    const std::pair<uint32_t, uint32_t> expected[] = {{0, 1}, {1, 1}, {2, 5}, {5, 5}, {7, 5}};
    for (const auto& [version, tag] : expected)
    {
        EXPECT_EQ(list.Get(version).tag, tag) << version;
    }
}
