#include "renderanim/anim/AnimPools.h"

namespace ra
{
MemPoolHandle GetAnimStaticPool()
{
    static const MemPoolHandle pool = MemPoolShared("AnimStatic");
    return pool;
}

MemPoolHandle GetAnimDynamicPool()
{
    static const MemPoolHandle pool = MemPoolShared("AnimDynamic");
    return pool;
}

void* AllocateFromPool(MemPoolHandle pool, size_t bytes)
{
    void* block = MemPoolAlloc(pool, bytes);
    if (!block)
    {
        throw std::bad_alloc();
    }
    return block;
}
}
