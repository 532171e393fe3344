#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/core/FileAccessor.h"
#include "net/core/Memory.h"

namespace Net
{

/// What the network remembers between two runs: blocks of bytes that only their writers understand, in one
/// file for each store. Main thread.
class Datastore : public NetworkMemoryPool
{
public:
    enum class Store
    {
        Logins, // "login_cache.bin"
        Global, // "global_cache.bin"
        Pings   // "ping_cache.bin"
    };

    /// Key and kind together name a block within its store.
    struct Block
    {
        uint64_t key = 0;
        uint32_t kind = 0; // four letters, as dbChannel makes them
        uint32_t version = 0;
        ByteVector bytes;

        bool Write(ByteWriter& writer) const;
        bool Read(ByteReader& reader);
    };

    /// Reads the files. Of a damaged one the blocks before the damage remain.
    explicit Datastore(std::unique_ptr<FileAccessor> files);

    /// Replaces the files of all stores that have blocks. False when one of them could not be written; it is
    /// then still the old one.
    bool Save() const;
    /// Saves for the last time.
    void Uninitialize();

    /// Replaces the block of this key and kind, or adds one.
    void PutBlock(Store store, Block block);
    /// Null when there is none. Valid until the next PutBlock.
    const Block* GetBlock(Store store, uint64_t key, uint32_t kind) const;
    /// In the order in which they were added.
    std::span<const Block> GetBlocks(Store store) const { return mStores[size_t(store)]; }

private:
    std::unique_ptr<FileAccessor> mFiles;
    std::array<std::vector<Block>, 3> mStores;
};

}
