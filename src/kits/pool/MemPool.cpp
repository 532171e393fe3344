#include "kits/pool/MemPool.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <system_error>
#include <vector>

#include <malloc.h>

#include "kits/fault/Fault.h"
#include "kits/pool/MemStats.h"

namespace
{

constexpr size_t MaxBlockSize = size_t(1) << 40;
constexpr size_t FirstChunkSize = 4096;
constexpr size_t MaxChunkSize = size_t(64) << 20; // chunks stop doubling here

/// Stands before each block. What runs over the end of the block below hits `previous` first, what runs over
/// the own start hits `sizeAndSeal`.
struct Head
{
    Head* previous;
    Head* next;
    MemPool* pool;
    uint64_t sizeAndSeal; // the seal, 16 bits of pool and address, tells a head from other memory

    size_t Size() const { return sizeAndSeal & 0xFFFF'FFFF'FFFF; }
    uint64_t Seal() const
    {
        const auto bits = reinterpret_cast<uintptr_t>(pool) ^ reinterpret_cast<uintptr_t>(this) * 31;
        return (bits >> 4 ^ bits >> 20) << 48 ^ uint64_t(0x5A5A) << 48;
    }
    bool IsSealed() const { return pool && sizeAndSeal >> 48 == Seal() >> 48; }
};
static_assert(sizeof(Head) == 32);

Head* HeadOf(void* block)
{
    return static_cast<Head*>(block) - 1;
}

/// A number with its highest value so far.
class Gauge
{
public:
    void Add(uint64_t amount)
    {
        const uint64_t now = mNow.fetch_add(amount, std::memory_order_relaxed) + amount;
        uint64_t max = mMax.load(std::memory_order_relaxed);
        while (max < now && !mMax.compare_exchange_weak(max, now, std::memory_order_relaxed))
        {
        }
    }
    void Subtract(uint64_t amount) { mNow.fetch_sub(amount, std::memory_order_relaxed); }

    uint32_t Now() const { return Saturate(mNow.load(std::memory_order_relaxed)); }
    uint32_t Max() const { return Saturate(mMax.load(std::memory_order_relaxed)); }

private:
    static uint32_t Saturate(uint64_t value) { return uint32_t(std::min<uint64_t>(value, UINT32_MAX)); }

    std::atomic<uint64_t> mNow = 0;
    std::atomic<uint64_t> mMax = 0;
};

/// All pools. Never destroyed: static objects use pools in their destructors.
struct Registry
{
    std::mutex mutex;
    std::vector<MemPool*> pools; // in order of creation
    Gauge bytes;
    Gauge blocks;
};

Registry& TheRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

struct FreeMemory
{
    void operator()(void* memory) const { std::free(memory); }
};

struct Chunk
{
    std::unique_ptr<char, FreeMemory> memory;
    size_t size;
};

}

class MemPool
{
public:
    MemPool(std::string_view name, int type, size_t bytes, bool isShared)
        : mName(name), mIsRegion(type == 1), mIsShared(isShared), mReserve(bytes)
    {}

    ~MemPool() { Clear(); }

    const std::string& Name() const { return mName; }
    bool IsRegion() const { return mIsRegion; }
    bool IsShared() const { return mIsShared; }
    const Gauge& Bytes() const { return mBytes; }
    const Gauge& Blocks() const { return mBlocks; }

    void* Alloc(size_t bytes)
    {
        if (bytes > MaxBlockSize)
        {
            return nullptr;
        }
        const std::lock_guard lock(mMutex);
        void* const memory = mIsRegion ? Carve(sizeof(Head) + bytes) : std::malloc(sizeof(Head) + bytes);
        if (!memory)
        {
            return nullptr;
        }
        Head* const head = static_cast<Head*>(memory);
        *head = {nullptr, mFirst, this, 0};
        head->sizeAndSeal = head->Seal() | bytes;
        if (mFirst)
        {
            mFirst->previous = head;
        }
        mFirst = head;
        Count(bytes);
        return head + 1;
    }

