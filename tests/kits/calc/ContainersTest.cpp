/*
 * Checks two containers: a list that hands out handles to its records, and an array that keeps its
 * first elements inside itself. The handle tests count living Lamps through a shared int, so an
 * object destroyed twice or not at all shows up. The array tests watch capacity and addresses to
 * see when it moves its elements.
 */
#include "kits/calc/HandleList.h"
#include "kits/calc/SmallArray.h"

#include "kits/fault/TestLog.h"

#include <cstring>
#include <gtest/gtest.h>

namespace
{
struct Lamp
{
    Lamp(int id, int& alive) : id(id), alive(alive) { ++alive; }
    ~Lamp() { --alive; }

    int id;
    int& alive;
};
using Lamps = HandleList<Lamp>;
}

TEST(HandleList, TellsOldHandlesFromNew)
{
    int alive = 0;
    Lamps lamps;
    // The arguments after the handle's type go on to Lamp's constructor, and alive has to outlive
    // the list.
    const Lamps::Handle first = lamps.Allocate(1, alive);
    EXPECT_EQ(lamps.Get(first)->id, 1);
    EXPECT_TRUE(lamps.Release(first));
    EXPECT_FALSE(lamps.IsValidHandle(first));
    EXPECT_FALSE(lamps.Release(first));

    const Lamps::Handle second = lamps.Allocate(2, alive);
    EXPECT_EQ(lamps.GetCreatedCount(), 1u); // the same record
    // Old and new handle mean the same record, so the record alone cannot tell them apart; the
    // first has to stay dead after the reuse.
    EXPECT_FALSE(lamps.IsValidHandle(first));
    EXPECT_EQ(lamps.Get(first), nullptr);
    EXPECT_EQ(lamps.Get(second)->id, 2);

    EXPECT_FALSE(lamps.IsValidHandle({}));
    EXPECT_FALSE(lamps.Release({}));
}

TEST(HandleList, WalksTheNewestFirst)
{
    int alive = 0;
    {
        Lamps lamps;
        std::vector<Lamps::Handle> handles;
        for (int i = 0; i < 5; ++i)
        {
            handles.push_back(lamps.Allocate(i, alive));
        }
        lamps.Release(handles[2]);
        std::string seen;
        lamps.ForEach([&](Lamp& lamp) {
            seen += std::to_string(lamp.id);
            // The callback releases the very record it is given, and the walk still has to find
            // the next one.
            lamps.Release(handles[lamp.id]);
        });
        EXPECT_EQ(seen, "4310");
        EXPECT_EQ(alive, 0);

        const Lamps::Handle last = lamps.Allocate(9, alive);
        lamps.Allocate(8, alive);
        lamps.Clear();
        EXPECT_FALSE(lamps.IsValidHandle(last));
        EXPECT_EQ(lamps.GetLiveCount(), 0u);
        // Clear destroys the objects but keeps the five records for later use.
        EXPECT_EQ(lamps.GetCreatedCount(), 5u);
        // Left alive on purpose: the list's destructor has to destroy it.
        lamps.Allocate(7, alive);
    }
    EXPECT_EQ(alive, 0);
}

TEST(HandleList, StopsAtAHandleThatIsNone)
{
    Fault::TestLog log;
    int alive = 0;
    Lamps lamps;
    Lamps::Handle handle = lamps.Allocate(1, alive);
    // A stale or empty handle gives false, but one filled with foreign bytes counts as corruption
    // and throws.
    std::memset(static_cast<void*>(&handle), 0x55, sizeof(handle));
    EXPECT_THROW(lamps.IsValidHandle(handle), dbFatalError);
    EXPECT_TRUE(log.Contains("HandleList -- Memory corruption in handle"));
}

TEST(SmallArray, InsertsAndGrowsByPowersOfTwo)
{
    SmallArray<int, 8> array;
    for (int i = 0; i < 8; ++i)
    {
        array.PushBack(i);
    }
    const int* const inlined = array.begin();
    EXPECT_EQ(array.GetCapacity(), 8u);
    // The ninth element no longer fits inside, so all move to a new block while the position
    // passed in still refers to the old one. The returned pointer is the one to go on with.
    const int* const inserted = array.Insert(array.begin(), 100);
    EXPECT_EQ(inserted, array.begin());
    EXPECT_EQ(array.GetCapacity(), 16u);
    EXPECT_NE(array.begin(), inlined);
    EXPECT_EQ(*array.Insert(array.begin() + 3, 200), 200);
    EXPECT_EQ(std::vector<int>(array.begin(), array.end()),
              (std::vector<int>{100, 0, 1, 200, 2, 3, 4, 5, 6, 7}));

    const SmallArray<int, 8> copy = array;
    array[0] = 5;
    EXPECT_EQ(copy[0], 100);
    EXPECT_EQ(copy.GetSize(), 10u);
}

TEST(SmallArray, GrowsByItsRule)
{
    SmallArray<int, 4> doubling;
    doubling.Reserve(5);
    EXPECT_EQ(doubling.GetCapacity(), 8u);
    SmallArray<float, 4, ArrayGrowth::Exact> exact;
    exact.Resize(3, 1.5f);
    // The value fills the new elements only; the first three keep 1.5.
    exact.Resize(5, 2.5f);
    EXPECT_EQ(exact.GetCapacity(), 5u);
    EXPECT_EQ(std::vector<float>(exact.begin(), exact.end()),
              (std::vector<float>{1.5f, 1.5f, 1.5f, 2.5f, 2.5f}));
    // Shrinking lowers the size and keeps the memory.
    exact.Resize(1);
    EXPECT_EQ(exact.GetSize(), 1u);
    EXPECT_EQ(exact.GetCapacity(), 5u);
}
