#include "gamevis/MatchPicture.h"

#include <memory>

#include "gamevis/CameraShakeCommand.h"
#include "gamevis/GameSimVis.h"
#include "gamevis/GameVisImp.h"
#include "gamevis/MatchCamera.h"
#include "gamevis/WaterReflectionManager.h"
#include "kits/draw/Device.h"
#include "match/GameObj.h"
#include "match/GameObjLoader.h"
#include "renderanim/light/LightManager.h"
#include "scene/FogOfWar.h"
#include "scene/LocalAOManager.h"
#include "scene/ObjectScarGE.h"
#include "scene/PlainGround.h"
#include "scene/SceneList.h"
#include "scene/SceneScenery.h"
#include "scene/UnitBoxes.h"
#include "terrain/TerrainVisual.h"
#include "terrain/WaterSurfaceSettings.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"

namespace
{
/// What a match needs to be seen, from before its world is loaded until after that has gone.
struct Visuals
{
    Visuals()
    {
        ownsLights = LightManager::Create();
        ownsScenes = SceneList::Create();
        Viz::Manager::Create();
        Viz::Manager::Get()->RegisterFactory(new PlainGroundFactory, PlainGround::Name);
        RegisterTerrainVisualFactories(*Viz::Manager::Get());
        FoWTexture::Setup();
        boxes = std::make_unique<UnitBoxes>();
        SimInterfaceImp::Instance().SetAnimatorFactory(boxes.get());
        WorldScenery::Install(&scenery);
    }
    ~Visuals()
    {
        WorldScenery::Install(nullptr);
        SimInterfaceImp::Instance().SetAnimatorFactory(nullptr);
        boxes.reset();
        FoWTexture::Shutdown();
        Viz::Manager::Destroy();
        if (ownsScenes)
        {
            SceneList::Destroy();
        }
        if (ownsLights)
        {
            LightManager::Destroy();
        }
    }

    bool ownsLights = false, ownsScenes = false; // false: they were there before the match
    SceneScenery scenery;
    std::unique_ptr<UnitBoxes> boxes;
};

std::unique_ptr<Visuals> visuals;
std::unique_ptr<GameSimVis> simVis;
int shakeCommand = 0; // its registration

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
                   .simVis = simVis.get()});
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

void StopSteering()
{
    simVis.reset();
    if (dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance())
    {
        commands->UnregisterFunction(CameraShakeCommand::Name, shakeCommand);
    }
    MatchCamera::Get()->Stop();
}
}

void MatchPicture::Register()
{
    using namespace GameObjLoader;
    GameVis::Register(
        [](GameObj& match) -> std::unique_ptr<GameVis> { return std::make_unique<GameVisImp>(match); });
    GameObjLoader::Register("Camera Settings", After, InitList::EntryLoadVoid(&MatchCamera::Create),
                            &MatchCamera::Destroy);
    GameObjLoader::Register("SimVis System", After,
                            InitList::EntryLoadVoid([] { visuals = std::make_unique<Visuals>(); }),
                            [] { visuals.reset(); });
    GameObjLoader::Register("Water Reflection Texture Manager", After,
                            InitList::EntryLoadVoid([] { WaterSurfaceSettings::Create(); }),
                            &WaterSurfaceSettings::Destroy);
    GameObjLoader::Register(
        "Water Reflection Manager", After,
        [] { return WaterReflectionManagerSetup(*GameObj::Get()->GetGameWorld()); },
        &WaterReflectionManagerDestroy);
    GameObjLoader::Register("LocalAO System", After, &StartSurfaceMarks, &StopSurfaceMarks);
    GameObjLoader::Register("UI System", Before, &StartSteering, &StopSteering);
    GameObjLoader::Register("PreDisplay", After,
                            InitList::EntryLoadVoid([] { Viz::Manager::Get()->FlushRefresh(); }),
                            &InitList::NoUnload);
}
