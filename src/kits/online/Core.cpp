#include "kits/online/Core.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <new>

#include "kits/fault/Utf.h"
#include "kits/host/Thread.h"
#include "kits/online/Line.h"
#include "kits/online/Nat.h"

namespace
{
struct MemoryHooks
{
    void* (*allocate)(size_t) = std::malloc;
    void (*release)(void*) = std::free;
};

/// Lies right before what the caller gets.
struct BlockHead
{
    void* start;
    void (*release)(void*);
};

constexpr size_t BlockAlignment = 16;

Plat::RecursiveMutex kitMutex;
std::atomic<bool> isKitMultiThreaded = false;
MemoryHooks memoryHooks;
Quazal::TimeProvider* timeProvider = nullptr;
Quazal::LogDevice* logDevice = nullptr;
uint32_t logFlags = 0;
}

namespace Quazal
{

void MemoryManager::SetHooks(void* (*allocate)(size_t), void (*release)(void*))
{
    const OnlineKit::KitLock lock;
    memoryHooks = allocate && release ? MemoryHooks{allocate, release} : MemoryHooks{};
}

void* MemoryManager::Allocate(size_t size)
{
    const OnlineKit::KitLock lock;
    size_t room = size + BlockAlignment;
    const BlockHead head{memoryHooks.allocate(sizeof head + room), memoryHooks.release};
    if (!head.start)
    {
        return nullptr;
    }
    void* block = static_cast<char*>(head.start) + sizeof head;
    std::align(BlockAlignment, size, block, room);
    std::memcpy(static_cast<char*>(block) - sizeof head, &head, sizeof head);
    return block;
}

void MemoryManager::Free(void* block)
{
    if (!block)
    {
        return;
    }
    BlockHead head;
    std::memcpy(&head, static_cast<char*>(block) - sizeof head, sizeof head);
    head.release(head.start);
}

void* RootObject::operator new(size_t size)
{
    void* block = MemoryManager::Allocate(size);
    return block ? block : throw std::bad_alloc();
}

void RootObject::operator delete(void* block)
{
    MemoryManager::Free(block);
}

void SystemClock::RegisterTimeProvider(TimeProvider* provider)
{
    const OnlineKit::KitLock lock;
    timeProvider = provider;
}

uint64_t SystemClock::GetTime()
{
    using namespace std::chrono;
    const OnlineKit::KitLock lock;
    return timeProvider ? timeProvider->GetTime()
                        : duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}

namespace OnlineKit
{

void SetMultiThreaded(bool isMultiThreaded)
{
    isKitMultiThreaded = isMultiThreaded;
}

bool IsInitialized()
{
    const KitLock lock;
    return timeProvider != nullptr;
}

#ifndef NDEBUG
bool KitLock::IsHeldHere()
{
    return !isKitMultiThreaded || kitMutex.IsHeldHere();
}
#endif

KitLock::KitLock() : mIsHeld(isKitMultiThreaded)
{
    if (mIsHeld)
    {
        kitMutex.lock();
    }
}

void KitLock::Release()
{
    if (std::exchange(mIsHeld, false))
    {
        kitMutex.unlock();
    }
}

void RunPendingWork()
{
    {
        const KitLock lock;
        Line::RunAll();
        Calls::EndOverdue();
    }
    Quazal::ConnectivityManager::RunAll();
}

Quazal::LogDevice* GetLogDevice()
{
    const KitLock lock;
    return logDevice;
}

void SetLogDevice(Quazal::LogDevice* device)
{
    const KitLock lock;
    logDevice = device;
}

void AddLogFlags(uint32_t flags)
{
    const KitLock lock;
    logFlags |= flags;
}

void Log(const std::string& line, uint32_t flags)
{
    const KitLock lock;
    if (logDevice && (logFlags & flags) == flags)
    {
        logDevice->Write(Fault::ToWide(line));
    }
}

}
