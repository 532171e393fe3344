#include "net/core/Memory.h"

#include <new>

#include "kits/pool/MemPool.h"

namespace Net
{

static void* AllocateFrom(MemPoolHandle pool, std::size_t size)
{
    if (void* block = MemPoolAlloc(pool, size))
    {
        return block;
    }
    throw std::bad_alloc();
}

void* NetworkMemoryPool::operator new(std::size_t size)
{
    static const MemPoolHandle pool = MemPoolShared("NetServicePool");
    return AllocateFrom(pool, size);
}

void NetworkMemoryPool::operator delete(void* block)
{
    MemPoolFree(block);
}

void* SessionMemoryPool::operator new(std::size_t size)
{
    static const MemPoolHandle pool = MemPoolShared("NetSessionPool");
    return AllocateFrom(pool, size);
}

void SessionMemoryPool::operator delete(void* block)
{
    MemPoolFree(block);
}

}
