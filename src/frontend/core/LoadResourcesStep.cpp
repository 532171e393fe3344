#include "frontend/core/LoadResourcesStep.h"

#include "kits/core/Inv.h"
#include "kits/host/Options.h"

InitList::LoadResult LoadResourcesStep::Load()
{
    int loadsPerFrame = 100;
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
