#include "frontend/core/startup/LoadResourcesStep.h"

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/host/Options.h"

InitList::LoadResult LoadResourcesStep::Load()
{
    const sp::Device* device = sp::Device::Instance();
    const bool isSeen = device && !device->IsNull();
    int loadsPerFrame = isSeen ? 10 : 100; // the progress bar moves on
    Plat::Options::Get("maxLoadsPerIteration", loadsPerFrame);
    const unsigned remaining = Inv::Warehouse::LoadResources(unsigned(std::max(loadsPerFrame, 1)));
    return remaining == 0 ? InitList::Done : InitList::NotFinished;
}

InitList::LoadResult LoadResourcesStep::LoadNow()
{
    constexpr unsigned all = 0;
    Inv::Warehouse::LoadResources(all);
    return InitList::Done;
}
