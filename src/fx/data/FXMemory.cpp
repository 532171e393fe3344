#include "fx/data/FXMemory.h"

#include <atomic>
#include <memory>
#include <mutex>

#include "fx/data/FXHandle.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/pool/MemPool.h"

namespace
{
constexpr uint16_t LiveGuard = 222, FreeGuard = 220;

struct alignas(8) Block
{
    union
    {
        unsigned char object[FXMemory::ObjectSize];
        Block* nextFree;
    };
    std::atomic<uint16_t> guard, serial; // handles are tested without the lock
};

struct BlockPool
{
    MemoryPoolObj memory{"FXObject"};
    Block* firstFree = nullptr;
    uint32_t live = 0;
};

std::mutex poolMutex;
std::unique_ptr<BlockPool> blockPool;

MemPoolHandle GetTypeMemory()
{
    constexpr int region = 1;
    static const MemPoolHandle pool = MemPoolShared("FXTypeMemory", region, 1 << 20, true);
    return pool;
}
}

void* FXAllocator::Allocate(size_t bytes)
{
    return MemPoolAlloc(GetTypeMemory(), bytes);
}

void FXAllocator::Clear()
{
    MemPoolClear(GetTypeMemory());
}

void FXMemory::Create(uint32_t capacity)
{
    const std::lock_guard lock(poolMutex);
    Assert(!blockPool);
    blockPool = std::make_unique<BlockPool>();
    auto* blocks = static_cast<Block*>(blockPool->memory.Allocate(capacity * sizeof(Block)));
    for (uint32_t i = blocks ? capacity : 0; i-- > 0;)
    {
        blocks[i].guard = FreeGuard;
        blocks[i].serial = 0;
        blocks[i].nextFree = std::exchange(blockPool->firstFree, &blocks[i]);
    }
}

void FXMemory::Destroy()
{
    const std::lock_guard lock(poolMutex);
    Assert(!blockPool || blockPool->live == 0);
    blockPool.reset();
}

void* FXMemory::Alloc()
{
    const std::lock_guard lock(poolMutex);
    if (!blockPool || blockPool->live >= MostBlocks)
    {
        return nullptr;
    }
    Block* block = blockPool->firstFree;
    if (block)
    {
        blockPool->firstFree = block->nextFree;
    }
    else
    {
        block = static_cast<Block*>(blockPool->memory.Allocate(sizeof(Block)));
        if (!block)
        {
            return nullptr;
        }
        block->serial = 0;
    }
    ++block->serial;
    block->guard = LiveGuard;
    ++blockPool->live;
    return block;
}

void FXMemory::Free(void* memory)
{
    const std::lock_guard lock(poolMutex);
    auto* block = static_cast<Block*>(memory);
    Assert(blockPool && block->guard == LiveGuard);
    block->guard = FreeGuard;
    block->nextFree = std::exchange(blockPool->firstFree, block);
    --blockPool->live;
}

FXHandle FXMemory::MakeHandle(FXObject* object)
{
    const std::lock_guard lock(poolMutex);
    const auto* block = reinterpret_cast<const Block*>(object);
    return {object, block->guard, block->serial};
}

bool FXMemory::IsHandleValid(const FXHandle& handle)
{
    if (handle.IsNullHandle())
    {
        return false;
    }
    if (handle.guard != LiveGuard)
    {
        dbFatal(__FILE__, __LINE__, "FX -- Memory corruption in handle");
    }
    const auto* block = reinterpret_cast<const Block*>(handle.object);
    return blockPool && block->guard == LiveGuard && block->serial == handle.serial;
}
