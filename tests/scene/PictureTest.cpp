#include "SceneFixture.h"

namespace
{
TEST_F(SceneGame, ABattleCanBeSeen)
{
    StartDevice(true);
    StartMatch();
    match->Play(8 * 20);
    for (int i = 0; i < 10; ++i)
    {
        DrawFrame();
    }
    Look({-60, 35, -110}, {-88, 0, -85});
    DrawFrame();
    GetPicture();
    Look({-130, 60, -130}, {0, 0, 0});
    DrawFrame();
    GetPicture();
    Look({0, 12, -20}, {0, 2, 10});
    DrawFrame();
    GetPicture();
}
}