    void Free(Head* head)
    {
        const std::lock_guard lock(mMutex);
        Uncount(head->Size(), 1);
        (head->previous ? head->previous->next : mFirst) = head->next;
        if (head->next)
        {
            head->next->previous = head->previous;
        }
        head->pool = nullptr; // a second free of the same block is noticed
        if (!mIsRegion)
        {
            std::free(head);
        }
    }

    void Clear()
    {
        const std::lock_guard lock(mMutex);
        uint64_t bytes = 0;
        uint64_t blocks = 0;
        for (Head* head = mFirst; head;)
        {
            Head* const next = head->next;
            bytes += head->Size();
            ++blocks;
            if (!mIsRegion)
            {
                std::free(head);
            }
            head = next;
        }
        mFirst = nullptr;
        Uncount(bytes, blocks);
        if (mChunks.size() > 1)
        {
            mChunks.erase(mChunks.begin(), mChunks.end() - 1); // the last one is the largest
        }
        mChunkUsed = 0;
    }

    /// Calls visit(head) for each block; false at the first damaged head.
    template<class F> bool Walk(F&& visit)
    {
        const std::lock_guard lock(mMutex);
        const Head* previous = nullptr;
        for (const Head* head = mFirst; head; head = head->next)
        {
            if (head->previous != previous || head->pool != this || !head->IsSealed())
            {
                return false;
            }
            visit(*head);
            previous = head;
        }
        return true;
    }

private:
    void* Carve(size_t bytes)
    {
        bytes = (bytes + 15) & ~size_t(15);
        if (mChunks.empty() || mChunks.back().size - mChunkUsed < bytes)
        {
            const size_t next = mChunks.empty() ? std::max(mReserve, FirstChunkSize)
                                                : std::min(mChunks.back().size * 2, MaxChunkSize);
            const size_t size = std::max({next, mChunks.empty() ? 0 : mChunks.back().size, bytes});
            char* const memory = static_cast<char*>(std::malloc(size));
            if (!memory)
            {
                return nullptr;
            }
            mChunks.push_back({std::unique_ptr<char, FreeMemory>(memory), size});
            mChunkUsed = 0;
        }
        mChunkUsed += bytes;
        return mChunks.back().memory.get() + mChunkUsed - bytes;
    }

    void Count(size_t bytes)
    {
        mBytes.Add(bytes);
        mBlocks.Add(1);
        TheRegistry().bytes.Add(bytes);
        TheRegistry().blocks.Add(1);
    }

    void Uncount(uint64_t bytes, uint64_t blocks)
    {
        mBytes.Subtract(bytes);
        mBlocks.Subtract(blocks);
        TheRegistry().bytes.Subtract(bytes);
        TheRegistry().blocks.Subtract(blocks);
    }

    const std::string mName;
    const bool mIsRegion;
    const bool mIsShared;
    const size_t mReserve;

    std::mutex mMutex;
    Head* mFirst = nullptr;
    std::vector<Chunk> mChunks;
    size_t mChunkUsed = 0; // of the last chunk
    Gauge mBytes;
    Gauge mBlocks;
};

namespace
{

struct FileCloser
{
    void operator()(std::FILE* file) const { std::fclose(file); }
};

bool WriteFile(const std::string& path, const std::string& text)
{
    const std::unique_ptr<std::FILE, FileCloser> file(std::fopen(path.c_str(), "wb"));
    return file && std::fwrite(text.data(), 1, text.size(), file.get()) == text.size() &&
           std::fflush(file.get()) == 0;
}

}

MemPoolHandle MemPoolCreate(std::string_view name, int type, size_t bytes, bool)
{
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    return registry.pools.emplace_back(new MemPool(name, type, bytes, false));
}

void MemPoolDestroy(MemPoolHandle pool)
{
    if (!pool || pool->IsShared())
    {
        return;
    }
    {
        Registry& registry = TheRegistry();
        const std::lock_guard lock(registry.mutex);
        std::erase(registry.pools, pool);
    }
    delete pool;
}

void MemPoolClear(MemPoolHandle pool)
{
    pool->Clear();
}

void* MemPoolAlloc(MemPoolHandle pool, size_t bytes)
{
    return pool->Alloc(bytes);
}

