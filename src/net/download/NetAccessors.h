#pragma once

#include <string_view>

#include "kits/pool/MemPool.h"
#include "net/core/FileAccessor.h"
#include "net/core/MemoryAccessor.h"

/// The files that lie directly in the folder of an alias.
class NetFileAccessor final : public Net::StandardFileAccessor
{
public:
    /// `root`: the alias without its colon.
    explicit NetFileAccessor(const std::string& root) : StandardFileAccessor(root + ":") {}

    /// Names come from the online service. A plain one can't leave the folder or break out of quotes.
    static bool IsPlainName(std::string_view name);

    /// Refuses a name that isn't plain.
    bool Open(const std::string& name, Mode mode) override;
    bool Delete() override;
    /// Also true when the system can't tell.
    bool IsSpaceAvailable(int64_t bytes) const override;
};

/// Puts the network's objects into a pool, which the memory statistics show by its name.
class NetMemoryAccessor final : public Net::MemoryAccessor
{
public:
    explicit NetMemoryAccessor(MemPoolHandle pool) : mPool(pool) {}

    void* Alloc(size_t size) override { return MemPoolAlloc(mPool, size); }
    void Free(void* block) override { MemPoolFree(mPool, block); }

private:
    MemPoolHandle mPool;
};
