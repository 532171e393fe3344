#include "renderanim/ParallelUpdate.h"

#include <atomic>

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"

namespace ra
{
namespace
{
std::atomic<bool> isRunning = false;

void SetDeviceLocked(bool isLocked)
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetLockedMode(isLocked);
    }
}
}

void BeginParallelUpdate()
{
    Dictionary::Instance().EditLock();
    SetDeviceLocked(true);
    isRunning = true;
}

void EndParallelUpdate()
{
    isRunning = false;
    SetDeviceLocked(false);
    Dictionary::Instance().EditUnlock();
}

bool IsParallelUpdate()
{
    return isRunning;
}
}
