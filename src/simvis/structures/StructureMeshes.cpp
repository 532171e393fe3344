#include "simvis/structures/StructureMeshes.h"

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "renderanim/MemoryStatsCollector.h"
#include "simvis/structures/BuildingCommands.h"
#include "simvis/structures/DestructibleBuildingMesh.h"
#include "simvis/structures/MangledMesh.h"
#include "simvis/structures/MergedMesh.h"
#include "simvis/structures/RibbonMesh.h"
#include "simvis/structures/StructureLoaders.h"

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
