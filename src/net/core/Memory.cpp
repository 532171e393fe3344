#include "net/core/Memory.h"

#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <new>

#include "net/core/MemoryAccessor.h"

namespace Net
{

namespace
{

class Allocator
{
public:
    void SetAccessor(std::unique_ptr<MemoryAccessor> accessor)
    {
        const std::scoped_lock lock(mMutex);
        mAccessor = accessor ? std::move(accessor) : std::make_unique<StandardMemoryAccessor>();
    }

    void* Alloc(size_t size)
    {
        if (size == 0 || size > SIZE_MAX - sizeof(Header))
        {
            return nullptr;
        }
        const std::scoped_lock lock(mMutex);
        void* memory = mAccessor->Alloc(sizeof(Header) + size);
        if (!memory)
        {
            return nullptr;
        }
        ++mCount;
        return new (memory) Header{mAccessor} + 1;
    }

    void Free(void* block)
    {
        if (!block)
        {
            return;
        }
        const std::scoped_lock lock(mMutex);
        Header* header = static_cast<Header*>(block) - 1;
        const std::shared_ptr<MemoryAccessor> origin = std::move(header->origin);
        header->~Header();
        origin->Free(header);
        --mCount;
    }

    int GetCount()
    {
        const std::scoped_lock lock(mMutex);
        return mCount;
    }

private:
    /// Before each block. The service layer is made before the manager installs the accessors, and the online
    /// kit keeps blocks beyond the manager's end.
    struct alignas(std::max_align_t) Header
    {
        std::shared_ptr<MemoryAccessor> origin;
    };

    std::mutex mMutex;
    std::shared_ptr<MemoryAccessor> mAccessor = std::make_shared<StandardMemoryAccessor>();
    int mCount = 0;
};

// Static objects may still need them while the program ends.

Allocator& ServiceAllocator()
{
    static auto& allocator = *new Allocator;
    return allocator;
}

Allocator& SessionAllocator()
{
    static auto& allocator = *new Allocator;
    return allocator;
}

void* AllocateObject(Allocator& allocator, size_t size)
{
    if (void* block = allocator.Alloc(size ? size : 1))
    {
        return block;
    }
    throw std::bad_alloc();
}

}

void* StandardMemoryAccessor::Alloc(size_t size)
{
    return std::malloc(size);
}

void StandardMemoryAccessor::Free(void* block)
{
    std::free(block);
}

void SetServiceMemoryAccessor(std::unique_ptr<MemoryAccessor> accessor)
{
    ServiceAllocator().SetAccessor(std::move(accessor));
}

void SetSessionMemoryAccessor(std::unique_ptr<MemoryAccessor> accessor)
{
    SessionAllocator().SetAccessor(std::move(accessor));
}

void* Alloc(size_t size)
{
    return ServiceAllocator().Alloc(size);
}

void Free(void* block)
{
    ServiceAllocator().Free(block);
}

int GetAllocationCount()
{
    return ServiceAllocator().GetCount();
}

int GetSessionAllocationCount()
{
    return SessionAllocator().GetCount();
}

void* NetworkMemoryPool::operator new(size_t size)
{
    return AllocateObject(ServiceAllocator(), size);
}

void NetworkMemoryPool::operator delete(void* block)
{
    Free(block);
}

void* SessionMemoryPool::operator new(size_t size)
{
    return AllocateObject(SessionAllocator(), size);
}

void SessionMemoryPool::operator delete(void* block)
{
    SessionAllocator().Free(block);
}

}
