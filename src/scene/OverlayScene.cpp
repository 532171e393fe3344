#include "scene/OverlayScene.h"

#include "kits/draw/Device.h"
#include "renderanim/ViewSwitches.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"
#include "scene/ScreenQuad.h"

namespace
{
MathPrim::Rect2f GetPlace(const ViewSwitches::Overlay& overlay)
{
    const float size = std::max(overlay.size, 0.0f);
    return {overlay.x, overlay.x + size, overlay.y, overlay.y + size};
}
}

void OverlayScene::Render()
{
    mOwner.GetScreenFade()->Draw();
    const ViewSwitches::Overlay &shadows = ViewSwitches::Get().shadows,
                                &reflections = ViewSwitches::Get().reflections;
    sp::Device* device = sp::Device::Instance();
    if (!device || !(shadows.isShown || reflections.isShown))
    {
        return;
    }
    const FlatView flat(*device);
    if (shadows.isShown)
    {
        DrawScreenQuad(*device, mShadows, GetPlace(shadows));
    }
    const std::vector<sp::Object*> found = device->FindObjects("Reflections on water", 1);
    if (reflections.isShown && !found.empty())
    {
        DrawScreenQuad(*device, static_cast<sp::Texture*>(found.front()), GetPlace(reflections), 0xFFFFFFFF);
    }
}
