#include "scene/OverlayScene.h"

#include "kits/draw/Device.h"
#include "scene/FlatPicture.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"

DebugPicture OverlayScene::shadows{.x = 0.03f};
DebugPicture OverlayScene::reflections{.x = 0.36f};

namespace
{
MathPrim::Rect2f GetPlace(const DebugPicture& picture)
{
    const float size = std::max(picture.size, 0.0f);
    return {picture.x, picture.x + size, picture.y, picture.y + size};
}
}

void OverlayScene::Render()
{
    mOwner.GetScreenFade()->Draw();
    sp::Device* device = sp::Device::Instance();
    if (!device || !(shadows.isShown || reflections.isShown))
    {
        return;
    }
    const FlatView flat(*device);
    if (shadows.isShown)
    {
        DrawFlatPicture(*device, mShadows, GetPlace(shadows));
    }
    const std::vector<sp::Object*> found = device->FindObjects("Reflections on water", 1);
    if (reflections.isShown && !found.empty())
    {
        DrawFlatPicture(*device, static_cast<sp::Texture*>(found.front()), GetPlace(reflections), 0xFFFFFFFF);
    }
}
