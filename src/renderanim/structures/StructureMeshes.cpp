#include "renderanim/structures/StructureMeshes.h"

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "renderanim/MemoryStatsCollector.h"
#include "renderanim/structures/BuildingCommands.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "renderanim/structures/MangledMesh.h"
#include "renderanim/structures/MergedMesh.h"
#include "renderanim/structures/RibbonMesh.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra::StructureMeshes
{
namespace
{
dca::CommandGroup buildingCommands;

template<class... Loads> void RegisterStubs()
{
    (MeshLoaders::RegisterLoader(std::make_unique<StubMeshLoader<Loads>>()), ...);
}
}

void RegisterLoaders()
{
    RegisterStubs<MergedMeshLoad, MangledMeshLoad, DestructibleBuildingMeshLoad, PanelMeshLoad,
                  PanelMeshGroupLoad, RibbonMeshGroupLoad, RibbonMeshLoad>();
    AnimLoaders::RegisterLoader(std::make_unique<MangledAnimLoad>());
}

bool Setup()
{
    if (!dca::CommandBPDatabase::Instance())
    {
        return false;
    }
    AddBuildingCommands(buildingCommands);
    CreateMemoryStats();
    return true;
}

void Shutdown()
{
    DestroyMemoryStats();
    buildingCommands.Unregister();
}
}
