#include "world/SimInterfaceImp.h"

SimInterfaceImp& SimInterfaceImp::Instance()
{
    static SimInterfaceImp instance;
    return instance;
}

void SimInterfaceImp::CreateFactories()
{
    mEntities = std::make_unique<EntityFactoryImp>();
    mSquads = std::make_unique<SquadFactoryImp>();
}

void SimInterfaceImp::DestroyFactories()
{
    mSquads.reset();
    mEntities.reset();
}
