#include "net/online/protocols/QuazalInitializer.h"

#include <memory>
#include <mutex>

#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "kits/host/Time.h"
#include "net/core/MemoryAccessor.h"

namespace
{
int initializers = 0;
std::unique_ptr<Quazal::CustomTimeProvider> installedClock;

std::mutex hookMutex;
uint32_t liveBlocks = 0, allocations = 0, totalBytes = 0;

void* QuazalAllocHook(size_t size)
{
    const std::lock_guard lock(hookMutex);
    totalBytes += uint32_t(size);
    ++liveBlocks;
    ++allocations;
    return Net::Alloc(size);
}

void QuazalFreeHook(void* block)
{
    const std::lock_guard lock(hookMutex);
    if (!block)
    {
        return;
    }
    --liveBlocks;
    Net::Free(block);
}
}

QuazalInitializer::QuazalInitializer()
{
    if (++initializers > 1)
    {
        return;
    }
    dbTimeStampedTracefAux("QuazalInitializer - static initializing Quazal library");
    Crt::Srand(Plat::Time::GetTimeMilliseconds()); // or machines that started together draw alike
    Quazal::MemoryManager::SetHooks(QuazalAllocHook, QuazalFreeHook);
    OnlineKit::SetMultiThreaded(true);
    installedClock = std::make_unique<Quazal::CustomTimeProvider>();
}

QuazalInitializer::~QuazalInitializer()
{
    if (--initializers > 0)
    {
        return;
    }
    dbTimeStampedTracefAux("QuazalInitializer - static uninit of Quazal library");
    installedClock.reset();
    {
        const std::lock_guard lock(hookMutex);
        dbTimeStampedTracefAux(
            "QuazalInitializer - unhooking memory %d currently allocated, %d allocations, total of %u bytes",
            liveBlocks, allocations, totalBytes);
    }
    Quazal::MemoryManager::SetHooks(nullptr, nullptr);
}

namespace Quazal
{

CustomTimeProvider::CustomTimeProvider()
{
    SystemClock::RegisterTimeProvider(this);
}

CustomTimeProvider::~CustomTimeProvider()
{
    SystemClock::RegisterTimeProvider(nullptr);
}

uint64_t CustomTimeProvider::GetTime()
{
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    if (now < std::exchange(mLast, now))
    {
        ++mWraps;
    }
    return uint64_t(mWraps) << 32 | now;
}

}
