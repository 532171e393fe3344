#pragma once

#include <cstddef>
#include <memory>

/// The network's two allocators, behind the base classes of Memory.h. Any thread.
namespace Net
{

/// Where an allocator takes its blocks from. It is called under the allocator's lock.
class MemoryAccessor
{
public:
    virtual ~MemoryAccessor() = default;

    /// Aligned for any type. Null when memory is out.
    virtual void* Alloc(size_t size) = 0;
    virtual void Free(void* block) = 0;
};

/// The C heap, which also serves while no accessor is installed.
class StandardMemoryAccessor final : public MemoryAccessor
{
public:
    void* Alloc(size_t size) override;
    void Free(void* block) override;
};

// Null removes the accessor. A block always goes back to where it came from: the accessor that is replaced is
// destroyed when the last of its blocks has been freed.
void SetServiceMemoryAccessor(std::unique_ptr<MemoryAccessor> accessor);
void SetSessionMemoryAccessor(std::unique_ptr<MemoryAccessor> accessor);

// For the online layer. 0 bytes give null, and null is harmless.
void* Alloc(size_t size);
void Free(void* block);

// Blocks that have not been freed.
int GetAllocationCount();
int GetSessionAllocationCount();

}
