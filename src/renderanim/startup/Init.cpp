#include "renderanim/startup/Init.h"

#include "renderanim/FrameHooks.h"
#include "renderanim/MemoryStatsCollector.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/commands/MarkerCommands.h"
#include "renderanim/commands/ScarCommands.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/mesh/AutoLod.h"
#include "renderanim/mesh/BuildSplashSeedsUtil.h"
#include "renderanim/mesh/CubeMapObject.h"
#include "renderanim/mesh/MeshLoaders.h"
#include "renderanim/mesh/TrianglePicking.h"
#include "renderanim/model/ModelCommands.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/ModelQuality.h"
#include "renderanim/model/XRefAnim.h"
#include "renderanim/structures/StructureMeshes.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureConfig.h"
#include "renderanim/texture/TextureSet.h"

namespace ra::Init
{
namespace
{
struct Service
{
    bool (*start)();
    void (*stop)();
};

/// For what can't fail.
template<auto Start> bool Always()
{
    Start();
    return true;
}

void ClearLoaders()
{
    AnimLoaders::ClearLoaders();
    MeshLoaders::ClearLoaders();
}

template<bool On> void WatchFiles()
{
    WatchTextureFiles(On);
    WatchModelFiles(On);
}

/// In the order of starting.
constexpr Service Services[] = {
    {Always<TextureConfig::Startup>, TextureConfig::Shutdown},
    {LightManager::Create, LightManager::Destroy},
    {Always<RegisterLoaders>, ClearLoaders},
    {Always<MarkerCommands_Register>, MarkerCommands_Unregister},
    {CubeMapObject::Create, CubeMapObject::Destroy},
    {Always<ActionCommands_Register>, ActionCommands_Unregister},
    {Always<DynamicMarkerCommands_Register>, DynamicMarkerCommands_Unregister},
    {Always<ForgetPlayerColours>, ForgetPlayerColours},
    {TextureSelectorCommands_Register, TextureSelectorCommands_Unregister},
    {TeamColourCommands_Register, TeamColourCommands_Unregister},
    {ObjectScar::Setup, ObjectScar::Shutdown},
    {Always<BuildSplashSeedsUtil::Init>, BuildSplashSeedsUtil::ResetCandidates},
    {Always<ReservePosedPositionScratch>, ReleasePosedPositionScratch},
    {Always<CreateFrameHooks>, DestroyFrameHooks},
    {Always<AutoLod::Setup>, AutoLod::Shutdown},
    {StructureMeshes::Setup, StructureMeshes::Shutdown},
    {Always<WatchFiles<true>>, WatchFiles<false>},
};

size_t runningServices = 0;
}

void RegisterLoaders()
{
    RegisterMeshLoaders();
    RegisterAnimLoaders();
    RegisterXRefAnimLoader();
    StructureMeshes::RegisterLoaders();
}

bool Setup(const char* dataRoot)
{
    if (runningServices > 0)
    {
        return false;
    }
    SetDataRoot(dataRoot);
    for (const Service& service : Services)
    {
        if (!service.start())
        {
            Shutdown();
            return false;
        }
        ++runningServices;
    }
    return true;
}

void SetModelQuality(bool isLow)
{
    ModelQuality::finestLevel = isLow ? 1 : 0;
}

void Shutdown()
{
    DestroyMemoryStats();
    ClearLoaders();
    while (runningServices > 0)
    {
        Services[--runningServices].stop();
    }
    SetDataRoot("");
}
}
