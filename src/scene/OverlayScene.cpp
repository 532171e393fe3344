#include "scene/OverlayScene.h"

#include "kits/draw/Device.h"
#include "scene/FlatPicture.h"
#include "scene/GameView.h"
#include "scene/ScreenFade.h"

DebugPicture OverlayScene::shadows{.name = "Shadows of the sun", .x = 0.03f};
DebugPicture OverlayScene::reflections{.name = "Reflections on water", .x = 0.36f};

void OverlayScene::Render()
{
    mOwner.GetScreenFade()->Draw();
    sp::Device* device = sp::Device::Instance();
    for (const DebugPicture* picture : {&shadows, &reflections})
    {
        if (!device || !picture->isShown)
        {
            continue;
        }
        const std::vector<sp::Object*> found = device->FindObjects(picture->name, 1);
        if (!found.empty())
        {
            const FlatView flat(*device);
            DrawFlatPicture(*device, static_cast<sp::Texture*>(found.front()),
                            {picture->x, picture->x + picture->size, picture->y, picture->y + picture->size},
                            0xFFFFFFFF);
        }
    }
}
