#include "fx/data/FXEnvironment.h"

#include "fx/data/FXObjectManagerInterface.h"

namespace
{
Math::Vector3f effectWind{0, 0, 0};
}

void FXEnvironment::OnLoaded(FXObjectManagerInterface* manager)
{
    if (manager)
    {
        manager->OnTypeLoaded(*this);
    }
}

void FXEnvironment::GetMemoryStats(FXMemoryStats& stats) const
{
    FXBase::GetMemoryStats(stats);
    stats.bytes += 4;
}

const Math::Vector3f& FXGetWind()
{
    return effectWind;
}

void FXSetWind(const Math::Vector3f& wind)
{
    effectWind = wind;
}
