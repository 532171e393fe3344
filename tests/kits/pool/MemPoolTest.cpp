#include "kits/pool/MemPool.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/pool/MemStats.h"

namespace
{

/// Allocates before main and frees after it.
struct EarlyUser
{
    EarlyUser() : block(MemPoolAlloc(MemPoolShared("Early"), 100)) {}
    ~EarlyUser() { MemPoolFree(block); }
    void* block;
} gEarlyUser;

uint32_t BytesInUse(MemPoolHandle pool)
{
    uint32_t inUse, max;
    MemPoolSize(pool, inUse, max);
    return inUse;
}

}

TEST(MemPool, CountsWhatManyThreadsTakeAndGiveBack)
{
    MemoryPoolObj general("general"), region("region", 1);
    std::vector<std::thread> threads;
    for (int number = 0; number < 8; ++number)
    {
        threads.emplace_back([&, number] {
            std::vector<unsigned char*> blocks;
            for (int i = 0; i < 2000; ++i)
            {
                const size_t size = i % 60;
                auto* block = static_cast<unsigned char*>(MemPoolAlloc(i % 2 ? general : region, size));
                ASSERT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
                std::memset(block, number, size);
                blocks.push_back(block);
            }
            for (int i = 0; i < 2000; ++i)
            {
                for (int at = 0; at < i % 60; ++at)
                {
                    ASSERT_EQ(blocks[i][at], number);
                }
                MemPoolFree(blocks[i]);
            }
        });
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    EXPECT_EQ(BytesInUse(general), 0u);
    EXPECT_EQ(BytesInUse(region), 0u);
}

TEST(MemPool, RemembersItsMaximum)
{
    MemStatsSummary before, during, after;
    MemStatsRetrieveSummary(before);
    {
        MemoryPoolObj pool("maximum");
        void* const block = pool.Allocate(1000);
        pool.Allocate(500);
        pool.Free(block);
        pool.Allocate(200);
        uint32_t inUse, max;
        MemPoolSize(pool, inUse, max);
        EXPECT_EQ(inUse, 700u);
        EXPECT_EQ(max, 1500u);
        MemStatsRetrieveSummary(during);
    }
    MemStatsRetrieveSummary(after);
    EXPECT_EQ(during.sizeCurrent, before.sizeCurrent + 700);
    EXPECT_EQ(during.countCurrent, before.countCurrent + 2);
    EXPECT_EQ(after.sizeCurrent, before.sizeCurrent);
    EXPECT_GE(after.sizeMax, before.sizeCurrent + 1500);
}

TEST(MemPool, RegionStartsOverAfterClear)
{
    MemoryPoolObj region("rounds", 1, 16384, true);
    void* first = nullptr;
    for (int round = 0; round < 5; ++round)
    {
        for (int i = 0; i < 10000; ++i)
        {
            void* const block = region.Allocate(40);
            ASSERT_NE(block, nullptr);
            if (i == 0 && round >= 3) // by then one chunk holds a whole round
            {
                EXPECT_EQ(block, first) << "the memory of the last round is used again";
            }
            if (i == 0)
            {
                first = block;
            }
        }
        EXPECT_EQ(BytesInUse(region), 400000u);
        MemPoolClear(region);
        EXPECT_EQ(BytesInUse(region), 0u);
    }
}

TEST(MemPool, RefusesForeignBlocksAndAbsurdSizes)
{
    Fault::TestLog log;
    MemoryPoolObj one("one"), two("two"), region("region", 1);
    void* const block = one.Allocate(8);
    EXPECT_THROW(two.Free(block), dbFatalError);
    EXPECT_TRUE(log.Contains("does not belong to pool two"));
    one.Free(block);
    void* const carved = region.Allocate(8);
    MemPoolFree(carved);
    EXPECT_THROW(MemPoolFree(carved), dbFatalError) << "freed twice";
    EXPECT_EQ(one.Allocate(~size_t(0)), nullptr);
    MemPoolFree(nullptr);
    MemPoolFree(one, nullptr);
}

TEST(MemPool, SharedOnesStay)
{
    void* const block = MemPoolAlloc(MemPoolShared("shared"), 8);
    MemPoolDestroy(MemPoolShared("shared"));
    EXPECT_EQ(BytesInUse(MemPoolShared("shared")), 8u);
    MemPoolFree(block);
}

TEST(MemPool, FindsDamage)
{
    Fault::TestLog log;
    MemoryPoolObj pool("damaged", 1);
    auto* const lower = static_cast<char*>(pool.Allocate(16));
    pool.Allocate(16);
    EXPECT_TRUE(MemPoolValidate(pool));
    char saved[8];
    std::memcpy(saved, lower + 16, 8);
    std::memset(lower, 'x', 24); // eight bytes too many
    EXPECT_FALSE(MemPoolValidate(pool));
    EXPECT_EQ(log.Count(dbChannel("MEM")), 1);
    std::memcpy(lower + 16, saved, 8);
}

TEST(MemPool, WritesMapAndDump)
{
    const auto folder = std::filesystem::temp_directory_path() / ("pool-test-" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    MemoryPoolObj pool("listed pool");
    pool.Allocate(77);
    EXPECT_TRUE(MemVMMap(folder.string()));
    EXPECT_TRUE(MemVMDumpPool((folder / "dump.csv").string(), "listed pool"));
    EXPECT_FALSE(MemVMDumpPool((folder / "none.csv").string(), "no such pool"));
    const auto read = [&](const char* name) {
        std::ifstream file(folder / name);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    EXPECT_NE(read("memmap.txt").find("listed pool"), std::string::npos);
    EXPECT_TRUE(read("dump.csv").ends_with(",77\n"));
    std::filesystem::remove_all(folder);
}
