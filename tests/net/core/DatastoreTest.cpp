/*
 * Runs a Datastore on real files in a temporary folder. Blocks go in with PutBlock, Save writes
 * them, and a second Datastore over the same folder reads them back. The fixture's helpers reach
 * login_cache.bin without the store, so the layout itself is checked: a count of four bytes, then
 * the blocks.
 */
#include "net/core/Datastore.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "kits/fault/TestLog.h"

using namespace Net;

struct DatastoreTest : testing::Test
{
    Fault::TestLog log;
    std::string folder = testing::TempDir() + "datastore" + std::to_string(getpid()) + "/";

    DatastoreTest() { std::filesystem::create_directories(folder); }
    ~DatastoreTest() override { std::filesystem::remove_all(folder); }

    auto Files() const { return std::make_unique<StandardFileAccessor>(folder); }

    void WriteFile(const std::string& bytes)
    {
        // The stream is a temporary and closes at the end of the statement, so the bytes are in
        // the file before a Datastore opens it.
        std::ofstream(folder + "login_cache.bin", std::ios::binary) << bytes;
    }
    std::string ReadFile()
    {
        std::ifstream file(folder + "login_cache.bin", std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

using namespace std::string_literals;

// key 0x102, kind "Acct", version 6, content "hi"
static const std::string OneBlock = "\x02\x01\0\0\0\0\0\0tccA\x06\0\0\0\x02\0\0\0hi"s;
static const uint32_t Acct = 0x41636374;

TEST_F(DatastoreTest, KeepsBlocksBetweenRuns)
{
    {
        Datastore store(Files());
        store.PutBlock(Datastore::Store::Logins, {0x102, Acct, 5, {1, 2, 3}});
        // Same key and kind as the block before, so it takes that block's place and the file holds
        // a count of 1.
        store.PutBlock(Datastore::Store::Logins, {0x102, Acct, 6, {'h', 'i'}});
        EXPECT_TRUE(store.Save());
    }
    EXPECT_EQ(ReadFile(), "\x01\0\0\0"s + OneBlock);
    EXPECT_FALSE(std::filesystem::exists(folder + "ping_cache.bin"));

    Datastore store(Files());
    const Datastore::Block* block = store.GetBlock(Datastore::Store::Logins, 0x102, Acct);
    ASSERT_TRUE(block);
    EXPECT_EQ(block->version, 6u);
    EXPECT_EQ(block->bytes, (ByteVector{'h', 'i'}));
    EXPECT_FALSE(store.GetBlock(Datastore::Store::Pings, 0x102, Acct));
}

TEST_F(DatastoreTest, KeepsTheWholeBlocksOfADamagedFile)
{
    // Reading stops at the first block that is not whole and keeps those before it. OneBlock has
    // 22 bytes, so 21 of them lack the last byte of content. Equal keys are not merged on reading,
    // hence 2.
    const struct
    {
        std::string file;
        size_t blocks;
    } cases[] = {
        {"", 0},
        {"\x01\0"s, 0},
        {"\x03\0\0\0"s + OneBlock + OneBlock, 2},
        {"\x02\0\0\0"s + OneBlock + OneBlock.substr(0, 21), 1},
        {"\x01\0\0\0\0\0\0\0\0\0\0\0tccA\x06\0\0\0\xff\xff\xff\xffhi"s, 0}, // a length beyond the end
        {"\0\0\x01\0"s + OneBlock, 0},                                      // 65536 blocks
    };
    for (const auto& one : cases)
    {
        WriteFile(one.file);
        EXPECT_EQ(Datastore(Files()).GetBlocks(Datastore::Store::Logins).size(), one.blocks);
    }
}

TEST_F(DatastoreTest, TellsWhenAFileCannotBeWritten)
{
    // A folder with something in it occupies the name of the file, so the file cannot be opened
    // for writing.
    std::filesystem::create_directories(folder + "ping_cache.bin/in the way");
    Datastore store(Files());
    store.PutBlock(Datastore::Store::Logins, {0x102, Acct, 6, {'h', 'i'}});
    store.PutBlock(Datastore::Store::Pings, {1, 1, 1, {}});
    EXPECT_FALSE(store.Save());
    // The store that could be written is on the disk although Save has reported a failure.
    EXPECT_EQ(ReadFile(), "\x01\0\0\0"s + OneBlock);
}
