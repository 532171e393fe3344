/*
 * Plays a battle on hilly ground, then draws it through a CameraMan from three places and
 * distances, and once more in rain.
 */
#include "SceneFixture.h"

#include "scene/CameraMan.h"

namespace
{
TEST_F(SceneGame, ABattleCanBeSeen)
{
    StartDevice(true);
    // Has to be set before StartMatch, because the terrain is chosen while the match loads.
    scenery.hilly = true;
    StartMatch();
    match->Play(8 * 60);

    CameraMan man;
    ASSERT_TRUE(man.LoadSettings("data:camera.lua"));
    man.ResetToDefault();
    man.SetAspect(float(Height) / Width);
    man.FitWorld(match->GetWorld().GetTerrain());
    view->currentCamera = &man;
    for (const auto& [x, z, distance, declination] :
         {std::tuple{0.0f, 0.0f, 60.0f, 0.6f}, {-80.0f, -80.0f, 38.0f, 0.87f}, {60.0f, 60.0f, 15.0f, 0.3f}})
    {
        man.GetFocus({x, 0, z});
        man.SetDistance(distance);
        man.SetDeclination(declination);
        man.SnapToTarget();
        man.Update(0.02f);
        DrawFrame();
        DrawFrame();
        GetPicture();
    }
    // A time of 0 takes the rain over at once; the twenty frames then give it 20 * 0.02 = 0.4
    // seconds to run.
    ASSERT_TRUE(match->scene->GetAtmosphere()->Load("data:art/scenarios/presets/atmosphere/rain", 0));
    for (int i = 0; i < 20; ++i)
    {
        DrawFrame();
    }
    GetPicture();
}
}