void MemPoolFree(MemPoolHandle pool, void* block)
{
    if (!block)
    {
        return;
    }
    Head* const head = HeadOf(block);
    if (!head->IsSealed() || head->pool != pool)
    {
        dbFatalfAux("PoolKit -- block %p does not belong to pool %s", block, pool->Name());
    }
    pool->Free(head);
}

void MemPoolFree(void* block)
{
    if (!block)
    {
        return;
    }
    Head* const head = HeadOf(block);
    if (!head->IsSealed())
    {
        dbFatalfAux("PoolKit -- block %p does not belong to pool %s", block, "of any name");
    }
    head->pool->Free(head);
}

MemPoolHandle MemPoolDefault()
{
    static const MemPoolHandle pool = MemPoolShared("Default");
    return pool;
}

MemPoolHandle MemPoolShared(std::string_view name, int type, size_t bytes, bool)
{
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    for (MemPool* pool : registry.pools)
    {
        if (pool->IsShared() && pool->Name() == name)
        {
            return pool;
        }
    }
    return registry.pools.emplace_back(new MemPool(name, type, bytes, true));
}

MemoryPoolObj::MemoryPoolObj(std::string_view name, int type, size_t bytes, bool flag)
    : mPool(MemPoolCreate(name, type, bytes, flag))
{}

MemoryPoolObj::~MemoryPoolObj()
{
    MemPoolDestroy(mPool);
}

void* MemoryPoolObj::Allocate(size_t bytes)
{
    return MemPoolAlloc(mPool, bytes);
}

void MemoryPoolObj::Free(void* block)
{
    MemPoolFree(mPool, block);
}

void MemStatsRetrieveSummary(MemStatsSummary& out)
{
    const Registry& registry = TheRegistry();
    out = {registry.bytes.Now(), registry.bytes.Max(), registry.blocks.Now(), registry.blocks.Max()};
}

void MemShrink()
{
    malloc_trim(0);
}

int MemPoolCount()
{
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    return int(registry.pools.size());
}

int MemPoolList(MemPoolHandle* out, int max)
{
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    const int count = std::clamp(max, 0, int(registry.pools.size()));
    std::copy_n(registry.pools.begin(), count, out);
    return count;
}

const char* MemPoolName(MemPoolHandle pool)
{
    return pool->Name().c_str();
}

void MemPoolSize(MemPoolHandle pool, uint32_t& inUse, uint32_t& max)
{
    inUse = pool->Bytes().Now();
    max = pool->Bytes().Max();
}

bool MemPoolValidate(MemPoolHandle pool)
{
    if (!pool->Walk([](const Head&) {}))
    {
        dbWarningfAux(dbChannel("MEM"), "Pool %s has a damaged block", pool->Name());
        return false;
    }
    return true;
}

bool MemVMMap(std::string_view realFile)
{
    std::filesystem::path path(realFile);
    std::error_code error;
    if (std::filesystem::is_directory(path, error))
    {
        path /= "memmap.txt";
    }
    std::string text;
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    for (const MemPool* pool : registry.pools)
    {
        Fault::Append(text, "%-32s %s %9u blocks %11u bytes %11u at most\n", pool->Name(),
                      pool->IsRegion() ? "region " : "general", pool->Blocks().Now(), pool->Bytes().Now(),
                      pool->Bytes().Max());
    }
    return WriteFile(path.string(), text);
}

bool MemVMDumpPool(std::string_view realFile, std::string_view poolName)
{
    Registry& registry = TheRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto found = std::find_if(registry.pools.begin(), registry.pools.end(),
                                    [&](const MemPool* pool) { return pool->Name() == poolName; });
    if (found == registry.pools.end())
    {
        return false;
    }
    std::string text;
    const bool isWhole =
        (*found)->Walk([&](const Head& head) { Fault::Append(text, "%p,%u\n", &head + 1, head.Size()); });
    return WriteFile(std::string(realFile), text) && isWhole;
}

void* MMAPIHook::ModuleFromAddress(const void*)
{
    return nullptr;
}

MMOverloads::MMOverloads(void*) {}
