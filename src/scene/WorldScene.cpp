#include "scene/WorldScene.h"

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Scopes.h"
#include "kits/world/SimTerrain.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/light/LightManager.h"
#include "scene/CoveredUnits.h"
#include "scene/FogOfWar.h"
#include "scene/GameView.h"
#include "scene/LocalAOManager.h"
#include "scene/ObjectScarGE.h"
#include "scene/weather/Atmosphere.h"
#include "scene/weather/RainRenderer.h"
#include "scene/weather/RainSplashes.h"
#include "scene/weather/SkyRenderer.h"
#include "viz/Ground.h"
#include "viz/Manager.h"

namespace
{
WorldScene::PassFunction passes[WorldScene::PassCount] = {};

}

void WorldScene::SetPass(Pass pass, PassFunction function)
{
    passes[pass] = function;
}

WorldScene::WorldScene(GameView& owner)
    : Scene("WorldScene"), mOwner(owner), mView(Viz::View::World), mSky(std::make_unique<SkyRenderer>()),
      mRain(std::make_unique<RainRenderer>())
{}

WorldScene::~WorldScene() = default;

const MathPrim::Camera& WorldScene::ChooseCamera() const
{
    if (view.useOwn)
    {
        return view.camera;
    }
    return game.followGameCamera && mOwner.currentCamera ? *mOwner.currentCamera : game.state;
}

void WorldScene::Prepare(float seconds)
{
    mView.SetCamera(ChooseCamera());
    if (const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere())
    {
        mRain->Update(seconds, atmosphere->GetWind());
    }
}

void WorldScene::Render()
{
    Render(mView.GetCamera());
}

void WorldScene::Render(const MathPrim::Camera& camera)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    if (LightManager* lights = LightManager::Instance())
    {
        lights->RenderPointLightMap();
    }
    int width = 0, height = 0;
    device->GetTargetSize(width, height);
    if (auto* ground = dynamic_cast<Viz::Ground*>(mOwner.GetTerrain()))
    {
        ground->BuildChunks(mView, float(height) * (camera.viewport.ymax - camera.viewport.ymin));
        ground->UpdatePendingVisible([](const MathPrim::Rect2f& rect) {
            return !FoWTexture::Get() || FoWTexture::Get()->IsAnyInSight(rect);
        });
    }

    device->Clear(sp::ClearAll, 0xFF000000, 1, 0);
    SetProjectionMode(0);
    SetViewMatrix(camera.view);
    SetProjection(camera.projection);
    SetViewport(camera.viewport);
    SetScissor(camera.viewport);
    Begin();
    mSky->Draw();
    const std::vector<Viz::Object*>& objects = mView.GetVisibleObjects();
    const auto effects = std::ranges::find_if(objects, [](const Viz::Object* object) {
        return object->GetLayer(Viz::View::World) >= Viz::Object::FirstTransparentLayer;
    });
    DrawObjects({objects.begin(), effects});
    if (LocalAOManager* shades = LocalAOManager::Get(); shades && mOwner.GetTerrain())
    {
        shades->Draw(mView, *mOwner.GetTerrain()); // later the shades would darken fire and smoke
    }
    DrawObjects({effects, objects.end()});
    DrawCoveredUnits(objects);
    for (const PassFunction pass : passes)
    {
        if (pass)
        {
            pass(mView);
        }
    }
    DrawRain();
    End();
}

void WorldScene::DisplayDebugDrawing() const
{
    // The camera's part of the screen goes into the projection, since the viewport would hold for flat things
    // too.
    const MathPrim::Camera& camera = mView.GetCamera();
    const auto [left, right, top, bottom] = camera.viewport;
    const Math::Matrix4f toViewport{{{right - left, 0, 0, 0},
                                     {0, bottom - top, 0, 0},
                                     {0, 0, 1, 0},
                                     {left + right - 1, 1 - top - bottom, 0, 1}}};
    sp::Scene scene;
    scene.SetProjectionMode(0);
    scene.SetViewMatrix(camera.view);
    scene.SetProjection(camera.projection * toViewport);
    scene.Begin();
    DebugRender::Display();
    scene.End();
}

void WorldScene::DrawRain()
{
    const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere();
    const float density = atmosphere ? atmosphere->GetRain() : 0;
    if (density > 0)
    {
        mOwner.GetRainSplashes().Draw();
        mRain->Draw(density);
    }
}

void WorldScene::DrawObjects(std::span<Viz::Object* const> objects)
{
    constexpr int groundLayer = 5;
    sp::Device& device = *sp::Device::Instance();
    const Viz::Manager* manager = Viz::Manager::Get();
    const Dictionary::Key wireframe = KeyOf("wireframe"), overdraw = KeyOf("overdraw");
    size_t firstUnscarred = 0;
    int nextLayer = objects.empty() ? 0 : objects[0]->GetLayer(Viz::View::World);
    for (size_t i = 0; manager && i < objects.size(); ++i)
    {
        Viz::View::FetchAhead(objects, i);
        const int layer = nextLayer;
        nextLayer = i + 1 < objects.size() ? objects[i + 1]->GetLayer(Viz::View::World) : -1;
        if (!manager->GetRecord(objects[i]->index).removed)
        {
            const bool isGround = layer == groundLayer;
            const sp::TechniqueScope lines(device, wireframe, ViewSwitches::Get().wireframe[isGround]);
            const sp::TechniqueScope layers(device, overdraw, ViewSwitches::Get().overdraw[isGround]);
            objects[i]->Render(mView);
            if (ViewSwitches::Get().occluderBoxes)
            {
                constexpr const char* display = "OccCullOBB";
                const auto box = OBB::FromMinMax(objects[i]->box.min, objects[i]->box.max);
                DebugRender::SetDisplay(display, true);
                DebugRender::Draw(DebugRender::MakeCube(box, Math::Identity43, 0xFFFFFF00), display);
            }
        }
        // The scars of a layer come together: each lies over a surface that has to be drawn by then.
        if (layer >= Viz::Object::FirstTransparentLayer || nextLayer != layer)
        {
            DrawScars(objects.subspan(firstUnscarred, i + 1 - firstUnscarred));
            firstUnscarred = i + 1;
        }
    }
}

void WorldScene::DrawScars(std::span<Viz::Object* const> objects)
{
    ObjectScarGE* scars = ObjectScarGE::Get();
    for (size_t i = 0; scars && i < objects.size(); ++i)
    {
        if (!Viz::Manager::Get()->GetRecord(objects[i]->index).removed)
        {
            scars->Draw(*objects[i]);
        }
    }
}
