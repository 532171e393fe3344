#pragma once

#include "tools/makedata/pictures/Paint.h"

/// Things of the game as silhouettes in a square from (0, 0) to (1, 1).
namespace Shapes
{
using Paint::Path;

Path Soldier(); // head and shoulders, with a helmet
Path Tank();    // from the side, its gun to the right
Path House();
Path Flag();
Path Crate();
Path Arrow();  // to the right
Path Target(); // cross hairs
Path Padlock();
Path Fist(); // a hand that says stop
Path Wrench();
Path Medal();
}
