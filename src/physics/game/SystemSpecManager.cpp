#include "physics/game/SystemSpecManager.h"

#include "physics/blueprints/BluePrint.h"
#include "physics/world/GlobalDataStore.h"

namespace GamePhy
{
SystemSpecManager& SystemSpecManager::Get()
{
    static SystemSpecManager manager;
    return manager;
}

void SystemSpecManager::SetSystemSpec(uint32_t spec)
{
    if (spec >= std::size(Phy::GlobalDataStore::SpecNames))
    {
        dbWarningfAux(Phy::WarningChannel,
                      "Trying to set an unrecognized physics system spec! Stop! Please... [%u]", spec);
        return;
    }
    mSpec = spec;
    Notify(&SystemSpecObserver::OnSystemSpecChanged, spec);
}
}
