#include "gamevis/MatchVisuals.h"

#include <memory>

#include "gamevis/CameraShakeCommand.h"
#include "gamevis/GameSimVis.h"
#include "gamevis/GameVisImp.h"
#include "gamevis/MatchCamera.h"
#include "gamevis/MatchScenery.h"
#include "gamevis/WaterReflectionManager.h"
#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "match/AppData.h"
#include "match/BlueprintPrecache.h"
#include "match/GameObj.h"
#include "match/GameObjLoader.h"
#include "match/setup/AppServices.h"
#include "nis/GameNIS.h"
#include "nis/clips/NISRecorder.h"
#include "physics/world/KitSystem.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/scars/ScarManager.h"
#include "scene/FogOfWar.h"
#include "scene/LocalAOManager.h"
#include "scene/ObjectScarGE.h"
#include "scene/PlainGround.h"
#include "scene/SceneList.h"
#include "simvis/GameEngineDCAInterface.h"
#include "simvis/MaterialManager.h"
#include "simvis/SimVis.h"
#include "simvis/VisualPhysics.h"
#include "simvis/blueprint/AnimatorBlueprint.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"
#include "simvis/dispatch/TerrainAnimatorImp.h"
#include "terrain/WaterSurfaceSettings.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"

namespace
{
/// What a match needs to be seen, from before its world is loaded until after that has gone.
struct Visuals
{
    ~Visuals()
    {
        WorldScenery::Install(nullptr);
        SimInterfaceImp::Instance().SetAnimatorFactory(nullptr);
        FoWTexture::Shutdown();
        if (isSetUp)
        {
            SimVis_Shutdown();
        }
        if (ownsScenes)
        {
            SceneList::Destroy();
        }
        if (ownsLights)
        {
            LightManager::Destroy();
        }
    }

    // False: they were there before the match.
    const bool ownsLights = LightManager::Create(), ownsScenes = SceneList::Create();
    const bool isSetUp =
        SimVis_Setup(!Plat::Options::Exist("noprecache") && !Plat::Options::Exist("fastload"));
    MatchScenery scenery;
    GameEngineDCAInterface commands;
};

std::unique_ptr<Visuals> visuals;
std::unique_ptr<GameSimVis> simVis;
std::unique_ptr<GameNIS> cinematics;
int shakeCommand = 0; // its registration

bool StartVisuals()
{
    auto made = std::make_unique<Visuals>();
    if (!made->isSetUp)
    {
        dbTimeStampedTracefAux("GAME -- SimVis_Setup( PrecacheEnabled() ) failed");
        return false;
    }
    ViewSwitches::Get().objectLod = !Plat::Options::Exist("nolod");
    Viz::Manager::Get()->RegisterFactory(new PlainGroundFactory, PlainGround::Name);
    if (!FoWTexture::Setup())
    {
        dbTimeStampedTracefAux("GAME -- FoWTexture::Setup() failed");
        return false;
    }
    SimInterfaceImp::Instance().SetAnimatorFactory(AnimatorFactoryImp::Get());
    WorldScenery::Install(&made->scenery);
    visuals = std::move(made);
    return true;
}

void LendVisualServices()
{
    ModInterface::i()->SimVisInterface()->Initialize(
        {MaterialManager::Get(), &GetVisualPhysicsInterface(), &GetVisualDamageInterface()});
}

void StopPhysicsUnlessRestarting()
{
    if (!AppServices::Get().IsRestarting())
    {
        HavokPhy::QuitHavokSystem();
    }
}

bool StartGroundActions()
{
    SyncOrphans();
    ModInterface::i()->DCAInterface()->SetHost(&visuals->commands);
    return TerrainAnimatorImp::Create(*GameObj::Get()->GetGameWorld()->GetTerrain());
}

void StopGroundActions()
{
    TerrainAnimatorImp::Destroy();
    ModInterface::i()->DCAInterface()->SetHost(nullptr);
}

bool StartSteering()
{
    MatchCamera& camera = *MatchCamera::Get();
    GameObj& match = *GameObj::Get();
    camera.Start(*match.GetGameWorld());
    if (dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance())
    {
        shakeCommand = commands->RegisterFunction(CameraShakeCommand::Name,
                                                  std::make_unique<CameraShakeCommand>(camera.man));
    }
    simVis = std::make_unique<GameSimVis>(*match.GetGameWorld()->GetTerrain());
    match.SetView({.gameCamera = camera.steering.get(),
                   .camera = camera.steering.get(),
                   .hitTesting = camera.hitTesting.get(),
                   .terrainAnimator = TerrainAnimatorImp::Get(),
                   .simVis = simVis.get()});
    AnimatorDispatch::Get()->SetCullView(&camera.man);
    NISRecorder::Install(World::FramesPerSecond);
    return true;
}

/// Shades on the ground are for devices that have the power for them.
bool StartLocalOcclusion()
{
    constexpr int leastLevel = 2;
    const sp::Device* device = sp::Device::Instance();
    const int wanted = device ? device->GetInfo().requestedLevel : 0; // 0: the player didn't choose
    return !device || device->IsNull() || (wanted > 0 && wanted < leastLevel) || LocalAOManager::Initialize();
}

bool StartSurfaceMarks()
{
    if (!StartLocalOcclusion())
    {
        dbTimeStampedTracefAux("GAME -- LocalAOManager::Initialize() failed");
        return false;
    }
    if (!ObjectScarGE::Initialize())
    {
        dbTimeStampedTracefAux("GAME -- ObjectScarGE::Initialize() failed");
        return false;
    }
    return true;
}

void StopSurfaceMarks()
{
    ObjectScarGE::Destroy();
    LocalAOManager::Destroy();
}

void StartCinematics()
{
    GameObj& match = *GameObj::Get();
    auto made = std::make_unique<GameNIS>(match, MatchCamera::Get()->man);

    // A game that was saved without visuals has an empty folder.
    if (const std::unique_ptr<Chunky> saved = std::move(match.GetAppData().cinematicsState))
    {
        if (Chunky::ChunkHeader first; saved->PeekNextChunk(first))
        {
            made->LoadState(*saved);
        }
    }
    cinematics = std::move(made);
    ModInterface::i()->NISEngineInterface()->SetEngine(cinematics.get());
}

void StopCinematics()
{
    ModInterface::i()->NISEngineInterface()->SetEngine(nullptr);
    cinematics.reset();
    AnimatorDispatch::Get()->SetCullView(&MatchCamera::Get()->man); // the view may have been a cinematic's
}

void PrepareDisplay()
{
    Viz::Manager::Get()->FlushRefresh();
    if (const ra::ObjectScar::Manager* scars = ra::ObjectScar::Manager::Instance())
    {
        DebugRender::SetDisplay(ra::ObjectScar::DebugSpheres, scars->IsDebugging());
        DebugRender::SetDisplay(ra::ObjectScar::DebugLines, scars->IsDebugging());
    }
}

void StopSteering()
{
    NISRecorder::Remove();
    AnimatorDispatch::Get()->SetCullView(nullptr);
    simVis.reset();
    if (dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance())
    {
        commands->UnregisterFunction(CameraShakeCommand::Name, shakeCommand);
    }
    MatchCamera::Get()->Stop();
}
}

