#include "kits/physics/Kit.h"

#include <cstdlib>
#include <new>

#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
constexpr size_t Alignment = 16;

/// Stands in front of every block.
struct alignas(Alignment) BlockHeader
{
    void (*release)(void*);
};

void* AllocateFromHeap(size_t bytes, size_t alignment)
{
    return std::aligned_alloc(alignment, (bytes + alignment - 1) / alignment * alignment);
}

void* (*systemAllocate)(size_t, size_t) = &AllocateFromHeap;
void (*systemRelease)(void*) = &std::free;
MemoryManager* memoryManager = nullptr;
std::atomic<bool> isInitialized = false;
hkError* errorInstance = nullptr;
thread_local std::pair<void*, int> scratchArea;

void* AllocateBlock(size_t bytes)
{
    void* start = systemAllocate(sizeof(BlockHeader) + bytes, Alignment);
    return start ? new (start) BlockHeader{systemRelease} + 1 : nullptr;
}

void FreeBlock(void* block)
{
    if (block)
    {
        BlockHeader* header = static_cast<BlockHeader*>(block) - 1;
        header->release(header);
    }
}
}

void SetSystemMemory(void* (*allocate)(size_t, size_t), void (*release)(void*))
{
    systemAllocate = allocate;
    systemRelease = release;
}

void RouteBulletMemory()
{
    static std::once_flag once;
    std::call_once(once, [] { btAlignedAllocSetCustom(&AllocateBlock, &FreeBlock); });
}

MemoryManager* MemoryManager::Instance()
{
    return memoryManager;
}

void* MemoryManager::Allocate(int bytes, int)
{
    return bytes < 0 ? nullptr : AllocateBlock(size_t(bytes));
}

void MemoryManager::Free(void* block, int, int)
{
    ForgetPackfile(block);
    FreeBlock(block);
}

void Initialize(MemoryManager* memory, ReportFunction report)
{
    memoryManager = memory;
    hkError::SetInstance(new hkDefaultError(report));
    isInitialized = true;
}

void Shutdown()
{
    isInitialized = false;
    hkError::SetInstance(nullptr);
    memoryManager = nullptr;
}

bool IsInitialized()
{
    return isInitialized;
}

void SetScratchArea(void* area, int bytes)
{
    scratchArea = {area, bytes};
}

void Say(MessageKind kind, MessageId id, const std::string& text)
{
    hkError::Instance().message(kind, id, text.c_str(), "", 0);
}

btTransform ToBullet(const Pose& pose)
{
    const Math::Quaternionf& q = pose.rotation;
    const btQuaternion rotation(q.x, q.y, q.z, q.w);
    return btTransform(rotation.length2() > 1e-12f ? rotation.normalized() : btQuaternion::getIdentity(),
                       ToBullet(pose.position));
}
}

void* hkBaseObject::operator new(size_t bytes)
{
    void* block = PhysKit::AllocateBlock(bytes);
    return block ? block : throw std::bad_alloc();
}

void hkBaseObject::operator delete(void* block)
{
    PhysKit::FreeBlock(block);
}

void hkReferencedObject::Retain() const
{
    mReferences.fetch_add(1, std::memory_order_relaxed);
}

void hkReferencedObject::Release() const
{
    if (mReferences.fetch_sub(1, std::memory_order_acq_rel) == 1)
    {
        delete this;
    }
}

hkError& hkError::Instance()
{
    static hkDefaultError silent(nullptr);
    return PhysKit::errorInstance ? *PhysKit::errorInstance : silent;
}

void hkError::SetInstance(hkError* instance)
{
    if (const hkError* old = std::exchange(PhysKit::errorInstance, instance))
    {
        old->Release();
    }
}

int hkDefaultError::message(int, int id, const char* text, const char*, int)
{
    if (mReport && IsEnabled(id))
    {
        mReport(text, nullptr);
    }
    return 0;
}

void hkDefaultError::SetEnabled(int id, bool isEnabled)
{
    const std::lock_guard lock(mLock);
    if (isEnabled)
    {
        mDisabled.erase(id);
    }
    else
    {
        mDisabled.insert(id);
    }
}

bool hkDefaultError::IsEnabled(int id) const
{
    const std::lock_guard lock(mLock);
    return !mDisabled.contains(id);
}
