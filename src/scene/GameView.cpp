#include "scene/GameView.h"

#include <algorithm>

#include "kits/world/SimTerrain.h"
#include "scene/Atmosphere.h"
#include "scene/SceneList.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"
#include "scene/WorldScene.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

bool GameView::ambientEffects = true;
bool GameView::designerSplats = true;
bool GameView::showOccluderBoxes = false;
bool GameView::wireframe[2] = {};
bool GameView::overdraw[2] = {};
bool GameView::teamColour = true;

GameView::GameView(GEWorld* world) : mWorld(world), mFade(std::make_unique<ScreenFade>())
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->AddObserver(this);
    }
}

GameView::~GameView()
{
    Reset();
}

void GameView::CreateScenes(bool)
{
    Reset();
    if (ShadowScene::GetQuality() > 0)
    {
        AddScene(std::make_unique<ShadowScene>(*this));
    }
    AddScene(std::make_unique<WorldScene>(*this));
}

void GameView::AddScene(std::unique_ptr<Scene> scene)
{
    if (SceneList* scenes = SceneList::Get())
    {
        mScenes.push_back(scene.get());
        scenes->Add(std::move(scene));
    }
}

void GameView::Reset()
{
    if (SceneList* scenes = SceneList::Get())
    {
        std::for_each(mScenes.begin(), mScenes.end(), [scenes](Scene* scene) { scenes->Remove(scene); });
    }
    mScenes.clear();
}

ra::Atmosphere* GameView::GetAtmosphere() const
{
    return mWorld ? mWorld->GetAtmosphere() : nullptr;
}

SimTerrain* GameView::GetTerrain() const
{
    return mWorld ? mWorld->GetTerrain() : nullptr;
}

void GameView::Update(float seconds)
{
    if (ra::Atmosphere* atmosphere = GetAtmosphere())
    {
        atmosphere->Update(seconds);
    }
    for (Scene* scene : mScenes)
    {
        scene->Prepare(seconds);
    }
}