void MatchVisuals::Register()
{
    using namespace GameObjLoader;
    GameVis::Register(
        [](GameObj& match) -> std::unique_ptr<GameVis> { return std::make_unique<GameVisImp>(match); });
    GameObjLoader::Register("Camera Settings", After, InitList::EntryLoadVoid(&MatchCamera::Create),
                            &MatchCamera::Destroy);
    GameObjLoader::Register("Physics initialization", After,
                            InitList::EntryLoadVoid(&HavokPhy::InitHavokSystem),
                            &StopPhysicsUnlessRestarting);
    GameObjLoader::Register("SimVis System", After, &StartVisuals, [] { visuals.reset(); });
    GameObjLoader::Register("Initialize the MOD", After, InitList::EntryLoadVoid(&LendVisualServices),
                            [] { ModInterface::i()->SimVisInterface()->Shutdown(); });
    BlueprintPrecache::SetLoader([](const std::string& name) { FetchAnimatorBlueprint(name.c_str()); });
    GameObjLoader::Register("Simulation", Before, &StartGroundActions, &StopGroundActions);
    GameObjLoader::Register("Water Reflection Texture Manager", After,
                            InitList::EntryLoadVoid([] { WaterSurfaceSettings::Create(); }),
                            &WaterSurfaceSettings::Destroy);
    GameObjLoader::Register(
        "Water Reflection Manager", After,
        [] { return WaterReflectionManagerSetup(*GameObj::Get()->GetGameWorld()); },
        &WaterReflectionManagerDestroy);
    GameObjLoader::Register("LocalAO System", After, &StartSurfaceMarks, &StopSurfaceMarks);
    GameObjLoader::Register("UI System", Before, &StartSteering, &StopSteering);
    GameObjLoader::Register("Nis System", After, InitList::EntryLoadVoid(&StartCinematics), &StopCinematics);
    GameObjLoader::Register("PreDisplay", After, InitList::EntryLoadVoid(&PrepareDisplay),
                            &InitList::NoUnload);
}
