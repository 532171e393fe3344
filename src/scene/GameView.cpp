#include "scene/GameView.h"

#include <algorithm>

#include "kits/world/SimTerrain.h"
#include "scene/OverlayScene.h"
#include "scene/PostProcessScene.h"
#include "scene/SceneList.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"
#include "scene/WaterReflectionScene.h"
#include "scene/WorldScene.h"
#include "scene/weather/Atmosphere.h"
#include "scene/weather/RainSplashes.h"
#include "viz/Ground.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

GameView::GameView(GEWorld* world)
    : mWorld(world), mFade(std::make_unique<ScreenFade>()), mSplashes(std::make_unique<RainSplashMaker>())
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->AddObserver(this);
        for (Viz::Object* object : manager->GetObjects())
        {
            object->SetRainSplashes(mSplashes.get());
        }
    }
}

GameView::~GameView()
{
    Reset();
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        for (Viz::Object* object : manager->GetObjects())
        {
            object->SetRainSplashes(nullptr);
        }
    }
}

void GameView::OnObjectAdded(Viz::Object& object)
{
    object.SetRainSplashes(mSplashes.get());
}

void GameView::CreateScenes(bool postProcessing)
{
    Reset();
    if (ShadowScene::GetQuality() > 0)
    {
        AddScene(std::make_unique<ShadowScene>(*this));
    }
    AddScene(std::make_unique<WaterReflectionScene>(*this));
    auto world = std::make_unique<WorldScene>(*this);
    mWorldScene = world.get();
    AddScene(std::move(world));
    if (postProcessing)
    {
        AddScene(std::make_unique<PostProcessScene>(*this));
    }
    AddScene(std::make_unique<OverlayScene>(*this));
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
    mWorldScene = nullptr;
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
        UpdateRain(*atmosphere, seconds);
    }
    for (Scene* scene : mScenes)
    {
        scene->Prepare(seconds);
    }
}

/// It rains where the player looks.
void GameView::UpdateRain(ra::Atmosphere& atmosphere, float seconds)
{
    if (!currentCamera)
    {
        return;
    }
    constexpr float ahead = 20; // units: the middle of the view rather than the eye
    const Math::Vector4f& eye = currentCamera->transform.row[3];
    const Math::Vector3f centre{eye.x + currentCamera->heading.x * ahead, eye.y,
                                eye.z + currentCamera->heading.z * ahead};
    atmosphere.weather.areaX = centre.x;
    atmosphere.weather.areaZ = centre.z;
    mSplashes->Update(seconds, atmosphere.GetRain() * atmosphere.current.rainSplashDensity,
                      atmosphere.current.rainSplashDistance, centre, GetTerrain(),
                      dynamic_cast<Viz::Ground*>(GetTerrain()) != nullptr);
}
