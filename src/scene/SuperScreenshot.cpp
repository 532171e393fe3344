#include "scene/SuperScreenshot.h"

#include <algorithm>

#include "kits/fault/Format.h"
#include "kits/host/Time.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/texture/Screenshot.h"
#include "scene/SceneList.h"
#include "scene/WorldScene.h"

void SuperScreenshot::CaptureWhenDue()
{
    static uint32_t last = 0, number = 0;
    const ViewSwitches& switches = ViewSwitches::Get();
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    if (switches.screenshotInterval == 0 || now - last < switches.screenshotInterval)
    {
        return;
    }
    SceneList* scenes = SceneList::Get();
    auto* scene = scenes ? dynamic_cast<WorldScene*>(scenes->FindScene("WorldScene")) : nullptr;
    if (scene && scene->active)
    {
        last = now;
        Capture(*scene,
                switches.savesEachScreenshot ? Fault::Format("Timed%04u", ++number).c_str() : "Timed");
    }
}

bool SuperScreenshot::Capture(WorldScene& scene, const char* name)
{
    const uint32_t count = std::clamp(ViewSwitches::Get().superScreenshotTiles, 1u, 32u);
    const MathPrim::Camera whole = scene.GetView().GetCamera();
    bool isGood = true;
    for (uint32_t row = 0; row < count; ++row)
    {
        for (uint32_t column = 0; column < count; ++column)
        {
            MathPrim::Camera tile = whole;
            const float side = 1 / float(count), left = float(column) * side, top = float(row) * side;
            tile.SetProjectionRect({left, left + side, top, top + side});
            scene.Render(tile);
            const std::string path = Fault::Format("Screen:%s_Row%2d_Col%2d.tga", name, row, column);
            isGood = ra::GrabScreenshot(path.c_str()) && isGood;
        }
    }
    return isGood;
}
