#include "gamevis/MatchEffects.h"

#include "fx/FXManager.h"
#include "fx/FXMatch.h"
#include "fx/render/FXDisplacementPass.h"
#include "fx/render/FXLensFlareRenderer.h"
#include "fx/render/FXRender.h"
#include "gamevis/MatchCamera.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/world/World.h"
#include "match/GameObj.h"
#include "match/GameObjLoader.h"
#include "match/GameVis.h"
#include "match/setup/AppServices.h"
#include "physics/game/EffectPhysics.h"
#include "scene/GameView.h"
#include "scene/WorldScene.h"
#include "scene/weather/Atmosphere.h"
#include "world/GEWorld.h"

namespace
{
/// The step "FX Texture Pack". A match that is restarted keeps the textures of the one before.
class GOLFXTexturePacker : public InitList::Entry
{
    InitList::LoadResult Load() override
    {
        FXManager* effects = FXManager::Instance();
        if (!effects)
        {
            dbTimeStampedTracefAux("GAME -- FXManager::Instance() returned NULL");
            return InitList::Failed;
        }
        if (!std::exchange(mKeepsAcrossRestart, false))
        {
            effects->CreateTextures();
        }
        return InitList::Done;
    }

    void Unload() override { mKeepsAcrossRestart = AppServices::Get().IsRestarting(); }

    bool mKeepsAcrossRestart = false;
};

void InstallPhysicsObjectManager()
{
    FXManager::Instance()->SetObjectManager(std::make_unique<FXPhysicsObjectManager>());
}

void InstallDefaultObjectManager()
{
    FXManager::Instance()->SetObjectManager(nullptr);
    if (!AppServices::Get().IsRestarting())
    {
        FXManager::Instance()->Reset();
    }
}

void TellWeather(const Math::Vector3f& wind, const Math::Vector3f& toSun)
{
    FXManager::Instance()->SetWind(wind);
    if (FXRender* renderer = FXRender::Instance())
    {
        renderer->SetSunDirection(-toSun);
    }
}

/// Through which the world is seen.
const MathPrim::Camera& GetCurrentCamera()
{
    GameVis* visuals = GameObj::Get()->GetVis();
    const GameView* view = visuals ? visuals->GetView() : nullptr;
    return view && view->currentCamera ? *view->currentCamera : MatchCamera::Get()->man;
}

/// The step "FX System".
class EffectsInWorld : public InitList::Entry
{
    InitList::LoadResult Load() override
    {
        GEWorld* world = GameObj::Get()->GetGameWorld();
        const CollisionSystem* collisions =
            world && world->GetWorld() ? world->GetWorld()->GetCollisionSystem() : nullptr;
        if (!collisions || !world->GetTerrain())
        {
            return InitList::Failed;
        }
        mSurface = std::make_unique<FXTerrainSurface>(*world->GetTerrain(), *collisions);
        mObserver = std::make_unique<FXVizObserver>();
        FXCollisionSurface::SetCurrent(mSurface.get());

        FXManager& effects = *FXManager::Instance();
        effects.GetObjectManager().SetSpawnFilter(std::make_unique<GEFXSpawnFilter>(&GetCurrentCamera));
        effects.GetTextures().GetPack(); // placed now rather than at the first shot
        ra::Atmosphere::SetEffectsListener(&TellWeather);
        WorldScene::SetPass(WorldScene::DisplacementPass, [](const Viz::View& view) {
            FXDisplacementPass::Instance()->Render(view.GetCamera());
        });
        WorldScene::SetPass(WorldScene::LensFlarePass, [](const Viz::View& view) {
            FXLensFlareRenderer::Instance()->Render(view.GetCamera());
        });
        return InitList::Done;
    }

    void Unload() override
    {
        WorldScene::SetPass(WorldScene::LensFlarePass, nullptr);
        WorldScene::SetPass(WorldScene::DisplacementPass, nullptr);
        ra::Atmosphere::SetEffectsListener(nullptr);
        FXManager::Instance()->GetObjectManager().SetSpawnFilter(nullptr);
        FXCollisionSurface::SetCurrent(nullptr);
        mObserver.reset();
        mSurface.reset();
    }

    std::unique_ptr<FXTerrainSurface> mSurface;
    std::unique_ptr<FXVizObserver> mObserver;
};
}

void MatchEffects::Register()
{
    using GameObjLoader::After;
    GameObjLoader::Register("FX Texture Pack", After, std::make_unique<GOLFXTexturePacker>());
    GameObjLoader::Register("SimVis System", After, InitList::EntryLoadVoid(&InstallPhysicsObjectManager),
                            &InstallDefaultObjectManager);
    GameObjLoader::Register("FX System", After, std::make_unique<EffectsInWorld>());
}
