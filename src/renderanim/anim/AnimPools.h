#pragma once

#include <cstddef>
#include <new>

#include "kits/pool/MemPool.h"

/// The memory of the animation code, counted apart. Any thread.
namespace ra
{
/// What lives as long as a model: skeletons, bones, animations, channel maps.
MemPoolHandle GetAnimStaticPool();

/// What comes and goes while objects move.
MemPoolHandle GetAnimDynamicPool();

using PoolGetter = MemPoolHandle (*)();

/// Throws std::bad_alloc where the pool has nothing.
void* AllocateFromPool(MemPoolHandle pool, size_t bytes);

/// A base for classes whose objects lie in a pool.
template<PoolGetter GetPool> struct PoolObject
{
    static void* operator new(size_t bytes) { return AllocateFromPool(GetPool(), bytes); }
    static void operator delete(void* block) { MemPoolFree(GetPool(), block); }
};

/// The same for the storage of containers.
template<class T, PoolGetter GetPool> struct PoolAllocator
{
    using value_type = T;
    template<class U> struct rebind
    {
        using other = PoolAllocator<U, GetPool>;
    };

    PoolAllocator() = default;
    template<class U> PoolAllocator(const PoolAllocator<U, GetPool>&) {}

    T* allocate(size_t count) { return static_cast<T*>(AllocateFromPool(GetPool(), count * sizeof(T))); }
    void deallocate(T* block, size_t) { MemPoolFree(GetPool(), block); }
    bool operator==(const PoolAllocator&) const = default;
};
}
