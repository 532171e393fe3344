#include "scene/LocalAOScene.h"

#include "scene/GameView.h"
#include "scene/LocalAOManager.h"
#include "scene/WorldScene.h"

void LocalAOScene::Render()
{
    LocalAOManager* manager = LocalAOManager::Get();
    const SimTerrain* ground = mOwner.GetTerrain();
    if (!manager || !ground)
    {
        return;
    }
    const Viz::View& view = mOwner.GetWorldScene()->GetView();
    const MathPrim::Camera& camera = view.GetCamera();
    SetProjectionMode(0);
    SetViewMatrix(camera.view);
    SetProjection(camera.projection);
    SetViewport(camera.viewport);
    SetScissor(camera.viewport);
    Begin();
    manager->Draw(view, *ground);
    End();
}
